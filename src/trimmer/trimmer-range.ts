/*
 * Turns pointer, keyboard, field and button input into source times, and passes them through the
 * trimming helpers to `commit` or `seek`, which store the result and tell the caller. A press
 * picks one gesture, which then receives the moves until release or until a second finger replaces
 * it. The fingers and the running gesture live in the closure of `listenToTrack`; the rest of the
 * state is in the shared `Trimmer`. A drag of the range opens its undo step at the press and must
 * close it in `end`, while keys, typed times and step buttons wrap one change in `edit`.
 */
import type { TimeSpan } from '../model/ranges';
import { allRangesView } from '../timeline/range-list';
import { LONGEST_SECONDS, tenth } from '../timeline/times';
import { moveTrim, parseTrimTime, placeEdge, trimEdge } from '../timeline/trim-range';
import type { Actions } from './card-actions';
import { beginEdit, commit, edit, endEdit, seek, stopPreview } from './trimmer-edits';
import { currentClip, isRecMatch, type Trimmer } from './trimmer-state';
import {
  type Gesture,
  isZoomed,
  keyTarget,
  load,
  panGesture,
  panToTime,
  pinchGesture,
  scrollRange,
  scrollTimeIntoView,
  setView,
  showFullWave,
  showRange,
  timeAt,
} from './trimmer-track';

// How the range is changed: by finger, by key, by typed time and by the buttons around it.

type Edge = keyof TimeSpan;

const lengthOf = ({ start, end }: TimeSpan) => end - start;
const middleOf = ({ start, end }: TimeSpan) => (start + end) / 2;

/** Moves an edge of the range. */
function commitEdge(t: Trimmer, edge: Edge, value: number, from = currentClip(t)): void {
  commitRange(t, edge, trimEdge(from, edge, value, t.options.duration));
}

/** Sets the range after a change at one edge: the playhead goes to its start, or to where its last tenth can be heard. */
function commitRange(t: Trimmer, edge: Edge, range: TimeSpan): void {
  // With a range of 10 to 20, a changed end puts the playhead at 19.9. A range shorter than 0.1 s
  // puts it at the start instead of before it.
  commit(t, range, edge === 'start' ? range.start : Math.max(range.start, range.end - 0.1));
}

/**
 * Slides the range to a new start. No cuts are passed to `commit`, so the kept segments stay at
 * their times in the source while the range moves over them.
 */
function commitMove(t: Trimmer, start: number, from = currentClip(t)): void {
  const range = moveTrim(from, start, t.options.duration);
  commit(t, range, range.start);
}

/** Drags an edge by as much as the finger moves: a finger rarely hits it exactly. */
function edgeGesture(t: Trimmer, edge: Edge, pressed: number): Gesture {
  // The clip as it was at the press. Each move is worked out from it, not from the last result, so
  // limits met on the way don't add up and kept segments left behind count again when the finger
  // returns.
  const clip = currentClip(t);
  // Pressing at 12.3 s with the edge at 12 gives 0.3; a finger moved to 15.3 then asks for 15, so
  // the edge doesn't jump at the first move.
  const offset = timeAt(t, pressed) - clip[edge];
  beginEdit(t);
  seek(t, clip[edge]);
  return {
    isFirm: true,
    move(x) {
      scrollAtEdge(t, x);
      commitEdge(t, edge, timeAt(t, x) - offset, clip);
    },
    end: () => endEdit(t),
  };
}

function bodyGesture(t: Trimmer, pressed: number): Gesture {
  const clip = currentClip(t);
  const held = timeAt(t, pressed);
  let hasMoved = false;
  beginEdit(t);
  return {
    move(x) {
      // Up to 3 pixels still count as a tap. Once passed, the drag stays one, even if the finger
      // comes back to where it began.
      hasMoved ||= Math.abs(x - pressed) > 3;
      if (!hasMoved) return;
      scrollAtEdge(t, x);
      commitMove(t, clip.start + timeAt(t, x) - held, clip);
    },
    end(x, isCancelled) {
      // A tap on the range moves the playhead there. A cancelled press must not, as when a second
      // finger takes over, but its undo step is closed all the same.
      if (!hasMoved && !isCancelled) seek(t, timeAt(t, x));
      endEdit(t);
    },
  };
}

function scrubGesture(t: Trimmer, pressed: number): Gesture {
  seek(t, timeAt(t, pressed));
  return { move: x => seek(t, timeAt(t, x)), end: () => undefined };
}

/** Scrolls a longer track on while something is held near the edge of what is in sight. */
function scrollAtEdge(t: Trimmer, x: number): void {
  const { area } = t.parts;
  const { left, right, width } = area.getBoundingClientRect();
  // At 60 pixels or less, the two bands of 24 pixels would leave hardly any room between them to
  // drag without scrolling.
  if (scrollRange(t) <= 4 || width <= 60) return;
  if (x > right - 24) area.scrollLeft += 14;
  else if (x < left + 24) area.scrollLeft -= 14;
}

const hit = (event: Event, selector: string): HTMLElement | null =>
  event.target instanceof Element ? event.target.closest<HTMLElement>(selector) : null;

function gestureFor(t: Trimmer, event: PointerEvent): Gesture {
  const x = event.clientX;
  // Edges are tested before the range, so a press that matches both holds the edge.
  const edge = hit(event, '[data-trim-edge]')?.dataset.trimEdge;
  if (edge) return edgeGesture(t, edge === 'start' ? 'start' : 'end', x);
  if (hit(event, '[data-trim-range]')) return bodyGesture(t, x);
  // Where there is more track than is in sight, a drag pans and only the playhead itself scrubs;
  // otherwise a press anywhere else on the track scrubs.
  const canPan = scrollRange(t) > 4 || isZoomed(t);
  return canPan && !hit(event, '[data-trim-playhead]') ? panGesture(t, x) : scrubGesture(t, x);
}

/**
 * Listens to the fingers on the track. One moves what it holds; a second takes over and zooms, unless the first holds
 * an edge.
 */
export function listenToTrack(t: Trimmer): void {
  const { signal, options } = t;
  const { track } = t.parts;
  // The last x of each finger by pointer id. A map keeps the order of insertion, also when a value
  // is replaced, so the first entry stays the finger that came first.
  const fingers = new Map<number, number>();
  let gesture: Gesture | undefined;
  let pinch: ReturnType<typeof pinchGesture> | undefined;

  const press = (event: PointerEvent) => {
    if (options.disabled || event.button || hit(event, 'button')) return;
    // A primary pointer starts a new touch, so fingers whose release never arrived are dropped
    // here.
    if (event.isPrimary) fingers.clear();
    const [first] = fingers.values();
    if (event.isPrimary) {
      gesture = gestureFor(t, event);
    } else if (first !== undefined && fingers.size === 1 && !gesture?.isFirm) {
      // Ends the first finger's gesture as cancelled before the pinch starts, which closes an open
      // undo step. What it has already moved stays moved.
      gesture?.end(first, true);
      gesture = undefined;
      pinch = pinchGesture(t, first, event.clientX);
    } else {
      // A refused finger is not entered in the map, so its moves and its release are ignored too.
      return;
    }
    fingers.set(event.pointerId, event.clientX);
    track.setPointerCapture(event.pointerId);
  };
  const move = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return;
    fingers.set(event.pointerId, event.clientX);
    const [first = 0, second = 0] = fingers.values();
    if (pinch) pinch.move(first, second);
    else gesture?.move(event.clientX);
  };
  const release = (event: PointerEvent) => {
    // Lifting either finger ends a pinch. The one that stays down moves nothing more, but remains
    // in the map, so another finger can start a new pinch with it.
    if (!fingers.delete(event.pointerId)) return;
    pinch?.end();
    pinch = undefined;
    gesture?.end(event.clientX, event.type !== 'pointerup');
    gesture = undefined;
  };
  track.addEventListener('pointerdown', press, { signal });
  track.addEventListener('pointermove', move, { signal });
  track.addEventListener('pointerup', release, { signal });
  track.addEventListener('pointercancel', release, { signal });
  track.addEventListener('keydown', event => pressKey(t, event), { signal });
}

function pressKey(t: Trimmer, event: KeyboardEvent): void {
  const { duration, disabled } = t.options;
  const edge = hit(event, '[data-trim-edge]')?.dataset.trimEdge;
  const isBody = hit(event, '[data-trim-range]');
  if (!edge && !isBody && !hit(event, '[data-trim-playhead]')) return;
  const value = edge === 'end' ? t.range.end : edge || isBody ? t.range.start : t.playhead;
  const target = keyTarget(event.key, value, event.shiftKey ? 1 : 0.1, duration);
  if (target === undefined) return;
  // Comes before the check for `disabled`, so a key meant for a handle doesn't scroll the page
  // even when nothing can be changed.
  event.preventDefault();
  if (disabled) return;
  if (edge) edit(t, () => commitEdge(t, edge === 'start' ? 'start' : 'end', target));
  else if (isBody) edit(t, () => commitMove(t, target));
  else seek(t, target);
}

/** Moves an edge to the time that was typed into its field, with the whole range where it has to. */
export function typeTime(t: Trimmer, field: HTMLInputElement, name: string): void {
  const edge = name === 'start' ? 'start' : 'end';
  const time = parseTrimTime(field.value);
  if (Number.isNaN(time)) {
    t.options.toast('시간을 1:23.4 또는 초 단위로 입력해주세요.');
  } else {
    edit(t, () => commitRange(t, edge, placeEdge(currentClip(t), edge, time, t.options.duration)));
    // Keeps the zoom unless the new range needs more: 30 s in sight become 42 for a range of 40.
    setView(t, middleOf(t.range), Math.max(lengthOf(t.view), lengthOf(t.range) + 2));
  }
  field.value = field.defaultValue;
}

function resetRange(t: Trimmer): void {
  const { duration, toast, onResetRange } = t.options;
  const [first] = t.recommendations;
  // The first card's span, else the first 20 s. The outer minimum keeps a rounded length from
  // passing the end of a shorter source.
  const range = first
    ? { start: first.start, end: first.end }
    : { start: 0, end: Math.min(duration, tenth(Math.min(duration, 20))) };
  t.extendPlayFrom = undefined;
  stopPreview(t);
  // The caller's `onResetRange` runs inside the edit, so what it changes comes before `onEditEnd`.
  // The null clears the kept segments.
  edit(t, () => {
    commit(t, range, range.start, null);
    onResetRange?.({ ...range });
  });
  scrollTimeIntoView(t, middleOf(t.range));
  toast('선택 구간을 초기화했어요.');
}

/** The buttons by their `data-trim`. */
const tools: Record<string, (t: Trimmer) => void> = {
  play(t) {
    t.extendPlayFrom = undefined;
    // Gives −1 when the range matches no card, which marks none as playing.
    t.playingRecIndex = t.recommendations.findIndex(card => isRecMatch(t, card));
    t.options.onPlay();
  },
  current(t) {
    edit(t, () => commitMove(t, t.playhead));
    showRange(t, Math.max(lengthOf(t.view), lengthOf(t.range) + 2));
  },
  focus: t => showRange(t, Math.max(LONGEST_SECONDS, 1.5 * lengthOf(t.range))),
  'reset-range': resetRange,
  undo(t) {
    t.extendPlayFrom = undefined;
    t.options.onUndo?.();
  },
  redo(t) {
    t.extendPlayFrom = undefined;
    t.options.onRedo?.();
  },
  'full-wave': t => showFullWave(t),
  'pan-start': t => panToTime(t, 0),
  'pan-end': t => panToTime(t, t.options.duration),
  'all-ranges'(t) {
    const current = t.options.emptySelection ? undefined : t.range;
    t.view = allRangesView(t.selections, current, t.options.duration);
    load(t);
  },
  'add-range': t => t.options.onAddSelection?.(),
  'remove-range': t => t.options.onRemoveSelection?.(t.activeSelection),
  'restore-range': t => t.options.onRestoreSelection?.(),
  'preview-all'(t) {
    t.playingRecIndex = -1;
    t.options.onPreviewAll?.();
  },
  'stop-preview': stopPreview,
  'make-added-combine': t => t.options.onGenerateSelections?.('combine'),
  'make-added-each': t => t.options.onGenerateSelections?.('each'),
};

export const rangeClicks: Actions = {
  trim: (t, name) => tools[name]?.(t),
  trimStep(t, value) {
    // A value such as "start:-0.5" moves a start of 10 to 9.5, within the limits of `trimEdge`.
    const [edge, seconds] = value.split(':');
    const key = edge === 'start' ? 'start' : 'end';
    edit(t, () => commitEdge(t, key, t.range[key] + Number(seconds)));
  },
  trimScope(t, value) {
    t.playbackScope = value === 'full' ? 'full' : 'selection';
    t.options.onPlaybackScopeChange?.(t.playbackScope);
    if (t.playbackScope === 'full') showFullWave(t, t.playhead);
    else showRange(t, Math.max(45, 2.5 * lengthOf(t.range)));
  },
  trimSelection: (t, index) => t.options.onSelectSelection?.(Number(index)),
  trimRemove: (t, index) => t.options.onRemoveSelection?.(Number(index)),
};
