import { followAbort, isAbort } from '../../shared/abort';
import { keepScreenOn } from '../../shared/wake-lock';
import { userError } from '../job/production-messages';
import type { PanelState, Work } from './state';

/** The work that takes minutes without a touch. The screen stays on, and a clock runs. */
const TAKES_MINUTES: readonly Work[] = ['planning', 'rendering'];

/**
 * Locks the panel for the time of a task, however that ends. The signal aborts when the creator stops this kind of
 * work or closes the panel.
 */
export async function whileLocked<Result>(
  state: PanelState,
  kind: Work,
  task: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = followAbort(state.closing);
  const result = Promise.resolve().then(() => task(controller.signal));
  state.work.set(kind, { controller, ended: result.catch(() => undefined) });
  const isLong = TAKES_MINUTES.includes(kind);
  const letSleep = isLong ? keepScreenOn() : undefined;
  const clock = isLong ? setInterval(state.updateProgress, 1000) : undefined;
  if (!state.generating) state.pressedAt = Date.now();
  try {
    state.render();
    return await result;
  } finally {
    state.work.delete(kind);
    letSleep?.();
    clearInterval(clock);
    state.render();
  }
}

export function stopWork(state: PanelState, kind: Work): void {
  state.work.get(kind)?.controller.abort();
  state.render();
}

/** Runs what a control does, and tells of its failure in a toast. A stop is none, nor is an end by the panel's close. */
export async function perform(state: PanelState, action: () => unknown): Promise<void> {
  try {
    await action();
  } catch (error) {
    if (isAbort(error)) return;
    state.render();
    state.host.toast(userError(error));
  }
}
