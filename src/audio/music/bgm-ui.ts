/*
 * Draws the music picker as markup and later switches its category in place. The settings are
 * normalized first and then decide what appears: a folded picker keeps the upload button and, with
 * music, the preview, while an open one adds tabs, tracks and the mixing row. Nothing here listens
 * for events; the controls carry `data-bgm-*` attributes for the screen. `filterBgmControlsDom`
 * gets no settings, so it reads categories and the choice back from the attributes and classes
 * that the markup wrote, and both paths must follow the same rules.
 */
import './bgm-ui.css';
import type { BgmSettings, CustomBgmSummary } from '../../model/sound';
import { html, type Markup } from '../../shared/html';
import { BGM_CATEGORIES, BGM_PRESETS, type BgmTab, bgmSummaryLabel, normalizeBgm, UNNAMED_BGM } from './bgm-data';

interface BgmControlsOptions {
  isPreviewing?: boolean;
  /** The picker stands beside the stage: its tracks scroll sideways. */
  compact?: boolean;
  category?: BgmTab;
  collapsed?: boolean;
}

/** The music picker. The screen that shows it hears its events. */
export function bgmControlsMarkup(
  settings: BgmSettings | undefined,
  tracks: readonly CustomBgmSummary[],
  { isPreviewing = false, compact = false, category = 'all', collapsed = false }: BgmControlsOptions = {},
): Markup {
  const bgm = normalizeBgm(settings);
  const hasMusic = bgm.preset !== 'none';
  const title = collapsed ? '🎵 무료 음악·업로드' : '🎵 무료 음악 18곡 · 외부 음악';
  // The title and the small button both fold the picker, so they share one action and one state.
  const fold = html`data-bgm-action="toggle-collapse" aria-expanded="${String(!collapsed)}"`;
  const head = html`<button type="button" class="bgm-tool-title" ${fold}>
    <b>${title}</b><span class="bgm-tool-badge">${bgmSummaryLabel(bgm)}</span>
  </button>`;
  // Without music this is false instead of markup, and the templates below then show no preview.
  const preview =
    hasMusic &&
    html`<button type="button" class="button small ${isPreviewing && 'is-playing'}" data-bgm-action="preview">${isPreviewing ? '■ 정지' : '▶ 미리듣기'}</button>`;
  const size = compact && 'is-compact';

  // The file input stays in the folded form because the upload button is there too. Tabs and
  // tracks are absent, so `filterBgmControlsDom` finds nothing to change in it.
  if (collapsed) {
    return html`<div class="bgm-tool is-collapsed ${size}">
      ${head}
      <div class="bgm-tool-buttons">
        <button type="button" class="button small" data-bgm-action="upload-file" aria-label="외부 음악 파일 업로드">⬆️ 외부 음악</button>
        ${preview}
        <button type="button" class="button small" ${fold}>펼치기 ▾</button>
      </div>
      ${fileInput}
    </div>`;
  }
  return html`<div class="bgm-tool ${size}">
    ${head}
    <div class="bgm-tool-buttons">
      ${preview}
      <button type="button" class="button small bgm-collapse-btn is-open" ${fold}>접기 ▴</button>
    </div>
    <button type="button" class="button small bgm-upload" data-bgm-action="upload-file">⬆️ 외부 음악 가져오기 (MP3·M4A·WAV·영상음성 업로드)</button>
    ${fileInput}
    ${categoryTabs(category, tracks.length)}
    ${trackChoice(bgm, tracks, category)}
    ${hasMusic && mixRow(bgm)}
  </div>`;
}

const fileInput = html`<input type="file" class="bgm-file-input" data-bgm-file hidden aria-label="외부 음악 파일 선택"
  accept="audio/*,.mp3,.m4a,.wav,.aac,.ogg,.flac,video/*">`;

/** Class and state of a button that stays pressed. */
const choice = (isActive: boolean, className = '') =>
  html`class="${className} ${isActive && 'is-active'}" aria-pressed="${String(isActive)}"`;

function categoryTabs(category: BgmTab, trackCount: number): Markup {
  const tabs = BGM_CATEGORIES.map(({ id, label }) => {
    // With two tracks the label ends in " (2)"; with none it stays bare.
    const count = id === 'custom' && trackCount > 0 && ` (${trackCount})`;
    return html`<button type="button" ${choice(id === category)} data-bgm-cat="${id}">${label}${count}</button>`;
  });
  return html`<div class="bgm-tabs" role="group" aria-label="배경음악 분류">${tabs}</div>`;
}

function trackChoice(bgm: BgmSettings, tracks: readonly CustomBgmSummary[], category: BgmTab): Markup {
  // A `customId` counts only under the custom preset. Otherwise an id left in the settings would
  // mark a row as chosen beside the active chip.
  const chosenId = bgm.preset === 'custom' ? bgm.customId : undefined;
  // The chosen track may be absent from the list. It then gets a row of its own, named from the
  // settings, so that the choice stays visible.
  const isLost = chosenId && !tracks.some(({ id }) => id === chosenId);
  const rows = tracks.map(({ id, name }) => customRow(id, name, id === chosenId, category, true));
  const chips = BGM_PRESETS.map(({ id, category: own, name }) => {
    const isActive = id === bgm.preset;
    return html`<button type="button" ${choice(isActive, 'bgm-chip')} data-bgm-preset="${id}" data-bgm-item-cat="${own}"
      ${isLeftOut(own, category, isActive) && 'hidden'}>${name}</button>`;
  });
  // The hint shows only under the custom tab, and only with neither a stored nor a lost row.
  // `filterBgmControlsDom` repeats this condition on the page, so the two must change together.
  return html`<p class="bgm-custom-empty" ${(category !== 'custom' || rows.length > 0 || isLost) && 'hidden'}>아직
      업로드한 외부 음악이 없어요. 위 <b>⬆️ 외부 음악 가져오기</b> 버튼으로 휴대폰의 MP3·음원·영상 파일을 불러오세요.</p>
    <div class="bgm-preset-chips" role="group" aria-label="배경음악 선택">
      ${chips}${rows}
      ${isLost && customRow(chosenId, bgm.customName ?? UNNAMED_BGM, true, category, false)}
    </div>`;
}

/**
 * A lost track passes false for `isStored` and gets no delete button, as the list has no entry for
 * it. The filter relies on the class and category of the outer element.
 */
function customRow(id: string, name: string, isActive: boolean, category: BgmTab, isStored: boolean): Markup {
  return html`<div class="bgm-custom-row ${isActive && 'is-active'}" data-bgm-item-cat="custom"
    ${isLeftOut('custom', category, isActive) && 'hidden'}>
    <button type="button" class="bgm-custom-select" aria-pressed="${String(isActive)}" data-bgm-custom="${id}"
      data-bgm-custom-name="${name}">📁 ${name}</button>
    ${isStored && html`<button type="button" class="bgm-custom-del" data-bgm-delete="${id}" aria-label="${name} 음악 삭제" title="목록에서 삭제">✕</button>`}
  </div>`;
}

function mixRow({ mode, volume }: BgmSettings): Markup {
  // A volume of 0.55 times 100 gives 55.00000000000001; rounding keeps the label and the slider at
  // 55.
  const percent = Math.round(volume * 100);
  return html`<div class="bgm-mix-row">
    <div class="bgm-modes" role="group" aria-label="원본 소리 처리">
      <button type="button" ${choice(mode === 'replace')} data-bgm-mode="replace">음악으로 교체 (원본 끔)</button>
      <button type="button" ${choice(mode === 'mix')} data-bgm-mode="mix">원본 소리+음악 함께</button>
    </div>
    <label class="bgm-vol-label"><span>음량 <b>${percent}%</b></span>
      <input type="range" data-bgm-volume min="10" max="100" step="5" value="${percent}" aria-label="배경음악 음량"></label>
  </div>`;
}

/** Whether a category hides a track. The chosen one stays in sight under every category. */
function isLeftOut(own: string | undefined, category: BgmTab, isActive: boolean): boolean {
  // Under `custom`, an idle chip of another category is left out, but one whose own category is
  // `all` stays.
  return category !== 'all' && own !== 'all' && own !== category && !isActive;
}

/** Shows a category of a picker that is on the page, without drawing it anew. */
export function filterBgmControlsDom(root: Element | null | undefined, category: BgmTab = 'all'): void {
  if (!root) return;
  for (const tab of root.querySelectorAll<HTMLElement>('[data-bgm-cat]')) {
    const isActive = tab.dataset.bgmCat === category;
    tab.classList.toggle('is-active', isActive);
    tab.ariaPressed = String(isActive);
  }
  for (const item of root.querySelectorAll<HTMLElement>('.bgm-preset-chips > *')) {
    // The class has to show the current choice before this runs: a stale `is-active` would keep
    // the wrong track in sight.
    item.hidden = isLeftOut(item.dataset.bgmItemCat, category, item.classList.contains('is-active'));
  }
  const hint = root.querySelector<HTMLElement>('.bgm-custom-empty');
  // A lost track has a row as well, so looking for any row matches the check of `rows` and
  // `isLost` in `trackChoice`.
  if (hint) hint.hidden = category !== 'custom' || root.querySelector('.bgm-custom-row') !== null;
}
