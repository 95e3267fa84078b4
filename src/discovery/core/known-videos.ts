import { storedVideo } from '../../catalog/catalog-store';
import type { CatalogVideo } from '../../model/catalog-video';
import { searchResult } from './find-state';

/** The built-in lists are too heavy for the first page, so they join the lookup when somebody first waits for it. */
let catalog: { get(id: string): CatalogVideo | undefined } = { get: storedVideo };

/** Makes `knownVideo` complete. It fails only when the code can't be fetched. */
export async function loadKnownVideos(): Promise<void> {
  const { ensureCatalogVideoMap } = await import('../../catalog/seeds/offline-catalog');
  catalog = await ensureCatalogVideoMap();
}

export const knownVideo = (id: string): CatalogVideo | undefined => catalog.get(id) ?? searchResult(id);

const FILLED_FIELDS = ['channel', 'channelId', 'channelUrl', 'categoryId', 'collectionQuery', 'description'] as const;

/** A copy of the record with its gaps filled from the catalog or the search results; without a twin, the record itself. */
export function enrichRecordWithCatalog<Video extends CatalogVideo>(video: Video): Video {
  const twin = knownVideo(video.id);
  if (!twin) return video;
  const filled = FILLED_FIELDS.map(field => [field, video[field] || twin[field] || '']);
  return { ...twin, ...video, ...Object.fromEntries(filled) };
}
