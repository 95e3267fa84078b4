/*
 * Runs the jobs of the studio server: clip plans, translations, ranking copy and voices. A job
 * function builds a request that carries an id and gives it to `runStudioJob`, which posts it and
 * follows the job under that id until the result is there. The function then looks at the stop
 * signal once more before it hands the result on. A plan also depends on an earlier
 * `serverAiStatus`, because only that settles which planner policy is sent along.
 */
import {
  type TranslationCue,
  validateTranslationInput,
  validateTranslations,
} from '../../language/subtitle-translation-data';
import { topicTranslationResult, validateTopicTranslationInput } from '../../language/topic-translation';
import type { PlanInput, PlanningProgress, RankingCopyRow, RankingCopyScene, ShortsPlan } from '../../model/planning';
import type { DubbingGenerator } from '../../model/sound';
import type { TopicTranslation, Translate, TranslationTarget } from '../../model/translation';
import { isAbort, throwIfAborted } from '../../shared/abort';
import { codeOf } from '../../shared/coded-error';
import { STUDIO_MODEL } from '../contracts/planner-routing';
import { validateRankingCopy, validateRankingCopyInput } from '../contracts/ranking-copy-check';
import { materializeServerPlan, PLANNER_VERSION, validatePlanInput } from '../contracts/shorts-plan-data';
import { awaitQueuedResult, type JobState, type ServerReply } from './server-queue';
import { agreedPlannerPolicy, studioRequest, studioServerAddress } from './studio-connection';

export { serverAiStatus } from './studio-connection';

interface StudioJobOptions {
  signal?: AbortSignal;
  onProgress?(state: JobState): void;
}

const STOPPED = '요청을 중지했어요.';
const PLAN_STOPPED = '분석을 중지했어요.';
const TRANSLATION_STOPPED = '번역을 중지했어요.';

/** Milliseconds that the start of a job may take: the server may answer in one piece, without queueing. */
const START_TIMEOUT = 370_000;

/** The failures of a start after which the server may be at work without our knowing. */
const lostStarts: readonly unknown[] = ['NETWORK_ERROR', 'TIMEOUT', 'INVALID_RESPONSE'];

/** Starts a job and waits for its result. The job stays with the server that it was started on. */
async function runStudioJob(
  path: string,
  body: object,
  requestId: string,
  { signal, onProgress }: StudioJobOptions = {},
): Promise<ServerReply> {
  // Read once, and used for the start, the polls and the cancel: if the creator enters another
  // address meanwhile, the id would mean nothing there.
  const base = studioServerAddress();
  const poll = () => studioRequest(`progress?result=1&requestId=${encodeURIComponent(requestId)}`, { base, signal });
  // Goes without the signal: after a stop that is already aborted, and `studioRequest` would fail
  // before sending the cancel.
  const cancel = () => studioRequest('cancel', { body: { requestId }, base });
  let first: ServerReply;
  try {
    first = await studioRequest(path, { body, timeout: START_TIMEOUT, base, signal, queued: true });
  } catch (error) {
    // Only a start that was stopped or whose answer was lost needs a cancel here; after a refusal
    // such as `HTTP_ERROR` none is sent. The cancel's own failure is dropped so that the caller
    // sees the first error. Once a first reply is there, `awaitQueuedResult` does the cancelling,
    // so a job isn't given up twice.
    if (isAbort(error) || lostStarts.includes(codeOf(error))) cancel().catch(() => undefined);
    throw error;
  }
  return awaitQueuedResult(first, { requestId, poll, cancel, signal, onProgress });
}

interface ServerPlanOptions {
  signal?: AbortSignal;
  requestId?: string;
  onProgress?(progress: PlanningProgress): void;
}

export async function planWithServer(
  input: PlanInput,
  { signal, requestId = crypto.randomUUID(), onProgress }: ServerPlanOptions = {},
): Promise<ShortsPlan> {
  // Undefined unless the server at the present address has been asked for its status and named the
  // known policy; the field is then left out of the request.
  const plannerPolicy = agreedPlannerPolicy();
  // The fields after `...input` replace those of the input. Segments are cut down to start, end
  // and text, so the times of words stay on this side.
  const request = validatePlanInput({
    ...input,
    ...(plannerPolicy && { plannerPolicy }),
    plannerVersion: PLANNER_VERSION,
    segments: input.segments.map(({ start, end, text }) => ({ start, end, text })),
    requestId,
  });
  throwIfAborted(signal, PLAN_STOPPED);
  onProgress?.({ phase: 'waiting', elapsedSeconds: 0 });
  const reply = await runStudioJob('plan', request, requestId, { signal, onProgress });
  throwIfAborted(signal, PLAN_STOPPED);
  // The reply is matched with the full segments, not the shortened ones that were sent; otherwise
  // the clips would lose the word timing of their subtitles.
  const clips = materializeServerPlan({ ...request, segments: input.segments }, reply);
  return { clips, engine: String(reply.model) };
}

const CUES_PER_JOB = 4;

/** Has the studio server translate each cue, in jobs of four. */
export const translateWithServer: Translate = async (cues, { target, signal, onProgress } = {}) => {
  const texts: string[] = [];
  // The length of `texts` is also the place of the next cue, so this relies on one text coming
  // back for each cue sent. Nine cues go as 0 to 3, 4 to 7 and 8; an empty list returns without a
  // request.
  while (texts.length < cues.length) {
    throwIfAborted(signal, TRANSLATION_STOPPED);
    onProgress?.(`제목·자막 번역 중 · ${texts.length} / ${cues.length}`);
    const requestId = crypto.randomUUID();
    const some = cues.slice(texts.length, texts.length + CUES_PER_JOB);
    // The ids count from 0 within each job: cue 4 of the whole list is id 0 of the second job.
    // Across jobs only the order in `texts` ties a translation to its cue.
    const request = validateTranslationInput({
      ...(target && { target }),
      requestId,
      cues: some.map(({ start, end, text }, id): TranslationCue => ({ id, start, end, text })),
    });
    // `onProgress` isn't passed on, since it takes a sentence here and not a job state.
    const reply = await runStudioJob('translate', request, requestId, { signal });
    throwIfAborted(signal, TRANSLATION_STOPPED);
    // Without a wished target there is nothing to compare, and the server's choice of language
    // stands.
    if (target && reply.target !== target) {
      throw new Error('다른 표시 언어의 번역 응답이 도착했어요. 다시 번역해주세요.');
    }
    if (reply.model !== STUDIO_MODEL) throw new Error('선택한 서버 AI 모델의 응답을 확인하지 못했습니다.');
    texts.push(...validateTranslations(reply, request.cues, target).map(({ text }) => text));
  }
  return texts;
};

/** Has the studio server translate a topic into short keywords to search for. */
export async function translateTopicWithServer(
  topic: string,
  target: TranslationTarget,
  options: StudioJobOptions = {},
): Promise<TopicTranslation> {
  const requestId = crypto.randomUUID();
  const request = validateTopicTranslationInput({ topic, target, requestId });
  const reply = await runStudioJob('topic-translate', request, requestId, options);
  // A stop that comes after the reply still wins: the finished result is dropped and the caller
  // gets the abort.
  throwIfAborted(options.signal, '주제 번역을 중지했어요.');
  return topicTranslationResult(reply, request);
}

/** A title and a description for each row, in their order. */
export async function recommendRankingCopyWithServer(
  rows: RankingCopyRow[],
  language: TranslationTarget,
  options: StudioJobOptions = {},
): Promise<RankingCopyScene[]> {
  const requestId = crypto.randomUUID();
  const request = validateRankingCopyInput({ rows, language, requestId });
  const reply = await runStudioJob('ranking-copy', request, requestId, options);
  throwIfAborted(options.signal, STOPPED);
  // The reply is checked against the validated request that was sent, not against the caller's
  // rows.
  return validateRankingCopy(reply, request);
}

export const dubWithServer: DubbingGenerator = async (request, { signal, onProgress }) => {
  const requestId = crypto.randomUUID();
  // A server may leave out the phase; the job then counts as queued. `phase` stands after the
  // spread so that the fallback takes effect.
  const report = (state: JobState) => onProgress?.({ ...state, phase: state.phase ?? 'queued' });
  // The id goes in twice: in the body for the server, and as an argument for the polls and the
  // cancel.
  const reply = await runStudioJob('dub', { ...request, requestId }, requestId, { signal, onProgress: report });
  throwIfAborted(signal, STOPPED);
  return reply;
};
