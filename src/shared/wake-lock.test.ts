import { expect, onTestFinished, test, vi } from 'vitest';
import { keepScreenOn } from './wake-lock';

test('the screen stays on again after a look at another app, and may sleep once the work is over', async () => {
  const held = new Set<WakeLockSentinel>();
  vi.spyOn(navigator.wakeLock, 'request').mockImplementation(async () => {
    const lock = { release: async () => held.delete(lock) } as unknown as WakeLockSentinel;
    held.add(lock);
    return lock;
  });
  const hidden = vi.spyOn(document, 'hidden', 'get');
  onTestFinished(() => void vi.restoreAllMocks());
  const turn = (isHidden: boolean) => {
    if (isHidden) held.clear();
    hidden.mockReturnValue(isHidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };

  turn(false);
  const letSleep = keepScreenOn();
  expect(held.size).toBe(1);
  turn(true);
  expect(held.size).toBe(0);
  turn(false);
  expect(held.size).toBe(1);
  // The work ends before the browser has answered.
  letSleep();
  await expect.poll(() => held.size).toBe(0);
  turn(false);
  expect(held.size).toBe(0);
});
