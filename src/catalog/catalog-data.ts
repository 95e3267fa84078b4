import { shortLink, watchLink } from '../bridge/video-links';
import type { CatalogVideo } from '../model/catalog-video';
import { factsOf, isCollectedIn, type RecordFacts, rememberedTest, subjectText } from './record-facts';
import { CELEBRITY_PRODUCT_CATEGORY, NOT_ANIMALS_RE, PROMO_SHOPPING_RE, TOPIC_PATTERNS } from './words';

// From a list of records to one page of matches: filter, order, Korean videos first, the shuffle of a refresh.

export interface CatalogQueryOptions {
  query?: string;
  /** A topic's id; "all" or empty for any. */
  topic?: string;
  /** Two capitals; empty for any region. */
  country?: string;
  language?: string;
  /** "collected" (also when empty), "recent" or "relevance"; anything else orders by views. */
  order?: string;
  /** The age of a video in days, at most. Undated videos pass. */
  days?: number;
  /** "all" or empty, "short", or anything else for long videos. */
  duration?: string;
  minViews?: number;
  ccOnly?: boolean;
  /** The records on a page, from 1 to 200; 50 when absent. */
  pageSize?: number;
  /** A seed above 0 shuffles the list. */
  refreshSeed?: number;
  /** The shuffle moves these videos behind the others. */
  excludeTopIds?: readonly string[];
}

export interface CatalogQueryResult {
  items: CatalogVideo[];
  matched: number;
  /** The matches that passed `days` only because they have no date. */
  unknownDateCount: number;
  /** The number of records that were searched. */
  total: number;
  hasMore: boolean;
}

/** A video of at most so many seconds is a candidate for a short. */
export const SHORT_SECONDS = 180;
export const DAY_MS = 86_400_000;

export const isTopic = (topic: string | undefined): topic is string => Boolean(topic) && topic !== 'all';

const topicTests = new Map(
  Object.entries(TOPIC_PATTERNS).map(([topic, pattern]) => {
    const allowsPromotion = topic === CELEBRITY_PRODUCT_CATEGORY || topic === '26';
    const test = rememberedTest(video => {
      const text = subjectText(video);
      if (!pattern.test(text) || (topic === '15' && NOT_ANIMALS_RE.test(text))) return false;
      return allowsPromotion || !PROMO_SHOPPING_RE.test(text);
    });
    return [topic, test];
  }),
);

/** A record's category decides; only one without a category is judged by its words. */
export function matchesCatalogTopic(video: CatalogVideo, topic: string | undefined): boolean {
  if (!isTopic(topic)) return true;
  return video.categoryId ? video.categoryId === topic : (topicTests.get(topic)?.(video) ?? false);
}

export const isKoreanCatalogItem = (video: CatalogVideo): boolean => factsOf(video).isKorean;

/** A term counts for the links only when it holds the whole id: "watch" alone would find every video. */
function isLinkOf({ id }: CatalogVideo, term: string): boolean {
  if (term.length < id.length || !term.includes(id.toLowerCase())) return false;
  return `${watchLink(id)} ${shortLink(id)}`.toLowerCase().includes(term);
}

/** A video of unknown length is neither short nor long. */
export function hasLength({ duration = 0 }: CatalogVideo, length: string | undefined): boolean {
  if (!length || length === 'all') return true;
  return length === 'short' ? duration > 0 && duration <= SHORT_SECONDS : duration > SHORT_SECONDS;
}

function filterCatalogList(videos: readonly CatalogVideo[], options: CatalogQueryOptions): RecordFacts[] {
  const { query = '', topic, country, days, duration, minViews, ccOnly } = options;
  const terms = query.toLowerCase().split(/\s+/).filter(Boolean);
  const oldest = days ? Date.now() - days * DAY_MS : Number.NEGATIVE_INFINITY;
  return videos
    .map(factsOf)
    .filter(
      ({ video, views, published, searchText }) =>
        !video.unavailable &&
        (!ccOnly || video.license === 'creativeCommon') &&
        (!minViews || views >= minViews) &&
        (published === undefined || published >= oldest) &&
        (!country || isCollectedIn(video, country)) &&
        hasLength(video, duration) &&
        terms.every(term => searchText.includes(term) || isLinkOf(video, term)) &&
        matchesCatalogTopic(video, topic),
    );
}

export const compareIds = new Intl.Collator().compare;

type Order = (a: RecordFacts, b: RecordFacts) => number;

const byCollection: Order = (a, b) =>
  b.firstSeen - a.firstSeen || a.firstRevision - b.firstRevision || compareIds(a.video.id, b.video.id);
const byViews: Order = (a, b) => b.views - a.views || byCollection(a, b);

const orders = new Map<string, Order>([
  ['collected', byCollection],
  ['recent', (a, b) => (b.published ?? 0) - (a.published ?? 0) || byCollection(a, b)],
  ['relevance', (a, b) => b.lastSeen - a.lastSeen || byCollection(a, b)],
]);

/** The matches in their order: the costly part of a query, which `arrangeMatches` and `primaryCount` build on. */
export function sortedMatches(videos: readonly CatalogVideo[], options: CatalogQueryOptions): readonly RecordFacts[] {
  return filterCatalogList(videos, options).sort(orders.get(options.order || 'collected') ?? byViews);
}

function isKoreanSearch({ query = '', country, language }: CatalogQueryOptions): boolean {
  return !country && (!query.trim() || /[가-힣]/.test(query)) && (!language || language === 'ko');
}

const koreanFirst = (matches: readonly RecordFacts[]): [RecordFacts[], RecordFacts[]] => [
  matches.filter(({ isKorean }) => isKorean),
  matches.filter(({ isKorean }) => !isKorean),
];

/** The block that a refresh keeps in front, and the rest. A Korean search with enough Korean matches prefers those. */
function blocksOf(matches: readonly RecordFacts[], options: CatalogQueryOptions) {
  const [korean, others] = isKoreanSearch(options) ? koreanFirst(matches) : [[], []];
  const areEnough = korean.length >= (isTopic(options.topic) ? 2 : 6);
  return areEnough ? { primary: korean, secondary: others } : { primary: matches, secondary: [] };
}

export function primaryCount(matches: readonly RecordFacts[], options: CatalogQueryOptions): number {
  return blocksOf(matches, options).primary.length;
}

/** The number of matches among which a refresh shuffles the top of the list. */
export function catalogPrimaryCount(videos: readonly CatalogVideo[], options: CatalogQueryOptions = {}): number {
  return primaryCount(filterCatalogList(videos, options), options);
}

function refreshed(matches: readonly RecordFacts[], options: CatalogQueryOptions, seed: number): RecordFacts[] {
  let { primary, secondary } = blocksOf(matches, options);
  if (['collected', 'relevance'].includes(options.order || 'collected')) {
    primary = seededCatalogShuffle(primary, seed);
    secondary = seededCatalogShuffle(secondary, seed ^ 0x9e3779b9);
  }
  const seen = new Set(options.excludeTopIds);
  const wasSeen = ({ video }: RecordFacts) => seen.has(video.id);
  return primary.filter(match => !wasSeen(match)).concat(primary.filter(wasSeen), secondary);
}

/** Sorted matches as they are shown: shuffled by a refresh, else with a topic's Korean videos first. */
export function arrangeMatches(matches: readonly RecordFacts[], options: CatalogQueryOptions): CatalogVideo[] {
  const { refreshSeed = 0, topic } = options;
  let arranged = matches;
  if (refreshSeed > 0) arranged = refreshed(matches, options, refreshSeed);
  else if (isTopic(topic) && isKoreanSearch(options)) arranged = ([] as RecordFacts[]).concat(...koreanFirst(matches));
  return arranged.map(({ video }) => video);
}

export function pageSizeOf({ pageSize }: CatalogQueryOptions, usual: number): number {
  return Math.min(200, Math.max(1, Math.floor(Number(pageSize) || usual)));
}

export function unknownDateCount(matches: readonly RecordFacts[], { days }: CatalogQueryOptions): number {
  return days ? matches.filter(({ published }) => published === undefined).length : 0;
}

/** One page of the matches, counted from 0. */
export function catalogQuery(
  videos: readonly CatalogVideo[],
  options: CatalogQueryOptions = {},
  page = 0,
): CatalogQueryResult {
  const matches = sortedMatches(videos, options);
  const size = pageSizeOf(options, 50);
  const end = (page + 1) * size;
  return {
    items: arrangeMatches(matches, options).slice(end - size, end),
    matched: matches.length,
    unknownDateCount: unknownDateCount(matches, options),
    total: videos.length,
    hasMore: end < matches.length,
  };
}

/** A shuffled copy, the same for the same seed: Fisher–Yates with the generator mulberry32. */
export function seededCatalogShuffle<Entry>(list: readonly Entry[], seed: number): Entry[] {
  let state = seed >>> 0 || 1;
  const draw = () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const shuffled = [...list];
  for (let index = shuffled.length - 1; index > 0; index--) {
    const other = Math.floor(draw() * (index + 1));
    [shuffled[index], shuffled[other]] = [shuffled[other] as Entry, shuffled[index] as Entry];
  }
  return shuffled;
}
