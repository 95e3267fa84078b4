import type { CatalogVideo } from '../../model/catalog-video';
import { isRecord } from '../../shared/text';
import { claim } from '../../shared/window-lock';
import { applyCatalog, type CatalogServerStatus, type CatalogSyncState, catalogState } from '../catalog-store';
import { receivedVideos } from '../received-videos';
import { BAD_REPLY, requestCatalogServer } from './catalog-request';
import { catalogAddress, moveToServer } from './current-server';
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

const PAGE_SIZE = 500;

export function updateOf(items: CatalogVideo[]): CatalogUpdate {
  const hasNewCountsOnly = ({ metadataUpdatedAt, checkedAt }: CatalogVideo) =>
    metadataUpdatedAt !== undefined && metadataUpdatedAt === checkedAt;
  return { changed: items.length, metadataOnly: items.every(hasNewCountsOnly), items };
}

let running: Promise<CatalogSyncResult> | undefined;
let lastRun: Promise<unknown> = Promise.resolve();

/** Brings the store up to date. Callers at the same time share one run. */
export function syncCatalog(): Promise<CatalogSyncResult> {
  running ??= inTurn(() => synchronize()).finally(() => {
    running = undefined;
  });
  return running;
}

/**
 * Fetches the whole catalog of another server, and makes that the current one. Until then, and after a failure,
 * everything goes on with the old one.
 */
export async function changeServer(origin: string): Promise<void> {
  await inTurn(() => synchronize(origin));
}

/** Settles when the runs that are under way have ended, however. */
export async function syncSettled(): Promise<void> {
  await lastRun;
}

/** Runs follow one another, in this window and over all. */
function inTurn<Result>(run: () => Promise<Result>): Promise<Result> {
  const turn = lastRun.then(() => claim('catalog-sync', { wait: true })).then(release => run().finally(release));
  lastRun = turn.catch(() => undefined);
  return turn;
}

type Status = Record<string, unknown> & Pick<CatalogServerStatus, 'datasetId' | 'revision'>;

/** Only a catalog server names its dataset and revision. */
function isStatus(reply: Record<string, unknown>): reply is Status {
  const { datasetId, revision } = reply;
  const isNamed = (typeof datasetId === 'string' && datasetId !== '') || typeof datasetId === 'number';
  return isNamed && typeof revision === 'number';
}

async function requestStatus(trial?: string): Promise<CatalogServerStatus> {
  const reply = await requestCatalogServer('status', {}, { trial, isReply: isStatus });
  if (!isStatus(reply)) throw new Error(BAD_REPLY);
  return { ...reply, schedule: isRecord(reply.schedule) ? reply.schedule : undefined };
}

/** One run, at the current server or at one that is being tried. */
async function synchronize(trial?: string): Promise<CatalogSyncResult> {
  const status = await requestStatus(trial);
  const server = trial ?? catalogAddress();
  if (!trial) await flushPhoneCatalogQueue(server);
  const stored = await catalogState();
  // Only what an earlier dataset brought can be out of date. What the phone has found before the first one stays.
  const reset = stored.datasetId !== undefined && stored.datasetId !== status.datasetId;
  // A new dataset may break off halfway, so its pages are kept back and replace the old catalog in one step.
  const keepsBack = reset || trial !== undefined;
  let state: CatalogSyncState =
    stored.datasetId === status.datasetId ? { ...stored, server } : { cursor: 0, server, datasetId: status.datasetId };

  const items: CatalogVideo[] = [];
  while (state.cursor < status.revision) {
    const page = await requestCatalogServer('changes', { cursor: state.cursor, limit: PAGE_SIZE }, { trial });
    if (!trial && catalogAddress() !== server) throw new Error('서버 변경 중');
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

  // A server that has just begun anew has nothing yet, which is no reason to forget what the old dataset had.
  const replaces = reset && items.length > 0;
  state = { ...(reset && !replaces ? stored : state), syncedAt: Date.now(), status };
  const store = () => applyCatalog(keepsBack ? items : [], state, { reset: replaces });
  // Still under the lock, so that no other window goes back to the old server in between.
  await (trial ? moveToServer(trial, store) : store());
  return { state, ...updateOf(items) };
}
