import { isNative } from '../../bridge/plugins';
import type { CatalogVideo } from '../../model/catalog-video';
import { raceAbort } from '../../shared/abort';
import {
  arrangeMatches,
  type CatalogQueryOptions,
  type CatalogQueryResult,
  catalogQuery,
  isTopic,
  pageSizeOf,
  primaryCount,
  sortedMatches,
  unknownDateCount,
} from '../catalog-data';
import { allCatalog, type CatalogSchedule, type CatalogSyncState, catalogState, loadCatalog } from '../catalog-store';
import { factsOf, type RecordFacts } from '../record-facts';
import { searchableCatalog } from '../seeds/offline-catalog';
import { syncAndTell } from '../server/catalog-connection';
import { syncCatalog } from '../server/catalog-sync';
import { isCatalogOnline, untilAddressChange } from '../server/current-server';
import {
  buildRelatedDomainPool,
  extractSearchContinuationPlan,
  type SearchContinuationPlan,
} from './continuation-plan';
import { livePhoneSearch, liveServerSearch, topicLiveKeywords } from './live-search';
import {
  DEFAULT_SEARCH_PAGE_SIZE,
  newRefreshState,
  nextCatalogRefreshOptions,
  type RefreshMode,
  withoutShuffle,
} from './refresh-rotation';

// One search and its pages: the catalog's matches, then what live search adds, then the related pool.

export interface CatalogSearchPage extends CatalogQueryResult {
  checkedAt: number;
  query: string;
  options: CatalogQueryOptions;
  mode: 'catalog';
  cached: true;
  usage: { searchCalls: 0; dataCalls: 0 };
  /** The search began without a connection to the server. */
  offline: boolean;
  revision: number;
  schedule?: CatalogSchedule;
  lastJob?: unknown;
}

/** What live search has added to a session, and where it goes on. */
interface LiveProgress {
  expandedItems: CatalogVideo[];
  /** The last page that was fetched for the creator's own words. */
  page: number;
  topicStep: number;
  expandStep: number;
  /** The keywords that a browser has asked the server for. That search has no further pages. */
  asked: Set<string>;
  primaryHasMore: boolean;
  hasMore: boolean;
}

interface CatalogSearchSession {
  /** The options as the caller gave them; a next page must name the same. */
  options: CatalogQueryOptions;
  /** The options as they are searched for: with the query normalised, and with the shuffle of a refresh. */
  queryOptions: CatalogQueryOptions;
  plan: SearchContinuationPlan;
  pageSize: number;
  shownIds: Set<string>;
  live: LiveProgress;
  state: CatalogSyncState;
  offline: boolean;
  /** The signal aborts when the server's address changes, which ends the session. */
  ended: AbortSignal;
}

/** The matches of the catalog as it is at one moment. */
interface Found {
  catalog: readonly CatalogVideo[];
  matches: readonly RecordFacts[];
}

const MAX_MATCHES = 20_000;
const FIRST_WAIT_MS = 4500;
const EMPTY_STORE_WAIT_MS = 1800;
const NEXT_WAIT_MS = 6000;

let currentSession: CatalogSearchSession | undefined;
let searchesStarted = 0;
const refreshState = newRefreshState();

/** Stops waiting after so many milliseconds. The work goes on, and what it stores shows up on a later page. */
const within = <Result>(milliseconds: number, work: Promise<Result>) =>
  raceAbort(AbortSignal.timeout(milliseconds), work);

function find(plan: SearchContinuationPlan, options: CatalogQueryOptions): Found {
  const catalog = searchableCatalog(plan);
  return { catalog, matches: sortedMatches(catalog, options) };
}

/** Waits for the server only when asked to, or when there is nothing else to show. Answers whether it is connected. */
async function synchronize(forced: boolean): Promise<boolean> {
  const stored = await allCatalog();
  if (!forced && stored.length) {
    syncAndTell().catch(() => undefined);
    return isCatalogOnline();
  }
  return within(forced ? FIRST_WAIT_MS : EMPTY_STORE_WAIT_MS, syncCatalog()).then(
    () => true,
    () => false,
  );
}

function runsShort({ matches }: Found, options: CatalogQueryOptions, size: number, forced: boolean): boolean {
  const { query, topic, country } = options;
  if (query && (forced || matches.length < size + 5)) return true;
  if (isTopic(topic) && primaryCount(matches, options) < size + 4) return true;
  return forced && (!country || country === 'KR');
}

/** Starts a search and answers its first page. Of searches that overlap, the one that started last gets the next pages. */
export async function searchYoutube(given: CatalogQueryOptions, mode: RefreshMode = false): Promise<CatalogSearchPage> {
  const turn = ++searchesStarted;
  const ended = untilAddressChange();
  const forced = mode === true;
  const offline = !(await synchronize(forced));
  const options = withoutShuffle(given);
  const { country, topic } = options;
  const plan = extractSearchContinuationPlan({ query: options.query, topic });
  const query = plan.normQuery;
  const normalized = { ...options, query };
  const pageSize = pageSizeOf(options, DEFAULT_SEARCH_PAGE_SIZE);
  const canContinue = plan.continuationQueries.length > 0;
  const live: LiveProgress = {
    expandedItems: [],
    page: 0,
    topicStep: 0,
    expandStep: 0,
    asked: new Set(),
    primaryHasMore: isNative(),
    hasMore: isNative() || (canContinue && isCatalogOnline()),
  };

  let found = find(plan, normalized);
  if (isNative() && runsShort(found, normalized, pageSize, forced)) {
    const result = await within(FIRST_WAIT_MS, livePhoneSearch({ query, country, topic })).catch(() => undefined);
    live.expandedItems = result?.items ?? [];
    if (result && query) {
      live.primaryHasMore = result.hasNextPage || result.items.length >= 12;
      live.hasMore = live.primaryHasMore || canContinue;
    }
    found = find(plan, normalized);
  }

  const state = await catalogState();
  if (!found.catalog.length && offline) {
    throw new Error('아직 받은 자료가 없어요. 서버에 한 번 연결하거나 유튜브에서 검색해주세요.');
  }
  const isLatest = turn === searchesStarted;
  const rotation = isLatest ? refreshState : { ...refreshState };
  const queryOptions = nextCatalogRefreshOptions(found.matches, normalized, mode, rotation);
  const session = { options, queryOptions, plan, pageSize, shownIds: new Set<string>(), live, state, offline, ended };
  if (isLatest) currentSession = session;
  return nextPage(session, listOf(session, found));
}

interface SessionList extends Found {
  /** All that the session can show, in its order. */
  ordered: CatalogVideo[];
}

function listOf(session: CatalogSearchSession, found = find(session.plan, session.queryOptions)): SessionList {
  const { queryOptions, plan, live } = session;
  const ordered = arrangeMatches(found.matches, queryOptions).slice(0, MAX_MATCHES);
  // These follow whether or not they match. Only a licence is nothing to be generous with.
  const padding = live.expandedItems
    .concat(buildRelatedDomainPool(found.catalog, plan))
    .filter(({ license }) => !queryOptions.ccOnly || license === 'creativeCommon');
  const listed = new Set(padding.length ? ordered.map(({ id }) => id) : []);
  for (const video of padding) {
    if (!listed.has(video.id)) ordered.push(video);
    listed.add(video.id);
  }
  return { ...found, ordered };
}

const unshownOf = ({ shownIds }: CatalogSearchSession, { ordered }: SessionList) =>
  ordered.filter(({ id }) => !shownIds.has(id));

function nextPage(session: CatalogSearchSession, list: SessionList): CatalogSearchPage {
  const { options, state } = session;
  const unshown = unshownOf(session, list);
  const items = unshown.slice(0, session.pageSize);
  for (const { id } of items) session.shownIds.add(id);
  return {
    items,
    matched: Math.max(list.matches.length, list.ordered.length),
    unknownDateCount: unknownDateCount(list.matches, options),
    total: list.catalog.length,
    hasMore: unshown.length > items.length || session.live.hasMore,
    checkedAt: state.syncedAt || Date.now(),
    query: options.query ?? '',
    options,
    mode: 'catalog',
    cached: true,
    usage: { searchCalls: 0, dataCalls: 0 },
    offline: session.offline,
    revision: state.cursor,
    schedule: state.status?.schedule,
    lastJob: state.status?.lastJob,
  };
}

/** The next page of the current search, which never repeats a video. The options must be those it was started with. */
export async function moreYoutube(options: CatalogQueryOptions): Promise<CatalogSearchPage> {
  const session = currentSession;
  if (!session || session.ended.aborted || JSON.stringify(options) !== JSON.stringify(session.options)) {
    throw new Error('검색 조건을 바꿨어요. 검색을 먼저 눌러주세요.');
  }
  // The creator may have saved a link since the last page.
  const fresh = extractSearchContinuationPlan({ query: options.query, topic: options.topic });
  const widens = fresh.includeCelebrityProducts && !session.plan.includeCelebrityProducts;
  if (widens || fresh.continuationQueries.length > session.plan.continuationQueries.length) session.plan = fresh;

  const list = listOf(session);
  if (unshownOf(session, list).length >= session.pageSize || !session.live.hasMore) return nextPage(session, list);
  await (isNative() ? continueOnPhone(session, list.catalog) : continueInBrowser(session)).catch(() => {
    if (!isNative() || !unshownOf(session, listOf(session)).length) session.live.hasMore = false;
  });
  return nextPage(session, listOf(session));
}

function oldestTime(catalog: readonly CatalogVideo[]): number {
  const times = catalog.map(video => factsOf(video).firstSeen).filter(time => time > 0);
  return times.length ? times.reduce((oldest, time) => Math.min(oldest, time)) : Date.now();
}

/** The next live page of the creator's words and, if that isn't enough, one of the next keyword. */
async function continueOnPhone(session: CatalogSearchSession, catalog: readonly CatalogVideo[]): Promise<void> {
  const { live, plan, options } = session;
  const { normQuery, continuationQueries } = plan;
  const { country, topic } = options;
  const anchor = oldestTime(catalog) - 1000;
  const search = async (query: string, page: number, appendAfterTimestamp: number) => {
    const result = await within(NEXT_WAIT_MS, livePhoneSearch({ query, country, topic, page, appendAfterTimestamp }));
    live.expandedItems = live.expandedItems.concat(result.items);
    return result;
  };

  if (normQuery && live.primaryHasMore) {
    const { items, hasNextPage } = await search(normQuery, ++live.page, anchor);
    live.primaryHasMore = hasNextPage && items.length > 0;
  }
  const canContinue = continuationQueries.length > 0;
  if ((normQuery && !canContinue) || unshownOf(session, listOf(session)).length >= session.pageSize) {
    live.hasMore = live.primaryHasMore || canContinue;
    return;
  }
  const keywords = canContinue ? continuationQueries : topicLiveKeywords(topic);
  const step = canContinue ? live.expandStep++ : ++live.topicStep;
  const keyword = keywords[step % keywords.length] ?? '';
  const { items } = await search(keyword, Math.floor(step / keywords.length), anchor - 30_000);
  live.hasMore = items.length > 0 || step < 5 * keywords.length;
}

/** Asks the server's live search for one keyword after another, each once, until it finds something to show. */
async function continueInBrowser(session: CatalogSearchSession): Promise<void> {
  const { live } = session;
  const left = () => session.plan.continuationQueries.filter(query => !live.asked.has(query));
  for (const query of left()) {
    live.asked.add(query);
    live.expandedItems = live.expandedItems.concat(await liveServerSearch(query));
    if (unshownOf(session, listOf(session)).length) break;
  }
  live.hasMore = left().length > 0;
}

/** The first page of a search of the device's catalog alone. It leaves the current search as it is. */
export async function peekCatalogSearch(options: CatalogQueryOptions): Promise<CatalogQueryResult> {
  const plan = extractSearchContinuationPlan({ query: options.query, topic: options.topic });
  await loadCatalog().catch(() => undefined);
  return catalogQuery(searchableCatalog(plan), { ...options, query: plan.normQuery, pageSize: options.pageSize ?? 60 });
}
