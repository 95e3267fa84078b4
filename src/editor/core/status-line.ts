import type { EditorState } from './state';

/** Tells how far long work on the texts is. It is a notice too, because the status line stands far down in one tab only. */
export function tellProgress(editor: EditorState, message: string): void {
  tellStatus(editor, message);
  if (!editor.abort.signal.aborted) editor.toast(message);
}

/** Writes the status line of the caption tab without painting the panel anew: somebody may be typing in it. */
export function tellStatus(editor: EditorState, message: string): void {
  editor.subtitleStatus = message;
  const line = editor.find('#subtitle-translation-status');
  if (line) line.textContent = message;
}
