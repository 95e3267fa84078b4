import { resolveWorkflowSource } from '../../bridge/workflow-source';
import type { Project } from '../../model/project';
import type { WorkflowSource } from '../../model/workflow';
import { abortError } from '../../shared/abort';
import { claim } from '../../shared/window-lock';
import { inChannelDesign, nextTemplate } from './channel-design';
import { changeDraft, chosenFields, selectionOf, workflowDraft } from './draft';
import { linkedProject, withVideo, writtenAhead } from './draft-data';
import { originalPreview } from './previews';
import { type DraftPatch, hasNews, linkedSettings, withDraft } from './shared-fields';
import type { WorkflowHost } from './workflow-host';

// The draft's original: finding it, and changing it together with the draft.

const MOVED_ON = '그 사이에 다른 영상을 선택했어요.';

export const workflowProject = (host: WorkflowHost): Project | undefined =>
  linkedProject(workflowDraft(), host.projects());

/**
 * Answers a test for after a wait: whether the draft still shows the same video. A first original may have come
 * meanwhile, but no other one.
 */
export function watchVideo(host: WorkflowHost): () => boolean {
  const { id } = workflowDraft();
  const originalId = () => workflowProject(host)?.id;
  const before = originalId();
  return () => workflowDraft().id === id && (!before || (originalId() ?? before) === before);
}

/** The end of what is under way with originals. This window's own claims would refuse one another. */
let queue: Promise<unknown> = Promise.resolve();

function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = queue.then(work);
  queue = result.catch(() => undefined);
  return result;
}

/**
 * Makes a project the draft's original, whichever way it was found. One that was worked on brings its own settings; a new
 * one takes the look of the draft, but nothing that belongs to another video.
 */
export function linkOriginal(host: WorkflowHost, project: Project, file?: Blob): Promise<void> {
  if (file) originalPreview.show(project.id, file);
  const draft = workflowDraft();
  if (project.id === workflowProject(host)?.id) return changeDraft({});
  const isSameVideo = draft.id !== '' && draft.id === project.sourceYoutubeId;
  const isAwaited = !workflowProject(host) && (isSameVideo || !draft.id);
  keepChoices(host);
  const patch = {
    ...(isSameVideo ? { projectId: project.id } : selectionOf(project)),
    ...nextTemplate(host, draft),
    chosenStyle: '',
    ...linkedSettings(draft, project, isAwaited ? chosenFields() : undefined),
  };
  const kept = changeDraft(patch);
  keepChoices(host);
  return kept;
}

/** Goes on to a video of the site, or to none with an empty id. `start` is what another video than the shown begins with. */
export function chooseVideo(host: WorkflowHost, id: string, title?: string, start?: DraftPatch): Promise<void> {
  const draft = workflowDraft();
  const patch = withVideo(draft, id, title);
  if (id === draft.id) return changeDraft(patch);
  keepChoices(host);
  const next = { ...patch, ...start, ...writtenAhead(draft) };
  return changeDraft({ ...next, ...nextTemplate(host, { ...draft, ...next }) });
}

/** Links the original that the app may keep of the chosen video. Without one, step 4 asks for it. */
export async function lookForOriginal(host: WorkflowHost): Promise<void> {
  if (workflowDraft().id && !workflowProject(host)) await linkedWorkflowSource(host).then(host.render, () => undefined);
}

/** Finds the kept original of the draft's video and links it. It aborts when the draft has moved on meanwhile. */
export function linkedWorkflowSource(host: WorkflowHost): Promise<WorkflowSource | undefined> {
  return inTurn(async () => {
    const isCurrent = watchVideo(host);
    const found = await resolveWorkflowSource(host.projects(), workflowDraft(), host.readVideo);
    if (!isCurrent()) throw abortError(MOVED_ON);
    if (found && found.project.id !== workflowDraft().projectId) await linkOriginal(host, found.project, found.blob);
    return found;
  });
}

/**
 * Saves into the original what only the draft has yet: texts that were typed, and what a new video took over. The draft
 * may go on to another video at once. What another window edits is left to that.
 */
export function keepChoices(host: WorkflowHost): void {
  const draft = workflowDraft();
  const original = workflowProject(host);
  const choose = (project: Project) => withDraft(inChannelDesign(host, project, draft.creatorChannelId), draft);
  if (original && hasNews(original, draft, choose(original)))
    changeProject(host, original.id, choose).catch(console.warn);
}

/** Changes a project while no editor has it open. It fails with the editor's sentence while one has. */
export function changeProject(host: WorkflowHost, id: string, change: (project: Project) => Project): Promise<void> {
  return inTurn(async () => {
    const release = await claim(`editor-${id}`);
    try {
      const project = host.projects().find(candidate => candidate.id === id);
      if (project) host.saveProject(change(project));
    } finally {
      release();
    }
  });
}

/** Tells why nothing can be made yet, and leads to the button that connects an original. */
export function pointToOriginal(host: WorkflowHost, sentence: string): void {
  host.toast(sentence);
  // Step 4 may only be on its way to the screen.
  requestAnimationFrame(() => {
    const button = document.getElementById('workflow-original-select');
    button?.focus({ preventScroll: true });
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    button?.scrollIntoView({ block: 'center', behavior: isCalm ? 'auto' : 'smooth' });
  });
}

/** Gives up the link to an original that can't be found, and asks for another. */
export function askForOriginal(host: WorkflowHost, sentence: string): void {
  changeDraft({ projectId: '' });
  host.render();
  pointToOriginal(host, sentence);
}

/** What one control changes. An absent part stays as it is. */
export interface Change {
  draft?: DraftPatch;
  /** The original as it is to be saved. */
  original?: Project;
}

/**
 * Changes the draft and its original together and paints the page; answers what `decide` did, once that is kept. While
 * another window edits the original, it fails with the editor's sentence and changes nothing. When the original can't be
 * stored, the draft keeps its change, and that is a failure unless `draftSuffices`.
 */
export async function changeWithOriginal<Decided extends Change>(
  host: WorkflowHost,
  decide: (original: Project | undefined) => Decided,
  { draftSuffices = false } = {},
): Promise<Decided> {
  const isCurrent = watchVideo(host);
  const { change, kept } = await inTurn(async () => {
    const linked = workflowProject(host);
    const release = linked && (await claim(`editor-${linked.id}`));
    try {
      const original = workflowProject(host);
      if (!isCurrent() || original?.id !== linked?.id) throw abortError(MOVED_ON);
      const change = decide(original);
      return { change, kept: commit(host, change, draftSuffices) };
    } finally {
      release?.();
    }
  });
  await Promise.all(kept);
  return change;
}

/** Answers what confirms the change. */
function commit(host: WorkflowHost, { draft, original }: Change, draftSuffices: boolean): unknown[] {
  const kept: unknown[] = [draft && changeDraft(draft)];
  try {
    // A save paints the page too.
    if (original) host.saveProject(original);
    else host.render();
    if (original && !draftSuffices) kept.push(host.projectsKept());
  } catch (error) {
    host.render();
    if (!draftSuffices) throw error;
  }
  return kept;
}
