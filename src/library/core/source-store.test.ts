/*
 * Runs the store of saved links against a real IndexedDB interface and checks what remains after
 * saving, removing, importing and migrating. Bookmarks are the links saved now; exclusions
 * remember videos that an import must not bring back, with the reason "manual" or "imported". Most
 * tests change the store and then read the whole library, since the two lists have to agree. They
 * share one database by name, so each starts by deleting it.
 */
import { deleteDB } from 'idb';
import { beforeEach, expect, test, vi } from 'vitest';
import { shortLink, watchLink } from '../../bridge/video-links';
import { project, videoId } from '../testing';
import { sourceDisplayPolicy } from './source-data';
import * as store from './source-store';

const [a, b, c, d] = [videoId(1), videoId(2), videoId(3), videoId(4)];

// The promise is returned so that the test waits for the deletion. IndexedDB holds a deletion back
// while a connection to the database stays open.
beforeEach(() => deleteDB('kovimbra-source-library'));

test('a link that was taken back keeps its history, which hides nothing and stops an import', async () => {
  expect(await store.toggleSourceBookmark({ url: shortLink(a), channel: '부엌' }, false)).toEqual({
    saved: true,
    id: a,
  });
  // The second argument says whether the button showed the link as saved. A window that still
  // shows it as unsaved saves again, which neither removes the link nor replaces its channel.
  await store.toggleSourceBookmark({ id: a, channel: '다른 창' }, false);
  expect((await store.loadSourceLibrary()).bookmarks).toMatchObject([
    { id: a, title: `유튜브 영상 · ${a}`, url: watchLink(a), channel: '부엌' },
  ]);
  expect(await store.toggleSourceBookmark({ id: a }, true)).toEqual({ saved: false, id: a });
  const { bookmarks, exclusions } = await store.loadSourceLibrary();
  expect(exclusions).toMatchObject([{ id: a, reason: 'imported' }]);
  // Only the reason "manual" hides a video, so this "imported" one stays visible although the next
  // import skips it.
  expect(sourceDisplayPolicy(bookmarks, exclusions)).toEqual({ saved: new Set(), hidden: new Set() });
  expect(await store.importSourceLinks([{ id: a }])).toMatchObject({ added: [], skipped: 1 });
  await store.removeSourceExclusion(a);
  expect((await store.importSourceLinks([{ id: a }])).added).toHaveLength(1);
  await expect(store.toggleSourceBookmark({ id: 'no video' }, false)).rejects.toThrow('올바른 영상 주소가 아니에요.');
});

test('saving keeps an exclusion by hand, and ensuring keeps a saved link', async () => {
  await store.excludeSource({ id: a });
  // The title has 600 code units and is cut to 500. Saving must also leave the reason "manual" as
  // it is, or the video would no longer be hidden.
  await store.ensureSourceBookmark({ id: a, title: '가'.repeat(600), caption: '메모' });
  const before = await store.loadSourceLibrary();
  expect(before).toMatchObject({ bookmarks: [{ title: '가'.repeat(500) }], exclusions: [{ reason: 'manual' }] });
  expect(await store.ensureSourceBookmark({ id: a, title: '다른 제목' })).toEqual({ added: false, id: a });
  expect(await store.loadSourceLibrary()).toEqual(before);
});

test('an import adds only what is new, and of two at once only one adds a link', async () => {
  await store.excludeSource({ id: a });
  const list = [{ id: a }, { id: a }, { id: b }, { url: watchLink(c) }, { id: 'broken' }];
  // Both imports start before either has finished. The first skips a (excluded) and b (a link
  // project), counts the second a as a duplicate and adds c; "broken" names no video and counts
  // nowhere. The second then finds c saved and skips three. If both read the library before either
  // wrote, both would add c.
  const plans = await Promise.all([store.importSourceLinks(list, [b]), store.importSourceLinks(list, [b])]);
  expect(plans).toMatchObject([
    { added: [{ id: c }], skipped: 2, duplicate: 1 },
    { added: [], skipped: 3, duplicate: 1 },
  ]);
});

test.each([200, 250])('a library of %d links is read whole', async size => {
  const links = Array.from({ length: size }, (_, index) => ({ id: videoId(index) }));
  await store.importSourceLinks(links);
  const { bookmarks, exclusions } = await store.loadSourceLibrary();
  // An import writes an exclusion beside each link, hence the same size twice. Counting distinct
  // ids keeps a link that was read twice from making up for one left out.
  expect([bookmarks, exclusions].map(list => new Set(list.map(({ id }) => id)).size)).toEqual([size, size]);
});

test('an import that breaks off changes neither store', async () => {
  const { put } = IDBObjectStore.prototype;
  // A plain function, because an arrow function would not receive the object store as `this`. Only
  // the bookmark of c fails; other records reach the real `put`, so there is something to roll
  // back.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value) {
    if (value.id === c && this.name === 'bookmarks') throw new DOMException('Full', 'QuotaExceededError');
    return put.call(this, value);
  });
  await expect(store.importSourceLinks([{ id: a }, { id: b }, { id: c }])).rejects.toThrow();
  full.mockRestore();
  expect(await store.loadSourceLibrary()).toEqual({ bookmarks: [], exclusions: [] });
});

test('a template and details go only into a link that is saved', async () => {
  await expect(store.setSourceTemplate(a, 'kinetic')).rejects.toThrow('저장한 영상을 찾지 못했어요.');
  expect(await store.updateSourceBookmarkMeta(a, { channel: '부엌' })).toBe(false);
  await store.ensureSourceBookmark({ id: a, channel: '골목' });
  await expect(store.setSourceTemplate(a, 'x'.repeat(101))).rejects.toThrow('영상과 템플릿을 확인해주세요.');
  await store.setSourceTemplate(a, 'kinetic');
  // An empty channel is no news: it leaves "골목" in place and reports no change. An empty list of
  // tags is stored, so the next call returns true.
  expect(await store.updateSourceBookmarkMeta(a, { channel: '' })).toBe(false);
  expect(await store.updateSourceBookmarkMeta(watchLink(a), { channel: '', tags: [] })).toBe(true);
  expect((await store.loadSourceLibrary()).bookmarks).toMatchObject([
    { templateId: 'kinetic', channel: '골목', tags: [] },
  ]);
});

test('link projects become links once, the newer of two with its memo', async () => {
  const projects = [
    project({ kind: 'youtube', youtubeId: a, title: '예전', updatedAt: 1 }),
    project({ kind: 'youtube', youtubeId: a, title: '최근', caption: '메모', updatedAt: 2 }),
    project({ kind: 'youtube', youtubeId: 'broken' }),
    project({ kind: 'file', youtubeId: d }),
  ];
  // Matching an array also checks its length, so one bookmark means that the broken id and the
  // file project were left out. The link takes its creation time from the newer project's
  // `updatedAt`.
  await store.migrateSourceHistory(projects);
  expect(await store.loadSourceLibrary()).toMatchObject({
    bookmarks: [{ id: a, title: '최근', caption: '메모', createdAt: 2 }],
    exclusions: [{ id: a, reason: 'imported' }],
  });
  await store.clearSourceBookmarks();
  // A repeated migration of the same projects must not bring back links that were cleared.
  await store.migrateSourceHistory(projects);
  expect((await store.loadSourceLibrary()).bookmarks).toEqual([]);
});
