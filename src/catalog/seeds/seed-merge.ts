import type { CatalogVideo } from '../../model/catalog-video';
import { joinWords } from '../record-facts';

/** The `source` of what the phone's live search has found. */
export const PHONE_LIVE_SOURCE = 'phone-live-search';

export type MergeInput = readonly (CatalogVideo | null | undefined)[] | null;

/** A stored record over the one that holds its place: what the stored one doesn't know stays as it was held. */
function overlay(held: CatalogVideo, stored: CatalogVideo): CatalogVideo {
  const hasViews = stored.views !== null && stored.views !== undefined;
  const merged = { ...held, ...stored };
  for (const field of [
    'title',
    'description',
    'channel',
    'channelId',
    'publishedAt',
    'thumbnail',
    'categoryId',
  ] as const) {
    merged[field] = stored[field] || held[field];
  }
  for (const field of ['views', 'subscribers', 'ratio'] as const) merged[field] = stored[field] ?? held[field];
  return Object.assign(merged, {
    duration: stored.duration || held.duration,
    durationLabel: (stored.duration && stored.durationLabel) || held.durationLabel,
    viewsLabel: (hasViews && stored.viewsLabel) || held.viewsLabel,
    publishedLabel: (stored.publishedAt && stored.publishedLabel) || held.publishedLabel,
    metadataCheckedAt: Math.max(stored.metadataCheckedAt || 0, held.metadataCheckedAt || 0) || held.metadataCheckedAt,
    firstSeenAt:
      stored.source === PHONE_LIVE_SOURCE ? Math.max(stored.firstSeenAt || 0, held.firstSeenAt || 0) : held.firstSeenAt,
    collectionQuery: joinWords(stored.collectionQuery, held.collectionQuery),
  });
}

interface SeedList {
  seeds: readonly CatalogVideo[];
  /** The seeds are pinned above this time, or above the newest regular record. */
  floor: number;
  /** Makes the entry of a record that meets no seed. */
  admit?(video: CatalogVideo): CatalogVideo;
}

/** The seeds in their order, pinned to the top of "collected" and completed by their stored twins; then the others. */
export function mergeSeeds(items: MergeInput, { seeds, floor, admit = video => video }: SeedList): CatalogVideo[] {
  const stored = (items ?? []).filter((item): item is CatalogVideo => Boolean(item?.id));
  const base = stored.reduce(
    (newest, { source, firstSeenAt }) => (source === PHONE_LIVE_SOURCE ? newest : Math.max(newest, firstSeenAt || 0)),
    floor,
  );
  const merged = new Map<string, CatalogVideo>(
    seeds.map((seed, index) => [seed.id, { ...seed, firstSeenAt: base + (seeds.length - index) * 1000 }]),
  );
  for (const video of stored) {
    const held = merged.get(video.id);
    merged.set(video.id, held ? overlay(held, video) : admit(video));
  }
  return [...merged.values()];
}
