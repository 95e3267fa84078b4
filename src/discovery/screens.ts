import './discovery.css';
import { requestVideoMetadata } from '../catalog/search/video-metadata';
import type { PageTabs } from '../model/navigation';
import type { DiscoveryServices } from '../model/neighbours';
import { readCopyrightOptions } from '../rights/copyright-check';
import { html, type Markup } from '../shared/html';
import { onAction, onHook, type Page, type Room, type RoomHost } from '../shared/room';
import { changeServerAddress, youtubeApiSheet } from './connection-ui';
import {
  loadApiStatus,
  openFreshSearch,
  refreshCatalogResults,
  retryPendingRefresh,
  runAppSearch,
} from './core/app-search';
import { type DiscoveryHost, renderFindPage } from './core/discovery-host';
import { find } from './core/find-state';
import { purgeOwnFollowedChannels } from './core/followed-store';
import { readyLibrary, videoLinkRows } from './core/video-actions';
import { applyVideoMetadata, observeVideoMetadata } from './core/video-metadata-ui';
import { repaintDetail } from './find/detail-ui';
import { siftedResults } from './find/results-ui';
import { searchRows } from './find/search-rows';
import { catalogSearchPage } from './find/search-ui';
import { channelAddSheet, followedRows } from './followed/followed-rows';
import { followedChannelPage } from './followed/followed-ui';
import { followChannelFromVideoRecord, refreshStaleChannels } from './followed/following';
import { openSimilarChannelsSheet, similarRows } from './similar/similar-sheet';

/** What the screens do for `room.ts`, which offers it to the other rooms. */
export interface ScreenServices
  extends Pick<
    DiscoveryServices,
    'openFreshSearch' | 'repaintCopyrightReport' | 'followChannelFromVideoRecord' | 'openSimilarChannelsSheet'
  > {
  /**
   * `room.ts` wraps this and `channelAddSheet` in async versions that wait for the screens.
   */
  youtubeApiSheet(): void;
  channelAddSheet(prefill?: string): void;
  /**
   * Not offered to other rooms: `room.ts` calls it itself when the catalog reports changed videos,
   * and only if the screens are loaded.
   */
  refreshCatalogResults(): void;
}

/** The find page and the sheets of discovery. */
export function discoveryScreens(host: DiscoveryHost): Room<ScreenServices> {
  // Each set of rows is made once for the host and then spread into the lists below, so a new kind
  // of handler in one of them must also be added there. The similar rows bring only clicks and
  // forms.
  const search = searchRows(host);
  const followed = followedRows(host);
  const similar = similarRows(host);
  return {
    pages: { discover: findPage(host) },
    clicks: [
      onHook('data-find-tab', tab =>
        host.navigate('discover', { tabs: { findTab: tab === 'channels' ? tab : 'search' } }),
      ),
      onAction('youtube-api-config', () => youtubeApiSheet(host)),
      ...videoLinkRows(host),
      ...search.clicks,
      ...followed.clicks,
      ...similar.clicks,
    ],
    forms: [
      { form: 'youtube-api-config', run: (form, fields) => changeServerAddress(host, form, fields) },
      ...search.forms,
      ...followed.forms,
      ...similar.forms,
    ],
    inputs: [...search.inputs, ...followed.inputs],
    changes: [...search.changes, ...followed.changes],
    services: {
      openFreshSearch: () => openFreshSearch(host),
      refreshCatalogResults: () => refreshCatalogResults(host),
      repaintCopyrightReport: videoId => repaintDetail(host, videoId),
      youtubeApiSheet: () => youtubeApiSheet(host),
      channelAddSheet: prefill => channelAddSheet(host, prefill),
      followChannelFromVideoRecord: (video, options) => followChannelFromVideoRecord(host, video, options),
      openSimilarChannelsSheet: seeds => openSimilarChannelsSheet(host, seeds),
    },
  };
}

const showsChannels = (host: RoomHost) => host.tabs().findTab === 'channels';

function discoverPage(host: RoomHost): Markup {
  // Whatever is not `channels` counts as the search, including a tab that was never set. The
  // pressed button and the container's id both follow from this value, as in `find-search`.
  const current = showsChannels(host) ? 'channels' : 'search';
  const tab = (id: PageTabs['findTab'], name: string) =>
    html`<button type="button" data-find-tab="${id}" aria-pressed="${String(id === current)}">${name}</button>`;
  return html`
    <header class="page-head">
      <h1>영상 찾기</h1>
      <button type="button" class="text-link" data-route="more">설정</button>
      <p>직접 검색하거나 내가 추가한 관심 채널의 새 영상을 바로 쇼츠로 만드세요.</p>
    </header>
    <div class="tabs" role="group" aria-label="영상 찾는 방법">${tab('search', '영상 찾기')}${tab('channels', '관심 채널')}</div>
    <div id="find-${current}" class="stack find-stack">${showsChannels(host) ? followedChannelPage(host) : catalogSearchPage(host)}</div>`;
}

/** The first so many results are checked for their copyright unasked. */
const AUTO_CHECKS = 12;

function findPage(host: RoomHost): Page {
  /** The cards whose figures are being loaded. The observer is replaced only when they change. */
  let observed: { cards: Element[]; stop(): void } | undefined;

  function observeCards(main: HTMLElement): void {
    const cards = [...main.querySelectorAll('[data-catalog-metadata]')];
    // Compares the elements themselves, in order. A redraw that keeps the same twelve cards leaves
    // the observer running, while one replaced or moved card restarts it.
    if (observed?.cards.length === cards.length && observed.cards.every((card, index) => card === cards[index])) return;
    // The old observer must end before its `stop` is overwritten, or nothing could end it any
    // more.
    observed?.stop();
    const stop = observeVideoMetadata(main, {
      load: requestVideoMetadata,
      apply: video => applyVideoMetadata([video]),
      attempted: find.attemptedIds,
    });
    observed = { cards, stop };
  }

  function checkCopyrights(): void {
    if (!readCopyrightOptions().enabled) return;
    // Takes the results as they are shown after sifting: of 30 shown the first 12 are checked, of
    // 5 all five.
    const ids = siftedResults(host)
      .shown.slice(0, AUTO_CHECKS)
      .map(({ id }) => id);
    // Does not load the library for this. While it is not loaded the check is skipped, and a later
    // drawing tries again.
    if (ids.length) host.neighbours.ifLoaded('library')?.scheduleAutoCopyrightCheck(ids, () => renderFindPage(host));
  }

  /** Follows every drawing of the page. */
  function mountFinder(main: HTMLElement): void {
    // The channels tab returns early, so opening it starts neither the status request nor an
    // automatic search.
    if (showsChannels(host)) {
      purgeOwnFollowedChannels(host);
      refreshStaleChannels(host);
      return;
    }
    if (find.connection === 'unknown') void loadApiStatus(host);
    // An error counts as an outcome. Without that test, a failed search would start again with
    // every drawing.
    if (!find.results && !find.error) void runAppSearch(host, 'automatic');
    observeCards(main);
    checkCopyrights();
  }

  return {
    nav: 'discover',
    view: () => discoverPage(host),
    mount(main, signal) {
      retryPendingRefresh(host, signal);
      // Runs without waiting for the library, so the page is usable at once. The drawing below
      // follows when the library is ready; if it fails to load, the page stays as it is.
      mountFinder(main);
      // The cards mark what is saved and leave out what is excluded.
      readyLibrary(host).then(
        () => renderFindPage(host),
        () => undefined,
      );
      return () => {
        // Forgetting the cards matters as much as stopping: a later mount that met the same
        // elements would otherwise take them for observed and start nothing.
        observed?.stop();
        observed = undefined;
      };
    },
    refresh: mountFinder,
  };
}
