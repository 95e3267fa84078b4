import type { ToastOptions } from '../../shared/room';
import { state } from './state';

const SHOWN_MS = 3500;
/** The fade takes 200 ms. */
const WITHDRAWN_MS = 220;

/** What waits until the notice before it has been read. */
let news: string | undefined;

/** Shows a short notice above everything that is open: in place of the one before, or after it when it `waits`. */
export function toast(message: string, { waits = false }: ToastOptions = {}): void {
  const element = document.getElementById('toast');
  if (!element) return;
  if (waits && element.classList.contains('show')) {
    news = message;
    return;
  }
  clearTimeout(state.toastTimer);
  raise(element);
  element.textContent = message;
  tellReader(message);
  element.classList.add('show');
  state.toastTimer = setTimeout(() => {
    element.classList.remove('show');
    setTimeout(() => {
      if (element.classList.contains('show')) return;
      element.hidePopover?.();
      if (news) toast(news);
      news = undefined;
    }, WITHDRAWN_MS);
  }, SHOWN_MS);
}

/** Lifts the shown notice over a dialog that has just opened. */
export function raiseToast(): void {
  const element = document.getElementById('toast');
  if (element?.classList.contains('show')) raise(element);
}

/** A modal dialog silences all that is outside of it: a screen reader gets the notice inside. */
function tellReader(message: string): void {
  const dialog = [...document.querySelectorAll('dialog:modal')].at(-1);
  document.querySelector('output.unseen')?.remove();
  if (!dialog) return;
  const notice = document.createElement('output');
  notice.className = 'unseen';
  dialog.append(notice);
  // What is there from the beginning isn't read out.
  setTimeout(() => {
    notice.textContent = message;
  }, 100);
  setTimeout(() => notice.remove(), SHOWN_MS);
}

/** What is shown last stands on top, also over modal dialogs. */
function raise(element: HTMLElement): void {
  if (!element.showPopover) return;
  element.popover = 'manual';
  element.hidePopover();
  element.showPopover();
}
