/*
 * Plays the studio's job server in memory. A POST works out its result before replying and keeps
 * it under the request's id; the client then asks for progress, and normally the third request
 * brings the result. Those requests move a job on, not the clock, so its phases come in the same
 * order in each run. `begin` and `end` store and hand over what the work functions below build,
 * and `faults` changes what progress tells.
 */
import { TTS_MODEL, TTS_REVISION } from '../../src/audio/voice/dubbing-data';
import type { PlanRequest, RankingCopyRequest } from '../../src/model/planning';
import type { DubbingRequest } from '../../src/model/sound';
import type { TranslationTarget } from '../../src/model/translation';
import { contentClosureIssue } from '../../src/planning/candidates/content-sentences';
import { candidateEvidenceQuote } from '../../src/planning/candidates/prompt-candidates';
import { planCandidates, validatePlanInput } from '../../src/planning/contracts/shorts-plan-data';
import { overlapsMostly } from '../../src/speech/transcript/semantic-highlights';
import { type ReplyFault, spoil } from '../language/faults';
import { describeScenes, pickClip, translate } from '../language/writer';
import { onDeviceTts } from '../phone/speech';
import type { Routes } from './server';

const model = 'qwen2.5:7b';

/**
 * Progress requests read `faults` anew, so a test can change it while a job waits. `started` and
 * `cancelled` are the server's own growing lists, not snapshots.
 */
export interface StudioServer {
  /** The routes to hand to `startServer`. */
  routes: Routes;
  /** What the server does wrong from now on. */
  faults: {
    /** A result as a model spoils it; one that is no JSON any more fails the job. */
    reply?: ReplyFault;
    /** Jobs stay where they are. */
    stuck?: boolean;
  };
  /** Requests for jobs, in order. */
  readonly started: readonly { path: string; body: Record<string, unknown> }[];
  /** Ids of jobs that were given up. */
  readonly cancelled: readonly string[];
}

interface Job {
  asked: number;
  /** The step that a running job is at. */
  phase: string;
  result: Record<string, unknown>;
}

/** The computer that runs the larger models: queued jobs under "/api/studio/", answered from their requests. */
export function studioServer({ routingPolicy }: { routingPolicy?: string } = {}): StudioServer {
  // A job stays here until its result is handed over or it is cancelled; after that, progress
  // answers `found: false`.
  const jobs = new Map<string, Job>();
  const faults: StudioServer['faults'] = {};
  const started: { path: string; body: Record<string, unknown> }[] = [];
  const cancelled: string[] = [];

  // Wraps a work function as a route. The `never` parameter lets functions with different request
  // types fit here. The body is only cast, so a check such as the one in `plan` has to sit in the
  // work function.
  const begin =
    (path: string, work: (body: never) => object): Routes[string] =>
    async ({ body, headers }) => {
      const request = body as Record<string, unknown>;
      const requestId = String(request.requestId);
      // Noted before the look at known ids, so a request that is sent twice is listed twice.
      started.push({ path, body: request });
      // A job that is sent again while it runs is the same job.
      if (!jobs.has(requestId)) {
        const phase = path === 'dub' ? 'synthesizing' : 'selecting';
        jobs.set(requestId, { asked: 0, phase, result: { ...(await work(body as never)), requestId } });
      }
      // Without this header the result comes in the same reply: the job is removed at once and
      // `faults` plays no part.
      if (headers.prefer === 'respond-async') return { body: { accepted: true, requestId, phase: 'queued' } };
      return { body: end(requestId) };
    };

  function end(requestId: string): Record<string, unknown> {
    const result = jobs.get(requestId)?.result ?? {};
    jobs.delete(requestId);
    return result;
  }

  const routes: Routes = {
    'GET /api/studio/status': () => ({ body: { available: true, model, routingPolicy } }),
    'POST /api/studio/plan': begin('plan', plan),
    'POST /api/studio/translate': begin('translate', translateCues),
    'POST /api/studio/topic-translate': begin('topic-translate', translateTopic),
    'POST /api/studio/ranking-copy': begin('ranking-copy', ({ rows, language }: RankingCopyRequest) => ({
      model,
      language,
      scenes: describeScenes(rows, language),
    })),
    'POST /api/studio/dub': begin('dub', dub),
    'POST /api/studio/cancel': ({ body }) => {
      const { requestId } = body as { requestId: string };
      cancelled.push(requestId);
      jobs.delete(requestId);
      return { body: {} };
    },
    'GET /api/studio/progress': ({ url }) => {
      const requestId = url.searchParams.get('requestId') ?? '';
      const job = jobs.get(requestId);
      if (!job) return { body: { found: false, requestId } };
      // Built before the count goes up, so three requests tell 0, 1 and 2 elapsed seconds: first
      // as queued, then with the job's own phase, then with the result. A stuck job still begins
      // as queued and then stays in its phase.
      const state = { found: true, requestId, elapsedSeconds: job.asked };
      job.asked++;
      if (job.asked === 1) return { body: { ...state, phase: 'queued', queuePosition: 1 } };
      if (faults.stuck || job.asked === 2) return { body: { ...state, phase: job.phase } };
      return { body: { ...state, ...resultOf(end(requestId), faults.reply) } };
    },
  };
  return { routes, faults, started, cancelled };
}

function resultOf(result: Record<string, unknown>, fault: ReplyFault | undefined): Record<string, unknown> {
  if (!fault) return { result };
  // The id is kept away from `spoil` and put back afterwards, so a spoiled result that still
  // parses carries the right one.
  const { requestId, ...texts } = result;
  const reply = spoil(JSON.stringify(texts), fault);
  try {
    return { result: { ...JSON.parse(reply), requestId } };
  } catch {
    return { error: 'AI가 읽을 수 없는 답을 했어요. 다시 시도해주세요.', code: 'INVALID_REPLY' };
  }
}

/** Candidates that stand on their own, those first that say most. */
function plan(body: PlanRequest): object {
  const request = validatePlanInput(body);
  const { count, language, plannerVersion = 1 } = request;
  const open = planCandidates(request).filter(
    candidate => plannerVersion < 4 || (!contentClosureIssue(candidate) && candidateEvidenceQuote(candidate)),
  );
  const clips: object[] = [];
  // Each round adds one clip and drops the candidates that mostly overlap it, so later clips show
  // other parts. The reply has fewer than `count` clips when the candidates run out or `pickClip`
  // finds none.
  for (let free = open; free.length && clips.length < count; ) {
    const clip = pickClip(free);
    const chosen = free.find(({ id }) => id === clip?.candidateId);
    if (!clip || !chosen) break;
    const headline = `${clip.headline} ${clips.length + 1}`;
    clips.push({
      ...clip,
      headline,
      reason: `${headline} 구간입니다.`,
      answerEvidence: candidateEvidenceQuote(chosen),
    });
    free = free.filter(candidate => !overlapsMostly(candidate, chosen));
  }
  return { model, contractVersion: plannerVersion, language, clips };
}

async function dub({ language, speaker, profile, cuts }: DubbingRequest): Promise<object> {
  const identity = { model: TTS_MODEL, revision: TTS_REVISION, profile };
  return { ...identity, language, speaker, ...(await onDeviceTts().synthesize({ language, speaker, cuts })) };
}

interface Translating {
  target?: TranslationTarget;
  cues: { id: number; text: string }[];
}

function translateCues({ target, cues }: Translating): object {
  // Without a target the texts are translated to 'ko', while the reply repeats `target` just as it
  // came.
  const translations = cues.map(({ id, text }) => ({ id, text: translate(text, target ?? 'ko') }));
  return { model, target, translations };
}

function translateTopic({ topic, target }: { topic: string; target: TranslationTarget }): object {
  return { model, topic, target, text: translate(topic, target) };
}
