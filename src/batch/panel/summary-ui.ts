/*
 * Draws the summary of a batch job: its progress, its buttons and the list of its cards.
 * `resultsMarkup` builds the whole section from the state, while `updateProgress` writes into the
 * elements already on the page, found by the same ids. Both take their words and numbers from the
 * same helpers, so a full render and a small update agree. The work map decides most cases: which
 * entries it holds tells whether the panel is planning, rendering or saving.
 */
import type { BatchClip, BatchSession } from '../../model/batch-job';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { shortsSeconds } from '../../timeline/short-length';
import { findClip, locked, type PanelState, sourceMetaOf } from '../core/state';
import { batchSaveNeedsRecording } from '../job/batch-saving';
import { elapsedText } from '../job/planning-progress';
import { cardMarkup, statusLabel } from './card-ui';
import { planningView } from './settings-ui';

const finished = (clips: BatchClip[]) => clips.filter(({ status }) => status === 'done');
const doneCount = (clips: BatchClip[]) => finished(clips).length;
/**
 * True for the saving of all shorts as well as of a single one.
 */
const isSaving = ({ work }: PanelState) => work.has('saving-all') || work.has('saving');
/**
 * A stopped save keeps its entry in the work map until the current file is finished, so the
 * aborted signal is what tells it from a running one.
 */
const isSaveStopped = ({ work }: PanelState) => Boolean(work.get('saving-all')?.controller.signal.aborted);

function runStatus(state: PanelState, clips: BatchClip[]): string {
  const { current, work } = state;
  // Asked before `isSaving`, which also holds for a stopped save and would hide this message.
  if (isSaveStopped(state)) return '현재 영상 저장을 마치고 멈춥니다.';
  if (isSaving(state)) return '완성 영상을 기기에 저장하는 중…';
  if (!work.has('rendering')) return '각 쇼츠의 수동 조정에서 구간·자막·제목·폰트를 바꾸세요.';
  if (!current) {
    return doneCount(clips) ? '완료한 결과를 아래에서 확인하세요.' : '완성되는 영상부터 아래에서 확인할 수 있어요.';
  }
  // Positions count from 0 and the shown numbers from 1: the third clip at a progress of 0.256
  // reads as number 3 at 26%. A message of the current work replaces both.
  const number = clips.findIndex(({ id }) => id === current.clipId) + 1;
  return current.message || `${number}번 만드는 중 · ${Math.round(100 * current.progress)}%`;
}

/**
 * The current clip counts by its share. With two of four clips done and the third half made, this
 * gives (2 + 0.5) / 4 = 0.625.
 */
const runFraction = ({ current }: PanelState, clips: BatchClip[]) =>
  (doneCount(clips) + (current?.progress ?? 0)) / clips.length;

/**
 * `pressedAt` is in milliseconds, and `elapsedText` is given seconds.
 */
const runTime = ({ pressedAt, work }: PanelState) =>
  work.has('rendering') ? elapsedText((Date.now() - pressedAt) / 1000) : '';

/** Shows how far the work is. It is called for every frame of a recording, so it touches only what has changed. */
export function updateProgress(state: PanelState): void {
  const { dialog, current, batch, work } = state;
  const show = (selector: string, text: string) => {
    const element = dialog.querySelector(selector);
    if (element && element.textContent !== text) element.textContent = text;
  };
  // Comes before the guard below, because planning can run without a job or a current clip.
  if (work.has('planning')) show('#batch-plan-progress-label', planningView(state).label);
  const clip = current && findClip(state, current.clipId);
  if (!batch || !clip) return;
  show('#batch-run-time', runTime(state));
  show('#batch-run-status', runStatus(state, batch.clips));
  show(`[data-clip-status="${clip.id}"]`, statusLabel(state, clip));
  dialog.querySelector('#batch-progress')?.setAttribute('value', String(runFraction(state, batch.clips)));
}

/** How far the job is, the buttons for all of its shorts, and their cards. */
export function resultsMarkup(state: PanelState, batch: BatchSession): Markup {
  const { clips } = batch;
  // Worked out once here and handed to each card.
  const source = sourceMetaOf(state);
  return html`
    <section class="batch-results" id="batch-results" aria-labelledby="batch-summary-count">
      <div class="panel batch-summary">
        <h2 id="batch-summary-count">${doneCount(clips)} / ${clips.length}개 완성 · 총 ${shortsSeconds(clips).toFixed(1)}초</h2>
        <p class="status" id="batch-run-status" role="status">${runStatus(state, clips)}</p>
        <progress id="batch-progress" max="1" value="${runFraction(state, clips)}" aria-label="여러 쇼츠 제작 진행률"></progress>
        <p class="hint" id="batch-run-time">${runTime(state)}</p>
        <div class="button-line">${runButtons(state, batch)}${saveButton(state, batch)}${onwardButtons(state, clips)}</div>
        ${state.work.has('saving-all') && html`<p class="hint">현재 영상은 저장을 마친 뒤 멈춰요. 저장된 파일은 유지됩니다.</p>`}
        <p class="hint">폰에서 순서대로 제작합니다. 완료될 때까지 앱을 열어두세요. 중지해도 이미 완성한 결과는 남습니다.</p>
      </div>
      <ol class="batch-cards" aria-label="쇼츠 결과 목록">${clips.map((clip, index) => cardMarkup(state, clip, index, source))}</ol>
    </section>`;
}

/**
 * With none of five done, the label names all five and their total length. With some done it
 * speaks of the remaining ones, and with all done the button is disabled. The stop button is there
 * only during a rendering.
 */
function runButtons(state: PanelState, { clips, production }: BatchSession): Markup {
  const done = doneCount(clips);
  const isAllDone = done === clips.length;
  const label = done ? '남은 쇼츠 만들기' : `${clips.length}개 쇼츠 만들기 (총 ${shortsSeconds(clips).toFixed(1)}초)`;
  // A production that stands still has the next step in its notice.
  const isNextStep = !isAllDone && !production?.error;
  return html`
    <button type="button" class="button ${isNextStep && 'next'}" data-batch-action="run" ${(locked(state) || isAllDone) && 'disabled'}>${icon('scissors')}${isAllDone ? '모두 제작 완료' : label}</button>
    ${state.work.has('rendering') && html`<button type="button" class="button" data-batch-action="stop">중지</button>`}`;
}

/**
 * Offers what fits the moment: nothing during a rendering, the stop button while all are being
 * saved, and otherwise the button that saves all.
 */
function saveButton(state: PanelState, { id, clips, production }: BatchSession): Markup | false {
  if (state.work.has('rendering')) return false;
  if (state.work.has('saving-all')) {
    const isStopped = isSaveStopped(state);
    return html`<button type="button" class="button" data-batch-action="stop-save" ${isStopped && 'disabled'}>${isStopped ? '저장 마친 뒤 멈추는 중…' : '저장 중지'}</button>`;
  }
  const done = doneCount(clips);
  // Also true when no short is finished, which hides the button below unless a save or an
  // unrecorded one needs it.
  const isAllSaved = finished(clips).every(({ savedExport }) => savedExport);
  if (!isSaving(state) && isAllSaved && !batchSaveNeedsRecording(id)) return false;
  // With all files saved, what can be left is the record of them, so the label offers to try that
  // again.
  const label = isAllSaved ? '기록 저장 다시 시도' : `완성 ${done}개 모두 저장`;
  // Requires all shorts to be done, whereas the run button is highlighted only when some are left.
  // So the two are never highlighted together.
  const isNextStep = done === clips.length && !production?.error;
  return html`<button type="button" class="button ${isNextStep && 'next'}" data-batch-action="save-all" ${locked(state) && 'disabled'}>${icon('download')}${isSaving(state) ? '저장 중…' : label}</button>`;
}

function onwardButtons(state: PanelState, clips: BatchClip[]): Markup {
  const { onPlanSeries, onSavedVideos } = state.context;
  const off = locked(state) && 'disabled';
  // Each button needs its callback in the context and something to work on: a finished short for
  // the series, a saved one for the list of saved videos.
  return html`
    ${onPlanSeries && doneCount(clips) > 0 && html`<button type="button" class="button" data-batch-action="plan-series" ${off}>시리즈 기획 · 업로드 달력</button>`}
    ${onSavedVideos && clips.some(({ savedExport }) => savedExport) && html`<button type="button" class="button" data-batch-action="open-saved" ${off}>저장한 완성 영상 보기</button>`}`;
}
