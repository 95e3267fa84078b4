import type { TimedText } from '../../model/translation';
import { isRecordOf } from '../../shared/text';

/** The trimmed text; empty for a value that is no text. */
export const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

interface SegmentRules {
  /** The latest second at which a segment may end. */
  latestEnd: number;
  /** The most characters of one segment. */
  longest: number;
  /** The most characters of all segments together. */
  longestAll: number;
  /** What to say when a rule is broken. */
  sentences: { otherKeys: string; times: string; length: string };
}

/** Segments from outside with numbers as times and trimmed texts, in the order of their starts. */
export function readSegments(
  list: unknown[],
  { latestEnd, longest, longestAll, sentences }: SegmentRules,
): TimedText[] {
  let earliest = 0;
  const segments = list.map(item => {
    if (!isRecordOf(item, 'start', 'end', 'text')) throw new Error(sentences.otherKeys);
    const segment = { start: Number(item.start), end: Number(item.end), text: trimmedText(item.text) };
    const { start, end, text } = segment;
    const isInOrder = start >= earliest && end > start && end <= latestEnd;
    if (!isInOrder || !text || text.length > longest) throw new Error(sentences.times);
    earliest = start;
    return segment;
  });
  if (segments.reduce((sum, { text }) => sum + text.length, 0) > longestAll) throw new Error(sentences.length);
  return segments;
}
