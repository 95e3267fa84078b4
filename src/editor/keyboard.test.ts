/*
 * Checks how the keyboard code follows the focus and whom the undo keys belong to. Both tests open
 * a test editor as a dialog with one text field between tall blocks, then move the focus or send
 * key events, and look at the dialog's class, the field's place and the mocked calls.
 */
import { expect, test, vi } from 'vitest';
import './editor.css';
import { fieldFocus, listenToKeyboard } from './keyboard';
import { testEditor } from './testing';

function openWithField() {
  const editor = testEditor();
  Object.assign(editor, fieldFocus(editor));
  listenToKeyboard(editor);
  const controls = editor.find('.editor-controls');
  if (controls) {
    controls.innerHTML =
      '<p style="height:900px"></p><div class="headline-edit-card"><p>제목</p><input id="edit-headline" value="옛 제목"></div><input type="range"><button style="height:900px">끝</button>';
  }
  // scrollAboveKeyboard returns at once while the dialog is closed, so without this no class would
  // be set and nothing would scroll.
  editor.dialog.showModal();
  return editor;
}

test('a field that is typed in stands right under the header until the focus leaves it', async () => {
  const editor = openWithField();
  editor.focusEditorField('#edit-headline');
  const field = editor.find<HTMLInputElement>('#edit-headline');
  await expect.poll(() => document.activeElement).toBe(field);
  // The whole value is selected: three syllables and a space make 4.
  expect(field?.selectionEnd).toBe(4);
  const below = () =>
    Math.round(
      (editor.find('.headline-edit-card')?.getBoundingClientRect().top ?? 0) -
        (editor.find('.editor-header')?.getBoundingClientRect().bottom ?? 0),
    );
  // scrollAboveKeyboard aims 10 pixels below the header's lower edge.
  expect(below()).toBe(10);
  expect(editor.dialog.classList).toContain('keyboard-editing');

  editor.find('.editor-controls button')?.focus();
  // The class goes 120 ms after the focus has left, hence the polling.
  await expect.poll(() => editor.dialog.className).not.toContain('keyboard-editing');
  editor.find('[type="range"]')?.focus();
  expect(editor.dialog.className).not.toContain('keyboard-editing');

  const enter = (init: KeyboardEventInit) =>
    field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, ...init }));
  field?.focus();
  // An Enter that only completes a composed syllable must not end the typing.
  enter({ isComposing: true });
  expect(editor.dialog.classList).toContain('keyboard-editing');
  enter({});
  expect(editor.dialog.className).not.toContain('keyboard-editing');
});

test('the keys of undo belong to a field while it has them, and to the cut otherwise', () => {
  const editor = openWithField();
  const press = (selector: string, init: KeyboardEventInit) =>
    editor.find(selector)?.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...init }));
  press('#edit-headline', { key: 'z', ctrlKey: true });
  press('button', { key: 'z' });
  expect(editor.restoreTrimEdit).not.toHaveBeenCalled();
  press('button', { key: 'z', ctrlKey: true });
  // With shift the key arrives as a capital Z, which has to count as z.
  press('button', { key: 'Z', metaKey: true, shiftKey: true });
  press('button', { key: 'y', ctrlKey: true });
  expect(vi.mocked(editor.restoreTrimEdit).mock.calls).toEqual([['undo'], ['redo'], ['redo']]);
});
