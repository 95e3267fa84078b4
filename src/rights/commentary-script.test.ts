/*
 * Pins down the times, texts and wording that the script generator answers for small hand-made
 * projects. The expected times follow from the first kept piece: its length sets how long the
 * introduction lasts, and speech gives way to it. Projects without a range get a default one, so
 * the title and wording tests pass none.
 */
import { expect, test } from 'vitest';
import type { SubtitleCue } from '../model/transcript';
import { generateCommentaryScript } from './commentary-script';

const linesOf = (cues: SubtitleCue[]) => cues.map(({ start, end, text }) => [start, end, text]);

test('an introduction stands before what is said, and each line comes once', () => {
  const project = {
    start: 30,
    end: 50,
    subtitleCues: [
      { start: 28, end: 31, text: '첫 줄이에요' },
      { start: 31, end: 37, text: '둘째 줄 (웃음)' },
      { start: 37, end: 40, text: '둘째 줄!' },
    ],
  };
  const script = generateCommentaryScript(project, { title: '[공식] 12/25 꿀템 3가지 🔥 #shorts' }, { cycleIndex: 4 });
  // The piece lasts 20 seconds: 0.24 × 20 = 4.8, capped at 4.5, so the introduction ends at 34.5.
  // The first line is over by then and drops out; the second moves to 34.55. The third matches the
  // second once its note is removed.
  expect(linesOf(script.cues)).toEqual([
    [30, 34.5, '지금 주목받는 12월 25일 꿀템 3가지, 이 부분에 집중해서 확인해보세요.'],
    [34.55, 37, '둘째 줄'],
  ]);
  expect(script.cues.map(({ source }) => source)).toEqual(['commentary', 'original']);
  expect(script.reinterpretationNote).toBe('앞부분 재해석 인트로 추가 · 원본 대사 1줄 유지');
  expect(script.headline).toBe('12월 25일 꿀템 3가지 핵심 요약');
});

test('without speech three lines of commentary fill the first piece, and never overlap', () => {
  const spans = (end: number) => generateCommentaryScript({ start: 0, end }).cues.map(cue => [cue.start, cue.end]);
  expect(spans(10)).toEqual([
    [0, 3.6],
    [3.6, 7],
    [7, 10],
  ]);
  // The first piece is shorter than the least lengths of the lines, so they run past its end; what
  // must hold is that each starts where the last one ended.
  const cuts = [
    { start: 0, end: 0.9 },
    { start: 5, end: 20 },
  ];
  const short = generateCommentaryScript({ start: 0, end: 20, cuts }).cues;
  for (const [index, cue] of short.slice(1).entries()) expect(cue.start).toBe(short[index]?.end);
  const spoken = generateCommentaryScript({
    start: 0,
    end: 20,
    cuts,
    subtitleCues: [{ start: 0.4, end: 8, text: '안녕하세요' }],
  });
  expect(linesOf(spoken.cues).map(([start, end]) => [start, end])).toEqual([
    [0, 1],
    [1.05, 8],
  ]);
});

test('a line that was said under the introduction is shown after it', () => {
  const subtitleCues = [{ start: 0.5, end: 2, text: '안녕하세요' }];
  const { cues } = generateCommentaryScript({ start: 0, end: 10, subtitleCues });
  // The line ends at 2, before the introduction does at 2.4, so it is shown from 2.45 to the end
  // of the piece.
  expect(cues.map(({ start, end }) => [start, end])).toEqual([
    [0, 2.4],
    [2.45, 10],
  ]);
});

test('speech of every script counts, written commentary doesn’t, and timed words keep their text', () => {
  const words = [{ start: 6, end: 7, text: '12/25', offset: 0 }];
  const subtitleCues: SubtitleCue[] = [
    { start: 5, end: 6, text: 'こんにちは' },
    { start: 6, end: 7, text: '12/25', words },
    { start: 7, end: 8, text: '이어지는 영상까지 꼭 확인해보세요.' },
    { start: 8, end: 9, text: '새 해설', source: 'commentary' },
  ];
  const { cues } = generateCommentaryScript({ start: 0, end: 10, subtitleCues });
  expect(cues.slice(1).map(({ text }) => text)).toEqual(['こんにちは', '12/25']);
});

test.each([
  ['2024.3.5 발매', '2024년 3월 5일 발매'],
  ['2024.03.05.', '2024.03.05.'],
  ['13/40 24/7', '13/40 24/7'],
  ['1/2 3/4', '1월 2일 3월 4일'],
  ['🔥', '오늘의 핵심 장면'],
  ['20261226_193012', '오늘의 핵심 장면'],
  ['VID_2034 (1)', '오늘의 핵심 장면'],
])('the topic of “%s” is read as “%s”', (title, topic) => {
  expect(generateCommentaryScript({ title }).headline).toBe(`${topic} 핵심 요약`);
});

test('each press takes the next of three wordings', () => {
  const introOf = (cycleIndex: number) => generateCommentaryScript({ title: '바다' }, {}, { cycleIndex }).caption;
  expect(new Set([0, 1, 2].map(introOf)).size).toBe(3);
  // The index is rounded down, made positive, then taken modulo 3: -1 gives 1, and 2.7 gives 2.
  expect([introOf(3), introOf(-1), introOf(2.7)]).toEqual([introOf(0), introOf(1), introOf(2)]);
});
