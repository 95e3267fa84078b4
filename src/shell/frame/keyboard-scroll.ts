import { isTextFieldElement } from '../../shared/text-field';

/** Brings the field that is being typed in back into sight. The editor looks after its own fields. */
function scrollFocusedFieldAboveKeyboard(): void {
  const field = document.activeElement;
  if (!isTextFieldElement(field) || field.closest('#editor')) return;
  requestAnimationFrame(() => {
    if (document.activeElement !== field) return;
    if (field.isContentEditable) followCaret();
    else field.scrollIntoView({ block: 'center', behavior: 'smooth' });
  });
}

/** The share of the visible height, at its top and at its bottom, in which bars may cover a caret. */
const EDGE = 0.25;

/** A document is higher than the screen: what has to be in sight is its caret. */
function followCaret(): void {
  const selection = getSelection();
  if (!selection?.rangeCount) return;
  const range = selection.getRangeAt(0);
  // A caret in an empty line has no box of its own.
  const line = range.startContainer instanceof Element ? range.startContainer.getClientRects()[0] : undefined;
  const caret = range.getClientRects()[0] ?? line;
  if (!caret) return;
  const { offsetTop = 0, height = innerHeight } = window.visualViewport ?? {};
  const fromMiddle = caret.top + caret.height / 2 - (offsetTop + height / 2);
  if (Math.abs(fromMiddle) > (0.5 - EDGE) * height) window.scrollBy({ top: fromMiddle, behavior: 'smooth' });
}

/** Milliseconds after a focus by which the on-screen keyboard has begun to open. */
const KEYBOARD_MS = 120;

export function installKeyboardScroll(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (isTextFieldElement(target) && !target.closest('#editor')) {
      setTimeout(scrollFocusedFieldAboveKeyboard, KEYBOARD_MS);
    }
  });
  window.visualViewport?.addEventListener('resize', scrollFocusedFieldAboveKeyboard);
}
