import { settle } from '../core/changed';
import type { Editable, EditorContext } from '../core/context';
import type { EditorState } from '../core/state';
import { ensureAllWaveRecCopies } from './card-copy';

// Looking is no edit, by two rules:
// 1. What the editor fills in by itself goes through `fillIn`. It is stored with the next edit and never causes a save.
// 2. Of a planned clip it fills in nothing that shows in the video.

/** A clip of a batch job or a scene of a ranking. Its range and texts are chosen, and a finished file may hang on them. */
export function isPlannedClip({ p, context }: { p: Editable; context: EditorContext }): boolean {
  return context.exportOwner?.kind === 'batch-clip' || Boolean(context.applyToScene) || p.status !== undefined;
}

/** Makes a change that is no edit: a project that counted as stored still does, unless the session `storesFillings`. */
export function fillIn(editor: EditorState, change: () => void): void {
  editor.syncProjectRecState();
  const wasStored = JSON.stringify(editor.p) === editor.lastSaved;
  change();
  // What follows from the change belongs to it: left for later, it would pass for an edit.
  ensureAllWaveRecCopies(editor);
  settle(editor);
  if (wasStored && !editor.storesFillings) editor.lastSaved = JSON.stringify(editor.p);
}
