import { afterPaint } from '../shared/after-paint';
import type { Trimmer } from './trimmer-state';

// One tap goes back and forth between the trimmer and its caller, and changes it many times. It is painted once.

/** Makes changes, and paints them together at their end. It joins the batch that is under way, if there is one. */
export function batch(t: Trimmer, change: () => void): void {
  if (t.waiting) {
    change();
    return;
  }
  const waiting: (() => void)[] = [];
  t.waiting = waiting;
  try {
    change();
  } finally {
    t.waiting = undefined;
    t.update({ isTap: true });
    if (!t.signal.aborted) for (const measure of waiting) measure();
  }
}

/** Runs what measures or scrolls the track as soon as that is painted: at once, or at the end of the batch. */
export function oncePainted(t: Trimmer, measure: () => void): void {
  if (t.waiting) t.waiting.push(measure);
  else measure();
}

/** Makes a batch of changes once the screen shows the present state, unless the trimmer is gone by then. */
export function afterNextPaint(t: Trimmer, change: () => void): void {
  afterPaint(t.signal, () => batch(t, change));
}
