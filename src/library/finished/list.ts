import { listSavedVideos, savedVideoThumbnail } from '../../bridge/output';
import { saves } from '../../bridge/receipts';
import { mountVideoThumbnails } from '../../bridge/video-thumbnails';
import type { BatchSession } from '../../model/batch-job';
import type { SavedVideo } from '../../model/export-media';
import { followAbort, onAbort } from '../../shared/abort';
import { patchMarkup } from '../../shared/patch';
import { isPageCovered, type RoomHost } from '../../shared/room';
import { savedView, VIDEO_PAGE } from '../core/saved-view';
import { completedVideosPanel, type FinishedList } from './list-ui';
import { mountSavedOriginalInfo } from './original-info-ui';
import { COMPLETED_VIDEO_FILTERS, completedVideoTypeIndex, loadCompletedTypePage } from './video-types-data';
import { listBatches, rankingSavedMediaIds } from './work-behind';

// The tab of the finished videos: when it reads the library, and how far. A render of the page reads nothing.

/** Pixels of a card's picture, on a dense screen. */
const PICTURE_WIDTH = 216;

/** The tab while a page shows it. */
interface Tab extends FinishedList {
  host: RoomHost;
  root: HTMLElement;
  visit: AbortSignal;
  /** The stop of the newest load, which also ends the lazy loaders of its cards. */
  load?: AbortController;
  /** The jobs, read once for the types and the originals of all cards. */
  batches?: Promise<BatchSession[]>;
  /** The pictures that were made during this visit, by video id. */
  thumbnails: Map<string, Promise<Thumbnail>>;
}

interface Thumbnail {
  thumbnail: string;
  /** The length of the video in seconds, when making the picture has told it. */
  duration?: number;
}

let shown: Tab | undefined;

interface LoadedList {
  videos: readonly SavedVideo[];
  hasMore: boolean;
}

let loaded: LoadedList = { videos: [], hasMore: false };

/** The finished videos that have been read so far, of every type. The hooks of cards and sheets name these. */
export const loadedVideos = (): LoadedList => loaded;

/** The videos whose cards are shown, and whether the list could show more. */
export const shownVideos = (): LoadedList => ({
  videos: shown?.page?.visible ?? [],
  hasMore: Boolean(shown?.page?.hasMore),
});

export const loadedVideo = (id: string): SavedVideo | undefined => loaded.videos.find(video => String(video.id) === id);

/** Reads the newest videos, and forgets those that have been deleted elsewhere. Older ones stay as they were read. */
export async function loadNewestVideos(limit: number): Promise<void> {
  const { videos, hasMore } = await listSavedVideos({ limit });
  const ids = new Set(videos.map(({ id }) => String(id)));
  const oldest = hasMore ? (videos.at(-1)?.createdAt ?? 0) : Number.NEGATIVE_INFINITY;
  const older = loaded.videos.filter(({ id, createdAt }) => createdAt <= oldest && !ids.has(String(id)));
  loaded = { videos: [...videos, ...older], hasMore };
}

/** Shows the finished videos in `root` until the signal aborts, and settles when the first cards are drawn. */
export function mountSavedVideos(host: RoomHost, root: HTMLElement, visit: AbortSignal): Promise<void> {
  if (visit.aborted) return Promise.resolve();
  const tab: Tab = { host, root, visit, status: 'loading', thumbnails: new Map() };
  shown = tab;
  onAbort(visit, () => {
    if (shown === tab) shown = undefined;
  });
  whenUncovered(visit, () => void load(tab, 'anew'));
  saves.addEventListener('end', () => isPageCovered() || load(tab, 'anew'), { signal: visit });
  // The calendar's badges follow with the render that its room brings.
  host.neighbours.load('creator').catch(() => undefined);
  return load(tab, 'anew');
}

/** The editor and the batch maker save videos while they cover the page. */
function whenUncovered(signal: AbortSignal, run: () => void): void {
  let wasCovered = isPageCovered();
  const observer = new MutationObserver(() => {
    if (wasCovered === isPageCovered()) return;
    wasCovered = !wasCovered;
    if (!wasCovered) run();
  });
  observer.observe(document.body, { subtree: true, attributeFilter: ['open'] });
  onAbort(signal, () => observer.disconnect());
}

const paint = (tab: Tab) => patchMarkup(tab.root, completedVideosPanel(tab.host, tab));

/** Brings the cards in line with the creator's channel and calendar. */
export function repaintSavedVideos(): void {
  if (shown) paint(shown);
}

/** Reads the library and the types from the start, if the tab is shown. The filter stays. */
export async function reloadSavedVideos(): Promise<void> {
  if (shown) await load(shown, 'anew');
}

export async function showMoreVideos(): Promise<void> {
  if (shown?.page?.hasMore && shown.status !== 'loading') await load(shown, 'more');
}

export async function filterVideos(_host: RoomHost, type: string): Promise<void> {
  const filter = COMPLETED_VIDEO_FILTERS.find(({ id }) => id === type);
  if (!filter || !shown?.index || shown.status === 'loading') return;
  savedView.savedVideoType = filter.id;
  await load(shown, 'filtered');
}

/** One load, which takes the place of a running one. All but "anew" go on from what has been read. */
async function load(tab: Tab, how: 'anew' | 'filtered' | 'more'): Promise<void> {
  const { host, root } = tab;
  tab.load?.abort();
  tab.load = followAbort(tab.visit);
  const { signal } = tab.load;
  const earlier = how === 'anew' ? undefined : tab.page;
  const targets = {
    anew: savedView.savedVideosVisibleLimit,
    filtered: VIDEO_PAGE,
    more: VIDEO_PAGE + (earlier?.visible.length ?? 0),
  };
  const target = targets[how];
  const batches = (earlier && tab.batches) || listBatches(host);
  tab.status = 'loading';
  paint(tab);
  try {
    const index = earlier ? tab.index : await readTypes(host, batches);
    const type = index ? savedView.savedVideoType : 'all';
    const page = await loadCompletedTypePage({ ...earlier, type, index, target, loadPage: listSavedVideos, signal });
    if (signal.aborted) return;
    Object.assign(savedView, { savedVideoType: type, savedVideosVisibleLimit: target });
    Object.assign(tab, { status: 'shown', page, index, batches });
    loaded = { videos: page.videos, hasMore: page.hasMore };
    paint(tab);
    onAbort(
      signal,
      mountVideoThumbnails(root, id => thumbnailOf(tab, id)),
    );
    mountSavedOriginalInfo(host, root, { videos: page.visible, batches }, signal);
  } catch {
    if (signal.aborted) return;
    tab.status = 'failed';
    paint(tab);
  }
}

function readTypes(host: RoomHost, batches: Promise<BatchSession[]>) {
  return Promise.all([batches, rankingSavedMediaIds(host)]).then(
    work => completedVideoTypeIndex(...work),
    () => undefined,
  );
}

/** On the phone the library has a picture. In a browser it is taken from the file, which tells its length then too. */
async function loadThumbnail(id: string, visit: AbortSignal): Promise<Thumbnail> {
  const file = loadedVideo(id)?.blob;
  if (!file) return savedVideoThumbnail(id);
  const { pictureOfFile } = await import('../../render/recording/file-picture');
  return pictureOfFile(file, PICTURE_WIDTH, visit);
}

function showLength(tab: Tab, id: string, duration: number | undefined): void {
  const video = loadedVideo(id);
  if (!duration || !video || video.duration || tab.visit.aborted) return;
  video.duration = duration;
  paint(tab);
}

function thumbnailOf(tab: Tab, id: string) {
  const { thumbnails, visit } = tab;
  const picture = thumbnails.get(id) ?? loadThumbnail(id, visit);
  thumbnails.set(id, picture);
  picture.then(
    ({ duration }) => showLength(tab, id, duration),
    () => thumbnails.delete(id),
  );
  return picture;
}
