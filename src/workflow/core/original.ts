import { resolveWorkflowSource } from '../../bridge/workflow-source';
import type { Project } from '../../model/project';
import type { WorkflowSource } from '../../model/workflow';
import { abortError } from '../../shared/abort';
import { claim } from '../../shared/window-lock';
import { changeDraft, watchDraft, workflowDraft } from './draft';
import { type DraftPatch, linkedProject } from './draft-data';
import type { WorkflowHost } from './workflow-host';

// The draft's original: finding it, and changing it together with the draft.

const MOVED_ON = '그 사이에 다른 영상을 선택했어요.';

export const workflowProject = (host: WorkflowHost): Project | undefined =>
  linkedProject(workflowDraft(), host.projects());

/** Finds the kept original of the draft's video and links it. It aborts when the draft has moved on meanwhile. */
export async function linkedWorkflowSource(host: WorkflowHost): Promise<WorkflowSource | undefined> {
  const isCurrent = watchDraft();
  const found = await resolveWorkflowSource(host.projects(), workflowDraft(), host.readVideo);
  if (!isCurrent()) throw abortError(MOVED_ON);
  if (found && found.project.id !== workflowDraft().projectId) changeDraft({ projectId: found.project.id });
  return found;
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

/** The end of the changes that are under way. This window's own claims would refuse one another. */
let queue: Promise<unknown> = Promise.resolve();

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
  const isCurrent = watchDraft();
  const changing = queue.then(async () => {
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
  queue = changing.catch(() => undefined);
  const { change, kept } = await changing;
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
