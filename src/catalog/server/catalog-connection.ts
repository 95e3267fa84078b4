import type { CatalogVideo } from '../../model/catalog-video';
import { onAbort, pause, raceAbort } from '../../shared/abort';
import { SERVER_KEY, serverAddress } from '../../shared/server-address';
import { allCatalog, type CatalogSchedule, catalogState, NOT_STORED, onSyncInOtherWindow } from '../catalog-store';
import { requestCatalogServer } from './catalog-request';
import { type CatalogUpdate, changeServer, syncCatalog, updateOf } from './catalog-sync';
import { catalogAddress, currentStay, leaveServer, returnToDefaultServer } from './current-server';
import { collectPhoneCatalogSlot } from './phone-slots';

// The standing connection: a long poll while the app is in sight, and the change to another server.

export interface CatalogApiStatus {
  configured: true;
  address: string;
  online: boolean;
  /** The server answered, but its records could not be stored. */
  isFull: boolean;
  /** The number of records that the device holds. */
  total: number;
  /** The time of the last synchronisation; 0 when there was none. */
  syncedAt: number;
  schedule?: CatalogSchedule;
  lastJob?: unknown;
}

const WAIT_TIMEOUT_MS = 30_000;
const RETRY_MS = 15_000;

let listener: (update: CatalogUpdate) => void = () => {};

let told: CatalogUpdate | undefined;

/** Tells of a run once, also when several have waited for it. */
function tell(result: CatalogUpdate): void {
  if (result !== told) listener(result);
  told = result;
}

/** Synchronises, and tells the listener if anything came. */
export async function syncAndTell(): Promise<void> {
  const result = await syncCatalog();
  if (result.changed) tell(result);
}

/** One pass of the loop. False when the server keeps reporting a change that it doesn't hand out. */
async function awaitChange(signal: AbortSignal): Promise<boolean> {
  await raceAbort(signal, syncAndTell());
  const { cursor, datasetId } = await catalogState();
  const waiting = requestCatalogServer('wait', { after: cursor }, { timeout: WAIT_TIMEOUT_MS, signal });
  const reply = await raceAbort(signal, waiting);
  if (reply.revision === cursor && reply.datasetId === datasetId) return true;
  const result = await syncCatalog();
  tell(result);
  return result.state.cursor !== cursor || result.state.datasetId !== datasetId;
}

async function watchCatalogServer(): Promise<void> {
  const stay = currentStay();
  const { signal } = stay.left;
  if (stay.isWatched) return;
  stay.isWatched = true;
  while (!document.hidden && !signal.aborted) {
    const goesOn = await awaitChange(signal).catch(async () => {
      const tellOfPhone = (items: CatalogVideo[]) => listener(updateOf(items));
      if (!signal.aborted) await collectPhoneCatalogSlot({ tell: tellOfPhone }).catch(() => undefined);
      return false;
    });
    if (!goesOn) await pause(RETRY_MS, signal).catch(() => undefined);
  }
  stay.isWatched = false;
}

function resumeCatalogSync(): void {
  if (document.hidden) return;
  syncAndTell().catch(() => undefined);
  void watchCatalogServer();
}

function followOtherAddress({ key }: StorageEvent): void {
  if (key !== SERVER_KEY) return;
  leaveServer();
  void watchCatalogServer();
}

/** Names the one listener for changes of the catalog, and keeps the catalog synchronised until the signal aborts. */
export function receiveCatalogUpdates(hear: typeof listener, signal?: AbortSignal): void {
  listener = hear;
  onSyncInOtherWindow(items => listener(updateOf(items)));
  document.addEventListener('visibilitychange', resumeCatalogSync, { signal });
  window.addEventListener('online', resumeCatalogSync, { signal });
  window.addEventListener('storage', followOtherAddress, { signal });
  if (signal) onAbort(signal, leaveServer);
  resumeCatalogSync();
}

/** Synchronises, and says how things stand. */
export async function youtubeApiStatus(): Promise<CatalogApiStatus> {
  const failure: unknown = await syncAndTell().catch(error => error);
  const isFull = failure instanceof Error && failure.message === NOT_STORED;
  const { syncedAt = 0, status } = await catalogState();
  const total = (await allCatalog()).length;
  const { schedule, lastJob } = status ?? {};
  const online = !failure || isFull;
  return { configured: true, address: catalogAddress(), online, isFull, total, syncedAt, schedule, lastJob };
}

/** Moves to the server that the creator has entered. If that fails, address and catalog stay as they were. */
export async function configureYoutubeApi(text: string): Promise<void> {
  await changeServer(serverAddress(text.trim()));
  void watchCatalogServer();
}

/** Returns to the default server. */
export function clearYoutubeApi(): void {
  const { isWatched } = currentStay();
  returnToDefaultServer();
  if (isWatched) void watchCatalogServer();
}
