/*
 * Checks a catalog query from the topic of a single record to whole pages. A small shelf, whose
 * values lie just on either side of the filters' limits, serves the table of queries; longer
 * generated lists serve paging and the rule that puts Korean videos first. Expected orders after a
 * shuffle hold because the seed alone decides the draws.
 */
import { expect, test } from 'vitest';
import {
  type CatalogQueryOptions,
  catalogQuery,
  DAY_MS,
  matchesCatalogTopic,
  seededCatalogShuffle,
} from './catalog-data';
import { namesOf, video } from './testing';

const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString();

// A category overrules the words of the title, as the first two cases show. `constructor` is no
// topic, and must not be found as an inherited property.
test.each([
  [{ title: '예능 토크쇼', categoryId: '10' }, '24', false],
  [{ title: '예능 토크쇼' }, '24', true],
  [{ description: 'A TALKSHOW' }, '24', true],
  [{ title: '예능인의 내돈내산 요리' }, '24', false],
  [{ title: '예능인의 내돈내산 요리' }, '26', true],
  [{ title: '동물의숲 고양이 주민' }, '15', false],
  [{ title: 'Animal Crossing' }, '15', false],
  [{ title: '동물 쇼츠로 100만' }, '15', false],
  [{ title: 'education' }, '15', true],
  [{ title: 'with kittens' }, '28', false],
  [{ title: 'new AI chips' }, '28', true],
  [{ title: '예능' }, 'constructor', false],
])('%o in topic %s: %s', (fields, topic, belongs) => {
  expect(matchesCatalogTopic(video('a', fields), topic)).toBe(belongs);
});

/**
 * The limits are met closely: 180 seconds is still short and 181 is long, while 29 and 31 days lie
 * around a limit of 30.
 */
const shelf = [
  video('cat', { title: 'Cat nap', views: 50, duration: 180, publishedAt: daysAgo(29), firstSeenAt: 4, lastSeenAt: 5 }),
  video('old', {
    title: 'Old cat',
    views: 900,
    duration: 181,
    publishedAt: daysAgo(31),
    firstSeenAt: 3,
    lastSeenAt: 9,
  }),
  video('bare', { channel: 'Nap club', views: null, lastSeenAt: 6, collectionRegions: ['JP'] }),
  video('free', { views: 50, license: 'creativeCommon', publishedAt: daysAgo(1), collectionRegion: 'JP' }),
  video('gone', { title: 'Cat', unavailable: true }),
];

// Equal views fall back to the order of collection, so `cat` precedes `free` at 50. In the last
// case an order by views is not shuffled; the seed only moves the excluded `old` behind the rest.
test.each<[CatalogQueryOptions, string]>([
  [{}, 'bare cat old free'],
  [{ order: 'views' }, 'old cat free bare'],
  [{ order: 'recent' }, 'free cat old bare'],
  [{ order: 'relevance' }, 'old bare cat free'],
  [{ query: ' NAP  cat ' }, 'cat'],
  [{ query: 'watch' }, ''],
  [{ query: 'https://www.youtube.com/watch?v=old________' }, 'old'],
  [{ query: 'youtu.be/old________ cat' }, 'old'],
  [{ days: 30 }, 'bare cat free'],
  [{ duration: 'short' }, 'cat'],
  [{ duration: 'long' }, 'old'],
  [{ minViews: 50 }, 'cat old free'],
  [{ ccOnly: true }, 'free'],
  [{ country: 'JP' }, 'bare free'],
  [{ order: 'views', refreshSeed: 7, excludeTopIds: ['old________'] }, 'cat free bare old'],
])('%o finds "%s"', (options, names) => {
  expect(namesOf(catalogQuery(shelf, options).items).join(' ')).toBe(names);
});

test('pages are cut and counted', () => {
  const many = Array.from({ length: 250 }, (_, index) => video(`v${index}`, { firstSeenAt: 1000 - index }));
  // A size of 0 counts as absent and gives 50; 500 is cut to 200, and -3 raised to 1.
  expect([0, 500, -3].map(pageSize => catalogQuery(many, { pageSize }).items.length)).toEqual([50, 200, 1]);
  expect(catalogQuery(many, {}, 2).items[0]).toBe(many[100]);
  // Pages count from 0: page 3 ends at 200 of 250, page 4 at exactly 250, with nothing after it.
  expect([3, 4].map(page => catalogQuery(many, {}, page).hasMore)).toEqual([true, false]);
  expect(catalogQuery(shelf, { days: 30 })).toMatchObject({ matched: 3, unknownDateCount: 1, total: 5 });
});

test('Korean videos lead a topic, and a shuffle once there are enough of them', () => {
  // The Korean titles get the lowest `firstSeenAt`, so the plain order puts them last and only the
  // preference can bring them forward.
  const mixed = (korean: number) =>
    Array.from({ length: 12 }, (_, index) =>
      video(`v${index}`, { categoryId: '15', firstSeenAt: index + 1, title: index < korean ? '강아지' : 'dog' }),
    );
  const titles = (korean: number, options: CatalogQueryOptions) =>
    catalogQuery(mixed(korean), options).items.map(({ title }) => title);
  expect(titles(1, {})[0]).toBe('dog');
  expect(titles(1, { topic: '15' })[0]).toBe('강아지');
  expect(titles(1, { topic: '15', language: 'en' })[0]).toBe('dog');
  // Without a topic, six Korean matches are enough to be shuffled as a block of their own; with
  // five, all twelve are shuffled together.
  expect(titles(6, { refreshSeed: 1 }).slice(0, 6)).not.toContain('dog');
  expect(titles(5, { refreshSeed: 1 }).slice(0, 5)).toContain('dog');
});

test('a seed always gives the same shuffle', () => {
  expect(seededCatalogShuffle([...'ABCDE'], 1).join('')).toBe('ECBAD');
});
