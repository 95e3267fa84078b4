import type { CatalogVideo } from '../../model/catalog-video';
import { isRecord } from '../../shared/text';
import { claim } from '../../shared/window-lock';
import { applyCatalog, type CatalogServerStatus, type CatalogSyncState, catalogState } from '../catalog-store';
import { receivedVideos } from '../received-videos';
import { catalogAddress, isOnTrial, requestCatalogServer, storeAddress } from './catalog-request';
import { flushPhoneCatalogQueue } from './phone-slots';

// One synchronisation: the server's changes since the stored cursor, page by page into the store.

export interface CatalogUpdate {
  /** The number of records that came. */
  changed: number;
  /** Nothing but public counts changed. */
  metadataOnly: boolean;
  items: CatalogVideo[];
}

export interface CatalogSyncResult extends CatalogUpdate {
  state: CatalogSyncState;
}

export const ADDRESS_CHANGED = '서버 변경 중';
const BAD_REPLY = '자료 동기화 응답을 확인해주세요.';
const PAGE_SIZE = 500;

export function updateOf(items: CatalogVideo[]): CatalogUpdate {
  const hasNewCountsOnly = ({ metadataUpdatedAt, checkedAt }: CatalogVideo) =>
    metadataUpdatedAt !== undefined && metadataUpdatedAt === checkedAt;
  return { changed: items.length, metadataOnly: items.every(hasNewCountsOnly), items };
}

let running: Promise<CatalogSyncResult> | undefined;

/** Brings the store up to date. Callers at the same time share one run, and windows take turns. */
export function syncCatalog(): Promise<CatalogSyncResult> {
  running ??= claim('catalog-sync', { wait: true })
    .then(release => synchronize().finally(release))
    .finally(() => {
      running = undefined;
    });
  return running;
}

/** Settles when the run that is under way has ended, however. */
export async function syncSettled(): Promise<void> {
  await running?.catch(() => undefined);
}

/** Any host may answer a request; only one that names its dataset and revision is a catalog server. */
async function requestStatus(): Promise<CatalogServerStatus> {
  const reply = await requestCatalogServer('status');
  const { datasetId, revision, schedule } = reply;
  const isNamed = (typeof datasetId === 'string' && datasetId !== '') || typeof datasetId === 'number';
  if (!isNamed || typeof revision !== 'number') throw new Error(BAD_REPLY);
  return { ...reply, datasetId, revision, schedule: isRecord(schedule) ? schedule : undefined };
}

async function synchronize(): Promise<CatalogSyncResult> {
  await flushPhoneCatalogQueue(catalogAddress());
  const status = await requestStatus();
  const server = catalogAddress();
  // A new address may fail halfway, so its pages are kept back and replace the old catalog in one step.
  const keepsBack = isOnTrial(server);
  const stored = await catalogState();
  const reset = stored.datasetId !== status.datasetId;
  let state: CatalogSyncState = reset ? { cursor: 0, server, datasetId: status.datasetId } : { ...stored, server };
  if (reset && !keepsBack) await applyCatalog([], state, { reset });

  const items: CatalogVideo[] = [];
  while (state.cursor < status.revision) {
    const page = await requestCatalogServer('changes', { cursor: state.cursor, limit: PAGE_SIZE });
    if (catalogAddress() !== server) throw new Error(ADDRESS_CHANGED);
    if (page.datasetId !== state.datasetId) throw new Error('서버 자료가 변경됐어요. 다시 동기화해주세요.');
    if (typeof page.cursor !== 'number' || !Array.isArray(page.items)) throw new Error(BAD_REPLY);
    const isStuck = !page.items.length || page.cursor <= state.cursor;
    const videos = receivedVideos(page.items);
    state = { ...state, cursor: page.cursor, syncedAt: Date.now(), status };
    if (!keepsBack) await applyCatalog(videos, state);
    items.push(...videos);
    if (!page.hasMore) break;
    if (isStuck) throw new Error(BAD_REPLY);
  }

  state = { ...state, syncedAt: Date.now(), status };
  await applyCatalog(keepsBack ? items : [], state, { reset: reset && keepsBack });
  // Still under the lock, so that no other window goes back to the old server in between.
  if (keepsBack) storeAddress(server);
  return { state, ...updateOf(items) };
}
