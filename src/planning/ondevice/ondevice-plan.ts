/*
 * Plans short clips by letting the model choose among ready-made candidates, so the times come
 * from the candidates and the model supplies an id and texts. The candidates are worked out before
 * the model task starts; inside it, a glossary is drawn from the source's title, description and
 * tags, the candidates are narrowed, and clips are picked one at a time. Each reply is repaired,
 * then validated together with the earlier picks, and that validated list is the state carried
 * into the next round. The finished list becomes clips, which are optionally polished in sequence
 * before the final progress report.
 */
import type { OnDeviceLlmPlugin } from '../../bridge/plugins';
import { SOURCE_LANGUAGES } from '../../language/language-policy';
import type {
  ModelDownloadProgress,
  PlanCandidate,
  PlanInput,
  PlannedClip,
  PlannerResponse,
  PlanningProgress,
  PlanRequest,
  PlanSelection,
  ShortsPlan,
} from '../../model/planning';
import { CodedError } from '../../shared/coded-error';
import { cutText, isRecord } from '../../shared/text';
import { snapGlossaryLoanwordOrthography } from '../../speech/spelling/glossary-spelling';
import { buildGroundedHeadlineFromCues, ungroundedHeadlineWords } from '../../speech/spelling/grounded-headline';
import { extractSourceGlossary, filterRelevantGlossary, type SourceHints } from '../../speech/spelling/source-glossary';
import { overlapsMostly } from '../../speech/transcript/semantic-highlights';
import { tenth } from '../../timeline/times';
import { contentClosureIssue } from '../candidates/content-sentences';
import {
  bodyCandidates,
  candidateEvidenceQuote,
  rankCandidates,
  roomyCandidates,
  selectPromptCandidates,
} from '../candidates/prompt-candidates';
import { ONDEVICE_LLM_MODEL, ONDEVICE_PLANNER_POLICY } from '../contracts/planner-routing';
import {
  materializeServerPlan,
  PLANNER_VERSION,
  planCandidates,
  validatePlanInput,
  validateSelections,
} from '../contracts/shorts-plan-data';
import { DEVICE_NOTE, polishSelectedClipOnDevice } from './ondevice-polish';
import { askModel, type DeviceTaskOptions, recordIn, runTask, UnusableReply } from './ondevice-runtime';

interface DevicePlanInput extends PlanInput, SourceHints {
  /** Corrects what speech recognition misheard in the chosen clips. */
  polishSubtitles?: boolean;
}

interface DevicePlanOptions extends DeviceTaskOptions<ModelDownloadProgress | PlanningProgress> {
  requestId?: string;
}

/** Has the phone's model plan shorts: fewer than wanted when the source has no more, but never none. */
export async function planShortsOnDevice(input: DevicePlanInput, options: DevicePlanOptions = {}): Promise<ShortsPlan> {
  // The hints and the polish flag are split off here, so the plan request is built from the
  // remaining fields alone.
  const { sourceTitle, sourceDescription, sourceTags, polishSubtitles, ...source } = input;
  const { requestId = crypto.randomUUID(), signal, onProgress } = options;
  // Done before runTask, so a source without enough complete speech fails before any model work
  // begins.
  const { request, candidates } = planBasis(source, requestId);

  return runTask(options, async bridge => {
    const { glossary } = extractSourceGlossary({ sourceTitle, sourceDescription, sourceTags });
    const body = bodyCandidates(candidates, request, glossary);
    const active = selectPromptCandidates(body, request.count, glossary);
    const planning: Planning = { bridge, request, requestId, active, glossary, signal, report: onProgress };
    const reply = plannerReply(request, await pickClips(planning));
    // planBasis reduced the segments to start, end and text for the request; the caller's full
    // segments are put back for building the clips.
    const clips = materializeServerPlan({ ...request, segments: input.segments }, reply).map(onPhone);
    if (polishSubtitles) {
      const { language } = request;
      const shared = { totalClips: clips.length, language, glossary, requestId, signal, onProgress };
      // Awaiting inside the loop keeps the polishing to one clip at a time on the shared bridge.
      // Each result replaces its clip in place, so order and count stay the same.
      for (const [clipIndex, clip] of clips.entries()) {
        clips[clipIndex] = await polishSelectedClipOnDevice(bridge, clip, { ...shared, clipIndex });
      }
    }
    onProgress?.({ phase: 'done', elapsedSeconds: 0, message: '폰 AI 편집 기획이 완료됐어요.' });
    return { clips, engine: ONDEVICE_LLM_MODEL };
  });
}

/**
 * The prefix is optional in the pattern, which therefore matches at the start of any note: an
 * existing "AI 편집 기획 · " is replaced, and a note without it gets the device's prefix put in front.
 */
const onPhone = (clip: PlannedClip): PlannedClip => ({
  ...clip,
  note: clip.note.replace(/^(?:AI 편집 기획 · )?/, DEVICE_NOTE),
});

/** Candidates that stand on their own; those of the older stories where speech recognition left no such one. */
function planBasis(source: PlanInput, requestId: string): { request: PlanRequest; candidates: PlanCandidate[] } {
  const segments = source.segments.map(({ start, end, text }) => ({ start, end, text }));
  // Builds and validates the same source under a given planner version. The version decides more
  // than the candidates: it travels with the request and later selects the validation rules.
  const requestOf = (plannerVersion: number) =>
    validatePlanInput({ ...source, segments, requestId, plannerVersion, plannerPolicy: ONDEVICE_PLANNER_POLICY });
  const request = requestOf(PLANNER_VERSION);
  // A candidate must have no closure issue and must yield a quote, because that quote becomes the
  // answerEvidence of its selection.
  const complete = planCandidates(request).filter(
    candidate => !contentClosureIssue(candidate) && candidateEvidenceQuote(candidate),
  );
  if (complete.length) return { request, candidates: complete };

  // Version 2 keeps the story rule but not the content rule, which starts at 4, and its selections
  // carry no answerEvidence. Request and candidates are returned as a pair so that the two
  // versions can't be mixed.
  const older = requestOf(2);
  const stories = planCandidates(older);
  if (stories.length) return { request: older, candidates: stories };
  throw new CodedError('추천할 만큼의 완결된 자막 구간을 얻지 못했어요. 원본 음성과 언어를 확인해주세요.', 'speech');
}

/**
 * The state that stays fixed while clips are picked; the growing list of picks is passed
 * separately.
 */
interface Planning {
  bridge: OnDeviceLlmPlugin;
  request: PlanRequest;
  requestId: string;
  /** The candidates that the model chooses from. */
  active: PlanCandidate[];
  glossary: string[];
  signal?: AbortSignal;
  report?: DevicePlanOptions['onProgress'];
}

/**
 * Wraps picks in the shape of a planner's reply. It serves twice, for checking a partial list
 * after each answer and for the complete list at the end, so both carry the same version and
 * language.
 */
function plannerReply({ plannerVersion = 1, language }: PlanRequest, clips: PlanSelection[]): PlannerResponse {
  const identity = { model: ONDEVICE_LLM_MODEL, provider: 'ondevice', contractVersion: plannerVersion };
  return { ...identity, ...(language && { language }), clips };
}

/** Has the model pick the clips one after another, because each must differ from those before it. */
async function pickClips(planning: Planning): Promise<PlanSelection[]> {
  const { request, active, glossary } = planning;
  let picked: PlanSelection[] = [];
  while (picked.length < request.count) {
    // Picks hold just an id, so their candidates are looked up again to compare times.
    const chosen = active.filter(({ id }) => picked.some(({ candidateId }) => candidateId === id));
    const free = active.filter(candidate => !chosen.some(other => overlapsMostly(candidate, other)));
    // With nothing left that stands apart from the earlier picks, the plan ends with fewer clips
    // than requested.
    if (!free.length) break;
    // The second argument is how many clips must still follow this one: with 3 wanted and none
    // picked it is 2. The four best-ranked candidates are then put back in time order, so their
    // position in the prompt does not reveal their rank.
    const pool = rankCandidates(roomyCandidates(free, request.count - picked.length - 1), glossary)
      .slice(0, 4)
      .sort((a, b) => a.start - b.start);
    try {
      picked = await pickClip(planning, pool, picked);
    } catch (error) {
      // An unusable reply is fatal just for the first clip. Later, the picks so far are kept and
      // the search stops; errors of other kinds are passed on even then.
      if (!(error instanceof UnusableReply)) throw error;
      if (picked.length) break;
      throw new Error(`폰 AI 편집안 검증 실패: ${error.message}`, { cause: error });
    }
  }
  return picked;
}

/** The picks with one more from the pool. */
function pickClip(planning: Planning, pool: PlanCandidate[], picked: PlanSelection[]): Promise<PlanSelection[]> {
  const { bridge, request, requestId, active, signal, report } = planning;
  const { count, language, plannerVersion = 1 } = request;
  const slot = picked.length + 1;
  const place = `${slot}/${count}`;
  // Set by onAttempt and read by onProgress, so that token reports carry the number of the attempt
  // they belong to.
  let attempt = 0;
  // The slot number keeps the ids of successive picks apart. A default UUID has 36 characters and
  // so survives the cut at 44 whole, giving an id that ends in "-s1" for the first clip.
  const prompt = {
    requestId: `${requestId.slice(0, 44)}-s${slot}`,
    // The instructions stay the same across attempts; a correction travels in the user message
    // instead.
    system: () => slotPrompt(language, picked),
    user: (correction?: string) => slotQuestion(planning, pool, picked, correction),
    maxTokens: 360,
    wanted: '유효한 JSON 형식으로 후보 ID와 제목·이유를 다시 작성하세요.',
    signal,
    onAttempt(number: number) {
      attempt = number;
      const message = `폰 AI가 쇼츠 구간${count > 1 ? ` ${place}` : ''}을 고르는 중…`;
      report?.({ phase: 'selecting', attempt, elapsedSeconds: 0, message });
    },
    // Any phase other than "loading", a missing one included, is reported as selecting. Times are
    // rounded down: 2500 ms shows as 2 seconds.
    onProgress({ phase, elapsedMs = 0, tokens = 0 }: { phase?: string; elapsedMs?: number; tokens?: number }) {
      const elapsedSeconds = Math.floor(elapsedMs / 1000);
      const written = `${tokens}토큰 · ${elapsedSeconds}초`;
      report?.(
        phase === 'loading'
          ? { phase: 'preparing', attempt, elapsedSeconds, tokens, message: '폰 AI 모델을 메모리에 올리는 중…' }
          : {
              phase: 'selecting',
              attempt,
              elapsedSeconds,
              tokens,
              message: `폰 AI가 쇼츠 구성을 작성하는 중${count > 1 ? ` (${place})` : ''}… (${written})`,
            },
      );
    },
  };
  return askModel(bridge, prompt, reply => {
    // The new pick is checked along with all earlier ones, and the result is the whole list. That
    // is why pickClips assigns the outcome instead of appending to it.
    const pick = selectionIn(reply, planning, pool, picked);
    const rules = { story: plannerVersion >= 2, content: plannerVersion >= 4, language };
    return validateSelections(plannerReply(request, [...picked, pick]), active, slot, rules);
  });
}

/** What the model chose, with texts that speak of that candidate and repeat no earlier one. */
function selectionIn(
  reply: string,
  { request, glossary }: Planning,
  pool: PlanCandidate[],
  picked: PlanSelection[],
): PlanSelection {
  const { clip, clips } = recordIn(reply);
  // Accepts the single "clip" that was asked for, or the first entry of a "clips" array. An empty
  // array gives undefined and ends in the error below.
  const item: unknown = isRecord(clip) ? clip : Array.isArray(clips) && clips[0];
  if (!isRecord(item)) {
    throw new Error(
      '{"clip":{"candidateId":숫자,"headline":"...","reason":"...","hooks":["..."]}} 형식으로 단 하나만 반환하세요.',
    );
  }
  // Number() lets an id written as a string match, such as "7" for 7. The search covers the pool
  // the model was shown, not all active candidates, and the error lists the ids it may use.
  const candidate = pool.find(({ id }) => id === Number(item.candidateId));
  if (!candidate) throw new Error(`candidateId는 [${pool.map(({ id }) => id).join(', ')}] 중에서만 골라야 해요.`);

  const terms = filterRelevantGlossary(glossary, candidate.text, { limit: 10 });
  // A value that is not a string becomes empty text. Spelling is corrected before the cut, so the
  // length limit applies to the corrected text.
  const spelled = (text: unknown, length: number) =>
    cutText(snapGlossaryLoanwordOrthography(typeof text === 'string' ? text.trim() : '', terms), length);
  const grounded = buildGroundedHeadlineFromCues(candidate.cues);
  // One word without support in the candidate's text or terms is tolerated; two or more mark the
  // text as foreign to this clip.
  const isForeign = (text: string) => ungroundedHeadlineWords(text, candidate.text, terms).length >= 2;
  let headline = spelled(item.headline, 80);
  let reason = spelled(item.reason, 200);
  // The headline built from the cues takes over if it has at least 4 characters. The reason is
  // tested only in this case, since a sound headline suggests that the model wrote about the right
  // candidate.
  if ((request.language ?? 'korean') === 'korean' && grounded.length >= 4 && isForeign(headline)) {
    headline = grounded;
    if (isForeign(reason)) reason = `${headline} 핵심 대사 구간입니다.`;
  }
  const isTaken = (text: string) => picked.some(earlier => earlier.headline === text);
  // A duplicate headline is swapped for the one from the cues unless that is taken as well; then
  // it stays and goes on to validation unchanged.
  if (isTaken(headline) && grounded.length >= 4 && !isTaken(grounded)) headline = grounded;
  // Runs after the headline is settled, because the substitute reason is built around it and would
  // otherwise quote a replaced title.
  if (picked.some(earlier => earlier.reason === reason)) reason = `${headline} 핵심 결론이 담겨 있습니다.`;

  const written = Array.isArray(item.hooks) ? item.hooks : [];
  // Blank and non-string hooks are dropped before the limit of two applies, so ["", "A", "B", "C"]
  // gives A and B. With none left, the headline serves as the hook.
  const hooks = written.filter(hook => typeof hook === 'string' && hook.trim()).slice(0, 2);
  return {
    candidateId: candidate.id,
    headline,
    reason,
    hooks: hooks.length ? hooks.map(hook => snapGlossaryLoanwordOrthography(hook, terms)) : [headline],
    ...((request.plannerVersion ?? 1) >= 4 && { answerEvidence: candidateEvidenceQuote(candidate) }),
  };
}

/**
 * An unknown language gets a general label for the source language. Headline and hooks follow that
 * language, while the reason is requested in Korean in each case. For the first clip the list of
 * taken headlines is empty and its rule is left out.
 */
function slotPrompt(language: PlanRequest['language'], picked: PlanSelection[]): string {
  const spoken = SOURCE_LANGUAGES.find(({ id }) => id === language);
  const label = spoken ? `${spoken.name}(${spoken.id})` : '원문 언어';
  const taken = picked.map(({ headline }) => headline).join(' / ');
  return [
    '당신은 스마트폰 온디바이스 쇼츠 편집 기획자입니다. 반드시 순수 JSON 객체 하나만 짧게 출력하세요.',
    '주어진 candidates의 id 중에서 단순 감탄 한마디나 끝인사 대신 도입·과정(설명/방법)·결론 흐름이 가장 잘 담긴 알찬 구간 단 1개만 고르고, 반드시 선택한 candidate의 text에 실제로 등장하는 소재만으로 headline·reason·hooks를 작성하세요.',
    '자막은 자동 음성인식이라 오타가 있을 수 있습니다. glossary에 발음이 비슷한 단어가 있을 때만 오타를 고치고, 다른 candidate의 소재나 깨진 외래어, 비문 어미는 headline에 절대 넣지 마세요(예: "콜라갠 파우", "하는거에 방법", "세럼이 발라", "좋은데 는").',
    `headline(24자 이내)과 hooks(24자 이내 문장 1개)는 반드시 ${label}로만 구체적이고 자연스럽게 작성하고, reason은 한국어로 60자 이내로 적으세요.`,
    ...(taken ? [`이미 선택한 제목(${taken}) 및 이유와 절대 겹치지 않게 작성하세요.`] : []),
    '출력 형식: {"clip":{"candidateId":숫자,"headline":"선택한 구간 핵심 제목","reason":"한국어 선택 이유","hooks":["후킹 문구 1개"]}}',
  ].join('\n');
}

function slotQuestion(
  { request: { language = 'korean' }, glossary }: Planning,
  pool: PlanCandidate[],
  picked: PlanSelection[],
  correction: string | undefined,
): string {
  // The length is rounded from the exact times, so it can differ by a tenth from the difference of
  // the rounded start and end. Korean text is corrected with the full glossary before it is cut to
  // 240 characters.
  const candidates = pool.map(({ id, start, end, text }) => ({
    id,
    seconds: tenth(end - start),
    start: tenth(start),
    end: tenth(end),
    text: cutText(language === 'korean' ? snapGlossaryLoanwordOrthography(text, glossary) : text, 240),
  }));
  // Taken from the corrected and shortened texts, so the terms are chosen by what the model will
  // actually read.
  const terms = filterRelevantGlossary(glossary, candidates.map(({ text }) => text).join(' '), { limit: 10 });
  // Optional keys are left out when empty: the first clip has no avoidHeadlines, and a question
  // without a correction does not mention one.
  return JSON.stringify({
    maxClips: 1,
    sourceLanguage: language,
    ...(terms.length && { glossary: terms }),
    candidates,
    ...(picked.length && { avoidHeadlines: picked.map(({ headline }) => headline) }),
    ...(correction && { correction }),
  });
}
