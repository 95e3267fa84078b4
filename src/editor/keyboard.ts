import { isTextFieldElement, restFocusOn } from '../shared/text-field';
import type { EditorState } from './core/state';

/**
 * The dialog's class while a text field has the focus: all but picture and field makes room for the on-screen keyboard.
 */
const TYPING = 'keyboard-editing';

/**
 * Milliseconds after which a field is brought into sight again: the keyboard opens over some time and moves the page
 * meanwhile.
 */
const SETTLING_MS = [130, 300];

const FIELD_CARDS = '.headline-edit-card, .reinterpretation-edit-card, .trim-rec-cue-row, .clock-level-box';

declare module './core/state' {
  interface EditorCalls extends FieldFocus {}
}

interface FieldFocus {
  /** Moves the creator to a text field, above the on-screen keyboard. */
  focusEditorField(selector: string): void;
}

/** The call that moves the creator to a text field, above the on-screen keyboard. */
export function fieldFocus(editor: EditorState): FieldFocus {
  return {
    focusEditorField(selector) {
      if (!editor.find(selector)) return;
      editor.dialog.classList.add(TYPING);
      requestAnimationFrame(() => {
        const field = editor.find(selector);
        if (!field || editor.abort.signal.aborted) return;
        scrollAboveKeyboard(editor, field);
        field.focus({ preventScroll: true });
        if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) field.select();
        keepAboveKeyboard(editor, field);
      });
    },
  };
}

/** Takes the focus from a text field, so that the keyboard goes. */
export function endTyping(editor: EditorState): void {
  clearTimers();
  editor.dialog.classList.remove(TYPING);
  const field = focusedField(editor);
  if (field && !(field.parentElement && restFocusOn(field.parentElement))) field.blur();
}

/** Follows the focus, and listens to the keys of undo and redo. */
export function listenToKeyboard(editor: EditorState): void {
  const { dialog, on } = editor;
  keepControlsClear(editor);
  on(dialog, 'focusin', () => {
    const field = focusedField(editor);
    if (field) keepAboveKeyboard(editor, field);
  });
  on(dialog, 'focusout', () => {
    later(editor, 120, () => {
      if (focusedField(editor) || !dialog.classList.contains(TYPING)) return;
      dialog.classList.remove(TYPING);
      // What had made room is back, and may stand over the control that was reached meanwhile.
      if (isOwn(editor, document.activeElement)) document.activeElement.scrollIntoView({ block: 'nearest' });
    });
  });
  if (window.visualViewport) {
    on(window.visualViewport, 'resize', () => {
      const field = focusedField(editor);
      if (field) scrollAboveKeyboard(editor, field);
    });
  }
  on(dialog, 'keydown', event => {
    const { key, target, ctrlKey, metaKey, shiftKey } = event;
    // A phone hides its keyboard at that key, and leaves the focus where it is.
    if (key === 'Enter' && !event.isComposing && focusedField(editor) instanceof HTMLInputElement) endTyping(editor);
    const letter = key.toLowerCase();
    if (!(ctrlKey || metaKey) || (letter !== 'z' && letter !== 'y')) return;
    if (!isOwn(editor, target) || target.closest('input, textarea, [contenteditable="true"]')) return;
    event.preventDefault();
    editor.restoreTrimEdit(letter === 'y' || shiftKey ? 'redo' : 'undo');
  });
}

/**
 * Tells the styles how high stage and main button are: they stand over the controls, and nothing that gets the focus
 * may come to rest under them.
 */
function keepControlsClear({ dialog, find, abort }: EditorState): void {
  const bars = { '--top-bar': find('.editor-top'), '--bottom-bar': find('.editor-bottom') };
  const observer = new ResizeObserver(() => {
    for (const [name, bar] of Object.entries(bars)) dialog.style.setProperty(name, `${bar?.offsetHeight ?? 0}px`);
  });
  for (const bar of Object.values(bars)) if (bar) observer.observe(bar);
  abort.signal.addEventListener('abort', () => observer.disconnect());
}

/** Whether an element is the editor's own. A dialog inside the editor looks after its fields and keys itself. */
function isOwn({ dialog }: EditorState, target: unknown): target is Element {
  return target instanceof Element && target.closest('dialog') === dialog;
}

/** The text field that can be typed in now. */
function focusedField(editor: EditorState): HTMLElement | undefined {
  const { activeElement: field } = document;
  return isTextFieldElement(field) && isOwn(editor, field) ? field : undefined;
}

function keepAboveKeyboard(editor: EditorState, field: HTMLElement): void {
  clearTimers();
  scrollAboveKeyboard(editor, field);
  for (const milliseconds of SETTLING_MS) {
    later(editor, milliseconds, () => {
      if (document.activeElement === field) scrollAboveKeyboard(editor, field);
    });
  }
}

function scrollAboveKeyboard({ dialog, find }: EditorState, field: HTMLElement): void {
  if (!dialog.open) return;
  dialog.classList.add(TYPING);
  const keyboard = Math.max(0, window.innerHeight - (window.visualViewport?.height ?? window.innerHeight));
  dialog.style.setProperty('--kb-inset', `${Math.round(Math.max(280, keyboard + 72))}px`);

  const card = field.closest(FIELD_CARDS) ?? field;
  const sheet = field.closest('.export-overlay.export-result');
  const host = sheet ?? dialog;
  if (host.scrollHeight <= host.clientHeight) {
    // On a wide screen the controls scroll by themselves, and a click shouldn't move what is in sight.
    card.scrollIntoView({ block: keyboard ? 'start' : 'nearest' });
    return;
  }
  const top = sheet
    ? sheet.getBoundingClientRect().top + 16
    : (find('.editor-header')?.getBoundingClientRect().bottom ?? 68) + 10;
  host.scrollTop += card.getBoundingClientRect().top - top;
}

/** The looks at the focus that are still to come. There is one keyboard, so one list serves every editor. */
const timers: ReturnType<typeof setTimeout>[] = [];

function later(editor: EditorState, milliseconds: number, run: () => void): void {
  timers.push(
    setTimeout(() => {
      if (!editor.abort.signal.aborted) run();
    }, milliseconds),
  );
}

function clearTimers(): void {
  for (const timer of timers.splice(0)) clearTimeout(timer);
}
