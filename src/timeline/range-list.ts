import type { ClipRange, EditingFields, ManualSelection, RemovedSelection, TimeSpan } from '../model/ranges';
import { keptSeconds, keptSegments } from './kept-time';
import { MAX_SELECTIONS } from './manual-clips';
import { clamp, HAIR, LONGEST_SECONDS, tenth } from './times';
import { trimViewport } from './trim-range';

/** The mark of a range on the waveform. */
export interface RangeBand {
  /** The place of the range in the list; −1 for one that isn't collected. */
  index: number;
  /** Where the mark begins, in percent of the track. */
  left: number;
  /** The width of the mark, in percent of the track. */
  width: number;
  /** The row of the mark, from 0: marks that would overlap stand in different rows. */
  lane: number;
  active: boolean;
}

/**
 * The marks of the ranges in `view`. `current` takes the place of the active range, which it is editing; `trackWidth`
 * is in pixels.
 */
export function rangeBands(
  list: TimeSpan[],
  current: TimeSpan | undefined,
  activeIndex: number,
  view: TimeSpan,
  trackWidth = 320,
): { bands: RangeBand[]; lanes: number } {
  const marks = list.map((range, index) => ({ index, range: (index === activeIndex && current) || range }));
  if (current && !list[activeIndex]) marks.push({ index: -1, range: current });

  const span = view.end - view.start;
  /** The narrowest mark, as a fraction of the track: 30 pixels, for a finger. */
  const least = 30 / Math.max(30, trackWidth);
  const lanes: TimeSpan[][] = [];
  const bands: RangeBand[] = [];
  for (const { index, range } of marks) {
    if (!isSpan(range) || !(range.start < view.end && range.end > view.start)) continue;
    const left = Math.max(0, (range.start - view.start) / span);
    const size = Math.max(Math.min(1, (range.end - view.start) / span) - left, least);
    const start = Math.min(left, 1 - size);
    const mark = { start, end: start + size };
    const free = lanes.findIndex(marks => marks.every(other => !overlap(other, mark)));
    const lane = free < 0 ? lanes.length : free;
    lanes[lane] = [...(lanes[lane] ?? []), mark];
    bands.push({ index, left: 100 * start, width: 100 * size, lane, active: index === activeIndex });
  }
  return { bands, lanes: Math.max(1, lanes.length) };
}

/** The window that shows every range. */
export function allRangesView(list: TimeSpan[], current: TimeSpan | undefined, duration: number): TimeSpan {
  const ranges = [...list, ...(current ? [current] : [])].filter(isSpan);
  if (!ranges.length) return trimViewport(duration, 0);
  const first = Math.min(...ranges.map(range => range.start));
  const last = Math.max(...ranges.map(range => range.end));
  const margin = Math.max(1, (last - first) / 20);
  return trimViewport(duration, (first + last) / 2, Math.max(10, last - first + 2 * margin));
}

/** The next free time for a range as long as the current one. Fails with a sentence when there is none. */
export function nextRange(list: TimeSpan[], current: TimeSpan, duration: number): TimeSpan {
  const length = clamp(current.end - current.start, 0.1, LONGEST_SECONDS);
  const taken = list.toSorted((a, b) => a.start - b.start);
  const fits = (start: number, end: number) => start + length <= end + HAIR;
  const spanFrom = (start: number) => ({ start: tenth(start), end: Math.min(duration, tenth(start + length)) });

  const wanted = Math.min(duration, current.end + clamp(duration - current.end - length, 0, 1));
  const after = firstGap(
    taken.filter(range => range.end > wanted),
    wanted,
    fits,
  );
  if (fits(after.start, duration)) return spanFrom(after.start);

  const before = firstGap(taken, 0, fits);
  if (before.isBeforeRange) return spanFrom(before.start);
  throw new Error('새 구간을 넣을 빈 시간이 없어요. 담은 구간의 길이를 줄이거나 구간을 먼저 선택해주세요.');
}

/** Where the new range begins: at the first gap from `start` on that holds it, else 1 s after all the ranges. */
function firstGap(ranges: TimeSpan[], start: number, fits: (start: number, end: number) => boolean) {
  for (const range of ranges) {
    if (fits(start, range.start)) return { start, isBeforeRange: true };
    start = Math.max(start, range.end + 1);
  }
  return { start, isBeforeRange: false };
}

/** A stretch to play in a preview. */
export interface RangePreviewStep<Clip extends ClipRange = EditingFields> extends TimeSpan {
  /** The place of `clip` among the clips that are played. */
  index: number;
  clip: Clip;
}

/**
 * The kept segments of the clips in playing order. Fails with a sentence for a range or a cut that can't be played, and
 * for an empty list.
 */
export function previewSteps<Clip extends ClipRange>(clips: Clip[], duration: number): RangePreviewStep<Clip>[] {
  if (!clips.length) throw new Error('미리 볼 구간을 먼저 추가해주세요.');
  return clips.flatMap((clip, index) => {
    const seconds = keptSeconds(clip);
    const isPlayable = isSpan(clip) && clip.start >= 0 && clip.end <= duration + 0.001;
    if (!isPlayable || !(seconds > 0 && seconds <= LONGEST_SECONDS + 0.001)) {
      throw new Error('미리 볼 구간을 확인해주세요.');
    }
    return keptSegments(clip).map(segment => {
      const step = { start: Math.max(clip.start, segment.start), end: Math.min(clip.end, segment.end), index, clip };
      if (!isSpan(step)) throw new Error('무음 정리 구간을 확인해주세요.');
      return step;
    });
  });
}

export function removeQueuedRange(
  list: ManualSelection[],
  index: number,
): { items: ManualSelection[]; removed: RemovedSelection } {
  const clip = list[index];
  if (!clip) throw new Error('삭제할 구간을 먼저 선택해주세요.');
  return { items: list.toSpliced(index, 1), removed: { index, clip: structuredClone(clip) } };
}

/**
 * Puts a removed range back, and answers its place as `index`. Fails with a sentence when the list is full or holds it.
 */
export function restoreQueuedRange(
  list: ManualSelection[],
  removed: RemovedSelection | undefined,
): { items: ManualSelection[]; index: number } {
  if (!removed || !Number.isInteger(removed.index)) throw new Error('되살릴 구간이 없어요.');
  if (list.length >= MAX_SELECTIONS) {
    throw new Error('10개가 담겨 있어요. 한 구간을 뺀 뒤 삭제 취소를 눌러주세요.');
  }
  const { clip } = removed;
  if (clip.selectionId && list.some(({ selectionId }) => selectionId === clip.selectionId)) {
    throw new Error('이미 되살린 구간이에요.');
  }
  const index = clamp(removed.index, 0, list.length);
  return { items: list.toSpliced(index, 0, structuredClone(clip)), index };
}

const isSpan = ({ start, end }: TimeSpan) => Number.isFinite(start) && Number.isFinite(end) && end > start;

/** Whether two spans overlap. Two that only touch don't. */
const overlap = (a: TimeSpan, b: TimeSpan) => a.start < b.end - HAIR && b.start < a.end - HAIR;
