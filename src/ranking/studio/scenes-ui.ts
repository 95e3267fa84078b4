/*
 * Draws the list of ranks, the details of the active one and the entry buttons to the scene
 * editor. The functions return markup and change nothing: the data attributes they write are what
 * the click and input tables of the studio look for. The caller passes in labelOf, made once by
 * shownLabels, so that both lists name a row alike. What a row offers depends on how far it has
 * come: empty, a video selected, or an original connected.
 */
import { shortLink } from '../../bridge/video-links';
import { displayTextProject } from '../../language/display-projection';
import { twoDigits } from '../../shared/durations';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { actionButton, choiceField, oneDecimal, secondsField, textField } from '../core/controls';
import { activeRow, catalogSeconds, isBusy, type Studio } from '../core/state';
import {
  isRowSelected,
  LONGEST_LABEL,
  playingRows,
  type RankingProject,
  type RankingRow,
  rankingRows,
  selectedRankingRows,
} from '../model/project-data';
import { rankingSourceCapacity } from '../model/source-capacity';
import { rankingDuration, rankingTime } from '../model/timeline-data';
import { panelHead } from './frame-ui';
import { countChoices, projectField } from './settings-ui';
import './scenes-ui.css';

const LONGEST_NOTE = 72;

const usedSeconds = (row: RankingRow) => oneDecimal(rankingDuration(row));

/** The label of each rank in the display language. */
export function shownLabels(project: RankingProject): (row: RankingRow) => string {
  // The projection is made once here and shared by the returned function, instead of once per row.
  const { rows } = displayTextProject(project);
  // Rows are looked up by rank, so rank 1 is index 0. An empty label counts as missing and passes
  // on to the row's own label, then to the file or video name. The result can still be empty, and
  // callers have to allow for that.
  return row => rows[row.rank - 1]?.label || row.label || row.sourceName;
}

/** Says how long a row's video is, and how that is known. */
function capacityLabel(studio: Studio, row: RankingRow): string {
  // The catalog's figure is handed in so that a length can be given before the original is there;
  // the wording then says that it is a collected length, not a measured one.
  const capacity = rankingSourceCapacity(row, catalogSeconds(studio, row));
  if (!capacity.known) return '원본 길이 확인 전';
  const length = `${capacity.estimated ? '수집 길이' : '원본 길이'} ${rankingTime(capacity.duration)}`;
  // An original over the import limit still shows its length, with the note added behind it.
  return capacity.withinImportLimit ? length : `${length} · 6시간 초과 원본`;
}

/**
 * Lists the selected rows, including those that have no original yet: their buttons are disabled
 * and say what is lacking. While the studio is busy, all of them are disabled. With nothing
 * selected, one button to choose a video takes their place.
 */
export function editEntryMarkup(studio: Studio, labelOf: (row: RankingRow) => string): Markup {
  const buttons = selectedRankingRows(studio.project).map(
    row => html`
      <button type="button" class="button small" data-rank-edit="${row.id}" ${(!row.sourceId || isBusy(studio)) && 'disabled'}>
        <span class="card-text"><b>${row.rank}위 편집하기</b> <span>${row.sourceId ? labelOf(row) : '원본 연결 후 편집 가능'}</span></span>
      </button>`,
  );
  return html`
    <div><h2>영상 편집</h2><p class="hint">편집할 순위를 누르세요 · 자르기·자막·디자인</p></div>
    <div class="rank-strip">${buttons.length ? buttons : actionButton('source', '편집할 원본 영상 선택')}</div>`;
}

export function scenesMarkup(studio: Studio, labelOf: (row: RankingRow) => string): Markup {
  const { project, active } = studio;
  const { count } = project;
  // The two figures count different things. Three selected rows of which two can play, in a
  // ranking of five, read as 3 selected and 2/5 originals.
  const tag = `선택 ${selectedRankingRows(project).length}개 · 원본 ${playingRows(project).length}/${count}`;
  return html`
    ${panelHead('02', '순위별 장면', tag)}
    <div class="rank-beside">
      ${choiceField(
        '선택할 후보 수',
        projectField('count'),
        countChoices(project, value => `${value}개`),
        count,
      )}
      <button type="button" class="button small" data-rank-action="auto-populate"
        title="기존 초안은 보관하고 새 초안의 1위부터 주제별 후보를 구성합니다">✨ 주제별 자동첨가</button>
    </div>
    <p class="hint">영상 수를 줄여도 나머지 선택은 보관됩니다. 자동 조정은 랭킹 시간을 포함해 계산해요.</p>
    <ol class="rank-list" aria-label="편집할 순위">${rankingRows(project).map(row => rankEntry(studio, row, labelOf(row)))}</ol>
    ${actionButton('add-rank', `＋ 순위 추가하기 (${count + 1}위)`)}
    ${sceneMarkup(studio, activeRow(studio))}
    <div class="spread rank-split">
      <span class="hint">빈 순위는 자동으로 건너뜁니다</span>
      ${actionButton('next', `${nextRank(project, active)}위로 이동 →`)}
    </div>`;
}

/**
 * Wraps round at the end: of five ranks, 3 leads to 4 and 5 leads back to 1. The count must be at
 * least 1, as a remainder by 0 is NaN.
 */
export const nextRank = ({ count }: RankingProject, rank: number): number => (rank % count) + 1;

/** A tap anywhere on the entry selects its rank; the title is the button for keyboards. */
function rankEntry(studio: Studio, row: RankingRow, label: string): Markup {
  // The tool buttons carry this entry's rank or row id, so they work without selecting the entry
  // first. Removal is offered only while there is more than one rank.
  const { id, rank, sourceId } = row;
  const title = label || '후보 영상 추가 필요';
  const isSelected = isRowSelected(row);
  // This is the badge of a row without an original: a selected row says that its link is
  // connected, an empty one asks for a video. A connected original takes precedence over both.
  const linkBadge = isSelected ? '링크 연결' : '영상 추가';
  return html`
    <li class="inset" data-rank-tab="${rank}">
      <div class="rank-tab">
        <b class="rank-number">${twoDigits(rank)}</b>
        <span class="card-text">
          <button type="button" data-rank-tab="${rank}" aria-pressed="${String(rank === studio.active)}"
            aria-label="${rank}위 편집: ${title}"><b>${title}</b></button>
          <span>${entryLine(row)}</span><span>${capacityLabel(studio, row)}</span>
        </span>
        <small class="rank-badge ${sourceId && 'is-ready'}">${sourceId ? '원본 연결' : linkBadge}</small>
      </div>
      <div class="rank-entry-tools">
        ${isSelected && html`<button type="button" class="button small" data-rank-view="${id}">${icon('zoom')}크게 재생</button>`}
        ${actionButton('search-add', '검색 및 추가', { rank, hint: `${rank}위 검색 및 추가` })}
        ${sourceId && html`<button type="button" class="button small" data-rank-edit="${id}">편집하기</button>`}
        ${studio.project.count > 1 && actionButton('remove-rank', '✕', { rank, hint: `${rank}위 빼기` })}
      </div>
    </li>`;
}

/**
 * The first case that fits wins: a connected original gives its times, then a source name, then a
 * hint at the next step.
 */
function entryLine(row: RankingRow): string {
  if (row.sourceId) return `원본 ${rankingTime(row.duration)} · 선택 ${usedSeconds(row)}초`;
  // Compared with the stored label rather than the displayed one, to avoid printing the same text
  // twice where the label was taken from the name.
  if (row.sourceName && row.sourceName !== row.label) return row.sourceName;
  return isRowSelected(row) ? '선택된 영상 가져오기 필요' : '클릭하여 영상 연결';
}

/**
 * The name comes back in typeRowField, which writes to the row field of that name. The type
 * ensures that such a field exists.
 */
const rowField = (name: keyof RankingRow) => html`data-rank-row="${name}"`;

/** The section is another one for every row, so that no text that is being typed passes from one to the next. */
function sceneMarkup(studio: Studio, row: RankingRow): Markup {
  // The text fields show row.label and row.note, not the translated labels of the list, because
  // typing writes to those fields. Buttons here carry no rank, so they act on the active row. The
  // range is offered once there is an original, since its fields are bounded by the duration.
  const { id, rank, sourceId, sourceName, youtubeUrl = '' } = row;
  return html`
    <div class="rank-scene" data-row="${id}">
      <div class="spread rank-split">
        <h3>${rank}위 장면</h3>
        <div class="actions">
          ${studio.project.count > 1 && actionButton('remove-rank', '이 순위 빼기')}
          ${sourceId && actionButton('disconnect', '영상 연결 해제')}
        </div>
      </div>
      <div class="inset rank-original">
        <b class="rank-number" aria-hidden="true">${sourceId ? '✓' : '＋'}</b>
        <span class="card-text"><b>${sourceName || '이 순위에 들어갈 영상'}</b>
          <span>${capacityLabel(studio, row)}</span><span>${originalDetails(row)}</span></span>
        ${actionButton('source', sourceId ? '원본 바꾸기' : '영상 선택')}
      </div>
      <div class="spread rank-split">
        ${actionButton('find', '수집된 영상에서 찾기 →')}<span class="hint">링크 선택 후 원본을 연결하세요</span>
      </div>
      <input type="file" class="rank-file" accept="video/*" aria-label="${rank}위 영상 파일" hidden>
      <details>
        <summary class="unfold">유튜브 링크에서 가져오기</summary>
        <div class="rank-fold">
          <label class="field">이 순위의 영상 링크<input type="url" class="rank-link" value="${youtubeUrl}"
            placeholder="${shortLink('')}…" autocomplete="off"></label>
          ${actionButton('youtube', '선택한 영상 가져오기')}
          <p class="hint">Android에서 선택한 원본을 폰으로 직접 가져옵니다. 브라우저에서는 원본 파일을 선택하세요.</p>
        </div>
      </details>
      ${textField('위쪽 제목 · AI 추천', rowField('label'), row.label, LONGEST_LABEL, '예: 다시 보고 싶은 순간')}
      ${textField('아래 대사·설명', rowField('note'), row.note, LONGEST_NOTE, '이 장면을 고른 이유')}
      ${sourceId ? trimMarkup(row) : html`<p class="inset rank-blank"><b class="rank-number">${twoDigits(rank)}</b>기억에 남을 장면 하나.<br>쇼츠 베스트 컷의 다음 이야기가 됩니다.</p>`}
    </div>`;
}

function originalDetails(row: RankingRow): string {
  const { sourceId, duration, sourceWidth, sourceHeight } = row;
  // Without an original there is no measured length to give, so the line names the step that is
  // due: fetching the selected video, or connecting one.
  if (!sourceId) {
    return isRowSelected(row)
      ? '링크 선택됨 · 선택한 원본 가져오기 필요'
      : '기기 파일이나 이미 보관한 원본을 연결하세요';
  }
  // Given only if both sides are known, for instance 1080×1920; one missing side leaves the size
  // out.
  const size = sourceWidth && sourceHeight ? ` · ${sourceWidth}×${sourceHeight}` : '';
  return `원본 ${rankingTime(duration)}${size} · 선택 ${usedSeconds(row)}초`;
}

function trimMarkup(row: RankingRow): Markup {
  const { id, rank, start, end, duration } = row;
  // Second 3 of 12 becomes 25. Negative results are raised to 0, and 0 / 0 is NaN, which passes
  // through Math.max and becomes 0 at the end, so the style stays valid for a row without a
  // length.
  const percent = (seconds: number) => Math.max(0, (100 * seconds) / duration) || 0;
  return html`
    <button type="button" class="button" data-rank-edit="${id}">${rank}위 영상 편집하기 · 파형·자막·폰트</button>
    <div class="spread rank-split"><h4>사용할 구간</h4><span class="hint">시작·끝을 바꾸면 해당 프레임이 보여요</span></div>
    <div class="rank-track"><span style="left: ${percent(start)}%; width: ${percent(rankingDuration(row))}%"></span></div>
    <div class="rank-fields">
      ${secondsField('시작 (초)', rowField('start'), start, 0, duration)}
      ${secondsField('끝 (초)', rowField('end'), end, 0.1, duration)}
    </div>
    ${actionButton('scene-preview', html`${icon('play')}이 장면만 재생`)}`;
}
