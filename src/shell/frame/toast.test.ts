/*
 * Checks the text, timing and stacking of notices against modal dialogs in the page. The tests
 * share the module's timer and waiting news, and each sets up its own body first.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { html, setMarkup } from '../../shared/html';
import { stampDialogs } from './dialog-order';
import { toast } from './toast';

test('a notice reaches screen readers also while a dialog silences the page', async () => {
  setMarkup(document.body, html`<dialog></dialog><div id="toast"></div>`);
  const dialog = document.querySelector('dialog');
  dialog?.showModal();
  toast('첫 소식');
  toast('보관했어요.');
  // The text enters the dialog's output 100 ms after the notice, hence the poll. The second notice
  // has removed the first one's output.
  await expect.poll(() => dialog?.textContent).toBe('보관했어요.');
  dialog?.close();
  toast('삭제했어요.');
  expect([document.getElementById('toast')?.textContent, dialog?.textContent]).toEqual(['삭제했어요.', '']);
});

test('news waits until the notice before it has been read', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  setMarkup(document.body, html`<div id="toast"></div>`);
  const text = () => document.getElementById('toast')?.textContent;
  toast('저장했어요.');
  toast('영상 목록 3건을 업데이트했어요.', { waits: true });
  vi.advanceTimersByTime(3000);
  expect(text()).toBe('저장했어요.');
  // At 4000 ms both the 3500 ms of display and the 220 ms of withdrawal are over.
  vi.advanceTimersByTime(1000);
  expect(text()).toBe('영상 목록 3건을 업데이트했어요.');
});

test('a dialog that opens while a notice is shown comes beneath it', () => {
  setMarkup(document.body, html`<dialog></dialog><div id="toast"></div>`);
  stampDialogs();
  toast('제작을 중지했어요.');
  // The spy comes after the notice, so it records only the raise that the opening dialog causes.
  const raised = vi.spyOn(HTMLElement.prototype, 'showPopover');
  document.querySelector('dialog')?.showModal();
  expect(raised.mock.contexts).toEqual([document.getElementById('toast')]);
  raised.mockRestore();
});
