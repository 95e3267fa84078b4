/*
 * Draws the tab of saved links as markup, from the bookmarks and reading status held in the shared
 * `sources` state. `savedLinkCards` first settles the states without a list, then passes a limited
 * part of the bookmarks through `savedSources` and draws each result with `linkCard`. Nothing here
 * reacts to a click: the buttons carry `data-` attributes, and the handlers in `screens.ts` are
 * found by those names. A renamed attribute therefore has to change in both places.
 */
import { thumbnailAddress } from '../../bridge/video-links';
import { isExampleId } from '../../model/catalog-video';
import type { SavedSource } from '../../model/sources';
import { savedTemplate, templatePickerLabel } from '../../model/templates';
import { isSiteImage } from '../../model/video-site';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { RoomHost } from '../../shared/room';
import { uploadTools, withHandle } from '../core/parts-ui';
import { savedView } from '../core/saved-view';
import { savedSources, sources, UNUSABLE } from '../core/sources';

/** The links tab of the saved page. */
export function savedLinkCards(host: RoomHost): Markup {
  const { bookmarks, status } = sources;
  // The status is tested before the length. An empty list while reading or after a failure would
  // otherwise be announced as "nothing saved".
  if (status === 'reading') return html`<p class="loading" role="status">저장한 영상을 불러오는 중…</p>`;
  if (status === 'failed') return html`<p class="empty" role="alert">${UNUSABLE}</p>`;
  if (!bookmarks.length) return html`<div class="empty">${icon('bookmark')}<h2>저장한 영상이 없어요</h2></div>`;
  // The cut comes first, so `savedSources` only gets the bookmarks that may be shown. With 50
  // bookmarks and a limit of 20 it receives the first 20.
  const shown = savedSources(host, bookmarks.slice(0, savedView.sourceListLimit));
  // The hint counts all bookmarks, not just the cards drawn. The last button appears only while
  // some bookmarks have no card: 50 against 20 shows it, 20 against 20 doesn't.
  return html`
    <div class="strip library-toolbar">
      <p class="hint">보관한 유튜브 링크 ${bookmarks.length}개</p>
      <button type="button" class="button small" data-action="saved-interest-search">관심영상 연관 계속 찾기</button>
      <button type="button" class="button small" data-action="saved-all-similar-channels">유사 채널 검색</button>
      <button type="button" class="button small" data-action="workflow-open-my-channel-sheet"><span>${withHandle(host, '내 채널 설정')}</span></button>
      <button type="button" class="clear-all" data-action="clear-saved-links">저장영상 비우기</button>
    </div>
    <ul class="video-cards">${shown.map(link => linkCard(host, link))}</ul>
    ${bookmarks.length > shown.length && html`<button type="button" class="button wide" data-action="source-more">더 보기</button>`}`;
}

/** The link's own picture when it lies on the site's image host, else the site's usual one. An example has none. */
function savedThumbnail({ id, thumbnail }: Pick<SavedSource, 'id' | 'thumbnail'>): string {
  // The empty string is falsy, which makes `linkCard` leave out the `img` element altogether.
  if (isExampleId(id)) return '';
  return thumbnail && isSiteImage(thumbnail) ? thumbnail : thumbnailAddress(id);
}

/**
 * Draws one card. Every control repeats the link's id as its attribute value, so a handler learns
 * from the clicked button alone which link is meant.
 */
function linkCard(host: RoomHost, link: SavedSource): Markup {
  const { id, title } = link;
  const picture = savedThumbnail(link);
  const template = savedTemplate(link);
  // Asks the discovery room only if it is loaded already, so drawing a card never starts loading
  // it. Without that room `followed` is undefined and the card is drawn as not followed.
  const followed = host.neighbours.ifLoaded('discovery')?.findFollowedChannelForRecord(link);
  // `||` rather than `??`: an empty title of the followed channel also falls back to the channel
  // stored with the link.
  const channel = followed?.title || link.channel;
  // A followed channel "A" gives "✓ 관심채널 등록됨 (A)", an unfollowed one "⭐ 관심채널 등록 · A". Without a
  // channel name the dot is dropped too.
  const follow = followed ? `✓ 관심채널 등록됨 (${channel})` : `⭐ 관심채널 등록${channel ? ` · ${channel}` : ''}`;
  return html`
    <li class="video-card" data-card="${id}">
      <div class="video-head">
        <button type="button" class="card-picture landscape" data-bookmark-watch="${id}" aria-label="${title} 썸네일 · 유튜브에서 보기">
          ${picture && html`<img src="${picture}" alt="" loading="lazy" referrerpolicy="no-referrer" data-thumbnail>`}
          <span class="library-play">${icon('play')}</span>
        </button>
        <div class="library-text">
          <h2 class="library-title">${title}</h2>
          <p class="hint">${channel && html`<span>📺 ${channel}</span> · `}적용 템플릿: ${template.name}</p>
        </div>
      </div>
      <div class="card-line">
        <div class="card-tools">
          <div class="library-follow" role="group" aria-label="관심채널 등록 및 유사 채널 검색">
            <button type="button" data-source-follow-channel="${id}" aria-pressed="${String(Boolean(followed))}"><span>${follow}</span></button>
            <button type="button" data-source-similar-channels="${id}">유사 채널 검색</button>
          </div>
          <button type="button" data-source-copy="${id}">링크 복사</button>
          <button type="button" data-source-template="${id}">${templatePickerLabel(template.id)}</button>
        </div>
        <button type="button" class="button small soft" data-source-shorts="${id}">쇼츠 만들기</button>
      </div>
      <div class="card-tools">
        ${uploadTools(host, html`data-source-upload="${id}"`)}
        <button type="button" data-source-edit="${id}">메모 편집</button>
        <button type="button" class="danger" data-source-delete="${id}" aria-label="${title} 링크 삭제">링크 삭제</button>
      </div>
    </li>`;
}
