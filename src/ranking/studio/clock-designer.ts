/*
 * Lets a rank card be designed on a copy of its settings while the card plays in the large viewer.
 * Opening fills studio.clockPreview with that copy and with what the preview column showed. Clicks
 * and fields change the copy through redesign or chooseLayout, and each change starts the loop
 * again. applyDesign writes the copy into the project, and onLargeViewClosed drops it and restores
 * the column. The handlers do nothing while no clockPreview is set.
 */
import { html, type Markup, partOf } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import {
  actionButton,
  checkField,
  colorField,
  controlValue,
  elementOf,
  pressedChoices,
  sliderField,
  textField,
} from '../core/controls';
import { changed } from '../core/edits';
import { drawActiveRow, restoreLargeFrame, runPlayback, stop, stopPicture } from '../core/stage';
import {
  activeRow,
  type ClockPreview,
  isDisposed,
  onRankAction,
  rowWithId,
  type Studio,
  type StudioClick,
  type StudioField,
} from '../core/state';
import {
  changeRankCards,
  FRAME_HEIGHT,
  FRAME_WIDTH,
  type RankCardSettings,
  rankCardClockDesigns,
  rankCardClockLayouts,
  rankCardFonts,
  rankCardSettings,
  rankCardStyles,
  type WithRankCards,
} from '../model/cards-data';
import { cardRanges, LONGEST_CARD_LABEL } from './cards-ui';
import './clock-designer.css';

// A sandbox in the large viewer: the rank card loops while its texts and its clock are designed. Nothing reaches the
// project until the design is applied.

type CardKey = keyof RankCardSettings;

/** What the reset of each tab takes back. */
const resetKeys: Record<ClockPreview['tab'], readonly CardKey[]> = {
  text: ['font', 'style', 'labelSize', 'numberSize', 'textColor', 'numberColor', 'background', 'y', 'showTitle'],
  clock: [
    'clockDesign',
    'clockScale',
    'clockThickness',
    'clockColor',
    'clockAccentColor',
    'clockHandColor',
    'clockShowTime',
  ],
};

/**
 * Written behind the number of a slider: a thickness of 4 reads "4px". The two text sizes have no
 * entry and so no unit.
 */
const units: Partial<Record<CardKey, string>> = { y: '%', clockScale: '%', clockThickness: 'px' };

function openClockPreview(studio: Studio): Promise<void> {
  const { host } = studio;
  stop(studio);
  studio.largeViewMode = 'design';
  const settings = rankCardSettings(studio.project);
  // Taken before the viewer opens and the loop starts, because these are the values that
  // onLargeViewClosed writes back. The layout is kept beside the settings, not only in them, so
  // resetting a tab leaves it alone.
  studio.clockPreview = {
    settings,
    rowId: activeRow(studio).id,
    layout: settings.clockLayout,
    tab: 'text',
    image: readPicture(studio),
    returnTime: studio.currentTime,
    returnKind: studio.previewKind,
    returnHeading: partOf(host, '.rank-preview-heading').textContent,
    returnTimeLabel: partOf(host, '.rank-time').textContent,
    returnScrub: partOf<HTMLInputElement>(host, '.rank-scrub').value,
  };
  const dialog = studio.liveInspector.open();
  dialog.classList.add('rank-design-view', 'rank-clock-viewer');
  const designer = elementOf(html`<div class="rank-clock"></div>`);
  // The empty designer has to be in the dialog before runClockPreview, since paintDesigner looks
  // up .rank-clock to patch its content into it.
  partOf(dialog, '.editor-preview-controls').prepend(designer);
  // The toggle event of a details element does not bubble, so a listener on the wrapper receives
  // it only in the capture phase.
  designer.addEventListener('toggle', () => studio.liveInspector.reset(), { capture: true });
  return runClockPreview(studio);
}

const surfaceOf = ({ host }: Studio) => partOf<HTMLCanvasElement>(host, '.rank-frame canvas').getContext('2d');

function readPicture(studio: Studio): ImageData | undefined {
  try {
    // Throws when the canvas holds pixels from another origin. No picture is kept then, and
    // closing draws the frame anew through restoreLargeFrame.
    return surfaceOf(studio)?.getImageData(0, 0, FRAME_WIDTH, FRAME_HEIGHT);
  } catch {
    return undefined;
  }
}

/** Shows the design as it is now, and starts its loop anew. */
export async function runClockPreview(studio: Studio): Promise<void> {
  const design = studio.clockPreview;
  // The row is found by id, so the preview stays with the row it was opened for. If that row no
  // longer exists, nothing is played.
  const row = design && rowWithId(studio, design.rowId);
  if (!design || !row) return;
  // Ends the loop of the previous design first. Dragging a slider calls this again and again, and
  // the loops would otherwise overlap.
  stop(studio);
  const dialog = studio.liveInspector.open();
  const heading = `Ranking ${row.rank} · ${rankCardClockLayouts.find(({ id }) => id === design.layout)?.name}`;
  dialog.ariaLabel = heading;
  partOf(dialog, 'h2').textContent = heading;
  partOf(dialog, '.editor-preview-hint').textContent = '디자인을 조절한 뒤 이 디자인 적용을 눌러 반영';
  paintDesigner(studio, design);
  // A throwaway project for the player: the card is switched on even if the project has cards off,
  // and the layout on trial replaces the stored one. studio.project itself is not touched.
  const project = { ...studio.project, rankCards: { ...design.settings, enabled: true, clockLayout: design.layout } };
  await runPlayback(studio, 'Ⅱ 시계 일시정지', () => studio.player.playCard(project, row, { loop: true }));
}

/** Puts back what the preview column showed before the large viewer opened. */
export function onLargeViewClosed(studio: Studio): void {
  const { host, clockPreview: before } = studio;
  // Cleared before the check for a disposed studio, so the design is gone in either case. From
  // here on only the local copy in before is used.
  studio.clockPreview = undefined;
  if (isDisposed(studio)) return;
  stopPicture(studio);
  // Without a design there is nothing to write back, and only the frame is restored below.
  if (before) {
    studio.currentTime = before.returnTime;
    studio.previewKind = before.returnKind;
    partOf(host, '.rank-preview-heading').textContent = before.returnHeading;
    partOf(host, '.rank-time').textContent = before.returnTimeLabel;
    partOf<HTMLInputElement>(host, '.rank-scrub').value = before.returnScrub;
  }
  if (before?.image) surfaceOf(studio)?.putImageData(before.image, 0, 0);
  else restoreLargeFrame(studio);
}

/**
 * Changes the copy, never the project. The settings are wrapped as rankCards because
 * changeRankCards expects the shape of a project. The whole preview then runs again, which
 * repaints the controls and restarts the loop.
 */
function redesign(studio: Studio, change: WithRankCards['rankCards']): Promise<void> | undefined {
  const design = studio.clockPreview;
  if (!design) return undefined;
  design.settings = changeRankCards({ rankCards: design.settings }, change);
  return runClockPreview(studio);
}

/**
 * Passes every key of the tab as undefined, for the clock { clockDesign: undefined, clockScale:
 * undefined, … }, and leaves it to changeRankCards to settle the values. The label is in neither
 * list, so a reset keeps the typed words.
 */
const resetTab = (tab: ClockPreview['tab']) => (studio: Studio) =>
  redesign(studio, Object.fromEntries(resetKeys[tab].map(key => [key, undefined])));

const chooseLayout = (layout: ClockPreview['layout']) => (studio: Studio) => {
  if (studio.clockPreview) studio.clockPreview.layout = layout;
  return runClockPreview(studio);
};

function showTab(studio: Studio, tab: string): void {
  const design = studio.clockPreview;
  if (!design) return;
  // The name comes from an attribute as a plain string. Whatever is not "clock" counts as "text".
  design.tab = tab === 'clock' ? 'clock' : 'text';
  // Only the controls are repainted, so the card plays on while tabs are switched. Both tabs
  // scroll in the same box, which is why it goes back to the top.
  paintDesigner(studio, design);
  partOf(studio.host, '.rank-clock-fields').scrollTop = 0;
}

function applyDesign(studio: Studio): void {
  const design = studio.clockPreview;
  if (!design) return;
  // The layout comes last because settings.clockLayout may still be the one from opening. Unlike
  // in the preview, enabled is not forced: applying a design does not switch the cards on.
  studio.project.rankCards = { ...design.settings, clockLayout: design.layout };
  changed(studio);
  studio.previewKind = 'card';
  drawActiveRow(studio);
  studio.context.toast('글자와 시계 스타일을 적용했어요. 새 영상에 반영돼요.');
}

/**
 * Joined into the click table in events.ts. An entry with an attribute receives that attribute's
 * value, so a press on a font preset becomes redesign(studio, { font }). The ids clock-above and
 * clock-around have to match those that layoutButton puts together.
 */
export const clockClicks: StudioClick[] = [
  onRankAction('card-preview', openClockPreview),
  onRankAction('clock-preview', openClockPreview),
  onRankAction('clock-above', chooseLayout('above')),
  onRankAction('clock-around', chooseLayout('around')),
  onRankAction('clock-reset-text', resetTab('text')),
  onRankAction('clock-reset-design', resetTab('clock')),
  onRankAction('clock-apply', applyDesign),
  { attribute: 'data-rank-style-tab', run: showTab },
  { attribute: 'data-rank-font-preset', run: (studio, font) => redesign(studio, { font }) },
  { attribute: 'data-rank-text-style', run: (studio, style) => redesign(studio, { style }) },
  { attribute: 'data-rank-clock-preset', run: (studio, clockDesign) => redesign(studio, { clockDesign }) },
];

/**
 * The attribute names the setting: a control with data-rank-clock="clockScale" yields {
 * clockScale: value }.
 */
const editClock: StudioField['run'] = (studio, control) =>
  redesign(studio, { [control.dataset.rankClock ?? '']: controlValue(control) });

/**
 * A checkbox fires both input and change. The two selectors exclude each other, so each control is
 * handled for one kind of event only, and the others follow while they are being dragged or typed
 * in.
 */
export const clockInput: StudioField = { field: '[data-rank-clock]:not([type="checkbox"])', run: editClock };
export const clockChange: StudioField = { field: '[data-rank-clock][type="checkbox"]', run: editClock };

/**
 * Both tab panels are rendered each time and the one not chosen is hidden, so switching tabs needs
 * no other markup.
 */
function paintDesigner({ host }: Studio, { settings, layout, tab }: ClockPreview): void {
  const layoutButton = (id: string, label: string) =>
    html`<button type="button" class="chip" data-rank-action="clock-${id}" aria-pressed="${String(id === layout)}">${label}</button>`;
  const tabButton = (id: string, label: string) =>
    html`<button type="button" role="tab" data-rank-style-tab="${id}" aria-selected="${String(id === tab)}">${label}</button>`;
  const markup = html`
    <div class="rank-clock-layouts">
      ${layoutButton('above', '글자 위 시계')}${layoutButton('around', '글자 중심 시계')}
      ${actionButton('clock-apply', '이 디자인 적용', { look: 'small next' })}
    </div>
    <details open>
      <summary class="unfold">글자 · 시계 스타일 설정</summary>
      <div class="rank-clock-fields">
        <div class="tabs" role="tablist" aria-label="글자와 시계 스타일">${tabButton('text', '글자')}${tabButton('clock', '시계')}</div>
        <div role="tabpanel" aria-label="글자 스타일 설정" ${tab !== 'text' && 'hidden'}>${clockTextFields(settings)}</div>
        <div role="tabpanel" aria-label="시계 스타일 설정" ${tab !== 'clock' && 'hidden'}>${clockStyleFields(settings)}</div>
      </div>
    </details>`;
  // Runs after every change, even in the middle of a drag, so the existing elements are patched
  // instead of being built anew.
  patchMarkup(partOf(host, '.rank-clock'), markup);
}

/**
 * Differs from the data-rank-card of the panel in cards-ui.ts. That keeps edits made here on the
 * copy, away from the project.
 */
const hook = (key: CardKey) => html`data-rank-clock="${key}"`;

function slider(label: string, key: keyof typeof cardRanges, settings: RankCardSettings): Markup {
  const shown = html`<b data-clock-value="${key}">${settings[key]}${units[key]}</b>`;
  return sliderField(label, hook(key), settings[key], cardRanges[key], shown);
}

/**
 * Fonts and styles are buttons and arrive through clockClicks. The fields carrying a hook arrive
 * through clockInput and clockChange.
 */
function clockTextFields(settings: RankCardSettings): Markup {
  return html`
    ${textField('시계 안 문구', hook('label'), settings.label, LONGEST_CARD_LABEL)}
    ${pressedChoices('글꼴', 'data-rank-font-preset', rankCardFonts, settings.font)}
    ${pressedChoices('글자 스타일', 'data-rank-text-style', rankCardStyles, settings.style)}
    ${slider('문구 크기', 'labelSize', settings)}${slider('번호 크기', 'numberSize', settings)}${slider('위아래 위치', 'y', settings)}
    <div class="rank-colors">
      ${colorField('글자 색', hook('textColor'), settings.textColor)}
      ${colorField('번호 색', hook('numberColor'), settings.numberColor)}
      ${colorField('화면 배경색', hook('background'), settings.background)}
    </div>
    ${checkField('장면 이름 표시', hook('showTitle'), settings.showTitle)}
    <p class="hint">글자와 번호는 시계 안에 맞춰 자동으로 줄어들 수 있어요.</p>
    ${actionButton('clock-reset-text', '글자 스타일 초기화')}`;
}

function clockStyleFields(settings: RankCardSettings): Markup {
  return html`
    ${pressedChoices('시계 모양', 'data-rank-clock-preset', rankCardClockDesigns, settings.clockDesign)}
    ${slider('시계 크기', 'clockScale', settings)}${slider('테두리 두께', 'clockThickness', settings)}
    <div class="rank-colors">
      ${colorField('시계 테두리 색', hook('clockColor'), settings.clockColor)}
      ${colorField('진행 색', hook('clockAccentColor'), settings.clockAccentColor)}
      ${colorField('바늘 색', hook('clockHandColor'), settings.clockHandColor)}
    </div>
    ${checkField('남은 시간 표시', hook('clockShowTime'), settings.clockShowTime)}
    ${actionButton('clock-reset-design', '시계 디자인 초기화')}`;
}
