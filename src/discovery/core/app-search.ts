import { setSearchInterestSeeds } from '../../catalog/search/continuation-plan';
import { DEFAULT_SEARCH_PAGE_SIZE } from '../../catalog/search/refresh-rotation';
import { moreYoutube, searchYoutube } from '../../catalog/search/search-session';
import { defaultSearchSettings } from '../../catalog/search-settings';
import { youtubeApiStatus } from '../../catalog/server/catalog-connection';
import type { RoomHost } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { isTextFieldElement } from '../../shared/text-field';
import { renderFindPage } from './discovery-host';
import { appSearchItems, find } from './find-state';
import { followedChannels } from './followed-store';
import { readyLibrary } from './video-actions';

// The searches of the find page: the creator's own, the next page, and those that follow the server's changes.

/**
 * A search by topic leaves the page where it is, for whoever tries one topic after the other. An automatic one keeps the
 * old results on the screen until it has its answer.
 */
export type SearchKind = 'new' | 'topic' | 'refresh' | 'more' | 'automatic';

const refreshModes = { new: false, topic: false, refresh: true, automatic: 'preserve' } as const;

/** Searches with the current settings, unless a search is running. */
export async function runAppSearch(host: RoomHost, kind: SearchKind = 'new'): Promise<void> {
  if (!find.busy) await supersedeSearch(host, kind);
}

/** Searches at once; the answer of a search that is running will be dropped. True when this one's results are shown. */
export async function supersedeSearch(host: RoomHost, kind: SearchKind = 'new'): Promise<boolean> {
  const request = ++find.request;
  const options = { ...find.settings };
  const isCreators = kind !== 'more' && kind !== 'automatic';
  find.busy = true;
  find.error = '';
  if (kind !== 'more') find.hasUnappliedFilters = false;
  if (isCreators) find.results = undefined;
  renderFindPage(host);

  try {
    const library = await readyLibrary(host).catch(() => undefined);
    if (request !== find.request) return false;
    setSearchInterestSeeds([...(library?.savedSources() ?? []), ...followedChannels()]);
    const page = await (kind === 'more' ? moreYoutube(options) : searchYoutube(options, refreshModes[kind]));
    if (request !== find.request) return false;
    const loaded = [...(kind === 'more' ? appSearchItems() : []), ...page.items];
    const items = [...new Map(loaded.map(video => [video.id, video])).values()];
    find.results = { items, hasMore: page.hasMore, total: page.total };
    find.connection = page.offline ? 'offline' : 'connected';
  } catch (error) {
    if (request !== find.request) return false;
    find.error = messageOf(error, '검색하지 못했어요. 다시 시도해주세요.');
  }

  const hasSucceeded = !find.error;
  find.busy = false;
  renderFindPage(host);
  if (isCreators) requestAnimationFrame(() => showResults(kind !== 'topic'));
  refreshCatalogResults(host);
  return hasSucceeded;
}

/** The results take the focus, and with it the keyboard goes. Those that begin out of sight can come under the header. */
function showResults(jumps: boolean): void {
  const results = document.getElementById('app-youtube-results');
  if (!results) return;
  const headerHeight = document.querySelector('header')?.offsetHeight ?? 0;
  const { top } = results.getBoundingClientRect();
  results.focus({ preventScroll: true });
  if (jumps && (top < headerHeight || top > 0.7 * window.innerHeight)) {
    window.scrollBy({ top: top - headerHeight - 12, behavior: 'instant' });
  }
}

/** Shows the search tab with these words, in any topic; the other filters stay. True when the results are there. */
export function searchOnFindPage(host: RoomHost, text: string): Promise<boolean> {
  Object.assign(find.settings, { query: text.trim(), topic: 'all' });
  // A patch spares a box that has the focus.
  document.getElementById('app-youtube-query')?.blur();
  const searching = supersedeSearch(host);
  host.navigate('discover', { tabs: { findTab: 'search' } });
  return searching;
}

export function openFreshSearch(host: RoomHost): void {
  find.settings = defaultSearchSettings();
  find.results = undefined;
  void supersedeSearch(host, 'automatic');
  host.navigate('discover', { tabs: { findTab: 'search' } });
}

export async function loadApiStatus(host: RoomHost): Promise<void> {
  find.connection = 'loading';
  const status = await youtubeApiStatus().catch(() => undefined);
  if (status?.online) find.connection = 'connected';
  else find.connection = status?.total ? 'offline' : 'missing';
  renderFindPage(host);
}

/** A finger or the mouse is down. A list that moved now would take the tap away from what is being pressed. */
let isPressing = false;

function isCreatorBusy(): boolean {
  const focused = document.activeElement;
  const isChoosing = focused instanceof HTMLSelectElement || document.querySelector('.themed-dialog[open]') !== null;
  return isPressing || isChoosing || isTextFieldElement(focused);
}

/** Shows the changes that the server has pushed, if the search tab is shown and nothing is under way on it. */
export function refreshCatalogResults(host: RoomHost): void {
  const isShown = host.route() === 'discover' && host.tabs().findTab === 'search';
  if (!find.isRefreshPending || !isShown || find.busy || isCreatorBusy()) return;
  find.isRefreshPending = false;
  // Whoever has read on keeps their place; the new videos come with the next page.
  if (find.results && find.results.items.length > DEFAULT_SEARCH_PAGE_SIZE) {
    find.results.hasMore = true;
    host.render();
  } else {
    void runAppSearch(host, 'automatic');
  }
}

/** Tries a pending refresh again whenever the creator lets go of something, until the signal aborts. */
export function retryPendingRefresh(host: RoomHost, signal: AbortSignal): void {
  const listen = (type: string, hear: () => void) => document.addEventListener(type, hear, { capture: true, signal });
  const retry = () => void setTimeout(() => refreshCatalogResults(host));
  const release = () => {
    isPressing = false;
    retry();
  };
  isPressing = false;
  listen('pointerdown', () => {
    isPressing = true;
  });
  listen('pointerup', release);
  listen('pointercancel', release);
  listen('focusout', retry);
  listen('close', retry);
}
