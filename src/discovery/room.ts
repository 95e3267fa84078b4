/*
 * Offers discovery's services to the other rooms while the screens may still be unloaded. A
 * service reaches them either through `door.room?.services`, which does nothing until they are
 * loaded, or through `screens()`, which waits for them. Catalog updates arrive at `hearUpdate`,
 * which marks the shared `find` state and asks the screens, if loaded, to refresh. `start`
 * subscribes to updates and storage changes before it waits for the workflow room.
 */
import { receiveCatalogUpdates } from '../catalog/server/catalog-connection';
import type { CatalogUpdate } from '../catalog/server/catalog-sync';
import { isCatalogOnline } from '../catalog/server/current-server';
import type { DiscoveryServices } from '../model/neighbours';
import { type LazyRoom, type Room, type RoomHost, servicesOf, tellFailure } from '../shared/room';
import { whileHere } from '../shared/while-here';
import { appSearchItems, find } from './core/find-state';
import {
  CHANNELS_KEY,
  FEEDS_KEY,
  findFollowedChannelForRecord,
  followedVideos,
  INTEREST_KEYWORDS_KEY,
  purgeOwnFollowedChannels,
} from './core/followed-store';
import { enrichRecordWithCatalog, knownVideo, loadKnownVideos } from './core/known-videos';
import { applyVideoMetadata } from './core/video-metadata-ui';
import type { ScreenServices } from './screens';

/**
 * What of discovery runs from the start: the standing connection, and the lists that other rooms paint from. The page
 * and the sheets come with their route or their first control.
 */
export function discoveryRoom(host: RoomHost, door: LazyRoom<ScreenServices>): Room<DiscoveryServices> {
  const screens = () => servicesOf(door);

  function hearUpdate({ changed, metadataOnly, items }: CatalogUpdate): void {
    if (!changed) return;
    if (metadataOnly) {
      applyVideoMetadata(items);
      return;
    }
    if (isCatalogOnline()) find.connection = 'connected';
    // Set even when the screens are not loaded, because the call below is then skipped. The flag
    // stays in `find`, and the find page calls `retryPendingRefresh` when it mounts.
    find.isRefreshPending = true;
    host.toast(`영상 목록 ${changed}건을 업데이트했어요.`, { waits: true });
    door.room?.services?.refreshCatalogResults();
  }

  return {
    services: {
      appSearchItems,
      searchCountry: () => find.settings.country,
      loadKnownVideos,
      knownVideo,
      followedVideos: () => followedVideos(),
      enrichRecordWithCatalog,
      applyVideoMetadata,
      findFollowedChannelForRecord,
      purgeOwnFollowedChannels: () => purgeOwnFollowedChannels(host),
      repaintCopyrightReport: videoId => door.room?.services?.repaintCopyrightReport(videoId),
      openFreshSearch() {
        // Loaded screens open the search at once. Otherwise the page is navigated to first and the
        // search follows when the screens have come.
        if (door.room?.services) return door.room.services.openFreshSearch();
        // The page says that it is on its way.
        host.navigate('discover', { tabs: { findTab: 'search' } });
        void tellFailure(host, async () => (await whileHere(screens())).openFreshSearch());
      },
      youtubeApiSheet: async () => (await whileHere(screens())).youtubeApiSheet(),
      channelAddSheet: async prefill => (await screens()).channelAddSheet(prefill),
      followChannelFromVideoRecord: async (video, options) =>
        (await screens()).followChannelFromVideoRecord(video, options),
      openSimilarChannelsSheet: async seeds => (await screens()).openSimilarChannelsSheet(seeds),
    },
    async start() {
      receiveCatalogUpdates(hearUpdate);
      // Browsers send `storage` only to other documents of the same origin, so this repaints for
      // lists changed in another window.
      window.addEventListener('storage', ({ key }) => {
        if (key === CHANNELS_KEY || key === FEEDS_KEY || key === INTEREST_KEYWORDS_KEY) host.render();
      });
      await host.neighbours.load('workflow');
      purgeOwnFollowedChannels(host);
    },
  };
}
