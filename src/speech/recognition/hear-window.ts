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
  /** The recogniser repeated itself or guessed instead of listening on, and what was said then is missing. */
  isStuck: boolean;
}

/** Part of a source's sound. */
export interface Sound {
  /** The second of the source at which it begins. */
  start: number;
  samples: Float32Array;
}

/** Seconds before a window in which a pause is looked for: the sentence at a border is heard whole. */
const LOOK_BACK = 5;
/** The same after a window. */
export const LOOK_AHEAD = 2.5;
/** Where a recogniser that got stuck begins anew, in seconds from where it began. */
const NEW_STARTS = [0, -0.5, 0.5];
/** Seconds of sound in which even a clear word is often taken for noise: only so short a one is worth every start. */
const SHORT_SOUND = 5;
/** Seconds before a window that may be heard again. */
export const CONTEXT_SECONDS = LOOK_BACK + 0.5;
/** Seconds of sound that a recogniser hears at a time. */
export const MOST_SECONDS = 30;
/** Seconds of a pause between phrases, and the steps in which one is looked for. */
const PAUSE_SECONDS = 0.3;
const PAUSE_STEP = 0.05;
/** The longest word in seconds: recognisers stretch one over a pause, or over what they leave out. */
const LONGEST_WORD = 2;
/** Seconds after which a phrase without blanks ends: at the latest, and where a reader would end it. */
const LONGEST_PHRASE = 3;
const LONG_PHRASE = 1.5;
/** Seconds by which a word begins before its time at most. */
const LATEST_START = 1;
/** How loud speech is at least, compared to most words that were heard around it. */
const LOUD = 0.4;
/** Seconds over which speech is that loud: the beat of some music is as loud, but shorter. */
const LOUD_SECONDS = 0.5;
/** Seconds without words that are worth another hearing. */
const SHORTEST_STRETCH = 1;
/** Hearings without words after which a window, or the rest of it, counts as music: one alone may have been laughter. */
const MOST_IN_VAIN = 2;

/** Seconds by which a word after a pause is timed too late at most; one that opens a talk may be later still. */
const LATEST_TIME = 0.5;
const LATEST_OPENING = 1;
const ONSET_STEP = 0.02;
/** How much louder than the pause the first sound of a word is at least, compared to most words. */
const FIRST_SOUND = 0.1;

type Recognise = (samples: Float32Array) => Promise<Hearing>;

/** A word, or a part of one, in the time of the source. */
interface Word extends TimeSpan {
  text: string;
}

/**
 * The transcript with what is said in one more window. The sentence that the window's start cuts through is heard anew from
 * the last pause before it, and takes the place of what the window before made of it.
 */
export async function hearWindow(
  recognise: Recognise,
  sound: Sound,
  window: TimeSpan,
  known: TranscriptSegment[],
): Promise<TranscriptSegment[]> {
  const pause = pauseBefore(sound, window.start);
  const end = quietest(sound, window.end, Math.min(window.end + LOOK_AHEAD, pause + MOST_SECONDS));
  const heard = await hearAll(recognise, sound, { start: pause, end }, window.end);
  // Only their starts tell on which side of a border words were said: the end of one before a pause may lie anywhere in it.
  const words = heard.filter(({ start }) => start < window.end);

  const isRepeated = ({ start }: TimeSpan) => start >= pause && start < window.start;
  const before = known.flatMap(({ words = [] }) => words).filter(isRepeated).length;
  // Music after the last word can keep the recogniser from hearing it again.
  const border = words.filter(isRepeated).length >= before / 2 ? pause : (known.at(-1)?.end ?? pause);

  const isSettled = ({ end, words }: TranscriptSegment) => end <= border || !words;
  const open = known.filter(segment => !isSettled(segment)).flatMap(({ words = [] }) => words);
  const added = fromTheirSound(
    sound,
    words.filter(({ start }) => start >= border),
    border,
  );
  const joint = [...open.filter(({ start }) => start < border), ...joinParts(added, pauseBefore(sound, window.end))];
  const chunks = joint.map(({ text, start, end }): RecognitionChunk => ({ text, timestamp: [start, end] }));
  return [...known.filter(isSettled), ...normalizeWordTranscript(chunks, endOfSound(sound))];
}

/**
 * The words of a span. A recogniser stops early when it likes, so each stretch that is as loud as speech and has no words is
 * heard by itself, the loudest first, until it has some or gave none. The next window takes over at `until`.
 */
async function hearAll(recognise: Recognise, sound: Sound, span: TimeSpan, until: number): Promise<Word[]> {
  let words = await hearClearly(recognise, sound, span);
  const inVain: TimeSpan[] = [];
  while (words.length && inVain.length < MOST_IN_VAIN) {
    const level = LOUD * medianLoudness(sound, words);
    const [stretch] = gapsBetween(sound, span, [...words, ...inVain], level)
      .map(gap => ({ ...gap, loudness: loudestPart(sound, gap.start, Math.min(gap.end, until)) }))
      .filter(({ loudness }) => loudness > level)
      .sort((a, b) => b.loudness - a.loudness);
    if (!stretch) break;
    // A stretch begins in a pause, and music takes the most hearings: another start would only take longer.
    const heard = await hearOnce(recognise, sound, stretch);
    const found = heard.words.filter(({ start }) => start >= stretch.start && start < stretch.end);
    // Words that would take less time than the loud moment does are made up.
    if (found.reduce((sum, { start, end }) => sum + end - start, 0) < LOUD_SECONDS) inVain.push(stretch);
    else words = [...words, ...found].sort((a, b) => a.start - b.start);
  }
  return words;
}

/** Words after a border that begin where their sound does: recognisers time one after a pause late, and all others well. */
function fromTheirSound(sound: Sound, words: Word[], border: number): Word[] {
  const typical = medianLoudness(sound, words);
  const starts = words.map(({ start }, at) => {
    // Further back may lie the end of the word before, unless that is over.
    const earliest = Math.min(
      Math.max(start - LATEST_TIME, words[at - 1]?.start ?? 0),
      Math.max(start - LATEST_OPENING, words[at - 1]?.end ?? border),
    );
    const times = steps(start, earliest, ONSET_STEP);
    const before = times.map(time => loudness(sound, time - PAUSE_SECONDS, time));
    // Music goes on in a pause.
    const pause = Math.min(...before);
    if (pause > LOUD * typical) return start;
    const onset = times[before.findIndex(level => level < 1.2 * pause + FIRST_SOUND * typical)];
    // Ranges are kept in tenths: rounded up, one that ends before the word would hold its first sound.
    return onset === undefined ? start : Math.max(earliest, Math.floor(10 * onset) / 10);
  });
  return words.map(({ text, end }, at) => ({
    text,
    start: starts[at] ?? end,
    end: Math.min(end, starts[at + 1] ?? end),
  }));
}

/** What lies between parts of a span, from pause to pause. */
function gapsBetween(sound: Sound, span: TimeSpan, parts: TimeSpan[], level: number): TimeSpan[] {
  // Next to a pause the times of a word are often wrong: it begins earlier, or ends later.
  const pauseFrom = (time: number, to: number) =>
    steps(time, to).find(time => loudnessAround(sound, time) < level) ?? time;
  const gaps: TimeSpan[] = [];
  let from = span.start;
  for (const { start, end } of parts.toSorted((a, b) => a.start - b.start)) {
    gaps.push({ start: from, end: pauseFrom(start, Math.max(from, start - LATEST_START)) });
    from = Math.max(from, pauseFrom(end, Math.max(end, start + LONGEST_WORD)));
  }
  return [...gaps, { start: from, end: span.end }];
}

async function hearClearly(recognise: Recognise, sound: Sound, { start, end }: TimeSpan): Promise<Word[]> {
  let most: Word[] = [];
  for (const [before, shift] of NEW_STARTS.entries()) {
    if (before === MOST_IN_VAIN && !most.length && end - start > SHORT_SOUND) break;
    const { words, isStuck } = await hearOnce(recognise, sound, { start: start + shift, end });
    if (!isStuck || words.length > most.length) most = words;
    if (!isStuck) break;
  }
  return most;
}

async function hearOnce(recognise: Recognise, sound: Sound, { start, end }: TimeSpan) {
  const { words, isStuck } = await recognise(cut(sound, start, Math.min(end, start + MOST_SECONDS)));
  return { words: inSource(sound, start, words), isStuck };
}

/** Words of a sound that begins at `from`, none of them longer than a word can be. */
function inSource(sound: Sound, from: number, words: RecognitionChunk[]): Word[] {
  return words.flatMap(({ text, timestamp: [start, end] }) => {
    // An answer that reached its longest breaks off in a word.
    if (end === null) return [];
    // In the silence before a source nobody speaks, but a first word may seem to begin there.
    return { text, start: Math.max(sound.start, start + from), end: Math.min(end, start + LONGEST_WORD) + from };
  });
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

const loudnessAround = (sound: Sound, time: number) =>
  loudness(sound, time - PAUSE_SECONDS / 2, time + PAUSE_SECONDS / 2);

function medianLoudness(sound: Sound, words: Word[]): number {
  const levels = words.map(({ start, end }) => loudness(sound, start, end)).sort((a, b) => a - b);
  return levels[Math.floor(levels.length / 2)] ?? 0;
}

/** How loud the loudest moment is that is long enough for speech; 0 where too little time is left. */
function loudestPart(sound: Sound, from: number, to: number): number {
  if (to - from <= SHORTEST_STRETCH) return 0;
  return Math.max(...steps(from, to - LOUD_SECONDS).map(time => loudness(sound, time, time + LOUD_SECONDS)));
}

/** Times from one to another, before or after it. */
function steps(from: number, to: number, length = PAUSE_STEP): number[] {
  const count = Math.floor(Math.abs(to - from) / length) + 1;
  return Array.from({ length: count }, (_, step) => from + Math.sign(to - from) * step * length);
}

/** The middle of the longest pause from one time to another, before or after it, as far as the sound reaches. */
function quietest(sound: Sound, from: number, to: number): number {
  let best = from;
  let least = Number.POSITIVE_INFINITY;
  for (const time of steps(from, to)) {
    if (time < sound.start || time > endOfSound(sound)) break;
    const level = loudnessAround(sound, time);
    if (level < least) [best, least] = [time, level];
  }
  return best;
}

/** Where the window that begins at a border is heard from. */
const pauseBefore = (sound: Sound, border: number) => quietest(sound, border, border - LOOK_BACK);

/**
 * Makes words of parts that are written without a blank between them. A comma, a full stop or a pause ends such a word, and
 * so does the pause at which the next window begins. One without any ends before a new Japanese noun or verb.
 */
function joinParts(parts: Word[], pause: number): Word[] {
  const words: Word[] = [];
  for (const part of parts) {
    const last = words.at(-1);
    const isNew =
      !last ||
      /^\s/.test(part.text) ||
      /[、。，．！？.,!?]$/.test(last.text) ||
      part.start - last.end > PAUSE_SECONDS ||
      (last.start < pause && part.start >= pause) ||
      part.end - last.start > LONGEST_PHRASE ||
      (last.end - last.start > LONG_PHRASE &&
        /\p{Script=Hiragana}$/u.test(last.text) &&
        /^\p{Script=Han}/u.test(part.text));
    if (isNew) words.push({ ...part });
    else Object.assign(last, { text: last.text + part.text, end: part.end });
  }
  return words;
}
