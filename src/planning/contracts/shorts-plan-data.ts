import { MAX_SOURCE_SECONDS, MAX_TRANSCRIPT_CHARS, MAX_TRANSCRIPT_SEGMENTS } from '../../bridge/media-limits';
import { matchesSourceLanguage, SOURCE_LANGUAGES } from '../../language/language-policy';
import type {
  PlanCandidate,
  PlannedClip,
  PlannerPolicy,
  PlannerVersion,
  PlanRequest,
  PlanSelection,
} from '../../model/planning';
import type { SourceLanguage, TranscriptSegment } from '../../model/transcript';
import { CodedError } from '../../shared/coded-error';
import { isRequestId } from '../../shared/request-id';
import { isRecord, isRecordOf, isTextUpTo } from '../../shared/text';
import { buildHighlightCandidates, spokenSubtitles } from '../../speech/transcript/ai-highlights-data';
import { overlapsMostly } from '../../speech/transcript/semantic-highlights';
import { LONGEST_SECONDS } from '../../timeline/times';
import {
  buildContentCandidates,
  buildDiverseContentCandidates,
  buildSpeechContentCandidates,
  buildVerifiedContentCandidates,
} from '../candidates/content-candidates';
import { validAnswerEvidence } from '../candidates/content-sentences';
import { buildStoryCandidates, spokenCues } from '../candidates/story-candidates';
import { HYBRID_PLANNER_POLICY, ONDEVICE_PLANNER_POLICY, validPlannerIdentity } from './planner-routing';

// What a planner of shorts is asked and what it may answer. The phone and the studio server both run it.

export const PLANNER_VERSION = 6 satisfies PlannerVersion;

const MAX_CLIPS = 10;
/** Seconds by which a segment may end after its source: times are rounded on their way. */
const END_TOLERANCE = 0.02;

export const TRANSCRIPT_TOO_LONG = `한 번에 분석할 자막은 ${MAX_TRANSCRIPT_CHARS.toLocaleString('en')}자까지예요.`;

const requestKeys = [
  'duration',
  'count',
  'length',
  'segments',
  'requestId',
  'plannerVersion',
  'language',
  'plannerPolicy',
] as const;

/**
 * The request with its texts trimmed. Refuses every key that a request doesn't have, so words and their times never
 * leave the device.
 */
export function validatePlanInput(input: unknown): PlanRequest {
  if (!isRecord(input)) throw new Error('시간표가 있는 자막을 보내주세요.');
  if (!isRecordOf(input, ...requestKeys)) throw new Error('서버에는 자막과 제작 설정만 보낼 수 있어요.');
  const { duration, count, length, segments, requestId, plannerVersion, plannerPolicy } = input;
  if (plannerPolicy !== undefined && !isPolicy(plannerPolicy)) throw new Error('지원하지 않는 AI 처리 방식이에요.');
  const language = checkedLanguage(input.language);
  if (plannerVersion !== undefined && !isVersion(plannerVersion)) {
    throw new Error('앱과 서버의 편집 기획 버전을 확인해주세요.');
  }
  if (
    !isBetween(duration, 0.5, MAX_SOURCE_SECONDS) ||
    !(isBetween(count, 1, MAX_CLIPS) && Number.isInteger(count)) ||
    !isBetween(length, 0.5, LONGEST_SECONDS)
  ) {
    throw new Error('원본 길이·개수·쇼츠 길이를 확인해주세요.');
  }
  if (!Array.isArray(segments) || !segments.length || segments.length > MAX_TRANSCRIPT_SEGMENTS) {
    throw new Error('음성 인식 자막이 없거나 너무 많아요.');
  }
  if (!isTranscript(segments, duration)) throw new Error('자막 시간표가 원본 범위와 맞지 않아요.');
  if (segments.reduce((sum, { text }) => sum + text.length, 0) > MAX_TRANSCRIPT_CHARS) {
    throw new Error(TRANSCRIPT_TOO_LONG);
  }
  if (requestId !== undefined && requestId !== '' && !isRequestId(requestId)) {
    throw new Error('분석 요청 ID를 확인해주세요.');
  }
  return {
    duration,
    count,
    length,
    segments: spokenCues(segments, duration),
    requestId,
    ...(plannerVersion && { plannerVersion }),
    ...(language && { language }),
    ...(plannerPolicy && { plannerPolicy }),
  };
}

const isBetween = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && value >= least && value <= most;

const isPolicy = (value: unknown): value is PlannerPolicy =>
  value === HYBRID_PLANNER_POLICY || value === ONDEVICE_PLANNER_POLICY;

const isVersion = (value: unknown): value is PlannerVersion =>
  isBetween(value, 1, PLANNER_VERSION) && Number.isInteger(value);

/** The language that a request names, also by the code "ko", "en" or "ja" in any case. Fails for an unknown one. */
function checkedLanguage(value: unknown): SourceLanguage | undefined {
  if (value === undefined) return undefined;
  const written = typeof value === 'string' && value.toLowerCase();
  const language = SOURCE_LANGUAGES.find(({ id, code }) => id === value || code === written);
  if (!language) throw new Error('음성 언어는 한국어·영어·일본어 중에서 선택해주세요.');
  return language.id;
}

function isTranscript(segments: unknown[], duration: number): segments is TranscriptSegment[] {
  let earliest = 0;
  return segments.every(segment => {
    if (!isRecordOf(segment, 'start', 'end', 'text')) return false;
    const { start, end, text } = segment;
    if (!isBetween(start, earliest, duration + END_TOLERANCE)) return false;
    earliest = start;
    return isBetween(end, start, duration + END_TOLERANCE) && end > start && isTextUpTo(2000, text);
  });
}

/** How each planner version finds its candidates; all number them by start. */
const candidateBuilders: Record<PlannerVersion, typeof buildStoryCandidates> = {
  1: (segments, duration, length) => buildHighlightCandidates(spokenCues(segments, duration), duration, length),
  2: buildStoryCandidates,
  3: buildContentCandidates,
  4: buildVerifiedContentCandidates,
  5: buildSpeechContentCandidates,
  6: buildDiverseContentCandidates,
};

const farewell = new RegExp(
  '^(?:오늘.{0,12}(?:여기까지|마치겠습니다)|끝까지.{0,20}(?:감사|시청)|시청해\\s*주셔서|감사합니다[.!?。]?\\s*$|' +
    `(?:thank you|thanks for watching|please like and subscribe|that's all|that is all)[.!?\\s])`,
  'i',
);

/** The windows that a planner chooses from, without those that only say goodbye. Can be empty. */
export function planCandidates({ segments, duration, length, plannerVersion = 1 }: PlanRequest): PlanCandidate[] {
  const candidates = candidateBuilders[plannerVersion](segments, duration, length);
  return candidates.filter(({ cues }) => cues.some(({ text }) => !farewell.test(text)));
}

interface SelectionRules {
  /** Each pick needs a reason of its own. */
  story?: boolean;
  /** Each pick quotes its answer. */
  content?: boolean;
  /** Headline and hooks are in this language. */
  language?: SourceLanguage;
}

interface Accepted {
  candidate: PlanCandidate;
  selection: PlanSelection;
}

/**
 * The checked picks of a reply: at most `count`, by start. Each fault has its sentence, those of the list and of the
 * choice also a code.
 */
export function validateSelections(
  reply: unknown,
  candidates: PlanCandidate[],
  count: number,
  rules: SelectionRules = {},
): PlanSelection[] {
  const clips = isRecord(reply) && reply.clips;
  if (!Array.isArray(clips)) {
    throw new CodedError('AI 추천의 구간 목록 형식을 확인해주세요.', 'INVALID_SELECTION_LIST');
  }
  if (!clips.length) {
    throw new CodedError(
      'AI가 추천 구간을 반환하지 않았어요. 원본 자막을 확인한 뒤 다시 시도해주세요.',
      'EMPTY_SELECTIONS',
    );
  }
  if (clips.length > count) {
    throw new CodedError(
      `요청한 구간은 최대 ${count}개인데 AI가 ${clips.length}개를 반환했어요. ${count}개 이하로 다시 선택해야 해요.`,
      'TOO_MANY_SELECTIONS',
    );
  }
  const accepted: Accepted[] = [];
  for (const clip of clips) {
    const pick = isRecord(clip) ? clip : {};
    const candidate = freeCandidate(pick.candidateId, candidates, accepted);
    accepted.push({ candidate, selection: checkedTexts(pick, candidate, accepted, rules) });
  }
  return accepted.sort((a, b) => a.candidate.start - b.candidate.start).map(({ selection }) => selection);
}

/** The candidate of this id, when it shows another moment than those that were accepted before. */
function freeCandidate(id: unknown, candidates: PlanCandidate[], accepted: Accepted[]): PlanCandidate {
  const candidate = candidates.find(each => each.id === id);
  if (!candidate || accepted.some(other => other.candidate === candidate)) {
    throw new CodedError('서버가 원본에 없는 구간이나 중복 구간을 반환했어요.', 'UNKNOWN_SELECTION');
  }
  const conflict = accepted.find(other => overlapsMostly(other.candidate, candidate));
  if (!conflict) return candidate;
  const error = new CodedError('서버가 겹치는 구간을 추천했어요. 다시 시도해주세요.', 'OVERLAPPING_SELECTIONS');
  throw Object.assign(error, { conflictingIds: [conflict.candidate.id, candidate.id] });
}

function checkedTexts(
  { headline, reason, hooks, answerEvidence }: Record<string, unknown>,
  candidate: PlanCandidate,
  accepted: Accepted[],
  { story, content, language }: SelectionRules,
): PlanSelection {
  if (
    !isTextUpTo(160, headline) ||
    !(typeof reason === 'string' && reason.length <= 400) ||
    !(Array.isArray(hooks) && hooks.length <= (story ? 3 : 5) && hooks.every(hook => isTextUpTo(300, hook)))
  ) {
    throw new Error('서버의 제목·후킹 문구 형식을 확인해주세요.');
  }
  if (language && ![headline, ...hooks].every(text => matchesSourceLanguage(text, language))) {
    throw new Error('제목과 후킹은 선택한 원본 언어로 작성해야 해요.');
  }
  const selection: PlanSelection = {
    candidateId: candidate.id,
    headline: headline.trim(),
    reason: reason.trim(),
    hooks: [...new Set(hooks.map(hook => hook.trim()))],
  };
  const isRepeated = (field: 'headline' | 'reason') =>
    accepted.some(other => other.selection[field] === selection[field]);
  if (isRepeated('headline')) throw new Error('서버가 같은 제목을 반복했어요. 서로 다른 후킹 제목이 필요해요.');
  if (story && (!selection.reason || isRepeated('reason'))) {
    throw new Error('각 구간의 실제 질문과 답을 담은 서로 다른 선택 이유가 필요해요.');
  }
  if (!content) return selection;
  if (!validAnswerEvidence(candidate, answerEvidence)) {
    throw new CodedError(
      '구간 안의 실제 답·결론을 원문에서 인용해야 해요. 질문·예고·상투적 설명만 있는 후보는 고르지 마세요.',
      'EVIDENCE_MISMATCH',
    );
  }
  return { ...selection, answerEvidence: answerEvidence.trim() };
}

/**
 * The clips that a planner picked, by start. `request` is the one that was sent, but with the caller's own segments, so
 * that subtitles get the times of their words.
 */
export function materializeServerPlan(request: PlanRequest, reply: unknown): PlannedClip[] {
  const { count, language, plannerVersion = 1 } = request;
  if (!isRecord(reply) || !validPlannerIdentity(request, reply)) {
    throw new Error('선택한 서버 AI 모델의 응답이 아니에요.');
  }
  if (reply.contractVersion !== plannerVersion) {
    throw new Error('앱과 서버의 편집 기획 버전이 달라요. 앱과 서버를 함께 업데이트해주세요.');
  }
  if (language && reply.language !== language) {
    throw new Error('앱과 서버의 원본 언어 설정이 달라요. 서버 연결을 확인해주세요.');
  }
  const candidates = planCandidates(request);
  const rules = { story: plannerVersion >= 2, content: plannerVersion >= 4, language };
  return validateSelections(reply, candidates, count, rules).flatMap(selection =>
    candidates.filter(({ id }) => id === selection.candidateId).map(candidate => plannedClip(candidate, selection)),
  );
}

function plannedClip({ start, end, text, cues }: PlanCandidate, selection: PlanSelection): PlannedClip {
  const { headline, reason, hooks, answerEvidence } = selection;
  return {
    start,
    end,
    headline,
    hookCandidates: hooks,
    hookSource: 'server-generated',
    caption: '',
    transcript: text,
    ...spokenSubtitles(cues),
    ...(answerEvidence && { selectionEvidence: answerEvidence }),
    note: `AI 편집 기획 · ${reason}`,
  };
}
