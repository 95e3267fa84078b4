/*
 * Finds the stretches of a song worth showing: it lays candidate moments over the view, scores
 * each by loudness, lyrics and place, and builds windows around the best. Loudness comes from the
 * peaks and lyrics from the transcript; either may be missing, and the weights then shift to what
 * is there. Windows are taken greedily by score and turned into cards with a headline and a note.
 * With neither source, or no window long enough, evenly spread cards stand in.
 */
import { cleanSongTitleCore } from '../copy/cue-text';
import { buildMusicRecommendationHeadline, buildMusicRecommendationNote } from '../copy/music-phrase';
import { normalizeMusicClimaxConfig, resolveMusicPhraseMeta } from '../copy/music-settings';
import type { TimeSpan } from '../model/ranges';
import type { MusicClimaxConfig, Recommendation, RecommendationSource } from '../model/recommendation';
import { clamp, overlapSeconds, tenth } from '../timeline/times';
import { alignMusicClimaxWindow, type MusicWindow, musicWindowBounds, type Song } from './music-lengths';
import { parseMusicCues } from './music-signals';
import { type Envelope, envelopeOf, statisticsOf, viewOf } from './rec-pauses';
import { fallbackWaveformRecommendations } from './rec-waveform';
import { keepsGap, numberedCards, sourceSeconds } from './rec-windows';
import { musicSummary, type Speech } from './recommendation-data';

export interface MusicChoices extends Partial<MusicClimaxConfig> {
  /** The title of the source video. */
  title?: string;
}

interface ScoredWindow extends MusicWindow {
  score: number;
}

/** The moments in which a song peaks, each with its build-up. Never empty. */
export function recommendMusicClimax(
  transcript: Speech | undefined,
  peaks: ArrayLike<number> | undefined,
  duration: number,
  { count: wanted = 3, view: range, title = '', ...choices }: MusicChoices & { count?: number; view?: TimeSpan } = {},
): Recommendation[] {
  const count = Math.max(1, wanted || 3);
  const seconds = sourceSeconds(duration);
  const view = viewOf({ view: range }, seconds);
  const span = view.end - view.start;
  const config = normalizeMusicClimaxConfig(choices);
  const cues = parseMusicCues(transcript, seconds, title).cues.filter(cue => overlapSeconds(cue, view) > 0);
  const sound = span >= 1.5 ? envelopeOf({ peaks, view }, seconds) : undefined;
  if (!sound && !cues.length) return unknownSong(duration, count, title, config);

  const taken = pickWindows({ view, cues, sound, bounds: musicWindowBounds(span, config) }, count);
  if (!taken.length) return unknownSong(duration, count, title, config);

  // The strict comparison keeps the earlier entry on a tie. `reduce` has no seed and would throw
  // on an empty list, so the check above must stay in front.
  const peak = taken.reduce((best, window) => (window.score > best.score ? window : best));
  const heard: RecommendationSource = cues.length ? 'music-hybrid' : 'music-audio';
  const source = sound ? heard : 'music-lyrics';
  const song = cleanSongTitleCore(title) || title;
  return numberedCards(
    taken.map(window => {
      const { start, end, drop, cues } = window;
      const isPeakClimax = window === peak;
      const headline = buildMusicRecommendationHeadline({ ...config, cues, title: song });
      return {
        ...settingsOf(config),
        start,
        end,
        climaxDropTime: drop,
        source,
        isPeakClimax,
        headline,
        summary: musicSummary({ isPeakClimax, cues }, config),
        reinterpretationNote: buildMusicRecommendationNote({ ...config, cues, headline, title: song, isPeakClimax }),
        cues: structuredClone(cues),
      };
    }),
    duration,
  );
}

function settingsOf(config: MusicClimaxConfig) {
  return {
    recommendKind: 'music' as const,
    musicClimax: true as const,
    peakBadge: resolveMusicPhraseMeta(config).peakBadge,
    musicTargetDuration: config.targetDuration,
    musicPreRoll: config.preRoll,
    musicPhraseStyle: config.phraseStyle,
    musicCustomPhrase: config.customPhrase,
  };
}

/** Evenly spread cards, for a song that can't be heard yet or has no peak. */
function unknownSong(duration: number, count: number, title: string, config: MusicClimaxConfig): Recommendation[] {
  const { peakBadge, subBadge } = resolveMusicPhraseMeta(config);
  // The order of the spreads matters: the card gives the times, and the later fields replace its
  // empty headline and plain summary. Nothing has been scored here, so the first card counts as
  // the peak.
  return fallbackWaveformRecommendations(duration, count).map((card, index) => ({
    ...card,
    ...settingsOf(config),
    isPeakClimax: index === 0,
    headline: buildMusicRecommendationHeadline({ ...config, title }),
    summary: index === 0 ? `${peakBadge} · 빌드업+후렴 하이라이트` : `${subBadge} · 빌드업 포함 구간`,
    reinterpretationNote: buildMusicRecommendationNote({ ...config, title, isPeakClimax: index === 0 }),
  }));
}

/**
 * Takes windows from the best drop down, in passes that ask for ever smaller gaps, until `count`
 * is reached. A later pass goes through all drops again, so it rests with `keepsGap` alone to
 * refuse a window that is already taken.
 */
function pickWindows(song: Song, count: number): ScoredWindow[] {
  const { view, bounds } = song;
  const span = view.end - view.start;
  const drops = dropTimes(song)
    .map(time => ({ time, score: scoreOf(time, song) }))
    .sort((a, b) => b.score - a.score);
  // With a `minGap` of 10, a span of 60 seconds is tried with gaps of 10, 3 and 0.4, one of 15
  // seconds with 10 and 0.4, and one of 8 seconds with 10 only.
  const gaps = [bounds.minGap];
  // Too few lie apart: closer ones will do.
  if (span >= 20) gaps.push(Math.max(1.2, 0.3 * bounds.minGap));
  if (span >= 12) gaps.push(0.4);

  const taken: ScoredWindow[] = [];
  for (const gap of gaps) {
    for (const { time, score } of drops) {
      if (taken.length >= count) return taken;
      const window = alignMusicClimaxWindow(time, song);
      const isLongEnough = window.end - window.start >= Math.min(0.8 * bounds.minLen, 0.22 * span);
      if (isLongEnough && keepsGap(window, taken, gap)) taken.push({ ...window, score });
    }
  }
  return taken;
}

/** Where a chorus could begin: every line, and a grid over the song. */
function dropTimes({ view, bounds, cues }: Song): number[] {
  const { margin, preRoll, minLen } = bounds;
  const span = view.end - view.start;
  const first = view.start + Math.min(margin + preRoll, 0.18 * span);
  // Never before `first`, so the grid holds at least one time even in a very short view.
  const last = Math.max(first, view.end - Math.max(3, minLen - preRoll) - 0.5 * margin);
  // A span of 200 seconds is probed every 1.25 seconds and one of an hour every 7.5, which keeps
  // down the number of moments to score.
  const step = span > 1800 ? clamp(span / 480, 2, 12) : clamp(span / 160, 0.8, 2);
  const grid = Array.from({ length: Math.floor((last + 0.01 - first) / step) + 1 }, (_, index) => first + index * step);
  const lines = cues.map(cue => cue.start).filter(start => start >= first - 1 && start <= last + 1);
  // Lines up to a second outside the range are pulled to its edge. Rounding to tenths lets the set
  // drop a line that falls on a grid point, so no moment is scored twice.
  const times = [...grid, ...lines].map(time => tenth(clamp(time, first, last)));
  return [...new Set(times)].sort((a, b) => a - b);
}

/**
 * Weighs the parts by what is known; the weights of each case add up to 1. Without lines,
 * `lyricScore` would be 0 for every moment, so its share goes to sound and place.
 */
function scoreOf(time: number, song: Song): number {
  const { view, cues, sound } = song;
  const place = placeScore(time, view);
  if (!sound) return 0.8 * lyricScore(time, song) + 0.2 * place;
  const audio = audioScore(time, song, sound);
  return cues.length ? 0.56 * audio + 0.32 * lyricScore(time, song) + 0.12 * place : 0.85 * audio + 0.15 * place;
}

const chorusLength = ({ bounds }: Song) => Math.max(2.5, bounds.targetLen - bounds.preRoll);

/** How much a moment sounds like the start of a chorus: loud, lively, and louder than what came before. */
function audioScore(time: number, song: Song, sound: Envelope): number {
  const { start, end } = song.view;
  const bodyEnd = Math.min(end, time + chorusLength(song));
  const middle = (time + bodyEnd) / 2;
  const body = valuesBetween(sound, time, bodyEnd);
  const mean = (from: number, to: number) => meanOf(valuesBetween(sound, from, to));
  const impact = mean(time, Math.min(end, time + 5.5));
  // The limit of `start + 0.1` keeps the range from being empty at the start of the view. An empty
  // one would count as silence and reward the moment with a full jump.
  const before = mean(Math.max(start, time - 4.5), Math.max(start + 0.1, time - 0.25));
  const quietest = Math.min(...valuesBetween(sound, Math.max(start, time - 2.2), Math.max(start + 0.1, time - 0.1)));
  const firstHalf = mean(time, middle);
  const fades = firstHalf > 0.2 && mean(middle, bodyEnd) < 0.52 * firstHalf;
  // A rise from 0.3 to 0.8 adds 0.08 for the impact and 0.14 for the jump, and 0.12 more if the
  // sound dipped to 0.52 or less just before. `body` shares its memory with the envelope, so it
  // has to be sorted as a copy.
  return (
    0.36 * meanOf(body) +
    0.24 * meanOf(body.toSorted().subarray(-Math.max(1, Math.ceil(body.length / 4)))) +
    0.16 * (body.filter(value => value >= 0.28).length / Math.max(1, body.length)) +
    0.1 * impact +
    0.28 * Math.max(0, impact - before) +
    (impact >= 0.48 && quietest <= 0.65 * impact ? 0.12 : 0) -
    (fades ? 0.22 : 0)
  );
}

const meanOf = (values: Float32Array) => statisticsOf(values, 0, values.length).mean;

function valuesBetween({ values, step, start }: Envelope, from: number, to: number): Float32Array {
  if (to <= from) return values.subarray(0, 0);
  // With a step of 0.5 and a start of 10, the range from 12 to 14.2 gives the indexes 4 to 8.
  // Rounding outward and the limit of `first + 1` leave at least one value even for a range
  // narrower than a step.
  const first = clamp(Math.floor((from - start) / step), 0, values.length - 1);
  return values.subarray(first, clamp(Math.ceil((to - start) / step), first + 1, values.length));
}

/** How much the lines after a moment are like a chorus: they come back or name the song, without long pauses. */
function lyricScore(time: number, song: Song): number {
  const { cues } = song;
  const length = chorusLength(song);
  const chorus = cues.filter(cue => cue.end > time + 0.2 && cue.start < time + 0.85 * length);
  // Without this return the mean below would be NaN and the largest score minus infinity.
  if (!chorus.length) return 0;
  const scores = chorus.map(({ chorusScore = 0 }) => chorusScore);
  const onset = cues.findIndex(cue => Math.abs(cue.start - time) <= 1.1);
  const first = cues[onset]?.chorusScore ?? 0;
  // The line has to beat the one before it clearly: 0.8 after 0.5 is an onset, 0.8 after 0.7 is
  // not, as the limit is 0.6. The first line has nothing before it, which counts as 0.
  const isOnset = first >= 0.45 && (cues[onset - 1]?.chorusScore ?? 0) < 0.75 * first;
  const body = { start: time, end: time + length };
  const sung = chorus.reduce((sum, cue) => sum + Math.max(0, overlapSeconds(cue, body)), 0);
  return (
    0.42 * (scores.reduce((sum, score) => sum + score, 0) / scores.length) +
    0.28 * Math.max(...scores) +
    0.18 * Math.max(...chorus.map(({ titleScore = 0 }) => titleScore)) +
    0.14 * clamp(sung / Math.max(4, 0.65 * length), 0, 1) +
    (isOnset ? 0.22 : 0)
  );
}

/**
 * How likely a chorus is at this place. The last one of a single song is its biggest; a longer recording holds several
 * songs.
 */
function placeScore(time: number, { start, end }: TimeSpan): number {
  const span = end - start;
  const place = (time - start) / Math.max(1, span);
  if (span < 45) return 0.5;
  if (span > 420) return place >= 0.03 && place <= 0.96 ? 0.65 : 0.2;
  if (place < 0.09) return 0.05;
  if (place > 0.9) return 0.08;
  // Highest at 70% of the song: in a song of 200 seconds, the moment at 140 gets 0.95 and the one
  // at 110 gets 0.86.
  if (place >= 0.55 && place <= 0.86) return 0.95 - 0.6 * Math.abs(place - 0.7);
  return place >= 0.22 && place < 0.55 ? 0.68 : 0.42;
}
