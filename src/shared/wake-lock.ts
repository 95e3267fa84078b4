import { onAbort } from './abort';

/**
 * Keeps the screen on for work that takes minutes without a touch, until the answered function is called. Browsers drop
 * the lock of a page that is hidden, so it is asked for again when the page is back. Where it is refused, the work goes
 * on without it.
 */
export function keepScreenOn(): () => void {
  const work = new AbortController();
  const ask = async () => {
    if (document.hidden) return;
    const lock = await navigator.wakeLock?.request('screen').catch(() => undefined);
    if (lock) onAbort(work.signal, () => lock.release());
  };
  ask();
  document.addEventListener('visibilitychange', ask, { signal: work.signal });
  return () => work.abort();
}
