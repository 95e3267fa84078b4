/*
 * Checks the arithmetic behind trimming a short: reading times, moving edges, cutting out, undo,
 * collecting ranges, laying them out and previewing them. Each test builds its own spans with the
 * small helpers below and compares plain results, so no state passes from one test to the next.
 * Numbers sit right at a limit or between two tenths, where rounding would show first. Refusals
 * are matched by a fragment of their Korean sentence, so rewording a message in the code can fail
 * a test here.
 */
import { expect, test } from 'vitest';
import type { EditingFields, ManualSelection, TimeSpan, TrimSnapshot } from '../model/ranges';
import { validateClip } from './clip-range';
import { addManualSelection, createManualBatch, manualClipSelection } from './manual-clips';
import {
  allRangesView,
  nextRange,
  previewSteps,
  rangeBands,
  removeQueuedRange,
  restoreQueuedRange,
} from './range-list';
import { fitsOneShort } from './times';
import { recordTrim, redoTrim, trimHistory, undoTrim } from './trim-history';
import {
  cutOutTrimRange,
  moveTrim,
  parseTrimTime,
  placeEdge,
  removedTrimRanges,
  restoreCutOutRange,
  trimEdge,
  trimTime,
  trimViewport,
} from './trim-range';

const span = (start: number, end: number): TimeSpan => ({ start, end });
const spans = (...times: number[][]) => times.map(([start = 0, end = 0]) => span(start, end));
const look: Omit<EditingFields, 'start' | 'end'> = { caption: '', style: 'clean', ratio: '9:16', fit: 'cover' };
/**
 * The id defaults to the start as text, so two selections with the same start share an id unless
 * `more`, which is spread last, brings another.
 */
const selection = (start: number, end: number, more: Partial<ManualSelection> = {}): ManualSelection => ({
  ...look,
  ...span(start, end),
  selectionId: `${start}`,
  ...more,
});

// Rounding comes before the split into minutes: 59.96 becomes 600 tenths and reads 1:00.0, not
// 0:60.0. Minutes don't roll over into hours, hence 62:05.3.
test('times are written and read in tenths', () => {
  expect([5.04, 59.96, 12.25, 3725.25, -3, Number.NaN].map(trimTime)).toEqual([
    '0:05.0',
    '1:00.0',
    '0:12.3',
    '62:05.3',
    '0:00.0',
    '0:00.0',
  ]);
  // Each part is added to 60 times the sum so far: 1:02:03 gives (1 × 60 + 2) × 60 + 3 = 3723. The
  // first part may exceed 59, so a plain 90 is read as well.
  expect([' 90 ', '1:23.4', '1:02:03'].map(parseTrimTime)).toEqual([90, 83.4, 3723]);
  expect(['1:60', '-5', '', '1:2:3:4', '1e3', '1:'].map(parseTrimTime)).toEqual(Array(6).fill(Number.NaN));
});

test('edges, moves and views stay within the source and 60 s', () => {
  // `trimEdge` doesn't push the other edge: a start asked for at 25 stops a tenth before the end
  // at 20.
  expect(trimEdge(span(10, 20), 'start', 25, 100)).toEqual(span(19.9, 20));
  expect(trimEdge(span(10, 20), 'end', 100, 100)).toEqual(span(10, 70));
  expect(trimEdge(span(10, 20), 'end', Number.NaN, 100)).toEqual(span(10, 20));
  // 15.96 rounds up to 16.0, which lies after the source, so the edge lands on the source's end
  // instead of on a tenth.
  expect(trimEdge(span(10, 12), 'end', 15.96, 15.97).end).toBe(15.97);
  // Minute 30 of three hours: an edge that is typed takes the range along, and the other one then has it in reach.
  expect(placeEdge(span(1800, 1810), 'end', 10_760, 10_800)).toEqual(span(10_750, 10_760));
  expect(placeEdge(span(10_750, 10_760), 'start', 10_740, 10_800)).toEqual(span(10_740, 10_760));
  // The start passes the old end at 1810, so the end follows with the length of 10 s.
  expect(placeEdge(span(1800, 1810), 'start', 1900, 10_800)).toEqual(span(1900, 1910));
  expect(placeEdge(span(10, 20), 'end', 500, 29.97)).toEqual(span(10, 29.97));
  // It stands where it was typed, and the range is as long as the source lets it be.
  expect(placeEdge(span(20, 50), 'end', 5, 84)).toEqual(span(0, 5));
  expect(placeEdge(span(20, 50), 'start', 80, 84)).toEqual(span(80, 84));
  // 90 is first held to the source's end at 84, then pulled back a tenth so that something is left
  // to play.
  expect(placeEdge(span(20, 50), 'start', 90, 84)).toEqual(span(83.9, 84));
  expect(placeEdge(span(20, 50), 'end', 0, 84)).toEqual(span(0, 0.1));
  expect(moveTrim(span(10, 20), 95.04, 100)).toEqual(span(90, 100));
  // What lies between two tenths stays there until it would read as another time.
  const exact = span(3.2004, 14.8125);
  // 14.84 rounds to 14.8, and 14.8125 is shown as 14.8 too, so the exact end survives.
  for (const [key, value] of [
    ['start', 3.2],
    ['end', 14.8],
    ['end', 14.84],
  ] as const) {
    expect(trimEdge(exact, key, value, 60)).toEqual(exact);
    expect(placeEdge(exact, key, value, 60)).toEqual(exact);
  }
  expect(moveTrim(exact, 3.2, 60)).toEqual(exact);
  // 1.029 + 60 is a little less than 61.029.
  expect(trimEdge(span(1.029, 61.029), 'end', 62, 100)).toEqual(span(1.029, 61.029));
  // -1 is held to 0, which reads 0:00.0 just as 0.02 does, so the start keeps its exact value.
  expect(trimEdge(span(0.02, 10), 'start', -1, 60)).toEqual(span(0.02, 10));
  // Both ends read 1:10.0, but 60.04 s is over the limit. The exact value is kept only while it is
  // allowed, so here the tenth wins.
  expect(trimEdge(span(10, 70.04), 'end', 70, 100)).toEqual(span(10, 70));
  // 4.35 + 0.1 is a little less than 4.45.
  expect(trimEdge(span(4.35, 10), 'start', 4.35 + 0.1, 60).start).toBe(4.5);
  // 50 s of a minute and a half: what is cut out between two parts doesn't count.
  const joined = { ...span(10, 100), cuts: spans([10, 40], [80, 100]) };
  // The parts play 30 + 20 s of a span of 90, so 40 s don't count and the range may span 60 + 40 =
  // 100 s. That is why the next end stops at 110.
  expect(trimEdge(joined, 'end', 99, 200)).toEqual(span(10, 99));
  expect(trimEdge(joined, 'end', 150, 200)).toEqual(span(10, 110));
  expect(placeEdge(joined, 'start', 10, 200)).toEqual(span(10, 100));
  // A plain move caps the length at 60 s. Staying at the same start has to return early, or the
  // joined range would shrink from 90 s to 60.
  expect(moveTrim(joined, 10, 200)).toEqual(span(10, 100));
  // Its first part is gone. Without the second as well, all that lies between them plays: a minute at most.
  const rest = { ...span(45, 150), cuts: spans([130, 150]) };
  // An end at 120 would drop the only kept part and play 75 s, so the edge stops a tenth into that
  // part. `placeEdge` moves the start to 60 instead, and an end at 100 is fine because 55 s fit.
  expect(trimEdge(rest, 'end', 120, 200)).toEqual(span(45, 130.1));
  expect(placeEdge(rest, 'end', 120, 200)).toEqual(span(60, 120));
  expect(placeEdge(rest, 'end', 100, 200)).toEqual(span(45, 100));
  expect(trimViewport(30, 5)).toEqual(span(0, 30));
  expect(trimViewport(600, 590)).toEqual(span(510, 600));
});

test('cutting out and restoring', () => {
  expect(cutOutTrimRange(span(5, 8), 30)).toEqual({
    ...span(0, 30),
    cuts: spans([0, 5], [8, 30]),
    removedSeconds: 3,
    keptSeconds: 27,
  });
  // Without kept segments the base is the 60 s from the start of the span, 10 to 70. Its front
  // piece is empty and dropped, which leaves 20 to 70.
  expect(cutOutTrimRange(span(10, 20), 600)).toMatchObject({ ...span(20, 70), cuts: spans([20, 70]) });
  expect(cutOutTrimRange(span(110, 113), 600, spans([100, 130])).cuts).toEqual(spans([100, 110], [113, 130]));
  expect(() => cutOutTrimRange(span(8, 8), 30)).toThrow('먼저 선택해주세요');
  expect(() => cutOutTrimRange(span(0, 30), 30)).toThrow('좁혀서 선택하거나');
  // A piece of exactly a tenth of a second stays.
  expect(cutOutTrimRange(span(8.1, 9), 30, spans([8, 12])).cuts).toEqual(spans([8, 8.1], [9, 12]));

  // The gap of a tenth between 7.9 and 8 is bridged. The single segment left fills the whole
  // range, so no `cuts` are returned.
  expect(restoreCutOutRange(span(5, 7.9), 30, spans([0, 5], [8, 30]))).toEqual(span(0, 30));
  // Segments are sorted first. When they all end within the first minute, the time around them up
  // to 60 counts as removed; with an end at 70, as in the next case, only the gap between them
  // does.
  expect(removedTrimRanges(100, spans([8, 20], [2, 5]))).toMatchObject(spans([0, 2], [5, 8], [20, 60]));
  expect(removedTrimRanges(100, spans([2, 5], [8, 70]))).toMatchObject(spans([5, 8]));
  expect(removedTrimRanges(100, spans([12, 15]), span(10, 20))).toMatchObject(spans([10, 12], [15, 20]));
});

// Each of these durations rounds up to a tenth after the source's end, such as 12.37 to 12.4, so a
// result that isn't held to the duration would fail.
test.each([30.06, 12.37, 15.97])('nothing ends after a source of %d s', duration => {
  const cut = cutOutTrimRange(span(5, 8), duration);
  expect(cut).toMatchObject({ end: duration, cuts: [{}, span(8, duration)] });
  expect(restoreCutOutRange(span(8, 10), duration, spans([0, 8], [10, duration])).end).toBe(duration);
  expect(removedTrimRanges(duration, spans([0, 8])).at(-1)?.end).toBe(duration);
  expect(validateClip(cut, duration)).toEqual(cut);
});

test('the clip check', () => {
  // Each segment keeps 25 s of every 30: two play 50 s and pass, three play 75 s and are refused.
  const cuts = (count: number) => Array.from({ length: count }, (_, index) => span(30 * index, 30 * index + 25));
  const passes = [
    span(10, 70.005),
    span(8, 8.1),
    span(590, 600.005),
    { ...span(0, 90), cuts: cuts(2) },
    { ...span(0, 9), endFrameHoldSeconds: null },
  ];
  for (const clip of passes) expect(validateClip(clip, 600)).toEqual(clip);

  const refused: [TimeSpan, string][] = [
    [span(10, 70.02), '0.1~60초 구간'],
    [span(590, 600.02), '0.1~60초 구간'],
    [span(5, Number.NaN), '0.1~60초 구간'],
    [{ ...span(0, 90), cuts: [span(0, 70)] } as TimeSpan, '0.1~60초 구간'],
    [{ ...span(0, 90), cuts: cuts(3) } as TimeSpan, '(현재 75.0초)'],
    [{ ...span(0, 9), endFrameHoldSeconds: 2.5 } as TimeSpan, '0~2초로'],
  ];
  for (const [clip, sentence] of refused) expect(() => validateClip(clip, 600)).toThrow(sentence);
});

test('undo walks back, redo forward, and an edit ends what could be redone', () => {
  const [r0, r1, r2, r3] = [0, 1, 2, 3].map(start => span(start, 10)) as [
    TrimSnapshot,
    TrimSnapshot,
    TrimSnapshot,
    TrimSnapshot,
  ];
  let history = recordTrim(recordTrim(trimHistory(undefined), r0, r1), r1, r2);
  // `toBe` asks for the very same object: an edit that changes nothing must not add a step or
  // clear the redo list.
  expect(recordTrim(history, r2, { ...r2 })).toBe(history);
  let current = r2;
  // Two undos lead from r2 to r0, and the redo returns to r1 with r2 still ahead. State and
  // history have to be replaced together, since the next step files the current state.
  for (const step of [undoTrim, undoTrim, redoTrim]) {
    const next = step(history, current);
    if (next) ({ value: current, history } = next);
  }
  expect({ current, history }).toEqual({ current: r1, history: { past: [r0], future: [r2] } });
  expect(recordTrim(history, r1, r3)).toEqual({ past: [r0, r1], future: [] });
  expect(undoTrim({ past: [], future: [] }, r0)).toBeUndefined();
});

test('a stored history loses its broken steps and all but the last 50', () => {
  const past = Array.from({ length: 70 }, (_, start) => span(start, start + 10));
  // These come after the 70 good steps on purpose. If the list were shortened before it was
  // filtered, they would take six of the 50 places.
  const broken = [
    null,
    span(5, 5),
    span(0, 60.02),
    span(21590, 21600.1),
    { ...span(0, 50), cuts: spans([0, 51]) },
    { ...span(0, 50), cuts: Array(301).fill(span(0, 0.1)) },
  ];
  expect(trimHistory({ past: [...past, ...broken], future: 'x' })).toEqual({ past: past.slice(-50), future: [] });
});

test('a collected range takes its own fields and cues, as copies', () => {
  const cue = (start: number, end: number) => ({ ...span(start, end), text: '말' });
  const project = {
    ...selection(10, 20),
    subtitleCues: [cue(5, 10), cue(9, 11), cue(20, 22)],
    title: '원본',
    headline: '',
  };
  const clip = manualClipSelection(project, 60);
  // The cues that merely touch the range at 10 or 20 are left out. The one from 9 to 11 overlaps
  // it and keeps its own times, uncut.
  expect(clip).toEqual({ ...look, ...span(10, 20), headline: '', subtitleCues: [cue(9, 11)] });
  expect(clip.subtitleCues?.[0]).not.toBe(project.subtitleCues[1]);
  expect(() => manualClipSelection({ ...project, cuts: spans([9, 12]) }, 60)).toThrow('무음 정리 구간');

  const ten = Array.from({ length: 10 }, (_, index) => selection(index, index + 5));
  expect(() => addManualSelection(ten, selection(50, 55))).toThrow('10개 구간까지');
  // A tenth of a millisecond and another id don't make it a new range.
  expect(() => addManualSelection([selection(0, 5)], selection(0.0001, 5, { selectionId: 'b' }))).toThrow('이미 담은');
});

test('collected ranges become a job', () => {
  // Ids are handed out in order, so the clips must ask for theirs before the job does.
  const ids = ['a', 'b', 'job'];
  const batch = createManualBatch(
    [selection(0, 10, { subtitleLanguage: 'en-ko' }), selection(20, 50, { cuts: spans([20, 45]) })],
    {
      duration: 60,
      name: '여행',
      now: 7,
      id: () => ids.shift() ?? '',
    },
  );
  // The 25 is what the second selection keeps, 20 to 45, not the 30 s that it spans.
  expect(batch).toMatchObject({
    id: 'job',
    name: '직접 선택 · 여행',
    requestedCount: 2,
    requestedLength: 25,
    aiLanguage: 'auto',
  });
  expect(batch.clips).toMatchObject([
    { id: 'a', title: '직접 선택 1 · 여행', subtitleLanguage: 'original', status: 'waiting' },
    { id: 'b', title: '직접 선택 2 · 여행' },
  ]);
  expect(() => createManualBatch([], { duration: 60 })).toThrow('1~10개');
  expect(() => createManualBatch([selection(0, 10)], { duration: 21601 })).toThrow('6시간 이하');
});

test('marks of ranges share a lane unless they overlap, and are wide enough for a finger', () => {
  const view = span(0, 90);
  // The third range starts where the first ends, so it goes back to lane 0.
  const { bands, lanes } = rangeBands(spans([10, 20], [15, 25], [20, 30]), undefined, 1, view);
  expect({ lanes, of: bands.map(band => band.lane) }).toEqual({ lanes: 2, of: [0, 1, 0] });
  expect(rangeBands([], span(1, 1.5), -1, view).bands).toMatchObject([{ index: -1, width: 9.375, active: true }]);
  // One second at the very end is widened too, so its mark has to shift left to finish at 100
  // percent.
  const [last] = rangeBands(spans([89, 90]), undefined, -1, view).bands;
  expect((last?.left ?? 0) + (last?.width ?? 0)).toBeCloseTo(100);
  // The range that is being edited stands in for its entry.
  expect(rangeBands(spans([0, 9], [9, 18]), span(45, 90), 0, view).bands).toMatchObject([{ index: 0, left: 50 }, {}]);
  expect(allRangesView([], span(100, 102), 600)).toEqual(span(96, 106));
});

test('the next range lies in free time', () => {
  // The second between 20 and 21 is too short for 10 s, so the new range follows the last one, a
  // second after its end.
  expect(nextRange(spans([10, 20], [21, 40]), span(10, 20), 100)).toEqual(span(41, 51));
  expect(nextRange(spans([85, 95]), span(85, 95), 100)).toEqual(span(0, 10));
  // The range from 10 to 20 lies inside the first. Taking its end for the end of what is occupied
  // would make 20 to 50 look free.
  expect(() => nextRange(spans([0, 50], [10, 20], [55, 65]), span(55, 65), 70)).toThrow('빈 시간이 없어요');
});

test('a preview plays what is kept', () => {
  const clip = { ...span(0, 90), cuts: spans([0, 30], [40, 60]) };
  expect(previewSteps([clip], 100)).toEqual([
    { ...span(0, 30), index: 0, clip },
    { ...span(40, 60), index: 0, clip },
  ]);
  expect(() => previewSteps([span(0, 61)], 100)).toThrow('미리 볼 구간을 확인');
  expect(() => previewSteps([{ ...span(0, 9), cuts: spans([0, 5], [10, 12]) }], 100)).toThrow('무음 정리 구간');
  expect(() => previewSteps([], 100)).toThrow('먼저 추가');
});

test('a removed range comes back to its place, once', () => {
  const list = [selection(0, 5), selection(10, 15), selection(20, 25)];
  const { items, removed } = removeQueuedRange(list, 1);
  expect(restoreQueuedRange(items, removed)).toEqual({ items: list, index: 1 });
  // The old index 1 is held to the length of the list, which is empty here.
  expect(restoreQueuedRange([], removed).index).toBe(0);
  expect(() => restoreQueuedRange(list, removed)).toThrow('이미 되살린');
  expect(() => restoreQueuedRange(items, undefined)).toThrow('되살릴 구간이 없어요');
  expect(() => removeQueuedRange(list, 3)).toThrow('먼저 선택');
});

test('a short may be a hundredth too long, wherever it lies in the source', () => {
  // The subtraction can leave a rounding error above 60.01, which the limit has to absorb.
  expect([70.01 - 10, 70.02 - 10].map(fitsOneShort)).toEqual([true, false]);
});
