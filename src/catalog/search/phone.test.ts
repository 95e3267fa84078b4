/*
 * Runs the catalog's search, metadata and collection code against a simulated phone, and checks
 * what is shown, stored, queued and sent. Each test sets up a network, fills the device with
 * records and then calls the public functions; `phone.script` replaces the phone's answer to one
 * operation. Results are read from three places: the returned pages, the catalog store, and the
 * phone's log of calls. The session, the catalog and the queue live outside the tests, so each
 * test states the device's contents before it searches.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { installPhone, type Phone, PhoneError } from '../../../simulator/phone/install';
import { allCatalog, storedVideo } from '../catalog-store';
import { deviceWith, network, video } from '../testing';

let phone: Phone = installPhone();
/**
 * Static imports are evaluated before any statement here runs. Importing these with `await`
 * instead loads them after a phone is installed.
 */
const { moreYoutube, searchYoutube } = await import('./search-session');
const { requestVideoMetadata } = await import('./video-metadata');
const { receiveCatalogUpdates } = await import('../server/catalog-connection');
const { DEFAULT_CATALOG_SERVER } = await import('../../shared/server-address');
const { syncCatalog, syncSettled } = await import('../server/catalog-sync');
const { collectPhoneCatalogSlot, PHONE_QUEUE_KEY, phoneCatalogSlotKey } = await import('../server/phone-slots');

// A sync still running from the test before must end first, or it would go on against the newly
// installed phone.
beforeEach(async () => {
  await syncSettled();
  phone = installPhone();
});

/**
 * Reads `phone` at the time of the call, so it counts the searches of the current installation
 * alone.
 */
const searches = () =>
  phone.calls
    .filter(({ operation }) => operation === 'searchMetadata')
    .map(call => call.argument as { query: string; page: number });
const queue = (): { slotKey: string }[] => JSON.parse(localStorage.getItem(PHONE_QUEUE_KEY) ?? '[]');
const puppies = (count: number) =>
  Array.from({ length: count }, (_, index) => video(`v${index}`, { title: '강아지', firstSeenAt: 1e12 }));

// With pages of 20, a worded search goes live below 25 matches: 25 records ask nothing, 3 do. Page
// 0 brings 25 rows, and 28 less the 20 shown is under a page, so page 1 is fetched too: 3 + 25 +
// 25 = 53 stored.
test('a search goes live when the catalog runs short, and its next page follows what is shown', async () => {
  network();
  await deviceWith(puppies(25));
  await searchYoutube({ query: '강아지' });
  expect(searches()).toEqual([]);

  await deviceWith(puppies(3));
  const pages = [await searchYoutube({ query: '강아지' }), await moreYoutube({ query: '강아지' })];
  expect(searches()).toMatchObject([0, 1].map(page => ({ query: '강아지', page })));
  expect(new Set(pages.flatMap(({ items }) => items.map(({ id }) => id))).size).toBe(40);
  expect(pages[0]?.items[0]).toMatchObject({ source: 'phone-live-search', collectionRegion: 'KR' });
  // Rows of a further page are dated before the oldest record, here 1e12, while those of the first
  // page are dated after now and lead.
  expect(pages[1]?.items.at(-1)?.firstSeenAt).toBeLessThan(1e12);
  expect(await allCatalog()).toHaveLength(53);
});

// 24 records of the topic are just enough to keep the first page off the phone. Steps then count
// from 1 over three keywords: step 1 is the second keyword at page 0, step 3 the first at page 1.
// Finding nothing, the search gives up at step 15, five rounds of three.
test("a topic's further pages take its keywords from the second on", async () => {
  network();
  await deviceWith(Array.from({ length: 24 }, (_, index) => video(`v${index}`, { categoryId: '19' })));
  phone.script('YouTubeOriginal', 'searchMetadata', () => ({ items: [] }));
  let page = await searchYoutube({ topic: '19' });
  while (page.hasMore) page = await moreYoutube({ topic: '19' });
  expect(
    searches()
      .slice(0, 3)
      .map(({ query, page }) => `${query.slice(0, 2)} ${page}`),
  ).toEqual(['제주 0', '유럽 0', '국내 1']);
  expect(searches()).toHaveLength(15);
});

test('a thin row keeps what the server had said of its video', async () => {
  network();
  const known = {
    id: 'sim1-video2',
    license: 'creativeCommon',
    publishedAt: '2026-01-01',
    duration: 186,
    durationLabel: '3:06',
    categoryId: '26',
  } as const;
  await deviceWith([{ ...known, collectionQuery: '집밥', collectionRegion: 'US' }]);
  const row = { id: known.id, title: '달걀', views: 7, duration: 0, durationLabel: '0:00', publishedAt: '' };
  // The row without an id must be dropped, and the one without a free licence is stored but not
  // shown.
  phone.script('YouTubeOriginal', 'searchMetadata', () => ({ items: [row, { title: 'no id' }, video('standard')] }));
  const { items } = await searchYoutube({ query: '달걀', ccOnly: true, topic: '10' });
  expect(items).toMatchObject([{ ...known, views: 7, collectionQuery: '집밥 달걀', collectionRegions: ['KR', 'US'] }]);
  expect(storedVideo(video('standard').id)?.categoryId).toBe('10');
  await collectPhoneCatalogSlot();
  // The scripted thin row arrives again through the collection, which must not blank the known
  // fields either.
  expect(storedVideo(known.id)).toMatchObject(known);
});

test('the search that started last gets the next page, also when an older one ends later', async () => {
  network();
  await deviceWith(puppies(45));
  const answer = Promise.withResolvers();
  phone.script('YouTubeOriginal', 'searchMetadata', () => answer.promise);
  const older = searchYoutube({ query: '없는말' });
  // Waits until the older search hangs in its phone call, so that it is certain to end after the
  // newer one.
  await expect.poll(searches).toHaveLength(1);
  await searchYoutube({});
  answer.resolve({ items: [] });
  await older;
  // Had the older search become current, these options would not match its own and the call would
  // throw. 45 records less 20 shown still fill a page without the phone.
  expect((await moreYoutube({})).items).toHaveLength(20);
});

test('a slot is collected once while the server is away, and delivered to a catalog server alone', async () => {
  const { serve, servers } = network();
  await deviceWith();
  // Keys are half hours rounded down, in Korean time, nine hours ahead of UTC: 07:29Z is 16:29
  // there and gives 16:00, and 15:00Z is already the next day.
  expect(['07:29', '07:30', '15:00'].map(time => phoneCatalogSlotKey(Date.parse(`2026-12-26T${time}Z`)))).toEqual([
    '2026-12-26T16:00',
    '2026-12-26T16:30',
    '2026-12-27T00:00',
  ]);
  for (const slotKey of ['first', 'first', 'second']) await collectPhoneCatalogSlot({ slotKey });
  expect(searches()).toHaveLength(24);

  const says = () => ({ body: {} });
  // This server answers successfully but with empty bodies. That must not count as delivery, so
  // both slots stay queued.
  servers.set(DEFAULT_CATALOG_SERVER, {
    routes: { 'GET /api/catalog/status': says, 'POST /api/catalog/phone-sync': says },
  });
  await expect(syncCatalog()).rejects.toThrow('자료 동기화 응답을 확인해주세요.');
  expect(queue()).toHaveLength(2);
  const server = serve();
  await syncCatalog();
  expect(server.slots).toMatchObject([{ slotKey: 'first', items: { length: 180 } }, { slotKey: 'second' }]);
  expect(queue()).toEqual([]);
});

test('what the phone collects by itself is told, so that it takes the place of the examples', async () => {
  network();
  await deviceWith();
  const end = new AbortController();
  onTestFinished(() => end.abort());
  const hear = vi.fn();
  receiveCatalogUpdates(hear, end.signal);
  // The collection runs on its own after the subscription, so the test polls for the call.
  await expect.poll(() => hear.mock.lastCall).toMatchObject([{ metadataOnly: false, items: { length: 180 } }]);
});

test('the queue leaves room for the projects, and a failed search queues nothing', async () => {
  network();
  await deviceWith();
  // Two entries of 495,000 characters leave no room for a third: adding c pushes out a, the
  // oldest. The failed d must neither be queued nor push out another.
  localStorage.setItem(
    PHONE_QUEUE_KEY,
    JSON.stringify(['a', 'b'].map(slotKey => ({ slotKey, items: ['x'.repeat(495_000)] }))),
  );
  await collectPhoneCatalogSlot({ slotKey: 'c' });
  phone.script('YouTubeOriginal', 'searchMetadata', () => Promise.reject(new PhoneError('검색 실패', 'FAILED')));
  await expect(collectPhoneCatalogSlot({ slotKey: 'd' })).rejects.toThrow('검색 실패');
  expect(queue().map(({ slotKey }) => slotKey)).toEqual(['b', 'c']);
});

test('without a server the phone reads the counts, and the record keeps the rest', async () => {
  network();
  const stored = { id: 'sim1-video1', title: '인마이백', views: 3, viewsLabel: '조회수 3회', duration: 9 };
  await deviceWith([stored]);
  // A negative count and a zero duration mean nothing was read, so the stored 3 views, their label
  // and the 9 seconds survive.
  const restore = phone.script('YouTubeOriginal', 'metadata', () => ({ videoId: stored.id, views: -1, duration: 0 }));
  expect((await requestVideoMetadata(stored.id)).item).toMatchObject(stored);
  restore();
  // The record has no publication date and so is still incomplete, which sends this second request
  // to the phone again.
  await requestVideoMetadata(stored.id);
  expect(storedVideo(stored.id)).toMatchObject({ title: '인마이백', duration: 186, durationLabel: '3:06' });
  expect(storedVideo(stored.id)?.views).toBeGreaterThan(3);
});
