import { defaultSearchSettings, type SearchSettings } from '../../catalog/search-settings';
import type { CatalogVideo } from '../../model/catalog-video';

interface SearchResults {
  /** The records of all pages that are loaded. */
  items: CatalogVideo[];
  hasMore: boolean;
  /** The size of the catalog that was searched. */
  total: number;
}

interface FindState {
  settings: SearchSettings;
  /** A filter has changed since the search that is shown. */
  hasUnappliedFilters: boolean;
  showsExcluded: boolean;
  /** The results are absent before the first answer. */
  results?: SearchResults;
  /** The sentence of the last request, if it failed. */
  error: string;
  busy: boolean;
  /** The number of the newest request. The answer to any other is dropped. */
  request: number;
  /** Without a connection the state is "offline" when the device holds records, else "missing". */
  connection: 'unknown' | 'loading' | 'connected' | 'offline' | 'missing';
  /** The server has pushed changes that wait for a quiet moment. */
  isRefreshPending: boolean;
  /** The videos whose counts have been asked for in this run of the app. */
  attemptedIds: Set<string>;
}

const newFindState = (): FindState => ({
  settings: defaultSearchSettings(),
  hasUnappliedFilters: false,
  showsExcluded: false,
  results: undefined,
  error: '',
  busy: false,
  request: 0,
  connection: 'unknown',
  isRefreshPending: false,
  attemptedIds: new Set(),
});

/** The search tab's state. It lasts as long as the app runs, and none of it is stored. */
export const find = newFindState();

export const appSearchItems = (): readonly CatalogVideo[] => find.results?.items ?? [];

export const searchResult = (id: string): CatalogVideo | undefined => appSearchItems().find(video => video.id === id);
