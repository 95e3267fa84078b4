import { isNative } from '../bridge/plugins';
import { html, type Markup } from '../shared/html';
import { onAction, onHook, type Rows, type SheetOptions } from '../shared/room';
import {
  detectDeviceLocale,
  getLocaleMeta,
  type LocaleId,
  orderedAppLocales,
  uiText,
  writeAppLocale,
} from './app-locale';
import type { AccountHost } from './host';
import { row } from './row-ui';
import './menu.css';

export function menuRows(host: AccountHost): Rows {
  return {
    clicks: [
      onAction('menu', () => menuSheet(host)),
      onAction('ondevice-ai-config', () => onDeviceModelSheet(host)),
      onHook('data-set-locale', id => setAppUiLocale(host, id)),
    ],
    changes: [{ field: '[data-app-locale]', run: field => setAppUiLocale(host, field.value) }],
  };
}

function menuSheet(host: AccountHost, options: SheetOptions = {}): void {
  const locale = host.locale();
  const body = html`
    ${localeCard(locale)}
    <div class="rows" data-menu>
      ${isNative() && row('phone', uiText('menu.aiConfig', locale), html`data-action="ondevice-ai-config"`)}
      ${row('settings', uiText('menu.more', locale), html`data-route="more"`)}
    </div>`;
  const reopen = (again?: SheetOptions) => menuSheet(host, { fromBack: true, ...again });
  host.sheet(uiText('menu.title', locale), body, { reopen, ...options });
}

const menuSheetOpen = () => document.querySelector('dialog[open] [data-menu]') !== null;

/** What the language model on the phone is doing, with its download. */
async function onDeviceModelSheet(host: AccountHost, options: SheetOptions = {}): Promise<void> {
  const { openOnDeviceModelSheet } = await import('../planning/ondevice/ondevice-sheet');
  const reopen = (again?: SheetOptions) => void onDeviceModelSheet(host, { fromBack: true, ...again });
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
function setAppUiLocale(host: AccountHost, value: string, { announce = true } = {}): void {
  host.setLocale(writeAppLocale(value));
  host.render();
  if (menuSheetOpen()) menuSheet(host, { replace: true });
  const { flag, name, currency } = getLocaleMeta(host.locale());
  if (announce) host.toast(`${flag} ${name} (${currency}) 설정이 적용됐어요.`);
}
