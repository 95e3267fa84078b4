import { defaultVideoTitle, youtubeVideoId } from '../../bridge/video-links';
import type { CatalogVideo } from '../../model/catalog-video';
import type { Project } from '../../model/project';
import type { CopyrightCheckEntry, SavedSource, SourceBookmark, SourceExclusion } from '../../model/sources';
import { NO_SPACE } from '../../shared/durable-setting';
import type { RoomHost } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { type ImportPlan, type SourceCandidate, sourceDisplayPolicy } from './source-data';
import { importSourceLinks, loadSourceLibrary, migrateSourceHistory } from './source-store';

// The copy of the links and exclusions that the screens paint from. It is read anew after every write of any window.

export const sources = {
  /** The promise resolves when the start-up is over, also when that failed. */
  ready: Promise.resolve(),
  /** A library whose start-up has failed stays unusable until the app starts again. */
  status: 'reading' as 'reading' | 'usable' | 'failed',
  bookmarks: [] as readonly SourceBookmark[],
  exclusions: [] as readonly SourceExclusion[],
  display: sourceDisplayPolicy(),
};

/** The last check of each video id, for as long as the app runs. */
export const copyrightReportCache = new Map<string, CopyrightCheckEntry>();

export const NOT_OPENED = '링크 저장 공간을 열지 못했어요.';
export const UNUSABLE = `${NOT_OPENED} 앱을 다시 실행해주세요.`;

export async function reloadSources(): Promise<void> {
  const { bookmarks, exclusions } = await loadSourceLibrary();
  Object.assign(sources, { bookmarks, exclusions, display: sourceDisplayPolicy(bookmarks, exclusions) });
}

/** Tells the other windows of a write. */
const windows = new BroadcastChannel('kovimbra-source-library');

export function initializeSources(host: RoomHost): Promise<void> {
  windows.onmessage = () => refreshSources().then(host.render, () => undefined);
  sources.ready = openLibrary(host);
  return sources.ready;
}

async function openLibrary(host: RoomHost): Promise<void> {
  try {
    await migrateSourceHistory(host.projects());
    await reloadSources();
    sources.status = 'usable';
  } catch {
    sources.status = 'failed';
    host.toast('링크·제외 목록을 열지 못했어요. 기기 저장 공간을 확인해주세요.');
  }
  // A page that fails to paint must not fail those who wait for the library.
  queueMicrotask(host.render);
}

/** Waits for the start-up, and fails with the sentence when the library could not be opened. */
export async function usableSources(sentence = UNUSABLE): Promise<void> {
  await sources.ready;
  if (sources.status === 'failed') throw new Error(sentence);
}

/** Changes the store and reloads the copy. `failure` is the sentence for an error of the database, which has none. */
export async function withSources<Result>(change: () => Promise<Result>, failure?: string): Promise<Result> {
  const result = await reloadAfter(change, failure);
  windows.postMessage('changed');
  return result;
}

/** Brings the copy up to date with what another window may have changed. */
export const refreshSources = (): Promise<void> => reloadAfter(async () => undefined);

async function reloadAfter<Result>(work: () => Promise<Result>, failure = NO_SPACE): Promise<Result> {
  await usableSources();
  try {
    const result = await work();
    await reloadSources();
    return result;
  } catch (cause) {
    throw new Error(messageOf(cause, failure), { cause });
  }
}

/** The link project of each video. Of several, the one that was saved last counts. */
function linkProjects(host: RoomHost): Map<string, Project> {
  const links = host.projects().filter(({ kind, youtubeId }) => kind === 'youtube' && youtubeId);
  return new Map(links.toReversed().map(project => [project.youtubeId ?? '', project]));
}

export const legacySourceIds = (host: RoomHost): string[] => [...linkProjects(host).keys()];

export function saveSources(host: RoomHost, links: readonly SourceCandidate[]): Promise<ImportPlan> {
  return withSources(() => importSourceLinks(links, legacySourceIds(host)));
}

/** The links as screens show them; all of them, the newest first, unless some are given. */
export function savedSources(host: RoomHost, bookmarks = sources.bookmarks): SavedSource[] {
  const discovery = host.neighbours.ifLoaded('discovery');
  const projects = linkProjects(host);
  return bookmarks.map(bookmark => {
    const link = discovery?.enrichRecordWithCatalog(bookmark) ?? bookmark;
    const memo = projects.get(link.id);
    return memo ? { ...link, title: memo.title, caption: memo.caption, projectId: memo.id } : link;
  });
}

export function savedSource(host: RoomHost, id: string): SavedSource | undefined {
  const bookmark = sources.bookmarks.find(link => link.id === id);
  return bookmark && savedSources(host, [bookmark])[0];
}

/** Settles when the catalog has been read, which knows more of a link than was saved with it, or could not be read. */
export function loadKnownVideos({ neighbours }: RoomHost): Promise<void> {
  return neighbours
    .load('discovery')
    .then(discovery => discovery.loadKnownVideos())
    .catch(() => undefined);
}

let isCatalogWanted = false;

/** What the rights check is to know of a source. The first call reads the catalog, which a fresh start has not done. */
export function describeSource(host: RoomHost, id: string, title: string): CatalogVideo {
  if (id && !isCatalogWanted) {
    isCatalogWanted = true;
    void loadKnownVideos(host).then(host.render);
  }
  const known = copyrightReportCache.get(id)?.item ?? findKnownVideoRecord(host, id);
  const isNamed = known?.title && known.title !== defaultVideoTitle(id);
  return { ...known, id, title: isNamed ? known.title : title };
}

export function findKnownVideoRecord(host: RoomHost, idOrLink: string): CatalogVideo | undefined {
  const id = youtubeVideoId(idOrLink);
  if (!id) return undefined;
  const discovery = host.neighbours.ifLoaded('discovery');
  const among = (videos: readonly CatalogVideo[] = []) => videos.find(video => video.id === id);
  return (
    among(discovery?.appSearchItems()) ??
    discovery?.knownVideo(id) ??
    among(sources.bookmarks) ??
    among(discovery?.followedVideos()) ??
    among(sources.exclusions)
  );
}
