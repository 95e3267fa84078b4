import { type CatalogVideo, normalizeCatalogVideo } from '../model/catalog-video';
import { isTopic } from './catalog-data';
import { storedVideo } from './catalog-store';
import { joinWords } from './record-facts';

// Records as they come from the server and the phone.

/** The records of a reply's list that the catalog may store. */
export function receivedVideos(items: unknown): CatalogVideo[] {
  return Array.isArray(items) ? items.flatMap(item => normalizeCatalogVideo(item) ?? []) : [];
}

/** A label is only as good as the figure that it stands for. */
const figureOfLabel: Record<string, keyof CatalogVideo> = { viewsLabel: 'views', durationLabel: 'duration' };

function says(row: CatalogVideo, field: keyof CatalogVideo): boolean {
  const value = row[field];
  if (field === 'duration') return Boolean(value);
  if (field === 'license') return value !== 'unknown';
  return Array.isArray(value) ? value.length > 0 : value !== '' && value !== null && value !== undefined;
}

/** How a live search came upon a row. */
interface Finding {
  query: string;
  country: string;
  /** The topic that was searched in. */
  topic?: string;
  /** When it was seen, and by whom. These take the place of what is stored. */
  stamps?: Partial<CatalogVideo>;
}

/**
 * A row of a live search over the stored record of its video. Such a row has no licence, date or description, and the
 * server would never send them again; and a search says of a video only what nobody knew. The store must have been read.
 */
export function overStored(row: CatalogVideo, finding?: Finding): CatalogVideo {
  const stored = storedVideo(row.id);
  const fields = Object.entries(row).filter(
    ([field]) => says(row, field as keyof CatalogVideo) && says(row, figureOfLabel[field] ?? 'id'),
  );
  const video: CatalogVideo = stored ? { ...stored, ...Object.fromEntries(fields) } : row;
  if (!finding) return video;
  const { query, country, topic, stamps } = finding;
  const regions = new Set([country, ...(video.collectionRegions ?? []), video.collectionRegion || country]);
  return {
    ...video,
    ...stamps,
    categoryId: video.categoryId || (isTopic(topic) ? topic : ''),
    collectionQuery: joinWords(stored?.collectionQuery, row.collectionQuery, query),
    collectionRegion: country,
    collectionRegions: [...regions],
  };
}
