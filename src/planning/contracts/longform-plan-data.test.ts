/*
 * These tests check what may be asked of the planner of long videos, how the source is cut into
 * chapter windows, and which answers are accepted. All of them start from one valid request and
 * one valid reply, and most change a single field, so that the sentence thrown belongs to that
 * fault. A reply is checked against the request that `validateLongformPlanInput` returned, as a
 * caller would do it.
 */
import { expect, test } from 'vitest';
import {
  buildLongformChapterWindows,
  validateLongformPlanInput,
  validateLongformPlanResponse,
} from './longform-plan-data';

const segments = Array.from({ length: 10 }, (_, index) => ({
  start: 90 * index,
  end: 90 * index + 90,
  text: `${index + 1}단계는 세안 직후에 바르는 일입니다.`,
}));
const input = { duration: '900', segments };

test('a request is read with its defaults', () => {
  // The last end lies 0.05 seconds past the duration, which is still tolerated, and comes back cut
  // to 900.
  const late = segments.with(-1, { start: 810, end: 900.05, text: '끝입니다.' });
  const request = validateLongformPlanInput({ ...input, segments: late });
  expect(request).toMatchObject({ duration: 900, title: '롱폼 영상', language: 'korean' });
  expect(request.segments.at(-1)?.end).toBe(900);
});

test.each<[string, object]>([
  ['600~3,600초', { duration: 599.9 }],
  ['롱폼 기획 요청 ID를', { requestId: '' }],
  ['롱폼 제목을', { title: '  ' }],
  ['자막 구간이 부족하거나', { segments: segments.slice(0, 3) }],
  ['서버에는 자막과', { segments: segments.map(segment => ({ ...segment, words: [] })) }],
  ['자막 시간표가', { segments: segments.toReversed() }],
])('a request is refused: %s', (sentence, fault) => {
  expect(() => validateLongformPlanInput({ ...input, ...fault })).toThrow(sentence);
});

test('chapter windows never overlap, also where nobody speaks', () => {
  // The wanted count is rounded, then held between 4 and 6: 3 gives 4, 5.4 gives 5 and 7 gives 6.
  for (const [wanted, count] of [
    [3, 4],
    [5.4, 5],
    [7, 6],
  ]) {
    // Speech stops at 360 of 900 seconds, so the later windows have to borrow a segment.
    const windows = buildLongformChapterWindows(segments.slice(0, 4), 900, wanted);
    expect(windows).toHaveLength(count ?? 0);
    expect(windows.every(({ start }, index) => start >= (windows[index - 1]?.end ?? 0))).toBe(true);
    expect(windows.every(({ start, end, quotes }) => end - start >= 1 && quotes.length)).toBe(true);
  }
});

const reply = {
  model: 'qwen2.5:7b',
  contextTokens: 32768,
  chapters: [0, 1, 2, 3].map(index => ({
    start: 200 * index - (index ? 0.05 : 0),
    end: 200 * (index + 1),
    title: ' 준비 ',
    summary: '세안부터 합니다.',
    keyQuote: `${index + 1}단계는 세안`,
  })),
  openingScript: {
    durationSeconds: '90',
    hook: '가',
    problem: '나',
    roadmap: '다',
    cta: '라',
    narration: '마'.repeat(120),
  },
};
const [chapter, ...chapters] = reply.chapters;

test('a plan rests on the transcript', () => {
  const request = validateLongformPlanInput(input);
  const plan = validateLongformPlanResponse(reply, request);
  expect(plan.chapters[1]).toMatchObject({ chapterNumber: 2, start: 199.95, title: '준비' });
  expect(plan.openingScript.durationSeconds).toBe(90);
  const refused = (fault: object) => () => validateLongformPlanResponse({ ...reply, ...fault }, request);
  expect(refused({ contextTokens: 8192 })).toThrow('32k 토큰');
  expect(refused({ chapters })).toThrow('롱폼 챕터 타임라인');
  // The first chapter now ends at 200.1, so the second, from 199.95, starts more than 0.05 seconds
  // too early.
  expect(refused({ chapters: [{ ...chapter, end: 200.1 }, ...chapters] })).toThrow('챕터 시작·끝 시간이');
  expect(refused({ chapters: [{ ...chapter, keyQuote: '1단계는  세안' }, ...chapters] })).toThrow('챕터 인용 근거가');
  expect(refused({ openingScript: { ...reply.openingScript, narration: '마'.repeat(119) } })).toThrow('대본 분량을');
});
