/*
 * Builds the sheet of one template and the sheet with the form for a new one, and saves that form.
 * The buttons carry hooks instead of handlers, so the rows of the library have to know the same
 * names. A saved template becomes the style of the draft before the flow moves on.
 */
import { captionPreset, createCustomTemplate } from '../../model/templates';
import { html, partOf } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { SheetOptions } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { changeDraft } from '../core/draft';
import { goFlowStep } from '../core/flow';
import type { WorkflowHost } from '../core/workflow-host';
import { templatePreview } from './miniature';
import { type Arrangement, arrangementOf } from './template-data';

// The two sheets of the template library: one template, and a new one.

const descriptions: Record<Arrangement, string> = {
  boxed:
    '위 제목과 아래 자막에 흰 상자를 둔 9:16 배치입니다. 편집기의 위치·폰트에서 상자 색·위치·크기를 조절할 수 있어요.',
  graphic: '가운데에 원본 영상, 아래쪽에 그래픽 자막을 표시하는 9:16 배치입니다.',
  split: '제목·영상·자막·채널 표시를 나눈 9:16 배치입니다.',
};

export function showTemplate(host: WorkflowHost, id: string, options: SheetOptions = {}): void {
  const template = captionPreset(id);
  // Opens the same template again, marked as reached by going back. What the caller hands in comes
  // last and can override that mark.
  const reopen = (again?: SheetOptions) => showTemplate(host, id, { fromBack: true, ...again });
  const body = html`
    <div class="stack flow-stack template-detail">
      ${templatePreview(template)}
      <p class="lead">${descriptions[arrangementOf(template)]}</p>
      <button type="button" class="button next" data-template-apply="${template.id}">${icon('check')}이 템플릿 선택</button>
      <button type="button" class="button" data-template-demo="${template.id}">${icon('play')}샘플 영상 재생</button>
    </div>`;
  // The options follow `reopen`, so one given by the caller replaces the one made here.
  host.sheet(template.name, body, { reopen, ...options });
}

export function newTemplateSheet(host: WorkflowHost): void {
  // The names given to these inputs are the keys that `saveNewTemplate` reads from the form, so
  // they must match.
  const color = (name: string, label: string, value: string) =>
    html`<label class="field">${label}<input type="color" name="${name}" value="${value}"></label>`;
  host.sheet(
    '새 템플릿',
    html`
      <form id="new-template-form" class="stack flow-stack">
        <label class="field">템플릿 이름<input name="name" required maxlength="40" placeholder="나의 영상 템플릿" autocomplete="off"></label>
        <div class="template-colors">
          ${color('background', '배경', '#141818')}${color('foreground', '글자', '#ffffff')}${color('accent', '강조', '#b8f17f')}
        </div>
        <p class="hint">상단 제목 · 가운데 영상 · 하단 자막 · 채널 표시가 있는 9:16 배치입니다. 문구는 영상 편집에서 바꿀 수 있어요.</p>
        <p class="status error form-error" role="alert"></p>
        <button type="submit" class="button next">템플릿 저장</button>
      </form>`,
  );
}

export async function saveNewTemplate(host: WorkflowHost, form: HTMLFormElement, fields: FormData): Promise<void> {
  // A field that the form lacks is read as an empty text, not as "null".
  const text = (name: string) => String(fields.get(name) ?? '');
  try {
    // The order matters: the draft needs the id that creating the template answers, and the next
    // step is opened after the draft has taken it. A failure in any of these skips the rest.
    const { id } = await createCustomTemplate({
      name: text('name'),
      background: text('background'),
      foreground: text('foreground'),
      accent: text('accent'),
    });
    await changeDraft({ style: id, chosenStyle: id });
    goFlowStep(host, 3);
  } catch (error) {
    // The error is told inside the form and not thrown on, so the sheet stays open with all that
    // was entered.
    partOf(form, '.form-error').textContent = messageOf(
      error,
      '템플릿을 저장하지 못했어요. 기기 저장 공간을 확인해주세요.',
    );
  }
}
