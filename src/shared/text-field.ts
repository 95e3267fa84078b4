/** True for everything that brings up the on-screen keyboard. */
export function isTextFieldElement(element: unknown): element is HTMLElement {
  return element instanceof HTMLElement && element.matches(':read-write:not(:disabled)');
}

/** Puts the focus on an element that is no control, from which the next tab key goes on. Answers whether it took it. */
export function restFocusOn(element: HTMLElement): boolean {
  if (!element.hasAttribute('tabindex')) {
    element.tabIndex = -1;
    element.addEventListener('blur', () => document.hasFocus() && element.removeAttribute('tabindex'), { once: true });
  }
  element.focus({ preventScroll: true });
  return document.activeElement === element;
}
