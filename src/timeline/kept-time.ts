import type { ClipRange, KeptSegment, TimeSpan } from '../model/ranges';

/** The kept segments by start; the whole range when nothing is cut out. */
export function keptSegments({ start, end, cuts }: ClipRange): KeptSegment[] {
  return cuts?.length ? cuts.toSorted((a, b) => a.start - b.start) : [{ start, end }];
}

/** Seconds that the kept segments play. */
export function keptSeconds(clip: ClipRange): number {
  return keptSegments(clip).reduce((sum, { start, end }) => sum + Math.max(0, end - start), 0);
}

/** What of the segments lies inside a span, without splinters of up to 0.05 s. */
export function segmentsInside(segments: readonly KeptSegment[] | undefined, span: TimeSpan): KeptSegment[] {
  return (segments ?? [])
    .map(({ start, end }) => ({ start: Math.max(start, span.start), end: Math.min(end, span.end) }))
    .filter(({ start, end }) => end - start > 0.05);
}
