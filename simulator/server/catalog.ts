/*
 * Plays the catalog API over an in-memory map of records, each stamped with a revision that grows
 * by one per record written. New and changed records go through put, which moves them to the end
 * of the map and wakes the requests that wait for a change. A client reads pages of changes from
 * its cursor, waits until the revision moves on, and reads again; a new dataset id tells it that
 * the numbering has restarted. The returned object holds the routes for the server, and handles
 * that change the catalog or make its pages fail.
 */
import { type CatalogVideo, normalizeCatalogVideo, viewsLabelOf } from '../../src/model/catalog-video';
import { playTime } from '../../src/shared/durations';
import { isRecord } from '../../src/shared/text';
import { secondsOf } from '../site/clips';
import { DAY, regions, type SiteVideo, thumbnailOf } from '../site/records';
import type { VideoSite } from '../site/site';
import type { ApiReply, ApiRequest, Routes } from './server';

// The catalog server: it has collected the whole invented site, and tells of every change by a growing revision.

const WAIT_MS = 25_000;

/**
 * The status endpoint reports this plan, but no timer here collects at these times.
 */
const schedule = { dailyTimes: ['00:00', '06:00', '12:00', '18:00'], regions, maxItemsPerRun: 3000 };

/** A video as the server's collector writes it down at a time. */
export function collectedRecord(video: SiteVideo, time: number): CatalogVideo {
  const { id, title, description, channel, views, publishedAt, license } = video;
  const duration = secondsOf(video);
  // At least one day, so that a fresh video's daily views are not inflated: 3000 views after 12
  // hours stay 3000 a day, and after two days make 1500.
  const days = Math.max(1, (time - Date.parse(publishedAt)) / DAY);
  // Zero subscribers stay 0 in the record but give a null ratio, as there is nothing to divide by.
  // The last two keys are absent, not false, when they do not apply.
  return {
    id,
    title,
    description,
    url: `https://www.youtube.com/watch?v=${id}`,
    thumbnail: thumbnailOf(id),
    tags: [...video.tags],
    channel: channel.title,
    channelId: channel.id,
    duration,
    durationLabel: playTime(duration),
    views,
    viewsLabel: viewsLabelOf(views),
    subscribers: channel.subscribers ?? null,
    ratio: channel.subscribers ? views / channel.subscribers : null,
    dailyViews: publishedAt ? Math.round(views / days) : null,
    publishedAt,
    publishedLabel: publishedAt ? publishedAt.slice(0, 10) : '게시일 미제공',
    license,
    categoryId: channel.topic,
    collectionQuery: video.tags.slice(0, 2).join(' '),
    collectionRegion: channel.region,
    collectionRegions: [channel.region],
    source: 'yt-dlp',
    metadataCheckedAt: time,
    firstSeenAt: time,
    lastSeenAt: time,
    checkedAt: time,
    ...(!video.clip && { liveStatus: 'is_live' }),
    ...(video.unavailable && { unavailable: true }),
  };
}

export function catalogServer(site: VideoSite) {
  /** The records in the order of their revisions. */
  const records = new Map<string, CatalogVideo>();
  // One wake function for each request that is held open in nextChange.
  const waiting = new Set<() => void>();
  let datasetId = '';
  let revision = 0;
  // Infinity stays Infinity when counted down, so by default no page fails.
  let pagesUntilFailure = Number.POSITIVE_INFINITY;
  /** The slots that phones have delivered. */
  const slots: Record<string, unknown>[] = [];
  /** Every request that was answered, as path and query. */
  const requests: string[] = [];

  function put(videos: readonly CatalogVideo[]): void {
    for (const video of videos) {
      revision++;
      // A known video keeps the revision of its first arrival: put at 3 and again at 9, it holds
      // revision 9 and firstSeenRevision 3.
      const { firstSeenRevision = revision } = records.get(video.id) ?? {};
      // Setting an existing key would leave it at its old place in the map; deleting it first
      // moves it to the end, which keeps the map sorted by revision for the pages of changes.
      records.delete(video.id);
      records.set(video.id, { ...video, revision, firstSeenRevision });
    }
    // Runs for an empty batch too, so an emptied dataset also wakes the waiters. They resume after
    // this synchronous code and so report the revision of the whole batch.
    for (const wake of waiting) wake();
  }

  /** Begins a new dataset, by default with the whole site. Its first videos count as the last collected. */
  function rebuild(videos: readonly SiteVideo[] = site.videos): void {
    const now = Date.now();
    datasetId = crypto.randomUUID();
    revision = 0;
    records.clear();
    // Times fall by a second per video while revisions rise: the first video has the latest time
    // and revision 1, the third is two seconds older and has revision 3.
    put(videos.map((video, index) => collectedRecord(video, now - index * 1000)));
  }

  // A site video that the catalog does not hold is written down for this one answer and not
  // stored, so lookups never move the revision.
  const recordOf = (video: SiteVideo) => records.get(video.id) ?? collectedRecord(video, Date.now());
  // A missing, unreadable or zero parameter gives the usual value, so "limit=0" means the default
  // limit.
  const numberIn = (query: URLSearchParams, name: string, usual = 0) => Number(query.get(name)) || usual;

  function search(query: URLSearchParams): ApiReply {
    const found = site.search(query.get('q') ?? '');
    const limit = numberIn(query, 'limit', 25);
    return { body: { items: found.slice(0, limit).map(recordOf), hasMore: found.length > limit } };
  }

  function nextChange(signal: AbortSignal): Promise<void> {
    return new Promise(resolve => {
      // May run twice, since the server also aborts the signal when an answered response closes; a
      // second run changes nothing.
      const wake = () => {
        clearTimeout(timer);
        waiting.delete(wake);
        resolve();
      };
      const timer = setTimeout(wake, WAIT_MS);
      waiting.add(wake);
      signal.addEventListener('abort', wake);
    });
  }

  type Endpoint = (query: URLSearchParams, request: ApiRequest) => ApiReply | Promise<ApiReply>;
  const endpoints: Record<string, Endpoint> = {
    'GET status': () => ({
      body: { datasetId, revision, total: records.size, schedule, lastJob: { status: 'completed' } },
    }),

    'GET changes'(query) {
      // After failAtPage(2) the first page leaves 1 and is answered; the second leaves 0 and
      // fails, as do those after it.
      if (--pagesUntilFailure <= 0) return { status: 503 };
      const after = numberIn(query, 'cursor');
      const later = [...records.values()].filter(record => Number(record.revision) > after);
      const items = later.slice(0, Math.min(500, numberIn(query, 'limit', 500)));
      // With 1200 new records and cursor 0, the pages end at 500, 1000 and 1200. When nothing is
      // left, the cursor is the current revision.
      const cursor = items.at(-1)?.revision ?? revision;
      return { body: { datasetId, cursor, items, hasMore: later.length > items.length } };
    },

    async 'GET wait'(query, { signal }) {
      // Waits only if the caller is up to date. Any other number is answered at once, and a wait
      // that times out reports an unchanged revision.
      if (numberIn(query, 'after') === revision) await nextChange(signal);
      return { body: { revision, datasetId } };
    },

    'GET metadata'(query) {
      const video = site.video(query.get('id') ?? '');
      return { body: video ? { status: 'ready', item: recordOf(video) } : { status: 'pending' } };
    },

    'GET query': search,
    'GET live-search': search,

    'GET copyright-check'(query) {
      const id = query.get('id') ?? '';
      const video = site.video(id);
      // Falls back to the records for videos that came from a phone or through add and are not on
      // the site.
      const record = video ? recordOf(video) : records.get(id);
      if (!record) return { status: 404 };
      const { title, channel, description, license } = record;
      const now = Date.now();
      const item = { id, title, channel, description, license, licenseCheckedAt: now, metadataCheckedAt: now };
      return { body: { item, source: query.get('refresh') === '1' ? 'yt-dlp' : 'catalog' } };
    },

    'POST phone-sync'(_, { body }) {
      if (!isRecord(body) || typeof body.slotKey !== 'string' || !Array.isArray(body.items)) return { status: 400 };
      slots.push(body);
      const now = Date.now();
      // Items that the normalizer turns down are dropped, and "accepted" counts only the rest.
      const rows = body.items.flatMap(item => normalizeCatalogVideo(item) ?? []);
      // Later spreads win: what the catalog already holds outranks the phone's row, so a known
      // video gets new times and a new revision but keeps its stored views.
      put(rows.map(row => ({ firstSeenAt: now, ...row, ...records.get(row.id), lastSeenAt: now, checkedAt: now })));
      return { status: 202, body: { accepted: rows.length } };
    },
  };

  const routes: Routes = {};
  for (const [name, answer] of Object.entries(endpoints)) {
    // Only the first space is replaced: "GET status" becomes "GET /api/catalog/status".
    routes[name.replace(' ', ' /api/catalog/')] = request => {
      // Noted before the answer is made, so a waiting request shows up at once and a failed page
      // is listed too.
      requests.push(request.url.pathname + request.url.search);
      return answer(request.url.searchParams, request);
    };
  }

  rebuild();
  return {
    routes,
    slots,
    requests,
    rebuild,
    /** Adds records as the last collected. */
    add(...videos: CatalogVideo[]) {
      const now = Date.now();
      // The video comes last, so times of its own outrank the current one.
      put(videos.map(video => ({ firstSeenAt: now, lastSeenAt: now, checkedAt: now, ...video })));
    },
    /** Changes nothing but a video's counts. */
    setViews(id: string, views: number) {
      const record = records.get(id);
      if (!record) throw new Error(`The catalog holds no video ${id}.`);
      const now = Date.now();
      put([
        {
          ...record,
          views,
          viewsLabel: viewsLabelOf(views),
          metadataCheckedAt: now,
          metadataUpdatedAt: now,
          checkedAt: now,
        },
      ]);
    },
    /** Counted from now, this page of changes fails and so does every later one. Without a number all pages come. */
    failAtPage(page = Number.POSITIVE_INFINITY) {
      pagesUntilFailure = page;
    },
  };
}
