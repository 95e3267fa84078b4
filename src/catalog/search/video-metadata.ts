import { readYouTubeMetadata } from '../../bridge/originals';
import { isNative } from '../../bridge/plugins';
import { type CatalogVideo, isExampleId, normalizeCatalogVideo, viewsLabelOf } from '../../model/catalog-video';
import { playTime } from '../../shared/durations';
import { addToCatalog, loadCatalog } from '../catalog-store';
import { catalogVideo } from '../seeds/offline-catalog';
import { requestCatalogServer } from '../server/catalog-request';

export interface VideoMetadataResult {
  /** "ready" for a record from the device; else whatever the server says. */
  status: string;
  /** The record is absent while the server has not looked the video up. */
  item?: CatalogVideo;
}

const isComplete = (video: CatalogVideo | undefined) =>
  typeof video?.views === 'number' && Boolean(video.publishedAt && video.metadataCheckedAt);

/** The public counts of a video: from the device, else from the server, else read by the phone and stored. */
export async function requestVideoMetadata(id: string): Promise<VideoMetadataResult> {
  await loadCatalog();
  const known = catalogVideo(id);
  if (isComplete(known) || isExampleId(id)) return { status: 'ready', item: known };
  try {
    const { status, item } = await requestCatalogServer('metadata', { id }, { timeout: 3500 });
    return { status: String(status ?? ''), item: normalizeCatalogVideo(item) };
  } catch (error) {
    if (!isNative()) throw error;
    return { status: 'ready', item: await readByPhone(id) };
  }
}

const wholeAmount = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? Math.floor(value) : undefined;

async function readByPhone(id: string): Promise<CatalogVideo> {
  const answer = await readYouTubeMetadata(id);
  const views = wholeAmount(answer.views);
  const duration = wholeAmount(answer.duration);
  const known = catalogVideo(id);
  const now = Date.now();
  const item: CatalogVideo = {
    ...known,
    id,
    views: views ?? known?.views ?? null,
    viewsLabel: (views === undefined && known?.viewsLabel) || viewsLabelOf(views),
    ...(duration ? { duration, durationLabel: playTime(duration) } : {}),
    metadataCheckedAt: now,
    revision: Math.max((known?.revision ?? 0) + 1, now),
  };
  await addToCatalog([item]);
  return item;
}
