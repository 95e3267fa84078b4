import { isNative } from '../bridge/plugins';
import type { AccountState } from '../model/account';
import { html, type Markup } from '../shared/html';
import { type ClickRow, onAction, onHook, type SheetOptions, tellFailure } from '../shared/room';
import { whileHere } from '../shared/while-here';
import type { AccountContext, AccountHost } from './account-host';
import { profileCard } from './account-ui';
import {
  detectDeviceLocale,
  getLocaleMeta,
  keepAppLocale,
  type LocaleId,
  normalizeAppLocale,
  orderedAppLocales,
  uiText,
} from './app-locale';
import type { TextKey } from './locale-texts';
import { linkRow, row } from './row-ui';

export function menuRows(context: AccountContext): ClickRow[] {
  return [
    onAction('menu', () => menuSheet(context)),
    onAction('ondevice-ai-config', () => onDeviceModelSheet(context)),
    onHook('data-set-locale', id => setAppUiLocale(context, id)),
  ];
}

function menuSheet(context: AccountContext, options: SheetOptions = {}): void {
  const reopen = (again?: SheetOptions) => menuSheet(context, { fromBack: true, ...again });
  const body = html`<div id="menu-content">${menu(context.account.read(), context.locale())}</div>`;
  context.sheet(uiText('menu.title', context.locale()), body, { reopen, ...options });
}

export function menu(account: AccountState, locale: LocaleId): Markup {
  const text = (key: TextKey) => uiText(key, locale);
  const signedIn = html`
    ${row('user', text('menu.accountCheck'), html`data-action="account"`)}
    <button type="button" class="row sign-out" data-action="account-logout">${text('menu.logout')}</button>`;
  const signedOut = account.busy
    ? row('user', text('menu.checking'), html`data-action="account-login" aria-disabled="true"`)
    : row('user', text('menu.googleLogin'), html`data-action="account-login"`);
  return html`
    ${profileCard(account, text('menu.studio'), text('menu.loginHint'))}
    ${localeCard(locale)}
    <div class="rows">
      ${row('external', text('menu.share'), html`data-action="open-share-hub"`)}
      ${linkRow('video-library', text('menu.ranking'), html`href="#ranking-shorts"`)}
      ${row('clock', text('menu.calendar'), html`data-action="creator"`)}
      ${account.user ? signedIn : signedOut}
      ${isNative() && row('phone', text('menu.aiConfig'), html`data-action="ondevice-ai-config"`)}
      ${row('settings', text('menu.more'), html`data-route="more"`)}
    </div>`;
}

/** What the language model on the phone is doing, with its download. */
export async function onDeviceModelSheet(host: AccountHost, options: SheetOptions = {}): Promise<void> {
  const { openOnDeviceModelSheet } = await whileHere(import('../planning/ondevice/ondevice-sheet'));
  const reopen = (again?: SheetOptions) =>
    tellFailure(host, () => onDeviceModelSheet(host, { fromBack: true, ...again }));
  openOnDeviceModelSheet({
    toast: host.toast,
    showSheet: (title, body) => host.sheet(title, body, { reopen, ...options }),
  });
}

function localeCard(locale: LocaleId): Markup {
  const title = uiText('menu.localeTitle', locale);
  const device = detectDeviceLocale();
  const choice = ({ id, label }: ReturnType<typeof getLocaleMeta>) => html`
    <li>
      <button type="button" class="row" data-set-locale="${id}" aria-pressed="${String(id === locale)}">
        <span>${label}</span><span aria-hidden="true">${id === locale ? '✓' : id === device && '📍'}</span>
      </button>
    </li>`;
  return html`
    <section class="locale" aria-label="${title}">
      <h3>${title}</h3>
      <details>
        <summary class="row unfold">${getLocaleMeta(locale).label}</summary>
        <ul class="rows">
          ${orderedAppLocales({ activeLocale: locale, detectedLocale: device }).map(choice)}
        </ul>
      </details>
      <p class="note">${uiText('menu.localeHint', locale)}</p>
    </section>`;
}

/** Changes the language of the frame, the menu and the settings heading, now and for every later start. */
export async function setAppUiLocale(host: AccountContext, value: string, { announce = true } = {}): Promise<void> {
  const id = normalizeAppLocale(value);
  const kept = keepAppLocale(id);
  host.setLocale(id);
  host.render();
  if (document.querySelector('dialog[open] #menu-content')) menuSheet(host, { replace: true });
  await kept;
  const { flag, name, currency } = getLocaleMeta(id);
  if (announce) host.toast(`${flag} ${name} (${currency}) 설정이 적용됐어요.`);
}
