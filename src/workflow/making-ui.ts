/*
 * Builds the markup of step 4 and ties its fields to the draft, which is the state they share.
 * Painting reads the draft and the linked original; input then goes back through changeDraft, one
 * field at a time. showTexts covers the other direction, when the draft has changed by another way
 * than typing, and needs the markup to be in place already, since it looks the fields up in it.
 */
import { html, type Markup, partOf, textareaValue } from '../shared/html';
import { icon } from '../shared/icons';
import { onAction, type Rows } from '../shared/room';
import { changeDraft, workflowDraft } from './core/draft';
import { accent } from './core/flow';
import { workflowProject } from './core/original';
import type { WorkflowHost } from './core/workflow-host';
import { workflowAutomaticControls } from './making/automatic';
import { workflowChannelControl } from './making/channel-design-ui';
import { linkBox } from './making/link-ui';
import { recommendControls } from './making/music-ui';
import { openWorkflowEditor, practise } from './making/open-editor';
import { originalControls, workflowReadySource } from './making/original-ui';
import { rightsControls } from './making/rights-ui';
import { workflowTemplateControl } from './templates/choice-ui';

// Step 4, from top to bottom.

/** The texts that the draft keeps as they are typed. */
const textFields = [
  ['#workflow-url', 'url'],
  ['#workflow-headline', 'headline'],
  ['#workflow-caption', 'caption'],
] as const;

/**
 * A pair added here is stored on input without further wiring; only one in textFields is also
 * written back by showTexts.
 */
const boundFields = [
  ...textFields,
  ['#workflow-auto-count', 'autoCount'],
  ['#workflow-auto-language', 'autoLanguage'],
  ['#workflow-output-language', 'outputLanguage'],
] as const;

/**
 * Each input patches just its own key, so typing a headline leaves the caption alone. Typing a
 * link changes only the draft's url; its id, and so the video, stays until the link is applied.
 */
export function makingRows(host: WorkflowHost): Rows {
  return {
    clicks: [
      onAction('workflow-create', () => openWorkflowEditor(host)),
      onAction('workflow-sample', () => practise(host)),
    ],
    inputs: boundFields.map(([field, name]) => ({ field, run: ({ value }) => changeDraft({ [name]: value }) })),
  };
}

/**
 * Shows the draft's texts also where the cursor stands. No render writes there, so the text of another video or window
 * would stay.
 */
export function showTexts(main: HTMLElement): void {
  for (const [selector, name] of textFields) {
    const field = partOf<HTMLInputElement | HTMLTextAreaElement>(main, selector);
    const text = workflowDraft()[name];
    // After typing, the draft already equals the field, so nothing is assigned. Assigning a
    // different text would move the cursor to the end.
    if (field.value !== text) field.value = text;
  }
}

export function workflowCreationContent(host: WorkflowHost): Markup {
  const { headline, caption } = workflowDraft();
  // Without a linked original, direct editing is disabled and accent answers false, so the batch
  // button isn't marked as the next step. With one it gets 'next floating', except on the home
  // route.
  return html`
    <section class="stack flow-stack" aria-label="쇼츠 생성과 수동 조정">
      ${originalControls(host)}
      ${rightsControls(host)}
      ${recommendControls(host)}
      <div class="button-line">
        <button type="button" class="button" id="workflow-results-open" data-action="workflow-results">생성 결과 · 수동 조정</button>
        <button type="button" class="button" id="workflow-ready-edit" data-action="workflow-create" ${!workflowProject(host) && 'disabled'}>원본 직접 편집</button>
      </div>
    </section>
    ${workflowChannelControl(host)}
    ${workflowReadySource(host)}
    ${workflowTemplateControl(host)}
    ${workflowAutomaticControls()}
    ${linkBox()}
    <div class="panel" id="workflow-texts">
      <label class="field">상단 제목<textarea id="workflow-headline" rows="2" maxlength="80" placeholder="영상에 표시할 제목">${textareaValue(headline)}</textarea></label>
      <label class="field">자막 문구<textarea id="workflow-caption" rows="2" maxlength="120" placeholder="영상에 표시할 자막">${textareaValue(caption)}</textarea></label>
    </div>
    <button type="button" class="button ${accent(host, Boolean(workflowProject(host))) && 'next floating'}" data-action="workflow-batch">${icon('sparkles')}쇼츠 만들기 · 결과 확인</button>
    <p class="hint">직접 촬영했거나 사용 권한이 있는 원본 파일을 선택하세요. 편집 화면에서 구간·자막을 확인한 뒤 ‘영상 만들기’를 누르세요.</p>
    <button type="button" class="button" data-action="workflow-sample">${icon('scissors')}예시 영상으로 연습하기</button>`;
}
