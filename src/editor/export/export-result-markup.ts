/*
 * Builds the markup of the sheet that shows a finished video, with its notes, its buttons and the
 * rows that the editor's context allows. `resultMarkup` is the frame: the quick edit fields, the
 * rights panel and the save status start out empty and are filled in by the code that opens the
 * sheet. `resultFacts` stands apart from it so that the line of facts can be written again once
 * the player knows the real length.
 */
import { isNative } from '../../bridge/plugins';
import type { EditorOutput } from '../../model/editor-output';
import { SOUND_UNREADABLE } from '../../render/recording/source-check';
import { html, type Markup } from '../../shared/html';
import type { EditorState } from '../core/state';

/**
 * Sizes are counted in steps of 1024, so a file of 5,242,880 bytes reads as 5.0 MB.
 */
const MEGABYTE = 1024 * 1024;

/** What the file is, in one line. */
export function resultFacts({ formatDuration }: EditorState, output: EditorOutput, seconds = output.duration): string {
  const { name, blob, snapshot } = output;
  const size = `${(blob.size / MEGABYTE).toFixed(1)} MB`;
  // The type may carry codecs after `video/mp4`, so it is searched and not compared. Whatever is
  // not MP4 is named WebM.
  return [name, snapshot.ratio, blob.type.includes('mp4') ? 'MP4' : 'WebM', formatDuration(seconds), size].join(' · ');
}

/** The sheet around its changing parts, which are painted into it. */
export function resultMarkup(editor: EditorState, output: EditorOutput): Markup {
  const { context, icon } = editor;
  const { blob, cutShort, soundUnreadable, duration } = output;
  const isMp4 = blob.type.includes('mp4');
  // `action` becomes the value of `data-edit`, by which the click table finds what to run, so it
  // has to be a word that table knows.
  const row = (action: string, drawing: string, label: string) =>
    html`<button type="button" class="row" data-edit="${action}">${icon(drawing)}${label}${icon('chevron')}</button>`;
  // Optional parts are written as `condition && markup`, so `html` has to print nothing for false
  // and undefined. The ids and classes are looked up by the code that fills the sheet. The save
  // button in `.pair` comes before the row with the same action, because the label of the save
  // state is painted on the one that is found first.
  return html`
    <header>
      <h2 tabindex="-1">${heading(output)}</h2>
      <button type="button" class="button small" data-export-jump="trim">${icon('edit-video')}편집하기</button>
    </header>
    <div class="export-watch">
      <video class="export-result-video" controls playsinline preload="metadata" aria-label="완성 영상 재생"></video>
      <p id="export-preview-status">저장 전에 완성 영상을 확인하거나 아래에서 제목·자막 스타일을 바로 수정하세요.</p>
      <p class="export-facts">${resultFacts(editor, output)}</p>
      ${soundUnreadable && html`<p class="export-cut-short">${SOUND_UNREADABLE}</p>`}
      ${cutShort && html`<p class="export-cut-short">재생이 중간에 멈춰 앞부분 ${duration.toFixed(1)}초만 담겼어요. 다시 만들어주세요.</p>`}
      <div class="pair">
        <button type="button" class="button next" data-edit="save-export">💾 파일 저장</button>
        <button type="button" class="button" data-edit="share-export">📤 공유하기</button>
      </div>
      <p id="export-save-status" role="status"></p>
      <p>${
        isMp4
          ? '기기의 파일 앱 또는 다운로드 폴더에서 확인해주세요.'
          : 'WebM을 지원하지 않는 앱에는 MP4 변환 후 올려주세요.'
      }</p>
    </div>
    <div class="export-next">
      <div id="export-copyright-panel"></div>
      <section>
        <h3>✏️ 완성 영상 편집</h3>
        <p>제목·자막 스타일·구간 바로 수정</p>
        <div class="export-jumps">${jumps.map(
          ([mode, label]) =>
            html`<button type="button" class="button small" data-export-jump="${mode}">${label}</button>`,
        )}</div>
      </section>
      <details class="export-quick-edit" open>
        <summary class="unfold">⚡ 이 화면에서 상단 제목 · 자막 글자 스타일 · 구간 바로 고치기</summary>
        <div></div>
        <p id="export-quick-dirty" class="export-dirty-note" hidden>수정 사항이 있어요 · 아래 버튼으로 새 영상에 바로 반영하세요.</p>
        <button type="button" class="button wide" data-edit="rerender-export">✨ 수정 반영해 다시 만들기</button>
      </details>
      <div class="rows export-result-actions">
        ${row('preview-export', 'play', '크게 재생 · 글자 확대')}
        ${row('save-export', 'download', '파일 저장')}
        ${canShare() && row('share-export', 'external', '공유하기')}
        ${context.onCalendar && row('calendar-export', 'clock', '업로드 달력에 연결')}
        ${context.onOutput && row('workflow-export', 'arrow', '채널 선택·업로드로')}
        ${context.onSavedVideos && row('show-saved-videos', 'video-library', '저장한 영상 목록 보기')}
        ${row('done-export', 'back', '편집 화면으로 돌아가기')}
      </div>
    </div>`;
}

/**
 * The order is the rank of the news: a video that is both cut short and without its sound is
 * headed by the cut, while the notes below the player still name both. Being saved changes the
 * heading only when neither applies.
 */
function heading({ cutShort, soundUnreadable, saved }: EditorOutput): string {
  if (cutShort) return '영상이 앞부분만 만들어졌어요';
  if (soundUnreadable) return '원본 소리가 빠졌어요';
  return saved ? '저장한 완성 영상' : '영상이 완성됐어요';
}

/**
 * The first word of each pair is handed to `jumpTo` and names one of its places; a word without a
 * place would lead to trimming.
 */
const jumps = [
  ['trim', '✂️ 구간·파형 자르기'],
  ['caption', '✏️ 제목·자막 수정'],
  ['text', '🎨 자막 글자 스타일'],
  ['srt', '📝 대사 시간표 교정'],
  ['style', '🖼️ 템플릿 디자인'],
  ['bgm-upload', '🎵 외부 음악·배경음'],
] as const;

/**
 * Asked anew for each sheet. In the app sharing doesn't depend on what the web view offers.
 */
const canShare = (): boolean => isNative() || typeof navigator.share === 'function';
