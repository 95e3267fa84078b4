import type { EditorState } from './state';

/** Makes a change that one step of undo takes back. It joins the step that is under way, if there is one. */
export function trimStep(editor: EditorState, change: () => void): void {
  const isPart = editor.trimBefore !== undefined;
  if (!isPart) editor.beginTrimEdit();
  try {
    change();
    // A project without subtitles goes back to none.
    if (editor.trimBefore && editor.p.subtitleCues) editor.trimBefore.subtitleCues ??= [];
  } finally {
    if (!isPart) editor.finishTrimEdit();
  }
}
