import type { CatalogQueryOptions } from './catalog-data';

/** What the creator searches for. The engine compares these as JSON text, so their order never changes. */
export type SearchSettings = Required<Omit<CatalogQueryOptions, 'pageSize' | 'refreshSeed' | 'excludeTopIds'>>;

/** A search that leaves nothing out, with the newest finds first. */
export const defaultSearchSettings = (): SearchSettings => ({
  query: '',
  topic: 'all',
  country: '',
  language: 'ko',
  order: 'collected',
  days: 0,
  duration: 'all',
  minViews: 0,
  ccOnly: false,
});
