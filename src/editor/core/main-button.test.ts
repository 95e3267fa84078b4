/*
 * Checks the labels against totals of the current clip, the collected ranges and the ticked cards.
 * The lengths lie around the minute that decides whether several clips become one video or
 * separate ones.
 */
import { expect, test } from 'vitest';
import type { ManualSelection } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { testEditor } from '../testing';
import { clipTotals, exportLabel, keptTotalLabel } from './main-button';

test('the labels count what a video would be made of', () => {
  const clips = (...lengths: number[]) =>
    lengths.map((length, index) => ({ start: 100 * index, end: 100 * index + length }));
  // The default ticks hold a duplicate and an index past the cards: 1 counts once and 7 not at
  // all.
  const labels = (ranges: number[], cards: number[], ticked = [0, 1, 1, 7], isScene = false) => {
    const totals = clipTotals(
      testEditor(
        {},
        {
          manualSelections: clips(...ranges) as ManualSelection[],
          waveRecommendations: clips(...cards) as Recommendation[],
          selectedWaveRecs: ticked,
        },
      ),
    );
    return [keptTotalLabel(totals), exportLabel(totals, isScene)];
  };
  expect(labels([], [])).toEqual(['총 10.0초', '영상 만들기 (총 10.0초)']);
  // One collected range is enough for the first label, but the button needs two and so turns to
  // the cards.
  expect(labels([30], [20, 20])).toEqual(['담은 1개 · 총 30.0초', '선택한 2개 합쳐 영상 만들기 (총 40.0초)']);
  expect(labels([30, 30], [])).toEqual(['담은 2개 · 총 60.0초', '담은 2개 합쳐 영상 만들기 (총 60.0초)']);
  expect(labels([30, 31], [])[1]).toBe('담은 2개 각각 영상 만들기 (총 61.0초)');
  expect(labels([], [30, 31])).toEqual(['선택 2개 · 총 61.0초', '선택한 2개 쇼츠 만들기 (총 61.0초)']);
  expect(labels([30, 31], [], [0], true)[1]).toBe('이 장면 적용하고 돌아가기 (총 10.0초)');
});

test('the clocks between the parts of a video count, but for a ranking, which has none', () => {
  // The cuts are the pieces that play, here 2–10 and 12–20, which makes 16 seconds.
  const part = { start: 0, end: 20, cuts: [10, 20].map(end => ({ start: end - 8, end })) };
  const label = (next: number, context = {}) => {
    const cards = [part, { start: 100, end: 100 + next }] as Recommendation[];
    const state = { waveRecommendations: cards, selectedWaveRecs: [0, 1] };
    const editor = testEditor({ clockMode: 'between', cuts: part.cuts, joinedAt: [10] }, state);
    Object.assign(editor.context, context);
    const totals = clipTotals(editor);
    return [exportLabel(totals, false), totals.current];
  };
  expect(label(40)).toEqual(['선택한 2개 합쳐 영상 만들기 (총 56.9초)', 16.9]);
  // 16 + 44 would just fit into the minute, but the clock between them adds 0.9. Made apart,
  // neither card has a clock, hence 60.0.
  expect(label(44)[0]).toBe('선택한 2개 쇼츠 만들기 (총 60.0초)');
  expect(label(40, { applyToScene: true })[1]).toBe(16);
});
