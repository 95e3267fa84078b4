/*
 * Builds the fixed frame of the editor dialog as markup: header, stage with its playback row,
 * tabs, an empty space for the controls, and the footer. It holds no state and attaches no
 * listeners; other code reaches the elements by their classes, ids and data attributes, so those
 * names are a contract. Whether the project is a YouTube link decides several regions: a link gets
 * a note instead of the playback row, a disabled trim tab, and a button that saves a draft instead
 * of exporting.
 */
import { html, type Markup } from '../shared/html';
import type { EditorTab } from './core/context';
import type { EditorState } from './core/state';

/**
 * The order here is the order of the buttons. The id ends up in data-tab and is compared with the
 * editor's present tab, so it has to be an EditorTab, while the name is free to change.
 */
export const EDITOR_TABS: readonly { id: EditorTab; icon: string; name: string }[] = [
  { id: 'trim', icon: 'scissors', name: '구간 선택' },
  { id: 'caption', icon: 'caption', name: '제목·자막' },
  { id: 'style', icon: 'layers', name: '디자인' },
  { id: 'ratio', icon: 'crop', name: '화면 비율' },
  { id: 'text', icon: 'text', name: '글자 스타일' },
];

/** What the regions are drawn from. */
type EditorFrame = Pick<EditorState, 'icon' | 'p' | 'isYoutube' | 'tab'> & {
  /**
   * Just whether applyToScene is there matters to the frame: it is never called here.
   */
  context: Pick<EditorState['context'], 'applyToScene'>;
};

/** The regions of the dialog, from top to bottom. The painters fill them. */
export function editorMarkup(editor: EditorFrame): Markup {
  // keepControlsClear in the keyboard code looks up .editor-top and .editor-bottom once and
  // observes their height. Refill these elements rather than replace them, or the measured bars
  // would no longer be those on the screen. The header stands outside .editor-top because its
  // lower edge is what a focused field is scrolled to.
  return html`
    ${header(editor)}
    <div class="editor-top">
      <div class="editor-view">
        ${stage()}
        <div class="video-blur-dock" role="group" aria-label="선택된 블러 제어바" hidden></div>
        ${editor.isYoutube ? linkNote() : playbackRow(editor)}
        <div class="range-preview-top" hidden>
          <output aria-live="polite"></output>
          <button type="button" class="button small" data-edit="stop-trim-preview">■ 미리 재생 중지</button>
        </div>
      </div>
      ${tabBar(editor)}
    </div>
    <div class="editor-controls"></div>
    ${footer(editor)}`;
}

/**
 * The title carries autofocus and tabindex -1, so that opening the dialog puts the focus on it and
 * not on the first button, while the tab key passes it by.
 */
function header({ icon, p, isYoutube }: EditorFrame): Markup {
  return html`
    <header class="editor-header">
      <button type="button" class="icon-button" data-edit="close" aria-label="작업을 보관하고 뒤로">${icon('back')}</button>
      <div class="editor-title">
        <b id="editor-project-title" tabindex="-1" autofocus>${p.title}</b>
        <span>${isYoutube ? '유튜브 링크 · 편집 아이디어' : 'kovimbra · 영상 편집'}</span>
      </div>
      <ol class="creation-steps editor-steps" aria-label="쇼츠 만드는 순서">
        <li><span>1</span>영상 선택</li>
        <li aria-current="step"><span>2</span>구간·자막 편집</li>
        <li><span>3</span>영상 저장</li>
      </ol>
      <button type="button" class="button small editor-headline-btn" data-edit="focus-headline" aria-label="상단 제목 수정">✏️ 제목 수정</button>
      <button type="button" class="button small editor-save" data-edit="save">작업 보관</button>
    </header>`;
}

/**
 * The canvas has 720 × 1280 pixels of its own, which is 9:16, whatever size the styles show it at.
 * Its role and label stand in for drawn text that a screen reader can't read. Layers that may have
 * nothing to show start hidden.
 */
function stage(): Markup {
  return html`
    <section class="editor-stage">
      <span class="stage-tag">미리보기</span>
      <div class="video-frame">
        <div class="video-blur-layer" role="group" aria-label="영상 블러 처리 영역" hidden></div>
        <canvas class="editor-text-canvas" width="720" height="1280" role="img" aria-label="제목·자막 미리보기"></canvas>
        <div class="video-overlay">
          <div class="video-caption"></div>
          <div class="video-reinterp-chip" hidden></div>
        </div>
      </div>
      <span class="stage-ratio"></span>
    </section>`;
}

function linkNote(): Markup {
  return html`<p class="youtube-note">링크 미리보기와 편집 아이디어를 저장하는 초안이에요. 직접 편집할 영상은 기기에서 원본 파일을 가져오세요.</p>`;
}

/**
 * The slider takes steps of 0.05 from 0, so a value of 1.23 set on it becomes 1.25. The step
 * buttons carry their signed distance in data-seek-step and need no action of their own.
 */
function playbackRow({ icon }: EditorFrame): Markup {
  return html`
    <div class="playback-row">
      <button type="button" class="play-toggle" data-edit="play" aria-label="영상 재생">${icon('play')}재생</button>
      <button type="button" class="playback-step-btn" data-seek-step="-1" aria-label="1초 뒤로">-1초</button>
      <input type="range" id="video-scrub" min="0" max="10" step="0.05" value="0" aria-label="영상 재생 위치">
      <button type="button" class="playback-step-btn" data-seek-step="1" aria-label="1초 앞으로">+1초</button>
      <span class="playback-time">00:00 / 00:00</span>
      <span class="playback-kept-total" data-playback-kept></span>
      <button type="button" class="icon-button" data-edit="mute" aria-label="음소거">${icon('volume')}</button>
    </div>`;
}

/**
 * For a link with the caption tab open, trim is disabled and caption gets the class active. The
 * other conditions give false, which html has to leave out.
 */
function tabBar({ icon, tab, isYoutube }: EditorFrame): Markup {
  return html`
    <nav class="editor-tabs" aria-label="편집 도구">
      ${EDITOR_TABS.map(
        ({ id, icon: drawing, name }) => html`
          <button type="button" data-tab="${id}" class="${id === tab && 'active'}" ${id === 'trim' && isYoutube && html`disabled`}>${icon(drawing)}${name}</button>`,
      )}
    </nav>`;
}

function footer(editor: EditorFrame): Markup {
  return html`
    <footer class="editor-bottom">
      <div class="editor-recovery" hidden>
        <span></span>
        <button type="button" class="button small editor-recovery-open" data-edit="resume-export">이전 완성본 열기</button>
        <button type="button" class="icon-button editor-recovery-close" data-edit="dismiss-recovery" aria-label="이전 완성본 안내 닫기">✕</button>
      </div>
      ${nextStep(editor)}
    </footer>`;
}

/** The main button: the one thing that a creator does when the short is ready. */
function nextStep({ icon, isYoutube, context }: EditorFrame): Markup {
  // A link has the same save action here as in the header, so both buttons do one thing.
  if (isYoutube) {
    return html`
      <button type="button" class="button next" data-edit="save">${icon('folder')}링크 초안 저장</button>
      <small>직접 편집할 영상은 기기에서 원본 파일을 가져오세요.</small>`;
  }
  // Both names belong to the same export action: a scene that goes back to its caller differs here
  // just in the label and the note beneath. The button starts disabled and the card button hidden,
  // so whoever paints the footer has to release them.
  const name = context.applyToScene ? '이 장면 적용하고 돌아가기' : '영상 만들기';
  return html`
    <div class="editor-next">
      <button type="button" class="button next" data-edit="export" disabled>${icon('download')}${name}</button>
      <button type="button" class="button" data-edit="make-card" hidden></button>
    </div>
    ${context.applyToScene && html`<small>편집을 저장한 뒤 쇼츠 베스트 컷에서 전체 영상을 만드세요</small>`}`;
}
