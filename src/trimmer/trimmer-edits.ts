import type { KeptSegment, TimeSpan } from '../model/ranges';
import { clamp } from '../timeline/times';
import type { Trimmer } from './trimmer-state';

// What every change of the range and every move of the playhead goes through.

/** Sets the range and the playhead, and tells the caller. Without `cuts` the kept segments stay; null clears them. */
export function commit(t: Trimmer, range: TimeSpan, seekTime: number, cuts?: KeptSegment[] | null): void {
  t.range = { start: range.start, end: range.end };
  if (cuts !== undefined) t.cuts = structuredClone(cuts ?? undefined);
  t.playhead = seekTime;
  t.options.onChange({ ...t.range }, seekTime, cuts);
  t.update();
}

export function seek(t: Trimmer, time: number): void {
  t.extendPlayFrom = undefined;
  t.playhead = clamp(time, 0, t.options.duration);
  t.options.onSeek(t.playhead);
  t.update();
}

/** Makes a change that one step of undo takes back. */
export function edit(t: Trimmer, change: () => void): void {
  beginEdit(t);
  try {
    change();
  } finally {
    endEdit(t);
  }
}

export function beginEdit(t: Trimmer): void {
  t.isEditing = true;
  t.options.onEditStart?.();
}

export function endEdit(t: Trimmer): void {
  if (!t.isEditing) return;
  t.isEditing = false;
  t.options.onEditEnd?.();
}

export function stopPreview(t: Trimmer): void {
  t.playingRecIndex = -1;
  t.options.onStopPreview?.();
}
