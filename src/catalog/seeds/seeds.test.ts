/*
 * Checks the four seed lists and the merges built on them, first as plain data, then on an empty
 * store, and last with stored records beside them. Many expected numbers are counts of rows, so
 * adding, removing or retitling a seed means working them out again.
 */
import { expect, test } from 'vitest';
import { isExampleId } from '../../model/catalog-video';
import { isChannelId, isVideoId } from '../../model/video-site';
import { catalogQuery } from '../catalog-data';
import { deviceWith, namesOf, video } from '../testing';
import { SEARCH_CATEGORIES } from '../words';
import { BUNDLED_ACCUMULATED_SEED, LIFESTYLE_RELABEL_IDS } from './accumulated-catalog';
import {
  CELEBRITY_PRODUCT_VIDEOS,
  isCelebrityProductVideo,
  mergeCelebrityProductCatalog,
} from './celebrity-product-catalog';
import { CATEGORY_SEED_VIDEOS, ENTERTAINMENT_VIDEOS, mergeEntertainmentCatalog } from './entertainment-catalog';
import { catalogVideo, isCelebrityProductItem, mergeFullOfflineCatalog, searchableCatalog } from './offline-catalog';

/**
 * The order is part of the tests: ids and collection times run through the lists in this sequence,
 * and the merged catalog is compared with it.
 */
const lists = [ENTERTAINMENT_VIDEOS, CATEGORY_SEED_VIDEOS, CELEBRITY_PRODUCT_VIDEOS, BUNDLED_ACCUMULATED_SEED];
/**
 * Repeats the pinning base of the entertainment list, which isn't exported, so the two must change
 * together.
 */
const FLOOR = 1_794_900_000_000;

test('the lists are examples that say so, in the numbers that others rely on', () => {
  const rows = lists.flat();
  expect(lists.map(list => list.length)).toEqual([25, 44, 54, 60]);
  // 25 + 44 + 54 + 60 = 183, so a number used twice across the lists shows up here.
  expect(new Set(rows.map(({ id }) => id)).size).toBe(183);
  expect(new Set(rows.map(({ title }) => title)).size).toBe(183);
  for (const { id, channelId = '', title, channel = '' } of rows) {
    expect(isVideoId(id) && isExampleId(id) && isChannelId(channelId) && isExampleId(channelId)).toBe(true);
    expect(`${title} | ${channel}`).toMatch(/^\[예시\] .+ \| 예시 .{1,9}$/);
  }
  // Number-like keys of an object come out in ascending order and before other keys, so 'none'
  // ends the string although the first group has category 26.
  const perCategory = Object.groupBy(BUNDLED_ACCUMULATED_SEED, ({ categoryId }) => categoryId || 'none');
  expect(
    Object.entries(perCategory)
      .map(([id, group]) => `${id}:${group?.length}`)
      .join(' '),
  ).toBe('1:1 22:12 23:2 24:8 26:28 28:2 none:7');
  // Six rows have celebrity words, but three of them last under a minute, which leaves three
  // showcases. Two of the six are in category 24 and so get relabelled.
  const celebrities = BUNDLED_ACCUMULATED_SEED.filter(isCelebrityProductItem);
  expect({
    short: catalogQuery(CATEGORY_SEED_VIDEOS, { duration: 'short' }).matched,
    undated: BUNDLED_ACCUMULATED_SEED.filter(row => !row.publishedAt).length,
    unlicensed: BUNDLED_ACCUMULATED_SEED.filter(row => row.license === 'unknown').length,
    celebrities: celebrities.length,
    relabelled: celebrities.filter(({ id }) => LIFESTYLE_RELABEL_IDS.has(id)).length,
    showcases: BUNDLED_ACCUMULATED_SEED.filter(isCelebrityProductVideo).length,
  }).toEqual({ short: 8, undated: 5, unlicensed: 8, celebrities: 6, relabelled: 2, showcases: 3 });
});

test('an empty device shows the lists in their order, with rows under every topic', () => {
  const merged = mergeFullOfflineCatalog([], { includeCelebrityProducts: true });
  expect(namesOf(catalogQuery(merged, { pageSize: 200 }).items)).toEqual(namesOf(lists.flat()));
  const usual = mergeFullOfflineCatalog();
  // 183 rows less the 54 of the celebrity list and the six accumulated ones with celebrity words.
  expect(usual).toHaveLength(123);
  expect(SEARCH_CATEGORIES.filter(({ id }) => !catalogQuery(usual, { topic: id }).matched)).toEqual([]);
  expect(catalogQuery(usual, { topic: '24' }).matched).toBe(25);
  expect(catalogQuery(usual, { ccOnly: true }).matched).toBe(0);
});

test('pins rise above regular records but not above live ones, and a stored twin keeps its place', () => {
  const [first, second] = ENTERTAINMENT_VIDEOS;
  // The null is dropped. The regular record lifts the base to FLOOR + 5, while the live one is
  // left out of it; otherwise the pins would jump above FLOOR * 2.
  const merged = mergeEntertainmentCatalog([
    null,
    video('regular', { firstSeenAt: FLOOR + 5 }),
    {
      id: first?.id ?? '',
      views: 0,
      viewsLabel: '조회수 0회',
      duration: 0,
      description: '',
      collectionQuery: '새말 한국',
    },
    { id: second?.id ?? '', views: null, source: 'phone-live-search', firstSeenAt: FLOOR * 2 },
  ]);
  expect(merged).toHaveLength(26);
  // 25 pins above the base give FLOOR + 5 + 25,000. Zero views count as known and replace the
  // seed's, but a zero duration and an empty description fall back to it.
  expect(merged[0]).toMatchObject({
    ...first,
    firstSeenAt: FLOOR + 25_005,
    views: 0,
    viewsLabel: '조회수 0회',
    collectionQuery: expect.stringMatching(/^새말 한국 엔터테인먼트 예능/),
  });
  expect(merged[1]).toMatchObject({ firstSeenAt: FLOOR * 2, views: second?.views, viewsLabel: second?.viewsLabel });
  // If the seed had zero views itself, the check for 0 above would prove nothing.
  expect(first?.views).toBeGreaterThan(0);
});

test('the celebrity merge tags long showcase videos only', () => {
  const stored = [181, 180].map(duration => video(`v${duration}`, { title: "WHAT'S IN MY BAG", duration }));
  // The slice skips the 54 pins. The video of exactly 180 seconds must come back unchanged.
  expect(mergeCelebrityProductCatalog(stored).slice(54)).toEqual([
    { ...stored[0], categoryId: 'celebrity-products', collectionQuery: '연예인상품선전 추천템' },
    stored[1],
  ]);
});

test('examples give way to the first stored record, and can still be looked up', async () => {
  await deviceWith([video('bag', { title: '인마이백' }), video('real')]);
  expect(namesOf(searchableCatalog())).toEqual(['real']);
  expect(namesOf(searchableCatalog({ includeCelebrityProducts: true }))).toEqual(['bag', 'real']);
  // Row 70 opens the celebrity list. It isn't stored, so the lookup falls back to the built-in
  // rows, though searches leave it out.
  expect(catalogVideo('example070x')?.categoryId).toBe('celebrity-products');
  await deviceWith();
  expect(searchableCatalog()).toHaveLength(123);
});
