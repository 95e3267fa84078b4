/*
 * Draws the tab of the finished videos as markup: the type filters, the toolbar with its count,
 * the cards and the button for more. It works from a FinishedList handed in by the caller, the
 * filter held in savedView and the posts of the calendar, and changes none of them. Buttons carry
 * their action or the video's id in data attributes and have no handlers here. The page and the
 * type index may each be absent, so the parts that depend on them fall back to a message or a
 * neutral label.
 */
import { isNative } from '../../bridge/plugins';
import { type CreatorPost, findCalendarPostForExport, isUploadedPost } from '../../model/creator';
import { type SavedVideo, withoutStamp } from '../../model/export-media';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { RoomHost } from '../../shared/room';
import { uploadTools } from '../core/parts-ui';
import { savedView } from '../core/saved-view';
import { videoFacts } from './video-file';
import {
  COMPLETED_VIDEO_FILTERS,
  completedVideoType,
  completedVideoTypeLabel,
  type TypeIndex,
  type TypePage,
} from './video-types-data';

/** What the tab of the finished videos shows. */
export interface FinishedList {
  /**
   * Separate from the page, so a reload can be 'loading' while the earlier page is still there to
   * be drawn.
   */
  status: 'loading' | 'shown' | 'failed';
  /** The outcome of the last load; absent until one has succeeded. */
  page?: TypePage;
  /** The types of the videos; absent when the jobs or the rankings could not be read. */
  index?: TypeIndex;
}

export function completedVideosPanel(host: RoomHost, list: FinishedList): Markup {
  const { status, page, index } = list;
  const isLoading = status === 'loading';
  // A filter needs the types, so the chips are marked as disabled during a load and when there is
  // no index. The aria-disabled attribute only announces this: the browser still delivers the
  // click.
  const chip = ({ id, label }: (typeof COMPLETED_VIDEO_FILTERS)[number]) =>
    html`<button type="button" class="chip" data-completed-type="${id}" aria-pressed="${String(id === savedView.savedVideoType)}" aria-disabled="${String(isLoading || !index)}">${label}</button>`;
  // Boolean turns a count of 0 into false, so that the number itself doesn't reach the template.
  // The note about missing types waits for a page, because before the first load an absent index
  // is no failure.
  return html`
    <div class="chips" role="group" aria-label="완성 영상 제작 방식">${COMPLETED_VIDEO_FILTERS.map(chip)}</div>
    ${page && !index && html`<p class="note" role="status">${icon('info')}제작 구분을 불러오지 못했어요. 전체 목록에서 확인하거나 새로고침해 주세요.</p>`}
    <div class="strip library-toolbar">
      <p class="hint" role="status">${countLine(list)}</p>
      ${importButton('small')}
      <button type="button" class="button small" data-action="refresh-videos">새로고침</button>
      ${Boolean(page?.visible.length) && html`<button type="button" class="clear-all" data-action="clear-saved-videos">완성영상 비우기</button>`}
    </div>
    <div id="saved-video-list" aria-busy="${String(isLoading)}">${cards(host, list)}</div>
    ${page?.hasMore && html`<button type="button" class="button wide" data-action="more-videos" aria-disabled="${String(isLoading)}">완성 영상 더 보기</button>`}
    <p class="note">${icon('info')}${isNative() ? '파일 위치: 다운로드 → kovimbra' : '이 브라우저에서 저장한 완성 영상을 표시해요.'}</p>`;
}

export const importButton = (size = ''): Markup =>
  html`<button type="button" class="button ${size}" data-action="saved-import-folder-video">${icon('folder')}불러오기</button>`;

/** The name of the type that is shown; empty when all are. */
const filterLabel = () => (savedView.savedVideoType === 'all' ? '' : completedVideoTypeLabel(savedView.savedVideoType));

/**
 * With no filter, 12 visible videos and more to come, this gives '완성된 영상 12개 표시 · 더 보기 가능'. The
 * count covers what is loaded and visible, not the whole store. A failure leaves the line empty,
 * as the alert in the list already tells of it.
 */
function countLine({ status, page }: FinishedList): string {
  const label = filterLabel();
  if (status === 'loading') return label ? `${label} 영상을 찾는 중…` : '완성된 영상을 불러오는 중…';
  if (status === 'failed' || !page) return '';
  return `${label || '완성된 영상'} ${page.visible.length}개${page.hasMore ? ' 표시 · 더 보기 가능' : ''}`;
}

/**
 * The order of the checks matters. A failure hides even a page loaded earlier, while a reload
 * keeps showing the old cards, and the loading text appears only before there is a page.
 */
function cards(host: RoomHost, { status, page, index }: FinishedList): Markup {
  if (status === 'failed') {
    return html`<p class="empty" role="alert">저장 영상을 불러오지 못했어요. 새로고침을 눌러 다시 시도해주세요.</p>`;
  }
  if (!page) return html`<p class="loading">기기에 저장한 완성 영상을 찾는 중…</p>`;
  if (!page.visible.length) return emptyState();
  // Read once for the whole list and then searched for each card, rather than read again for every
  // video.
  const posts = calendarPosts(host);
  const card = (video: SavedVideo) => videoCard(host, video, index, findCalendarPostForExport(posts, video));
  return html`<ul class="video-cards">${page.visible.map(card)}</ul>`;
}

/** The posts of the calendar; none when it can't be read. */
export function calendarPosts(host: RoomHost): CreatorPost[] {
  // Uses the calendar only if its tool is already loaded, so drawing the list doesn't load it.
  // Until then each video counts as having no post, and its card offers to register it.
  try {
    return host.neighbours.ifLoaded('creator')?.readCreatorData().posts ?? [];
  } catch {
    return [];
  }
}

function emptyState(): Markup {
  // With a filter on, the heading says that this type is empty, since videos of other types may
  // well exist.
  const label = filterLabel();
  return html`
    <div class="empty">
      ${icon('video-library')}
      <h2>${label ? `저장된 ${label} 영상이 없어요` : '아직 완성된 영상이 없어요'}</h2>
      <p>편집 후 ‘영상 만들기’ → ‘다운로드 폴더에 저장’을 누르거나 내 폰 폴더에서 영상을 불러오면 여기에 모입니다.</p>
      <div class="actions">
        ${importButton()}
        <button type="button" class="button next" data-flow-jump="4">쇼츠 만들기</button>
      </div>
    </div>`;
}

/**
 * Builds one card. The id is repeated on each button because every action finds its video by its
 * own attribute, so renaming one here breaks the handler that looks for it. The line about the
 * original starts as a waiting text, marked with the id so that it can be found and filled in.
 */
function videoCard(host: RoomHost, video: SavedVideo, index: TypeIndex | undefined, post: CreatorPost | null): Markup {
  const { id } = video;
  const name = withoutStamp(video.name);
  // Computed even without an index, but shown only with one: otherwise the card says that the type
  // needs checking instead of naming a type that may be wrong.
  const type = completedVideoType(video, index);
  return html`
    <li class="video-card" data-card="${id}">
      <button type="button" class="video-head" data-saved-video="${id}">
        <span class="card-picture library-upright" data-own>${icon('video-library')}${picture(video)}<span class="library-play">${icon('play')}</span></span>
        <span class="library-text">
          <span class="eyebrow library-type" data-type="${index ? type : 'unknown'}">${index ? completedVideoTypeLabel(type) : '구분 확인 필요'}</span>
          <b class="library-title">${name}</b>
          <span class="hint">${videoFacts(video)}</span>
          <span class="hint">크게 보기 · 글자 확대</span>
        </span>
      </button>
      <div class="card-tools library-facts">
        <button type="button" data-saved-video-original="${id}">원본 영상 확인</button>
        <p data-saved-original-info="${id}" data-own>원본 정보 확인 중…</p>
        <button type="button" data-saved-video-calendar="${id}">${post ? '📅 예약 달력 확인·수정' : '📅 예약 달력에 등록'}</button>
        <p>${calendarBadge(post)}</p>
      </div>
      <div class="card-line">
        <button type="button" class="button small soft" data-saved-video-edit="${id}">편집하기</button>
        <div class="card-tools">
          <button type="button" data-saved-video-captions="${id}">대사 · 자막 수정</button>
          <button type="button" data-saved-video-replan="${id}">새 편집안 만들기</button>
          ${uploadTools(host, html`data-saved-video-upload="${id}"`)}
          <button type="button" data-saved-video-download="${id}">폰 폴더에 다운로드</button>
          <button type="button" class="danger" data-saved-video-delete="${id}" aria-label="${name} 완성 영상 삭제">영상 삭제</button>
        </div>
      </div>
    </li>`;
}

/**
 * Without a stored thumbnail the image has no address and stays hidden, so the library icon beside
 * it is what shows. The id on it marks which video's picture is still wanted.
 */
const picture = ({ id, thumbnail }: SavedVideo): Markup =>
  thumbnail
    ? html`<img src="${thumbnail}" alt="" loading="lazy" data-thumbnail>`
    : html`<img data-local-thumbnail="${id}" alt="" hidden>`;

/**
 * A post for the video gives its state and its day, such as '🟠 올릴 것 · ' followed by post.day while
 * it is not yet uploaded.
 */
function calendarBadge(post: CreatorPost | null): string {
  if (!post) return '⚪ 예약 달력 미등록';
  return `${isUploadedPost(post) ? '🟢 올린 것' : '🟠 올릴 것'} · ${post.day}`;
}
