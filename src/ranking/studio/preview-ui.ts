/*
 * Builds the markup of the preview column from the project, the production state and the finished
 * output. The functions change nothing; `paint` calls them and patches the results into the page.
 * Their buttons carry an action name or a data attribute, through which the click tables find the
 * handler, so those names have to stay in step with the tables.
 */
import { isNative } from '../../bridge/plugins';
import { youtubeVideoId } from '../../bridge/video-links';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { actionButton, oneDecimal } from '../core/controls';
import { pendingRankingSave, rankingSaveNeedsRecording } from '../core/output-save';
import { activeRow, isBusy, type Studio } from '../core/state';
import { isMadeOf } from '../model/output-data';
import { type RankingProject, type RankingRow, rankingRows } from '../model/project-data';
import { rankingTime, rankingTimeline } from '../model/timeline-data';
import type { ProductionState } from '../production/production-data';
import './preview-ui.css';

// What changes in the preview column: its buttons, the ranking's health, and the finished video.

export function healthMarkup({ budget }: RankingProject, { summary, canRender, message }: ProductionState): Markup {
  const { total, ready, cardTotal } = summary;
  // With a budget of 60 the best value lies at 48 and the high mark at 58.8, so the meter changes
  // its look shortly before the limit. A total of 75 is drawn as 60, and one that isn't a number
  // as 0.
  return html`
    <div class="spread rank-split">
      <p><b>${oneDecimal(total)}</b> / ${budget}초</p>
      <span class="hint">${ready}개 장면 · 순위 화면 ${oneDecimal(cardTotal)}초</span>
    </div>
    <meter min="0" max="${budget}" optimum="${0.8 * budget}" high="${0.98 * budget}" value="${Math.min(budget, total) || 0}"
      aria-label="전체 길이"></meter>
    <p class="status ${canRender ? 'ready' : 'needs-work'}">${canRender ? '✓ 만들 준비가 됐어요' : message}</p>`;
}

export function largeViewMarkup(studio: Studio, canPlay: boolean): Markup {
  const { project } = studio;
  const disabled = isBusy(studio);
  const hasLink = ({ youtubeUrl }: RankingRow) => youtubeVideoId(youtubeUrl) !== undefined;
  const row = activeRow(studio);
  // One row is enough: its source has to come from the site, and its link must still hold a
  // readable video id.
  const hasSiteOriginal = rankingRows(project).some(row => row.sourceId.startsWith('youtube:') && hasLink(row));
  // Playing the chosen source alone doesn't depend on `canPlay`, since it needs a source or a link
  // on the active row, not a valid ranking.
  return html`
    ${project.sceneLayout !== 'shorts' && actionButton('video-layout', '영상 중심 배치로 바꾸기', { disabled })}
    ${actionButton('enlarge-all', html`${icon('zoom')}전체 크게 재생`, { disabled: !canPlay })}
    ${actionButton('enlarge-source', '선택 영상 크게 재생', { disabled: disabled || !(row.sourceId || hasLink(row)) })}
    ${actionButton('clock-preview', '글자 · 시계 스타일', { disabled })}
    ${isNative() && actionButton('quality-all', '연결 영상 화질 높이기', { disabled: disabled || !hasSiteOriginal })}`;
}

export function jumpsMarkup(project: RankingProject, canPlay: boolean): Markup {
  // A row can have several entries in a row on the timeline, and the first of each run is where
  // its rank begins. For entries of A, A, B the first and the third stay. The entry at index 0 has
  // nothing before it and is kept.
  const firsts = rankingTimeline(project).filter(({ row }, index, timeline) => timeline[index - 1]?.row !== row);
  return html`${firsts.map(
    ({ row: { rank }, offset }) =>
      html`<button type="button" class="button small" data-rank-jump="${offset.toFixed(2)}" data-rank-jump-num="${rank}"
        ${!canPlay && 'disabled'}>▶ ${rank}위부터 (${rankingTime(offset)})</button>`,
  )}`;
}

export function resultMarkup(studio: Studio): Markup {
  const { output, project, context } = studio;
  // Empty markup also clears the panel when the output has gone.
  if (!output) return html``;
  const disabled = isBusy(studio);
  const isCurrent = isMadeOf(output, project);
  const isSaving = pendingRankingSave(output.id) !== undefined;
  const needsRecording = rankingSaveNeedsRecording(output.id);
  // A file whose record still has to be stored doesn't count as saved, which keeps the save button
  // usable for trying again.
  const isSaved = Boolean(output.saved) && !needsRecording;
  const offersList = isSaved && context.onSavedVideos !== undefined;
  const accent = isCurrent ? 'next' : '';
  // The first label that applies wins, so a save under way hides the other two states. The order
  // of the entries matters.
  const saveLabels: [applies: boolean, label: string][] = [
    [isSaving, '파일 저장 중…'],
    [needsRecording, '저장 기록 다시 저장'],
    [isSaved, '✓ 기기에 파일 저장됨'],
  ];
  const saveLabel = saveLabels.find(([applies]) => applies)?.[1] ?? '기기에 파일 저장';
  // The accent goes to one button at a time: to the list of videos when that is offered, otherwise
  // to saving. An outdated video gets none. The size counts 1024² bytes as one MB, so 5,242,880
  // bytes are 5 MB.
  return html`
    <h3 tabindex="-1">${isCurrent ? '✓ 완성된 영상' : '이전 설정으로 만든 영상'}</h3>
    <p class="card-text"><b>${output.name}</b>
      ${oneDecimal(output.duration)}초 · ${oneDecimal(output.blob.size / 1024 ** 2)} MB${output.saved && ' · 파일 저장됨'}</p>
    ${!isCurrent && html`<p class="hint">현재 수정 내용은 새 영상을 만들어 반영하세요.</p>`}
    ${needsRecording && !isSaving && html`<p class="hint">파일은 저장됐어요. 저장 기록을 다시 저장해주세요.</p>`}
    ${actionButton('watch', '완성 영상 크게 보기', { look: '', disabled })}
    ${offersList && actionButton('saved-videos', '완성된 영상 목록 보기 →', { look: accent, disabled })}
    ${actionButton('save', saveLabel, { look: offersList ? '' : accent, disabled: disabled || isSaving || isSaved })}
    ${actionButton('upload', '이 영상으로 업로드 준비 →', { look: '', disabled })}`;
}
