import type { VideoPage } from '../../bridge/exports-store';
import type { BatchSession } from '../../model/batch-job';
import type { SavedVideo } from '../../model/export-media';
import { throwIfAborted } from '../../shared/abort';
import { type CompletedVideoFilter, type CompletedVideoType, VIDEO_PAGE } from '../core/saved-view';
import { exportIdsOf } from './originals-data';

// How a finished video was made. The file doesn't say: the jobs and rankings that name it do.

export const COMPLETED_VIDEO_FILTERS = [
  { id: 'ranking', label: '쇼츠 베스트 컷' },
  { id: 'longform', label: '롱폼→쇼츠' },
] as const;

export const completedVideoTypeLabel = (type: CompletedVideoFilter): string =>
  COMPLETED_VIDEO_FILTERS.find(({ id }) => id === type)?.label ?? '제작 구분 정보 없음';

/** The type of each saved video that some work names, by its id. */
export type TypeIndex = ReadonlyMap<string, CompletedVideoType>;

export function completedVideoTypeIndex(
  batches: readonly BatchSession[] = [],
  rankingMediaIds: readonly string[] = [],
): TypeIndex {
  const clipIds = new Set(batches.flatMap(({ clips }) => clips.flatMap(exportIdsOf)));
  const index = new Map<string, CompletedVideoType>([...clipIds].map(id => [id, 'longform']));
  for (const id of rankingMediaIds.map(String)) index.set(id, clipIds.has(id) ? 'other' : 'ranking');
  return index;
}

export const completedVideoType = ({ id }: Pick<SavedVideo, 'id'>, index: TypeIndex | undefined): CompletedVideoType =>
  index?.get(String(id)) ?? 'other';

/** What has been read of the library so far. */
interface LoadedVideos {
  /** Every video that was read, whatever its type, in the library's order. */
  videos: SavedVideo[];
  nextOffset: number;
  sourceHasMore: boolean;
}

export interface TypePage extends LoadedVideos {
  /** The first videos of the wanted type. */
  visible: SavedVideo[];
  hasMore: boolean;
}

interface TypePageRequest extends Partial<LoadedVideos> {
  type?: CompletedVideoFilter;
  index?: TypeIndex;
  /** The number of videos to show. */
  target?: number;
  loadPage(page: { offset: number; limit: number }): Promise<VideoPage>;
  signal?: AbortSignal;
}

const STOPPED = '목록 확인을 중단했어요.';

/** Reads on, page after page, until enough videos of a type are found or the library ends. */
export async function loadCompletedTypePage(request: TypePageRequest): Promise<TypePage> {
  const { type = 'all', index, target = VIDEO_PAGE, loadPage, signal } = request;
  let { nextOffset = 0, sourceHasMore = true } = request;
  const held = new Map<string, SavedVideo>();
  const hold = (videos: SavedVideo[] = []) => {
    for (const video of videos) if (video.id) held.set(String(video.id), video);
  };
  const matching = () =>
    [...held.values()].filter(video => type === 'all' || completedVideoType(video, index) === type);

  hold(request.videos);
  throwIfAborted(signal, STOPPED);
  while (sourceHasMore && matching().length < target) {
    const page = await loadPage({ offset: nextOffset, limit: VIDEO_PAGE });
    throwIfAborted(signal, STOPPED);
    // A page that promises more without getting on would be asked for without end.
    const getsOn = page.hasMore ? page.nextOffset > nextOffset : page.nextOffset >= nextOffset;
    if (!Array.isArray(page.videos) || !Number.isFinite(page.nextOffset) || !getsOn) {
      throw new Error('영상 목록을 다시 불러와 주세요.');
    }
    hold(page.videos);
    ({ nextOffset, hasMore: sourceHasMore } = page);
  }
  const found = matching();
  return {
    videos: [...held.values()],
    visible: found.slice(0, target),
    nextOffset,
    sourceHasMore,
    hasMore: sourceHasMore || found.length > target,
  };
}
