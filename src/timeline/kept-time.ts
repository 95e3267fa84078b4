import type { ClipRange, KeptSegment, TimeSpan } from '../model/ranges';
import { overlapSeconds } from './times';

/** The kept segments by start; the whole range when nothing is cut out. */
export function keptSegments({ start, end, cuts }: ClipRange): KeptSegment[] {
  return cuts?.length ? cuts.toSorted((a, b) => a.start - b.start) : [{ start, end }];
}

/** Seconds that the kept segments play. */
export function keptSeconds(clip: ClipRange): number {
  return keptSegments(clip).reduce((sum, { start, end }) => sum + Math.max(0, end - start), 0);
}

/** Seconds that the short has played at `time` of the source: what is cut out doesn't count. */
export function playedSeconds({ start, cuts }: Pick<Partial<ClipRange>, 'start' | 'cuts'>, time: number): number {
  if (!cuts?.length) return Math.max(0, time - (start || 0));
  return cuts.reduce((played, cut) => played + Math.max(0, Math.min(time, cut.end) - cut.start), 0);
}

export const totalSeconds = (clips: readonly ClipRange[]): number =>
  clips.reduce((sum, clip) => sum + keptSeconds(clip), 0);

/** Whether two clips of a source are takes of the same short: they share more than half of the shorter one. */
export function isSameShort(one: ClipRange, other: ClipRange): boolean {
  const shared = keptSegments(one).flatMap(a => keptSegments(other).map(b => Math.max(0, overlapSeconds(a, b))));
  const seconds = shared.reduce((sum, part) => sum + part, 0);
  return seconds > Math.min(keptSeconds(one), keptSeconds(other)) / 2;
}

/** The span from the first to the last second that a clip plays. */
export function keptSpan(clip: ClipRange): TimeSpan {
  const segments = keptSegments(clip);
  return { start: segments[0]?.start ?? clip.start, end: segments.at(-1)?.end ?? clip.end };
}

/** Whether the segments play enough of a line for it to count: 0.08 s. */
export const isHeard = (line: TimeSpan, segments: readonly TimeSpan[]): boolean =>
  segments.some(segment => overlapSeconds(line, segment) >= 0.08);

export const linesHeard = <Line extends TimeSpan>(lines: readonly Line[], segments: readonly TimeSpan[]): Line[] =>
  lines.filter(line => isHeard(line, segments));

/** The subtitles that a short plays. It knows those beside its range as well, for when that grows again. */
export const playedLines = <Line extends TimeSpan>({
  start = 0,
  end = Number.POSITIVE_INFINITY,
  cuts,
  subtitleCues = [],
}: Partial<ClipRange> & { subtitleCues?: Line[] }): Line[] =>
  linesHeard(subtitleCues, keptSegments({ start, end, cuts }));

/**
 * Whether one of the parts has the time of a line. A line or a card can end a moment inside the next line, which leaves
 * that its time; some lines are no longer than such a moment themselves.
 */
export const isTaken = (line: TimeSpan, parts: readonly TimeSpan[]): boolean =>
  parts.some(part => overlapSeconds(line, part) >= Math.min(0.12, line.end - line.start));

/** The lines, and those of an older list that are said where none of them is. */
export const withOlderLines = <Line extends TimeSpan>(lines: readonly Line[], older: readonly Line[] = []): Line[] => [
  ...lines,
  ...older.filter(line => !isTaken(line, lines)),
];

/** What of the segments lies inside a span, without splinters of up to 0.05 s. */
export function segmentsInside(segments: readonly KeptSegment[] | undefined, span: TimeSpan): KeptSegment[] {
  return (segments ?? [])
    .map(({ start, end }) => ({ start: Math.max(start, span.start), end: Math.min(end, span.end) }))
    .filter(({ start, end }) => end - start > 0.05);
}
