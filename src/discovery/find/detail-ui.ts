import { type CatalogVideo, shownTitle } from '../../model/catalog-video';
import { readCopyrightOptions } from '../../rights/copyright-check';
import { copyrightReportMarkup } from '../../rights/source-report-card';
import { html, type Markup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import type { RoomHost, SheetOptions } from '../../shared/room';
import { searchResult } from '../core/find-state';
import { findFollowedChannelForRecord } from '../core/followed-store';
import { sourceDisplay } from '../core/video-actions';
import { videoMetadataMarkup } from '../core/video-metadata-ui';
import { copyrightReportOf } from './results-ui';

// The detail sheet of a search result.

/** The video that the sheet last showed. A pushed change may take it out of the results while the sheet is open. */
let detailed: CatalogVideo | undefined;

/**
 * A closed dialog doesn't match, so the answer also tells whether the sheet is open. The id is
 * escaped because it becomes part of a selector.
 */
const detailOf = (id: string) => document.querySelector(`dialog[open] [data-video-detail="${CSS.escape(id)}"]`);

/** The record behind a control of a card or of the open sheet. */
export const shownVideo = (id: string): CatalogVideo | undefined =>
  searchResult(id) ?? (detailOf(id) ? detailed : undefined);

/**
 * Reads the cache only if the library is already loaded, and never starts loading it. Until then
 * the answer is undefined, as it is for a video without a check.
 */
const lastCheck = ({ neighbours }: RoomHost, id: string) =>
  neighbours.ifLoaded('library')?.copyrightReportCache.get(id);

export function apiVideoDetail(host: RoomHost, id: string, options: SheetOptions = {}): void {
  // Looks in the results alone, not in `detailed`. Reopening the sheet of a video that has since
  // left the results therefore does nothing.
  const video = searchResult(id);
  if (!video) return;
  detailed = video;
  const content = html`<div class="stack find-stack find-detail" data-video-detail="${id}">${detailMarkup(host, video)}</div>`;
  // Reopening runs the whole function again, so the sheet is drawn from the current record, and a
  // check that failed before gets another try.
  host.sheet('영상 상세', content, { ...options, reopen: again => apiVideoDetail(host, id, again) });
  // A cached check is enough only if its report has metadata. One without is fetched again each
  // time the sheet opens.
  if (!readCopyrightOptions().enabled || (lastCheck(host, id) && copyrightReportOf(host, video).hasMetadata)) return;
  // The sheet is already on screen while this runs. If the library or the report can't be loaded,
  // the rejection is swallowed and the sheet stays as it was drawn.
  host.neighbours
    .load('library')
    .then(library => library.fetchCopyrightReport(id))
    .then(
      () => repaintDetail(host, id),
      () => undefined,
    );
}

/** Patches the sheet, if it is open on this video. */
export function repaintDetail(host: RoomHost, id: string): void {
  // By the time a report arrives, the sheet may be closed or show another video. Then nothing
  // matches this id and nothing is patched.
  const detail = detailOf(id);
  const video = shownVideo(id);
  if (detail && video) patchMarkup(detail, detailMarkup(host, video));
}

/**
 * Until a check is in the cache, the report rests on the record alone, and the label says that the
 * check is still running.
 */
function reportMarkup(host: RoomHost, video: CatalogVideo): Markup {
  return copyrightReportMarkup(copyrightReportOf(host, video), {
    excluded: sourceDisplay(host).hidden.has(video.id),
    allowRemoteRefresh: true,
    sourceLabel: lastCheck(host, video.id)?.sourceLabel ?? '자동 검사 중…',
  });
}

function detailMarkup(host: RoomHost, video: CatalogVideo): Markup {
  const { id, channel, durationLabel, description } = video;
  const isFollowed = findFollowedChannelForRecord(video) !== undefined;
  // Channel and length are filtered before they are joined, so a missing one leaves no stray dot
  // between them.
  return html`
    <div>
      <h3>${shownTitle(video)}</h3>
      <p class="lead">${[channel, durationLabel].filter(Boolean).join(' · ')}</p>
    </div>
    <div>${videoMetadataMarkup(video)}</div>
    ${readCopyrightOptions().enabled && html`<div id="detail-copyright-result">${reportMarkup(host, video)}</div>`}
    <p class="hint">라이선스 표기는 원본의 공개 정보를 보여줍니다. 이용 조건은 원본 영상의 설명에서 확인하세요.</p>
    ${description && html`<p class="find-description">${description}</p>`}
    <button type="button" class="button next" data-app-recommend="${id}">🎯 추천구간 미리보기 · 쇼츠 만들기</button>
    <div class="button-line">
      <button type="button" class="chip" data-app-follow-channel="${id}" aria-pressed="${String(isFollowed)}">${isFollowed ? '✓ 관심채널 등록됨' : '⭐ 관심채널 등록'}</button>
      <button type="button" class="button small" data-app-similar-channels="${id}">유사 채널 검색</button>
    </div>
    <div class="button-line">
      <button type="button" class="button small" data-app-use="${id}">이 영상 선택</button>
      <button type="button" class="button small" data-app-copy="${id}">링크 복사</button>
      <button type="button" class="button small" data-feed-watch="${id}">유튜브에서 보기 ↗</button>
    </div>`;
}
