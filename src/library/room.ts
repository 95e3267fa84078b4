import type { LibraryServices } from '../model/neighbours';
import { type LazyRoom, onHook, type Room, type RoomHost, servicesOf } from '../shared/room';
import { originalSourceAccess } from './core/original-access';
import { toggleSavedSource } from './core/save-button';
import { openSavedSources, switchSavedTab, switchWorkTab } from './core/saved-view';
import { excludeSource, loadSourceLibrary, setSourceTemplate, updateSourceBookmarkMeta } from './core/source-store';
import {
  copyrightReportCache,
  describeSource,
  findKnownVideoRecord,
  initializeSources,
  savedSources,
  sources,
  withSources,
} from './core/sources';
import type { ScreenServices } from './screens';

/**
 * A module is evaluated once however often it is imported, so later calls get the same instance.
 */
const loadLookup = () => import('./exclusions/copyright-lookup');

/**
 * Saved links, exclusions and finished videos. The links are read at once, because other rooms mark what is saved; the
 * page and the sheets come when they are first needed.
 */
export function libraryRoom(host: RoomHost, screens: LazyRoom<ScreenServices>): Room<LibraryServices> {
  return {
    clicks: [
      onHook('data-home-saved-tab', tab => openSavedSources(host, tab)),
      onHook('data-saved-library-tab', (tab, button) => switchSavedTab(host, tab, button)),
      onHook('data-work-tab', tab => switchWorkTab(host, tab)),
    ],
    services: {
      sourceReady: initializeSources(host),
      savedSources: () => savedSources(host),
      sourceDisplay: () => sources.display,
      // `sources.ready` is read at the call, and loading starts only after it has resolved.
      loadSourceLibrary: () => sources.ready.then(loadSourceLibrary),
      toggleSavedSource: (video, button) => toggleSavedSource(host, video, button),
      excludeSource: video => withSources(() => excludeSource(video)),
      setSourceTemplate: (id, templateId) => withSources(() => setSourceTemplate(id, templateId)),
      updateSourceBookmarkMeta: (id, patch) => withSources(() => updateSourceBookmarkMeta(id, patch)),
      findKnownVideoRecord: idOrLink => findKnownVideoRecord(host, idOrLink),
      describeSource: (id, title) => describeSource(host, id, title),
      copyrightReportCache,
      fetchCopyrightReport: async (...check) => (await loadLookup()).fetchCopyrightReport(host, ...check),
      // Nobody waits for this call. As the second argument of `then`, `console.warn` receives a
      // failed load of the module.
      scheduleAutoCopyrightCheck: (...checks) =>
        void loadLookup().then(lookup => lookup.scheduleAutoCopyrightCheck(host, ...checks), console.warn),
      openSavedSources: (tab, from) => openSavedSources(host, tab, from),
      originalSourceAccess: () => originalSourceAccess(host),
      createYoutube: async (id, title) => (await servicesOf(screens)).createYoutube(id, title),
      mountSavedVideos: async (root, signal) => (await servicesOf(screens)).mountSavedVideos(root, signal),
      // Looks at `screens.room` instead of calling `servicesOf`: while the screens aren't loaded
      // there is no list to repaint, and the call does nothing.
      repaintSavedVideos: () => screens.room?.services?.repaintSavedVideos(),
      showSavedVideo: async video => (await servicesOf(screens)).showSavedVideo(video),
    },
  };
}
