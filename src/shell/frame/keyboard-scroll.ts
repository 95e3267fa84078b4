import { isTextFieldElement } from '../../shared/text-field';

/** Brings the field that is being typed in back into sight. The editor looks after its own fields. */
export function scrollFocusedFieldAboveKeyboard(): void {
  const field = document.activeElement;
  if (!isTextFieldElement(field) || field.closest('#editor')) return;
  requestAnimationFrame(() => {
    if (document.activeElement === field) field.scrollIntoView({ block: 'center', behavior: 'smooth' });
  });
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
