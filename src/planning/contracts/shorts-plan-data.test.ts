/*
 * Pins what a planner of shorts may be asked and what it may answer, from checking the request to
 * building the clips. The tables pair an expected sentence or code with input that causes it,
 * often a valid request or pick spoiled in one spot so that the earlier checks pass. The last test
 * joins the steps: a validated request gives the candidates, a reply names one by id, and a clip
 * comes of it.
 */
import { expect, test } from 'vitest';
import type { PlanCandidate, PlanRequest } from '../../model/planning';
import { materializeServerPlan, planCandidates, validatePlanInput, validateSelections } from './shorts-plan-data';

/**
 * The last segment ends 0.02 s after the 60 s source, the most that is tolerated, and the first
 * text has blanks around it, so this request passes but comes back changed.
 */
const input = {
  duration: 60,
  count: 3,
  length: 30,
  segments: [
    { start: 0, end: 10, text: ' 세럼은 언제 바르나요? ' },
    { start: 10, end: 20, text: '세안 직후에 바르는 방법이 좋습니다.' },
    { start: 30, end: 40, text: '크림은 그 다음에 바르면 됩니다.' },
    { start: 50, end: 60.02, text: '감사합니다.' },
  ],
};
const [segment] = input.segments;

/**
 * Hands back the error itself, so that its code and conflictingIds can be looked at too. When
 * nothing is thrown it gives undefined, which the assertion can't destructure, so the test still
 * fails.
 */
const failure = (work: () => unknown): unknown => {
  try {
    work();
  } catch (error) {
    return error;
  }
};

test('a request comes back clean', () => {
  const request = validatePlanInput({ ...input, language: 'KO', requestId: '', plannerVersion: 6 });
  expect(request).toMatchObject({ language: 'korean', requestId: '', plannerVersion: 6 });
  expect(request.segments[0]?.text).toBe('세럼은 언제 바르나요?');
  expect(request.segments.at(-1)?.end).toBe(60);
  expect(validatePlanInput(request)).toEqual(request);
  expect(validatePlanInput(input)).not.toHaveProperty('plannerPolicy');
});

/**
 * Has 2,000 characters with its blank, and the sum is taken before trimming: 240 of them make
 * exactly 480,000 and pass, 241 make 482,000. Equal starts are fine, as a start may repeat but not
 * go back.
 */
const fullText = { start: 0, end: 1, text: `${'가'.repeat(1999)} ` };

test.each<[string, unknown]>([
  ['시간표가 있는 자막을 보내주세요.', [input]],
  ['서버에는 자막과 제작 설정만 보낼 수 있어요.', { ...input, title: '세럼' }],
  ['지원하지 않는 AI 처리 방식이에요.', { ...input, plannerPolicy: '' }],
  ['음성 언어는 한국어·영어·일본어 중에서 선택해주세요.', { ...input, language: 'Korean' }],
  ['앱과 서버의 편집 기획 버전을 확인해주세요.', { ...input, plannerVersion: '6' }],
  ['원본 길이·개수·쇼츠 길이를 확인해주세요.', { ...input, count: 2.5 }],
  ['원본 길이·개수·쇼츠 길이를 확인해주세요.', { ...input, duration: Number.NaN }],
  ['음성 인식 자막이 없거나 너무 많아요.', { ...input, segments: [] }],
  ['자막 시간표가 원본 범위와 맞지 않아요.', { ...input, segments: [{ ...segment, words: [] }] }],
  ['자막 시간표가 원본 범위와 맞지 않아요.', { ...input, segments: [{ ...segment, end: 60.03 }] }],
  ['자막 시간표가 원본 범위와 맞지 않아요.', { ...input, segments: input.segments.toReversed() }],
  ['한 번에 분석할 자막은 480,000자까지예요.', { ...input, segments: Array(241).fill(fullText) }],
  ['분석 요청 ID를 확인해주세요.', { ...input, requestId: '123456789012345' }],
])('%s', (sentence, request) => {
  expect(() => validatePlanInput(request)).toThrow(sentence);
});

test('240 full segments are not too many characters', () => {
  expect(validatePlanInput({ ...input, segments: Array(240).fill(fullText) }).segments).toHaveLength(240);
});

test('a window that only says goodbye is no candidate, and the others keep their numbers', () => {
  const thanks = { start: 0, end: 10, text: 'Thanks for watching! 감사합니다.' };
  const request = { ...input, length: 12, segments: [thanks, ...input.segments.slice(1)] };
  const ids = (plannerVersion?: 1) => planCandidates({ ...request, plannerVersion }).map(({ id }) => id);
  // Goodbyes are filtered out after the windows are numbered, so dropping the first one leaves 2
  // and 3 as they were. Replies name windows by these ids.
  expect(ids()).toEqual([2, 3]);
  expect(ids(1)).toEqual(ids());
});

const window = (id: number, start: number, end: number): PlanCandidate => {
  const text = `${id}번 세럼은 세안 직후에 바르면 됩니다.`;
  return { id, start, end, text, cues: [{ start, end, text }] };
};
/**
 * Windows 1 and 2 share 10 s, half of the shorter one's 20 s, so both may be picked. Window 5 lies
 * wholly inside 2, and those two conflict.
 */
const candidates = [window(1, 0, 20), window(2, 10, 40), window(5, 11, 21), window(7, 50, 60)];

const pick = (candidateId: number, more: object = {}) => ({
  candidateId,
  headline: `${candidateId}호 세럼 `,
  reason: `${candidateId}호의 답`,
  hooks: ['꼭 보세요', ' 꼭 보세요 '],
  answerEvidence: '세안 직후에 바르면 됩니다.',
  ...more,
});

test('picks come back trimmed and by start; half of the shorter one may overlap', () => {
  const rules = { story: true, content: true, language: 'korean' } as const;
  const selections = validateSelections({ clips: [pick(7), pick(2), pick(1)] }, candidates, 3, rules);
  expect(selections.map(({ candidateId }) => candidateId)).toEqual([1, 2, 7]);
  expect(selections[0]).toMatchObject({ headline: '1호 세럼', hooks: ['꼭 보세요'] });
  // Without the content rule the quote is neither checked nor passed on.
  expect(validateSelections({ clips: [pick(1)] }, candidates, 1)[0]).not.toHaveProperty('answerEvidence');
});

// At most 2 picks are allowed here. The id '1' fails because ids are compared strictly, null is
// read as a pick without an id, and repeated headlines and reasons are found after trimming.
test.each<[string, unknown]>([
  ['INVALID_SELECTION_LIST', { clips: {} }],
  ['EMPTY_SELECTIONS', { clips: [] }],
  ['TOO_MANY_SELECTIONS', { clips: [pick(1), pick(2), pick(7)] }],
  ['서버가 원본에 없는 구간이나 중복 구간을 반환했어요.', { clips: [pick(1, { candidateId: '1' })] }],
  ['서버가 원본에 없는 구간이나 중복 구간을 반환했어요.', { clips: [pick(1), pick(1)] }],
  ['서버가 원본에 없는 구간이나 중복 구간을 반환했어요.', { clips: [null] }],
  ['OVERLAPPING_SELECTIONS', { clips: [pick(2), pick(5)] }],
  ['서버의 제목·후킹 문구 형식을 확인해주세요.', { clips: [pick(1, { headline: ' ' })] }],
  ['서버의 제목·후킹 문구 형식을 확인해주세요.', { clips: [pick(1, { hooks: ['하나', '둘', '셋', '넷'] })] }],
  ['제목과 후킹은 선택한 원본 언어로 작성해야 해요.', { clips: [pick(1, { hooks: ['Watch this'] })] }],
  ['서버가 같은 제목을 반복했어요.', { clips: [pick(1), pick(7, { headline: '1호 세럼' })] }],
  ['각 구간의 실제 질문과 답을 담은', { clips: [pick(1), pick(7, { reason: ' 1호의 답' })] }],
  ['EVIDENCE_MISMATCH', { clips: [pick(1, { answerEvidence: undefined })] }],
])('a planner gets told: %s', (fault, reply) => {
  const rules = { story: true, content: true, language: 'korean' } as const;
  const error = failure(() => validateSelections(reply, candidates, 2, rules));
  expect(error).toSatisfy(({ code, message }) => code === fault || message.startsWith(fault));
  if (fault === 'OVERLAPPING_SELECTIONS') expect(error).toHaveProperty('conflictingIds', [2, 5]);
});

test('a plan becomes clips with the times of the words', () => {
  const request: PlanRequest = { ...validatePlanInput({ ...input, language: 'korean', plannerVersion: 6 }) };
  const [first] = planCandidates(request);
  const reply = {
    model: 'qwen2.5:7b',
    contractVersion: 6,
    language: 'korean',
    clips: [pick(first?.id ?? 0, { answerEvidence: '방법이 좋습니다.' })],
  };
  // Each segment gets a single word, the first of its text. validatePlanInput refuses the key
  // `words`, so these segments replace the checked ones only afterwards.
  const segments = input.segments.map(spoken => {
    const [text = ''] = spoken.text.trim().split(' ');
    return { ...spoken, words: [{ start: spoken.start, end: spoken.end, text, offset: 0 }], timing: 'word' as const };
  });
  const [clip] = materializeServerPlan({ ...request, segments }, reply);
  expect(clip).toMatchObject({
    start: 0,
    end: 20,
    selectionEvidence: '방법이 좋습니다.',
    hookSource: 'server-generated',
  });
  // The cue reads "세럼은" and not the whole sentence, which shows that it was built from the words.
  expect(clip?.subtitleCues[0]).toMatchObject({ text: '세럼은', timing: 'word' });

  const refused = (other: object) => () => materializeServerPlan(request, { ...reply, ...other });
  expect(refused({ model: 'gemma2:2b' })).toThrow('선택한 서버 AI 모델의 응답이 아니에요.');
  expect(refused({ contractVersion: 5 })).toThrow('앱과 서버의 편집 기획 버전이 달라요.');
  expect(refused({ language: 'english' })).toThrow('앱과 서버의 원본 언어 설정이 달라요.');
});
