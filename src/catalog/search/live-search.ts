import { searchNativeYouTubeMetadata } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import type { CatalogVideo } from '../../model/catalog-video';
import { addToCatalog, loadCatalog, storedVideo } from '../catalog-store';
import { overStored, receivedVideos } from '../received-videos';
import { PHONE_LIVE_SOURCE } from '../seeds/seed-merge';
import { requestCatalogServer } from '../server/catalog-request';
import { DEFAULT_LIVE_KEYWORDS, TOPIC_LIVE_KEYWORDS } from '../words';

// Searches of the site itself, for when the catalog runs short. What they find is stored, and so is there offline.

export interface LiveSearchResult {
  items: CatalogVideo[];
  hasNextPage: boolean;
}

interface LiveQuery {
  /** Without words, the topic's keywords are taken in turn. */
  query: string;
  country?: string;
  topic?: string;
  page?: number;
  /** New records are dated just before this time, so that they follow what is shown; without it they lead the list. */
  appendAfterTimestamp?: number;
}

const LIMIT = 25;
const NOTHING: LiveSearchResult = { items: [], hasNextPage: false };

export const topicLiveKeywords = (topic = 'all'): string[] => TOPIC_LIVE_KEYWORDS[topic] ?? DEFAULT_LIVE_KEYWORDS;

let keywordTurn = 0;

function nextKeyword(topic: string | undefined): string {
  const keywords = topicLiveKeywords(topic);
  return keywords[keywordTurn++ % keywords.length] ?? '';
}

/** Asks the phone and, when that finds nothing, the server. */
async function findRows(query: string, country: string, page: number): Promise<LiveSearchResult> {
  const request = { query, country, limit: LIMIT, page, userInitiated: true };
  const native = await searchNativeYouTubeMetadata(request).catch(() => undefined);
  const items = receivedVideos(native?.items);
  if (items.length) return { items, hasNextPage: Boolean(native?.hasNextPage) };
  const reply = await requestCatalogServer('query', { q: query, limit: LIMIT }, { timeout: 8000 }).catch(
    () => undefined,
  );
  return { items: receivedVideos(reply?.items), hasNextPage: Boolean(reply?.hasMore) };
}

/** One page of the phone's live search, stamped and stored. A browser finds nothing. */
export async function livePhoneSearch(request: LiveQuery): Promise<LiveSearchResult> {
  if (!isNative()) return NOTHING;
  const { topic, page = 0, appendAfterTimestamp: anchor } = request;
  const query = request.query.trim() || nextKeyword(topic);
  const country = request.country || 'KR';
  const { items: rows, hasNextPage } = await findRows(query, country, page);
  if (!rows.length) return NOTHING;

  await loadCatalog();
  const now = Date.now();
  const items = rows.map((row, index) => {
    const stored = storedVideo(row.id);
    const lead = rows.length - index;
    const firstSeenAt = anchor ? stored?.firstSeenAt || anchor - (index + 1) * 1000 : now + lead * 1000;
    const stamps: Partial<CatalogVideo> = {
      source: PHONE_LIVE_SOURCE,
      firstSeenAt,
      lastSeenAt: anchor ? stored?.lastSeenAt || firstSeenAt : now,
      checkedAt: now,
      ...(typeof row.views === 'number' && { metadataCheckedAt: now }),
      revision: now + lead,
    };
    return overStored(row, { query, country, topic, stamps });
  });
  await addToCatalog(items, { syncedAt: now });
  return { items, hasNextPage };
}

/** What the server's live search finds for a browser, stored. */
export async function liveServerSearch(query: string): Promise<CatalogVideo[]> {
  const reply = await requestCatalogServer('live-search', { q: query, limit: LIMIT }, { timeout: 5500 });
  const items = receivedVideos(reply.items).map(row => overStored(row));
  if (items.length) await addToCatalog(items, { syncedAt: Date.now() });
  return items;
}
