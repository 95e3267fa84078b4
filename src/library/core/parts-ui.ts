import { openYouTube } from '../../bridge/sites';
import { refuseExample } from '../../model/catalog-video';
import { html, type Markup } from '../../shared/html';
import { type RoomHost, whileBusy } from '../../shared/room';
import { messageOf, shortened } from '../../shared/text';
import './parts.css';

// What the library's cards and sheets have in common.

/** A label with the handle of the creator's channel behind it, when one is set. */
export function withHandle(host: RoomHost, label: string): string {
  const handle = host.neighbours.ifLoaded('workflow')?.workflowDraft().channelHandle;
  return handle ? `${label} (${handle})` : label;
}

/** The two tools of a card that lead towards the upload. `hook` sends the card's video there. */
export function uploadTools(host: RoomHost, hook: Markup): Markup {
  return html`
    <button type="button" ${hook}>${withHandle(host, '업로드로 보내기')}</button>
    <button type="button" data-action="workflow-open-my-channel-sheet">내 채널 설정</button>`;
}

/** A title may be of any length, and a toast lies over the page. */
const TITLE_IN_TOAST = 80;

export const chosenForUpload = (title: string): string =>
  `‘${shortened(title, TITLE_IN_TOAST)}’ 영상을 업로드 대상으로 선택했어요.`;

export async function watchOnSite(host: RoomHost, videoId: string): Promise<void> {
  refuseExample(videoId);
  await openYouTube('video', host.neighbours.ifLoaded('discovery')?.searchCountry(), videoId);
}

/** The element still stands in the open sheet. A closed sheet keeps its content, and another sheet replaces it. */
export const isInOpenSheet = (element: Element): boolean => element.closest('dialog[open]') !== null;

/** Closes the sheet whose task a control has completed, but none that the creator has opened since. */
export function finishSheet(host: RoomHost, control: Element): void {
  if (isInOpenSheet(control)) host.closeSheet({ discardChain: true });
}

export const errorLine = html`<p class="status error form-error" role="alert"></p>`;

/** Writes into the error line of the control's form, else into that of its sheet. Empty text clears the line. */
export function showError(control: Element, sentence: string): void {
  const line = control.closest('form')?.querySelector('.form-error') ?? sheetErrorLine(control);
  if (line) line.textContent = sentence;
}

const sheetErrorLine = (control: Element) => control.closest('dialog')?.querySelector('.form-error');

/** Keeps a button of a sheet disabled during its work. A failure stands in the error line, or in a toast when that is gone. */
export function whileBusyInSheet(
  { toast }: RoomHost,
  button: HTMLElement,
  failure: string,
  work: () => Promise<void>,
): Promise<void> {
  showError(button, '');
  return whileBusy(button, { toast, failure }, () =>
    work().catch(error => {
      if (!isInOpenSheet(button)) throw error;
      showError(button, messageOf(error, failure));
    }),
  );
}

/** The trimmed text of a form's field. */
export const typedText = (fields: FormData, name: string): string => String(fields.get(name) ?? '').trim();
