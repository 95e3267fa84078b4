/*
 * Gives the shell the ranking page and the services through which other rooms reach saved
 * rankings. Page and services meet in one variable, the seed: opening a saved ranking sets it and
 * then navigates, and the mount that follows takes it and passes it to the studio as its first
 * draft. The studio and the neighbouring rooms are loaded only when they are needed, so that
 * building this room stays cheap.
 */
import type { RankingServices } from '../model/neighbours';
import { html, partOf, setMarkup } from '../shared/html';
import { icon } from '../shared/icons';
import type { Room, RoomHost } from '../shared/room';
import { messageOf } from '../shared/text';
import type { RankingContext } from './core/state';
import { draftBehindOutput, rankingDraftForExport, rankingOutputProject } from './model/output-data';
import { rankingLoadSource, rankingProjects, rankingSavedMediaIds, rankingSavedOutput } from './store/ranking-store';

const ROUTE = 'ranking-shorts';

const opening = html`<p class="loading" role="status">쇼츠 베스트 컷 스튜디오를 여는 중…</p>`;

/** The ranking studio's page, and what the other rooms ask about saved rankings. */
export function rankingRoom(host: RoomHost): Room<RankingServices> {
  /** What answers the draft on which the studio opens next. */
  let rankingSeed: RankingContext['initialProject'];

  async function mount(main: HTMLElement, signal: AbortSignal): Promise<undefined> {
    const place = partOf(main, '#ranking-host');
    // The seed is taken and cleared before anything is awaited, so that it serves one mount. A
    // later plain visit to the page then starts without it.
    const initialProject = rankingSeed;
    rankingSeed = undefined;
    setMarkup(place, opening);
    // The loading line stands until the studio has been imported and mounted. After a failure the
    // seed goes back only if no newer one was set in the meantime, and not at all if the mount was
    // aborted.
    try {
      const { mountRankingStudio } = await import('./studio/mount');
      await mountRankingStudio(place, { ...studioContext(host), initialProject }, signal);
    } catch (cause) {
      // Another try opens the same draft.
      if (!signal.aborted) rankingSeed ??= initialProject;
      throw new Error(messageOf(cause, '쇼츠 베스트 컷 스튜디오를 열지 못했어요.'), { cause });
    }
  }

  return {
    pages: { [ROUTE]: { nav: ROUTE, view: () => html`<div id="ranking-host" data-own></div>`, mount } },
    services: {
      rankingSavedMediaIds,
      rankingSavedOutput,
      rankingLoadSource,
      saveStoredRanking: async (...save) => (await import('./core/output-save')).saveStoredRanking(...save),
      // Undefined when no output was saved for this video.
      async rankingUploadProject(video) {
        const output = await rankingSavedOutput(video);
        return output && rankingOutputProject(output);
      },
      // Answers false, without leaving the current page, when the video has no saved output.
      async openSavedRanking(video, { fresh = false } = {}) {
        const output = await rankingSavedOutput(video);
        if (!output) return false;
        // The seed is a function, so the drafts are read when the studio asks for them and not at
        // the time of the click. It must be set before navigating, because mounting is what takes
        // it.
        rankingSeed = async () =>
          fresh
            ? rankingDraftForExport(output, undefined, { fresh })
            : draftBehindOutput(output, await rankingProjects());
        host.closeSheet();
        // Without a remount, a studio that is already on the page would not pick up the seed.
        host.navigate(ROUTE, { remount: true });
        return true;
      },
    },
  };
}

function studioContext({ neighbours, toast }: RoomHost): RankingContext {
  // Each of these asks for its room at the call, so a studio that never lists batches never loads
  // the batch room.
  const library = () => neighbours.load('library');
  const batch = () => neighbours.load('batch');
  const workflow = () => neighbours.load('workflow');
  return {
    toast,
    allCatalog: async () => (await import('../catalog/catalog-store')).allCatalog(),
    savedLinks: async () => (await (await library()).loadSourceLibrary()).bookmarks,
    listOriginals: async () => (await library()).originalSourceAccess().listOriginals(),
    readOriginal: async id => (await library()).originalSourceAccess().readOriginal(id),
    listBatches: async () => (await batch()).listBatches(),
    loadBatchSource: async id => (await batch()).loadBatchSource(id),
    onOutput: async (...video) => (await workflow()).callbacks.onOutput(...video),
    async onRendered(...video) {
      await (await workflow()).syncWorkflowOutput(...video);
    },
    onSavedVideos: async () => (await library()).openSavedSources('finished'),
    async onWatch({ blob, name }) {
      const { openVideoViewer } = await import('../dialogs/video-viewer');
      openVideoViewer({ source: blob, title: name, icon, toast });
    },
  };
}
