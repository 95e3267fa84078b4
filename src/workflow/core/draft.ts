import { watchLink } from '../../bridge/video-links';
import { draftFromProject } from '../../bridge/workflow-source';
import type { Project } from '../../model/project';
import type { WorkflowDraft } from '../../model/workflow';
import { durableSetting } from '../../shared/durable-setting';
import { isRecord } from '../../shared/text';
import { isOnVideoOf, normalizeDraft, videoFields, withoutOriginal, writtenAhead } from './draft-data';
import { originalPreview } from './previews';
import { changedSettings, type DraftPatch, settingsOf } from './shared-fields';

// The one draft. The shell reads and writes it too, before any room is loaded.

const stored = durableSetting('kovimbra-workflow-draft-v1', {
  empty: normalizeDraft({}),
  read: value => (isRecord(value) ? normalizeDraft(value) : undefined),
});

let draft: Readonly<WorkflowDraft> = stored.read();

/**
 * What the creator has chosen in this window since the draft got its video or its original, or lost it. Until anything
 * is, the window goes on with the others to their next video.
 */
let chosen: DraftPatch | undefined;

/** The store has refused a change, which is written again with the next one. */
let isRefused = false;

export const workflowDraft = (): Readonly<WorkflowDraft> => draft;

export const chosenFields = (): DraftPatch => chosen ?? {};

// To follow writes nothing: an idle window would bring back what the others have left.
stored.follow(theirs => {
  if (isRefused) return;
  const next = !chosen || isOnVideoOf(draft, theirs) ? theirs : { ...theirs, ...videoFields(draft) };
  // The launch of the editor would apply a link that is still being typed in another window.
  draft = { ...next, url: next.id === draft.id ? draft.url : next.url };
});

/** Hears of what another window has changed, once the draft has it. */
export const followDraft = stored.follow;

/**
 * Changes the draft at once. The promise confirms that it is kept; a change that the store refuses stays in force for
 * this run. Where another window has gone on to another video, a change of this one brings it back whole.
 */
export function changeDraft(patch: DraftPatch): Promise<void> {
  const before = draft;
  const after = { ...before, ...patch };
  draft = after;
  const isOther = after.id !== before.id || after.projectId !== before.projectId;
  const { headline = '', caption = '' } = chosenFields();
  // An original that is kept of the first video is linked a moment later, and may have texts of its own.
  const ahead = after.projectId ? {} : writtenAhead({ ...before, headline, caption });
  chosen = isOther ? ahead : { ...chosen, ...patch };
  const changed = isRefused ? after : patch;
  const ofVideo = videoFields(after);
  const isAboutVideo = Object.keys(changed).some(field => field in ofVideo);
  const kept = stored.change(theirs => ({
    ...theirs,
    ...(isAboutVideo && !isOnVideoOf(before, theirs) && ofVideo),
    ...changed,
  }));
  kept.then(
    () => {
      if (changed === after) isRefused = false;
    },
    () => {
      isRefused = true;
    },
  );
  return kept;
}

/** The choice of a file project's video, with the project as its original. */
export function selectionOf(project: Project): DraftPatch {
  const { projectId, id, title } = draftFromProject(draft, project);
  // Every launch applies the link again, and an empty one would drop the video.
  return { projectId, id, title, url: id && watchLink(id) };
}

/** Makes the project that opens in the editor the draft's original. */
export function takeOverProject(project: Project): void {
  void changeDraft({ ...selectionOf(project), ...settingsOf(project), chosenStyle: '' });
}

/** Whether another window has gone on to the next video, so that this one's is no longer stored. */
const isLeftBehind = () => !isRefused && !isOnVideoOf(draft, stored.read());

/**
 * Takes over what this window's editor has changed, if that has the draft's original open. The rest may have been chosen
 * in another window meanwhile.
 */
export function takeOverEdits(project: Project, before?: Project): void {
  if (project.id !== draft.projectId) return;
  // The project has the edits too, so they needn't bring the draft back from the next video.
  if (isLeftBehind()) followOriginal(project, before);
  else void changeDraft(changedSettings(project, before));
}

/**
 * Shows what has become of the draft's original, and stores nothing. Without a file that was deleted, and without a video
 * of the site, nothing is left that this window would stay with.
 */
export function followOriginal(original: Project | undefined, before?: Project): void {
  if (original) draft = { ...draft, ...changedSettings(original, before) };
  else if (!draft.id) {
    chosen = undefined;
    draft = stored.read();
  }
}

/** Lets go of a project that is being deleted, also where only another window's draft has it. */
export function forgetProject(id: string): void {
  const isOriginal = id === draft.projectId;
  if (isOriginal && !isLeftBehind()) void changeDraft(withoutOriginal(draft));
  else if (id === stored.read().projectId) void stored.change(theirs => ({ ...theirs, ...withoutOriginal(theirs) }));
  else if (isOriginal) followOriginal(undefined);
  if (originalPreview.addressOf(id)) originalPreview.clear();
}
