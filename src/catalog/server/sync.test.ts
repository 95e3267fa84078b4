/*
 * Drives synchronisation, change of server and the long poll against simulated servers that stand
 * in for fetch. A test starts a server, alters its records or makes a page fail, then checks the
 * stored records, the cursor and the updates that a listener heard. The store, the settings and
 * the current stay outlive a single test, so each one starts from a reset device and a new stay,
 * and loops started by listening end with their test.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { videoSite } from '../../../simulator/site/site';
import { DEFAULT_CATALOG_SERVER, SERVER_KEY } from '../../shared/server-address';
import { addToCatalog, allCatalog, catalogState, storedVideo } from '../catalog-store';
import { deviceWith, network, video } from '../testing';
import { clearYoutubeApi, configureYoutubeApi, receiveCatalogUpdates, youtubeApiStatus } from './catalog-connection';
import { type CatalogUpdate, syncCatalog, syncSettled } from './catalog-sync';
import { catalogAddress } from './current-server';

const OTHER = 'https://other.example';
const LOOPBACK = 'http://127.0.0.1:5190';
const large = videoSite({ size: 1200 });
const storedCount = async () => (await allCatalog()).length;

/** Listens until the test ends, and ends every loop with it. */
function listen(): CatalogUpdate[] {
  const updates: CatalogUpdate[] = [];
  const end = new AbortController();
  receiveCatalogUpdates(update => updates.push(update), end.signal);
  // The abort leaves the server, which stops the poll. A run already under way isn't cancelled by
  // that, so the wait keeps it from writing into the next test's store.
  onTestFinished(async () => {
    end.abort();
    await syncSettled();
  });
  return updates;
}

// Emptying the device doesn't touch the stay, which lives in module memory. Clearing the address
// replaces it, so no fallback found earlier carries over.
beforeEach(async () => {
  await deviceWith();
  clearYoutubeApi();
});

test('a download that is cut off goes on at its cursor, and a rebuilt dataset replaces the old one only whole', async () => {
  const server = network().serve(undefined, large);
  await addToCatalog([video('found')]);
  server.failAtPage(2);
  await expect(syncCatalog()).rejects.toThrow('자료 서버에 연결하지 못했어요.');
  // 501 is the record added by hand plus the first page of 500, stored together with its cursor.
  // The next run therefore brings only 1200 - 500 = 700.
  expect([await storedCount(), (await catalogState()).cursor]).toEqual([501, 500]);
  server.failAtPage();
  expect(await syncCatalog()).toMatchObject({ changed: 700, metadataOnly: false, state: { cursor: 1200 } });

  // The dataset is new but has no records, so the old 1201 stay. Once it has three, they replace
  // everything, though only after their page has arrived.
  server.rebuild([]);
  expect(await youtubeApiStatus()).toMatchObject({ online: true, total: 1201 });
  server.rebuild(large.videos.slice(0, 3));
  server.failAtPage(1);
  await expect(syncCatalog()).rejects.toThrow('자료 서버에 연결하지 못했어요.');
  expect(await storedCount()).toBe(1201);
  server.failAtPage();
  expect(await youtubeApiStatus()).toMatchObject({ online: true, total: 3 });
});

test('a bad record is dropped alone, and a page that promises more without bringing any fails', async () => {
  const server = network().serve();
  server.rebuild([]);
  server.add({ id: 'short' }, { id: 'example001x' }, video('good', { thumbnail: 'https://evil.example/a.jpg' }));
  await syncCatalog();
  expect(await allCatalog()).toMatchObject([{ ...video('good'), thumbnail: '' }]);

  // The new record lifts the revision above the stored cursor; otherwise the run would ask for no
  // changes and never meet the empty page.
  server.add(video('never'));
  const { datasetId } = await catalogState();
  server.routes['GET /api/catalog/changes'] = () => ({ body: { datasetId, cursor: 3, items: [], hasMore: true } });
  await expect(syncCatalog()).rejects.toThrow('자료 동기화 응답을 확인해주세요.');
});

test('fallbacks answer only while the creator has named no server', async () => {
  const { serve, servers, asked } = network();
  servers.set(DEFAULT_CATALOG_SERVER, { routes: { 'GET /api/catalog/status': () => ({ body: {} }) } });
  serve(LOOPBACK);
  await syncCatalog();
  // The fallback is remembered in the stay only, so nothing is written to storage and fallbacks
  // remain allowed.
  expect([catalogAddress(), localStorage.getItem(SERVER_KEY)]).toEqual([LOOPBACK, null]);
  localStorage.setItem(SERVER_KEY, OTHER);
  asked.length = 0;
  await expect(syncCatalog()).rejects.toThrow();
  expect(asked.map(({ origin }) => origin)).toEqual([OTHER]);
});

test('a change of address that fails in any way keeps the old server and its records', async () => {
  const { serve, servers } = network();
  serve();
  listen();
  const { changed } = await syncCatalog();
  const expectFailure = async (sentence: string) => {
    await expect(configureYoutubeApi(OTHER)).rejects.toThrow(sentence);
    expect([catalogAddress(), localStorage.getItem(SERVER_KEY)]).toEqual([DEFAULT_CATALOG_SERVER, null]);
    expect(await storedCount()).toBe(changed);
  };
  // The three failures come at different steps: no answer, a reply without dataset and revision,
  // and a break after the first page, which was held back in memory.
  await expectFailure('자료 서버에 연결하지 못했어요.');
  servers.set(OTHER, { routes: { 'GET /api/catalog/status': () => ({ body: {} }) } });
  await expectFailure('자료 동기화 응답을 확인해주세요.');
  const other = serve(OTHER, large);
  other.failAtPage(2);
  await expectFailure('자료 서버에 연결하지 못했어요.');

  other.failAtPage();
  await configureYoutubeApi(` ${OTHER}/ `);
  expect([localStorage.getItem(SERVER_KEY), await storedCount()]).toEqual([OTHER, 1200]);
  other.add(video('pushed'));
  await expect.poll(() => storedVideo(video('pushed').id)).toBeDefined();
});

test('the long poll tells of each change once, and new videos from new counts', async () => {
  const server = network().serve();
  const updates = listen();
  // Waiting for the first synchronisation keeps its records apart from the later changes, so the
  // final count is three: first load, new video, new views.
  await expect.poll(() => updates.length).toBe(1);
  server.add(video('new'));
  await expect.poll(() => updates.at(-1)).toMatchObject({ changed: 1, metadataOnly: false });
  server.setViews('sim1-video1', 5);
  await expect.poll(() => updates.at(-1)).toMatchObject({ metadataOnly: true, items: [{ views: 5 }] });
  expect(updates).toHaveLength(3);
});

test('a server that was restored to an older revision is asked every 15 seconds, not without end', async () => {
  const server = network().serve();
  const { state } = await syncCatalog();
  // A revision below the cursor looks like a change, yet the following run moves nothing, so the
  // pass returns false and the loop pauses. That empty result is still told, hence one update.
  const waits = vi.fn(() => ({ body: { datasetId: state.datasetId, revision: state.cursor - 5 } }));
  server.routes['GET /api/catalog/wait'] = waits;
  const timers = vi.spyOn(window, 'setTimeout');
  onTestFinished(() => timers.mockRestore());
  const updates = listen();
  await expect.poll(() => updates.length).toBe(1);
  await expect.poll(() => timers.mock.calls.findLast(([, delay = 0]) => delay >= 15_000)?.[1]).toBe(15_000);
  await syncCatalog();
  expect(waits).toHaveBeenCalledOnce();
});
