/*
 * Draws the channels tab and the content of the add and manage sheets from the followed lists,
 * their feeds and the `feed` state, changing none of them. `followedChannelPage` chooses between
 * the video list and, when no channel is followed, a hint or an invitation. For the list,
 * `channelVideoCards` filters and cuts before `feedCard` prints one video. Handlers find their
 * work by the `data-` hooks, form ids and field names printed here, so both sides must change
 * together.
 */
import type { FeedVideo } from '../../catalog/channels/channel-data';
import type { FollowedChannel, SourceDisplayPolicy } from '../../model/sources';
import { html, type Markup, selectOptions } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { RoomHost } from '../../shared/room';
import { followedChannels, followedFeeds, followedKeywords, followedVideos } from '../core/followed-store';
import { compactCount, linkButtons, sourceDisplay, thumbnailButton, waitsIf } from '../core/video-actions';
import { feed, shownChannel } from './following';

// The channels tab, and the content of its two sheets.

const interestCount = () => followedChannels().length + followedKeywords().length;

const addButton = html`<button type="button" class="button small" data-action="channel-add">채널·키워드 추가</button>`;

export function followedChannelPage(host: RoomHost): Markup {
  // Text, error and busy flag come from the state, so a render in the middle of typing or adding
  // doesn't lose them.
  const { text, error, busy } = feed.entry;
  return html`
    <div class="actions">
      ${addButton}
      <button type="button" class="button small" data-action="followed-similar-channels">유사 채널</button>
      <button type="button" class="button small" data-action="channel-manage">관리 ${interestCount()}</button>
    </div>
    <form id="interest-quick-add-form" class="find-search">
      <label class="search-field">
        ${icon('plus')}
        <input name="entry" value="${text}" maxlength="300" autocomplete="off" autocapitalize="off" aria-label="추가할 채널 또는 키워드" placeholder="채널 주소·@채널명·영상 링크·키워드 입력">
      </label>
      <button type="submit" class="button small next" ${waitsIf(busy)}>${busy ? '추가 중…' : '추가'}</button>
    </form>
    <p id="interest-quick-error" class="status error" role="status">${error}</p>
    ${interestCount() > 0 && interestChips()}
    ${followedChannels().length ? feedSection(host) : withoutChannels(host)}`;
}

function interestChips(): Markup {
  // The removal comes as a ready attribute because channels and keywords have different hooks,
  // while the rest of the chip is the same.
  const chip = (sign: string, name: string, removal: Markup) => html`
    <li class="find-interest">
      <button type="button" class="chip" data-interest-search="${name}"><span>${sign} ${name}</span></button>
      <button type="button" class="chip" ${removal} aria-label="${name} 삭제">✕</button>
    </li>`;
  return html`
    <section id="interest-chips" class="stack find-stack" aria-label="내 관심 채널 및 키워드" tabindex="-1">
      <div class="spread find-title"><h2>내 관심 목록 (${interestCount()})</h2><p class="hint">누르면 직접 검색 · ✕로 삭제</p></div>
      <ul class="chips find-strip">
        ${followedChannels().map(({ id, title }) => chip('📺', title, html`data-channel-remove-inline="${id}"`))}
        ${followedKeywords().map(({ id, label }) => chip('#', label, html`data-keyword-remove="${id}"`))}
      </ul>
    </section>`;
}

/**
 * Drawn only when no channel is followed. Keywords alone get a short hint about adding a channel
 * for its video feed; with neither, the full invitation appears.
 */
function withoutChannels({ neighbours }: RoomHost): Markup {
  if (followedKeywords().length) {
    return html`<p class="hint">등록한 키워드는 <b>영상 찾기 · 직접 검색</b>에 바로 표시됩니다.<br>유튜브 채널 주소를 추가하면 새 영상 피드도 여기에 모아볼 수 있어요.</p>`;
  }
  // Drawing doesn't load the library: until it is there the count is 0 and the button for saved
  // videos is left out.
  const saved = neighbours.ifLoaded('library')?.savedSources().length ?? 0;
  return html`
    <div class="empty">
      ${icon('compass')}
      <h2>관심 채널이나 키워드를 추가하세요</h2>
      <p>영상 링크·키워드·@채널명을 위에 입력하면<br><b>직접 검색</b>에 바로 표시되고 언제든 삭제할 수 있어요.</p>
      <small>내 로그인·연동 채널은 [5. 채널 연동]에서 관리합니다.</small>
      <div class="actions">
        ${addButton}
        ${saved > 0 && html`<button type="button" class="button small" data-action="followed-saved-links">저장 영상(${saved})</button>`}
      </div>
    </div>`;
}

function feedSection(host: RoomHost): Markup {
  // The latest check of any feed, so checks at 1000 and 3000 give 3000. The leading 0 covers an
  // empty list, where `Math.max` would give -Infinity; 0 then selects the sentence that nothing
  // has been checked yet.
  const checkedAt = Math.max(0, ...followedFeeds().map(known => known.checkedAt));
  // Undefined for 'all' and for a filter id that is no longer followed; the select then falls back
  // to 'all' and the button for similar channels is left out.
  const shown = shownChannel();
  const choices = [
    { id: 'all', name: '모든 관심 채널' },
    ...followedChannels().map(({ id, title }) => ({ id, name: title })),
  ];
  // `String` is needed because `aria-pressed` wants the word false, whereas a bare `false` is used
  // in these templates to leave something out.
  const sortButton = (sort: typeof feed.sort, name: string) =>
    html`<button type="button" class="chip" data-feed-sort="${sort}" aria-pressed="${String(feed.sort === sort)}">${name}</button>`;
  return html`
    <div class="spread find-title">
      <p class="hint">${checkedAt ? `마지막 확인 ${new Date(checkedAt).toLocaleString('ko-KR')}` : '아직 새 영상을 확인하지 않았어요'}</p>
      <button type="button" class="button small" data-action="channel-refresh" ${waitsIf(feed.busy)}>${feed.busy ? '확인 중…' : '새로고침'}</button>
    </div>
    <div class="find-search">
      <label class="field"><span>관심 채널 선택</span><select id="feed-channel">${selectOptions(choices, shown?.id ?? 'all')}</select></label>
      ${shown && html`<button type="button" class="button small" data-channel-similar="${shown.id}">유사 검색</button>`}
    </div>
    <div class="spread find-title">
      <div class="chips" role="group" aria-label="정렬">${sortButton('new', '최신순')}${sortButton('views', '조회수순')}</div>
      <label class="check"><input type="checkbox" id="feed-show-excluded" ${feed.showsExcluded && 'checked'}>직접 제외한 영상 표시</label>
    </div>
    ${feed.errors.length > 0 && html`<p class="status error" role="status">${feed.errors.join(' · ')}<br>이전에 받은 영상은 계속 표시합니다.</p>`}
    <section id="channel-videos" class="stack find-stack" aria-label="관심 채널의 영상" tabindex="-1">${channelVideoCards(sourceDisplay(host))}</section>`;
}

/**
 * Excluded videos are dropped before the cut, so they take no places on a page. With 50 videos, 5
 * of them excluded, and a limit of 20, it shows 20 of 45, reports 5 excluded and offers 25 more.
 */
function channelVideoCards(display: SourceDisplayPolicy): Markup {
  const all = followedVideos({ sort: feed.sort, channel: shownChannel()?.id });
  const videos = all.filter(({ id }) => feed.showsExcluded || !display.hidden.has(id));
  // Zero while excluded videos are being shown, so the count covers only what is missing from the
  // list.
  const hidden = all.length - videos.length;
  if (!videos.length) return noVideos(hidden);
  const shown = videos.slice(0, feed.limit);
  const left = videos.length - shown.length;
  return html`
    <p class="status" role="status">표시 ${shown.length}개 / 전체 ${videos.length}개 영상${hidden > 0 && ` · ${hidden}개 제외`}</p>
    <ul class="video-cards">${shown.map(video => feedCard(video, display))}</ul>
    ${left > 0 && html`<button type="button" class="button" data-action="channel-feed-more">더보기 (${left}개 남음)</button>`}`;
}

/**
 * A running refresh comes first, as the list may still fill. After that the advice depends on the
 * count: if there are 3 videos and all 3 are excluded, it points to the checkbox; at 0 it suggests
 * a refresh.
 */
function noVideos(hidden: number): Markup {
  if (feed.busy) return html`<div class="empty"><h2>새 영상을 확인하고 있어요</h2><p>잠시만 기다려주세요.</p></div>`;
  const advice = hidden
    ? `${hidden}개 영상을 직접 제외했어요. 위의 표시 옵션을 켜면 다시 볼 수 있어요.`
    : '새로고침을 눌러 새 영상을 확인해주세요. 공개 피드에 영상이 없는 채널도 있습니다.';
  return html`<div class="empty"><h2>표시할 영상이 없어요</h2><p>${advice}</p></div>`;
}

function feedCard(video: FeedVideo, { saved, hidden }: SourceDisplayPolicy): Markup {
  const { id, title, channel, views, publishedAt } = video;
  const isSaved = saved.has(id);
  const saving = isSaved ? '저장됨' : '링크 보관';
  // A count of 0 is printed as a count; only null means that none was given. A missing date adds
  // no element at all, so `join` leaves no stray separator.
  const figures = [
    views === null ? '조회수 미제공' : `조회수 ${compactCount(views)}회`,
    ...(publishedAt ? [new Date(publishedAt).toLocaleDateString('ko-KR')] : []),
  ];
  return html`
    <li class="video-card" data-feed-video="${id}">
      <div class="video-head">
        ${thumbnailButton(video, `${title} 유튜브에서 보기`, html`<small>유튜브에서 재생</small>`)}
        <div class="find-card-text"><h3>${title}</h3><p>${channel}</p><p>${figures.join(' · ')}</p></div>
      </div>
      <div class="card-line">
        <button type="button" class="button small soft" data-feed-recommend="${id}">🎯 추천·쇼츠 만들기</button>
        <div class="card-tools">
          <button type="button" data-feed-use="${id}">이 영상 선택</button>
          ${linkButtons(id)}
          <button type="button" data-feed-save="${id}" aria-pressed="${String(isSaved)}" aria-label="${saving} · ${title} ${isSaved ? '저장 해제' : '저장하기'}">${saving}</button>
          ${!hidden.has(id) && html`<button type="button" data-feed-exclude="${id}">제외</button>`}
        </div>
      </div>
    </li>`;
}

/**
 * `addFromSheet` reads the field by the name `channel`, and finds the error line by its class and
 * the button by its type. `required` lets a few spaces through; `addInterestEntry` trims them and
 * refuses the empty rest.
 */
export function addSheetMarkup(prefill: string): Markup {
  return html`
    <form id="channel-add-form" class="stack find-stack">
      <p class="lead">유튜브 채널 주소, @채널명, 영상 링크 또는 검색 키워드를 넣어주세요. 추가한 항목은 <b>직접 검색</b>에 바로 표시됩니다.</p>
      <label class="field">
        <span>채널 주소 · 영상 링크 · 키워드</span>
        <input id="channel-address" name="channel" value="${prefill}" required maxlength="300" autocomplete="off" autocapitalize="off" spellcheck="false" placeholder="예: 감성 발라드, @채널명, 유튜브 링크">
      </label>
      <p class="hint">채널 주소를 넣으면 새 영상 피드와 직접 검색에, 키워드를 넣으면 직접 검색에 바로 연결됩니다.</p>
      <p class="form-error status error" role="alert"></p>
      <button type="submit" class="button next">확인하고 추가</button>
    </form>`;
}

/**
 * Gives only the inner content, because it is used for the opening of the sheet and again to patch
 * the open one after a removal.
 */
export function manageSheetMarkup(): Markup {
  const channels = followedChannels();
  const keywords = followedKeywords();
  const button = (hook: Markup, name: string) =>
    html`<button type="button" class="button small" ${hook}>${name}</button>`;
  // `name` is shown and `words` is searched: a keyword appears as `# 재즈`, but the button looks for
  // `재즈`.
  const row = (name: string, words: string, buttons: Markup[]) =>
    html`<li class="inset"><b>${name}</b><div class="actions">${button(html`data-interest-search="${words}"`, '직접 검색')}${buttons}</div></li>`;
  const channelRow = ({ id, title }: FollowedChannel) =>
    row(title, title, [
      button(html`data-channel-similar="${id}"`, '유사 채널'),
      button(html`data-channel-remove="${id}"`, '삭제'),
    ]);
  // An empty list gives false, so its heading disappears with it.
  const list = (name: string, rows: Markup[]) =>
    rows.length > 0 && html`<h3>${name} (${rows.length})</h3><ul class="find-managed">${rows}</ul>`;
  return html`
    ${list('관심 채널', channels.map(channelRow))}
    ${interestCount() === 0 && html`<p class="lead">아직 등록한 관심 채널·키워드가 없어요.</p>`}
    ${list(
      '관심 키워드',
      keywords.map(({ id, label }) => row(`# ${label}`, label, [button(html`data-keyword-remove="${id}"`, '삭제')])),
    )}
    <div class="button-line">
      <button type="button" class="button next" data-action="channel-add">추가하기</button>
      ${channels.length > 0 && html`<button type="button" class="button" data-action="followed-similar-channels">유사 채널 검색</button>`}
    </div>`;
}
