/*
 * Lets two instances in one page stand for two windows: they share the database, but each keeps
 * its own latest stamp and channel. An exchange hands over the others' changes and stores its own,
 * so every `store` call here both listens and speaks.
 */
import { expect, test, vi } from 'vitest';
import { durableRecords, type RecordChange } from './durable-records';

/** A window that notes what it hears of the others. */
function newWindow(key: string) {
  const records = durableRecords(key);
  const heard: RecordChange[] = [];
  const store = (...changes: RecordChange[]) =>
    records.exchange(news => {
      heard.push(...news.map(({ id, text }) => ({ id, text })));
      return changes;
    });
  return { records, heard, store };
}

test('windows that store in the same millisecond hear all of each other, in one order', async () => {
  // With the clock held at T, stamps grow only by the added 1: if `one` goes first, "first" gets
  // T, "a" T + 1, and the next round T + 2 and T + 3.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now());
  const [one, two] = [newWindow('same'), newWindow('same')];
  const listener = vi.fn();
  two.records.follow(listener);
  for (const text of ['a', 'b', 'c']) {
    await Promise.all([one.store({ id: 'first', text }), two.store({ id: text, text })]);
  }
  await one.store({ id: 'a' });
  await two.store();
  expect(one.heard.map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  expect(two.heard.at(-1)).toEqual({ id: 'a' });
  expect(two.heard).toContainEqual({ id: 'first', text: 'c' });
  await expect.poll(() => listener.mock.calls.length).toBeGreaterThan(0);

  const next = newWindow('same');
  await next.store();
  // "a" is still there, because its deletion is a record without a text.
  expect(next.heard.map(({ id }) => id).toSorted()).toEqual(['a', 'b', 'c', 'first']);
});

test('what the database refuses fails with a sentence, and nobody hears of it', async () => {
  const [one, two] = [newWindow('refused'), newWindow('refused')];
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await expect(one.store({ id: 'a', text: 'lost' })).rejects.toThrow('기기 저장 공간이 부족');
  await two.store();
  expect(two.heard).toEqual([]);
});
