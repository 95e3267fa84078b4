/*
 * Renders the panel in which the title and description of an upload are edited, and refreshes it
 * in place. uploadCopyPanel gives the whole section for a render of the page, while
 * syncUploadCopyUI patches the contents of a section that is already there. Both take the state
 * from currentUploadCopy and pass it through panelContent, so a change to the markup reaches both
 * paths. Buttons carry only data attributes here, by which a click handler finds them.
 */
import { isNative } from '../../bridge/plugins';
import type { UploadCopy } from '../../model/planning';
import type { TranslationTarget } from '../../model/translation';
import { html, type Markup, textareaValue } from '../../shared/html';
import { icon } from '../../shared/icons';
import { patchMarkup } from '../../shared/patch';
import type { WorkflowHost } from '../core/workflow-host';
import { currentUploadCopy, type UploadCopyState } from './copy-state';
import { COPY_LIMITS } from './upload-copy-data';

// The panel of the upload's title and description.

export const COPY_FIELDS = ['title', 'description'] as const;

/**
 * The order here is that of the chips. Each id also serves as the chip's `lang`, so that a name is
 * read out in its own language.
 */
export const UPLOAD_LANGUAGES: readonly { id: TranslationTarget; name: string }[] = [
  { id: 'ko', name: '한국어' },
  { id: 'ja', name: '日本語' },
  { id: 'en', name: 'English' },
];

export const copyFieldId = (field: keyof UploadCopy) => `youtube-upload-${field}`;

export const copyField = (field: keyof UploadCopy) =>
  document.querySelector<HTMLInputElement | HTMLTextAreaElement>(`#${copyFieldId(field)}`);

export function uploadCopyPanel(host: WorkflowHost): Markup {
  return html`<section class="panel" id="upload-copy" aria-label="제목과 설명">${panelContent(currentUploadCopy(host))}</section>`;
}

/** Brings the panel up to date, and nothing around it. With `values` that holds for a field being typed in too. */
export function syncUploadCopyUI(host: WorkflowHost, { values = false } = {}): void {
  // Another step may be on the page while a write goes on. Nothing is lost then, as the next
  // render builds the panel from the same state.
  const panel = document.getElementById('upload-copy');
  if (!panel) return;
  const state = currentUploadCopy(host);
  patchMarkup(panel, panelContent(state));
  for (const field of values ? COPY_FIELDS : []) {
    // Once a field has been edited, its value attribute no longer decides what it shows, so the
    // property is set. That can move the caret, hence only on request.
    const element = copyField(field);
    if (element) element.value = state.copy[field];
  }
}

/**
 * The split by isNative has to stay the same as in refineUploadCopy, or the panel would promise
 * the wrong handling of the creator's data.
 */
const whoWrites = () =>
  isNative()
    ? {
        help: '폰 내부 AI가 서버 전송 없이 제목·설명을 자동 작성합니다.',
        privacy: '원본 영상·음성·자막은 외부 서버로 전송되지 않고 이 폰에서만 처리됩니다.',
      }
    : {
        help: '서버 AI가 제목·설명을 자동 작성합니다.',
        privacy: '제목과 자막 시간표만 문구 작성 서버로 보냅니다. 영상·음성은 폰에 남습니다.',
      };

function panelContent(state: UploadCopyState): Markup {
  const { target, source, isWriting, message } = state;
  const { help, privacy } = whoWrites();
  // aria-pressed needs the word "true" or "false", hence String.
  const language = ({ id, name }: (typeof UPLOAD_LANGUAGES)[number]) =>
    html`<button type="button" class="chip" lang="${id}" data-upload-lang="${id}" aria-pressed="${String(id === target.language)}">${name}</button>`;
  return html`
    <h3>제목·설명 · ${target.label}</h3>
    <div class="chips" role="group" aria-label="제목·설명 언어">${UPLOAD_LANGUAGES.map(language)}</div>
    <p class="hint">${help} 내용을 확인하고 복사해 사용하세요.${!source.segments.length && ' 자막 정보가 없어 제목 정보만 사용합니다.'}</p>
    ${textBlock(state, 'title', '제목')}
    ${textBlock(state, 'description', '설명')}
    <div class="button-line">
      <button type="button" class="button" data-action="upload-copy-ai" aria-disabled="${String(isWriting)}">${icon('sparkles')}${isWriting ? 'AI 작성 중…' : 'AI로 다시 작성'}</button>
      ${isWriting && html`<button type="button" class="button" data-action="upload-copy-cancel">대기·작성 취소</button>`}
    </div>
    <p class="hint">${privacy}</p>
    <p class="status flow-message" id="upload-copy-status" role="status">${message}</p>`;
}

/** The key makes the field another one for another video, so that no text of the old one stays in it. */
function textBlock({ fields, copy, target }: UploadCopyState, field: keyof UploadCopy, name: string): Markup {
  // Length counts UTF-16 code units, as maxlength does: 98 letters and one 😀 show as 100/100.
  const text = copy[field];
  const id = copyFieldId(field);
  // maxlength holds back typing only, not a value that a script sets.
  const attributes = html`id="${id}" lang="${target.language}" maxlength="${COPY_LIMITS[field]}" autocomplete="off"`;
  return html`
    <div class="field" data-copy-key="${fields}">
      <div class="spread flow-line"><label for="${id}">${name}</label><span>${text.length}/${COPY_LIMITS[field]}</span></div>
      ${field === 'title' ? html`<input ${attributes} value="${text}">` : html`<textarea ${attributes} rows="6">${textareaValue(text)}</textarea>`}
    </div>
    <div class="button-line">
      <button type="button" class="button small" data-upload-copy="${field}">${name} 복사</button>
      <button type="button" class="button small" data-upload-paste="${field}">${name} 붙여넣기</button>
    </div>`;
}
