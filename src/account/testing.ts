/*
 * Builds the account room on a partial host whose sheets are written into one real dialog, so that
 * a test can read the markup and run a control's handler without a click.
 */
import { html, setMarkup } from '../shared/html';
import type { AccountHost } from './account-host';
import { accountRoom } from './room';

/** The account room with a bare sheet, and a way to press its controls. */
export function roomWithSheet() {
  const dialog = document.body.appendChild(document.createElement('dialog'));
  const host: Partial<AccountHost> = {
    locale: () => 'ko-KR',
    neighbours: { ifLoaded: () => undefined, load: () => Promise.reject() },
    closeSheet: () => dialog.close(),
    sheet(title, content) {
      setMarkup(dialog, html`<h2>${title}</h2>${content}`);
      // A later sheet replaces the content of the dialog while it stays open.
      if (!dialog.open) dialog.showModal();
      return dialog;
    },
  };
  const room = accountRoom(host as AccountHost);
  const press = async (action: string) => room.clicks?.find(({ word }) => word === action)?.run('', dialog);
  return { room, dialog, press };
}
