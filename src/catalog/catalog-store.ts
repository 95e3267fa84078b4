import { type DBSchema, unwrap } from 'idb';
import type { CatalogVideo } from '../model/catalog-video';
import { inSlices, onDeviceDatabase, transact } from '../shared/database';
import { factsOf } from './record-facts';

// The catalog's database and its one copy in memory. The copy is read once; after that it follows every write, of this
// window and of any other, and it never holds what wasn't stored.

/** When and how much the server collects. The server may leave out anything, or send nonsense. */
export interface CatalogSchedule {
  /** Times of day in Korea, as "06:00". */
  dailyTimes?: unknown;
  dailyTime?: unknown;
  runsPerDay?: unknown;
  regions?: unknown;
  maxItemsPerRun?: unknown;
  maxItemsPerDay?: unknown;
}

export interface CatalogServerStatus {
  /** Another id means that the server's data were rebuilt. */
  datasetId: string | number;
  revision: number;
  total?: number;
  schedule?: CatalogSchedule;
  lastJob?: unknown;
}

export interface CatalogSyncState {
  /** The server's revision up to which its changes are stored. */
  cursor: number;
  /** The origin of the server whose dataset is held. */
  server?: string;
  datasetId?: CatalogServerStatus['datasetId'];
  syncedAt?: number;
  status?: CatalogServerStatus;
}

interface CatalogSchema extends DBSchema {
  videos: { key: string; value: CatalogVideo };
  meta: { key: string; value: CatalogSyncState };
}

/** What one window tells the others of a write. They read the records themselves, and so get the newest. */
interface WriteNotice {
  ids: string[];
  reset: boolean;
  fromServer: boolean;
}

/** So many records are handed to the database in one task, so that typing goes on between them. */
const WRITE_SLICE = 20;
/** So many records that another window has written are asked for at once. */
const FOLLOW_SLICE = 100;
/** The sentence of a write that failed. It tells a full store from a server that doesn't answer. */
export const NOT_STORED = '수집 자료를 저장하지 못했어요.';

const openDatabase = onDeviceDatabase<CatalogSchema>('kovimbra-catalog', 1, database => {
  database.createObjectStore('videos', { keyPath: 'id' });
  database.createObjectStore('meta');
});

function open() {
  return openDatabase().catch(cause => {
    throw new Error('수집 자료 저장 공간을 열지 못했어요.', { cause });
  });
}

const copy = new Map<string, CatalogVideo>();
let reading: Promise<void> | undefined;
/** The copy in the order of its ids, as it was last asked for; `unlisted` holds the ids that came since. */
let listed: readonly CatalogVideo[] = [];
let unlisted: string[] = [];
let isListStale = false;

function remember(videos: readonly CatalogVideo[], reset = false): void {
  if (reset) {
    copy.clear();
    listed = [];
    unlisted = [];
  }
  for (const video of videos) {
    if (!copy.has(video.id)) unlisted.push(video.id);
    copy.set(video.id, video);
    // Worked out slice by slice, here or before the record is written, it costs the first search nothing.
    factsOf(video);
    isListStale = true;
  }
}

async function readSlices(): Promise<void> {
  for await (const slice of inSlices(async (...next) => (await open()).getAll('videos', ...next))) remember(slice);
}

/** Reads the store into the copy, once. After a failure the next call tries again. */
export function loadCatalog(): Promise<void> {
  reading ??= readSlices().catch(error => {
    reading = undefined;
    throw error;
  });
  return reading;
}

/** The stored record of a video, as far as `loadCatalog` has come. */
export const storedVideo = (id: string): CatalogVideo | undefined => copy.get(id);

/** The stored records in the order of their ids, as far as `loadCatalog` has come: the same list until one changes. */
export function storedVideos(): readonly CatalogVideo[] {
  if (!isListStale) return listed;
  const ids = listed.map(({ id }) => id).concat(unlisted);
  if (unlisted.length) ids.sort();
  listed = ids.map(id => copy.get(id) ?? { id });
  unlisted = [];
  isListStale = false;
  return listed;
}

/** Every stored record, in the order of the ids' character codes. The built-in rows are not among them. */
export async function allCatalog(): Promise<readonly CatalogVideo[]> {
  await loadCatalog();
  return storedVideos();
}

export async function catalogState(): Promise<CatalogSyncState> {
  return (await (await open()).get('meta', 'sync')) ?? { cursor: 0 };
}

/** Stores records of the server's feed, each whole, with the state that they lead to: all of it or nothing. */
export function applyCatalog(
  items: readonly CatalogVideo[],
  state: CatalogSyncState,
  { reset = false } = {},
): Promise<void> {
  return write(items, () => state, { reset, fromServer: true });
}

/** Stores records that came another way. The cursor stays wherever a synchronisation has put it meanwhile. */
export function addToCatalog(items: readonly CatalogVideo[], stamp: Pick<CatalogSyncState, 'syncedAt'> = {}) {
  return write(items, stored => ({ ...stored, ...stamp }), { reset: false, fromServer: false });
}

async function write(
  items: readonly CatalogVideo[],
  nextState: (stored: CatalogSyncState) => CatalogSyncState,
  notice: Omit<WriteNotice, 'ids'>,
): Promise<void> {
  await transact(await open(), ['videos', 'meta'], 'readwrite', async transaction => {
    const videos = transaction.objectStore('videos');
    const meta = transaction.objectStore('meta');
    if (notice.reset) await videos.clear();
    // The state goes first, which also ends the task that has parsed and checked the records.
    await meta.put(nextState((await meta.get('sync')) ?? { cursor: 0 }), 'sync');
    for (const [index, item] of items.entries()) {
      factsOf(item);
      // A put that fails aborts the transaction, so only the last of a slice needs a promise.
      if ((index + 1) % WRITE_SLICE) unwrap(videos).put(item);
      else await videos.put(item);
    }
  }).catch(cause => {
    throw new Error(NOT_STORED, { cause });
  });
  remember(items, notice.reset);
  if (items.length || notice.reset) windows.postMessage({ ...notice, ids: items.map(({ id }) => id) });
}

const windows = new BroadcastChannel('kovimbra-catalog');
let hearOtherWindow: (items: CatalogVideo[]) => void = () => {};

/** Names the one listener for the server's changes that another window has stored. They are in the copy by then. */
export function onSyncInOtherWindow(listener: typeof hearOtherWindow): void {
  hearOtherWindow = listener;
}

async function follow({ ids, reset, fromServer }: WriteNotice): Promise<void> {
  if (reset) remember([], true);
  if (!reading) return;
  const items: CatalogVideo[] = [];
  for (let start = 0; start < ids.length; start += FOLLOW_SLICE) {
    const { store } = (await open()).transaction('videos');
    const slice = await Promise.all(ids.slice(start, start + FOLLOW_SLICE).map(id => store.get(id)));
    const found = slice.filter(video => video !== undefined);
    remember(found);
    items.push(...found);
  }
  if (fromServer && items.length) hearOtherWindow(items);
}

let following = Promise.resolve();
windows.onmessage = ({ data }: MessageEvent<WriteNotice>) => {
  following = following
    .then(() => follow(data))
    .catch(() => {
      // The copy has missed a write, so the next reader reads the store anew.
      reading = undefined;
    });
};
