import './account.css';
import { accountBridge } from '../bridge/native-platform';
import { isNative } from '../bridge/plugins';
import type { AccountServices } from '../model/neighbours';
import { patchMarkup } from '../shared/patch';
import type { Room } from '../shared/room';
import type { AccountContext, AccountHost } from './account-host';
import { accountPanel, accountRows } from './account-ui';
import { followAppLocale, readAppLocale } from './app-locale';
import { menu, menuRows, onDeviceModelSheet, setAppUiLocale } from './menu-ui';
import { morePage } from './settings-ui';
import { shareRows } from './share-ui';
import { webAccountSupported } from './sign-in/account-connection';
import { type AccountController, createAccountController } from './sign-in/account-data';
import { createWebAccountBridge } from './sign-in/account-web';
import { loadGoogleIdentity } from './sign-in/identity';

const CHECK_EVERY_MS = 60_000;

/** The sign-in, the menu and the settings page. */
export function accountRoom(host: AccountHost): Room<AccountServices> {
  const webBridge = isNative() ? undefined : createWebAccountBridge();
  const loginBridge = webBridge ?? accountBridge;
  const account = createAccountController(loginBridge, { native: isNative() || webAccountSupported(location.origin) });
  const context: AccountContext = { ...host, account, loginBridge };
  account.subscribe(() => updateAccountUI(context));

  /** The first page may have been painted in the language of before. */
  function followLocale(): void {
    const id = readAppLocale();
    if (id === host.locale()) return;
    host.setLocale(id);
    host.render();
  }

  return {
    pages: { more: { nav: 'more', view: () => morePage(context) } },
    clicks: [...menuRows(context), ...accountRows(context), ...shareRows(host)],
    changes: [{ field: '[data-app-locale]', run: field => setAppUiLocale(context, field.value) }],
    services: {
      readAccount: account.read,
      onDeviceModelSheet: () => onDeviceModelSheet(host),
      uploadCopyBridge: webBridge,
    },
    start() {
      followLocale();
      followAppLocale(followLocale);
      if (!account.read().supported) return;
      if (webBridge) loadGoogleIdentity().catch(() => undefined);
      keepChecked(account);
    },
  };
}

/** Checks the account now, whenever the page comes back into sight, and every minute while somebody is signed in. */
function keepChecked({ read, refresh }: AccountController): void {
  void refresh();
  document.addEventListener('visibilitychange', () => document.hidden || refresh());
  setInterval(() => document.hidden || (read().user && refresh()), CHECK_EVERY_MS);
}

/** Patches every view of the account that is shown. The sign-in sheet is none: the provider draws there. */
function updateAccountUI({ account, locale, neighbours }: AccountContext): void {
  const state = account.read();
  neighbours.ifLoaded('discovery')?.purgeOwnFollowedChannels();
  for (const panel of document.querySelectorAll('#account-settings, dialog[open] #account-sheet-content')) {
    patchMarkup(panel, accountPanel(state));
  }
  const shownMenu = document.querySelector('dialog[open] #menu-content');
  if (shownMenu) patchMarkup(shownMenu, menu(state, locale()));
}
