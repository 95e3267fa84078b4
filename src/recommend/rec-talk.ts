import { buildReinterpretationNote } from '../copy/commentary';
import { cleanCue, cleanSubtitleCueText } from '../copy/cue-text';
import { openingHeadline } from '../copy/headline';
import {
  danglingEnd,
  danglingStart,
  fragmentEnd,
  greeting,
  hookWords,
  nonSpeech,
  outro,
  productWords,
  strongClosure,
  teaser,
} from '../copy/vocabulary';
import type { TimeSpan } from '../model/ranges';
import type { Recommendation, RecommendationCue } from '../model/recommendation';
import type { SubtitleCue } from '../model/transcript';
import { shortened } from '../shared/text';
import { clamp, tenth } from '../timeline/times';
import { type Envelope, envelopeOf, type Loudness, snapBoundaryToPause } from './rec-pauses';
import {
  keepsGap,
  LONGEST_WINDOW,
  numberedCards,
  sourceSeconds,
  targetWindowBounds,
  type WindowBounds,
} from './rec-windows';
import { cuesOfSpeech, type Speech } from './recommendation-data';

/** A line of the talk, with what it means for a window that begins or ends with it. */
interface Line {
  cue: SubtitleCue;
  /** The start of a window that begins with the line, and its score; absent when none may. */
  opening?: { time: number; score: number };
  /** The end of a window that ends with the line, and its score; absent when none may. */
  closing?: { time: number; score: number; min: number; max: number };
}

interface Talk {
  lines: Line[];
  duration: number;
  bounds: WindowBounds;
  sound?: Envelope;
}

interface TalkWindow extends TimeSpan {
  score: number;
  /**
   * The window is shorter than wanted. Only the last lines can make such a one: what is said there may be all there is.
   */
  isShort: boolean;
  /** The place of the window's first line. */
  first: number;
  last: number;
}

/** The parts of a talk that begin after a pause, end with a sentence and say the most. Empty when nothing usable is said. */
export function recommendFromTranscript(
  transcript: Speech,
  duration: number,
  { count = 3, ...loudness }: Loudness & { count?: number } = {},
): Recommendation[] {
  const seconds = sourceSeconds(duration);
  const bounds = targetWindowBounds(seconds);
  const sound = envelopeOf(loudness, seconds);
  const cues = spokenCues(transcript, seconds);
  const lines = cues.map((cue, index) => ({
    cue,
    opening: openingAt(cues, index, seconds, bounds, sound),
    closing: closingAt(cues, index, seconds),
  }));
  const talk = { lines, duration: seconds, bounds, sound };
  const found = lines.flatMap((_, first) => windowsFrom(first, talk));
  // Greetings and thanks make a card only where nothing else is said.
  const onlyGreets = ({ first, last }: TalkWindow) => cues.slice(first, last + 1).every(cue => greeting.test(cue.text));
  const telling = found.filter(window => !(window.isShort && onlyGreets(window)));
  const windows = (telling.length ? telling : found).sort((a, b) => b.score - a.score);

  const taken: TalkWindow[] = [];
  for (const gap of [bounds.minGap, 0.5]) {
    for (const window of windows) {
      if (taken.length < count && keepsGap(window, taken, gap)) taken.push(window);
    }
  }
  return numberedCards(
    taken.map(({ start, end, first, last }) => ({ start, end, ...cardOf(cues.slice(first, last + 1)) })),
    duration,
  );
}

function cardOf(cues: SubtitleCue[]) {
  const text = cues.map(cue => cue.text).join(' ');
  const headline = openingHeadline(cues.map(cue => cue.text));
  return {
    source: 'transcript' as const,
    headline,
    summary: shortened(text, 78),
    reinterpretationNote: buildReinterpretationNote({ cues, transcript: text, headline }),
    cues: structuredClone(cues),
  };
}

function spokenCues(transcript: Speech, duration: number): SubtitleCue[] {
  return cuesOfSpeech(transcript)
    .filter(cue => !nonSpeech.test(cue.text))
    .map(cue => ({
      ...cue,
      start: clamp(cue.start || 0, 0, duration),
      end: clamp(cue.end || 0, 0, duration),
      text: cleanSubtitleCueText(cue.text),
    }))
    .filter(({ start, end, text }) => text && end > start + 0.05)
    .sort((a, b) => a.start - b.start);
}

/** Whether there are so many captions that they break sentences anywhere. */
const isDense = (cues: SubtitleCue[]) => cues.length >= 12;

function openingAt(
  cues: SubtitleCue[],
  index: number,
  duration: number,
  { margin }: WindowBounds,
  sound: Envelope | undefined,
): Line['opening'] {
  const cue = cues[index];
  const previous = cues[index - 1];
  if (!cue || (duration >= 60 && cues.length > 8 && cue.start < 0.6 * margin)) return undefined;
  const gap = previous ? Math.max(0, cue.start - previous.end) : 2;
  const followsSentence = !previous || /[.?!…~]$/.test(previous.text) || strongClosure.test(previous.text);
  const goesOn = (gap < 0.18 && danglingStart.test(cue.text)) || (gap < 0.08 && !followsSentence);
  if (previous && isDense(cues) && goesOn) return undefined;

  const lead = gap >= 0.35 ? Math.min(0.15, 0.35 * gap) : 0;
  const start = Math.max(previous ? previous.end + 0.06 : 0, cue.start - lead);
  const min = Math.max(0, previous ? previous.end + 0.05 : cue.start - 0.4);
  const max = Math.min(duration - 0.5, cue.start + 0.12);
  return {
    time:
      sound && max > min
        ? snapBoundaryToPause(sound, start, { role: 'start', radius: 0.45, min, max })
        : clamp(tenth(start), 0, Math.max(0, duration - 0.5)),
    score: scoreOf(gap, [0.8, 3.4], [0.28, 2.4]) ?? (followsSentence ? 1 : -1.8),
  };
}

function closingAt(cues: SubtitleCue[], index: number, duration: number): Line['closing'] {
  const cue = cues[index];
  if (!cue) return undefined;
  const next = cues[index + 1];
  const { end, text } = cue;
  const gap = next ? Math.max(0, next.start - end) : 2;
  const hasMark = /[.!]$/.test(text);
  const isClosed = hasMark || strongClosure.test(text);
  if (next && isDense(cues) && (!isClosed || (gap < 0.12 && !hasMark))) return undefined;
  if (next && [danglingEnd, fragmentEnd, teaser, announcement].some(pattern => pattern.test(text))) return undefined;

  const score = (scoreOf(gap, [0.75, 4.2], [0.28, 3]) ?? (hasMark ? 1.6 : 0.4)) + (isClosed ? 2.4 : 0);
  const min = end - 0.08;
  if (!next) return { time: Math.min(duration, end + 0.3), score, min, max: Math.min(duration, end + 0.45) };
  const max = Math.min(duration, next.start - 0.22);
  if (gap >= 0.45) return { time: Math.min(end + 0.28, Math.max(end + 0.05, next.start - 0.3)), score, min, max };
  return { time: gap >= 0.15 ? end + Math.min(0.1, 0.3 * gap) : end, score, min, max };
}

/** Matches a line after which the next item is about to be named. */
const announcement = /(?:다음|두\s*번째|세\s*번째)\s*(?:아이템|제품|물건|템|순서)[은는이가도]?\s*$/;

/** The score of the first step that the value reaches. */
const scoreOf = (value: number, ...steps: [from: number, score: number][]) =>
  steps.find(([from]) => value >= from)?.[1];

function windowsFrom(first: number, { lines, duration, bounds, sound }: Talk): TalkWindow[] {
  const { minLen, maxLen, targetLen } = bounds;
  const begin = lines[first];
  if (!begin?.opening) return [];
  const { time: start, score: openingScore } = begin.opening;
  const rest = lines.slice(first);
  const longest = Math.min(LONGEST_WINDOW, maxLen + 5);
  const tooLong = rest.findIndex(({ cue }) => cue.end - begin.cue.start > longest);
  const reach = tooLong < 0 ? rest : rest.slice(0, tooLong);

  // The words of all windows from here are counted in one text: each window is a beginning of it.
  const text = reach.map(({ cue }) => cue.text).join(' ');
  const products = endsOf(text, productWords);
  const hooks = endsOf(text, hookWords);
  const farewell = lines.length > 6 ? outro.exec(text) : null;
  const textEnd = farewell ? farewell.index + farewell[0].length : Number.POSITIVE_INFINITY;

  const windows: TalkWindow[] = [];
  let length = -1;
  for (const [offset, { cue, closing }] of reach.entries()) {
    length += 1 + cue.text.length;
    const last = first + offset;
    const isLast = last === lines.length - 1;
    const isBrief = cue.end - begin.cue.start < Math.min(minLen, 0.22 * duration);
    if (isBrief && !isLast) continue;
    if (length >= textEnd) break;
    if (!closing) continue;

    const end = endOf(start, closing, duration, sound);
    const seconds = end - start;
    const isShort = isBrief || seconds < Math.min(0.85 * minLen, 0.2 * duration);
    if ((isShort && !isLast) || seconds > LONGEST_WINDOW) continue;
    const rate = length / Math.max(1, seconds);
    const score =
      2.4 * countUpTo(products, length) +
      1.15 * countUpTo(hooks, length) +
      openingScore +
      closing.score +
      2.2 * (1 - Math.min(1, Math.abs(seconds - targetLen) / Math.max(7, targetLen))) +
      (rate >= 2.2 && rate <= 9.5 ? 1 : 0.55);
    windows.push({ start: tenth(start), end: tenth(end), score, isShort, first, last });
  }
  return windows;
}

function endOf(
  start: number,
  closing: NonNullable<Line['closing']>,
  duration: number,
  sound: Envelope | undefined,
): number {
  const min = Math.max(start + 1, closing.min);
  return sound && closing.max > min
    ? snapBoundaryToPause(sound, closing.time, { role: 'end', radius: 0.55, min, max: closing.max })
    : clamp(tenth(closing.time), start + 0.5, Math.min(duration, start + LONGEST_WINDOW));
}

/** Where the words end in the text. */
const endsOf = (text: string, words: RegExp) =>
  Array.from(text.matchAll(words), match => match.index + match[0].length);

const countUpTo = (ends: number[], length: number) => ends.filter(end => end <= length).length;

interface BridgeOptions {
  clipStart?: number;
  clipEnd?: number;
  /** The longest pause that is closed, in seconds; `largestCueGap` gives it. */
  maxGap?: number;
}

/** The cues as subtitles of a clip: cleaned, with short pauses closed. Texts that only stand in on a card are none. */
export function bridgeSubtitleCueGaps<Cue extends RecommendationCue>(
  cues: Cue[] | undefined,
  { clipStart = 0, clipEnd = Number.POSITIVE_INFINITY, maxGap = 1.8 }: BridgeOptions = {},
): Cue[] {
  const lines = structuredClone(cues ?? [])
    .filter(cue => !cue.standIn)
    .map(cue => cleanCue(cue))
    .filter(cue => cue.text)
    .sort((a, b) => a.start - b.start);
  const isShort = (gap: number, longest: number) => gap > 0 && gap <= longest;
  return lines.map((cue, index) => {
    const next = lines[index + 1];
    const [end, longest] = next ? [next.start, maxGap] : [clipEnd, 1.6];
    return {
      ...cue,
      start: index === 0 && isShort(cue.start - clipStart, 1.2) ? Math.max(0, clipStart) : cue.start,
      end: isShort(end - cue.end, longest) ? end : cue.end,
    };
  });
}
