/** True for everything that brings up the on-screen keyboard. */
export function isTextFieldElement(element: unknown): element is HTMLElement {
  return element instanceof HTMLElement && element.matches(':read-write:not(:disabled)');
}
