import { isTextFieldElement } from '../../shared/text-field';

/**
 * Keeps a dialog above the on-screen keyboard, and the field that is typed in within sight. Phones lay the keyboard over
 * the page without telling it; the dialog leaves `--keyboard` pixels free below it.
 */
export function stayAboveKeyboard(dialog: HTMLDialogElement, signal: AbortSignal): void {
  const view = window.visualViewport;
  const follow = () => {
    // A page that is zoomed in sees less of itself too.
    const isZoomed = (view?.scale ?? 1) > 1.01;
    const covered = view && !isZoomed ? window.innerHeight - view.height - view.offsetTop : 0;
    dialog.style.setProperty('--keyboard', `${Math.max(0, Math.round(covered))}px`);
    const field = document.activeElement;
    if (isTextFieldElement(field) && dialog.contains(field)) field.scrollIntoView({ block: 'nearest' });
  };
  view?.addEventListener('resize', follow, { signal });
  view?.addEventListener('scroll', follow, { signal });
  follow();
}
