/*
 * Draws the card of one short from the panel's state and changes nothing itself. cardMarkup
 * settles what its parts share, namely the output that may be used and whether buttons are
 * disabled, and passes both to the helpers. The buttons carry the clip's id in `data-batch-`
 * attributes, by which the panel's click listener finds the work to do. A renamed attribute
 * therefore has to change on both sides.
 */
import { displayTextProject } from '../../language/display-projection';
import { canShowSubtitles } from '../../language/display-texts';
import { displayLanguageName } from '../../language/language-policy';
import type { BatchClip, BatchOutput, BatchSession } from '../../model/batch-job';
import { SOUND_UNREADABLE } from '../../render/recording/source-check';
import { rightsCheck } from '../../rights/apply-rights';
import type { SourceMeta } from '../../rights/source-meta';
import { formatDuration } from '../../shared/durations';
import { html, type Markup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { playedLines } from '../../timeline/kept-time';
import { shortSeconds } from '../../timeline/short-length';
import { isFileDeleted, jobOf, locked, type PanelState } from '../core/state';
import { batchSaveNeedsRecording } from '../job/batch-saving';
import { batchFileStatusText, MAKE_EDIT, planningNoteText, productionFailureMessage } from '../job/production-messages';
import { fieldsMarkup, type Off } from './fields-ui';
import { playerMarkup } from './player-ui';

const labels = { waiting: '제작 대기', rendering: '만드는 중', done: '완성', error: '다시 시도 필요' };

export function statusLabel({ current }: PanelState, { id, status }: BatchClip): string {
  // A status without an entry in the table is shown as waiting.
  const label = labels[status] ?? labels.waiting;
  // Progress is a fraction, so 0.426 reads as 43%. It is added just for the clip being made now;
  // another clip marked as rendering shows the bare label.
  return current?.clipId === id && status === 'rendering' ? `${label} ${Math.round(100 * current.progress)}%` : label;
}

/** Why a clip isn't done; empty when there is nothing to say. */
function reasonOf({ production, sentences }: BatchSession, { status, error = '' }: BatchClip): string {
  // An edited production outranks the clip's own error, whatever its status. Without an error
  // there is no reason to show, even for an edited job.
  if (error && production?.state === 'edited') return MAKE_EDIT;
  // The error of a failed clip is translated into a message for the user. With another status the
  // text is shown as it stands.
  return error && status === 'error' ? productionFailureMessage(error, sentences) : error;
}

/** One short: its picture, what is known of it, and all that can be done with it. `index` counts from 0. */
export function cardMarkup(state: PanelState, clip: BatchClip, index: number, source: SourceMeta): Markup {
  const { id, status } = clip;
  const batch = jobOf(state);
  const reason = reasonOf(batch, clip);
  // A deleted file gets no status line. The answer is then false, which leaves the paragraph
  // empty.
  const fileStatus = !isFileDeleted(state, clip) && batchFileStatusText(clip, batch, batchSaveNeedsRecording(batch.id));
  const number = index + 1;
  // Either the bare word `disabled`, placed straight into a button's tag, or false. It is worked
  // out once, so the parts of a card agree about the lock.
  const off: Off = locked(state) && 'disabled';
  // An output can still be held for a clip that is no longer done. Leaving it out here swaps the
  // player for the source picture and removes the watch, save, share and upload buttons together.
  const output = status === 'done' ? state.outputs.get(id)?.output : undefined;
  // A reason of MAKE_EDIT asks for a step rather than reporting a failure, so it isn't styled as
  // an error. The file status is left out when it equals the reason, which keeps the same sentence
  // from standing twice on one card.
  return html`
    <li class="panel batch-card is-${status}" id="batch-clip-${id}">
      <header>
        <b>#${number}</b>
        <h3>${displayTextProject(clip).title}</h3>
        <span class="batch-state" data-clip-status="${id}">${statusLabel(state, clip)}</span>
      </header>
      <div class="batch-preview">
        ${output ? playerMarkup(clip, number, output) : sourceButton(clip, number)}
        <small class="picture-label batch-seconds">${shortSeconds(clip).toFixed(1)}초</small>
        ${toolsMarkup(clip, number, output, off)}
      </div>
      ${reason && html`<p id="batch-error-${id}" class="status ${status === 'error' && reason !== MAKE_EDIT && 'error'}">${reason}</p>`}
      ${output?.soundUnreadable && html`<p class="status error">${SOUND_UNREADABLE}</p>`}
      ${actionsMarkup(state, clip, output, off)}
      <p class="status" id="batch-file-${id}" role="status">${fileStatus !== reason && fileStatus}</p>
      ${factsMarkup(clip, off)}
      ${fieldsMarkup(clip, state.sourceDuration, off)}
      ${rightsCheck.panel(clip, source, {
        title: `${number}번 쇼츠 저작권 체크 · 수익창출 가이드`,
        compact: true,
        adjustAttr: html`data-batch-monetize="${id}" ${off}`,
        scriptAttr: html`data-batch-script-gen="${id}" ${off}`,
        reinterpAttr: html`data-batch-reinterp-add="${id}" ${off}`,
        bgmAttr: html`data-batch-bgm-replace="${id}" ${off}`,
        dubbingAttr: html`data-batch-dubbing="${id}" ${off}`,
        scaleAttrPrefix: html`data-batch-scale-clip="${id}" data-batch-scale`,
        currentScale: clip.videoScale ?? 1,
      })}
    </li>`;
}

function rangeText({ start, end, cuts = [] }: BatchClip, { withCuts = false } = {}): string {
  // With no cuts or a single one, the clip's own start and end are shown. From two on the text
  // gives their number, so three cuts read as 3개 구간 합본, and `withCuts` adds each range in
  // brackets.
  if (cuts.length < 2) return `${formatDuration(start)} → ${formatDuration(end)}`;
  const ranges = cuts.map(cut => `${formatDuration(cut.start)}~${formatDuration(cut.end)}`).join(' + ');
  return `${cuts.length}개 구간 합본${withCuts ? ` (${ranges})` : ''}`;
}

// The name of a button holds the words on it too, for those who press it by voice.

const sourceButton = (clip: BatchClip, number: number) =>
  html`<button type="button" class="batch-picture" data-batch-preview="${clip.id}" aria-label="${number}번 원본 구간 미리보기: 원본 구간 보기 ${rangeText(clip)}">${icon('play')}<b>원본 구간 보기</b> <small>${rangeText(clip)}</small></button>`;

/**
 * The watch button takes no `off`, because its row in the click table works during a lock too; the
 * same goes for the source picture. The captions button appears only if some lines are played in
 * the clip.
 */
function toolsMarkup(clip: BatchClip, number: number, output: BatchOutput | undefined, off: Off): Markup {
  const { id, outputLanguage, displayTranslation } = clip;
  // True gives a pressed button that offers to show the subtitles again, false one that hides
  // them.
  const isHidden = canShowSubtitles(clip);
  // The clip's own output language comes first, then the target of its translation, and `original`
  // when it has neither.
  const language = displayLanguageName(outputLanguage ?? displayTranslation?.target ?? 'original');
  return html`
    <div class="batch-tools" data-batch-tools>
      <button type="button" class="button small" data-batch-edit="${id}" aria-label="${number}번 쇼츠 수동 조정" ${off}>${icon('edit-video')}수동 조정</button>
      ${playedLines(clip).length > 0 && html`<button type="button" class="button small" data-batch-captions="${id}" aria-label="${number}번 쇼츠 자막 수정: 대사 · 자막 수정" ${off}>대사 · 자막 수정</button>`}
      <button type="button" class="button small" data-batch-toggle-hidesub="${id}" aria-pressed="${String(isHidden)}" ${off}>${isHidden ? '👁 자막 다시 표시' : '🙈 자막 안 보이게'}</button>
      <button type="button" class="button small" data-batch-translate-text="${id}" ${off}>제목·자막 번역 · ${language}</button>
      ${clip.subtitleLanguage === 'en-ko' && html`<button type="button" class="button small" data-batch-original="${id}" ${off}>원문 자막으로 만들기</button>`}
      ${output && html`<button type="button" class="button small" data-batch-watch="${id}" aria-label="${number}번 쇼츠 크게 재생 · 글자 확대">${icon('zoom')}크게 재생 · 글자 확대</button>`}
    </div>`;
}

function actionsMarkup(state: PanelState, clip: BatchClip, output: BatchOutput | undefined, off: Off): Markup {
  const { id, status, savedMessage, dubbing } = clip;
  const isSaving = state.savingId === id;
  // A saved export counts only as long as its file hasn't been deleted. After a deletion the clip
  // can be saved again like a new one.
  const isSaved = clip.savedExport && !isFileDeleted(state, clip);
  // The save button stays for a clip being saved, for one not saved yet, and for a saved one whose
  // job still needs recording. In that last case the label offers to retry the record, not the
  // file.
  const isToSave = isSaving || !isSaved || batchSaveNeedsRecording(state.batch?.id ?? '');
  const saveLabel = isSaved ? '기록 저장 다시 시도' : '저장하기';
  // Only a translated dubbing into Korean changes the label. The button stays in either case, so a
  // dubbing can be made again.
  const isDubbed = dubbing?.mode === 'translated' && dubbing.language === 'ko';
  // A clip that isn't done offers to be made, with words about applying changes if it has a saved
  // message. Upload also needs onOutput in the context, as the file is handed to it, and dubbing
  // needs the source to be at hand.
  return html`
    <div class="strip" data-batch-actions>
      ${status !== 'done' && html`<button type="button" class="button small" data-batch-render="${id}" ${off}>${icon('scissors')}${savedMessage ? '변경 반영 · 다시 생성' : '이 쇼츠 생성'}</button>`}
      ${output && isToSave && html`<button type="button" class="button small" data-batch-save="${id}" ${off}>${icon('download')}${isSaving ? '저장 중…' : saveLabel}</button>`}
      ${output && html`<button type="button" class="button small" data-batch-share="${id}" ${off}>📤 공유하기</button>`}
      ${output && state.context.onOutput && html`<button type="button" class="button small" data-batch-upload="${id}" ${off}>${icon('upload')}업로드 선택</button>`}
      ${state.source && html`<button type="button" class="button small" data-batch-ko-dub="${id}" ${off}>${isDubbed ? '🇰🇷 한국어 더빙 중 · 다시 만들기' : '🇰🇷 한국어 더빙으로 바꾸기'}</button>`}
    </div>`;
}

function factsMarkup(clip: BatchClip, off: Off): Markup {
  const { id, cuts, silenceAnalysis, selectionEvidence, note } = clip;
  // Missing and empty cuts both count as one sound range, since such a clip plays as a single
  // piece. Removed silence is rounded to one decimal, so 3.27 seconds reads as 3.3.
  return html`
    <details class="batch-fold" data-batch-facts>
      <summary class="unfold">원본 영상 구간 ${rangeText(clip, { withCuts: true })}</summary>
      <div class="batch-facts hint">
        ${silenceAnalysis && html`<p>무음 자동 정리 · ${silenceAnalysis.removedSeconds.toFixed(1)}초 단축 · ${cuts?.length || 1}개 소리 구간</p>`}
        ${selectionEvidence && html`<p><b>AI 선정 당시 대본 근거</b> <q>${selectionEvidence}</q> 구간을 수정했다면 현재 영상의 설명·결론을 다시 확인해주세요.</p>`}
        ${note && html`<p><b>구간 선택 이유</b> ${planningNoteText(note)}</p>`}
        ${playedLines(clip).length > 0 && html`<button type="button" class="text-link" data-batch-dialogue-full="${id}" ${off}>전체 대사보기</button>`}
      </div>
    </details>`;
}
