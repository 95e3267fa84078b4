import type { TimeSpan } from '../../model/ranges';
import type { TranscriptSegment } from '../../model/transcript';
import { dspRmsSlice } from '../sound/dsp-kernel';
import { SPEECH_RATE } from '../sound/source-audio';
import { normalizeWordTranscript, type RecognitionChunk } from '../transcript/ai-highlights-data';

// The words of one window of a source. A window's borders cut through sentences, and a recogniser leaves out or garbles
// what it hears in part: so it also gets the sound around the window, from pause to pause, as far as that has been read.

/** What a recogniser makes of a piece of sound. */
export interface Hearing {
  /**
   * Words with a blank before each, timed from the start of the sound. One without a blank goes on with the word before
   * it: scripts without blanks come in such parts.
   */
  words: RecognitionChunk[];
  /** The recogniser repeated itself instead of listening on, and what was said then is missing. */
  isStuck: boolean;
}

/** Part of a source's sound. */
export interface Sound {
  /** The second of the source at which it begins. */
  start: number;
  samples: Float32Array;
}

/** Seconds around a window in which the pauses are looked for: a window of 25 s then fills what a recogniser hears. */
const MARGIN = 2.5;
/** Where a recogniser that got stuck begins anew, in seconds from where it began. */
const NEW_STARTS = [0, -0.5, 0.5];
/** Seconds before a window that may be heard again. */
export const CONTEXT_SECONDS = MARGIN + 0.5;
/** Seconds of sound that a recogniser hears at a time. */
export const MOST_SECONDS = 30;
const PAUSE_SECONDS = 0.3;
const PAUSE_STEP = 0.05;
/** Seconds after the last word that may hold a sentence or two, and how loud they are then, compared to the window. */
const SHORTEST_REST = 1;
const LONGEST_REST = 10;
const LOUD_REST = 0.3;

/**
 * The transcript with what is said in one more window. The sentence that the window's start cuts through is heard anew from
 * the last pause before it, and takes the place of what the window before made of it.
 */
export async function hearWindow(
  recognise: (samples: Float32Array) => Promise<Hearing>,
  sound: Sound,
  window: TimeSpan,
  known: TranscriptSegment[],
): Promise<TranscriptSegment[]> {
  const pause = quietest(sound, window.start, window.start - MARGIN);
  const words = await hearFrom(recognise, sound, window, pause);

  const isRepeated = (start: number) => start >= pause && start < window.start;
  const before = known.flatMap(({ words = [] }) => words).filter(({ start }) => isRepeated(start)).length;
  const again = words.filter(({ timestamp: [start] }) => isRepeated(start)).length;
  // Music after the last word can keep the recogniser from hearing it again.
  const border = again >= before / 2 ? pause : (known.at(-1)?.end ?? pause);

  const isSettled = ({ end, words }: TranscriptSegment) => end <= border || !words;
  const open = known
    .filter(segment => !isSettled(segment))
    .flatMap(({ words = [] }) => words)
    .map(({ text, start, end }): RecognitionChunk => ({ text, timestamp: [start, end] }));
  const isBefore = ({ timestamp: [start] }: RecognitionChunk) => start < border;
  const joint = [...open.filter(isBefore), ...joinParts(words.filter(word => !isBefore(word)))];
  return [...known.filter(isSettled), ...normalizeWordTranscript(joint, endOfSound(sound))];
}

/**
 * The words from a time on that begin before the window's end. Only their starts tell on which side of a border they were
 * said: the end of a word before a pause may lie anywhere in the pause.
 */
async function hearFrom(
  recognise: (samples: Float32Array) => Promise<Hearing>,
  sound: Sound,
  window: TimeSpan,
  start: number,
): Promise<RecognitionChunk[]> {
  const end = quietest(sound, window.end, window.end + MARGIN);
  const words: RecognitionChunk[] = [];
  let from = start;
  while (from < window.end) {
    const heard = await hearClearly(recognise, sound, { start: from, end });
    words.push(...heard);
    const until = endOf(heard.at(-1)) ?? window.end;
    if (until < from + SHORTEST_REST || !goesOn(sound, window, until)) break;
    from = until;
  }
  return words.filter(({ timestamp: [start] }) => start < window.end);
}

const endOf = (word?: RecognitionChunk) => word?.timestamp[1] ?? undefined;

async function hearClearly(
  recognise: (samples: Float32Array) => Promise<Hearing>,
  sound: Sound,
  { start, end }: TimeSpan,
): Promise<RecognitionChunk[]> {
  let most: RecognitionChunk[] = [];
  for (const shift of NEW_STARTS) {
    const from = start + shift;
    const { words, isStuck } = await recognise(cut(sound, from, Math.min(end, from + MOST_SECONDS)));
    if (!isStuck || words.length > most.length) {
      most = words.map(({ text, timestamp: [start, end] }) => ({
        text,
        // In the silence before a source nobody speaks, but a first word may seem to begin there.
        timestamp: [Math.max(sound.start, start + from), end === null ? null : end + from],
      }));
    }
    if (!isStuck) break;
  }
  return most;
}

const endOfSound = ({ start, samples }: Sound) => start + samples.length / SPEECH_RATE;

/** Part of a sound, with silence where it hasn't begun yet. */
function cut({ start, samples }: Sound, from: number, to: number): Float32Array {
  const first = Math.round((from - start) * SPEECH_RATE);
  const last = first + Math.round((to - from) * SPEECH_RATE);
  if (first >= 0) return samples.subarray(first, last);
  const padded = new Float32Array(last - first);
  padded.set(samples.subarray(0, last), -first);
  return padded;
}

function loudness({ start, samples }: Sound, from: number, to: number): number {
  const sampleAt = (time: number) => Math.max(0, Math.min(samples.length, Math.round((time - start) * SPEECH_RATE)));
  return dspRmsSlice(samples, sampleAt(from), sampleAt(to), 4);
}

/** The middle of the longest pause from one time to another, before or after it, as far as the sound reaches. */
function quietest(sound: Sound, from: number, to: number): number {
  let best = from;
  let least = Number.POSITIVE_INFINITY;
  for (let step = 0; step <= Math.abs(to - from) / PAUSE_STEP; step++) {
    const time = from + Math.sign(to - from) * step * PAUSE_STEP;
    if (time < sound.start || time > endOfSound(sound)) break;
    const level = loudness(sound, time - PAUSE_SECONDS / 2, time + PAUSE_SECONDS / 2);
    if (level < least) [best, least] = [time, level];
  }
  return best;
}

/** Whether a window goes on after the last word that was heard: recognisers like to leave out the last sentence. */
function goesOn(sound: Sound, { start, end }: TimeSpan, until: number): boolean {
  const rest = end - until;
  return (
    rest > SHORTEST_REST && rest < LONGEST_REST && loudness(sound, until, end) > LOUD_REST * loudness(sound, start, end)
  );
}

/** Makes words of parts that are written without a blank between them. A comma or full stop ends such a word. */
function joinParts(parts: RecognitionChunk[]): RecognitionChunk[] {
  const words: RecognitionChunk[] = [];
  for (const part of parts) {
    const last = words.at(-1);
    const isPause = (endOf(last) ?? Number.POSITIVE_INFINITY) < part.timestamp[0] - PAUSE_SECONDS;
    if (!last || isPause || /^\s/.test(part.text) || /[、。，．！？.,!?]$/.test(last.text)) {
      words.push({ ...part });
    } else {
      last.text += part.text;
      last.timestamp = [last.timestamp[0], part.timestamp[1]];
    }
  }
  return words;
}
