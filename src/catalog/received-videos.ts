import { type CatalogVideo, normalizeCatalogVideo } from '../model/catalog-video';
import { storedVideo } from './catalog-store';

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

/**
 * A row of a live search over the stored record of its video. Such a row has no licence, date or description, and the
 * server would never send them again. The store must have been read.
 */
export function overStored(row: CatalogVideo): CatalogVideo {
  const stored = storedVideo(row.id);
  if (!stored) return row;
  const fields = Object.entries(row).filter(
    ([field]) => says(row, field as keyof CatalogVideo) && says(row, figureOfLabel[field] ?? 'id'),
  );
  return { ...stored, ...Object.fromEntries(fields) };
}
