import { type Markup, setMarkup } from '../../shared/html';
import type { EditorState } from '../core/state';

/** Lays a section over the whole editor, in place of the one before. Keys and screen readers can't leave it. */
export function coverEditor(editor: EditorState, className: string, content: Markup): HTMLElement {
  uncoverEditor(editor);
  const { dialog } = editor;
  const overlay = document.createElement('section');
  overlay.className = `export-overlay ${className}`;
  setMarkup(overlay, content);
  for (const region of dialog.children) region.toggleAttribute('inert', true);
  dialog.append(overlay);
  dialog.scrollTop = 0;
  overlay.querySelector('h2')?.focus();
  return overlay;
}

/** Takes away what lies over the editor. The focus goes on at the main button, from where the overlay came. */
export function uncoverEditor({ dialog, find }: EditorState): void {
  const overlay = find('.export-overlay');
  if (!overlay) return;
  overlay.remove();
  for (const region of dialog.children) region.toggleAttribute('inert', false);
  find('.editor-bottom [data-edit="export"]')?.focus({ preventScroll: true });
}
