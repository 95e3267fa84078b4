import type { DBSchema, IDBPTransaction } from 'idb';
import { watchLink, youtubeVideoId } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import type { SourceBookmark, SourceBookmarkMeta, SourceExclusion, SourceLibrary } from '../../model/sources';
import { isVideoId } from '../../model/video-site';
import { inSlices, onDeviceDatabase, transact } from '../../shared/database';
import { isRecord } from '../../shared/text';
import {
  type ImportPlan,
  type NamedCandidate,
  namedCandidate,
  planSourceImport,
  type SourceCandidate,
  sourceTitle,
} from './source-data';

// Saved links and exclusions as they are stored. Every operation is one transaction, so that no other window can come
// between a look at what is there and the write that follows from it.

interface Sources extends DBSchema {
  bookmarks: { key: string; value: SourceBookmark };
  exclusions: { key: string; value: SourceExclusion };
  /** One marker for each migration that has run. */
  meta: { key: string; value: { id: string; done: true } };
}

const STORES: ['bookmarks', 'exclusions', 'meta'] = ['bookmarks', 'exclusions', 'meta'];

const open = onDeviceDatabase<Sources>('kovimbra-source-library', 1, database => {
  for (const name of STORES) database.createObjectStore(name, { keyPath: 'id' });
});

type Writing = IDBPTransaction<Sources, typeof STORES, 'readwrite'>;

const storesOf = (transaction: Writing) => ({
  bookmarks: transaction.objectStore('bookmarks'),
  exclusions: transaction.objectStore('exclusions'),
  meta: transaction.objectStore('meta'),
});

type Stores = ReturnType<typeof storesOf>;

async function write<Result>(work: (stores: Stores) => Promise<Result>): Promise<Result> {
  return transact(await open(), STORES, 'readwrite', transaction => work(storesOf(transaction)));
}

async function joined<Value>(slices: AsyncIterable<Value[]>): Promise<Value[]> {
  const records: Value[] = [];
  for await (const slice of slices) records.push(...slice);
  return records;
}

const newestFirst = (a: { createdAt: number }, b: { createdAt: number }) => b.createdAt - a.createdAt;

export async function loadSourceLibrary(): Promise<SourceLibrary> {
  const [bookmarks, exclusions] = await transact(await open(), ['bookmarks', 'exclusions'], 'readonly', transaction =>
    Promise.all([
      joined(inSlices((...next) => transaction.objectStore('bookmarks').getAll(...next))),
      joined(inSlices((...next) => transaction.objectStore('exclusions').getAll(...next))),
    ]),
  );
  return { bookmarks: bookmarks.sort(newestFirst), exclusions: exclusions.sort(newestFirst) };
}

const bookmarkOf = (item: NamedCandidate, createdAt = Date.now()): SourceBookmark => ({
  ...item,
  url: watchLink(item.id),
  createdAt,
});

const historyOf = ({ id, title, createdAt }: SourceBookmark): SourceExclusion => ({
  id,
  title,
  reason: 'imported',
  createdAt,
});

/** Copies the link projects into the history and into the saved links, each once on a device. The projects stay. */
export function migrateSourceHistory(projects: readonly Project[]): Promise<void> {
  const linksOf = (list: readonly Project[]) =>
    list.flatMap(({ kind, youtubeId: id, title, caption = '', updatedAt }) =>
      kind === 'youtube' && isVideoId(id)
        ? bookmarkOf({ id, title: sourceTitle(id, title), caption }, updatedAt || Date.now())
        : [],
    );
  return write(async ({ bookmarks, exclusions, meta }) => {
    async function once(id: string, migrate: () => Promise<void>): Promise<void> {
      if (await meta.get(id)) return;
      await migrate();
      await meta.put({ id, done: true });
    }
    await once('legacy-v1', async () => {
      for (const link of linksOf(projects)) await exclusions.put(historyOf(link));
    });
    await once('legacy-bookmarks-v1', async () => {
      const links = linksOf(projects.toSorted((a, b) => b.updatedAt - a.updatedAt));
      for (const link of links) if (!(await bookmarks.getKey(link.id))) await bookmarks.put(link);
    });
  });
}

/** Saves the candidates that were never saved, imported or excluded: all of them or none. */
export function importSourceLinks(
  candidates: readonly SourceCandidate[],
  legacyIds: readonly string[] = [],
): Promise<ImportPlan> {
  return write(async ({ bookmarks, exclusions }) => {
    const idsIn = async (store: typeof bookmarks | typeof exclusions) => (await store.getAllKeys()).map(id => ({ id }));
    const plan = planSourceImport(candidates, await idsIn(bookmarks), await idsIn(exclusions), legacyIds);
    const links = plan.added.map(item => bookmarkOf(item));
    await Promise.all(links.map(async link => Promise.all([bookmarks.put(link), exclusions.put(historyOf(link))])));
    return plan;
  });
}

function named(video: SourceCandidate): NamedCandidate {
  const item = namedCandidate(video);
  if (!item) throw new Error('올바른 영상 주소가 아니에요.');
  return item;
}

/** A video that the creator has excluded stays excluded. */
async function addBookmark({ bookmarks, exclusions }: Stores, item: NamedCandidate): Promise<void> {
  const link = bookmarkOf(item);
  await bookmarks.put(link);
  if (!(await exclusions.getKey(link.id))) await exclusions.put(historyOf(link));
}

/** Saves a link, or takes back one that the creator saw as saved. What another window has done already stays done. */
export async function toggleSourceBookmark(
  video: SourceCandidate,
  wasSaved: boolean,
): Promise<{ saved: boolean; id: string }> {
  const item = named(video);
  return write(async stores => {
    const isSaved = Boolean(await stores.bookmarks.getKey(item.id));
    if (isSaved === wasSaved) await (wasSaved ? stores.bookmarks.delete(item.id) : addBookmark(stores, item));
    return { saved: !wasSaved, id: item.id };
  });
}

/** Saves a link unless it is saved: then it keeps every field. */
export async function ensureSourceBookmark(video: SourceCandidate): Promise<{ added: boolean; id: string }> {
  const item = named(video);
  return write(async stores => {
    const added = !(await stores.bookmarks.getKey(item.id));
    if (added) await addBookmark(stores, item);
    return { added, id: item.id };
  });
}

export async function setSourceTemplate(id: string, templateId: string): Promise<void> {
  if (!isVideoId(id) || !templateId || templateId.length > 100) throw new Error('영상과 템플릿을 확인해주세요.');
  await write(async ({ bookmarks }) => {
    const link = await bookmarks.get(id);
    if (!link) throw new Error('저장한 영상을 찾지 못했어요.');
    await bookmarks.put({ ...link, templateId });
  });
}

const META_FIELDS = [
  'channelId',
  'channel',
  'channelUrl',
  'categoryId',
  'collectionQuery',
  'description',
  'tags',
] as const satisfies readonly (keyof SourceBookmarkMeta)[];

/** Copies what isn't empty into a saved link, and answers whether anything was written. */
export async function updateSourceBookmarkMeta(idOrLink: string, patch: SourceBookmarkMeta = {}): Promise<boolean> {
  const id = youtubeVideoId(idOrLink);
  if (!id || !isRecord(patch)) return false;
  const filled = META_FIELDS.filter(field => (patch[field] ?? '') !== '');
  return write(async ({ bookmarks }) => {
    const link = await bookmarks.get(id);
    if (!link || !filled.length) return false;
    await bookmarks.put({ ...link, ...Object.fromEntries(filled.map(field => [field, patch[field]])) });
    return true;
  });
}

/** Hides a video, whatever its history was. Its saved link stays. */
export async function excludeSource(video: SourceCandidate): Promise<void> {
  const { id, title } = named(video);
  await write(({ exclusions }) => exclusions.put({ id, title, reason: 'manual', createdAt: Date.now() }));
}

// Removing links leaves their history, so that no import brings them back.

export const removeSourceBookmark = (id: string): Promise<void> => write(({ bookmarks }) => bookmarks.delete(id));

export const clearSourceBookmarks = (): Promise<void> => write(({ bookmarks }) => bookmarks.clear());

export const removeSourceExclusion = (id: string): Promise<void> => write(({ exclusions }) => exclusions.delete(id));
