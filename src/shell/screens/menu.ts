/*
 * Draws the menu sheet with its choice of language, the settings page and the way to the sheet of
 * the on-device model. The rows carry only attributes such as `data-route` or `data-action`, and
 * whoever handles those does the work. All labels taken through `text` depend on
 * `state.appLocale`, so a change of language stores the new locale first and then paints the page
 * and an open menu again.
 */
import {
  detectDeviceLocale,
  getLocaleMeta,
  normalizeAppLocale,
  orderedAppLocales,
  uiText,
  writeAppLocale,
} from '../../account/app-locale';
import { isNative } from '../../bridge/plugins';
import { html, type Markup } from '../../shared/html';
import { type IconName, icon } from '../frame/icons';
import { render } from '../frame/routes';
import { sheet, sheetElement } from '../frame/sheet';
import { type SheetOptions, state } from '../frame/state';
import { toast } from '../frame/toast';

/**
 * Reads the locale on each call, so markup that is built after a change is in the new language.
 */
const text = (key: Parameters<typeof uiText>[0]) => uiText(key, state.appLocale);

/**
 * `hook` becomes part of the button's attributes. `extra` stands between the label and the arrow,
 * and its default `false` leaves that place empty.
 */
const row = (name: IconName, label: string, hook: Markup, extra: Markup | false = false) => html`
  <button type="button" class="row" ${hook}>${icon(name)}<span>${label}</span>${extra}${icon('chevron')}</button>`;

export function menuSheet(options: SheetOptions = {}): void {
  const body = html`
    ${localeCard()}
    <div class="rows">
      ${isNative() && row('phone', text('menu.aiConfig'), html`data-action="ondevice-ai-config"`)}
      ${row('settings', text('menu.more'), html`data-route="more"`)}
    </div>`;
  // On the way back the menu is built anew instead of being kept, so it shows the locale of that
  // moment.
  sheet(text('menu.title'), body, { reopen: again => menuSheet({ fromBack: true, ...again }), ...options });
  // Tells `setAppUiLocale` that the sheet on show is the menu, since other sheets use the same
  // element.
  state.menuSheetOpen = true;
}

/** What the language model on the phone is doing, with its download. */
export async function onDeviceModelSheet(options: SheetOptions = {}): Promise<void> {
  // Fetched on use, so the menu doesn't bring the code of the model along.
  const { openOnDeviceModelSheet } = await import('../../planning/ondevice/ondevice-sheet');
  // Goes through the whole function again, so the sheet is drawn from the present state of the
  // model.
  const reopen = (again?: SheetOptions) => void onDeviceModelSheet({ fromBack: true, ...again });
  // The other module decides when to show something and with what body; this wrapper adds the same
  // `reopen` and options each time.
  openOnDeviceModelSheet({ toast, showSheet: (title, body) => sheet(title, body, { reopen, ...options }) });
}

function localeCard(): Markup {
  const title = text('menu.localeTitle');
  // Only used to mark and order the choices: showing the menu doesn't switch to the device's
  // language.
  const device = detectDeviceLocale();
  // The active locale gets the tick, and the device's locale gets the pin only if it isn't the
  // active one. `aria-pressed` tells screen readers the same, as the signs are hidden from them.
  const choice = ({ id, label }: ReturnType<typeof getLocaleMeta>) => html`
    <li>
      <button type="button" class="row" data-set-locale="${id}" aria-pressed="${String(id === state.appLocale)}">
        <span>${label}</span><span aria-hidden="true">${id === state.appLocale ? '✓' : id === device && '📍'}</span>
      </button>
    </li>`;
  return html`
    <section class="locale" aria-label="${title}">
      <h3>${title}</h3>
      <details>
        <summary class="row unfold">${getLocaleMeta(state.appLocale).label}</summary>
        <ul class="rows">
          ${orderedAppLocales({ activeLocale: state.appLocale, detectedLocale: device }).map(choice)}
        </ul>
      </details>
      <p class="note">${text('menu.localeHint')}</p>
    </section>`;
}

/** Changes the language of the frame, the menu and the settings heading, now and for every later start. */
export function setAppUiLocale(value: string, { announce = true } = {}): void {
  // The value comes in as any string and is normalized before it is stored; the state takes what
  // `writeAppLocale` returns.
  state.appLocale = writeAppLocale(normalizeAppLocale(value));
  render();
  // Both conditions are needed: the flag alone would bring back a menu that has been closed, and
  // an open dialog alone may be another sheet. `replace` asks for a redraw in place of the menu on
  // show.
  if (state.menuSheetOpen && sheetElement().open) menuSheet({ replace: true });
  const { flag, name, currency } = getLocaleMeta(state.appLocale);
  // With `announce: false` the language changes without a toast.
  if (announce) toast(`${flag} ${name} (${currency}) 설정이 적용됐어요.`);
}

/** The settings page. */
export function morePage(): Markup {
  const group = (title: string, ...rows: Markup[]) =>
    html`<section class="group"><h2>${title}</h2><div class="rows">${rows}</div></section>`;
  // Counted when the page is painted, so the number follows the list only with the next `render`.
  const count = html`<span class="badge">${state.projects.length}개</span>`;
  // The AI row is there only in the native app; elsewhere an empty array is spread, which adds no
  // row. The button that deletes all projects carries the hook `clear`, which the door of the
  // projects page claims in `rooms.ts`.
  return html`
    <header class="page-head">
      <h1>${text('menu.more')}</h1>
      <p>기기 저장 공간과 사용 방법을 확인하세요. (언어 선택은 상단 햄버거 메뉴 ≡ 에서 변경할 수 있어요.)</p>
    </header>
    ${group(
      '스튜디오',
      row('folder', '저장한 프로젝트', html`data-route="projects"`, count),
      ...(isNative() ? [row('phone', 'AI 설정', html`data-action="ondevice-ai-config"`)] : []),
      row('phone', '홈 화면에 추가', html`data-action="install"`),
      row('shield', '내 기기 저장 공간', html`data-action="storage"`),
    )}
    ${group(
      '도움말',
      row('help', '모바일 편집 가이드', html`data-action="guide"`),
      row('info', '이 스튜디오에 대하여', html`data-action="about"`),
      row('info', '자료 출처와 라이선스', html`data-action="licenses"`),
    )}
    <section class="group">
      <h2>데이터 관리</h2>
      <div class="rows">
        <button type="button" class="row danger" data-action="clear">${icon('trash')}<span>모든 프로젝트 삭제</span>${icon('chevron')}</button>
      </div>
    </section>
    <footer class="note">kovimbra · v2.19.177<br>긴 영상, 새로운 이야기.</footer>`;
}
