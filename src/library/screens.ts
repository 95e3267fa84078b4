/*
 * Connects the controls of the library's pages and sheets to the functions that carry them out,
 * and offers four services that `room.ts` passes on. Markup and handlers meet only through names:
 * an action, a `data-` attribute, a form id or a field selector. When such a control is used, its
 * row calls the function with the host first and then whatever the control gives. The saved page
 * itself is built by `page`, which draws the markup and afterwards fills in the part that needs
 * loading.
 */
import type { LibraryServices } from '../model/neighbours';
import { onAction, onHook, type Page, type Room, type RoomHost } from '../shared/room';
import { showMoreLinks } from './core/saved-view';
import { loadKnownVideos } from './core/sources';
import * as exclusions from './exclusions/exclusion-actions';
import { askToClearVideos, clearVideos } from './finished/delete-ui';
import { showSavedVideo } from './finished/edit';
import { importFolderVideosToSaved } from './finished/folder-import';
import { filterVideos, mountSavedVideos, reloadSavedVideos, repaintSavedVideos, showMoreVideos } from './finished/list';
import { inspectOriginalAction } from './finished/originals-ui';
import { uploadPickSavedSheet } from './finished/upload-ui';
import * as video from './finished/video-actions';
import * as imports from './links/import-ui';
import * as links from './links/link-actions';
import { createYoutube, saveLinkMemo } from './links/link-memo-ui';
import { savedPage } from './saved-page';

/** What the screens do for `room.ts`, which offers it to the other rooms. */
export type ScreenServices = Pick<
  LibraryServices,
  'createYoutube' | 'mountSavedVideos' | 'repaintSavedVideos' | 'showSavedVideo'
>;

/** The saved page and the sheets of the library. */
export function libraryScreens(host: RoomHost): Room<ScreenServices> {
  /** What a row runs: a function of the host and of what the control gives. */
  const run =
    <Given extends unknown[], Answer>(action: (host: RoomHost, ...given: Given) => Answer) =>
    (...given: Given) =>
      action(host, ...given);

  // `run` puts the host in front of the control's own arguments. A click on a button with
  // `data-source-copy="abc"` thus ends in `links.copyLink(host, 'abc', …)`. Functions entered
  // without `run`, such as `reloadSavedVideos` and `showMoreVideos`, get the arguments of the
  // control without the host, so wrapping them would shift their parameters. Two names may share a
  // function where the same step is offered in two places, as `data-source-upload` and
  // `data-upload-choose-source` do. A new button needs a row here, and its name must match the
  // markup exactly.
  return {
    pages: { saved: page(host) },
    services: {
      createYoutube: run(createYoutube),
      mountSavedVideos: run(mountSavedVideos),
      repaintSavedVideos,
      // The `async` arrow makes the answer a promise whatever `showSavedVideo` returns, and turns
      // an error thrown at once into a rejection.
      showSavedVideo: async finished => showSavedVideo(host, finished),
    },
    clicks: [
      // Saved links
      onAction('source-more', run(showMoreLinks)),
      onHook('data-bookmark-watch', run(links.watchOnSite)),
      onHook('data-source-follow-channel', run(links.followChannel)),
      onHook('data-source-similar-channels', run(links.findSimilarChannels)),
      onAction('saved-all-similar-channels', run(links.findAllSimilarChannels)),
      onHook('data-source-copy', run(links.copyLink)),
      onHook('data-source-template', run(links.savedTemplateSheet)),
      onHook('data-source-template-set', run(links.chooseTemplate)),
      onHook('data-source-shorts', run(links.makeShorts)),
      onHook('data-source-edit', run(links.editMemo)),
      onHook('data-source-delete', run(links.askToDeleteLink)),
      onHook('data-source-confirm-delete', run(links.deleteLink)),
      onAction('clear-saved-links', run(links.askToClearLinks)),
      onAction('confirm-clear-saved-links', run(links.clearLinks)),

      // Importing links
      onAction('source-import', run(imports.sourceImportSheet)),
      onAction('workflow-import', run(imports.workflowImportSheet)),
      onAction('source-pick-file', run(imports.pickSourceFile)),
      onAction('source-open-takeout', run(imports.openDataExport)),
      onAction('source-import-commit', run(imports.commitImport)),

      // Exclusions and the copyright check
      onAction('source-exclusions', run(exclusions.sourceExclusionsSheet)),
      onAction('source-exclusions-more', run(exclusions.showMoreExclusions)),
      onHook('data-source-unexclude', run(exclusions.liftExclusion)),
      onHook('data-copyright-check-id', run(exclusions.checkRow)),
      onHook('data-copyright-exclude', run(exclusions.excludeReportedVideo)),
      onHook('data-copyright-refresh', run(exclusions.checkPrecisely)),
      onHook('data-exclusion-delete-downloaded', run(exclusions.deleteOriginal)),
      onAction('exclusion-delete-all-downloaded', run(exclusions.deleteAllOriginals)),

      // Finished videos
      onHook('data-completed-type', run(filterVideos)),
      onAction('refresh-videos', reloadSavedVideos),
      onAction('more-videos', showMoreVideos),
      onAction('saved-import-folder-video', run(importFolderVideosToSaved)),
      onHook('data-saved-video', run(video.play)),
      onHook('data-saved-video-original', run(video.showOriginals)),
      onHook('data-original-inspect', run(inspectOriginalAction)),
      onHook('data-saved-video-calendar', run(video.schedule)),
      onHook('data-saved-video-edit', run(video.edit)),
      onHook('data-saved-video-captions', run(video.editCaptions)),
      onHook('data-saved-video-replan', run(video.replan)),
      onHook('data-saved-video-download', run(video.askToDownload)),
      onHook('data-confirm-video-download', run(video.download)),
      onHook('data-saved-video-delete', run(video.askToDelete)),
      onHook('data-saved-video-confirm-delete', run(video.remove)),
      onAction('clear-saved-videos', run(askToClearVideos)),
      onAction('confirm-clear-saved-videos', run(clearVideos)),

      // To the upload step
      onAction('upload-pick-saved', run(uploadPickSavedSheet)),
      onHook('data-saved-video-upload', run(video.upload)),
      onHook('data-upload-choose-saved', run(video.upload)),
      onHook('data-source-upload', run(links.sendSavedSourceToUpload)),
      onHook('data-upload-choose-source', run(links.sendSavedSourceToUpload)),
    ],
    forms: [
      { form: 'youtube-project-form', run: run(saveLinkMemo) },
      { form: 'source-playlist-form', run: run(imports.readPlaylistForm) },
      { form: 'source-text-form', run: run(imports.readTextForm) },
      { form: 'source-exclude-form', run: run(exclusions.excludeTypedLink) },
      { form: 'copyright-check-form', run: run(exclusions.checkTypedLink) },
    ],
    inputs: [
      { field: '#source-exclusion-search', run: run(exclusions.searchExclusions) },
      { field: '#copyright-check-url', run: run(exclusions.checkAfterTyping) },
      { field: '#source-exclusions [name="url"]', run: run(exclusions.clearLinkError) },
    ],
    changes: [
      { field: '#copyright-option-enabled', run: run(exclusions.switchCheck) },
      { field: '#copyright-option-hide-risky', run: run(exclusions.switchHiding) },
    ],
  };
}

/**
 * A `const` below its use is fine here: `libraryScreens` reads it only when it is called, after
 * the whole module has been evaluated.
 */
const page = (host: RoomHost): Page => ({
  nav: 'discover',
  // The markup is computed anew at each call, so it follows the tab and the `sources` of that
  // moment.
  view: () => savedPage(host),
  // Runs on the drawn page and does different work for each tab. It tells the tabs apart by the
  // markup, not by the state, so it depends on the id that `savedPage` gives the container.
  async mount(main, signal) {
    // Null on the links tab, since `savedPage` draws the container only in the panel of the
    // finished videos.
    const videos = main.querySelector<HTMLElement>('#finished-videos');
    // On the finished tab `mount` settles only after `mountSavedVideos` has, and the page's signal
    // is handed on to it. On the links tab the cards are already visible: the known videos load in
    // the background and the page is drawn again afterwards, so `mount` doesn't hold up anything
    // for them.
    if (videos) await mountSavedVideos(host, videos, signal);
    else void loadKnownVideos(host).then(host.render);
    // Whatever `mountSavedVideos` resolves to stays here; the caller gets no value on either tab.
    return undefined;
  },
  refresh: repaintSavedVideos,
});
