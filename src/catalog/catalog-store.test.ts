/*
 * Checks that the database and the copy in memory still agree after overlapping writes, a failed
 * write and a write by another window. Tests seed the database, some of them behind the store's
 * back, then compare what the store returns with what was written. Both are shared state, so the
 * order of seeding, reading and notifying matters.
 */
import { openDB } from 'idb';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  addToCatalog,
  allCatalog,
  applyCatalog,
  catalogState,
  onSyncInOtherWindow,
  storedVideo,
} from './catalog-store';
import { deviceWith, namesOf, video } from './testing';

/**
 * Uses its own connection and sends no notice, so the copy learns nothing of it. Opening without a
 * version creates no object stores, so the store must have opened the database before.
 */
async function storeElsewhere(videos: object[], { reset = false } = {}): Promise<void> {
  const database = await openDB('kovimbra-catalog');
  const { store, done } = database.transaction('videos', 'readwrite');
  await Promise.all([reset && store.clear(), ...videos.map(record => store.put(record)), done]);
  database.close();
}

test('what an earlier run stored is read whole, also while a page is being written', async () => {
  expect(await catalogState()).toEqual({ cursor: 0 });
  await storeElsewhere(Array.from({ length: 1000 }, (_, index) => video(`v${index}`, { title: 'old' })));
  const reading = allCatalog();
  await applyCatalog([video('v999', { views: 1 }), video('Z'), video('0')], { cursor: 3 });
  await reading;
  const all = await allCatalog();
  expect(all).toHaveLength(1002);
  expect(namesOf(all.slice(0, 3))).toEqual(['0', 'Z', 'v0']);
  expect(storedVideo(video('v999').id)).toEqual(video('v999', { views: 1 }));
  expect(await allCatalog()).toBe(all);
});

test('a write that fails leaves store, state and copy as they were', async () => {
  await deviceWith([video('kept')]);
  const put = IDBObjectStore.prototype.put;
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...given) {
    // By now the clear, the new state and the first record have gone through, so only a rollback
    // can bring `kept` back.
    if (given[0].title === 'too much') throw new DOMException('Full', 'QuotaExceededError');
    return put.apply(this, given);
  });
  const page = [video('new'), video('last', { title: 'too much' })];
  await expect(applyCatalog(page, { cursor: 9 }, { reset: true })).rejects.toThrow('수집 자료를 저장하지 못했어요.');
  full.mockRestore();
  expect(namesOf(await allCatalog())).toEqual(['kept']);
  expect(await catalogState()).toEqual({ cursor: 0 });
  const database = await openDB('kovimbra-catalog');
  expect(namesOf(await database.getAll('videos'))).toEqual(['kept']);
  database.close();
});

test('adding records never takes the cursor back', async () => {
  // The second write merges its stamp into the state it reads inside its own transaction. Read any
  // earlier, that state would put the cursor back to 0.
  await Promise.all([applyCatalog([], { cursor: 7 }), addToCatalog([video('live')], { syncedAt: 5 })]);
  expect(await catalogState()).toEqual({ cursor: 7, syncedAt: 5 });
});

test("the copy follows another window's writes", async () => {
  await deviceWith([video('mine')]);
  const heard = vi.fn();
  onSyncInOtherWindow(heard);
  const other = new BroadcastChannel('kovimbra-catalog');
  onTestFinished(() => other.close());
  await storeElsewhere([video('theirs')], { reset: true });
  // The records must be stored before this notice, because the receiver gets only ids and reads
  // the store itself.
  other.postMessage({ ids: [video('theirs').id], reset: true, fromServer: true });
  await expect.poll(() => heard.mock.calls).toEqual([[[video('theirs')]]]);
  expect(namesOf(await allCatalog())).toEqual(['theirs']);
});
