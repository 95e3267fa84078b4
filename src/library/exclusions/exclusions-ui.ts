/*
 * Builds the sheet of the exclusions and repaints its parts. `exclusionsMarkup` renders the whole
 * once from the same functions that the paint functions later call for a single region, so both
 * give the same picture. Nothing is handed over between paints: the markup reads `exclusionsView`,
 * the shared copy of the sources, the options, the report cache and the kept originals each time.
 * Whoever changes one of these has to call the matching paint function afterwards. The buttons
 * carry ids in data attributes and do nothing by themselves here.
 */
import { withoutStamp } from '../../model/export-media';
import type { Project } from '../../model/project';
import type { CopyrightCheckEntry, SourceExclusion } from '../../model/sources';
import { assessVideoCopyright, readCopyrightOptions } from '../../rights/copyright-check';
import { copyrightBadgeMarkup, copyrightReportMarkup } from '../../rights/source-report-card';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { patchMarkup } from '../../shared/patch';
import type { RoomHost } from '../../shared/room';
import { keptOriginals } from '../core/original-access';
import { errorLine } from '../core/parts-ui';
import { LINK_PAGE } from '../core/saved-view';
import { copyrightReportCache, sources } from '../core/sources';
import { isBeingChecked } from './copyright-lookup';

// The sheet of the exclusions. Its regions are painted one by one, so that a check that ends empties no field.

interface ManualCheck {
  /** The text that was last sent to a check. */
  query: string;
  /**
   * While this is set, neither an error nor a report is shown.
   */
  busy?: boolean;
  error?: string;
  /**
   * Stays unset when the check fails; then `error` holds the sentence.
   */
  entry?: CopyrightCheckEntry;
}

/** What the sheet shows. The search text and the last check outlive it. */
export const exclusionsView = { query: '', limit: LINK_PAGE, check: { query: '' } as ManualCheck };

/**
 * The ids of the regions are those that the paint functions look up, so an id must change in both
 * places. A region that isn't found is skipped silently.
 */
export function exclusionsMarkup(host: RoomHost): Markup {
  return html`
    <div id="source-exclusions" class="stack library-stack">
      <p class="hint">저장·가져온 영상은 중복 가져오기를 방지하고 검색 목록에는 계속 표시합니다. 직접 제외한 영상은 찾기 목록에서 숨깁니다. 제외를 해제해도 이미 보관함에 있는 링크는 중복 추가하지 않아요.</p>
      <section id="copyright-option-panel" class="inset stack" aria-label="저작권 검사 옵션">${copyrightOptionPanelMarkup()}</section>
      <section id="exclusion-downloaded-box" class="inset stack" aria-label="보관한 원본 영상 삭제">${downloadedOriginalsExclusionMarkup(host)}</section>
      <form id="source-exclude-form" class="library-line-form">
        <label class="field">직접 제외할 영상 링크${linkField(html``)}</label>
        <button class="button small">제외 추가</button>
        ${errorLine}
      </form>
      <label class="search-field">
        ${icon('search')}
        <input type="search" id="source-exclusion-search" value="${exclusionsView.query}" placeholder="제목·영상 ID 검색" aria-label="제외 목록 검색" autocomplete="off">
      </label>
      <div id="source-exclusion-rows">${sourceExclusionRows(host)}</div>
    </div>`;
}

/**
 * Both forms use the name `url`: the handlers read the typed text by it and find the field to mark
 * as invalid.
 */
const linkField = (attributes: Markup) =>
  html`<input name="url" ${attributes} required placeholder="영상 주소 또는 영상 ID" inputmode="url" autocomplete="off" autocapitalize="off" spellcheck="false">`;

/**
 * Without an open dialog that holds the region, nothing happens and the markup isn't even built. A
 * check may therefore end after the sheet was closed, or after its panel was switched off.
 */
function paint(id: string, markup: () => Markup): void {
  const region = document.querySelector(`dialog[open] #${id}`);
  if (region) patchMarkup(region, markup());
}

export const paintOptions = () => paint('copyright-option-panel', copyrightOptionPanelMarkup);

export const paintRows = (host: RoomHost) => paint('source-exclusion-rows', () => sourceExclusionRows(host));

export const paintOriginals = (host: RoomHost) =>
  paint('exclusion-downloaded-box', () => downloadedOriginalsExclusionMarkup(host));

/**
 * The button and the result are separate regions, so the link field beside them is left alone
 * while a check starts and ends.
 */
export function paintCheck(): void {
  paint('copyright-check-submit', checkButton);
  paint('copyright-check-result', copyrightCheckResultMarkup);
}

/**
 * With the check off, the form and its result are not built, and `paintCheck` finds no region.
 * Switched on again, the field gets back the text of the last check.
 */
function copyrightOptionPanelMarkup(): Markup {
  const { enabled, hideRiskyInDiscovery } = readCopyrightOptions();
  return html`
    <div class="library-entry">
      <div>
        <h3>🛡️ 저작권 안전 검사 (옵션)</h3>
        <p class="hint">영상의 라이선스·무단전재 금지 문구·상업 음원 표기를 참고 진단합니다.</p>
      </div>
      <label class="check"><input type="checkbox" id="copyright-option-enabled" ${enabled && 'checked'}><span class="unseen">저작권 안전 검사 </span>${enabled ? '켜짐' : '꺼짐'}</label>
    </div>
    ${
      enabled &&
      html`
        <label class="check"><input type="checkbox" id="copyright-option-hide-risky" ${hideRiskyInDiscovery && 'checked'}>금지 문구(위험) 감지 영상은 영상 찾기 목록에서 자동 숨김</label>
        <form id="copyright-check-form" class="library-line-form">
          <label class="field">유튜브 영상 저작권 검사${linkField(html`id="copyright-check-url" value="${exclusionsView.check.query}"`)}</label>
          <div id="copyright-check-submit">${checkButton()}</div>
          ${errorLine}
        </form>
        <div id="copyright-check-result" aria-live="polite">${copyrightCheckResultMarkup()}</div>`
    }`;
}

function checkButton(): Markup {
  const { busy } = exclusionsView.check;
  return html`<button class="button small" ${busy && 'disabled'}>${busy ? '검사 중…' : '저작권 검사'}</button>`;
}

function copyrightCheckResultMarkup(): Markup {
  // The order of the tests decides: busy, then error, then report. A new check begins with a fresh
  // object, so the report of the previous one gives way to the busy line at once.
  const { busy, error, entry } = exclusionsView.check;
  if (busy) return html`<p class="status">영상 라이선스·설명란 저작권 문구를 확인하고 있어요…</p>`;
  if (error) return html`<p class="status error">${error}</p>`;
  if (!entry) return html``;
  // The verdict is worked out at each paint from the kept record, and `excluded` comes from the
  // current copy. That is why a repaint after an exclusion is enough to update the report.
  return copyrightReportMarkup(assessVideoCopyright(entry.item), {
    sourceLabel: entry.sourceLabel,
    excluded: sources.display.hidden.has(entry.item.id),
    allowRemoteRefresh: true,
  });
}

/**
 * `||` rather than `??`, so that a title which is empty without its stamp also gets the general
 * name. The confirmation question uses this too and names the video as its row does.
 */
export const originalTitle = ({ title }: Project): string => withoutStamp(title) || '원본 영상';

function downloadedOriginalsExclusionMarkup(host: RoomHost): Markup {
  const originals = keptOriginals(host);
  return html`
    <div class="library-entry">
      <h3>📂 보관한 원본 영상 (${originals.length}개)</h3>
      ${originals.length > 0 && html`<button type="button" class="button small danger" data-action="exclusion-delete-all-downloaded">${icon('trash')}전체 삭제</button>`}
    </div>
    <p class="hint">앱 내부에 보관한 원본 영상만 삭제합니다. 기기 다운로드 폴더에 저장한 완성 쇼츠는 유지됩니다.</p>
    ${
      originals.length
        ? html`<ul class="library-list library-scroll">${originals.map(originalRow)}</ul>`
        : html`<p class="hint">앱에 보관된 원본 영상이 없어요.</p>`
    }`;
}

/**
 * Here the ids are those of the project, which the deletion needs. The video id only appears in
 * the hint, and a project without one is shown as a local file.
 */
function originalRow(project: Project): Markup {
  const { id, sourceYoutubeId } = project;
  const title = originalTitle(project);
  return html`
    <li class="library-entry" data-card="${id}">
      <div>
        <b class="library-clamp">${title}</b>
        <p class="hint">${sourceYoutubeId ? `영상 · ${sourceYoutubeId}` : '로컬 가져온 파일'}</p>
      </div>
      <button type="button" class="button small danger" data-exclusion-delete-downloaded="${id}" aria-label="${title} 삭제">삭제</button>
    </li>`;
}

/**
 * Lower-cased search texts, kept for each list so that typing doesn't build them again. The key is
 * the array itself: a reload brings a new array and with it new texts, while an array changed in
 * place would go on being searched by its old ones.
 */
const searchTexts = new WeakMap<readonly SourceExclusion[], string[]>();

function foundExclusions(): readonly SourceExclusion[] {
  const { exclusions } = sources;
  // A title 'Cat Clip' with the id 'AbC…' becomes 'cat clip abc…', so title and id are both found
  // regardless of case.
  const texts = searchTexts.get(exclusions) ?? exclusions.map(({ title, id }) => `${title} ${id}`.toLocaleLowerCase());
  searchTexts.set(exclusions, texts);
  const wanted = exclusionsView.query.toLocaleLowerCase();
  // Text and exclusion share their index, so the texts must keep the order of the list. An empty
  // query is part of every text and finds all; the newest stay first.
  return exclusions.filter((_, index) => texts[index]?.includes(wanted));
}

function sourceExclusionRows(host: RoomHost): Markup {
  const found = foundExclusions();
  if (!found.length) return html`<p class="empty">표시할 제외 항목이 없어요.</p>`;
  const { enabled } = readCopyrightOptions();
  // Read once for the whole paint, not once for each row.
  const originals = keptOriginals(host);
  const row = ({ id, title, reason }: SourceExclusion) => {
    // The first original made from this video. Its delete button carries the project's id, the
    // other buttons of the row carry the video's.
    const original = originals.find(({ sourceYoutubeId }) => sourceYoutubeId === id);
    // False when the check is off or nothing is known of the video; then the separating dot is
    // left out as well.
    const badge = enabled && gradeBadge(id);
    return html`
      <li class="library-entry" data-card="${id}">
        <div>
          <b class="library-clamp">${title}</b>
          <p class="hint">${reason === 'manual' ? '직접 제외' : '가져온 영상'} · ${id}${badge && html` · ${badge}`}</p>
        </div>
        <div class="actions">
          ${enabled && html`<button type="button" class="button small" data-copyright-check-id="${id}">상세</button>`}
          ${original && html`<button type="button" class="button small danger" data-exclusion-delete-downloaded="${original.id}">다운로드 삭제</button>`}
          <button type="button" class="button small" data-source-unexclude="${id}">제외 해제</button>
        </div>
      </li>`;
  };
  // The limit cuts only what is shown, after the search. With a limit of 50, 50 finds give no
  // button, and 51 give 50 rows and the button.
  return html`
    <ul class="library-list">${found.slice(0, exclusionsView.limit).map(row)}</ul>
    ${found.length > exclusionsView.limit && html`<button type="button" class="button wide" data-action="source-exclusions-more">더 보기</button>`}`;
}

/**
 * A cached result comes first, so a known grade stays visible during a new check. Without one, the
 * badge tells of a check that waits or runs in the automatic queue; otherwise there is none.
 */
function gradeBadge(id: string): Markup | false {
  const entry = copyrightReportCache.get(id);
  if (entry) return copyrightBadgeMarkup(assessVideoCopyright(entry.item));
  return isBeingChecked(id) && html`<span class="rights-tag" data-tone="conditional">자동 검사 중…</span>`;
}
