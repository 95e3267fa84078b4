/*
 * Builds the sheet that asks, and deletes nothing itself. `confirm` is placed among the attributes
 * of the red button, so the deletion runs where that hook is handled.
 */
import { html, type Markup } from '../../shared/html';
import type { ConfirmOptions } from '../../shared/room';
import { sheet } from '../frame/sheet';

/** Asks before something is deleted. `confirm` is the hook that does it. */
export function confirmSheet(
  title: string,
  question: string | Markup,
  confirm: Markup,
  label: string,
  { tip, errorId }: ConfirmOptions = {},
): void {
  // The error paragraph starts empty and is there only with an `errorId`, by which it can be found
  // and filled.
  const body = html`
    <p class="lead">${question}</p>
    ${tip && html`<p class="tip">${tip}</p>`}
    ${errorId && html`<p id="${errorId}" class="status error form-error" role="alert"></p>`}
    <div class="pair">
      <button type="button" class="button" data-action="close-sheet">취소</button>
      <button type="button" class="button danger" ${confirm}>${label}</button>
    </div>`;
  sheet(title, body);
}
