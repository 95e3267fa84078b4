import { arrangeMatches, type CatalogQueryOptions, pageSizeOf, primaryCount } from '../catalog-data';
import type { RecordFacts } from '../record-facts';

// Every refresh shuffles anew, and moves the videos that earlier ones showed at the top behind the others.

export const DEFAULT_SEARCH_PAGE_SIZE = 20;

/** True is a refresh that the creator asked for, "preserve" an automatic run that keeps the order, false a new search. */
export type RefreshMode = boolean | 'preserve';

export interface CatalogRefreshState {
  epoch: number;
  /** The options that were last searched for, as JSON text. */
  key: string;
  seenTopIds: string[];
  /** The last shuffle. */
  queryOptions?: Pick<CatalogQueryOptions, 'refreshSeed' | 'excludeTopIds'>;
}

export const newRefreshState = (): CatalogRefreshState => ({ epoch: 0, key: '', seenTopIds: [] });

export function withoutShuffle(options: CatalogQueryOptions): CatalogQueryOptions {
  const { refreshSeed: _seed, excludeTopIds: _ids, ...base } = options;
  return base;
}

/** The options with which the sorted matches of a search are arranged this time. The state moves on. */
export function nextCatalogRefreshOptions(
  matches: readonly RecordFacts[],
  options: CatalogQueryOptions,
  mode: RefreshMode,
  state: CatalogRefreshState,
  now = Date.now(),
): CatalogQueryOptions {
  const base = withoutShuffle(options);
  const key = JSON.stringify(base);
  const isSameSearch = key === state.key;
  if (mode === 'preserve' && isSameSearch && state.queryOptions) return { ...base, ...state.queryOptions };

  const primary = primaryCount(matches, base);
  const topCount = Math.min(20, Math.max(1, Math.floor(primary / 2)));
  const topIds = (arrangement: CatalogQueryOptions) =>
    arrangeMatches(matches, arrangement)
      .slice(0, Math.min(topCount, pageSizeOf(base, DEFAULT_SEARCH_PAGE_SIZE)))
      .map(({ id }) => id);
  state.key = key;
  if (mode !== true) {
    state.queryOptions = undefined;
    state.seenTopIds = topIds(base);
    return base;
  }

  let seen = isSameSearch ? state.seenTopIds : [];
  if (primary > topCount && seen.length > primary - topCount) seen = seen.slice(-topCount);
  state.epoch = (state.epoch + 1) >>> 0;
  const refreshSeed = (now ^ Math.imul(state.epoch, 0x9e3779b1)) >>> 0 || state.epoch;
  state.queryOptions = { refreshSeed, excludeTopIds: seen };
  const shuffled = { ...base, ...state.queryOptions };
  state.seenTopIds = [...new Set([...seen, ...topIds(shuffled)])];
  return shuffled;
}
