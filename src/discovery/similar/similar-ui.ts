/*
 * Builds the markup of the sheet that lists channels like the seeds, and attaches no listeners
 * itself. The head is made from the profile and the typed query; the findings are a separate piece
 * made from the run's state, so they can be repainted as results come in without touching the
 * search box. A result's buttons carry its position in `results`, not its key, so whoever answers
 * a tap must look it up in the same array, in the same order, that was rendered. Whether a channel
 * is followed comes from the followed store at render time.
 */
import { type CatalogVideo, shownTitle } from '../../model/catalog-video';
import type { FollowedChannel } from '../../model/sources';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { followedChannel, followedChannelNamed, followedChannels } from '../core/followed-store';
import { compactCount, thumbnailButton } from '../core/video-actions';
import type { SimilarChannelProfile } from './profile-data';
import type { SimilarChannelResult } from './ranking-data';

/** One run of the sheet, from its opening to the end of its live search. */
export interface SimilarChannelsState {
  seeds: readonly CatalogVideo[];
  /**
   * Compared with the profile's keywords to show one chip as pressed.
   */
  customQuery: string;
  profile: SimilarChannelProfile;
  /**
   * Decides what is shown just while `results` is empty.
   */
  busy: boolean;
  /**
   * The order matters beyond display: the cards' buttons hold positions in this array.
   */
  results: SimilarChannelResult[];
  statusMessage: string;
}

/** The followed channel that a result is, by its id or its name. */
export const followedAs = ({ channelId, title }: SimilarChannelResult): FollowedChannel | undefined =>
  followedChannel(channelId) ?? followedChannelNamed(title);

/** The part of the sheet that a run never changes, so that its box keeps what is typed. */
export function similarSheetHead({ profile, customQuery }: SimilarChannelsState): Markup {
  const { seedLabel, topicLabel, keywords, searchQuery } = profile;
  // The match is exact, so a typed query of several words leaves a chip for one of those words
  // unpressed.
  const chip = (keyword: string) =>
    html`<button type="button" class="chip" data-similar-kw="${keyword}" aria-pressed="${String(keyword === customQuery)}">#${keyword}</button>`;
  return html`
    <p class="lead">기준: <b>${seedLabel}</b> ${topicLabel && html`<span class="pill">${topicLabel}</span>`}</p>
    ${keywords.length > 0 && html`<div class="chips find-strip" role="group" aria-label="추출된 주제 키워드"><span class="hint">추출 키워드:</span>${keywords.map(chip)}</div>`}
    <form id="similar-channel-search-form" class="find-search" role="search">
      <label class="search-field">
        ${icon('search')}
        <input type="search" name="query" value="${searchQuery}" maxlength="100" autocomplete="off" aria-label="유사 채널 검색어" placeholder="유사 채널 주제·키워드 입력">
      </label>
      <button type="submit" class="button small">다시 찾기</button>
    </form>`;
}

/**
 * The saved ids are passed in, while the number of followed channels is read from the store here,
 * so both show the state at this render until the next one.
 */
export function similarSheetFindings(state: SimilarChannelsState, savedIds: ReadonlySet<string>): Markup {
  const { searchQuery } = state.profile;
  return html`
    <p id="similar-channels-status" class="status" role="status">${state.statusMessage}</p>
    <div id="similar-channels-results">${renderSimilarChannelCardsMarkup(state, savedIds)}</div>
    <button type="button" id="similar-open-followed-btn" class="button" data-action="open-followed-channels-tab">⭐ 내 관심 채널 목록 열기 (${followedChannels().length}개)</button>
    <button type="button" class="button" data-similar-search-query="${searchQuery}">‘${searchQuery}’ 영상 전체 검색으로 보기</button>`;
}

function renderSimilarChannelCardsMarkup(
  { results, busy, profile: { searchQuery } }: SimilarChannelsState,
  savedIds: ReadonlySet<string>,
): Markup {
  // Results come before `busy`: cards found so far stay visible while the run goes on. The loading
  // line shows while nothing is found yet, and the empty notice once the run has ended with
  // nothing.
  if (results.length) {
    return html`<ul class="stack find-stack">${results.map((result, index) => channelCard(result, index, savedIds))}</ul>`;
  }
  if (busy) return html`<p class="loading">유사한 주제의 유튜브 채널을 분석하고 있어요…</p>`;
  return html`
    <div class="empty">
      <h3>일치하는 유사 채널을 아직 못 찾았어요</h3>
      <p>위 검색창에 핵심 주제어(예: 강아지, 예능 토크, 요리 레시피, IT 리뷰)를 넣어 다시 찾아보세요.</p>
      <button type="button" class="button" data-similar-search-query="${searchQuery}">‘${searchQuery}’ 전체 영상에서 찾기</button>
    </div>`;
}

/**
 * `index` must be the result's place in `state.results`. Sorting or filtering the list before this
 * call would make the buttons act on another channel.
 */
function channelCard(result: SimilarChannelResult, index: number, savedIds: ReadonlySet<string>): Markup {
  const { key, title, subscribers, maxViews, matchReason, sampleVideos } = result;
  // Undefined when the result has no samples; the sample block is then left out.
  const [sample] = sampleVideos;
  // Asked of the store rather than read from the result, whose own mark dates from the ranking and
  // would miss a channel followed since.
  const isFollowed = followedAs(result) !== undefined;
  // A missing or zero count drops out before the join, so with 0 subscribers and 1000 views the
  // line holds the views alone, without a separator. With neither, the paragraph is left out.
  const figures = [
    subscribers && `구독자 ${compactCount(subscribers)}명`,
    maxViews && `대표 조회수 ${compactCount(maxViews)}회`,
  ].filter(Boolean);
  return html`
    <li class="video-card" data-similar-channel="${key}">
      <div class="find-card-text">
        <h3>📺 ${title}</h3>
        ${figures.length > 0 && html`<p>${figures.join(' · ')}</p>`}
        <p><span class="pill">${matchReason}</span></p>
      </div>
      ${sample && sampleMarkup(sample, index, savedIds.has(sample.id))}
      <button type="button" class="chip" data-similar-follow="${index}" aria-pressed="${String(isFollowed)}">${isFollowed ? '✓ 관심채널 등록됨 · 보기' : '⭐ 관심채널 등록'}</button>
      <div class="button-line">
        <button type="button" class="button small" data-similar-search-channel="${index}">채널 영상 검색</button>
        <button type="button" class="button small" data-similar-open-yt="${index}">유튜브 ↗</button>
      </div>
    </li>`;
}

/**
 * The `:0` in the save button's value is the sample's place in `sampleVideos`. It holds because
 * `channelCard` passes the first sample; showing a second one would need its own number there.
 */
function sampleMarkup(video: CatalogVideo, index: number, isSaved: boolean): Markup {
  const { id, durationLabel } = video;
  const title = shownTitle(video);
  return html`
    <div class="video-head find-sample">
      ${thumbnailButton(video, `${title} 유튜브에서 보기`, html`${durationLabel && html`<small>${durationLabel}</small>`}`)}
      <div class="find-card-text">
        <h4>${title}</h4>
        <div class="card-tools">
          <button type="button" data-similar-save-video="${index}:0" aria-pressed="${String(isSaved)}">${isSaved ? '★ 링크 저장됨' : '☆ 이 영상 보관'}</button>
          <button type="button" data-feed-watch="${id}">영상 보기 ↗</button>
        </div>
      </div>
    </div>`;
}
