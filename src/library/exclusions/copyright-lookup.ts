import { readYouTubeMetadata } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import { defaultVideoTitle, oEmbedAddress, youtubeVideoId } from '../../bridge/video-links';
import { type CatalogVideo, isExampleId, normalizeCatalogVideo } from '../../model/catalog-video';
import type { CopyrightCheckEntry } from '../../model/sources';
import { assessVideoCopyright, readCopyrightOptions } from '../../rights/copyright-check';
import type { RoomHost } from '../../shared/room';
import { kovimbraPublicBase } from '../../shared/server-address';
import { isRecord } from '../../shared/text';
import { copyrightReportCache, findKnownVideoRecord, loadKnownVideos, sources } from '../core/sources';

// Finds the best description of a video that is cheaply to be had: the app's own, the server's, the phone's, the site's.

export const NO_VIDEO_ID = '올바른 유튜브 영상 주소 또는 11자리 영상 ID를 넣어주세요.';

const SERVER_TIMEOUT_MS = 15_000;
const CHECKS_AT_ONCE = 2;

/** Checks a video and keeps the result. A source that fails gives way to the next, so only a bad id is an error. */
export async function fetchCopyrightReport(
  host: RoomHost,
  idOrLink: string,
  { refresh = false } = {},
): Promise<CopyrightCheckEntry> {
  const id = youtubeVideoId(idOrLink);
  if (!id) throw new Error(NO_VIDEO_ID);
  await Promise.all([sources.ready, loadKnownVideos(host)]);
  const entry = (!refresh && conclusiveCheck(id)) || (await lookUp(host, id, refresh));
  copyrightReportCache.set(id, entry);
  return entry;
}

/** The cached check of a video, if it rests on more than the title. */
function conclusiveCheck(id: string): CopyrightCheckEntry | undefined {
  const entry = copyrightReportCache.get(id);
  return entry && assessVideoCopyright(entry.item).hasMetadata ? entry : undefined;
}

async function lookUp(host: RoomHost, id: string, refresh: boolean): Promise<CopyrightCheckEntry> {
  const known = findKnownVideoRecord(host, id);
  const local: CopyrightCheckEntry = known
    ? { item: { ...known }, sourceLabel: '로컬 정보' }
    : { item: { id, title: defaultVideoTitle(id), description: '', license: 'unknown' }, sourceLabel: '기본 정보' };
  const isRich = known?.description?.trim() || known?.licenseCheckedAt;
  if ((isRich && !refresh) || isExampleId(id)) return local;

  const fromServer = await askServer(local.item, refresh).catch(() => undefined);
  if (fromServer) {
    const discovery = host.neighbours.ifLoaded('discovery');
    if (discovery?.appSearchItems().some(video => video.id === id)) discovery.applyVideoMetadata([fromServer.item]);
    return fromServer;
  }
  const fromPhone = isNative() ? await askPhone(local.item).catch(() => undefined) : undefined;
  // Without a network, what was learnt earlier is worth more than a verdict on the bare title.
  const earlier = !fromPhone && conclusiveCheck(id);
  if (earlier) return earlier;

  const best = fromPhone ?? local;
  const hasTitle = best.item.title && best.item.title !== defaultVideoTitle(id);
  return hasTitle ? best : askSite(best.item).catch(() => best);
}

async function fetchRecord(address: string, signal?: AbortSignal): Promise<Record<string, unknown>> {
  const reply = await fetch(address, { signal });
  const record: unknown = reply.ok && (await reply.json());
  if (!isRecord(record)) throw new Error(`No record in the answer with the status ${reply.status}.`);
  return record;
}

/** The record with the received fields laid over it, as far as they have their type. Its id stays. */
const merged = (item: CatalogVideo, received: Record<string, unknown>): CatalogVideo => ({
  ...item,
  ...normalizeCatalogVideo({ ...received, id: item.id }),
});

const withoutEmpty = (fields: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value));

async function askServer(item: CatalogVideo, refresh: boolean): Promise<CopyrightCheckEntry | undefined> {
  const query = new URLSearchParams({ id: item.id, ...(refresh && { refresh: '1' }) });
  const patience = new AbortController();
  const timer = setTimeout(() => patience.abort(), SERVER_TIMEOUT_MS);
  const address = `${kovimbraPublicBase()}/api/catalog/copyright-check?${query}`;
  const reply = await fetchRecord(address, patience.signal).finally(() => clearTimeout(timer));
  if (!isRecord(reply.item)) return undefined;
  return {
    item: merged(item, reply.item),
    sourceLabel: reply.source === 'yt-dlp' ? '서버 정밀 검사' : '카탈로그 자료',
  };
}

async function askPhone(item: CatalogVideo): Promise<CopyrightCheckEntry> {
  const { title, uploader, channel, description, license } = await readYouTubeMetadata(item.id);
  const fields = withoutEmpty({ title, channel: uploader || channel, description, license });
  return { item: merged(item, fields), sourceLabel: '기기 메타데이터' };
}

async function askSite(item: CatalogVideo): Promise<CopyrightCheckEntry> {
  const { title, author_name: channel } = await fetchRecord(oEmbedAddress(item.id));
  return { item: merged(item, withoutEmpty({ title, channel })), sourceLabel: '공개 기본 정보(설명 미확인)' };
}

type OnResult = (entry: CopyrightCheckEntry) => void;

/** The videos that wait for their automatic check, the oldest first, each with the one who asked first. */
const waiting = new Map<string, OnResult | undefined>();
const running = new Set<string>();

export const isBeingChecked = (id: string): boolean => waiting.has(id) || running.has(id);

/** Queues checks of the videos that have none yet, while the creator has the check switched on. */
export function scheduleAutoCopyrightCheck(host: RoomHost, idsOrLinks: readonly string[], onResult?: OnResult): void {
  if (!readCopyrightOptions().enabled) return;
  for (const id of idsOrLinks.map(youtubeVideoId)) {
    if (id && !copyrightReportCache.has(id) && !isBeingChecked(id)) waiting.set(id, onResult);
  }
  drainAutoCopyrightQueue(host);
}

function drainAutoCopyrightQueue(host: RoomHost): void {
  if (!readCopyrightOptions().enabled) waiting.clear();
  for (const [id, onResult] of waiting) {
    if (running.size >= CHECKS_AT_ONCE) return;
    waiting.delete(id);
    if (!copyrightReportCache.has(id)) void runCheck(host, id, onResult);
  }
}

async function runCheck(host: RoomHost, id: string, onResult: OnResult | undefined): Promise<void> {
  running.add(id);
  try {
    const entry = await fetchCopyrightReport(host, id);
    if (readCopyrightOptions().enabled) onResult?.(entry);
  } catch {
    // Nobody has asked for this check, so nobody is told.
  }
  running.delete(id);
  drainAutoCopyrightQueue(host);
}
