/*
 * Draws the list of saved projects with its search and order, asks before deleting, and hosts the
 * tab of finished videos, which the library fills. The markup is built from `state`; a control
 * writes its choice there and then calls `render`. Deleting takes two steps: a button on the page
 * opens a confirm sheet, and the sheet's own button carries the attribute that `projectRows` ties
 * to the deletion. The storage work is left to `removeProject` and `clearProjects`, and this code
 * turns their failures into sentences for the creator.
 */
import { thumbnailAddress } from '../../bridge/video-links';
import type { Project } from '../../model/project';
import { codeOf } from '../../shared/coded-error';
import { formatDuration } from '../../shared/durations';
import { html, type Markup, partOf, selectOptions } from '../../shared/html';
import { icon } from '../../shared/icons';
import { type ConfirmOptions, onAction, onHook, type Page, type Rows, whileBusy } from '../../shared/room';
import { neighbours } from '../frame/neighbours';
import { render } from '../frame/routes';
import { closeSheet } from '../frame/sheet';
import { state } from '../frame/state';
import { toast } from '../frame/toast';
import { clearProjects, removeProject } from '../projects/projects';
import { confirmSheet } from './confirm-sheet';
import { openProject } from './editor-launch';

/** What the controls of the projects page do, and the deleting of all projects. */
export const projectRows: Rows = {
  clicks: [
    onHook('data-project', id => openProject(id)),
    onHook('data-delete', askToDeleteProject),
    onHook('data-confirm-delete', (id, button) => whileBusy(button, { toast }, () => deleteProject(id))),
    onAction('clear', askToClearProjects),
    onAction('confirm-clear', button => whileBusy(button, { toast }, deleteAllProjects)),
    onAction('reset-search', resetSearch),
  ],
  inputs: [{ field: '#project-search', run: field => showProjects({ search: field.value }) }],
  changes: [{ field: '#project-sort', run: field => showProjects({ sort: field.value === 'old' ? 'old' : 'new' }) }],
};

/** The creator's work in two tabs: the projects, and the finished videos, which the library shows. */
export const projectsPage: Page = {
  nav: 'projects',
  view: projectsView,
  // The container exists only while the videos tab is chosen, so the projects tab never makes the
  // library load here.
  async mount(main, signal) {
    const videos = main.querySelector<HTMLElement>('#finished-videos');
    if (videos) await (await neighbours.load('library')).mountSavedVideos(videos, signal);
    return undefined;
  },
  // Asks only for a library that is already loaded: before that there are no saved videos on the
  // page to repaint.
  refresh: () => neighbours.ifLoaded('library')?.repaintSavedVideos(),
};

function projectsView(): Markup {
  const { workTab } = state.tabs;
  const tab = (id: typeof workTab, label: Markup) =>
    html`<button type="button" data-work-tab="${id}" aria-pressed="${String(id === workTab)}">${label}</button>`;
  return html`
    <header class="page-head">
      <h1>내 프로젝트</h1>
      <button type="button" class="button small" data-action="upload">${icon('phone-video')}새 영상</button>
      <p>저장한 영상을 보고, 편집하던 작업을 이어가세요.</p>
    </header>
    <nav class="tabs" aria-label="영상과 작업">
      ${tab('projects', html`${icon('edit-video')}편집 중인 작업 ${state.projects.length}`)}
      ${tab('videos', html`${icon('video-library')}저장한 영상`)}
    </nav>
    ${workTab === 'videos' ? html`<div id="finished-videos" data-own></div>` : editingProjectsPage()}`;
}

/** The projects: search, order and one card each. */
function editingProjectsPage(): Markup {
  // The field takes its text from `state.search`, so a page that is drawn again still shows what
  // the list is filtered by.
  return html`
    <label class="search-field">
      ${icon('search')}
      <input type="search" id="project-search" value="${state.search}" placeholder="프로젝트 검색" aria-label="프로젝트 검색" autocomplete="off" enterkeyhint="search">
    </label>
    <div>${projectResults()}</div>
    <p class="note">${icon('info')}<span>프로젝트와 영상은 현재 기기의 이 브라우저에 저장돼요. 브라우저 데이터를 삭제하면 작업도 함께 삭제되니 완성본을 다운로드해주세요.</span></p>`;
}

/**
 * Only the keys that are passed change, so a new search keeps the chosen order and a new order
 * keeps the search.
 */
function showProjects(wanted: Partial<Pick<typeof state, 'search' | 'sort'>>): void {
  Object.assign(state, wanted);
  render();
}

/**
 * The button that calls this stands in the empty result and goes once the projects are listed
 * again, so focus moves to the search field first.
 */
function resetSearch(): void {
  const field = partOf<HTMLInputElement>(document, '#project-search');
  field.value = '';
  field.focus();
  showProjects({ search: '' });
}

/** The projects that match the search, in the chosen order. */
function foundProjects(): Project[] {
  // An empty search is part of every title and so keeps all projects. Both sides are lowercased:
  // "VLOG" finds "My vlog".
  const wanted = state.search.toLocaleLowerCase();
  // For edits at 100 and 300 the difference is -200; times -1 it is 200, which puts the later one
  // first.
  const direction = state.sort === 'new' ? -1 : 1;
  // `filter` returns a new array, so sorting in place leaves `state.projects` in its stored order,
  // with the last saved project at the head.
  return state.projects
    .filter(({ title }) => title.toLocaleLowerCase().includes(wanted))
    .sort((a, b) => direction * (a.updatedAt - b.updatedAt));
}

/**
 * The ids are the values of `state.sort`. A new one also needs the change handler in
 * `projectRows`, which reads everything but "old" as "new".
 */
const orders = [
  { id: 'new', name: '최근 편집순' },
  { id: 'old', name: '오래된순' },
];

function projectResults(): Markup {
  const found = foundProjects();
  return html`
    <div class="list-tools">
      <span role="status">전체 ${found.length}개</span>
      <select id="project-sort" aria-label="프로젝트 정렬">
        ${selectOptions(orders, state.sort)}
      </select>
    </div>
    ${found.length ? html`<ul class="cards">${found.map(projectCard)}</ul>` : emptyState()}`;
}

function emptyState(): Markup {
  // A list can be empty for two reasons. Without a search nothing is filtered out, so the code
  // below is reached only when there are no projects at all.
  if (state.search) {
    return html`
      <div class="empty">
        ${icon('folder')}
        <h2>검색 결과가 없어요</h2>
        <p>다른 검색어로 다시 찾아보세요.</p>
        <button type="button" class="button" data-action="reset-search">검색 초기화</button>
      </div>`;
  }
  return html`
    <div class="empty">
      ${icon('folder')}
      <h2>아직은 비어 있는 스튜디오</h2>
      <p>나만의 첫 쇼츠를 만들어보세요.<br>작업은 이 브라우저에 자동으로 모아둘게요.</p>
      <button type="button" class="button next" data-action="upload">${icon('plus')}영상 가져오기</button>
      <button type="button" class="button" data-action="sample">예시 영상으로 체험하기</button>
    </div>`;
}

/**
 * Made once and shared by all cards. `format` throws on an invalid date, so it relies on
 * `updatedAt` being a real time, which reading the stored list ensures.
 */
const savedOn = new Intl.DateTimeFormat('ko-KR', { month: 'long', day: 'numeric' });

function projectCard(project: Project): Markup {
  const isLink = project.kind === 'youtube';
  // A clip from second 12 to second 42 counts as 30 seconds, and a missing bound counts as 0. Link
  // drafts show "LINK" instead.
  const length = formatDuration((project.end || 0) - (project.start || 0));
  // Picture and text open the same project, so the picture is left out of the tab order and the
  // keyboard doesn't stop twice for one action.
  return html`
    <li class="card" data-card="${project.id}">
      <button type="button" class="card-picture" data-project="${project.id}" tabindex="-1" aria-label="${project.title} 편집 · ${isLink ? 'LINK' : length}">${cardPicture(project)}<small>${isLink ? 'LINK' : length}</small></button>
      <button type="button" class="card-text" data-project="${project.id}">
        <b>${project.title}</b>
        <span>${isLink ? '링크 초안' : '편집 프로젝트'}</span>
        <span>${savedOn.format(project.updatedAt)} · ${project.ratio || '9:16'}</span>
      </button>
      <button type="button" class="icon-button" data-delete="${project.id}" aria-label="${project.title} 삭제">${icon('trash')}</button>
    </li>`;
}

function cardPicture(project: Project): Markup {
  const address = pictureAddress(project);
  return html`${icon('play')}${address && html`<img src="${address}" alt="" loading="lazy" data-thumbnail>`}`;
}

/**
 * The project's own poster wins over the fallbacks of its kind. A picked file without a poster has
 * none, and its card shows just the icon.
 */
function pictureAddress({ poster, kind, youtubeId = '' }: Project): string | undefined {
  if (poster) return poster;
  if (kind === 'youtube') return thumbnailAddress(youtubeId);
  return kind === 'sample' ? 'assets/source.webp' : undefined;
}

/** What the question must say when one of these projects has a script, which nothing leads to without its project. */
async function scriptTip(...ids: string[]): Promise<ConfirmOptions> {
  const { scriptKeys } = await import('../../script/script-store');
  // When the keys can't be read, the question still opens, only without the tip about scripts.
  const keys = await scriptKeys().catch(() => []);
  return keys.some(key => ids.includes(key)) ? { tip: '프로젝트에 쓴 대본도 더 이상 열 수 없게 돼요.' } : {};
}

async function askToDeleteProject(id: string): Promise<void> {
  const tip = await scriptTip(id);
  // Looked up after the wait, because the list may have changed meanwhile. If the project is gone,
  // there is nothing left to ask about.
  const project = state.projects.find(entry => entry.id === id);
  if (!project) return;
  confirmSheet(
    '프로젝트를 삭제할까요?',
    `‘${project.title}’와 기기에 저장된 원본 파일이 삭제돼요. 다운로드한 완성본은 유지돼요.`,
    html`data-confirm-delete="${id}"`,
    '삭제하기',
    tip,
  );
}

async function deleteProject(id: string): Promise<void> {
  try {
    await removeProject(id);
  } catch (error) {
    // A project that is open in an editor is refused with a sentence of its own, so that error
    // passes on to `whileBusy`. Other failures get the general sentence below and never reach
    // `finishDeleting`.
    if (codeOf(error) === 'locked') throw error;
    return toast('삭제할 수 없어요. 저장 권한을 확인해주세요.');
  }
  finishDeleting('프로젝트를 삭제했어요.');
}

async function askToClearProjects(): Promise<void> {
  // One script among all the projects is enough to bring the tip.
  const tip = await scriptTip(...state.projects.map(({ id }) => id));
  confirmSheet(
    '모든 프로젝트를 삭제할까요?',
    `저장한 프로젝트 ${state.projects.length}개와 그 원본 영상이 이 브라우저에서 삭제돼요. 여러 쇼츠 작업과 쇼츠 베스트 컷의 영상은 그대로 남아요. 이 작업은 되돌릴 수 없어요.`,
    html`data-action="confirm-clear"`,
    '모두 삭제',
    tip,
  );
}

async function deleteAllProjects(): Promise<void> {
  try {
    // All projects are claimed before anything is removed, so a single open editor refuses the
    // whole deletion and the list stays as it was.
    await clearProjects();
  } catch (error) {
    if (codeOf(error) === 'locked') throw error;
    return toast('데이터를 삭제할 수 없어요. 저장 권한을 확인해주세요.');
  }
  finishDeleting('모든 프로젝트를 삭제했어요.');
}

/**
 * Reached only after a deletion has succeeded. The storage functions shorten `state.projects` but
 * don't draw the page, so without `render` the deleted cards would stay.
 */
function finishDeleting(message: string): void {
  closeSheet({ discardChain: true });
  render();
  toast(message);
}
