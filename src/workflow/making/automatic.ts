/*
 * Connects the buttons and settings for automatic shorts with the batch maker, which is loaded
 * when one of them is used. The settings live in the shared draft: workflowAutomaticControls draws
 * them from it, and the openers read it again when they hand values over. Creating needs a linked
 * original and therefore applies a typed link first, while opening results works from the ids in
 * the draft alone.
 */
import { isNative } from '../../bridge/plugins';
import {
  outputLanguage,
  outputLanguageOptions,
  sourceLanguage,
  sourceLanguageOptions,
} from '../../language/language-policy';
import { SHORT_COUNTS } from '../../model/batch-maker';
import { chosenEmphasis } from '../../model/templates';
import { html, type Markup, selectOptions } from '../../shared/html';
import { icon } from '../../shared/icons';
import { onAction, type Rows, whileBusy } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { clamp, LONGEST_SECONDS } from '../../timeline/times';
import { workflowDraft } from '../core/draft';
import { applyTypedLink } from '../core/flow';
import { askForOriginal, linkedWorkflowSource } from '../core/original';
import type { WorkflowHost } from '../core/workflow-host';

// Several shorts from the linked original in one run: the settings of step 4, and the ways into the batch maker.

const wantedCount = () => clamp(Number(workflowDraft().autoCount) || 3, 1, 10);

export function automaticRows(host: WorkflowHost): Rows {
  // whileBusy wraps each opener together with its button, since loading the batch maker and
  // finding the original take time. The first two rows differ in autoCreate alone.
  const row = (word: string, open: () => Promise<void>) => onAction(word, button => whileBusy(button, host, open));
  return {
    clicks: [
      row('workflow-batch', () => openWorkflowBatch(host)),
      row('workflow-auto', () => openWorkflowBatch(host, { autoCreate: true })),
      row('workflow-results', () => openWorkflowResults(host)),
    ],
  };
}

/** Opens the batch maker on the linked original, with the draft's settings. Without an original it asks for one. */
async function openWorkflowBatch(host: WorkflowHost, { autoCreate = false } = {}): Promise<void> {
  // A preview that was left playing would go on beneath the batch maker.
  for (const player of document.querySelectorAll<HTMLVideoElement>('video[data-workflow-source-preview]'))
    player.pause();
  // Has to come before the original is looked up: a link that stands in the field unconfirmed
  // would otherwise be passed over, and the shorts made from the former video.
  applyTypedLink(host);
  const source = await linkedWorkflowSource(host);
  if (!source) {
    askForOriginal(host, '원본 영상 선택으로 영상을 연결한 뒤 자동 생성해주세요.');
    return;
  }
  // A link that was only typed may have led to another original.
  host.render();
  const { project, blob } = source;
  // Read after the link was applied and the original found, so the settings belong to the video
  // that is really used.
  const draft = workflowDraft();
  const { openShortsBatch } = await whileHere(host.neighbours.load('batch'));
  // bgm and videoScale fall back to the project's when the draft has none; text style and emphasis
  // colour come from the project, and style and texts from the draft as they are. The count is
  // kept between 1 and 10: an unset or 0 autoCount gives 3, and 12 gives 10.
  await openShortsBatch({
    source: blob,
    sourceName: project.title,
    sourceProjectId: project.id,
    bgm: draft.bgm ?? project.bgm,
    videoScale: draft.videoScale ?? project.videoScale,
    textStyle: project.textStyle,
    emphasisColor: chosenEmphasis(project),
    style: draft.style,
    headline: draft.headline,
    caption: draft.caption,
    count: wantedCount(),
    language: sourceLanguage(draft.autoLanguage),
    outputLanguage: outputLanguage(draft.outputLanguage),
    autoCreate,
  });
}

/** Opens the newest job of the draft's original or video, or of all when it has neither. */
async function openWorkflowResults(host: WorkflowHost): Promise<void> {
  const { openShortsBatch } = await whileHere(host.neighbours.load('batch'));
  // Read after the loading, so a choice made meanwhile counts.
  const { projectId, id: videoId } = workflowDraft();
  // The draft marks "none" with an empty string; it becomes undefined here so that no job is
  // looked for under an empty id.
  await openShortsBatch({
    sourceProjectId: projectId || undefined,
    youtubeId: videoId || undefined,
    openResults: true,
  });
}

export function workflowAutomaticControls(): Markup {
  const { autoLanguage, outputLanguage: shownLanguage } = workflowDraft();
  // The app sets up its AI on the device, the browser a connection to a server, so each gets the
  // button that applies to it.
  const connection = isNative()
    ? html`<button type="button" class="button" data-action="ondevice-ai-config">${icon('phone')}AI 설정</button>`
    : html`<button type="button" class="button" data-action="youtube-api-config">${icon('wifi')}서버 연결</button>`;
  // The limit is shown in seconds and again in minutes from one constant: 180 would read as 180초
  // and 3분. A value that isn't a multiple of 60 would put a fraction into the second text.
  return html`
    <section class="panel" id="workflow-automatic" aria-label="자동 생성 설정">
      <p class="hint">Android 앱 원본: 최대 6시간·2GB · 쇼츠 한 편: 최대 ${LONGEST_SECONDS}초</p>
      <label class="field">만들 개수<select id="workflow-auto-count">${selectOptions(SHORT_COUNTS, String(wantedCount()))}</select></label>
      <div><b>내용에 맞춰 자동</b><p class="hint">문맥이 완결되는 구간을 ${LONGEST_SECONDS / 60}분 이내로 선택하고 긴 무음을 자동 정리합니다.</p></div>
      ${connection}
      <label class="field">영상의 음성 언어<select id="workflow-auto-language">${sourceLanguageOptions(autoLanguage)}</select></label>
      <p class="hint">실제 말하는 언어를 선택해주세요.</p>
      <label class="field">제목·자막 번역 언어<select id="workflow-output-language">${outputLanguageOptions(shownLanguage)}</select></label>
      <p class="hint">한국어·영어·일본어로 제목과 자막을 번역합니다. 음성은 원본 그대로 유지됩니다.</p>
    </section>`;
}
