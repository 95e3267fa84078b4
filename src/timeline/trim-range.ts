import type { ClipRange, KeptSegment, TimeSpan } from '../model/ranges';
import { keptSeconds, keptSpan, totalSeconds } from './kept-time';
import { clamp, fitsOneShort, HAIR, LONGEST_SECONDS, SHORTEST_SECONDS, tenth, thousandth } from './times';

// Times are seconds of the source. No function changes what it is given, and no result ends after `duration`: the
// last tenth of a source that ends between two tenths is a shorter one.

/** Writes seconds as "12:03.4". */
export function trimTime(seconds: number): string {
  const tenths = Number.isFinite(seconds) ? Math.max(0, Math.round(10 * tenth(seconds))) : 0;
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`;
}

/** Reads "1:23.4", "83.4" and "1:02:03"; NaN for any other text. */
export function parseTrimTime(text: string): number {
  const parts = text.trim().split(':');
  if (parts.length > 3 || !parts.every(part => /^\d+(\.\d+)?$/.test(part))) return Number.NaN;
  const [first = 0, ...rest] = parts.map(Number);
  return rest.every(part => part < 60) ? rest.reduce((sum, part) => sum * 60 + part, first) : Number.NaN;
}

/**
 * Moves one edge, in tenths; the range keeps a short's length. An edge that would read as before stays as exact as it
 * is, and a value that is no number changes nothing.
 */
export function trimEdge(clip: ClipRange, key: 'start' | 'end', value: number, duration: number): TimeSpan {
  const { start, end } = clip;
  if (!Number.isFinite(value)) return { start, end };
  const longest = longestSpan(clip);
  // Without any of its parts, a joined short plays all that was cut out between them. That has to fit a short as well.
  const wanted = key === 'start' ? end - tenth(value) : tenth(value) - start;
  const played = fitsOneShort(end - start) || fitsOneShort(wanted) ? clip : keptSpan(clip);
  const [time, low, high] =
    key === 'start'
      ? [start, Math.max(0, end - longest), played.end - 0.1]
      : [end, played.start + 0.1, Math.min(duration, start + longest)];
  const moved = clamp(tenth(value), low, high);
  const isAllowed = time >= low - HAIR && time <= high + HAIR;
  return { start, end, [key]: isAllowed && readsAs(moved, time) ? time : moved };
}

const readsAs = (a: number, b: number) => trimTime(a) === trimTime(b);

/** Seconds that the range may span. Where parts that lie far apart are joined, only what they play counts. */
export function longestSpan(clip: ClipRange): number {
  const span = clip.end - clip.start;
  return fitsOneShort(span) ? LONGEST_SECONDS : LONGEST_SECONDS + span - keptSeconds(clip);
}

/**
 * Moves one edge to a time that was typed. Where the other is too far away for that, or on the wrong side, it follows
 * with the length of the range, as far as the source goes.
 */
export function placeEdge(range: ClipRange, key: 'start' | 'end', value: number, duration: number): TimeSpan {
  const resized = trimEdge(range, key, value, duration);
  const wanted = clamp(tenth(value), 0, duration);
  if (!Number.isFinite(value) || readsAs(resized[key], wanted)) return resized;
  const length = Math.min(LONGEST_SECONDS, range.end - range.start);
  if (key === 'start') {
    const start = clamp(wanted, 0, thousandth(duration - 0.1));
    return { start, end: Math.min(duration, thousandth(start + length)) };
  }
  const end = Math.max(0.1, wanted);
  return { start: Math.max(0, thousandth(end - length)), end };
}

/** Moves the range with its length, at most `LONGEST_SECONDS`. A start that would read as before stays as it is. */
export function moveTrim(range: ClipRange, start: number, duration: number): TimeSpan {
  if (!Number.isFinite(start)) return { start: range.start, end: range.end };
  const length = thousandth(Math.min(LONGEST_SECONDS, range.end - range.start));
  const moved = clamp(tenth(start), 0, Math.max(0, duration - length));
  const isAllowed = range.end - range.start <= longestSpan(range) + HAIR;
  if (isAllowed && readsAs(moved, range.start)) return { start: range.start, end: range.end };
  return { start: moved, end: Math.min(duration, thousandth(moved + length)) };
}

/** The window of `span` seconds around `center` that a waveform shows. */
export function trimViewport(duration: number, center: number, span = 90): TimeSpan {
  const width = Math.min(duration, Math.max(0.1, span));
  const start = clamp(center - width / 2, 0, Math.max(0, duration - width));
  return { start, end: start + width };
}

interface RestoredRange extends TimeSpan {
  /** The kept segments; absent when a single one reaches from 0 to `LONGEST_SECONDS` or the end of the source. */
  cuts?: KeptSegment[];
}

export interface CutOutResult extends RestoredRange {
  /** Seconds of the span that was cut out, in tenths. */
  removedSeconds: number;
  keptSeconds: number;
}

/**
 * Takes `span` out of the kept segments. Without any, what a short holds from the start of the span on is taken as kept,
 * so a clip that has no cuts passes its own range. Fails with a sentence when the span is empty or nothing would remain.
 */
export function cutOutTrimRange(span: TimeSpan, duration: number, kept: KeptSegment[] = []): CutOutResult {
  const cut = inTenths({ start: Math.max(0, span.start || 0), end: span.end || 0 }, duration);
  if (!(cut.end > cut.start)) throw new Error('잘라낼 구간을 먼저 선택해주세요.');

  const limit = spanLimit(duration, kept, cut.end);
  const baseStart = Math.max(0, Math.min(cut.start, duration - limit));
  const base = kept.length ? kept : [{ start: baseStart, end: baseStart + limit }];
  const cuts = base
    .map(segment => inTenths(segment, duration))
    .flatMap(segment => {
      const isOutside = segment.end <= cut.start + 0.05 || segment.start >= cut.end - 0.05;
      return isOutside
        ? [segment]
        : [
            { start: segment.start, end: cut.start },
            { start: cut.end, end: segment.end },
          ];
    })
    .filter(({ start, end }) => end - start >= SHORTEST_SECONDS);
  if (!cuts.length) {
    throw new Error('잘라낼(버릴) 구간만 초록 손잡이로 좁혀서 선택하거나, [앞 자르기] · [뒤 자르기]를 눌러주세요.');
  }
  return {
    ...rangeOf(cuts, limit),
    removedSeconds: tenth(cut.end - cut.start),
    keptSeconds: tenth(totalSeconds(cuts)),
  };
}

export interface RemovedTrimRange extends TimeSpan {
  index: number;
  duration: number;
}

/** What is cut out between the kept segments, inside `bounds`. */
export function removedTrimRanges(
  duration: number,
  kept: KeptSegment[] | undefined,
  bounds?: TimeSpan,
): RemovedTrimRange[] {
  if (!kept?.length) return [];
  const segments = kept.map(segment => inTenths(segment, duration)).sort((a, b) => a.start - b.start);
  const limits = inTenths(removalLimits(duration, segments, bounds), duration);

  const removed: RemovedTrimRange[] = [];
  let cursor = limits.start;
  for (const { start, end } of [...segments, { start: limits.end, end: limits.end }]) {
    if (start - cursor >= SHORTEST_SECONDS) {
      removed.push({ index: removed.length, start: cursor, end: start, duration: tenth(start - cursor) });
    }
    cursor = Math.max(cursor, end);
  }
  return removed;
}

/** Puts a removed span back between the kept segments; everything when there is nothing to put it between. */
export function restoreCutOutRange(
  removed: TimeSpan | undefined,
  duration: number,
  kept: KeptSegment[] = [],
): RestoredRange {
  const limit = spanLimit(duration, kept, removed?.end ?? 0);
  if (!removed || !kept.length) return { start: 0, end: limit };

  const merged: KeptSegment[] = [];
  const segments = [...kept, removed].map(segment => inTenths(segment, duration));
  for (const segment of segments.sort((a, b) => a.start - b.start)) {
    const last = merged.at(-1);
    if (last && segment.start <= last.end + 0.11) last.end = Math.max(last.end, segment.end);
    else merged.push(segment);
  }
  return rangeOf(merged, limit);
}

function inTenths({ start, end }: TimeSpan, duration: number): TimeSpan {
  return { start: Math.min(duration, tenth(start)), end: Math.min(duration, tenth(end)) };
}

/**
 * The latest second that a restored range may reach: the first minute's end for a short from that minute, else the
 * source's.
 */
function spanLimit(duration: number, kept: KeptSegment[], end: number): number {
  const isLong = end > LONGEST_SECONDS || kept.some(segment => segment.end > LONGEST_SECONDS);
  return isLong ? duration : Math.min(duration, LONGEST_SECONDS);
}

function rangeOf(segments: KeptSegment[], limit: number): RestoredRange {
  const start = segments[0]?.start ?? 0;
  const end = segments.at(-1)?.end ?? limit;
  const isWhole = segments.length === 1 && start <= 0.05 && end >= limit - 0.05;
  return isWhole ? { start, end } : { start, end, cuts: segments };
}

function removalLimits(duration: number, segments: KeptSegment[], bounds: TimeSpan | undefined): TimeSpan {
  if (bounds && Number.isFinite(bounds.start) && Number.isFinite(bounds.end)) {
    return { start: Math.max(0, bounds.start), end: bounds.end };
  }
  const start = segments[0]?.start ?? 0;
  const end = segments.at(-1)?.end ?? 0;
  return end > LONGEST_SECONDS ? { start, end } : { start: 0, end: Math.min(duration, LONGEST_SECONDS) };
}
