import { watchLink } from '../../bridge/video-links';
import { draftFromProject } from '../../bridge/workflow-source';
import type { Project } from '../../model/project';
import type { WorkflowDraft } from '../../model/workflow';
import { durableSetting } from '../../shared/durable-setting';
import { isRecord } from '../../shared/text';
import { isOnVideoOf, normalizeDraft, videoFields } from './draft-data';
import { originalPreview } from './previews';
import { cleared, type DraftPatch, settingsOf } from './shared-fields';

// The one draft. The shell reads and writes it too, before any room is loaded.

const stored = durableSetting('kovimbra-workflow-draft-v1', {
  empty: normalizeDraft({}),
  read: value => (isRecord(value) ? normalizeDraft(value) : undefined),
});

let draft: WorkflowDraft = { ...stored.read() };

/** This window has changed the draft, and so stays with its video when another one goes on to the next. */
let isOwn = false;

/** The store has refused a change, which is written again with the next one. */
let isRefused = false;

/** What the creator has chosen since the draft got its video or its original, or lost it. */
let chosen: DraftPatch = {};

export const workflowDraft = (): Readonly<WorkflowDraft> => draft;

export const chosenFields = (): DraftPatch => chosen;

stored.follow(theirs => {
  if (isRefused) return;
  const next = !isOwn || isOnVideoOf(draft, theirs) ? theirs : { ...theirs, ...videoFields(draft) };
  const gone = Object.keys(draft).map(field => [field, undefined]);
  Object.assign(draft, Object.fromEntries(gone), next);
});

/** Hears of what another window has changed, once the draft has it. */
export const followDraft = stored.follow;

/**
 * Changes the draft in place, at once. The promise confirms that it is kept; a change that the store refuses stays in
 * force for this run. Where another window has gone on to another video, a change of this one brings it back whole.
 */
export function changeDraft(patch: DraftPatch): Promise<void> {
  const before = { ...draft };
  Object.assign(draft, patch);
  const isOther = draft.id !== before.id || draft.projectId !== before.projectId;
  chosen = isOther ? {} : { ...chosen, ...patch };
  const all = { ...draft };
  const changed = isRefused ? all : patch;
  const ofVideo = videoFields(all);
  const isAboutVideo = Object.keys(changed).some(field => field in ofVideo);
  isOwn = true;
  const kept = stored.change(theirs => ({
    ...theirs,
    ...(isAboutVideo && !isOnVideoOf(before, theirs) && ofVideo),
    ...changed,
  }));
  kept.then(
    () => {
      if (changed === all) isRefused = false;
    },
    () => {
      isRefused = true;
    },
  );
  return kept;
}

/** Changes the draft and ends all that was waiting on it as it was. */
export function replaceDraft(patch: DraftPatch): Promise<void> {
  draft = { ...draft };
  return changeDraft(patch);
}

/** Answers a test for after a wait: whether the draft is still this one, and still shows the same video. */
export function watchDraft(): () => boolean {
  const watched = draft;
  const { id } = draft;
  return () => draft === watched && draft.id === id;
}

/** The choice of a file project's video, with the project as its original. */
export function selectionOf(project: Project): DraftPatch {
  const { projectId, id, title } = draftFromProject(draft, project);
  // Every launch applies the link again, and an empty one would drop the video.
  return { projectId, id, title, url: id && watchLink(id) };
}

/** Makes the project that opens in the editor the draft's original. */
export function takeOverProject(project: Project): void {
  void replaceDraft({ ...selectionOf(project), ...settingsOf(project) });
}

/** Makes the draft follow a project that was edited, if that is its original. */
export function followProject(project: Project): void {
  if (project.id === draft.projectId) void changeDraft(settingsOf(project));
}

/** Lets go of a project that is being deleted. One that belongs to no video of the site takes its title and texts along. */
export function forgetProject(id: string): void {
  if (id === draft.projectId)
    void changeDraft({ projectId: '', ...(!draft.id && { title: '', ...cleared('text', 'effect') }) });
  if (originalPreview.addressOf(id)) originalPreview.clear();
}
