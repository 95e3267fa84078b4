import { expect, test } from 'vitest';
import { claim } from './window-lock';

test('a lock is refused while it is held, and free the moment it is let go', async () => {
  const release = await claim('one');
  await expect(claim('one')).rejects.toThrow('다른 창에서 편집하고 있는 작업이에요.');
  release();
  for (let round = 0; round < 50; round += 1) (await claim('one'))();
});

test('a visit that ends at any moment of its claim never keeps the next one out', async () => {
  for (let turns = 0; turns < 8; turns += 1) {
    const visit = new AbortController();
    const first = claim('studio', { signal: visit.signal }).catch(() => undefined);
    if (turns === 7) await first;
    for (let turn = 0; turn < turns; turn += 1) await Promise.resolve();
    visit.abort();
    (await claim('studio'))();
  }
});

test('who waits gets the lock after its holder, unless the wait is stopped', async () => {
  const release = await claim('sync');
  const stop = new AbortController();
  const stopped = claim('sync', { wait: true, signal: stop.signal });
  const order: string[] = [];
  const patient = claim('sync', { wait: true }).finally(() => order.push('granted'));
  await expect.poll(async () => (await navigator.locks.query()).pending).toHaveLength(2);
  stop.abort();
  await expect(stopped).rejects.toHaveProperty('name', 'AbortError');
  order.push('released');
  release();
  (await patient)();
  expect(order).toEqual(['released', 'granted']);
});
