import { type CatalogVideo, isExampleId } from '../../model/catalog-video';
import { loadCatalog, storedVideo, storedVideos } from '../catalog-store';
import { rememberedTest } from '../record-facts';
import { CELEBRITY_PRODUCT_CATEGORY, CELEBRITY_PRODUCT_RE } from '../words';
import { BUNDLED_ACCUMULATED_SEED, LIFESTYLE_RELABEL_IDS } from './accumulated-catalog';
import { CELEBRITY_PRODUCT_VIDEOS } from './celebrity-product-catalog';
import { CATEGORY_SEED_VIDEOS, mergeEntertainmentCatalog } from './entertainment-catalog';
import type { MergeInput } from './seed-merge';

// The stored records together with the built-in lists: what is searched, and what is known of a video.

const hasCelebrityWords = rememberedTest(({ title, collectionQuery }) =>
  CELEBRITY_PRODUCT_RE.test([title, collectionQuery].join(' ')),
);

export function isCelebrityProductItem(video: CatalogVideo | null | undefined): boolean {
  return Boolean(video && (video.categoryId === CELEBRITY_PRODUCT_CATEGORY || hasCelebrityWords(video)));
}

interface MergeOptions {
  includeCelebrityProducts?: boolean;
}

/** The pinned entertainment rows, the stored records, and then copies of the other lists' rows whose ids are new. */
export function mergeFullOfflineCatalog(
  stored: MergeInput = [],
  { includeCelebrityProducts = false }: MergeOptions = {},
): CatalogVideo[] {
  const isWanted = (video: CatalogVideo | null | undefined) =>
    includeCelebrityProducts || !isCelebrityProductItem(video);
  const merged = mergeEntertainmentCatalog(stored?.filter(isWanted));
  const rows = [
    ...CATEGORY_SEED_VIDEOS,
    ...[...CELEBRITY_PRODUCT_VIDEOS, ...BUNDLED_ACCUMULATED_SEED].filter(isWanted),
  ];
  const missing = new Map(rows.map(row => [row.id, row]));
  for (const { id } of merged) missing.delete(id);
  for (const row of missing.values()) {
    merged.push({ ...row, ...(LIFESTYLE_RELABEL_IDS.has(row.id) && { categoryId: '26' }) });
  }
  return merged;
}

/** The merges of a stored list, without and with celebrity products. */
const merges = new WeakMap<readonly CatalogVideo[], (readonly CatalogVideo[])[]>();

/**
 * What searches and similar channels work on, as far as the store has been read. Examples are among it only while the
 * store is empty: pinned as they are, they would fill the first page for ever.
 */
export function searchableCatalog({ includeCelebrityProducts = false }: MergeOptions = {}): readonly CatalogVideo[] {
  const stored = storedVideos();
  const known = merges.get(stored) ?? [];
  merges.set(stored, known);
  const variant = Number(includeCelebrityProducts);
  known[variant] ??= mergeForSearch(stored, { includeCelebrityProducts });
  return known[variant];
}

const seedRows = new Map(mergeFullOfflineCatalog([], { includeCelebrityProducts: true }).map(row => [row.id, row]));
const hasRealSeeds = [...seedRows.keys()].some(id => !isExampleId(id));

function mergeForSearch(stored: readonly CatalogVideo[], options: MergeOptions): readonly CatalogVideo[] {
  if (!stored.length) return mergeFullOfflineCatalog(stored, options);
  if (hasRealSeeds) return mergeFullOfflineCatalog(stored, options).filter(({ id }) => !isExampleId(id));
  // A merge would add nothing that stays, and after every write it costs more than the search.
  return options.includeCelebrityProducts ? stored : stored.filter(video => !isCelebrityProductItem(video));
}

/** What the catalog knows of a video, stored or built in, as far as the store has been read. */
export function catalogVideo(id: string): CatalogVideo | undefined {
  const stored = storedVideo(id);
  if (!stored || !seedRows.has(id)) return stored ?? seedRows.get(id);
  return searchableCatalog({ includeCelebrityProducts: true }).find(video => video.id === id);
}

/** Reads the store where that is still to be done, and answers the lookup by id. It never fails, and stays current. */
export async function ensureCatalogVideoMap(): Promise<Pick<ReadonlyMap<string, CatalogVideo>, 'get'>> {
  await loadCatalog().catch(() => undefined);
  return { get: catalogVideo };
}
