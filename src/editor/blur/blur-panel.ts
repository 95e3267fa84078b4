/*
 * Turns the editor's state into the markup of the blur panel, either one folded bar with a summary
 * or the full panel with its list. Markup is built from the outside in: panel, list, the head of
 * each box, and the time tools of the one that is open. Nothing here changes a box. The controls
 * carry data attributes, and the blur ones are matched by the click and field tables in
 * blur-tool.ts, so a word that is renamed here has to be renamed there as well.
 */
import type { BlurBox } from '../../model/blur-box';
import { isBlurBoxActive } from '../../render/picture/blur-boxes';
import { html, type Markup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { stageTime } from '../core/stage-data';
import type { EditorState } from '../core/state';
import { type ListedBlur, listedBlurs, selectedBlur } from './blur-data';
import { type Bound, blurTimeLabel, timeText } from './blur-times';

/**
 * Shown in the panel's counter, and the length at which addBox in blur-tool.ts refuses another
 * box.
 */
export const MAX_BLURS = 6;

/** Paints the boxes as a list, with the times at which they apply. */
export function renderTrimBlurTool(editor: EditorState): void {
  const section = editor.find('.trim-blur-tool');
  if (!section) return;
  // The section is patched in place, so a time that is half typed survives a repaint; the test
  // types 99, repaints, and the 99 still counts.
  patchMarkup(section, editor.blurToolCollapsed ? foldedMarkup(editor) : panelMarkup(editor));
  // Its time and its play button are painted with those of the stage.
  if (editor.find('#trim-blur-now:empty')) editor.updatePlayback();
}

function foldedMarkup({ p }: EditorState): Markup {
  const blurs = listedBlurs(p);
  // A box from 2 s with no end reads 2.0초~끝 in brackets after its name. An empty list gives an
  // empty string, and the bar then falls back to its text for no boxes.
  const summary = blurs.map(({ name, box }) => `${name.replace(' ', '')}(${blurTimeLabel(box)})`).join(' · ');
  return html`
    <button type="button" class="blur-bar" data-edit="expand-blur-tool">
      <b>구간별 블러 (${blurs.length}개 보관됨)</b>
      <span>블러 펼치기 ▾</span>
      <small>${summary || '설정된 블러 없음'}</small>
    </button>`;
}

function panelMarkup(editor: EditorState): Markup {
  const blurs = listedBlurs(editor.p);
  return html`
    <header class="blur-head">
      <h3>구간별 블러 설정 (앞·뒤 분리)</h3>
      <span>${blurs.length}/${MAX_BLURS}개</span>
      <small id="trim-blur-now" data-own></small>
      <button type="button" data-edit="save-collapse-blur">✓ 블러 저장·접기 ▴</button>
    </header>
    <div class="trim-blur-seek-row" role="group" aria-label="블러 시작·종료 위치 찾기">
      <button type="button" data-seek-step="-1">⏪ -1초</button>
      <button type="button" data-seek-step="-0.2">◀ -0.2초</button>
      <button type="button" data-edit="play" data-own></button>
      <button type="button" data-seek-step="0.2">+0.2초 ▶</button>
      <button type="button" data-seek-step="1">+1초 ⏩</button>
    </div>
    <div class="blur-add">
      <button type="button" class="chip" data-edit="add-blur-front">＋ 앞부분 블러 (~현재)</button>
      <button type="button" class="chip" data-edit="add-blur-back">＋ 뒤부분 블러 (현재~)</button>
      <button type="button" class="chip" data-edit="add-blur-range">＋ 선택 구간 블러</button>
      <button type="button" class="chip" data-edit="add-blur-box">＋ 전체 시간 블러</button>
    </div>
    ${blurs.length ? listMarkup(editor, blurs) : hint}`;
}

/**
 * Takes the place of the list while there are no boxes. It is read when panelMarkup runs, by which
 * time the module has been evaluated, so standing below its user does no harm.
 */
const hint = html`
  <p class="help">앞부분과 뒤부분에 각각 다른 블러가 필요하면 <b>-1초 · +1초</b>로 경계 위치를 찾은 뒤 <b>＋ 앞부분 블러</b>와 <b>＋ 뒤부분 블러</b>를 각각 추가하세요. 서로 다른 시간대에 따로 적용됩니다.</p>`;

function listMarkup(editor: EditorState, blurs: ListedBlur[]): Markup {
  // Undefined when nothing is selected, in which case no item is marked or opened. An item needs
  // both the selection and blurItemOpen to show its tools.
  const selectedId = selectedBlur(editor)?.id;
  const time = stageTime(editor);
  return html`
    <ul class="blur-list">
      ${blurs.map(blur => {
        const isSelected = blur.id === selectedId;
        const isOpen = isSelected && editor.blurItemOpen;
        const isShown = isBlurBoxActive(blur.box, time);
        return html`
          <li class="${isSelected && 'is-selected'}" data-blur-item="${blur.id}">
            ${headMarkup(blur, isOpen, isShown)}
            ${isOpen && toolsMarkup(editor, blur)}
          </li>`;
      })}
    </ul>`;
}

function headMarkup({ id, name, box }: ListedBlur, isOpen: boolean, isShown: boolean): Markup {
  // Pressing a closed item moves the stage only if the box does not apply at the present time, so
  // the hint promises a move (이동) in that case alone.
  const closedHint = isShown ? '표시 중 · 눌러서 펼치기 ▾' : '눌러서 펼치기·이동 ▾';
  return html`
    <div class="blur-row">
      <button type="button" data-select-blur="${id}" aria-expanded="${String(isOpen)}">
        <b>${name}</b> ${blurTimeLabel(box)} <small>${isOpen ? '편집 중 ▴' : closedHint}</small>
      </button>
      ${isOpen && html`<button type="button" data-edit="save-collapse-blur">저장·접기</button>`}
      <button type="button" data-remove-blur="${id}" aria-label="${name} 삭제">삭제</button>
    </div>`;
}

/**
 * The keys are the modes of timeModes in blur-times.ts, where setTimes looks them up. A key that
 * is absent there would leave the times as they are.
 */
const TIME_BUTTONS = {
  'set-start': '시작=현재위치',
  'set-end': '끝=현재위치',
  'to-now': '앞부분(~현재)',
  'from-now': '뒤부분(현재~)',
  'trim-range': '파형 선택구간',
  all: '전체시간',
};

function toolsMarkup({ duration, p }: EditorState, { id, box }: ListedBlur): Markup {
  // Shared by the tool buttons: onTarget in blur-tool.ts reads the box's id from this attribute,
  // while the other attribute says what to do.
  const target = html`type="button" data-blur-target="${id}"`;
  // Limits what the number fields offer: 10 while the duration is still 0, and at least 1 for a
  // very short source. The stored value is clamped separately by setBound.
  const latest = Math.max(1, duration || 10);
  return html`
    <div class="blur-modes">
      <button ${target} class="chip" data-blur-fit="tight">🎯 글자 경계 맞춤</button>
      ${Object.entries(TIME_BUTTONS).map(
        ([mode, name]) => html`<button ${target} class="chip" data-blur-time="${mode}">${name}</button>`,
      )}
    </div>
    <div class="blur-bounds">
      ${boundMarkup(id, box, 'start', '시작', 0, latest)}
      ${boundMarkup(id, box, 'end', '끝', duration || p.end || 10, latest)}
    </div>`;
}

/** The field and the steps for one bound of a box. `open` is the second that an open bound amounts to. */
function boundMarkup(id: string, box: BlurBox, bound: Bound, name: string, open: number, latest: number): Markup {
  // The value joins bound and step, as in start:-1 or end:1, and stepBound splits it at the colon
  // again.
  const step = (by: 1 | -1, way: string) => html`
    <button type="button" data-blur-target="${id}" data-blur-field-step="${bound}:${by}" aria-label="블러 ${name} 1초 ${way}">${by > 0 ? '+' : '-'}1초</button>`;
  // An open bound leaves the field empty and shows its effective second as the placeholder, so the
  // creator can tell an absent time from a typed one.
  return html`
    <div>
      <label>${name}
        <input type="number" inputmode="decimal" data-blur-target="${id}" data-blur-range-field="${bound}" min="0" max="${timeText(latest)}" step="0.1"
          value="${timeText(box[bound])}" placeholder="${timeText(open)}">
      </label>
      ${step(-1, '뒤로')}${step(1, '앞으로')}
    </div>`;
}
