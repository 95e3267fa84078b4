import { watchLink } from '../../bridge/video-links';
import { draftFromProject } from '../../bridge/workflow-source';
import type { Project } from '../../model/project';
import type { WorkflowDraft } from '../../model/workflow';
import { readSetting, writeSetting } from '../../shared/settings';
import { type DraftPatch, following, normalizeDraft, settingsOf } from './draft-data';
import { originalPreview } from './previews';

// The one draft. The shell reads and writes it too, before any room is loaded.

const DRAFT_KEY = 'kovimbra-workflow-draft-v1';

let draft = normalizeDraft(readSetting(DRAFT_KEY));

export const workflowDraft = (): Readonly<WorkflowDraft> => draft;

/** When the store refuses, the draft in memory stays in force. */
const saveWorkflowDraft = () => writeSetting(DRAFT_KEY, draft);

/** Changes the draft in place and stores it. */
export function changeDraft(patch: DraftPatch): void {
  Object.assign(draft, patch);
  saveWorkflowDraft();
}

/** Puts another draft in its place, which ends all that was waiting on the old one. */
export function replaceDraft(next: WorkflowDraft): void {
  draft = next;
  saveWorkflowDraft();
}

/** Answers a test for after a wait: whether the draft is still this one, and still shows the same video. */
export function watchDraft(): () => boolean {
  const watched = draft;
  const { id } = draft;
  return () => draft === watched && draft.id === id;
}

/** The draft with a file project as its original. */
export function draftOn(project: Project): WorkflowDraft {
  const next = draftFromProject(draft, project);
  // Every launch applies the link again, and an empty one would drop the video.
  return { ...next, url: next.id && watchLink(next.id) };
}

/** Makes the project that opens in the editor the draft's original. */
export function takeOverProject(project: Project): void {
  replaceDraft({ ...draftOn(project), ...settingsOf(draft, project) });
}

/** Makes the draft follow a project that was edited, if that is its original. */
export function followProject(project: Project): void {
  if (project.id === draft.projectId) changeDraft(following(draft, project));
}

/** Lets go of a project that is being deleted. */
export function forgetProject(id: string): void {
  if (id === draft.projectId) changeDraft({ projectId: '' });
  if (originalPreview.addressOf(id)) originalPreview.clear();
}
