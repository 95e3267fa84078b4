import { messageOf } from '../shared/text';
import { isPlannedClip } from './cards/fill-in';
import { settle } from './core/changed';
import type { EditorState } from './core/state';

// Storing the open project: when the creator asks for it, when their hands rest, and before the app may end.

/** Stores `p`, and tells why a collected range stayed as it was. */
export async function persist(editor: EditorState): Promise<void> {
  // Its owner would take the cards and defaults that come along for an edit.
  if (isPlannedClip(editor) && !hasChanges(editor)) return;
  const refusal = await store(editor);
  if (refusal) editor.toast(refusal);
}

/**
 * Stores the project. Answers why the collected range stayed as it was: one that can't be taken doesn't keep the rest
 * from being stored.
 */
async function store(editor: EditorState): Promise<string | undefined> {
  const { p } = editor;
  const refusal = settle(editor);
  if (!p.title?.trim()) p.title = '제목 없는 쇼츠';
  // What changes while it is being stored is still to be stored.
  const stored = JSON.stringify(p);
  await editor.save(p);
  editor.lastSaved = stored;
  editor.lastKept = undefined;
  editor.updateVisualSoon();
  return refusal;
}

/** Stores what is done until now, because the app may end without a word. Fails as `save` does. */
export async function storeUnasked(editor: EditorState): Promise<void> {
  const { context, closing, abort, p } = editor;
  if (closing || abort.signal.aborted) return;
  const isChanged = hasChanges(editor);
  if (!context.keep) {
    if (isChanged) await store(editor);
    return;
  }
  // What was kept and changed back is to be kept as it is now.
  if (!isChanged && !editor.lastKept) return;
  settle(editor);
  const kept = JSON.stringify(p);
  if (kept === editor.lastKept) return;
  await context.keep(p);
  editor.lastKept = kept;
}

/** Milliseconds without a touch or a key after which the work is stored. */
const REST = 300;
/** The same where the owner keeps it apart: a batch job is written whole then, and that of a long talk holds up the next touch. */
const LONG_REST = 3000;

/** Answers what each touch and key calls, and what stores the work once they rest. */
export function storingAtRest(editor: EditorState): () => void {
  const { signal } = editor.abort;
  let rest: ReturnType<typeof setTimeout> | undefined;
  let hasFailed = false;
  signal.addEventListener('abort', () => clearTimeout(rest));
  const store = async () => {
    // A finger on the range isn't done yet, and an export has stored what it records.
    if (editor.trimBefore || editor.exporting) return;
    try {
      await storeUnasked(editor);
      hasFailed = false;
    } catch (error) {
      // Told once: who goes on regardless isn't to be disturbed at every touch.
      if (!hasFailed && !signal.aborted) editor.toast(messageOf(error, '작업을 보관하지 못했어요.'));
      hasFailed = true;
    }
  };
  return () => {
    clearTimeout(rest);
    if (!signal.aborted) rest = setTimeout(store, editor.context.keep ? LONG_REST : REST);
  };
}

/** Whether there is something to store. What was opened and left alone before its source was known isn't stored. */
export function hasChanges(editor: EditorState): boolean {
  editor.syncProjectRecState();
  const now = JSON.stringify(editor.p);
  return now !== editor.lastSaved && (editor.wasReady || now !== editor.openedAs);
}
