import type { TimeSpan } from '../model/ranges';
import { isAbort } from '../shared/abort';
import { messageOf } from '../shared/text';
import { clamp, LONGEST_SECONDS } from '../timeline/times';
import { trimViewport } from '../timeline/trim-range';
import { oncePainted } from './trimmer-batch';
import { seek } from './trimmer-edits';
import type { Sound, Trimmer } from './trimmer-state';

// The window of time that the track shows: its width, what of it is in sight, how it moves, and its sound.

/** Pixels that the area keeps free beside the track, for a handle at its very edge. */
const AREA_PADDING = 20;
const OVERVIEW_BINS = 240;
const READING = '실제 음성 파형을 읽는 중…';
const UNREADABLE = '이 원본의 파형을 읽지 못했어요. 구간 선택은 계속할 수 있어요.';

const spanOf = ({ start, end }: TimeSpan) => Math.max(0.1, end - start);
const middleOf = ({ start, end }: TimeSpan) => (start + end) / 2;

export const hasOverview = ({ options }: Trimmer): boolean =>
  options.duration > LONGEST_SECONDS && !options.transcriptMode;
export const isZoomed = (t: Trimmer): boolean => spanOf(t.view) < t.options.duration - 0.5;

/** Layout pixels of a track in an area of that width: 90 s fill it, a longer view goes on beyond it. */
function trackWidth(areaWidth: number, span: number): number {
  const usable = Math.max(240, areaWidth > 40 ? areaWidth - AREA_PADDING : 300);
  return span <= 90 ? usable : clamp(Math.round(usable * Math.min(8, span / 90)), usable, Math.max(usable, 2800));
}

export function syncTrackWidth(t: Trimmer): number {
  const { track } = t.parts;
  const width = trackWidth(t.areaWidth, spanOf(t.view));
  if (track.style.width !== `${width}px`) track.style.width = `${width}px`;
  return width;
}

/** Where a time stands on the track, in percent. */
export const percentAt = (view: TimeSpan, time: number): number =>
  clamp((100 * (time - view.start)) / spanOf(view), 0, 100);

/** The time under a pointer, `x` pixels from the left of the page. */
export function timeAt(t: Trimmer, x: number): number {
  const { left, width } = t.parts.track.getBoundingClientRect();
  return t.view.start + clamp((x - left) / (width || 300), 0, 1) * spanOf(t.view);
}

/** How far the area scrolls, in pixels; 0 when the track fits in. */
export function scrollRange({ areaWidth, view }: Trimmer): number {
  const range = trackWidth(areaWidth, spanOf(view)) + AREA_PADDING - areaWidth;
  return areaWidth > 0 && range > 2 ? range : 0;
}

export function visibleTimeBounds(t: Trimmer): TimeSpan {
  const { area, track } = t.parts;
  const range = scrollRange(t);
  if (!range || !track.clientWidth) return { ...t.view };
  const seen = Math.max(1, area.clientWidth - AREA_PADDING) / track.clientWidth;
  const visible = spanOf(t.view) * Math.min(1, seen);
  const start = t.view.start + clamp(area.scrollLeft / range, 0, 1) * (spanOf(t.view) - visible);
  return { start, end: Math.min(t.view.end, start + visible) };
}

export function scrollTimeIntoView(t: Trimmer, time: number): void {
  const { area, track } = t.parts;
  oncePainted(t, () => {
    const range = scrollRange(t);
    if (!range) return;
    const x = (percentAt(t.view, time) / 100) * track.clientWidth;
    area.scrollLeft = clamp(x - (area.clientWidth - AREA_PADDING) / 2, 0, range);
  });
}

/** Scrolls to the middle of a span unless all of it is in sight. */
export function keepInSight(t: Trimmer, span: TimeSpan): void {
  oncePainted(t, () => {
    const seen = visibleTimeBounds(t);
    if (span.start < seen.start || span.end > seen.end) scrollTimeIntoView(t, middleOf(span));
  });
}

/** Moves the view to lie around `centre`, and reads its sound at once. */
export function setView(t: Trimmer, centre: number, span = spanOf(t.view)): void {
  const { duration } = t.options;
  t.view = trimViewport(duration, centre, clamp(span, Math.min(duration, 5), Math.max(300, duration)));
  t.update();
  load(t);
}

export function showRange(t: Trimmer, span: number): void {
  setView(t, middleOf(t.range), span);
  scrollTimeIntoView(t, middleOf(t.range));
}

export function showFullWave(t: Trimmer, time = middleOf(t.range)): void {
  setView(t, t.options.duration / 2, t.options.duration);
  scrollTimeIntoView(t, time);
}

export function focusRangeInView(t: Trimmer, range: TimeSpan, time = middleOf(range)): void {
  const isInside = range.start >= t.view.start && range.end <= t.view.end;
  if (!isInside) setView(t, middleOf(range), Math.max(spanOf(t.view), 3 * spanOf(range)));
  scrollTimeIntoView(t, time);
}

/** Brings a time of the source into sight. `deferLoad`: more of these follow, the sound is read after the last. */
export function panToTime(t: Trimmer, target: number, { deferLoad = false } = {}): void {
  const time = clamp(target, 0, t.options.duration);
  t.hasPanned = true;
  const isOutside = time < t.view.start || time > t.view.end;
  const movesWindow = isZoomed(t) && (isOutside || !scrollRange(t));
  if (movesWindow) {
    t.view = trimViewport(t.options.duration, time, spanOf(t.view));
    t.update();
  }
  scrollTimeIntoView(t, time);
  if (movesWindow && !deferLoad) load(t);
}

/** What a pointer does between press and release; `x` in pixels of the page. */
export interface Gesture {
  /** The gesture takes a second finger for an accident, and goes on. */
  isFirm?: boolean;
  move(x: number): void;
  end(x: number, isCancelled: boolean): void;
}

/** Drags the sound along under the finger. A press that never moved is a tap and moves the playhead. */
export function panGesture(t: Trimmer, pressed: number): Gesture {
  const { area, track } = t.parts;
  const { view } = t;
  const scrolled = area.scrollLeft;
  const scrolls = scrollRange(t) > 4;
  let hasMoved = false;
  return {
    move(x) {
      const travel = x - pressed;
      if (!hasMoved && Math.abs(travel) <= 5) return;
      hasMoved = true;
      t.hasPanned = true;
      if (scrolls) {
        area.scrollLeft = scrolled - travel;
        return;
      }
      const seconds = (travel / Math.max(40, track.clientWidth)) * spanOf(view);
      t.view = trimViewport(t.options.duration, middleOf(view) - seconds, spanOf(view));
      t.update();
    },
    end(x, isCancelled) {
      if (hasMoved && !scrolls) load(t);
      if (!hasMoved && !isCancelled) seek(t, timeAt(t, x));
    },
  };
}

/** Zooms with two fingers: the sound that lay under them stays under them. */
export function pinchGesture(t: Trimmer, first: number, second: number) {
  const visible = visibleTimeBounds(t);
  const distance = Math.max(20, Math.abs(second - first));
  const held = timeAt(t, (first + second) / 2);
  const { duration } = t.options;
  return {
    move(first: number, second: number) {
      const { left, width } = t.parts.area.getBoundingClientRect();
      const wanted = (spanOf(visible) * distance) / Math.max(20, Math.abs(second - first));
      const span = clamp(wanted, Math.min(duration, 5), Math.min(duration, 90));
      const place = clamp(((first + second) / 2 - left) / width, 0, 1);
      t.hasPanned = true;
      t.view = trimViewport(duration, held + (0.5 - place) * span, span);
      t.update();
    },
    end: () => load(t),
  };
}

/** Reads the sound of the view. What was read before stays in sight until then. */
export async function load(t: Trimmer): Promise<void> {
  const { options, parts } = t;
  if (options.transcriptMode || options.disabled || t.signal.aborted) return;
  t.read?.abort();
  const read = new AbortController();
  t.read = read;
  const view = { ...t.view };
  const bins = clamp(Math.round(0.75 * syncTrackWidth(t)), 360, 1800);
  showState('loading', READING);
  try {
    const peaks = await options.readWaveform(view, { bins, signal: read.signal });
    if (read.signal.aborted) return;
    t.sound = { peaks, view };
    const isWhole = view.start <= 1 && view.end >= options.duration - 1;
    if (isWhole) t.overview = t.sound;
    showState('ready', '');
    options.onWaveformReady?.(peaks, { ...view });
    if (!t.overview && !t.overviewRequested && options.duration > LONGEST_SECONDS) loadOverview(t);
  } catch (error) {
    if (read.signal.aborted || isAbort(error)) return;
    t.sound = undefined;
    showState('error', messageOf(error, UNREADABLE));
  }

  function showState(state: 'loading' | 'ready' | 'error', status: string): void {
    parts.wave.dataset.state = state;
    t.soundStatus = status;
    t.update();
  }
}

/** Reads the waveform of the whole source, once for each widget; a source that fails here only lacks its overview. */
async function loadOverview(t: Trimmer): Promise<void> {
  t.overviewRequested = true;
  const view = { start: 0, end: t.options.duration };
  try {
    const peaks = await t.options.readWaveform(view, { bins: OVERVIEW_BINS, signal: t.signal });
    if (t.signal.aborted) return;
    t.overview ??= { peaks, view } satisfies Sound;
    t.update();
  } catch {
    // The track says it when the source can't be read.
  }
}

/** The strip of the whole source: a press or drag goes to that time, and so do the arrow keys. */
export function listenToOverview(t: Trimmer): void {
  const { parts, signal } = t;
  const { duration, disabled } = t.options;
  const bar = parts.overview;
  let pressed: { id: number; movesWindow: boolean } | undefined;

  const panTo = (event: PointerEvent) => {
    const { left, width } = bar.getBoundingClientRect();
    const time = clamp((event.clientX - left) / (width || 200), 0, 1) * duration;
    panToTime(t, time, { deferLoad: pressed?.movesWindow });
  };
  const release = (event: PointerEvent) => {
    if (event.pointerId !== pressed?.id) return;
    if (pressed.movesWindow) load(t);
    pressed = undefined;
  };
  bar.addEventListener(
    'pointerdown',
    event => {
      if (disabled || !event.isPrimary || event.button) return;
      bar.setPointerCapture(event.pointerId);
      pressed = { id: event.pointerId, movesWindow: isZoomed(t) };
      panTo(event);
    },
    { signal },
  );
  bar.addEventListener('pointermove', event => event.pointerId === pressed?.id && panTo(event), { signal });
  bar.addEventListener('pointerup', release, { signal });
  bar.addEventListener('pointercancel', release, { signal });

  bar.addEventListener(
    'keydown',
    event => {
      const step = event.shiftKey ? Math.max(5, duration / 10) : Math.max(2, 0.03 * duration);
      const time = keyTarget(event.key, middleOf(visibleTimeBounds(t)), step, duration);
      if (time === undefined) return;
      event.preventDefault();
      if (!disabled) panToTime(t, time);
    },
    { signal },
  );
}

/** Where a key takes a slider of time; nothing for a key that isn't one of its own. */
export function keyTarget(key: string, time: number, step: number, duration: number): number | undefined {
  const targets: Record<string, number> = { ArrowLeft: time - step, ArrowRight: time + step, Home: 0, End: duration };
  return targets[key];
}
