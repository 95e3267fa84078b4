import { expect, test } from 'vitest';
import { html, setMarkup } from '../../shared/html';
import { toast } from './toast';

test('a notice reaches screen readers also while a dialog silences the page', async () => {
  setMarkup(document.body, html`<dialog></dialog><div id="toast"></div>`);
  const dialog = document.querySelector('dialog');
  dialog?.showModal();
  toast('첫 소식');
  toast('보관했어요.');
  await expect.poll(() => dialog?.textContent).toBe('보관했어요.');
  dialog?.close();
  toast('삭제했어요.');
  expect([document.getElementById('toast')?.textContent, dialog?.textContent]).toEqual(['삭제했어요.', '']);
});
