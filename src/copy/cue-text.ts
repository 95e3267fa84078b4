import type { RecommendKind } from '../model/recommendation';
import { isTypedCue, type SubtitleCue } from '../model/transcript';
import { cutText, oneLine, soundInParentheses } from '../shared/text';
import { danglingEnd, fragmentEnd, stageDirections, teaser, unmarkedEnd } from './vocabulary';

// Lengths are UTF-16 code units.

/** The text without notes in brackets, speaker arrows and sound descriptions. */
export function cleanSubtitleCueText(text: string | undefined): string {
  return oneLine((text ?? '').replace(/\[[^\]]*\]|>{2,}|[♪♬]+/g, ' ').replace(soundInParentheses, ' '));
}

/** A line of a song without stage directions, speaker arrows and signs for music; other notes in brackets stay. */
export function cleanLyricCueText(text: string | undefined): string {
  return oneLine((text ?? '').replace(stageDirections, ' ').replace(/>{2,}|[♪♬♩♫]+/g, ' '));
}

/** A copy of the cue without noise. One with recognised words, or that the creator typed, keeps its text. */
export function cleanCue<Cue extends SubtitleCue>(cue: Cue, kind: RecommendKind = 'talk'): Cue {
  if (cue.words?.length || isTypedCue(cue)) return { ...cue };
  return { ...cue, text: kind === 'music' ? cleanLyricCueText(cue.text) : cleanSubtitleCueText(cue.text) };
}

/** The text is empty, breaks off, or only announces what comes next. */
export function isTransitionOrDanglingCommentary(text: string | undefined): boolean {
  const line = (text ?? '').trim();
  return !line || danglingEnd.test(line) || teaser.test(line) || fragmentEnd.test(line);
}

export function normalizeRecommendKind(kind: unknown): RecommendKind {
  return kind === 'music' ? 'music' : 'talk';
}

/** The key of a text: its letters and digits in lower case. Texts with the same key count as the same. */
export function normCompare(text: string): string {
  return text.replace(/[^\p{L}\p{N}]/gu, '').toLowerCase();
}

/** How much a text says: its letters and digits. */
export const letterCount = (text: string): number => text.replace(/[^\p{L}\p{N}]/gu, '').length;

/** The pieces of a line: its sentences, divided at the given marks too. A comma inside a number is none. */
export function piecesOf(line: string, marks: '' | ',·' | ',·/' | '·/' = ''): string[] {
  const sentences = line.replace(/([.?!。！？])\s+/g, '$1\n').replace(unmarkedEnd, '$1\n');
  const pieces = marks ? sentences.replace(new RegExp(`[${marks}](?!\\d{3})`, 'g'), '\n') : sentences;
  return pieces
    .split('\n')
    .map(piece => piece.trim())
    .filter(Boolean);
}

/** The text on one line, cut between words and ended with "…" when it is too long. */
export function clampCommentary(text: string, maxLength = 64): string {
  const line = oneLine(text)
    .replace(/[,·~]+$/, '')
    .trim();
  if (line.length <= maxLength) return line;
  const cut = cutText(line, maxLength - 1);
  const gap = Math.max(...[' ', ',', '·'].map(mark => cut.lastIndexOf(mark)));
  const kept = gap >= Math.floor(0.55 * maxLength) ? cut.slice(0, gap) : cut;
  return `${kept.replace(/[,·\s]+$/, '').trim() || cut.trim()}…`;
}

/**
 * Whether a text repeats the headline whose `normCompare` is `headlineKey`. A text without letters repeats every one.
 */
export function isDuplicateOfHeadline(text: string, headlineKey: string): boolean {
  const key = normCompare(text);
  if (!key || key === headlineKey) return true;
  if (headlineKey.length < 6 || !(key.includes(headlineKey) || headlineKey.includes(key))) return false;
  return Math.min(key.length, headlineKey.length) / Math.max(key.length, headlineKey.length) >= 0.72;
}

/** The name of a song in the title of its video: without artist, notes and what kind of video it is. */
export function cleanSongTitleCore(title = ''): string {
  const name = oneLine(
    title
      .replace(/\[[^\]]*\]|\([^)]*\)|【[^】]*】|〈[^〉]*〉/g, ' ')
      .replace(
        /\b(?:official\s*(?:music\s*)?(?:video|audio|lyric(?:\s*video)?|mv)|m\/v|mv|lyric\s*video|live\s*(?:clip|stage|performance|ver)|cover|fancam|ost|4k|hd|uhd|60fps)\b/gi,
        ' ',
      )
      .replace(/#\S*|뮤직비디오|뮤비|가사|자막|라이브|직캠|클라이막스|쇼츠|shorts/gi, ' ')
      .replace(/[🎵🎶🎤🎸🎹|｜/／]+/gu, ' · '),
  );
  const parts = name.includes(' - ') ? name.split(/\s-\s/).filter(part => part.trim()) : [];
  return ((parts.length > 1 && parts.at(-1)) || name).replace(/^[·\-:\s]+|[·\-:\s]+$/g, '');
}

/** What a text can be chosen from: no two with the same key, none without letters. */
export function poolOf(texts: readonly string[]): string[] {
  const byKey = new Map<string, string>();
  for (const text of texts) {
    const key = normCompare(text);
    if (key && !byKey.has(key)) byKey.set(key, text);
  }
  return [...byKey.values()];
}

/** The text of the given turn, leaving out the previous one; empty when there is none. */
export function chooseFrom(pool: readonly string[], previous = '', cycleIndex = 0): string {
  const others = pool.filter(text => normCompare(text) !== normCompare(previous));
  const choices = others.length ? others : pool;
  return choices[Math.max(0, Math.trunc(cycleIndex) || 0) % choices.length] ?? '';
}
