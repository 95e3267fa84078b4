import { textOf } from '../../copy/sentences';
import { anyOf } from '../../copy/vocabulary';
import type { PlanCandidate } from '../../model/planning';
import type { TranscriptSegment } from '../../model/transcript';
import { LONGEST_SECONDS } from '../../timeline/times';
import { punctuation, routine } from './content-sentences';

// Windows of a transcript that tell a story: they begin with a sentence and end with one, a question before its answer.

// What a planner reads at most.
export const STORY_MAX_CANDIDATES = 64;
/** The most characters that all candidates may have together. */
export const STORY_TEXT_BUDGET = 18_000;

// What a window holds at most.
export const WINDOW_CUES = 200;
export const WINDOW_CHARACTERS = 2400;

/** Seconds of silence that end a sentence. */
const PAUSE = 1.2;

const opening =
  /[?？]|어떻게|왜|문제|난관|하지만|어려|비결|なぜ|どう|問題|課題|しかし|難し|\b(?:why|how|problem|challenge|but)\b/i;
const payoff =
  /그래서|따라서|결국|결과|해결|때문|そのため|だから|そこで|結果|解決|\b(?:therefore|because|result|solution|finally|so)\b/i;
const dependent = new RegExp(
  `^(?:${anyOf(
    `그것, 이것, 그렇게, 이렇게, 그래서, 따라서, 그런데, 그리고, 하지만, 그는, 그녀는, 그들은, 그때, それ, これ, その, この, 彼女, 彼, そして,
    しかし, だから`,
  )}|(?:it|this|that|these|those|he|she|they|and|but|so|therefore)\\b)`,
  'i',
);
const signOff = /^(?:오늘.{0,12}(?:여기까지|마치겠습니다)|시청해\s*주셔서|今日はここまで|以上です)/;

/** The segments as candidates hold them. Words and their times stay with them. */
export function spokenCues(segments: TranscriptSegment[], duration: number): TranscriptSegment[] {
  return segments.map(segment => ({
    ...segment,
    end: Math.min(segment.end, duration),
    text: segment.text.trim(),
  }));
}

/** Whether the speaker pauses between this end and the next cue. Nothing follows the last one, no pause either. */
export const pausesAfter = (end: number, next: TranscriptSegment | undefined): boolean =>
  next !== undefined && next.start - end >= PAUSE;

interface StoryWindow {
  start: number;
  end: number;
  cues: TranscriptSegment[];
  text: string;
  score: number;
}

/** Windows of at most `length` seconds, numbered by start. */
export function buildStoryCandidates(
  segments: TranscriptSegment[],
  duration: number,
  length = LONGEST_SECONDS,
): PlanCandidate[] {
  const pool = storyWindows(spokenCues(segments, duration), duration, length);
  const ranking = [...pool].sort((a, b) => b.score - a.score || a.start - b.start);
  for (let size = Math.min(STORY_MAX_CANDIDATES, pool.length); size > 0; size--) {
    const chosen = shortlist(pool, ranking, size, duration, length);
    if (chosen.reduce((sum, { text }) => sum + text.length, 0) > STORY_TEXT_BUDGET) continue;
    return chosen.map(({ start, end, text, cues }, index) => ({ id: index + 1, start, end, text, cues }));
  }
  return [];
}

function storyWindows(cues: TranscriptSegment[], duration: number, length: number): StoryWindow[] {
  const windows: StoryWindow[] = [];
  let nextStart = Number.NEGATIVE_INFINITY;
  for (const [index, cue] of cues.entries()) {
    if (routine.test(cue.text) || signOff.test(cue.text)) continue;
    const previous = cues[index - 1];
    const startsSentence = !previous || punctuation.test(previous.text) || pausesAfter(previous.end, cue);
    if (!startsSentence && cue.start < nextStart) continue;
    nextStart = cue.start + Math.max(1, 0.15 * length);

    const held = windowCues(cues, index, Math.min(duration, cue.start + length), Math.min(3, 0.35 * length));
    const last = held.at(-1);
    if (!last) continue;
    const end = Math.max(...held.map(spoken => spoken.end));
    const text = textOf(held);
    if (end - cue.start < 0.5 || text.length < 12) continue;
    const endsSentence = isComplete(last, cues[index + held.length], end);
    const score =
      (startsSentence ? 3 : 0) +
      (endsSentence ? 3 : 0) +
      (opening.test(cue.text) ? 2 : 0) +
      (payoff.test(text) ? 2 : 0) -
      (dependent.test(cue.text) ? 2 : 0);
    windows.push({ start: cue.start, end, cues: held, text, score });
  }
  return windows;
}

const isComplete = (cue: TranscriptSegment, next: TranscriptSegment | undefined, end = cue.end): boolean =>
  !next || punctuation.test(cue.text) || pausesAfter(end, next);

/** The cues from `first` to the last sentence that ends before `limit`; all of them when only the first seconds do. */
function windowCues(cues: TranscriptSegment[], first: number, limit: number, shortest: number): TranscriptSegment[] {
  const held: TranscriptSegment[] = [];
  let characters = 0;
  let complete = 0;
  for (const [offset, cue] of cues.slice(first, first + WINDOW_CUES).entries()) {
    characters += cue.text.length + 1;
    if (cue.start >= limit || cue.end > limit || characters > WINDOW_CHARACTERS) break;
    held.push(cue);
    if (isComplete(cue, cues[first + offset + 1])) complete = held.length;
  }
  const seconds = (held[complete - 1]?.end ?? 0) - (held[0]?.start ?? 0);
  return complete && seconds >= shortest ? held.slice(0, complete) : held;
}

/** The best of each part of the source, its first and its last story, and the best of the others. */
function shortlist(
  pool: StoryWindow[],
  ranking: StoryWindow[],
  size: number,
  duration: number,
  length: number,
): StoryWindow[] {
  const partOf = ({ start }: StoryWindow) => Math.min(size - 1, Math.floor((start / Math.max(duration, 0.5)) * size));
  const parts = new Map<number, StoryWindow>();
  for (const window of ranking) {
    if (!parts.has(partOf(window))) parts.set(partOf(window), window);
  }
  const [first, last] = [pool[0], pool.at(-1)];
  if (size >= 2 && first && last) {
    const tail = pool.find(({ start, end }) => end >= last.end && start >= last.start - length) ?? last;
    parts.set(0, first).set(partOf(tail), tail);
  }
  const chosen = new Set(parts.values());
  for (const window of ranking) {
    if (chosen.size === size) break;
    chosen.add(window);
  }
  return [...chosen].sort((a, b) => a.start - b.start);
}
