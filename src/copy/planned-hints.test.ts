/*
 * Checks that a planner's note stops feeding the commentary once a corrected subtitle contradicts
 * a word it quotes.
 */
import { expect, test } from 'vitest';
import { shortOf } from '../language/testing';
import { buildReinterpretationNote } from './commentary';
import { plannedHints } from './planned-hints';

// The first note quotes 김지찌개, which the cue no longer holds, so the cue supplies the text; the
// second quotes nothing misheard and stays.
test.each([
  ['폰 AI 편집 기획 · 김지찌개를 더 맛있게 끓이는 비법이에요', '김치찌개는 이렇게 하면, 더 맛있게 끓여요'],
  ['폰 AI 편집 기획 · 집에서 따라 하기 쉬운 비법이에요', '집에서 따라 하기 쉬운 비법이에요'],
])('after a correction the commentary says nothing that was misheard (%s)', (note, expected) => {
  const heard = '김지찌개는 이렇게 하면, 더 맛있게 끓여요';
  const clip = shortOf([{ start: 0, end: 5, text: heard.replace('김지', '김치') }], { transcript: heard, note });
  const write = (short: typeof clip) =>
    buildReinterpretationNote({ ...plannedHints(short), cues: short.subtitleCues, headline: '김치찌개는 이렇게 하면' });
  expect(write(clip)).toBe(expected);
  expect(plannedHints({ ...clip, subtitleCues: [] })).toEqual({ transcript: heard, note });
});
