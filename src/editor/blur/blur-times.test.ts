/*
 * Checks the time rules of blur boxes as pure functions, without a stage. The cases cover rounding
 * outwards to tenths, parting a clip at the present, keeping a box longer than nothing, and the
 * labels.
 */
import { expect, test } from 'vitest';
import type { BlurBox } from '../../model/blur-box';
import { blurSpan, blurTimeLabel, momentIn, newTimings, setBound, timeModes } from './blur-times';

// The end 5.1 becomes 5.2 because a box lasts at least 0.2 s from its rounded start of 5.
test('a box covers every frame at the edges of its stretch', () => {
  expect(blurSpan(5.04, 5.1)).toEqual({ start: 5, end: 5.2 });
  expect(blurSpan(5.06, 12.34)).toEqual({ start: 5, end: 12.4 });
  expect(blurSpan(undefined, 0.3)).toEqual({ start: undefined, end: 0.3 });
  expect(momentIn({ start: 0.3, end: 12.37 }, 5.04)).toEqual({ start: 0.3, end: 12.4, middle: 6.4, now: 5 });
});

// At 10.2 the front would last less than 0.3 s, so it ends at the middle, 15; at 19.8 the same
// happens to the back.
test('a clip is parted where the stage stands, and in its middle when that is at an edge', () => {
  const spans = (now: number) => {
    const moment = momentIn({ start: 10, end: 20 }, now);
    return [newTimings.front(moment).span.end, newTimings.back(moment).span.start];
  };
  expect(spans(10.2)).toEqual([15, 10.2]);
  expect(spans(12)).toEqual([12, 12]);
  expect(spans(19.8)).toEqual([19.8, 15]);
});

test('bounds that are set to the present keep the box longer than nothing', () => {
  const moment = momentIn({ start: 10, end: 20 }, 12);
  const spanOf = (mode: string, box: Partial<BlurBox>) => timeModes[mode]?.(moment, box).span;
  expect(spanOf('set-start', { end: 11 })).toEqual({ start: 12, end: 20 });
  expect(spanOf('set-start', { end: 13 })).toEqual({ start: 12, end: 13 });
  expect(spanOf('set-end', { start: 15 })).toEqual({ start: 10, end: 12 });

  const box: BlurBox = { x: 0, y: 0, w: 1, h: 1, start: 2, end: 3 };
  // 3.04 rounds to 3 and meets the end, which moves to 3.3.
  setBound(box, 'start', 3.04, 60);
  expect(box).toMatchObject({ start: 3, end: 3.3 });
  setBound(box, 'end', -4, 60);
  expect(box).toMatchObject({ start: 0, end: 0.1 });
});

test('a box is labelled by its times', () => {
  const labels = [{}, { start: 2 }, { end: 5.5 }].map(blurTimeLabel);
  expect(labels).toEqual(['전체 구간', '2.0초~끝', '0.0초~5.5초']);
});
