import { html, type Markup, setMarkup } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { SheetOptions } from '../../shared/room';
import { onBackdropClick } from './backdrop';
import { type SheetEntry, state } from './state';

/** The one sheet of the app, in which every secondary screen opens. */
export function sheetElement(): HTMLDialogElement {
  return document.getElementById('sheet') as HTMLDialogElement;
}

/** Shows a sheet. Over an open sheet that can be reopened it gets a back button that leads there. */
export function sheet(title: string, content: Markup, options: SheetOptions = {}): HTMLDialogElement {
  const element = sheetElement();
  const { currentSheetEntry: current } = state;
  // Also after a close in the same turn: whatever listened for the old content has not heard of the close yet.
  element.dispatchEvent(new Event('sheet-replace'));
  if (element.open) {
    const covers = !options.replace && !options.fromBack && current?.reopen && current.title !== title;
    if (covers) state.sheetStack.push(current);
  } else if (!options.keepStack) {
    state.sheetStack = [];
  }
  state.currentSheetEntry = { title, reopen: options.reopen, navPersist: options.navPersist !== false };
  setMarkup(element, sheetMarkup(title, content, state.sheetStack.length > 0));
  if (element.open) element.querySelector<HTMLElement>('#sheet-title')?.focus();
  else element.showModal();
  element.scrollTop = 0;
  return element;
}

function sheetMarkup(title: string, content: Markup, canStepBack: boolean): Markup {
  return html`
    <div class="sheet-grip" aria-hidden="true"></div>
    <header class="sheet-head">
      ${
        canStepBack &&
        html`<button type="button" class="icon-button" data-action="sheet-back" aria-label="이전 메뉴로 돌아가기">${icon('back')}</button>`
      }
      <h2 id="sheet-title" tabindex="-1" autofocus>${title}</h2>
      <button type="button" class="icon-button" data-action="close-sheet" aria-label="닫기">${icon('x')}</button>
    </header>
    <div class="sheet-body">${content}</div>`;
}

/**
 * Closes the sheet and forgets its back stack. Unless the chain is discarded, a route change in the same turn still
 * finds it, so that going back brings the sheets back.
 */
export function closeSheet({ discardChain = false } = {}): void {
  const element = sheetElement();
  const chain = activeSheetChain();
  if (discardChain) {
    state.pendingNavSheetChain = undefined;
  } else if (element.open && chain.length) {
    state.pendingNavSheetChain = chain;
    setTimeout(() => {
      if (state.pendingNavSheetChain === chain) state.pendingNavSheetChain = undefined;
    });
  }
  forgetSheets();
  element.close();
}

function forgetSheets(): void {
  state.sheetStack = [];
  state.currentSheetEntry = undefined;
}

/** The sheets that can come back after a route change, the shown one last. */
export function activeSheetChain(): SheetEntry[] {
  const { sheetStack, currentSheetEntry } = state;
  const open = currentSheetEntry ? [...sheetStack, currentSheetEntry] : sheetStack;
  return open.filter(entry => entry.reopen && entry.navPersist);
}

/** Shows the sheet under the current one; false when there is none. */
function stepBackSheet(): boolean {
  for (let entry = state.sheetStack.pop(); entry; entry = state.sheetStack.pop()) {
    if (!entry.reopen) continue;
    state.currentSheetEntry = undefined;
    entry.reopen();
    return true;
  }
  return false;
}

export function stepBackOrClose(): void {
  if (!stepBackSheet()) closeSheet({ discardChain: true });
}

/** Wires the sheet to the backdrop, the Escape key and the phone's back button. */
export function installSheet(): void {
  const element = sheetElement();
  onBackdropClick(element, () => closeSheet({ discardChain: true }));
  element.addEventListener('keydown', event => {
    // The browser lets a page refuse only one dismissal in a row; a sheet under a sheet under a sheet needs more.
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented) return;
    event.preventDefault();
    stepBackOrClose();
  });
  element.addEventListener('cancel', event => {
    // A file chooser that is dismissed sends a cancel of its own, which bubbles up to here.
    if (event.target !== element || !state.sheetStack.length) return;
    event.preventDefault();
    stepBackOrClose();
  });
  element.addEventListener('close', event => {
    // The event comes in a later task, when the sheet may have been opened anew.
    if (element.open) event.stopImmediatePropagation();
    else forgetSheets();
  });
}
