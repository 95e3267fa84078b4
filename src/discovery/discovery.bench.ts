/*
 * Measures how long a catalog of 20,000 and of 100,000 records takes to store, read back, search
 * and rank, and hands each time to `figure` with its allowance. The order of the steps matters:
 * the replies are stored first, then a second instance of the store module reads them as a fresh
 * start would, and the searches and the ranking follow on the first instance. During storing and
 * reading, a ticking timer also shows how long the thread was held at a stretch.
 */
import { test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { collectedRecord } from '../../simulator/server/catalog';
import { videoSite } from '../../simulator/site/site';
import { allCatalog, applyCatalog } from '../catalog/catalog-store';
import { receivedVideos } from '../catalog/received-videos';
import { setSearchInterestSeeds } from '../catalog/search/continuation-plan';
import { moreYoutube, searchYoutube } from '../catalog/search/search-session';
import { searchableCatalog } from '../catalog/seeds/offline-catalog';
import { network } from '../catalog/testing';
import { figure, millisecondsOf, SCREEN_FRAME_MS } from '../shared/bench';
import { extractSimilarChannelProfile } from './similar/profile-data';
import { rankSimilarChannels } from './similar/ranking-data';

/** The milliseconds that some work takes, and the longest time for which a typed letter would have waited meanwhile. */
async function watched(work: () => Promise<unknown>): Promise<{ took: number; longestWait: number }> {
  const start = performance.now();
  let last = start;
  let longestWait = 0;
  // A timer without a delay ticks as often as the thread is free, so a gap between two ticks is
  // time in which input would have waited. Ticks at 4, 8 and 58 ms give a longest wait of 50.
  const ticking = setInterval(() => {
    longestWait = Math.max(longestWait, performance.now() - last);
    last = performance.now();
  });
  await work();
  clearInterval(ticking);
  return { took: performance.now() - start, longestWait };
}

async function medianOf(work: () => Promise<unknown>): Promise<number> {
  const times = [];
  for (let run = 0; run < 7; run++) times.push((await watched(work)).took);
  // Of seven sorted times, index 3 is the middle one, so a single slow run doesn't move the
  // figure. The comparer is needed because a plain sort would order the numbers as text.
  return times.sort((a, b) => a - b)[3] ?? 0;
}

async function heapMegabytes(): Promise<number> {
  // Collecting first keeps garbage out of the reading, so the difference between two readings is
  // what is still held.
  await cdp().send('HeapProfiler.collectGarbage');
  return (await cdp().send('Runtime.getHeapUsage')).usedSize / 1e6;
}

/** The replies of a catalog server that has collected so many records, as text. */
function repliesOf(size: number): string[] {
  // Shorter descriptions are filled up to 450 characters by repeating themselves, which gives the
  // records a realistic weight. The second argument falls by 1,000 with each record, so no two
  // share it.
  const records = videoSite({ size }).videos.map((video, index) => {
    const record = collectedRecord(video, 1.79e12 - index * 1000);
    return { ...record, description: video.description.padEnd(450, video.description) };
  });
  // One reply holds 500 records, so 20,000 give 40 replies. A size that isn't a multiple of 500
  // would lose its last, partly filled page.
  return Array.from({ length: size / 500 }, (_, page) => JSON.stringify(records.slice(500 * page, 500 * (page + 1))));
}

test.each([
  { size: 20_000, search: SCREEN_FRAME_MS, pool: 100, similar: 100, read: 1500, store: 5000, memory: 40 },
  { size: 100_000, search: 100, pool: 700, similar: 500, read: 8000, store: 20_000, memory: 200 },
])('a catalog of $size records of 1,000 characters', { timeout: 240_000 }, async ({ size, ...allowed }) => {
  network();
  const among = `${size.toLocaleString('en')} records`;
  const replies = repliesOf(size);
  const read = (reply = '') => receivedVideos(JSON.parse(reply));
  const seeds = read(replies[0]).slice(0, 10);
  // Called for its garbage collection alone, so that what was left over from building the replies
  // is less likely to disturb the timing.
  await heapMegabytes();
  const storing = await watched(async () => {
    for (const [cursor, reply] of replies.entries()) {
      // Only the first page asks for a reset. Parsing the reply happens inside the timed work, so
      // it counts towards the storing time.
      await applyCatalog(read(reply), { cursor }, { reset: cursor === 0 });
    }
  });
  figure(`Storing a first download of ${among}`, storing.took, allowed.store);
  figure(`The longest wait of a typed letter while ${among} are stored`, storing.longestWait, SCREEN_FRAME_MS);

  // Under another address the module is evaluated anew, and has no copy yet. Like another window it would follow all
  // later writes, those of the next test too, if it could hear of them.
  const address = `../catalog/catalog-store.ts?run=${size}`;
  // The stub is there for the import alone and is taken back before the copy is loaded.
  vi.stubGlobal('BroadcastChannel', EventTarget);
  const restarted: typeof import('../catalog/catalog-store') = await import(/* @vite-ignore */ address);
  vi.unstubAllGlobals();
  const heapBefore = await heapMegabytes();
  const reading = await watched(restarted.loadCatalog);
  // The memory is only printed beside its allowance. Unlike the times, it doesn't go through
  // `figure`.
  console.log(`The copy of ${among}: ${Math.round((await heapMegabytes()) - heapBefore)} of ${allowed.memory} MB`);
  figure(`Reading ${among} at start`, reading.took, allowed.read);
  figure(`The longest wait of a typed letter while ${among} are read`, reading.longestWait, SCREEN_FRAME_MS);

  // Awaited ahead of the searches, so that anything it still has to load stays out of their times.
  await allCatalog();
  // Without seeds these searches run on their own. The related pool is measured further down, once
  // the seeds are set.
  setSearchInterestSeeds([]);
  for (const options of [{ topic: '15' }, { order: 'views' }, { order: 'collected' }]) {
    figure(
      `Searching ${among} by ${Object.values(options)}`,
      await medianOf(() => searchYoutube(options)),
      allowed.search,
    );
  }
  // The loop above ended with the order `collected`, so this asks for more of that same search.
  figure(`The next page of ${among}`, await medianOf(() => moreYoutube({ order: 'collected' })), allowed.search);
  setSearchInterestSeeds(seeds);
  figure(
    `Searching ${among} with a related pool`,
    await medianOf(() => searchYoutube({ query: '요리' })),
    allowed.pool,
  );

  const catalogItems = searchableCatalog();
  const rank = () =>
    rankSimilarChannels(catalogItems, extractSimilarChannelProfile(seeds.slice(0, 1), { catalogItems }));
  figure(`Ranking similar channels among ${among}`, millisecondsOf(rank, 3), allowed.similar);
  // Resets the store with no records, so that the next size doesn't start on top of this one.
  await applyCatalog([], { cursor: 0 }, { reset: true });
});
