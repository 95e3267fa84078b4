/*
 * Scores the lines of a transcript for how much they are like a chorus, and judges whether the
 * whole source is music. `parseMusicCues` cleans and sorts the lines, then rates each by its
 * repeats, by the words it shares with the title and by the lines around it. `detectMusicSignals`
 * uses those scores together with the title, the tags and the symbols in the transcript, and adds
 * up weights for and against. Nothing is kept between calls.
 */
import { cleanLyricCueText, cleanSongTitleCore, normCompare } from '../copy/cue-text';
import { anyOf, countOf, outro, stageDirections } from '../copy/vocabulary';
import type { MusicSignals, RecommendationCue } from '../model/recommendation';
import type { SubtitleCue } from '../model/transcript';
import { clamp } from '../timeline/times';
import { sourceSeconds } from './rec-windows';
import { cuesOfSpeech, type Speech } from './recommendation-data';

// Tells music from talk, and a chorus from the rest of a song.

const noteSymbol = /[♪♬♩♫🎵🎶]/u;

/**
 * The Latin terms need word boundaries, or a short one like "mr" would be found inside other
 * words. The Korean ones stand outside them, because `\b` knows only ASCII letters, digits and the
 * underscore.
 */
const musicTitle = new RegExp(
  `\\b(?:official\\s*(?:music\\s*)?(?:video|audio|lyric|mv)|${anyOf(
    `m/v, mv, lyric video, live clip, live stage, live performance, live session, live ver, acoustic ver, cover, fancam, ost, mr, karaoke,
    playlist, bgm, lofi, lo-fi, dj mix`,
  )})\\b|${anyOf(
    `뮤직비디오, 뮤비, 직캠, 라이브 무대, 라이브 클립, 라이브 세션, 콘서트, 음원, 가사, 타이틀곡, 수록곡, 신곡, 불렀습니다, 노래방, 커버곡,
    노래 모음, 음악 모음, 플레이리스트, 연속 듣기, 연속 재생, 믹스셋, 클래식 모음, 재즈 모음, 피아노 모음, 🎵, 🎶, 🎤, 🎸, 🎹`,
  )}`,
  'i',
);

const talkTitle = new RegExp(
  `${anyOf(
    `인마이백, 왓츠인마이백, 추천템, 애착템, 인생템, 내돈내산, 언박싱, 하울, 브이로그, vlog, 강의, 강연, 인터뷰, interview, 뉴스, 리뷰, 요리,
    레시피, 먹방, 토크, talk show, 상담, 사주, 운세, 예능, 에피소드, [sub], 세일, 신상, 팟캐스트, podcast, 다큐`,
  )}|ep\\.\\s*\\d`,
  'i',
);

/**
 * Matches endings of spoken Korean statements at the very end of a line, which lyrics seldom have.
 */
const talkEnd = /(?:습니다|입니다|거든요|잖아요|추천템|보여드릴게요)[.?!\s]*$/;

interface Lyrics {
  /** The lines of the song, by start, with their scores. */
  cues: RecommendationCue[];
  /** How many pairs of lines repeat each other. */
  repeatedPairs: number;
}

interface Lyric {
  cue: SubtitleCue;
  /**
   * The form in which lines are compared. It has at least two characters once the lines are
   * filtered, so there is a pair to find it by.
   */
  key: string;
  /** The line's pairs of neighbouring characters, each once. */
  pairs: Set<string>;
  /**
   * Taken from the text before it is cleaned.
   */
  hasNote: boolean;
}

/** The lines of a song and how much each is like a chorus. */
export function parseMusicCues(transcript: Speech | undefined, duration: number, title = ''): Lyrics {
  const seconds = sourceSeconds(duration);
  const lyrics = cuesOfSpeech(transcript)
    .map((cue): Lyric => {
      const text = cleanLyricCueText(cue.text);
      const key = normCompare(text);
      // A line beyond the end of the source shrinks to no length here and is then filtered out; a
      // time that isn't a number becomes 0.
      const [start, end] = [clamp(cue.start || 0, 0, seconds), clamp(cue.end || 0, 0, seconds)];
      return { cue: { ...cue, start, end, text }, key, pairs: pairsOf(key), hasNote: noteSymbol.test(cue.text) };
    })
    .filter(({ cue, key }) => key.length >= 2 && cue.end - cue.start > 0.05 && !outro.test(cue.text))
    .sort((a, b) => a.cue.start - b.cue.start);

  // Needs the lines sorted by start, since it takes the distance between two lines as later minus
  // earlier.
  const { scores, repeatedPairs } = repeatsOf(lyrics);
  const titleScore = titleScorer(title);
  const scored = lyrics.map(({ cue, key, hasNote }, index) => ({
    cue,
    hasNote,
    repeatScore: scores[index] ?? 0,
    titleScore: titleScore(key),
  }));
  const cues = scored.map(({ cue, repeatScore, titleScore }, index) => {
    // The weights belong to the line before, the line itself and the two after it. Neighbours that
    // start more than 14 s away are left out of the total too, so a lone line isn't marked down.
    // The line itself is in, so the total is at least 1.
    const near = [0.45, 1, 0.75, 0.45].flatMap((weight, offset) => {
      const other = scored[index - 1 + offset];
      if (!other || Math.abs(other.cue.start - cue.start) > 14) return [];
      const worth = 0.78 * other.repeatScore + 0.32 * other.titleScore + (other.hasNote ? 0.12 : 0);
      return [{ weight, worth }];
    });
    const total = near.reduce((sum, { weight }) => sum + weight, 0);
    const chorusScore = Math.min(1.15, near.reduce((sum, { weight, worth }) => sum + weight * worth, 0) / total);
    return { ...cue, repeatScore, titleScore, chorusScore };
  });
  return { cues, repeatedPairs };
}

/**
 * For example, "abcab" gives "ab", "bc" and "ca"; the second "ab" adds nothing.
 */
function pairsOf(key: string): Set<string> {
  return new Set(Array.from({ length: key.length - 1 }, (_, index) => key.slice(index, index + 2)));
}

/**
 * How much each line comes back, 15 s away or more. Only lines that share a pair of characters can be alike: they are
 * found by it.
 */
function repeatsOf(lyrics: Lyric[]): { scores: number[]; repeatedPairs: number } {
  const best = lyrics.map(() => 0);
  const matches = lyrics.map(() => 0);
  const linesWith = new Map<string, number[]>();
  let repeatedPairs = 0;

  // Counts, for the current line, the pairs shared with each earlier one. The array is reused, so
  // its counts must be back at 0 before the next line.
  const shared = new Uint16Array(lyrics.length);
  lyrics.forEach((lyric, index) => {
    const alike: number[] = [];
    for (const pair of lyric.pairs) {
      const lines = linesWith.get(pair);
      for (const other of lines ?? []) {
        if (!shared[other]) alike.push(other);
        shared[other] = (shared[other] ?? 0) + 1;
      }
      // The line is entered after the earlier ones were read, so two lines meet once and none
      // meets itself.
      if (lines) lines.push(index);
      else linesWith.set(pair, [index]);
    }
    for (const other of alike) {
      const earlier = lyrics[other];
      const common = shared[other] ?? 0;
      // Cleared before the checks that may skip this line, or its count would leak into the next
      // round.
      shared[other] = 0;
      if (!earlier || lyric.cue.start - earlier.cue.start < 15) continue;
      const similarity = lyricSimilarity(earlier, lyric, common);
      if (similarity < 0.62) continue;
      // Very short lines may still match, but they don't count as repeated pairs and get no score
      // below.
      if (earlier.key.length >= 4) repeatedPairs++;
      for (const line of [other, index]) {
        best[line] = Math.max(best[line] ?? 0, similarity);
        matches[line] = (matches[line] ?? 0) + 1;
      }
    }
  });
  const scores = lyrics.map(({ key }, index) => {
    const count = matches[index] ?? 0;
    // One exact repeat gives 0.65 + 0.16 = 0.81. With three, the sum of 1.13 is cut to 1.
    return count && key.length >= 4 ? Math.min(1, 0.65 * (best[index] ?? 0) + 0.16 * Math.min(3, count)) : 0;
  });
  return { scores, repeatedPairs };
}

/** How much alike two lines are, 0 to 1. `common` counts the pairs of characters that both have. */
function lyricSimilarity(a: Lyric, b: Lyric, common: number): number {
  if (a.key === b.key) return 1;
  const [short, long] = a.key.length < b.key.length ? [a.key, b.key] : [b.key, a.key];
  // A line inside a longer one counts as alike however long the other is: 6 of 12 characters still
  // give 0.75, above the 0.62 that a repeat needs.
  if (short.length >= 5 && long.includes(short)) return Math.max(0.75, short.length / long.length);
  // "abcd" and "abce" share two of three pairs each, so 2 × 2 / 6 = 0.67.
  return (2 * common) / (a.pairs.size + b.pairs.size);
}

/** How much of the song's title a line holds. */
function titleScorer(title: string): (key: string) => number {
  const song = cleanSongTitleCore(title);
  const titleKey = normCompare(song);
  const words = song
    .split(/[\s·,.\-!?'"“”‘’]+/)
    .map(normCompare)
    .filter(word => word.length >= 2);
  return key => {
    if (titleKey.length >= 3 && key.includes(titleKey)) return 1;
    const held = words.filter(word => key.includes(word)).length;
    // One held word of a longer title gives 0.375, two give 0.75, and more stop at 0.85. When no
    // word is held, the 0 is returned before the division, which a title without words would turn
    // into 0 / 0.
    return held && Math.min(0.85, (0.75 * held) / Math.min(2, words.length));
  };
}

/** Whether a source looks like a music video, by its title, its tags and what is heard in its first ten minutes. */
export function detectMusicSignals({
  title = '',
  tags = [],
  transcript = [],
}: {
  title?: string;
  tags?: string[];
  transcript?: Speech;
}): MusicSignals {
  const hasMusicTitle = musicTitle.test(title) || musicTitle.test(tags.join(' '));
  // A talk word counts only if nothing in the title or tags speaks for music.
  const hasTalkTitle = talkTitle.test(title) && !hasMusicTitle;
  const items = transcript.length;
  const notes = transcript.filter(({ text }) => noteSymbol.test(text)).length;
  const directions = transcript.filter(({ text }) => countOf(text, stageDirections) > 0).length;
  const { cues, repeatedPairs } = parseMusicCues(transcript, 600, title);
  const repeated = cues.filter(({ repeatScore = 0 }) => repeatScore >= 0.55).length;
  const talk = cues.length ? cues.filter(({ text }) => talkEnd.test(text)).length / cues.length : 0;
  // In a long transcript two notes may be chance: beyond 40 items they must make up 15%, so 100
  // items need 15.
  const hasNotes = notes >= 2 && (items <= 40 || notes / items >= 0.15);

  // A music title, notes or a repeated chorus reaches 0.5 alone; stage directions, at 0.26, do
  // not. A talk title cancels notes: 0.56 - 0.55 leaves 0.01.
  const signals: [holds: boolean, confidence: number, reason?: string][] = [
    [hasMusicTitle, 0.62, '음악·라이브 제목'],
    [hasNotes, 0.56, '음표(♪) 가사 자막'],
    [!hasNotes && directions >= 3 && items <= 60, 0.26, '음악 구간 자막'],
    [repeated >= 3 && repeatedPairs >= 2 && talk < 0.35, 0.52, '반복 후렴 가사'],
    [hasTalkTitle, -0.55],
    [talk >= 0.45 && !hasMusicTitle && notes < 2, -0.45],
  ];
  const found = signals.filter(([holds]) => holds);
  const total = found.reduce((sum, [, weight]) => sum + weight, 0);
  // Signals against music can push the sum below 0, which then counts as no confidence.
  const confidence = clamp(Math.round(100 * total) / 100, 0, 1);
  const reasons = found.flatMap(([, , reason]) => reason ?? []);
  return {
    isLikelyMusic: confidence >= 0.5,
    confidence,
    reasons,
    reasonLabel: reasons.slice(0, 2).join(' · ') || '노래·후렴 패턴',
  };
}
