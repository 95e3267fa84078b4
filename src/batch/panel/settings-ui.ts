/*
 * Builds the HTML for choosing a batch's source, planning its shorts and showing how planning
 * goes, all from the current `PanelState`. `settingsMarkup` picks a form by whether there is a
 * source and how the batch was made, then puts the planning status under it. The markup carries
 * `data-batch-action` names and form field names instead of handlers, so code that answers presses
 * and submits depends on those strings. `planningView` reads the clock, so two renders of the same
 * state can differ in elapsed time.
 */
import { isNative } from '../../bridge/plugins';
import { outputLanguageOptions, sourceLanguageOptions } from '../../language/language-policy';
import type { BatchSession } from '../../model/batch-job';
import { SHORT_COUNTS } from '../../model/batch-maker';
import { captionPresets } from '../../model/templates';
import { formatDuration } from '../../shared/durations';
import { html, type Markup, selectOptions } from '../../shared/html';
import { icon } from '../../shared/icons';
import { stripSpeakerArrows } from '../../shared/text';
import { shortsSeconds } from '../../timeline/short-length';
import { LONGEST_SECONDS } from '../../timeline/times';
import { locked, type PanelState, planSettings } from '../core/state';
import { type PlanningProgressView, planningProgressView } from '../job/planning-progress';
import { productionFailureMessage } from '../job/production-messages';

/**
 * Built once and reused for each history entry. It has no year and no time zone option, so times
 * appear in the zone of the device.
 */
const dayAndTime = new Intl.DateTimeFormat('ko-KR', {
  month: 'long',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

/** Where the source comes from: a video, the sample, or an earlier job. */
export function sourceMarkup(state: PanelState): Markup {
  const { batch, source, history } = state;
  // Either the attribute word or `false`. Each control below takes the same value, so they lock
  // and unlock together.
  const off = locked(state) && 'disabled';
  const jobs = history.map(({ id, name, clips, createdAt }) => ({
    id,
    name: `${name} · ${clips.length}개 · ${dayAndTime.format(createdAt)}`,
  }));
  // Deleting is offered only while a batch is open. The history list needs at least one job, and
  // its entry with the empty id is selected when no batch is open.
  return html`
    <section class="panel" id="batch-source" aria-label="원본과 이전 작업">
      <p class="hint">Android 앱은 6시간·2GB 원본에서 최대 10개를 한 번에 요청하고, 완성된 쇼츠를 각각 확인할 수 있어요.</p>
      <div class="actions">
        <button type="button" class="button ${source ? 'small' : 'next'}" data-batch-action="file" ${off}>${icon('phone-video')}${source ? '원본 바꾸기' : '원본 영상 선택'}</button>
        <button type="button" class="text-link" data-batch-action="sample" ${off}>예시로 해보기</button>
        ${batch && html`<button type="button" class="text-link" data-batch-action="delete-session" ${off}>${icon('trash')}이 작업 삭제</button>`}
      </div>
      ${
        jobs.length > 0 &&
        html`<label class="field">이전 여러 쇼츠 작업<select id="batch-history" ${off}>${selectOptions([{ id: '', name: '작업 선택' }, ...jobs], batch?.id ?? '')}</select></label>`
      }
    </section>`;
}

/**
 * Without a source only the empty notice is returned, even if a batch exists. The status block
 * stands outside the form, so both kinds of form share it.
 */
export function settingsMarkup(state: PanelState): Markup {
  const { batch, source, sourceName, sourceDuration } = state;
  if (!source) {
    return html`<div class="empty">${icon('phone-video')}<p>사용 권한이 있는 원본 파일을 선택하세요.<br>제작할 개수와 각 쇼츠 길이를 함께 정할 수 있어요.</p></div>`;
  }
  // No batch and a batch with no clips both end in the prompt. Three clips of 92.46 seconds
  // together give "3개 구간 준비됨 (총 92.5초)".
  const prepared = batch?.clips.length
    ? `${batch.clips.length}개 구간 준비됨 (총 ${shortsSeconds(batch.clips).toFixed(1)}초)`
    : '만들 개수를 정해주세요';
  return html`
    <section class="panel batch-config" id="batch-config">
      <div><h2>${sourceName}</h2><p class="hint">원본 ${formatDuration(sourceDuration)} · ${prepared}</p></div>
      <form id="batch-plan-form">${batch?.method === 'manual' ? manualForm(state, batch) : planForm(state)}</form>
      ${planningStatus(state)}
    </section>`;
}

/**
 * `method` and `length` travel as hidden inputs, since no visible control here sets them, yet a
 * submit has to carry them.
 */
function planForm(state: PanelState): Markup {
  const { batch, context, work } = state;
  const { method, count, length, style, language, outputLanguage } = planSettings(state);
  const off = locked(state) && 'disabled';
  const start = context.replanning ? '새 편집안 만들기' : '자동 쇼츠 생성';
  // True with no batch at all, or with one that has neither clips nor a production error. Once
  // there are clips, the submit button loses its `next floating` emphasis but still works.
  const isNextStep = !batch?.clips.length && !batch?.production?.error;
  return html`
    <input type="hidden" name="method" value="${method}">
    <input type="hidden" name="length" value="${length}">
    <div class="batch-pair">
      <label class="field">만들 개수<select name="count" aria-label="만들 개수" ${off}>${selectOptions(SHORT_COUNTS, String(count))}</select></label>
      ${
        context.onServerConnection &&
        html`<button type="button" class="button small" data-batch-action="server-connection">${isNative() ? html`${icon('phone')}AI 설정` : html`${icon('wifi')}서버 연결`}</button>`
      }
    </div>
    <p class="hint"><b>내용에 맞춰 자동 · ${LONGEST_SECONDS / 60}분 이내</b> 시간을 채우지 않고 한 가지 설명이 답·결론까지 끝나는 구간을 고릅니다. 긴 무음은 그 뒤 정리합니다.${batch && !batch.plannerVersion && ' 기존 결과는 보존하며 새 편집안부터 적용합니다.'}</p>
    <label class="field">공통 템플릿<select name="style" id="batch-style" ${off}>${selectOptions(captionPresets, style)}</select></label>
    <label class="field">영상의 음성 언어<select name="language" id="batch-ai-language" ${off}>${sourceLanguageOptions(language)}</select></label>
    <p class="hint batch-help">실제 말하는 언어를 선택해주세요.</p>
    <label class="field">제목·자막 번역 언어<select name="outputLanguage" id="batch-output-language" ${off}>${outputLanguageOptions(outputLanguage)}</select></label>
    <p class="hint batch-help">선택한 언어로 제목·자막을 번역한 뒤 제작합니다. 음성은 원본 그대로 유지됩니다.</p>
    <button type="submit" id="batch-submit" class="button ${isNextStep && 'next floating'}" ${off}>${work.has('planning') ? 'AI 분석 중…' : start}</button>`;
}

function manualForm(state: PanelState, { clips }: BatchSession): Markup {
  const seconds = shortsSeconds(clips).toFixed(1);
  // One unfinished clip among three keeps the submit button. An empty list counts as done, because
  // `every` holds when there is nothing to check.
  const isDone = clips.every(({ status }) => status === 'done');
  // Each text ends mid-sentence, and the paragraph below continues it, so a new wording must still
  // fit before "수동 조정에서".
  const outlook = isDone ? '모두 완성했어요. 결과별' : '영상으로 만듭니다. 구간별';
  return html`
    <input type="hidden" name="method" value="manual">
    <p class="hint">직접 담은 ${clips.length}개 구간(총 ${seconds}초)을 ${outlook} 수동 조정에서 수정할 수 있어요.</p>
    ${!isDone && html`<button type="submit" class="button" ${locked(state) && 'disabled'}>선택한 ${clips.length}개 쇼츠 만들기 · 저장 (총 ${seconds}초)</button>`}`;
}

/** Why the job has no plan. A stop is told as it was. */
function planningFailure({ aiError, production, sentences }: BatchSession): string | undefined {
  // A missing `production` counts as not cancelled. With no `aiError` the falsy value itself comes
  // back, which lets `planningStatus` fall through to `aiStatus`.
  return aiError && production?.state !== 'cancelled' ? productionFailureMessage(aiError, sentences) : aiError;
}

/** How far planning is. The time counts from the press, whatever the planner says of its own part. */
export const planningView = ({ plannerProgress, pressedAt }: PanelState): PlanningProgressView =>
  planningProgressView({ ...plannerProgress, elapsedSeconds: (Date.now() - pressedAt) / 1000 });

function planningStatus(state: PanelState): Markup {
  const { batch, aiStatus, plannerProgress, download, work } = state;
  const isPlanning = work.has('planning');
  const { label, completed } = planningView(state);
  // The last two transcript entries, or fewer if there are fewer: of five, the fourth and fifth.
  // Outside planning the list is empty, so the paragraph stays but holds no text.
  const heard = isPlanning ? (batch?.transcript.slice(-2) ?? []).map(({ text }) => stripSpeakerArrows(text)) : [];
  // Two bars take turns: the download bar shows until `plannerProgress` exists, then the step bar
  // replaces it. `download` is compared with `undefined` because 0 is a real value; without a
  // `value` attribute the browser draws an indeterminate bar. The label turns `aria-live` off
  // since its surroundings are a `status` region, where a screen reader could otherwise announce
  // every change of the label.
  return html`
    <div class="batch-ai-status" id="batch-planning" role="status">
      <p id="batch-ai-status">${(batch && planningFailure(batch)) || aiStatus}</p>
      <div class="progress-block" id="batch-plan-progress" ${!isPlanning && 'hidden'}>
        <span class="hint" id="batch-plan-progress-label" aria-live="off">${isPlanning && label}</span>
        <progress id="batch-plan-progress-bar" max="3" value="${completed}" aria-label="편집안 처리 진행" ${!plannerProgress && 'hidden'}></progress>
      </div>
      <p class="hint" id="batch-ai-transcript">${heard.filter(Boolean).join(' ')}</p>
      ${
        isPlanning &&
        html`
          <progress id="batch-ai-download" max="100" ${download !== undefined && html`value="${download}"`} aria-label="스크립트 준비 진행" ${plannerProgress && 'hidden'}></progress>
          <button type="button" class="button" data-batch-action="stop-ai">AI 분석 중지</button>`
      }
    </div>`;
}
