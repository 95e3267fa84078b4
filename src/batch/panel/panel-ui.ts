/*
 * Turns the panel's state into the markup of the whole panel: header, production steps with their
 * notice, source, settings and results. `panelMarkup` decides which sections appear and in what
 * order, and takes the larger ones from neighbouring modules. Nothing is remembered between calls,
 * and the buttons here name their action in `data-batch-action` instead of having listeners.
 */
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { LONGEST_SECONDS } from '../../timeline/times';
import { locked, type PanelState } from '../core/state';
import { batchSaveNeedsRecording } from '../job/batch-saving';
import { productionPresentation } from '../job/production-messages';
import { settingsMarkup, sourceMarkup } from './settings-ui';
import { resultsMarkup } from './summary-ui';
import './batch.css';

/**
 * Asks for the context alone, so it can be used where there is no complete state.
 */
export const panelTitle = ({ context }: Pick<PanelState, 'context'>): string =>
  context.replanning ? '새 편집안 만들기' : '쇼츠 만들기';

/** The panel as things stand. A job of chosen ranges has nothing to set, so its results come first. */
export function panelMarkup(state: PanelState): Markup {
  const { batch, context, preparing } = state;
  // Returns before the batch is looked at, so the waiting screen needs no job and offers no
  // shortcuts.
  if (preparing) return html`${headerMarkup('쇼츠 만들기')}${preparingMarkup}`;
  // A job without clips yet has no results section, and the count of 0 below disables the shortcut
  // to it.
  const results = batch?.clips.length ? resultsMarkup(state, batch) : undefined;
  // Decides which of the two places gets `results`. The conditions exclude each other, so the
  // section and the ids in it appear once.
  const isManual = batch?.method === 'manual';
  const count = batch?.clips.length ?? 0;
  const shortcuts = html`
    <div class="batch-shortcuts">
      <button type="button" class="chip" data-batch-action="jump-config">설정</button>
      <button type="button" class="chip" data-batch-action="jump-results" ${!count && 'disabled'}>결과·수동 조정 ${count}개</button>
    </div>`;
  return html`
    ${headerMarkup(panelTitle(state), shortcuts)}
    <div class="batch-body">
      ${context.replanning && html`<p class="hint">보관된 원본으로 AI가 구간을 다시 골라 새 작업을 만듭니다. 개수를 확인하면 ${LONGEST_SECONDS / 60}분 이내에서 내용이 완결되는 구간을 고르고 긴 무음을 자동 정리합니다. 기존 작업과 완성 영상은 보관됩니다.</p>`}
      ${productionMarkup(state)}
      ${isManual && results}
      ${sourceMarkup(state)}
      ${settingsMarkup(state)}
      ${!isManual && results}
    </div>`;
}

/**
 * Depends on no state, so one value serves all calls. The progress bar has no `value`, which makes
 * it show activity without a measure.
 */
const preparingMarkup = html`
  <div class="batch-body">
    <section class="panel batch-summary">
      <h2>선택한 구간으로 쇼츠 제작 준비 중…</h2>
      <p class="status" role="status">잠시만 기다려주세요. 바로 영상 제작을 시작합니다.</p>
      <progress aria-label="쇼츠 제작 준비"></progress>
    </section>
  </div>`;

/**
 * Both the back arrow and the cross carry the action "close"; they differ in their label.
 */
function headerMarkup(title: string, shortcuts?: Markup): Markup {
  return html`
    <header class="batch-header">
      <button type="button" class="icon-button" data-batch-action="close" aria-label="이전 화면으로 돌아가기">${icon('back')}</button>
      <div class="batch-title"><small class="kicker">ZORAVA VOZEVO</small><h1>${title}</h1></div>
      ${shortcuts}
      <button type="button" class="icon-button" data-batch-action="close" aria-label="여러 쇼츠 화면 닫기">${icon('x')}</button>
    </header>`;
}

function productionMarkup(state: PanelState): Markup {
  const { batch } = state;
  // The question about recording is put just for an existing batch, as it needs an id.
  const { steps, notice } = productionPresentation(batch, Boolean(batch && batchSaveNeedsRecording(batch.id)));
  // Gives the attribute's word or false, and false leaves the attribute out.
  const off = locked(state) && 'disabled';
  // An "info" notice gets the role "status", which waits for a pause in what is being read out;
  // other tones get "alert", which interrupts. The offer to plan anew appears once there are
  // clips.
  return html`
    <section class="stack" id="batch-flow" aria-label="영상 제작 진행">
      <ol class="batch-steps">
        ${steps.map((step, index) => html`<li class="${step.state}" ${step.state === 'active' && html`aria-current="step"`}>${index + 1}. ${step.label}</li>`)}
      </ol>
      ${
        notice &&
        html`
          <div class="panel batch-notice is-${notice.tone}" role="${notice.tone === 'info' ? 'status' : 'alert'}">
            <div><b>${notice.title}</b><p class="hint">${notice.message}</p></div>
            <button type="button" class="button next" data-batch-action="${notice.action}" ${off}>${notice.button}</button>
          </div>`
      }
      ${Boolean(batch?.clips.length) && html`<button type="button" class="text-link" data-batch-action="replan" ${off}>새 편집안 만들기</button>`}
    </section>`;
}
