/*
 * Takes the key-value store back behind a confirmed write and checks that `restore` brings that
 * write back from the object database, without undoing newer ones.
 */
import { expect, test, vi } from 'vitest';
import { durableList } from './durable-list';
import { lastOnDisk } from './testing';

test.each(['second', undefined])('what was kept comes back after a crash, once: %s', async text => {
  const key = `crash-${text}`;
  const setting = durableList(key);
  setting.write('first');
  const crash = lastOnDisk();
  setting.write(text);
  await setting.kept();
  crash();

  expect(await durableList(key).restore()).toBe(true);
  expect(localStorage.getItem(key)).toBe(text ?? null);
  // The first restoring stored the stamp of the newest copy, and only copies with a later one
  // count as lost.
  expect(await durableList(key).restore()).toBe(false);
});

test('a write that has no copy is not confirmed, and no older copy replaces it', async () => {
  const setting = durableList('refused');
  setting.write('first');
  await setting.kept();
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  setting.write('second');
  await expect(setting.kept()).rejects.toThrow('기기 저장 공간이 부족');
  // The failed write had already stored its text and stamp, so the copy of "first" is older than
  // the stored stamp.
  expect(await setting.restore()).toBe(false);
  expect(localStorage.getItem('refused')).toBe('second');
});

test('a write during the restoring stays the newest', async () => {
  const setting = durableList('overtaken');
  const crash = lastOnDisk();
  setting.write('lost');
  await setting.kept();
  crash();
  const restoring = setting.restore();
  // This raises the count of writes while the copies are being read, so `restore` reads them
  // again.
  setting.write('new');
  await restoring;
  expect(localStorage.getItem('overtaken')).toBe('new');
});
