import type { LibraryServices } from '../model/neighbours';
import { html } from '../shared/html';
import { patchMarkup } from '../shared/patch';
import { onAction, onHook, type Page, type Room, type RoomHost, type Rows } from '../shared/room';
import { originalSourceAccess } from './core/original-access';
import { toggleSavedSource } from './core/save-button';
import { openSavedSources, showMoreLinks, switchSavedTab, switchWorkTab } from './core/saved-view';
import { excludeSource, loadSourceLibrary, setSourceTemplate, updateSourceBookmarkMeta } from './core/source-store';
import {
  copyrightReportCache,
  findKnownVideoRecord,
  initializeSources,
  loadKnownVideos,
  savedSources,
  sources,
  withSources,
} from './core/sources';

type Screens = typeof import('./screens');

let screens: Screens | undefined;

async function loadScreens(): Promise<Screens> {
  screens ??= await import('./screens');
  return screens;
}

const loadLookup = () => import('./exclusions/copyright-lookup');

/** Saved links, exclusions and finished videos. The links are read at once; the screens come when they are needed. */
export function libraryRoom(host: RoomHost): Room<LibraryServices> {
  return { pages: { saved: savedPage(host) }, services: services(host), ...rows(host) };
}

function savedPage(host: RoomHost): Page {
  return {
    nav: 'discover',
    view: () => screens?.savedPage(host) ?? html`<p class="loading" role="status">화면을 여는 중…</p>`,
    async mount(main, signal) {
      const { savedPage, mountSavedVideos } = await loadScreens();
      await sources.ready;
      if (signal.aborted) return undefined;
      patchMarkup(main, savedPage(host));
      const videos = main.querySelector<HTMLElement>('#finished-videos');
      if (videos) await mountSavedVideos(host, videos, signal);
      else void loadKnownVideos(host).then(host.render);
      return undefined;
    },
    refresh: () => screens?.repaintSavedVideos(),
  };
}

function services(host: RoomHost): LibraryServices {
  return {
    sourceReady: initializeSources(host),
    savedSources: () => savedSources(host),
    sourceDisplay: () => sources.display,
    loadSourceLibrary: () => sources.ready.then(loadSourceLibrary),
    toggleSavedSource: (video, button) => toggleSavedSource(host, video, button),
    excludeSource: video => withSources(() => excludeSource(video)),
    setSourceTemplate: (id, templateId) => withSources(() => setSourceTemplate(id, templateId)),
    updateSourceBookmarkMeta: (id, patch) => withSources(() => updateSourceBookmarkMeta(id, patch)),
    findKnownVideoRecord: idOrLink => findKnownVideoRecord(host, idOrLink),
    copyrightReportCache,
    fetchCopyrightReport: async (...check) => (await loadLookup()).fetchCopyrightReport(host, ...check),
    scheduleAutoCopyrightCheck: (...checks) =>
      void loadLookup().then(lookup => lookup.scheduleAutoCopyrightCheck(host, ...checks), console.warn),
    openSavedSources: (tab, from) => openSavedSources(host, tab, from),
    createYoutube: async (id, title) => (await loadScreens()).createYoutube(host, id, title),
    mountSavedVideos: async (root, signal) => (await loadScreens()).mountSavedVideos(host, root, signal),
    repaintSavedVideos: () => screens?.repaintSavedVideos(),
    showSavedVideo: async video => (await loadScreens()).showSavedVideo(host, video),
    originalSourceAccess: () => originalSourceAccess(host),
  };
}

function rows(host: RoomHost): Rows {
  /** What a row runs: a function of the screens. A second tap while they are on their way is the same press. */
  function later<Given extends unknown[]>(pick: (screens: Screens) => (host: RoomHost, ...given: Given) => unknown) {
    let isWaiting = false;
    return async (...given: Given) => {
      if (isWaiting) return;
      isWaiting = true;
      const loaded = screens ?? (await loadScreens().catch(notLoaded));
      isWaiting = false;
      if (loaded) await pick(loaded)(host, ...given);
    };
  }
  const notLoaded = () => host.toast('화면을 불러오지 못했어요. 인터넷 연결을 확인하고 다시 시도해주세요.');
  type Picker<Given extends unknown[]> = Parameters<typeof later<Given>>[0];
  const hook = (attribute: `data-${string}`, pick: Picker<[string, HTMLElement]>) => onHook(attribute, later(pick));
  const action = (word: string, pick: Picker<[HTMLElement]>) => onAction(word, later(pick));
  const form = (id: string, pick: Picker<[HTMLFormElement, FormData]>) => ({ form: id, run: later(pick) });
  const field = (selector: string, pick: Picker<[HTMLInputElement]>) => ({ field: selector, run: later(pick) });

  return {
    clicks: [
      onHook('data-home-saved-tab', tab => openSavedSources(host, tab)),
      onHook('data-saved-library-tab', (tab, button) => switchSavedTab(host, tab, button)),
      onHook('data-work-tab', tab => switchWorkTab(host, tab)),

      // Saved links
      onAction('source-more', () => showMoreLinks(host)),
      hook('data-bookmark-watch', ui => ui.watchOnSite),
      hook('data-source-follow-channel', ui => ui.followChannel),
      hook('data-source-similar-channels', ui => ui.findSimilarChannels),
      action('saved-all-similar-channels', ui => ui.findAllSimilarChannels),
      hook('data-source-copy', ui => ui.copyLink),
      hook('data-source-template', ui => ui.savedTemplateSheet),
      hook('data-source-template-set', ui => ui.chooseTemplate),
      hook('data-source-shorts', ui => ui.makeShorts),
      hook('data-source-edit', ui => ui.editMemo),
      hook('data-source-delete', ui => ui.askToDeleteLink),
      hook('data-source-confirm-delete', ui => ui.deleteLink),
      action('clear-saved-links', ui => ui.askToClearLinks),
      action('confirm-clear-saved-links', ui => ui.clearLinks),

      // Importing links
      action('source-import', ui => ui.sourceImportSheet),
      action('workflow-import', ui => ui.workflowImportSheet),
      action('source-pick-file', ui => ui.pickSourceFile),
      action('source-open-takeout', ui => ui.openDataExport),
      action('source-import-commit', ui => ui.commitImport),

      // Exclusions and the copyright check
      action('source-exclusions', ui => ui.sourceExclusionsSheet),
      action('source-exclusions-more', ui => ui.showMoreExclusions),
      hook('data-source-unexclude', ui => ui.liftExclusion),
      hook('data-copyright-check-id', ui => ui.checkRow),
      hook('data-copyright-exclude', ui => ui.excludeReportedVideo),
      hook('data-copyright-refresh', ui => ui.checkPrecisely),
      hook('data-exclusion-delete-downloaded', ui => ui.deleteOriginal),
      action('exclusion-delete-all-downloaded', ui => ui.deleteAllOriginals),

      // Finished videos
      hook('data-completed-type', ui => ui.filterVideos),
      action('refresh-videos', ui => ui.reloadSavedVideos),
      action('more-videos', ui => ui.showMoreVideos),
      action('saved-import-folder-video', ui => ui.importFolderVideosToSaved),
      hook('data-saved-video', ui => ui.video.play),
      hook('data-saved-video-original', ui => ui.video.showOriginals),
      hook('data-original-inspect', ui => ui.inspectOriginalAction),
      hook('data-saved-video-calendar', ui => ui.video.schedule),
      hook('data-saved-video-edit', ui => ui.video.edit),
      hook('data-saved-video-captions', ui => ui.video.editCaptions),
      hook('data-saved-video-replan', ui => ui.video.replan),
      hook('data-saved-video-download', ui => ui.video.askToDownload),
      hook('data-confirm-video-download', ui => ui.video.download),
      hook('data-saved-video-delete', ui => ui.video.askToDelete),
      hook('data-saved-video-confirm-delete', ui => ui.video.remove),
      action('clear-saved-videos', ui => ui.askToClearVideos),
      action('confirm-clear-saved-videos', ui => ui.clearVideos),

      // To the upload step
      action('upload-pick-saved', ui => ui.uploadPickSavedSheet),
      hook('data-saved-video-upload', ui => ui.video.upload),
      hook('data-upload-choose-saved', ui => ui.video.upload),
      hook('data-source-upload', ui => ui.sendSavedSourceToUpload),
      hook('data-upload-choose-source', ui => ui.sendSavedSourceToUpload),
    ],
    forms: [
      form('youtube-project-form', ui => ui.saveLinkMemo),
      form('source-playlist-form', ui => ui.readPlaylistForm),
      form('source-text-form', ui => ui.readTextForm),
      form('source-exclude-form', ui => ui.excludeTypedLink),
      form('copyright-check-form', ui => ui.checkTypedLink),
    ],
    inputs: [
      field('#source-exclusion-search', ui => ui.searchExclusions),
      field('#copyright-check-url', ui => ui.checkAfterTyping),
      field('#source-exclusions [name="url"]', ui => ui.clearLinkError),
    ],
    changes: [
      field('#copyright-option-enabled', ui => ui.switchCheck),
      field('#copyright-option-hide-risky', ui => ui.switchHiding),
    ],
  };
}
