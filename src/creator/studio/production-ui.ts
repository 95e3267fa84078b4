/*
 * Builds the production log: a month picker, three totals for that month and a table of batch
 * jobs. The totals come from `productionSummary`, while the table lists `state.batches` whatever
 * the month is. A changed month is stored in `state.month`, and only the block of totals is
 * written anew, since the table doesn't depend on it.
 */
import {
  type BatchSession,
  isAutomaticProduction,
  type ProductionState,
  productionSummary,
} from '../../model/batch-job';
import { html, type Markup, partOf, setMarkup } from '../../shared/html';
import { note, panel } from './fields-ui';
import type { StudioState, SubjectRows, View } from './state';

/**
 * A state without an entry here shows as '진행·중단 확인', the fallback in `jobRow`.
 */
const stateLabels: Partial<Record<ProductionState['state'], string>> = {
  done: '완료',
  edited: '수정 반영 대기',
  error: '실패·재시도 가능',
  cancelled: '중지',
};

const COLUMNS = ['원본', '단계·상태', '제작→첫 저장', '기록'];

/** The name of the language model, which says nothing to a creator. */
const MODEL_NAME = /qwen(\s*2\.5)?(\s*7b)?/gi;

export const productionView: View = state =>
  panel(
    '이 기기의 자동 제작 기록',
    html`
      <label class="field">집계 월<input id="creator-production-month" type="month" value="${state.month}"></label>
      <div class="creator-figures" role="status">${monthFigures(state)}</div>
      ${note('이 수치는 이 기기의 작업 기록만 집계한 것입니다. 원본 분량은 모든 결과가 저장된 작업을 작업 ID별로 한 번 기록합니다. 직접 편집·실패·중지는 분량에 포함하지 않습니다.')}
      <div class="creator-table" role="group" aria-label="작업별 제작 기록" tabindex="0">
        <table>
          <thead><tr>${COLUMNS.map(column => html`<th scope="col">${column}</th>`)}</tr></thead>
          <tbody>${state.batches.map(jobRow)}</tbody>
        </table>
      </div>`,
  );

function monthFigures({ batches, month }: StudioState): Markup {
  const { jobs, sourceMinutes, savedClips } = productionSummary(batches, month);
  return html`
    <p><b>${jobs}건</b> 저장까지 완료</p>
    <p><b>${sourceMinutes.toFixed(1)}분</b> 성공 작업 원본 분량</p>
    <p><b>${savedClips}개</b> 완성본 저장</p>`;
}

function jobRow(batch: BatchSession): Markup {
  const { production } = batch;
  const state = production ? (stateLabels[production.state] ?? '진행·중단 확인') : '기존 작업';
  // Falsy without a production record or before the first save, and the cell then reads '미측정'.
  // Otherwise the two times are milliseconds: from 0 to 95400 gives 95.4, rounded to '95초'.
  const seconds =
    production?.firstSavedAt && `${Math.round((production.firstSavedAt - production.startedAt) / 1000)}초`;
  return html`
    <tr>
      <th scope="row">${batch.name}</th>
      <td>${state}${production?.error && note(production.error.replace(MODEL_NAME, 'AI'))}</td>
      <td>${seconds || '미측정'}</td>
      <td>${countingLabel(batch)}</td>
    </tr>`;
}

/**
 * The first match wins, so a job that was selected by hand gets its own label before the automatic
 * check is asked.
 */
function countingLabel(batch: BatchSession): string {
  if (batch.method === 'manual') return '직접 선택 · 분량 집계 제외';
  if (!isAutomaticProduction(batch)) return '기존 작업 · 자동 분량 미집계';
  return batch.production?.countedAt ? '원본 분량 1회 기록' : '분량 미기록';
}

export const productionRows: SubjectRows = ({ element, state }) => ({
  changes: [
    {
      field: '#creator-production-month',
      // Every digit of a year that is being typed is a change, so the field itself is left alone.
      run({ value }) {
        // Must come before the repaint, because `monthFigures` takes the month from the state.
        state.month = value;
        setMarkup(partOf(element, '.creator-figures'), monthFigures(state));
      },
    },
  ],
});
