/*
 * Checks the search client and the functions that read its options, links, durations and counts.
 * Requests, clock and storage are handed to the client, so a test can count calls, move time and
 * inspect the cache. Pages stay in `localStorage` between searches, which is why it is emptied
 * before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { siteHosts } from '../../model/video-site';
import { DAY_MS } from '../catalog-data';
import { namesOf, video } from '../testing';
import { durationSeconds, filterPopular, normalizePopular } from './popular-data';
import { clearSearchCache, createYoutubeSearch } from './youtube-api';
import { type ApiVideo, searchOptions, seconds, videoId } from './youtube-api-data';
import { normalizeSearchVideos, parseViewCount } from './youtube-search-data';

const CHANNEL = 'UCsimulated-channel-0001';
/**
 * Ten days after the videos' publication, in UTC, so 1000 views make 100 a day.
 */
const START = Date.parse('2026-01-11');

const resource = (name: string, viewCount: string): ApiVideo => ({
  id: video(name).id,
  snippet: { title: name, channelId: CHANNEL, publishedAt: '2026-01-01T00:00:00Z' },
  statistics: { viewCount },
  contentDetails: { duration: 'PT1H23M20S' },
});

function client() {
  const calls: Record<string, string>[] = [];
  const clock = { time: START };
  const search = createYoutubeSearch({
    storage: localStorage,
    now: () => clock.time,
    async request(name, parameters) {
      calls.push({ name, ...parameters });
      if (name === 'channels') return { items: [{ id: CHANNEL, statistics: { subscriberCount: '500' } }] };
      if (name === 'videos') return { items: [resource('a', '1000'), resource('b', '')] };
      // Names `b` twice and one video that the details don't return, in another order than the
      // details. The page must therefore be `b`, `a`.
      const items = ['b', 'missing', 'a', 'b'].map(found => ({ id: { videoId: video(found).id } }));
      // Only a first page has a token, so the second page is the last.
      return { items, nextPageToken: parameters.pageToken ? undefined : `after ${parameters.q}` };
    },
  });
  return { ...search, calls, clock };
}

beforeEach(() => localStorage.clear());

test('options, durations and counts are read with care', () => {
  // The query is cut to 120 characters. The unaccepted country and day count fall back to KR and
  // 0, and the negative minimum becomes 0.
  expect(
    searchOptions({ query: 'a'.repeat(200), country: 'us', days: 14, longOnly: true, minViews: -5 }),
  ).toMatchObject({
    query: 'a'.repeat(120),
    country: 'KR',
    days: 0,
    duration: 'long',
    minViews: 0,
  });
  expect(() => searchOptions({ query: 'HTTPS://other.example/watch?v=sim1-video1' })).toThrow(
    '올바른 유튜브 영상 주소',
  );
  // 3600 + 120 + 3.5 gives 3723.5. The two readers differ on a whole day: one gives 86,400, the
  // other 0.
  expect([seconds('PT1H2M3.5S'), seconds('P1D'), durationSeconds('P1D'), seconds('1:00')]).toEqual([
    3723.5, 86_400, 0, 0,
  ]);
  // 만 stands for 10,000 and 천 for 1,000. An empty text is null, which keeps unknown apart from
  // zero.
  expect(['1.2만', '조회수 1,234회', '3.4K', '3.4천회', ''].map(parseViewCount)).toEqual([
    12_000,
    1234,
    3400,
    3400,
    null,
  ]);
});

// A bare id is no link, and a link with a user name is refused even on an accepted host.
test.each([
  [`https://${siteHosts.mobile}/watch/?v=sim1-video1`, 'sim1-video1'],
  [`https://${siteHosts.bare}/shorts/sim1-video1`, 'sim1-video1'],
  [`https://${siteHosts.embed}/embed/sim1-video1`, undefined],
  [`https://${siteHosts.music}/watch?v=sim1-video1`, undefined],
  [`https://me@${siteHosts.shortLink}/sim1-video1`, undefined],
  ['sim1-video1', undefined],
])('the video of %s is %s', (link, id) => expect(videoId(link)).toBe(id));

test('a search keeps its order, pages on from the one started last, and ends without a call', async () => {
  const { search, more, calls } = client();
  // Both run at once, and `two` starts last, so `more` accepts only its conditions, whichever
  // finishes first.
  const [page] = await Promise.all([search({ query: 'one', days: 7 }), search({ query: 'two' })]);
  expect(namesOf(page.items)).toEqual(['b', 'a']);
  expect(page).toMatchObject({ mode: 'search', hasMore: true, usage: { searchCalls: 1, dataCalls: 2 } });
  // `b` has an empty count, so nothing is calculated from it. For `a`, 1000 views over 500
  // subscribers give 2, and 1 h 23 min 20 s is shown as 83 minutes.
  expect(page.items).toMatchObject([
    { viewsLabel: '조회수 미제공', ratio: null },
    { ratio: 2, dailyViews: 100, durationLabel: '83:20' },
  ]);
  expect(calls[0]).toMatchObject({ order: 'viewCount', publishedAfter: '2026-01-04T00:00:00.000Z' });
  await expect(more({ query: 'one', days: 7 })).rejects.toThrow('검색 조건을 바꿨어요.');
  await more({ query: 'two' });
  // One page takes three requests, for the search, the videos and the channels, so the third from
  // the end is the search.
  expect(calls.at(-3)?.pageToken).toBe('after two');
  // Empties the very array that the client pushes to, so any further request would show up in it.
  calls.length = 0;
  expect([(await more({ query: 'two' })).items, calls]).toEqual([[], []]);
  expect(await search({ days: 7 })).toMatchObject({ mode: 'popular', scanned: 0 });
  expect(await search({ query: 'https://youtu.be/a__________', minViews: 1 })).toMatchObject({
    mode: 'direct',
    items: { length: 1 },
  });
});

test('the cache serves a page for a day and holds ten', async () => {
  const { search, clock } = client();
  const isCached = async (refresh?: boolean) => (await search({ query: 'same' }, refresh)).cached;
  expect([await isCached(), await isCached(), await isCached(true)]).toEqual([false, true, false]);
  // One millisecond past the day is enough for the page to expire.
  clock.time += DAY_MS + 1;
  expect(await isCached()).toBe(false);
  localStorage.setItem('other', 'stays');
  for (const query of 'abcdefghijkl') await search({ query });
  // Twelve searches leave ten pages, and the foreign entry makes eleven. Clearing must spare that
  // entry.
  expect(localStorage.length).toBe(11);
  clearSearchCache(localStorage);
  expect(Object.keys(localStorage)).toEqual(['other']);
});

test('a slow search leaves in the cache the page of one that overtook it', async () => {
  const slow = Promise.withResolvers<object>();
  let time = START;
  const { search } = createYoutubeSearch({
    storage: localStorage,
    // Each reading of the clock gives a later time, so no two moments are equal.
    now: () => time++,
    request: async (_, { q }) => (q === 'slow' ? slow.promise : {}),
  });
  // Not awaited: this search is still open while `quick` runs and is cached. Its own late write
  // must add to the cache, not put back what it held at the start.
  const first = search({ query: 'slow' });
  await search({ query: 'quick' });
  slow.resolve({});
  await first;
  expect((await search({ query: 'quick' })).cached).toBe(true);
});

test('web results and the chart become catalog videos', () => {
  const found = [181, 180].map(length => ({
    video_id: video(`v${length}`).id,
    duration: { seconds: length },
    short_view_count: '2M views',
  }));
  // One of the two lengths passes `longOnly`, so the limit lies between 180 and 181 seconds. The
  // entry with the invalid id is dropped.
  expect(normalizeSearchVideos([...found, { id: 'bad' }], { longOnly: true })).toMatchObject([
    { title: '제목 없음', views: 2e6 },
  ]);
  const chart = normalizePopular([resource('cat', 'many'), resource('Catfish', '5'), resource('dog', '9')]);
  // The query is trimmed and matched without regard to case, also inside a longer word. An
  // unreadable count is 0 here and sorts behind 5.
  expect(filterPopular(chart, { query: ' CAT ', sort: 'views' })).toMatchObject([
    { views: 5 },
    { views: 0, license: 'youtube' },
  ]);
});
