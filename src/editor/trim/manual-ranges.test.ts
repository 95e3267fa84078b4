/*
 * Checks how ranges are collected, opened, removed, restored and played, with the real trim
 * session and range modules on a test editor. Most tests start from `collecting`, call one or two
 * actions and then compare the working copy `p` with the list `manualSelections`. Those two are
 * what can drift apart: an action first writes `p` back into the active range, and opening another
 * range then overwrites `p`.
 */
import { expect, test, vi } from 'vitest';
import type { EditingFields, ManualSelection } from '../../model/ranges';
import { linesHeard } from '../../timeline/kept-time';
import type { Editable } from '../core/context';
import { clipTotals, keptTotalLabel } from '../core/main-button';
import type { EditorState } from '../core/state';
import { testEditor } from '../testing';
import { manualRanges } from './manual-ranges';
import { trimSession } from './trim-session';

const look: Omit<EditingFields, 'start' | 'end'> = { caption: '', style: 'layout-dark', ratio: '9:16', fit: 'cover' };
/**
 * The id follows from the start, so ranges in one test need different starts.
 */
const collected = (start: number, end: number, more: Partial<ManualSelection> = {}): ManualSelection => ({
  ...look,
  start,
  end,
  selectionId: `id-${start}`,
  ...more,
});

/** An editor with these ranges; `active` is the one that the project edits. */
function collecting(ranges: ManualSelection[], active = -1, project: Partial<Editable> = {}): EditorState {
  // With `active` at -1 there is no such range, and the project keeps its own times. Otherwise the
  // range's id becomes the project's `manualSelectionId`, which ties the working copy to its entry
  // in the list.
  const { selectionId: manualSelectionId, ...range } = ranges[active] ?? {};
  const editor = testEditor(
    { ...range, manualSelectionId, manualSelections: ranges, ...project },
    { manualSelections: ranges, activeManualIndex: active, duration: 100 },
  );
  // The real modules replace the mocks of the same names; the other calls stay silent.
  return Object.assign(editor, trimSession(editor), manualRanges(editor));
}

const timesOf = (ranges: { start: number; end: number }[] = []) => ranges.map(({ start, end }) => [start, end]);

test('the present range is collected, and each addition goes on in free time', () => {
  // `cuts` lists the piece that remains, 10 to 15, so the notice speaks of 5.0 seconds though the
  // range spans 10.
  const editor = collecting([], -1, { start: 10, end: 20, headline: '제목', cuts: [{ start: 10, end: 15 }] });
  editor.addManualRange();
  expect(editor.toast).toHaveBeenLastCalledWith('1번 구간(5.0초)을 추가했어요 · 총 5.0초 (1개)');
  // Now a range is active, so this call adds the next free time instead: 10 s long again, from 21,
  // one second after the first ends. The cuts belong to the old times and don't come along, the
  // headline does.
  editor.addManualRange();
  expect(timesOf(editor.manualSelections)).toEqual([
    [10, 20],
    [21, 31],
  ]);
  expect(editor.p).toMatchObject({ start: 21, end: 31, cuts: undefined, headline: '제목' });
  expect(editor.p.manualSelectionId).toBe(editor.manualSelections[1]?.selectionId);
  expect(editor.p.manualSelections).toEqual(editor.manualSelections);
});

test('the next range has the lines that are said in it, also while a typed caption stands in their place', () => {
  const [first, second] = [
    { start: 11, end: 14, text: '하나' },
    { start: 22, end: 25, text: '둘' },
  ];
  // The project holds only the line of the first range. The one from 22 to 25 can come from
  // nowhere but the transcript set below.
  const own = { start: 10, end: 20, caption: '고정 자막', autoSubtitles: false, subtitleCues: [first] };
  const editor = collecting([], -1, own);
  editor.editorTranscript = [first, second];
  editor.addManualRange();
  editor.addManualRange();
  expect(editor.p).toMatchObject({ start: 21, autoSubtitles: false, subtitleCues: [{ text: '둘' }] });
});

test('a range that is opened brings nothing of the one before', () => {
  const blurBoxes = [{ id: 'b', x: 0, y: 0, w: 0.5, h: 0.5 }];
  const editor = collecting([collected(0, 10, { blurBoxes, hideSubtitles: true }), collected(20, 30)], 0, {
    autoSilence: true,
  });
  // Changed in the working copy only. Opening the second range must first write it back into the
  // first, which the last expectation looks for.
  editor.p.headline = '바꾼 제목';
  editor.selectManualRange(1);
  expect(editor.p).toMatchObject({ start: 20, blurBoxes: undefined, hideSubtitles: undefined, headline: undefined });
  expect(editor.p.autoSilence).toBeUndefined();
  expect(editor.manualSelections[0]).toMatchObject({ headline: '바꾼 제목', blurBoxes });
});

test('the clock and the labels of a joined short outlive a look at another of its ranges', () => {
  // The second range is stored with a clock mode of its own, `none`, which must not replace the
  // one set on the project.
  const editor = collecting([collected(0, 10), collected(20, 30, { clockMode: 'none' })], 0);
  const marks = { clockMode: 'between', showSegmentLevel: true, segmentLevelStyle: 'step' } as const;
  Object.assign(editor.p, marks);
  editor.selectManualRange(1);
  expect(editor.p).toMatchObject({ start: 20, ...marks });
  expect(keptTotalLabel(clipTotals(editor))).toBe('담은 2개 · 총 20.9초');
});

test('a range that was drawn in has its subtitles when it is drawn out again, also after another was edited', () => {
  const subtitleCues = [
    { start: 0, end: 4, text: '하나' },
    { start: 5, end: 9, text: '둘' },
  ];
  const editor = collecting([collected(0, 10, { subtitleCues, autoSubtitles: true }), collected(20, 30)], 0);
  // Drawn in to 4 s, the range no longer covers the line from 5 to 9. Writing back stores the
  // lines of the working copy whole, so that line is still there when the range is opened again.
  editor.p.end = 4;
  editor.selectManualRange(1);
  expect(editor.p.subtitleCues).toBeUndefined();
  editor.selectManualRange(0);
  expect([editor.p.end, editor.p.subtitleCues]).toEqual([4, subtitleCues]);
});

test.each([
  ['its transcript', true],
  ['its subtitles', false],
])('what a second range gains is subtitled too, where the source is known by %s', (_, hasTranscript) => {
  // Lines at 2, 12, 22 and 32 s. The second range is 11 to 21 and is drawn out to 36, so it gains
  // the last two and never holds the first.
  const lines = [2, 12, 22, 32].map(start => ({ start, end: start + 3, text: `${start}초` }));
  const editor = collecting([], -1, { autoSubtitles: true, subtitleCues: lines });
  if (hasTranscript) editor.editorTranscript = lines;
  editor.addManualRange();
  editor.addManualRange();
  const { start, end } = editor.p;
  // The change is framed by begin and finish, as a drag on the trimmer would be.
  editor.beginTrimEdit();
  editor.rangeCallbacks.onChange({ start, end: end + 15 }, start);
  editor.finishTrimEdit();
  const kept = linesHeard(editor.p.subtitleCues ?? [], [editor.p]);
  expect(kept.map(({ text }) => text)).toEqual(['12초', '22초', '32초']);
});

test('a range that is too long is neither stored nor left behind', () => {
  const editor = collecting([collected(0, 10), collected(20, 30)], 0);
  // From 0 to 70 is more than the 60 s allowed. The write-back refuses, so opening the other range
  // is given up: the working copy keeps 70 and the list its 10.
  editor.p.end = 70;
  expect(editor.syncActiveSelection()).toContain('0.1~60초');
  editor.selectManualRange(1);
  expect(editor.toast).toHaveBeenCalledWith(expect.stringContaining('0.1~60초'));
  expect([editor.activeManualIndex, editor.p.end, editor.manualSelections[0]?.end]).toEqual([0, 70, 10]);
});

// When the active range goes, the one that moves into its place opens, or the new last one if
// there is none. Removing index 1 of three opens the range at 40; removing index 2 opens the one
// at 20. Removing an earlier range only shifts the active index.
test.each([
  { name: 'the active one', active: 1, removed: 1, now: { active: 1, start: 40 } },
  { name: 'the last one, active', active: 2, removed: 2, now: { active: 1, start: 20 } },
  { name: 'one before the active one', active: 1, removed: 0, now: { active: 0, start: 20 } },
  { name: 'one while none is active', active: -1, removed: 0, now: { active: -1, start: 70 } },
])('removing $name', ({ active, removed, now }) => {
  const ranges = [collected(0, 10), collected(20, 30), collected(40, 50)];
  // Without an active range the project needs times of its own, here 70 to 80, which removing must
  // leave alone.
  const editor = collecting(ranges, active, active < 0 ? { start: 70, end: 80 } : {});
  editor.removeManualRange(removed);
  expect({ active: editor.activeManualIndex, start: editor.p.start }).toEqual(now);
  expect(editor.p.manualRangesEmpty).toBeUndefined();
  editor.restoreManualRange();
  expect(timesOf(editor.manualSelections)).toEqual(timesOf(ranges));
  // A restored range returns to its old place and is opened, whichever was active.
  expect(editor.activeManualIndex).toBe(removed);
});

// An empty list alone could also mean that nothing was collected yet; `manualRangesEmpty` marks
// that the last range was removed.
test('the only range leaves nothing to make until it is back', () => {
  const editor = collecting([collected(0, 10)], 0);
  editor.removeManualRange(0);
  expect(editor.p).toMatchObject({ manualRangesEmpty: true, manualSelections: [] });
  editor.restoreManualRange();
  expect(editor.p).toMatchObject({ manualRangesEmpty: undefined, lastRemovedManualSelection: undefined });
});

test('a range that was not collected is not lost when another is opened', () => {
  const loose = { start: 70, end: 80, headline: '내 제목', videoScale: 1.2 };
  const editor = collecting([collected(0, 10)], -1, loose);
  editor.selectManualRange(0);
  expect(editor.p.headline).toBeUndefined();
  // Opening the collected range replaced the loose one in `p`. The undo step brings back its look
  // along with its times, and no range is active again.
  editor.restoreTrimEdit('undo');
  expect(editor.p).toMatchObject(loose);
  expect(editor.activeManualIndex).toBe(-1);
  editor.restoreTrimEdit('redo');
  // Neither redo nor opening the range once more may slip the loose range into the list.
  editor.selectManualRange(0);
  expect(editor.p.headline).toBeUndefined();
  expect(timesOf(editor.manualSelections)).toEqual([[0, 10]]);
});

// Without an index all ranges play, with a number that one, and with null the working copy.
test.each([
  {
    index: undefined,
    steps: [
      [0, 5, 0],
      [20, 30, 1],
    ],
  },
  { index: 1, steps: [[20, 30, 1]] },
  { index: null, steps: [[0, 5, 0]] },
])('ranges are played: $index', ({ index, steps }) => {
  const editor = collecting([collected(0, 10), collected(20, 30)], 0);
  // The real `startRangePreview` hands its steps to this object, so they can be read from the
  // mock.
  editor.rangePreview = { active: false, start: vi.fn(), stop: vi.fn(), destroy: vi.fn() };
  // Set on the working copy only, yet it shows when all ranges play, because the active one is
  // written back first. The first range then plays 0 to 5 instead of 0 to 10.
  editor.p.cuts = [{ start: 0, end: 5 }];
  editor.previewManualRanges(index);
  const [played] = vi.mocked(editor.rangePreview.start).mock.calls[0] ?? [];
  expect(played?.map(step => [step.start, step.end, step.index])).toEqual(steps);
});
