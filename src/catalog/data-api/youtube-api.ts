// No screen calls this yet.

import type { CatalogVideo } from '../../model/catalog-video';
import { isChannelId, isVideoId } from '../../model/video-site';
import { parseJson } from '../../shared/settings';
import { isRecord } from '../../shared/text';
import { DAY_MS, isTopic } from '../catalog-data';
import {
  type ApiChannel,
  type ApiSearchOptions,
  type ApiVideo,
  filterApiVideos,
  type GivenSearchOptions,
  normalizeApiVideos,
  searchOptions,
  videoId,
} from './youtube-api-data';

// A paged search over the site's Data API, with a day's cache. Transport and credentials are the caller's.

export interface ApiSearchPage {
  items: CatalogVideo[];
  /** The number of records before the filter. */
  scanned: number;
  /**
   * The time of the fetch in milliseconds. A page from the cache keeps it, and readCached measures
   * the page's age by it.
   */
  checkedAt: number;
  hasMore: boolean;
  nextPageToken: string;
  query: string;
  options: ApiSearchOptions;
  mode: 'direct' | 'popular' | 'search';
  cached: boolean;
  /** The calls that this page has cost. */
  usage: { searchCalls: number; dataCalls: number };
}

type ApiResource = 'search' | 'videos' | 'channels';
type CacheStorage = Pick<Storage, 'length' | 'key' | 'getItem' | 'setItem' | 'removeItem'>;

interface ApiSearchContext {
  /** Makes one call and answers its JSON reply. */
  request(resource: ApiResource, parameters: Record<string, string>): Promise<unknown>;
  storage?: CacheStorage;
  now?(): number;
}

export interface ApiSearchClient {
  /**
   * With refresh the cache is not read, but the new page is still written to it.
   */
  search(options: GivenSearchOptions, refresh?: boolean): Promise<ApiSearchPage>;
  /** Answers the next page of the search that was started last; the options must be the same. */
  more(options: GivenSearchOptions): Promise<Pick<ApiSearchPage, 'items' | 'hasMore' | 'usage'>>;
}

const CACHE_PREFIX = 'kovimbra-youtube-api-v1:';
const MAX_CACHED_PAGES = 10;
/**
 * normalizeApiVideos reads from all four parts; without one of them its fields would fall back to
 * their defaults.
 */
const VIDEO_PARTS = 'snippet,statistics,contentDetails,status';
const apiOrders = { views: 'viewCount', recent: 'date', relevance: 'relevance' };

/**
 * A function rather than a constant, because fetchPage counts up in the object that it gets.
 */
const noCalls = () => ({ searchCalls: 0, dataCalls: 0 });

/** Uses the storage, if there is one. A search works without it, so no failure counts. */
function withStorage<Result>(storage: CacheStorage | undefined, use: (storage: CacheStorage) => Result) {
  // Reading or writing can throw, for example when the storage is full. The caller then gets
  // undefined, the same as for a missing storage or page, and goes on.
  try {
    return storage && use(storage);
  } catch {
    return undefined;
  }
}

function cacheKeys(storage: CacheStorage): string[] {
  // All keys are read before anything is removed, since a removal shifts the positions that
  // key(index) goes by.
  const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
  return keys.filter(key => key.startsWith(CACHE_PREFIX));
}

export function clearSearchCache(storage: CacheStorage | undefined): void {
  withStorage(storage, store => {
    for (const key of cacheKeys(store).reverse()) store.removeItem(key);
  });
}

/** The page under a key while it is valid; an invalid one is removed. */
function readCached(storage: CacheStorage, key: string, now: number): ApiSearchPage | undefined {
  const page = parseJson(storage.getItem(key) ?? '');
  // A value that is no page gets the age -1. A time in the future gives a negative age and an
  // unreadable one gives NaN; both fail the test below, so such entries are removed as well.
  const age = isRecord(page) && Array.isArray(page.items) ? now - Number(page.checkedAt) : -1;
  if (age >= 0 && age < DAY_MS) return page as ApiSearchPage;
  storage.removeItem(key);
  return undefined;
}

/** Removes the invalid pages, and answers the keys that there were before. */
function sweepCache(storage: CacheStorage, now: number): string[] {
  const keys = cacheKeys(storage);
  for (const key of keys) readCached(storage, key, now);
  return keys;
}

function writeCached(storage: CacheStorage, key: string, page: ApiSearchPage, now: number): void {
  // Leaves room for the new page: slice(0, -9) spares the last nine keys. Of 12 keys the first
  // three go, and the new page makes ten; of five keys none goes. The order is the storage's own,
  // not that of age.
  const surplus = sweepCache(storage, now).slice(0, 1 - MAX_CACHED_PAGES);
  for (const old of surplus) storage.removeItem(old);
  storage.setItem(key, JSON.stringify(page));
}

/**
 * Fetches one page in up to three steps: the list, the details of its videos, and the subscriber
 * counts of their channels. A word search costs one search call and up to two data calls, a link
 * or the chart up to two data calls. If a request fails, the error reaches the caller and nothing
 * is cached.
 */
async function fetchPage(
  request: ApiSearchContext['request'],
  options: ApiSearchOptions,
  pageToken: string,
  now: () => number,
): Promise<ApiSearchPage> {
  const { query, country, language, topic, days } = options;
  const usage = noCalls();
  async function call<Item>(resource: ApiResource, parameters: Record<string, string>) {
    usage[resource === 'search' ? 'searchCalls' : 'dataCalls']++;
    const reply = await request(resource, parameters);
    const { items, nextPageToken } = isRecord(reply) ? reply : {};
    return {
      items: (Array.isArray(items) ? items.filter(isRecord) : []) as Item[],
      next: typeof nextPageToken === 'string' ? nextPageToken : '',
    };
  }
  // An empty list makes no call, so a search without results costs nothing further.
  const byIds = async <Item>(resource: ApiResource, part: string, ids: string[]) =>
    ids.length ? (await call<Item>(resource, { part, id: ids.join(',') })).items : [];

  const since = now() - days * DAY_MS;
  // Spreading false or an empty text adds no field, so a parameter that does not apply is left out
  // altogether.
  const listing = {
    maxResults: '50',
    regionCode: country,
    ...(isTopic(topic) && { videoCategoryId: topic }),
    ...(pageToken && { pageToken }),
  };
  const linked = videoId(query);
  const mode = linked ? 'direct' : query ? 'search' : 'popular';
  // These are functions so that only the chosen one runs and makes calls.
  const roads = {
    direct: async () => ({ items: await byIds<ApiVideo>('videos', VIDEO_PARTS, [linked ?? '']), next: '' }),
    popular: () => call<ApiVideo>('videos', { part: VIDEO_PARTS, chart: 'mostPopular', hl: language, ...listing }),
    async search() {
      const { items, next } = await call<{ id?: { videoId?: string } }>('search', {
        part: 'snippet',
        type: 'video',
        q: query,
        order: apiOrders[options.order],
        relevanceLanguage: language,
        ...(options.ccOnly && { videoLicense: 'creativeCommon' }),
        ...(days > 0 && { publishedAfter: new Date(since).toISOString() }),
        ...listing,
      });
      const ids = [...new Set(items.map(({ id }) => id?.videoId).filter(isVideoId))];
      // The search call asks for the snippet alone; views, length and licence need this second
      // call.
      const videos = await byIds<ApiVideo>('videos', VIDEO_PARTS, ids);
      // Restores the order of the search and drops what was not found: for the ids a, b, c and the
      // replies c, a the result is a, c.
      return { items: ids.flatMap(id => videos.find(video => video.id === id) ?? []), next };
    },
  };

  const { items: videos, next } = await roads[mode]();
  const channelIds = [...new Set(videos.map(({ snippet }) => snippet?.channelId).filter(isChannelId))];
  const channels = await byIds<ApiChannel>('channels', 'statistics', channelIds);
  // The chart knows no window of days.
  const records = normalizeApiVideos(videos, channels, now()).filter(
    ({ publishedAt = '' }) => mode !== 'popular' || !days || Date.parse(publishedAt) >= since,
  );
  // The count of scanned records leaves out invalid ids and, for the chart, videos outside the
  // window of days. A page can have no items and still have a next page, because the filter runs
  // after the fetch.
  return {
    items: filterApiVideos(records, options),
    scanned: records.length,
    checkedAt: now(),
    hasMore: next !== '',
    nextPageToken: next,
    query,
    options,
    mode,
    cached: false,
    usage,
  };
}

export function createYoutubeSearch({ request, storage, now = Date.now }: ApiSearchContext): ApiSearchClient {
  let searchesStarted = 0;
  // Undefined while a search is running and after one has failed, so that more() cannot continue
  // an older search.
  let last: { options: ApiSearchOptions; token: string } | undefined;
  withStorage(storage, store => sweepCache(store, now()));

  async function pageOf(options: ApiSearchOptions, token: string, refresh = false): Promise<ApiSearchPage> {
    // The token is part of the key, so each page of a search has its own entry.
    const key = CACHE_PREFIX + JSON.stringify([options, token]);
    const cached = !refresh && withStorage(storage, store => readCached(store, key, now()));
    // The stored page tells what it cost when it was fetched; this answer cost nothing.
    if (cached) return { ...cached, cached: true, usage: noCalls() };
    const page = await fetchPage(request, options, token, now);
    withStorage(storage, store => writeCached(store, key, page, now()));
    return page;
  }

  return {
    async search(given, refresh) {
      const turn = ++searchesStarted;
      // Cleared before the options are checked, because searchOptions may throw.
      last = undefined;
      const options = searchOptions(given);
      const page = await pageOf(options, '', refresh);
      // If search A ends after a later search B has begun, its turn 1 no longer equals 2, and A
      // must not replace B's place.
      if (turn === searchesStarted) last = { options, token: page.nextPageToken };
      return page;
    },
    async more(given) {
      const search = last;
      // Both sides are checked options, so differences that searchOptions evens out do not count.
      if (JSON.stringify(searchOptions(given)) !== JSON.stringify(search?.options) || !search) {
        throw new Error('검색 조건을 바꿨어요. 검색을 먼저 눌러주세요.');
      }
      if (!search.token) return { items: [], hasMore: false, usage: noCalls() };
      const page = await pageOf(search.options, search.token);
      // Moves on only if nothing has replaced the search meanwhile, be it a new search or another
      // call of more(). After a failed fetch the old token stays, and the same page can be asked
      // for again.
      if (last === search) last = { ...search, token: page.nextPageToken };
      return page;
    },
  };
}
