import { state } from './state';

const SHOWN_MS = 3500;
/** The fade takes 200 ms. */
const WITHDRAWN_MS = 220;

/** Shows a short notice above everything that is open, in place of the one before. */
export function toast(message: string): void {
  clearTimeout(state.toastTimer);
  const element = document.getElementById('toast');
  if (!element) return;
  raise(element);
  element.textContent = message;
  element.classList.add('show');
  state.toastTimer = setTimeout(() => {
    element.classList.remove('show');
    setTimeout(() => {
      if (!element.classList.contains('show')) element.hidePopover?.();
    }, WITHDRAWN_MS);
  }, SHOWN_MS);
}

/** What is shown last stands on top, also over modal dialogs. */
function raise(element: HTMLElement): void {
  if (!element.showPopover) return;
  element.popover = 'manual';
  element.hidePopover();
  element.showPopover();
}
