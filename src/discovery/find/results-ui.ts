import { type CatalogVideo, isExampleId, shownTitle } from '../../model/catalog-video';
import { assessVideoCopyright, type CopyrightReport, readCopyrightOptions } from '../../rights/copyright-check';
import { copyrightBadgeMarkup } from '../../rights/source-report-card';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import type { RoomHost } from '../../shared/room';
import { appSearchItems, find } from '../core/find-state';
import { findFollowedChannelForRecord } from '../core/followed-store';
import { linkButtons, sourceDisplay, thumbnailButton, waitsIf } from '../core/video-actions';
import { videoMetadataMarkup } from '../core/video-metadata-ui';
import { isLiveStreamVideo, kindOf, type SiftedResults, siftResults } from './find-data';

// The results of the search tab.

const reports = new WeakMap<CatalogVideo, CopyrightReport>();

/** The report of a video's last check or, without one, of the record as it is. */
export function copyrightReportOf({ neighbours }: RoomHost, video: CatalogVideo): CopyrightReport {
  // A checked record takes precedence over the one in the results. Reports are kept by record
  // object, not by id: when newer figures are merged in, the video becomes a new object and is
  // assessed afresh, while the old report can be collected with its record.
  const record = neighbours.ifLoaded('library')?.copyrightReportCache.get(video.id)?.item ?? video;
  const report = reports.get(record) ?? assessVideoCopyright(record);
  reports.set(record, report);
  return report;
}

export function siftedResults(host: RoomHost): SiftedResults {
  const { hideRiskyInDiscovery } = readCopyrightOptions();
  // Without results the total is 0, and the line of counts then leaves the catalog's total out.
  return siftResults(appSearchItems(), find.results?.total ?? 0, {
    showsAll: find.showsExcluded,
    excludedIds: sourceDisplay(host).hidden,
    // The option is tested first, so with hiding switched off no report is worked out here.
    isRisky: video => hideRiskyInDiscovery && copyrightReportOf(host, video).grade === 'RISKY',
  });
}

/**
 * The button's name may be `false`, so that callers can pass a condition directly. Then no button
 * is drawn.
 */
function notice(heading: string, text: string, buttonName?: string | false): Markup {
  return html`
    <div class="empty" role="status">
      <h3>${heading}</h3>
      <p>${text}</p>
      ${buttonName && html`<button type="button" class="button" data-action="youtube-api-config">${buttonName}</button>`}
    </div>`;
}

export function appYoutubeResults(host: RoomHost): Markup {
  const { results, busy, error, connection } = find;
  // The loading line appears only when there is nothing to show. During a later search the earlier
  // cards stay in place.
  if (busy && !results?.items.length) return html`<p class="loading" role="status">누적 자료 검색 중…</p>`;
  // An error takes over the whole area only if there are no results at all. With results it is
  // told beside them, further down.
  if (error && !results) return notice('검색 결과를 열지 못했어요', error, '자료 서버 연결 확인');
  if (!results) {
    // The button is offered only when the connection is 'missing'. In the other states the text
    // stands alone.
    return notice(
      '검색 자료를 자동으로 받고 있어요',
      '인터넷이 연결되면 누적 자료를 자동으로 받으며, 오프라인에서도 내장 자료를 바로 검색할 수 있어요.',
      connection === 'missing' && '연결 상태 확인',
    );
  }
  // `shown` can be empty although results were loaded, because the rules may hide every one of
  // them. The counts still say why, and a notice takes the place of the list.
  const { shown, counts } = siftedResults(host);
  const checksCopyright = readCopyrightOptions().enabled;
  // An error with kept results is told above the list and, if more pages remain, again next to the
  // button that asks for them. Cards are numbered by their place among the videos shown, so hidden
  // ones leave no gaps.
  return html`
    ${results.items.some(({ id }) => isExampleId(id)) && html`<p id="app-search-examples" class="status">아직 받은 자료가 없어 예시를 보여드려요.</p>`}
    ${error && html`<p id="app-search-error" class="status error" role="status">${error} · 이미 받은 결과는 유지합니다.</p>`}
    <p id="app-search-counts" class="status" role="status">${counts}</p>
    ${
      shown.length
        ? html`<ul class="video-cards">${shown.map((video, index) => resultCard(host, video, index + 1, checksCopyright))}</ul>`
        : notice(
            '표시할 영상이 없어요',
            '누적 자료의 조건·제외 이력을 확인하세요. 다른 영상은 원본 링크를 붙여넣어 제작할 수 있어요.',
          )
    }
    ${error && results.hasMore && html`<p class="status error">${error}</p>`}
    ${results.hasMore && html`<button type="button" class="button" data-action="app-search-more" ${waitsIf(busy)}>${busy ? '불러오는 중…' : '더보기'}</button>`}`;
}

function resultCard(host: RoomHost, video: CatalogVideo, position: number, checksCopyright: boolean): Markup {
  const { id } = video;
  const title = shownTitle(video);
  // An excluded video can still get a card when the creator asks to see everything. Its card then
  // has no button to exclude it again.
  const { saved, hidden } = sourceDisplay(host);
  const isLive = isLiveStreamVideo(video);
  const isSaved = saved.has(id);
  const isFollowed = findFollowedChannelForRecord(video) !== undefined;
  // For a live stream the label stands in for the length. Without either, the thumbnail carries
  // only its position.
  const length = isLive ? '🔴 실시간 Live' : video.durationLabel;
  const saving = isSaved ? '저장 해제' : '저장하기';
  // Two attributes tie the card to the loading of its figures. `observeVideoMetadata` watches the
  // element with `data-catalog-metadata`, and `applyVideoMetadata` repaints the inner block with
  // `data-video-metadata`. Each must keep the video's id, or the figures are not asked for or not
  // shown.
  return html`
    <li class="video-card" data-catalog-metadata="${id}">
      <div class="video-head">
        ${thumbnailButton(video, `${title} 보기`, html`<b>${position}</b>${length && html`<small>${length}</small>`}`)}
        <div class="find-card-text">
          <button type="button" class="icon-button find-save" data-app-save="${id}" aria-pressed="${String(isSaved)}" aria-label="${title} ${saving}" title="${saving}">${icon('bookmark')}</button>
          <p class="find-kind">
            ${kindOf(video)}${isSaved && ' · ★ 저장됨'}${isFollowed && ' · ⭐ 관심채널'}
            ${checksCopyright && html`<span data-copyright-badge="${id}">${copyrightBadgeMarkup(copyrightReportOf(host, video))}</span>`}
          </p>
          <h3>${title}</h3>
          <p>${video.channel}</p>
        </div>
      </div>
      <div data-video-metadata="${id}">${videoMetadataMarkup(video, { compact: true })}</div>
      <div class="card-line">
        <button type="button" class="button small soft" data-app-recommend="${id}" ${isLive && 'disabled'}>${isLive ? '🔴 실시간 방송 (녹화 영상만 가능)' : '🎯 추천·쇼츠 만들기'}</button>
        <div class="card-tools">
          <button type="button" data-app-use="${id}">이 영상 선택</button>
          ${linkButtons(id)}
          <button type="button" data-app-follow-channel="${id}">${isFollowed ? '✓ 관심채널' : '⭐ 관심채널 등록'}</button>
          <button type="button" data-app-similar-channels="${id}">유사 채널 검색</button>
          <button type="button" data-app-detail="${id}">상세 보기</button>
          ${!hidden.has(id) && html`<button type="button" data-app-exclude="${id}">제외</button>`}
        </div>
      </div>
    </li>`;
}
