import { EMPHASIS_COLOR } from '../../model/look';
import type { PlanCandidate } from '../../model/planning';
import type { SubtitleCue, TranscriptSegment, TranscriptWord } from '../../model/transcript';
import { stripSpeakerArrows } from '../../shared/text';
import { overlapsMostly } from './semantic-highlights';

// Speech as timed text: groups of words, subtitle lines, sentences, and windows that could become a short.

/** A word or phrase as the recogniser hears it. */
export interface RecognitionChunk {
  /**
   * When the chunk was heard, in seconds of the audio that the recogniser was given. An end of null: it never closed
   * the word.
   */
  timestamp: [start: number, end: number | null];
  text: string;
}

const SENTENCE_END = /[.!?。！？]$/;
/** The shortest word, in seconds. */
const SHORTEST_WORD = 0.02;
/** The most characters of a subtitle line. */
const CUE_LENGTH = 36;
const MAX_CANDIDATES = 24;

interface WordGroup {
  start: number;
  end: number;
  text: string;
  words: TranscriptWord[];
  timing: 'word';
}

/** Words in groups of so many characters and seconds. A word is never cut: a longer one stands alone. */
function groupWords(
  words: TranscriptWord[],
  limits: { characters: number; seconds: number; splitSentences: boolean },
): WordGroup[] {
  const groups: WordGroup[] = [];
  let group: WordGroup | undefined;
  for (const word of words) {
    const isFull =
      group && (group.text.length + word.text.length > limits.characters || word.end - group.start > limits.seconds);
    if (!group || isFull) {
      group = { start: word.start, end: word.end, text: word.text, words: [{ ...word, offset: 0 }], timing: 'word' };
      groups.push(group);
    } else {
      group.words.push({ ...word, offset: group.text.length + 1 });
      group.text += ` ${word.text}`;
      group.end = Math.max(group.end, word.end);
    }
    if (limits.splitSentences && SENTENCE_END.test(word.text)) group = undefined;
  }
  return groups;
}

/** Groups of words in source time. The audio began at `offset` and ended at `duration`, both in the source. */
export function normalizeWordTranscript(
  chunks: RecognitionChunk[] | undefined,
  duration: number,
  offset = 0,
): TranscriptSegment[] {
  const words = (chunks ?? [])
    .map(({ timestamp: [start, end], text }) => ({
      start: start + offset,
      end: end === null ? duration : end + offset,
      text: stripSpeakerArrows(text),
      offset: 0,
    }))
    .filter(({ start, end, text }) => Number.isFinite(end) && start >= 0 && start < duration && text)
    .map(word => ({ ...word, end: Math.min(duration, Math.max(word.end, word.start + SHORTEST_WORD)) }))
    .sort((a, b) => a.start - b.start);
  return groupWords(words, { characters: 80, seconds: 6, splitSentences: true });
}

/**
 * Segments in source time from a recogniser that only times whole phrases. The audio began at `offset` and ended at
 * `duration`, both in the source.
 */
export function normalizeTranscript(
  chunks: RecognitionChunk[] | undefined,
  duration: number,
  offset = 0,
): TranscriptSegment[] {
  return (chunks ?? [])
    .map(({ timestamp: [start, end], text }) => ({
      start: Math.max(0, start + offset),
      end: end === null ? duration : Math.min(duration, end + offset),
      text: stripSpeakerArrows(text),
    }))
    .filter(({ start, end, text }) => Number.isFinite(start) && end > start && text)
    .sort((a, b) => a.start - b.start);
}

/** The lines of a short's subtitles. Without word times, the lines of a segment share its time equally. */
export function subtitleCues(segments: TranscriptSegment[]): SubtitleCue[] {
  return segments.flatMap(segment => (segment.words?.length ? wordCues(segment.words) : plainCues(segment)));
}

/** The subtitles of a planned clip. Each word lights up as it is spoken. */
export function spokenSubtitles(segments: TranscriptSegment[]) {
  return {
    subtitleCues: subtitleCues(segments),
    autoSubtitles: true,
    captionEmphasis: 'spoken',
    captionEmphasisColor: EMPHASIS_COLOR,
  } as const;
}

function wordCues(words: TranscriptWord[]): SubtitleCue[] {
  const spoken = words.map(word => ({ ...word, text: stripSpeakerArrows(word.text) })).filter(({ text }) => text);
  return groupWords(spoken, { characters: CUE_LENGTH, seconds: 4, splitSentences: false });
}

function plainCues({ start, end, text }: TranscriptSegment): SubtitleCue[] {
  const lines = stripSpeakerArrows(text).match(/.{1,36}(?:\s|$)|.{36}/gu) ?? [];
  const seconds = (end - start) / lines.length;
  return lines.map((line, index) => ({
    start: start + seconds * index,
    end: start + seconds * (index + 1),
    text: line.trim(),
  }));
}

/** Distinct sentences of 12 to 300 characters, in their order. */
export function sourceSentences(text: string): string[] {
  const sentences = splitSentences(stripSpeakerArrows(text)).map(sentence => sentence.trim());
  return [...new Set(sentences)].filter(({ length }) => length >= 12 && length <= 300);
}

function splitSentences(text: string): string[] {
  // Older web views have no segmenter.
  if (!('Segmenter' in Intl)) return text.match(/[^.!?。！？]+(?:[.!?。！？]+[”’"']*|$)/g) ?? [];
  return Array.from(new Intl.Segmenter(undefined, { granularity: 'sentence' }).segment(text), part => part.segment);
}

/**
 * At most 24 windows of about `length` seconds, numbered from 1. A long source gives windows from all of its parts:
 * comparing them takes time on a phone.
 */
export function buildHighlightCandidates(
  segments: TranscriptSegment[],
  duration: number,
  length = 30,
): PlanCandidate[] {
  const windows: Omit<PlanCandidate, 'id'>[] = [];
  let nextStart = -1;
  for (const segment of segments) {
    if (segment.start < nextStart) continue;
    const start = Math.max(0, segment.start - 0.15);
    const limit = Math.min(duration, start + length);
    const end = segments.findLast(({ end }) => end > start && end <= limit)?.end ?? limit;
    const spoken = segments.filter(cue => cue.end > start && cue.start < end && cue.end <= end + 0.02);
    const text = spoken
      .map(cue => cue.text)
      .join(' ')
      .trim();
    if (text.length < 12 || end - start < 0.5) continue;
    const cues = spoken.map(cue => ({ ...cue, start: Math.max(start, cue.start), end: Math.min(end, cue.end) }));
    windows.push({ start, end, text, cues });
    nextStart = start + Math.max(0.7 * length, 3);
  }
  return spreadEvenly(windows, MAX_CANDIDATES).map((window, index) => ({ id: index + 1, ...window }));
}

/** At most `count` entries, from the first to the last at even distances. `count` is at least 2. */
export function spreadEvenly<Entry>(list: Entry[], count: number): Entry[] {
  if (list.length <= count) return list;
  const step = (list.length - 1) / (count - 1);
  const kept = new Set(Array.from({ length: count }, (_, index) => Math.round(index * step)));
  return list.filter((_, index) => kept.has(index));
}

/**
 * The candidates that a model names by number at the end of its reply: at most `count`, by start, none of which lies
 * mostly in another. Fails with a sentence when there are none.
 */
export function parseHighlightSelection(
  reply: unknown,
  candidates: readonly PlanCandidate[],
  count: number,
): PlanCandidate[] {
  const answer = String(reply ?? '').replace(/<think>[\s\S]*?<\/think>/g, '');
  const numbers = [...answer.matchAll(/\[[^[\]]*\]/g)].flatMap(([list]) => integersOf(list)).at(-1);
  if (!numbers) throw new Error('AI 추천을 해석하지 못했어요. 다시 분석하거나 구간을 직접 선택해주세요.');
  const picked: PlanCandidate[] = [];
  for (const number of numbers) {
    const candidate = candidates.find(({ id }) => id === number);
    const isFree = candidate && !picked.some(other => other === candidate || overlapsMostly(other, candidate));
    if (isFree && picked.length < count) picked.push(candidate);
  }
  if (!picked.length) throw new Error('원본 대본과 일치하는 추천 구간이 없어요. 다시 분석해주세요.');
  return picked.sort((a, b) => a.start - b.start);
}

/** The list in an array of its own, or nothing when it holds anything else. */
function integersOf(list: string): number[][] {
  try {
    const numbers: unknown = JSON.parse(list);
    return Array.isArray(numbers) && numbers.every(Number.isInteger) ? [numbers] : [];
  } catch {
    return [];
  }
}
