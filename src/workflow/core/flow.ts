import { linksIn, parseYoutube, youtubeVideoId } from '../../bridge/video-links';
import type { CatalogVideo } from '../../model/catalog-video';
import type { Route } from '../../model/navigation';
import type { RoomServices } from '../../model/neighbours';
import type { SavedSource } from '../../model/sources';
import { type NavigateOptions, tellFailure } from '../../shared/room';
import { workflowDraft } from './draft';
import { chooseVideo, lookForOriginal } from './original';
import type { WorkflowHost } from './workflow-host';

// The way from step to step, and the choice of the video.

/** The steps that have a page of this room. Step 5 is folded into the download step. */
const stepRoutes: Partial<Record<number, Route>> = {
  3: 'template-select',
  4: 'shorts-create',
  5: 'upload',
  6: 'upload',
};

/** Closes the sheet and goes to the top of a step; any other number leads home. */
export function goFlowStep(host: WorkflowHost, step: number | string, options?: NavigateOptions): void {
  host.closeSheet();
  const number = Number(step);
  if (number === 1) withRoom(host, 'discovery', room => room.openFreshSearch());
  else if (number === 2) withRoom(host, 'library', room => room.openSavedSources('links'));
  else {
    host.navigate(stepRoutes[number] ?? 'home', options);
    window.scrollTo(0, 0);
  }
}

/** Calls a room that is loaded in this very turn: only so does the history learn of the sheet that was just closed. */
function withRoom<Name extends keyof RoomServices>(
  host: WorkflowHost,
  name: Name,
  use: (room: RoomServices[Name]) => unknown,
): void {
  void tellFailure(host, async () => use(host.neighbours.ifLoaded(name) ?? (await host.neighbours.load(name))));
}

/** The class of the button that is the next step of its page. Home shows all steps at once, and so has none. */
export const accent = (host: WorkflowHost, isNext = true) => isNext && host.route() !== 'home' && 'next';

export const savedLinks = (host: WorkflowHost): readonly SavedSource[] =>
  host.neighbours.ifLoaded('library')?.savedSources() ?? [];

/** The video that a link, a bare id or a shared text with a link names. */
const videoIn = (text: string) => youtubeVideoId(text) ?? linksIn(text).map(parseYoutube).find(Boolean);

/** Makes the video of a link the draft's. Fails at once, with a sentence, when the text names none. */
export function applyWorkflowLink(host: WorkflowHost, value: string, allowEmpty = false): Promise<void> {
  const draft = workflowDraft();
  const id = allowEmpty && !value.trim() ? '' : videoIn(value);
  if (id === undefined) throw new Error('올바른 유튜브 영상 링크를 넣어주세요.');
  const title = (id === draft.id && draft.title) || savedLinks(host).find(link => link.id === id)?.title;
  const kept = chooseVideo(host, id, title);
  void lookForOriginal(host);
  return kept;
}

/** Takes over what stands in the link field, also when the creator hasn't applied it. */
export function applyTypedLink(host: WorkflowHost): void {
  void applyWorkflowLink(host, workflowDraft().url, true);
}

/** Makes a found video the draft's and goes to step 4. A record that names no video is ignored. */
export function workflowPickSource(host: WorkflowHost, video: Partial<CatalogVideo>): void {
  const id = youtubeVideoId(video.id) ?? youtubeVideoId(video.url);
  if (!id) return;
  void chooseVideo(host, id, video.title);
  void lookForOriginal(host);
  goFlowStep(host, 4);
}
