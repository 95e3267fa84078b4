/*
 * Writes the headline and the commentary for a part of a song. Each of the two builders lists
 * candidate texts from the cues, the song title, the creator's phrase and the transcript, then
 * shortens and filters them. The pool goes to chooseFrom together with the previous text and the
 * cycle index. No state is kept between calls, so the caller has to pass the previous text in.
 */
import type { CopyOptions, RecommendationCue } from '../model/recommendation';
import { shortened } from '../shared/text';
import {
  chooseFrom,
  clampCommentary,
  cleanLyricCueText,
  cleanSongTitleCore,
  isDuplicateOfHeadline,
  letterCount,
  normCompare,
  piecesOf,
  poolOf,
} from './cue-text';
import { resolveMusicPhraseMeta } from './music-settings';

// The texts that follow from what a creator calls the best part of a song.

interface MusicCopyOptions extends Omit<CopyOptions, 'kind'> {
  cues?: RecommendationCue[];
  transcript?: string;
  /** Number of segments that the text is for. */
  combinedCount?: number;
}

/** A headline of at most 38 characters for a part of a song: a line that comes back, else the song's name. */
export function buildMusicRecommendationHeadline(options: MusicCopyOptions & { previousHeadline?: string }): string {
  const { cues = [], transcript = '', previousHeadline, cycleIndex, combinedCount = 1 } = options;
  const { shortLabel } = resolveMusicPhraseMeta(options);
  const song = cleanSongTitleCore(options.title);
  // The last entry needs neither title, cues nor transcript, so there is still a candidate when
  // all of them are empty. Letters are counted after cleaning and shortening, on the text as it
  // would be shown.
  const pool = poolOf(
    [
      ...(song && combinedCount > 1 ? [`${song} · ${shortLabel} 모음`] : []),
      ...catchiestLines(cues),
      ...(song ? [`${song} · ${shortLabel}`, `${song} 하이라이트`, song] : []),
      ...piecesOf(cleanLyricCueText(transcript), '·/'),
      `${shortLabel} 모음`,
    ]
      .map(musicHeadline)
      .filter(headline => letterCount(headline) >= 3),
  );
  return chooseFrom(pool, previousHeadline, cycleIndex);
}

function musicHeadline(text: string): string {
  // Cleaning comes first, so that a leading emoji is at the very start when the anchored pattern
  // looks for it.
  const headline = cleanLyricCueText(text)
    .replace(/^(?:✨|🎵|🎶|🔥)\s*/u, '')
    .trim();
  return shortened(headline, 38);
}

function catchiestLines(cues: RecommendationCue[]): string[] {
  // Missing scores count as 0. A line of 10 characters with chorusScore 0.8 and repeatScore 0.4
  // gets 1.6 + 0.6 + 0.4 = 2.6.
  const worthOf = (text: string, { chorusScore = 0, repeatScore = 0, titleScore = 0 }: RecommendationCue) =>
    2 * chorusScore + 1.5 * repeatScore + 1.4 * titleScore + (text.length >= 6 && text.length <= 30 ? 0.4 : 0);
  // Sorting works on a new array, so the caller's cues keep their order; lines of equal worth stay
  // in cue order.
  return cues
    .filter(cue => !cue.hidden)
    .map(cue => ({ text: cleanLyricCueText(cue.text), cue }))
    .filter(({ text }) => letterCount(text) >= 4)
    .map(({ text, cue }) => ({ text, worth: worthOf(text, cue) }))
    .sort((a, b) => b.worth - a.worth)
    .map(({ text }) => text);
}

/** A commentary of at most 64 characters for a part of a song. */
export function buildMusicRecommendationNote(
  options: MusicCopyOptions & { headline?: string; isPeakClimax?: boolean; previousNote?: string },
): string {
  const {
    cues = [],
    transcript = '',
    headline = '',
    isPeakClimax,
    previousNote,
    cycleIndex,
    combinedCount = 1,
  } = options;
  const { shortLabel, noteTag, peakDesc } = resolveMusicPhraseMeta(options);
  const song = cleanSongTitleCore(options.title);
  const headlineKey = normCompare(headline);
  const isNew = (text: string) => !isDuplicateOfHeadline(text, headlineKey);
  const [line, nextLine] = cues
    .filter(cue => !cue.hidden)
    .map(cue => cleanLyricCueText(cue.text))
    .filter(text => letterCount(text) >= 5 && isNew(text));
  // The transcript only stands in when no visible cue gives a usable line.
  const spoken = line ? '' : cleanLyricCueText(transcript);

  // A condition that fails leaves false, undefined or an empty string here; the type check and the
  // letter count below drop these.
  const candidates = [
    combinedCount > 1 && `🎵 선택한 ${combinedCount}개 ${shortLabel} 모음`,
    combinedCount > 1 && song && `🎶 ${song} ${noteTag} 연결`,
    line && `🎵 "${clampCommentary(line, 42)}" · ${noteTag}`,
    nextLine && `🎶 "${clampCommentary(nextLine, 42)}" · 후렴 하이라이트`,
    isPeakClimax && (song ? `🔥 ${song} · ${peakDesc}` : `🔥 빌드업 직후 ${peakDesc}`),
    song ? `🎵 ${song} · 빌드업+후렴 ${shortLabel}` : `🎵 빌드업부터 후렴 소절 끝까지 맞춘 ${shortLabel}`,
    '🎶 호흡·박자 손실 없이 소절 경계에 맞춘 구간',
    spoken && isNew(spoken) && `🎵 ${clampCommentary(spoken, 52)}`,
  ];
  // The headline is compared again because the finished text, with its additions and cuts, can
  // differ from the line checked above.
  const pool = poolOf(
    candidates
      .filter(text => typeof text === 'string')
      .filter(text => letterCount(text) >= 5)
      .map(text => clampCommentary(text))
      .filter(isNew),
  );
  return chooseFrom(pool, previousNote, cycleIndex);
}
