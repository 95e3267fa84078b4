/*
 * Tests passage scoring and picking with three-number vectors whose cosines can be worked out by
 * hand. The shared references put a filler in the last row, so a larger third number pulls a
 * passage towards filler. The ranking tests pair candidates and vectors by position and compare
 * ids alone.
 */
import { expect, test } from 'vitest';
import { cosine, overlapsMostly, rankSemanticHighlights, scorePassage } from './semantic-highlights';

/** Five themes in the first two directions, a filler in the last. */
const references = [
  [1, 0, 0],
  [0, 1, 0],
  [1, 0, 0],
  [1, 0, 0],
  [1, 0, 0],
  [0, 0, 1],
];
const passage = (id: number, start: number, end: number) => ({ id, start, end, text: '', cues: [] });

test('a passage is scored by its nearest theme and its nearest filler', () => {
  // The vector has length 5, so the second theme gives 4/5 and the filler 3/5. Their difference is
  // not exactly 0.2 in floating point.
  expect(scorePassage([0, 4, 3], references)).toEqual({
    semanticScore: expect.closeTo(0.2),
    positiveScore: 0.8,
    fillerScore: 0.6,
    category: '질문과 답변',
  });
  expect(cosine([0, 0], [1, 0])).toBe(0);
  expect(() => cosine([1], [1, 0])).toThrow('문장 분석 벡터가 일치하지 않아요.');
  // Five references are left, just enough for the themes and none for a filler.
  expect(() => scorePassage([1, 0, 0], references.slice(1))).toThrow('AI 분석 기준이 부족해요.');
});

test('the best passages are picked once each, by start; filler never fills the list', () => {
  const candidates = [passage(1, 40, 60), passage(2, 0, 20), passage(3, 11, 31), passage(4, 70, 90)];
  const vectors = [
    [1, 0, 0.3],
    [1, 0, 0.1],
    [1, 0, 0.2],
    [0, 0.1, 1],
  ];
  // The third shares 9 of 20 s with the second and may stay; the last is filler.
  expect(rankSemanticHighlights(candidates, vectors, references, 5).map(({ id }) => id)).toEqual([2, 3, 1]);
  // Now 9 to 20 is shared: 11 of 20 s, over half, so picking the second passage removes this one.
  candidates[2] = passage(3, 9, 29);
  expect(rankSemanticHighlights(candidates, vectors, references, 5).map(({ id }) => id)).toEqual([2, 1]);
  expect(rankSemanticHighlights(candidates, vectors, references, 1).map(({ id }) => id)).toEqual([2]);
  expect(() => rankSemanticHighlights(candidates, [], references, 1)).toThrow('AI 분석 결과 개수가 맞지 않아요.');
});

test('of two equals, the one that says something new comes first', () => {
  const candidates = [passage(1, 0, 10), passage(2, 10, 20), passage(3, 20, 30)];
  const vectors = [
    [1, 0, 0],
    [1, 0, 0],
    [0, 1, 0],
  ];
  // Once the first is picked, its twin is worth 1 − 0.12 = 0.88 and the third still 1. The spans
  // only touch, so overlap decides nothing here.
  expect(rankSemanticHighlights(candidates, vectors, references, 2).map(({ id }) => id)).toEqual([1, 3]);
});

test('half of the shorter span is not yet most of it', () => {
  expect(overlapsMostly({ start: 0, end: 10 }, { start: 5, end: 40 })).toBe(false);
  expect(overlapsMostly({ start: 0, end: 10 }, { start: 4.9, end: 40 })).toBe(true);
});
