// What markup last said about an element, so that a patch can tell the changes of the markup from those of a person.

/** The markup that an element was last patched with, for as long as nothing else has written into it. */
export const writtenMarkup = new WeakMap<Element, string>();

/** Whether the markup last wanted a fold open. */
export const writtenOpen = new WeakMap<Element, boolean>();

/** Notes that the content of an element changes, and with it that of all around it which isn't patched by itself. */
export function forgetMarkup(element: Element): void {
  for (let around: Element | null = element; around; around = around.parentElement) {
    writtenMarkup.delete(around);
    if (around.hasAttribute('data-own')) return;
  }
}

/** Notes how the folds stand in content that markup has just made. */
export function noteFolds(content: ParentNode): void {
  for (const fold of content.querySelectorAll('details')) writtenOpen.set(fold, fold.open);
}
