/*
 * Runs search, paging, refreshes and metadata as a browser does, with no phone installed, against
 * a simulated network that has a server only where a test calls `serve`. The search session, the
 * refresh rotation, the interests and the server's address are module state that outlasts a test.
 * Video names stand for ids, so that pages can be compared by order.
 */
import { beforeEach, expect, test } from 'vitest';
import { videoSite } from '../../../simulator/site/site';
import { addToCatalog, storedVideo } from '../catalog-store';
import { clearYoutubeApi, configureYoutubeApi } from '../server/catalog-connection';
import { syncCatalog, syncSettled } from '../server/catalog-sync';
import { deviceWith, namesOf, network, video } from '../testing';
import { MUSIC_CONTINUATION_QUERIES } from '../words';
import { extractSearchContinuationPlan, extractSeedKeywords, setSearchInterestSeeds } from './continuation-plan';
import { moreYoutube, searchYoutube } from './search-session';
import { requestVideoMetadata } from './video-metadata';

/**
 * Dates fall by one per video, so v0 is the newest and the expected order is that of the index.
 */
const crowd = (count: number) =>
  Array.from({ length: count }, (_, index) => video(`v${index}`, { title: '연예인 소식', firstSeenAt: 1000 - index }));

// Interests widen every later plan, and a configured address would outlast its test, so both are
// reset once the last sync has ended.
beforeEach(async () => {
  await syncSettled();
  setSearchInterestSeeds([]);
  clearYoutubeApi();
});

test('a plan follows the query, and the interests where the query says nothing', () => {
  const interestSeeds = [{ title: '[공식] 콘서트 라이브 2026 https://a.example/주소', channel: '바다에서' }];
  // The bracketed tag, the year, the link and common words such as 라이브 drop out, the channel loses
  // its particle, and a word found in both titles counts once.
  expect(extractSeedKeywords([...interestSeeds, { title: '[예시] 입니다 콘서트' }])).toEqual(['콘서트', '바다']);
  expect(extractSearchContinuationPlan({ query: '발라드' }).continuationQueries).toEqual([
    '발라드 라이브 클라이막스 노래',
    ...MUSIC_CONTINUATION_QUERIES,
  ]);
  expect(extractSearchContinuationPlan({ topic: 'celebrity-products' }).continuationQueries).toHaveLength(7);
  const cooking = extractSearchContinuationPlan({ query: '요리', interestSeeds });
  expect(cooking).toMatchObject({ wantsMusic: true, includeCelebrityProducts: true });
  expect(cooking.continuationQueries.slice(0, 2)).toEqual(['콘서트 노래 라이브 무대', '콘서트 연예인 추천템 인마이백']);
  // Interests alone, with neither query nor topic, lead to no further searches.
  expect(extractSearchContinuationPlan({ interestSeeds })).toMatchObject({ continuationQueries: [], seedKeywords: [] });
});

test('pages never repeat a video, whatever is stored between them', async () => {
  network();
  await deviceWith(crowd(30));
  const options = { query: '연애인', topic: 'all' };
  const first = await searchYoutube(options);
  await addToCatalog([video('newest', { title: '연예인', firstSeenAt: 5000 })]);
  // Options are compared as JSON text, so even the same values in another key order count as a
  // different search.
  await expect(moreYoutube({ topic: 'all', query: '연애인' })).rejects.toThrow('검색 조건을 바꿨어요.');
  // An address that fails to connect leaves the session usable, as the next page shows; clearing
  // the address below ends it.
  await expect(configureYoutubeApi('https://away.example')).rejects.toThrow('자료 서버에 연결하지 못했어요.');
  const second = await moreYoutube(options);
  expect(first).toMatchObject({ hasMore: true, matched: 30, total: 30, query: '연애인' });
  // The late arrival sorts first but was not shown yet, so it opens the second page, before v20 to
  // v29.
  expect(namesOf(second.items)).toEqual(['newest', ...namesOf(crowd(30).slice(20))]);
  expect(second.hasMore).toBe(false);
  clearYoutubeApi();
  await expect(moreYoutube(options)).rejects.toThrow('검색 조건을 바꿨어요.');
});

test('each refresh brings videos to the top that no earlier one showed there, and an automatic run keeps them', async () => {
  network();
  // With 70 videos and tops of 20, the seen ones are trimmed only once they exceed 50. The two
  // refreshes start with 20 and 40 seen, so three tops give 60 different videos.
  await deviceWith(crowd(70));
  const tops: string[][] = [];
  for (const mode of [false, true, true, 'preserve'] as const)
    tops.push(namesOf((await searchYoutube({}, mode)).items));
  expect(new Set(tops.slice(0, 3).flat()).size).toBe(60);
  // An automatic run reuses the seed and the exclusions of the last refresh, which gives the same
  // order.
  expect(tops[3]).toEqual(tops[2]);
});

test('interests pad a search with related videos, but never against the licence filter', async () => {
  network();
  await deviceWith([
    video('song', { categoryId: '10', license: 'youtube', firstSeenAt: 9 }),
    video('free', { categoryId: '10', license: 'creativeCommon', firstSeenAt: 8 }),
    video('bag', { categoryId: 'celebrity-products', description: '등대 앞에서' }),
    video('news', { categoryId: '25' }),
  ]);
  const found = async (ccOnly: boolean) => namesOf((await searchYoutube({ query: '없는말', ccOnly })).items);
  expect(await found(false)).toEqual([]);
  setSearchInterestSeeds([{ title: '등대' }]);
  // The video that mentions the interest leads, then the music ones from newest to oldest; news is
  // not related and stays out.
  expect(await found(false)).toEqual(['bag', 'song', 'free']);
  expect(await found(true)).toEqual(['free']);
});

test('a browser asks the live search of its server for each keyword once, and no press brings nothing', async () => {
  const server = network().serve(undefined, videoSite({ size: 300 }));
  server.rebuild([]);
  server.add(video('ballad', { title: '발라드' }));
  await deviceWith();
  await syncCatalog();
  let page = await searchYoutube({ query: '발라드' });
  expect(page).toMatchObject({ matched: 1, hasMore: true, offline: false });
  const pages = [];
  while (page.hasMore) {
    page = await moreYoutube({ query: '발라드' });
    pages.push(page.items);
  }
  // One press goes on through the keywords until something new turns up, so only the last page,
  // when they have run out, may be empty.
  expect(pages.slice(0, -1).filter(({ length }) => !length)).toEqual([]);
  expect(pages[0]?.every(({ id }) => storedVideo(id))).toBe(true);
  const asked = server.requests.filter(request => request.includes('live-search'));
  const { length } = extractSearchContinuationPlan({ query: '발라드' }).continuationQueries;
  expect([asked.length, new Set(asked).size]).toEqual([length, length]);
});

test('counts come from the device when it has them all, and an example is never asked for', async () => {
  const { serve, asked, servers } = network();
  serve();
  await deviceWith([video('whole', { views: 0, publishedAt: '2026-01-01', metadataCheckedAt: 1 })]);
  // Zero views is a known count, so this record is complete and needs no request.
  expect((await requestVideoMetadata(video('whole').id)).item?.views).toBe(0);
  expect((await requestVideoMetadata('example172x')).item?.publishedAt).toBe('');
  expect(asked).toEqual([]);
  expect((await requestVideoMetadata('sim1-video2')).item?.license).toBe('creativeCommon');
  // What the server says of a video is returned but not stored; only a reading by the phone is.
  expect(storedVideo('sim1-video2')).toBeUndefined();
  servers.clear();
  await expect(requestVideoMetadata('sim1-video2')).rejects.toThrow('자료 서버에 연결하지 못했어요.');
});
