/*
 * Builds the markup of the script page and repaints the parts of it that change often. scriptPage
 * draws everything from one ScriptPageState and the project list, leaving the paper to
 * documentPanel and the caption box to nextCut. Afterwards paintStatus, paintStats and
 * paintSelection touch just their own elements, so the editor inside the page stays as it is. The
 * painters find those elements by the ids and data-action values written in the markup, so both
 * sides must change together. No listener is attached here; the buttons only carry the names of
 * their actions.
 */
import './script.css';
import type { Project } from '../model/project';
import { settled } from '../shared/folds';
import { html, type Markup, partOf, selectOptions } from '../shared/html';
import { icon } from '../shared/icons';
import { MAX_TITLE_LENGTH, SCRATCH, SCRATCH_TITLE, type ScriptStats, type ScriptStatus } from './script-data';
import type { ScriptEditorView } from './script-editor';

/** One visit to the page: the document that it shows, and what its editor has told so far. */
export interface ScriptPageState {
  /** The id of a project, or the key of the idea note. */
  readonly key: string;
  title: string;
  /**
   * An editor reports the ScriptStatus values. The two extra ones belong to the page: 'failed'
   * also makes documentPanel show the failure card in place of the editor's host.
   */
  status: ScriptStatus | 'loading' | 'failed';
  stats: ScriptStats;
  selection: string;
  /**
   * Undefined as long as there is no editor. The toolbar and export buttons are then drawn
   * disabled, and setting this field doesn't enable them by itself, since none of the painters
   * touches them.
   */
  view?: ScriptEditorView;
}

/**
 * The Record type makes the compiler ask for a label as soon as a status is added.
 */
const statusLabels: Record<ScriptPageState['status'], string> = {
  loading: '불러오는 중',
  failed: '불러오기 실패',
  editing: '편집 중',
  saving: '저장 중',
  saved: '모두 저장됨',
  error: '저장 확인 필요',
};

export function scriptPage(page: ScriptPageState, projects: readonly Project[]): Markup {
  const hasProject = page.key !== SCRATCH;
  // The idea note comes first and has the same shape as a project, so page.key always names the
  // chosen entry, with or without a project.
  const choices = [{ id: SCRATCH, name: SCRATCH_TITLE }, ...projects.map(({ id, title }) => ({ id, name: title }))];
  return html`
    ${hasProject && html`<button type="button" class="button small script-return" data-action="script-open-video">${icon('back')}영상 편집으로 돌아가기</button>`}
    <header class="page-head">
      <h1>대본 쓰기</h1>
      <span class="script-status" id="script-status" data-status="${page.status}">${statusLabels[page.status]}</span>
      <p>문장을 쓴 뒤 선택하면 영상 자막으로 넣을 수 있어요.</p>
    </header>
    <div class="script-bar">
      <label class="field">자막을 넣을 영상<select id="script-project">${selectOptions(choices, page.key)}</select></label>
      <button type="button" class="button small" data-action="script-export" aria-label="대본 파일 저장" ${!page.view && 'disabled'}>${icon('download')}대본 파일 저장</button>
    </div>
    <div class="script-layout">
      <section class="panel script-kit">${settled('script-kit', kitName, '대본 틀 2개', writingKit)}</section>
      ${documentPanel(page)}${nextCut(page, hasProject)}</div>`;
}

/**
 * This and the other markup constants depend on no state and are built once. They are initialized
 * after scriptPage is declared, so it can't be called while this module is still loading.
 */
const kitName = html`<small class="kicker">WRITING KIT</small><h2>어디서 시작할까요?</h2>`;

const writingKit = html`
  <p class="hint">빈 페이지가 막막하다면<br>이야기의 틀부터 잡아보세요.</p>
  <div class="script-templates">
    <button type="button" class="button small" data-action="script-hook">${icon('sparkles')}후킹 대본 틀${icon('plus')}</button>
    <button type="button" class="button small" data-action="script-storyboard">${icon('layers')}장면별 스토리보드${icon('plus')}</button>
  </div>
  <p class="hint"><b><span aria-hidden="true">✳</span> 좋은 쇼츠는 좋은 한 줄에서.</b><br>문장을 선택하면 연결한 프로젝트의 자막으로 옮길 수 있어요.</p>`;

function documentPanel({ view, status, title, stats }: ScriptPageState): Markup {
  const disabled = !view && 'disabled';
  return html`
    <section class="script-document" aria-label="대본 작성">
      <div class="script-toolbar">
        <button type="button" data-action="script-undo" aria-label="실행 취소" ${disabled}>↶</button>
        <button type="button" data-action="script-redo" aria-label="다시 실행" ${disabled}>↷</button>
        <hr>
        <button type="button" data-action="script-heading" ${disabled}><b aria-hidden="true">H</b>소제목</button>
        <button type="button" data-action="script-paragraph" ${disabled}>${icon('plus')}문단</button>
        <small>문서</small>
      </div>
      <div class="script-paper">
        <p class="kicker"><b>K / B</b> MY STORY, MY RULES.</p>
        <input type="text" id="script-title" aria-label="대본 제목" maxlength="${MAX_TITLE_LENGTH}" value="${title}">
        ${status === 'failed' ? failureCard : editorHost}
      </div>
      <footer><span id="script-stats">${statsText(stats)}</span><span>기기에 자동 저장</span></footer>
    </section>`;
}

/** Each of these is told often, so only its own place is painted. */
export function paintStatus(page: HTMLElement, status: ScriptPageState['status']): void {
  const line = partOf(page, '#script-status');
  line.dataset.status = status;
  line.textContent = statusLabels[status];
}

/**
 * Shared by the first drawing and paintStats, so both read alike: 120 characters in 3 blocks give
 * "120자 · 3개 블록".
 */
const statsText = ({ characters, blocks }: ScriptStats) => `${characters}자 · ${blocks}개 블록`;

export function paintStats(page: HTMLElement, stats: ScriptStats): void {
  partOf(page, '#script-stats').textContent = statsText(stats);
}

/**
 * The waiting line needs no clean-up of its own, because mountScriptEditor replaces all children
 * of its host.
 */
const editorHost = html`
  <div id="script-editor" data-own>
    <p class="script-wait" role="status"><span class="spinner"></span>대본 편집기를 준비하고 있어요…</p>
  </div>`;

const failureCard = html`
  <div class="empty" role="alert">
    <h2>편집기를 불러오지 못했어요</h2>
    <p>인터넷 연결과 기기 저장 공간을 확인한 뒤 다시 시도해주세요.</p>
    <button type="button" class="button next" data-route="script">다시 시도</button>
  </div>`;

const NOTHING_SELECTED = '아직 선택한 문장이 없어요.';

/**
 * A caption needs an editor, a project to go to and some visible text. The idea note has no video,
 * and a selection of nothing but spaces or line breaks is trimmed to '' and doesn't count.
 */
const canApply = ({ view, key, selection }: ScriptPageState) =>
  view !== undefined && key !== SCRATCH && selection.trim() !== '';

/**
 * Brings the box of nextCut up to date without drawing it again. The classes and the disabled
 * state follow canApply in both places, so a change to one belongs in the other too.
 */
export function paintSelection(page: HTMLElement, state: ScriptPageState): void {
  partOf(page, '#script-selection').textContent = state.selection || NOTHING_SELECTED;
  const button = partOf(page, '[data-action="script-caption"]');
  for (const name of ['next', 'floating']) button.classList.toggle(name, canApply(state));
  button.toggleAttribute('disabled', !canApply(state));
}

function nextCut(page: ScriptPageState, hasProject: boolean): Markup {
  return html`
    <section class="panel script-next">
      <div>
        <small class="kicker">NEXT CUT</small>
        <h2>한 줄을 영상으로.</h2>
        <p class="hint">대본에서 자막으로 쓸 문장을 선택하세요. 최대 120자까지 적용돼요.</p>
      </div>
      <blockquote id="script-selection" class="inset">${page.selection || NOTHING_SELECTED}</blockquote>
      <button type="button" class="button ${canApply(page) && 'next floating'}" data-action="script-caption" ${!canApply(page) && 'disabled'}>${icon('caption')}선택 문장을 자막에 넣기</button>
      <p class="hint">${hasProject ? '선택 문장을 연결 프로젝트의 자막으로 저장해요.' : '위에서 연결할 영상 프로젝트를 선택해주세요.'}</p>
    </section>`;
}
