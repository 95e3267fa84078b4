const inputsWithoutText = new Set([
  'range',
  'checkbox',
  'radio',
  'button',
  'submit',
  'reset',
  'file',
  'color',
  'hidden',
]);

/** True for everything that brings up the on-screen keyboard. */
export function isTextFieldElement(element: unknown): element is HTMLElement {
  if (element instanceof HTMLTextAreaElement) return true;
  if (element instanceof HTMLInputElement) return !inputsWithoutText.has(element.type);
  return element instanceof HTMLElement && element.getAttribute('contenteditable') === 'true';
}

/** Brings the field that is being typed in back into sight. The editor looks after its own fields. */
export function scrollFocusedFieldAboveKeyboard(): void {
  const field = document.activeElement;
  if (!isTextFieldElement(field) || field.closest('#editor')) return;
  requestAnimationFrame(() => {
    if (document.activeElement === field) field.scrollIntoView({ block: 'center', behavior: 'smooth' });
  });
}

/** By then the on-screen keyboard has begun to open. */
const KEYBOARD_MS = 120;

export function installKeyboardScroll(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (isTextFieldElement(target) && !target.closest('#editor')) {
      setTimeout(scrollFocusedFieldAboveKeyboard, KEYBOARD_MS);
    }
  });
  window.visualViewport?.addEventListener('resize', scrollFocusedFieldAboveKeyboard);
}
