/*
 * Turns the connected source into a stored job with planned clips, entered through `plan`.
 * Settings and source limits are checked first; then, under the panel lock, a job is begun or
 * resumed, hints and transcript are put into it, and a planner on the server or the phone answers
 * with clips. The steps hand data on through the stored job, read again with `jobOf`, so their
 * order matters. Once the job exists, an error ends in `keepFailure`, whose `aiError` tells
 * `generate` not to go on to recording.
 */
import { MAX_SOURCE_BYTES, MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import { buildReinterpretationNote } from '../../copy/commentary';
import { type BatchClip, type BatchSession, productionUpdate, sameBatchSettings } from '../../model/batch-job';
import type { ShortsBatchRequest } from '../../model/batch-maker';
import type { PlanInput, PlannedClip, PlanningProgress, ShortsPlan } from '../../model/planning';
import { captionPreset } from '../../model/templates';
import { STUDIO_MODEL } from '../../planning/contracts/planner-routing';
import { PLANNER_VERSION } from '../../planning/contracts/shorts-plan-data';
import { shortenText } from '../../render/text/text-layout';
import { isAbort, raceAbort, throwIfAborted } from '../../shared/abort';
import { CodedError } from '../../shared/coded-error';
import { LONGEST_SECONDS } from '../../timeline/times';
import { changeJob, noteJob, resumeJob, startJob } from '../core/current-job';
import { whileLocked } from '../core/panel-lock';
import { jobOf, type PanelState, type PlanSettings, sourceOf } from '../core/state';
import { planningProgressView } from '../job/planning-progress';
import { errorMessage, withFailure } from '../job/production-messages';
import { knownHints } from './hints';
import { jobOfSource } from './source';
import { knownTranscript, showStatus, transcribe } from './transcript';

/**
 * Turns the connected source into a job with clips. It fails when the settings are refused or the job can't be stored;
 * every later failure, and a stop, is kept in the job.
 */
export async function plan(state: PanelState, settings: PlanSettings): Promise<void> {
  const { count, length, method } = settings;
  // The test is negated as a whole so that NaN is refused too: a NaN length fails both
  // comparisons. A count of 2.5 fails as no integer, while 1, 10 and 0.5 seconds pass.
  if (!(Number.isInteger(count) && count >= 1 && count <= 10 && length >= 0.5 && length <= LONGEST_SECONDS)) {
    throw new CodedError(`개수 1~10개, 길이 0.5~${LONGEST_SECONDS}초를 확인해주세요.`, 'range');
  }
  if (sourceOf(state).size > MAX_SOURCE_BYTES || state.sourceDuration > MAX_SOURCE_SECONDS) {
    throw new CodedError('폰 AI 분석은 6시간·2GB 이하 원본을 지원합니다.', 'limit');
  }

  await whileLocked(state, 'planning', async signal => {
    state.download = undefined;
    // This stands outside the `try` because `keepFailure` writes into the job, which has to exist
    // first.
    await beginJob(state, settings);
    showStatus(state, method === 'server' ? '편집안을 준비합니다.' : '폰 내부 AI 분석을 준비합니다.');
    state.jump('.batch-ai-status');
    try {
      // A stop can come while the job is being stored. Thrown here, it is kept in the job like a
      // later one.
      throwIfAborted(signal, '분석을 중지했어요.');
      const hints = await knownHints(jobOf(state), state.history);
      // The hints go into the job and not into `input`; `planOnPhone` reads them back from there,
      // and the server request goes without them.
      await changeJob(jobOf(state).id, batch => ({ ...batch, ...hints }));
      // Hearing a talk takes minutes, which are in vain without a planner.
      await (method === 'server' ? findServer(state, signal) : findPhoneModel(signal));
      await transcribe(state, settings, signal);
      // The job is read only now, since its transcript is there only once `transcribe` has ended.
      const input = { ...settings, duration: state.sourceDuration, segments: jobOf(state).transcript };
      const planner = method === 'server' ? planOnServer : planOnPhone;
      await takePlan(state, await planner(state, input, signal));
    } catch (error) {
      // Once the signal is aborted, whatever error comes out counts as a stop and not as a
      // failure.
      await keepFailure(state, error, signal.aborted || isAbort(error));
    } finally {
      state.plannerProgress = undefined;
    }
  });
  // `beginJob` has emptied the clips, so clips here mean that this planning succeeded; otherwise
  // the view goes to the status with the reason.
  state.jump(state.batch?.clips.length ? '.batch-summary' : '.batch-ai-status');
}

/** Stores the job that is to be planned. One that never got its clips is used again, with its copy of the source. */
async function beginJob(state: PanelState, settings: PlanSettings): Promise<void> {
  const { context } = state;
  // Looked up before the job changes, because the transcript below may come from it even when its
  // settings differ and a new job is begun.
  const earlier = await unplannedJob(state, settings);
  const planned = {
    plannerVersion: PLANNER_VERSION,
    name: state.sourceName,
    duration: state.sourceDuration,
    sourceProjectId: context.sourceProjectId,
    requestedLength: settings.length,
    requestedCount: settings.count,
    style: settings.style,
    subtitleLanguage: 'original',
    outputLanguage: settings.outputLanguage,
    clips: [],
    ...knownTranscript(state, earlier ?? state.batch, settings.language),
    aiLanguage: settings.language,
    sourceYoutubeId: context.youtubeId ?? '',
    method: settings.method,
    aiError: '',
  } satisfies Partial<BatchSession>;
  const begun = { id: crypto.randomUUID(), createdAt: Date.now(), connectedAt: state.connectedAt, ...planned };
  if (earlier && sameBatchSettings(earlier, settings)) {
    // `planned` is spread last, so it clears the old `aiError` and renews the settings, while the
    // job keeps its id and creation time.
    await resumeJob(state, earlier.id, batch => productionUpdate({ ...batch, ...planned }, 'asr'));
  } else {
    await startJob(state, productionUpdate(begun, 'asr'));
  }
  state.choices = {};
}

/** Finds the job of this very source that never got its clips: what was recognised for it can be hours of work. */
async function unplannedJob(state: PanelState, settings: PlanSettings): Promise<BatchSession | undefined> {
  const { batch, history } = state;
  // A selected job that has clips is never reused, which keeps its shorts from being overwritten.
  // One without clips needs no comparison of bytes.
  if (batch) return batch.clips.length ? undefined : batch;
  const jobs = history.filter(({ clips, aiLanguage }) => !clips.length && aiLanguage === settings.language);
  const same = jobs.filter(job => sameBatchSettings(job, settings));
  // The first match wins, so jobs with the same settings go first. The set keeps that order and
  // drops repeats: with A, B and C in the history and only C alike, C, A, B are compared, each
  // once.
  return jobOfSource(state, new Set([...same, ...jobs]));
}

/**
 * Both planners pass through here when hearing is over: the job moves from the `asr` phase to
 * `planning`, and a download shown until now disappears.
 */
async function enterPlanning(state: PanelState, message: string): Promise<void> {
  await changeJob(jobOf(state).id, batch => productionUpdate(batch, 'planning'));
  state.download = undefined;
  showStatus(state, message);
}

function showPlanner(state: PanelState, progress: PlanningProgress, message?: string): void {
  state.plannerProgress = progress;
  // An empty message also falls back to the sentence made from the progress.
  showStatus(state, message || planningProgressView(progress).message);
}

async function planOnPhone(state: PanelState, input: PlanInput, signal: AbortSignal): Promise<ShortsPlan> {
  await enterPlanning(state, '폰 AI가 쇼츠 구성을 만드는 중…');
  const { planShortsOnDevice } = await import('../../planning/ondevice/ondevice-plan');
  const { id, name, sourceHintTitle, sourceDescription = '', sourceTags = [] } = jobOf(state);
  const { duration, count, length, language, segments } = input;
  // An empty hint title gives way to the job's name, so the planner still gets a title.
  const hints = { sourceTitle: sourceHintTitle || name, sourceDescription, sourceTags };
  const planned = planShortsOnDevice(
    { duration, count, length, language, segments, ...hints, polishSubtitles: true },
    {
      signal,
      requestId: id,
      onProgress(report) {
        // `raceAbort` can end the wait while the planner still runs; a late report would then
        // overwrite the message about the stop.
        if (signal.aborted) return;
        // A model download has its own display and is no planning progress, so the two kinds of
        // report fill different fields.
        if (!('stage' in report && report.stage === 'model-download')) {
          showPlanner(state, report, report.message);
          return;
        }
        state.plannerProgress = undefined;
        state.download = report.download;
        showStatus(state, report.message);
      },
    },
  );
  // The promise is raced and not simply awaited, so a stop takes effect without waiting for the
  // model to finish.
  return raceAbort(signal, planned);
}

/** Fails with a sentence when the phone can't run its model, or has no room for it. */
async function findPhoneModel(signal: AbortSignal): Promise<void> {
  const { checkOnDeviceModel } = await import('../../planning/ondevice/model-download');
  await raceAbort(signal, checkOnDeviceModel({ signal }));
}

/** Fails with a sentence unless a server is there that can plan. */
async function findServer(state: PanelState, signal: AbortSignal): Promise<void> {
  showStatus(state, '서버 연결을 확인하는 중…');
  const { serverAiStatus } = await import('../../planning/server/studio-connection');
  const { available, model } = await serverAiStatus({ signal });
  // A server that is there but runs another model is refused just like one that can't be reached.
  if (!available || model !== STUDIO_MODEL) {
    throw new Error('편집 서버에 연결하지 못했어요. 서버 연결을 확인한 뒤 같은 작업을 다시 시도해주세요.');
  }
}

async function planOnServer(state: PanelState, input: PlanInput, signal: AbortSignal): Promise<ShortsPlan> {
  const { planWithServer } = await import('../../planning/server/studio-client');
  // Its answer settles how the plan that follows may be made.
  await findServer(state, signal);
  await enterPlanning(state, '쇼츠 구성을 만드는 중…');
  const { duration, count, length, language, segments } = input;
  return planWithServer(
    { duration, count, length, language, segments },
    { signal, requestId: jobOf(state).id, onProgress: report => signal.aborted || showPlanner(state, report) },
  );
}

async function takePlan(state: PanelState, { clips, engine }: ShortsPlan): Promise<void> {
  const batch = jobOf(state);
  const { context } = state;
  const planned = clips.map((clip, index) => batchClip(clip, index, batch, context));
  // Only the clips and the engine are replaced in the stored job, so the transcript and hints
  // saved before stay.
  await changeJob(batch.id, stored => ({ ...stored, clips: planned, aiEngine: engine }));
  const { requestedCount } = batch;
  // Fewer clips than requested is no failure: with 3 of 5 the status names both numbers and the 3
  // are used. `generate` later adds its own sentence to this status.
  const shortfall =
    clips.length < requestedCount ? ` · 요청 ${requestedCount}개 중 대본에서 확인한 후보만 표시합니다` : '';
  state.aiStatus = `AI가 ${clips.length}개 구간을 추천했어요${shortfall}.`;
}

function batchClip(planned: PlannedClip, index: number, batch: BatchSession, context: ShortsBatchRequest): BatchClip {
  const { style, aiLanguage, outputLanguage, createdAt } = batch;
  const { subtitleCues: cues, transcript, headline, note } = planned;
  // The order of the fields decides: what stands before `...planned` is a default that the
  // planner's clip can replace, what stands after it wins. `wantedLook` comes last, so even its
  // undefined values replace planned ones.
  return {
    id: crypto.randomUUID(),
    kind: 'file',
    title: `AI 추천 ${index + 1} · ${shortenText(headline, 58)}`,
    channelName: '내 채널',
    style,
    ratio: '9:16',
    fit: 'cover',
    status: 'waiting',
    createdAt,
    updatedAt: createdAt,
    ...planned,
    showReinterpretation: true,
    reinterpretationNote: buildReinterpretationNote({ cues, transcript, headline, note }),
    autoSilence: true,
    aiLanguage,
    subtitleLanguage: 'original',
    outputLanguage,
    ...wantedLook(context, style),
  };
}

/** What the opener wants of every short: its music, its scale and how its texts look. */
export function wantedLook(
  { bgm, videoScale, textStyle, emphasisColor }: ShortsBatchRequest,
  style: string,
): Pick<BatchClip, 'bgm' | 'videoScale' | 'textStyle' | 'captionEmphasisColor'> {
  // An empty colour counts as none and gives way to the colour of the style's preset.
  // `returnToLeftJob` compares clips against this same result, so a change here also decides which
  // left jobs are found again.
  const captionEmphasisColor = emphasisColor || captionPreset(style).layout?.emphasisColor;
  // The copy gives each clip its own objects; otherwise changing the text style of one would
  // change the others and the opener's request.
  return structuredClone({ bgm, videoScale, textStyle, captionEmphasisColor });
}

async function keepFailure(state: PanelState, failure: unknown, cancelled: boolean): Promise<void> {
  const reason = cancelled ? 'AI 분석을 중지했어요. 저장한 작업에서 다시 시도할 수 있어요.' : failure;
  const aiError = errorMessage(reason);
  state.aiStatus = aiError;
  // The sentence is already in `aiStatus`, so the panel can show it even if storing fails. That
  // second error is swallowed to keep `plan` from rejecting after the job has begun.
  await noteJob(jobOf(state).id, batch => withFailure({ ...batch, aiError }, reason, { cancelled })).catch(
    () => undefined,
  );
}
