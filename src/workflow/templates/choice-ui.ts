/*
 * Lets the creator choose a template for the draft, from the cards of step 3 or from the sheet
 * that step 4 opens. Both use `templateChoiceGrid`, whose cards carry the template's id and the
 * place they were shown in. A click on a card goes through `choiceRows` to `choose`, which applies
 * the template and only then moves on to step 4. The selected card is worked out from the draft at
 * each drawing, so no choice is stored here.
 */
import type { CaptionPreset } from '../../model/look';
import { captionPreset, orderedTemplates, templatePickerLabel } from '../../model/templates';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { onAction, onHook, type Rows, whileBusy } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { workflowDraft } from '../core/draft';
import { accent, goFlowStep } from '../core/flow';
import { workflowProject } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';
import { applyWorkflowTemplate } from './apply';
import { templatePreview } from './miniature';
import { type Arrangement, arrangementOf, isGraphic } from './template-data';

// Choosing the template of the draft: step 3, and the card and picker of step 4.

export function choiceRows(host: WorkflowHost): Rows {
  // Applying takes a while, as it may touch the saved link and the original, so the pressed button
  // is handed to `whileBusy`. The demos change nothing and go without it.
  return {
    clicks: [
      onHook('data-workflow-template-set', (id, button) => whileBusy(button, host, () => choose(host, id, button))),
      onHook('data-template-expand', id => openDemo(id, true)),
      onHook('data-template-demo', id => openDemo(id, false)),
      onAction('workflow-template-picker', () => workflowTemplateSheet(host)),
    ],
  };
}

async function choose(host: WorkflowHost, id: string, { dataset }: HTMLElement): Promise<void> {
  // An unknown id throws here. The steps below are then skipped, so the sheet stays open and no
  // success is announced.
  const { name } = await applyWorkflowTemplate(host, id);
  // The grid writes its `scope` into the card, which tells a card in the sheet from one on the
  // page. Only the former has a sheet to close.
  if (dataset.templateOrigin === 'workflow-sheet') host.closeSheet({ discardChain: true });
  goFlowStep(host, 4);
  host.toast(`${name} 템플릿을 적용했어요.`);
}

/**
 * The player for the demos is fetched when one is first asked for. Both buttons open the same demo
 * and differ only in `inspection`.
 */
async function openDemo(id: string, inspection: boolean): Promise<void> {
  const { openTemplateDemo } = await whileHere(import('../../render/preview/template-demo'));
  openTemplateDemo(captionPreset(id), { icon, inspection });
}

/** The two ways to look at a template closely. */
export function demoButtons({ id, name }: CaptionPreset): Markup {
  return html`
    <div class="template-demos">
      <button type="button" class="button small" data-template-expand="${id}" aria-label="${name} 확대 보기">확대 보기</button>
      <button type="button" class="button small" data-template-demo="${id}" aria-label="${name} 샘플 재생">샘플 재생</button>
    </div>`;
}

/**
 * Becomes part of each card's id, so the grid on the page and the one in the sheet above it don't
 * share ids.
 */
type Scope = 'workflow-panel' | 'workflow-sheet' | 'saved';

/** One card for each template. With a `sourceId` the cards give their template to that saved link, not to the draft. */
export function templateChoiceGrid(selected: string, scope: Scope, sourceId = ''): Markup {
  // The cards are compared with this very object and not by id, so the mark relies on
  // `captionPreset` and `orderedTemplates` handing out the same presets.
  const chosen = captionPreset(selected);
  const card = (template: CaptionPreset, index: number) => {
    const { id, name } = template;
    // The hook decides who answers the click. With a `sourceId` the card lacks
    // `data-workflow-template-set`, so `choose` isn't called for it.
    const hook = sourceId
      ? html`data-source-template-set="${id}" data-source-id="${sourceId}"`
      : html`data-workflow-template-set="${id}" data-template-origin="${scope}"`;
    return html`
      <li class="template-card" data-card="${id}">
        <button type="button" class="template-pick" id="${scope}-template-choice-${id}" ${hook} aria-pressed="${String(template === chosen)}" aria-label="템플릿 ${index + 1} · ${name} 적용">
          ${templatePreview(template)}
          <b>${index + 1}. ${name}</b>
        </button>
        <span class="template-state" aria-hidden="true">${template === chosen ? '선택됨' : '이 템플릿 적용'}</span>
        ${demoButtons(template)}
      </li>`;
  };
  return html`<ul class="template-grid">${orderedTemplates().map(card)}</ul>`;
}

export function workflowTemplateContent(host: WorkflowHost): Markup {
  // An original can be open without a video id, so either one is enough to name a video. The
  // draft's title goes first and the original's fills in when it's empty.
  const { id, title, style } = workflowDraft();
  const original = workflowProject(host);
  return html`
    <p class="hint">${id || original ? `적용 영상: ${title || original?.title}` : '확대 보기로 글자를 확인하고, 카드를 눌러 템플릿을 적용하세요.'}</p>
    ${templateChoiceGrid(style, 'workflow-panel')}
    <button type="button" class="button ${accent(host)}" data-flow-jump="4">선택한 템플릿으로 쇼츠 만들기</button>`;
}

/** Where the cards are one row, as on the home page, moves that to the chosen one. */
export function showChosenTemplate(main: HTMLElement): void {
  const card = main.querySelector<HTMLElement>('.template-card:has([aria-pressed="true"])');
  const row = card?.parentElement;
  // Puts the middle of the card in the middle of the row. A card 200 wide at 620, in a row 400
  // wide at 20, gives 620 - 20 - (400 - 200) / 2 = 500. For the first and last cards the browser
  // stops at the end of the row. Without a chosen card nothing moves.
  if (row) row.scrollLeft = card.offsetLeft - row.offsetLeft - (row.clientWidth - card.offsetWidth) / 2;
}

/**
 * Typed by `Arrangement`, so a new arrangement doesn't compile until it has its line here.
 */
const layoutLines: Record<Arrangement, string> = {
  boxed: '위 제목 상자 · 가운데 영상 · 아래 자막 상자',
  graphic: '가운데 영상 · 아래쪽 그래픽 자막',
  split: '제목·영상·자막을 나누는 세로 배치',
};

/** The card of the template that step 4 applies. */
export function workflowTemplateControl(host: WorkflowHost): Markup {
  // Goes by the draft, even with an original connected; the original only changes the hint below.
  const template = captionPreset(workflowDraft().style);
  const { id, name } = template;
  return html`
    <section class="panel" aria-label="적용된 템플릿">
      <div class="template-applied">
        ${templatePreview(template)}
        <div>
          <p class="hint">적용된 템플릿</p>
          <h3>${name}</h3>
          <p class="hint">${layoutLines[arrangementOf(template)]}</p>
          <p class="hint">${workflowProject(host) ? '연결된 편집 작업에도 적용했어요.' : '원본을 선택하면 이 디자인으로 편집해요.'}</p>
          <button type="button" class="button small" data-template-demo="${id}">${icon('play')}샘플 재생</button>
        </div>
      </div>
      <div class="spread flow-line">
        <span class="hint">적용 템플릿: ${name}</span>
        <button type="button" class="button small" id="workflow-template-picker-open" data-action="workflow-template-picker">${templatePickerLabel(id)}</button>
      </div>
      ${isGraphic(template) && html`<p class="hint">가운데 영상은 항상 보이고, 자막을 입력하면 아래쪽 카드에 표시돼요.</p>`}
    </section>`;
}

/**
 * Shows the draft as it is at the moment of opening. The scope `workflow-sheet` is what later lets
 * `choose` close this sheet.
 */
function workflowTemplateSheet(host: WorkflowHost): void {
  const { title, style } = workflowDraft();
  host.sheet(
    '적용 템플릿 고르기',
    html`
      <p class="lead">${title || '쇼츠 만들기에 적용할 템플릿을 골라주세요.'}</p>
      ${templateChoiceGrid(style, 'workflow-sheet')}`,
  );
}
