/*
 * Checks what a trim edit records and what undo and redo bring back: range, cuts, subtitles, texts
 * and the chosen collected range. Editors come from `trimming`, which puts the real session
 * methods on a test editor, and ranges go in through `rangeCallbacks`, as the trimmer reports
 * them. An edit has to sit between `beginTrimEdit`, which takes the snapshot, and
 * `finishTrimEdit`, which compares the project with it and records a step. The assertions then
 * read the project `p`, the history or the cards of that same editor.
 */
import { expect, test, vi } from 'vitest';
import type { EditingFields, KeptSegment, ManualSelection } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { cardToClip } from '../cards/apply-card';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { testEditor } from '../testing';
import { manualRanges } from './manual-ranges';
import { trimSession } from './trim-session';

const cue = (start: number, end: number, text: string) => ({ start, end, text });
const spans = (...times: [number, number][]): KeptSegment[] => times.map(([start, end]) => ({ start, end }));
const look: Omit<EditingFields, 'start' | 'end'> = { caption: '', style: 'layout-dark', ratio: '9:16', fit: 'cover' };
/**
 * `more` is spread after the look and the times, so a range can override them, but not its
 * `selectionId`.
 */
const collected = (selectionId: string, start: number, end: number, more: Partial<ManualSelection> = {}) => ({
  ...look,
  start,
  end,
  ...more,
  selectionId,
});

/** An editor that trims for real. */
function trimming(project: Partial<Editable> = {}, state: Partial<EditorState> = {}): EditorState {
  const editor = testEditor(project, state);
  // Every factory gets the same editor that its methods are then put on, so what one method
  // writes, such as `trimBefore` or `activeManualIndex`, is there for the next.
  return Object.assign(editor, trimSession(editor), manualRanges(editor), cardToClip(editor));
}

/**
 * One whole gesture on the range. Without `cuts`, the present cuts are fitted to the new range;
 * cuts that are passed replace them and end `autoSilence`.
 */
function edit(editor: EditorState, start: number, end: number, cuts?: KeptSegment[] | null): void {
  editor.beginTrimEdit();
  editor.rangeCallbacks.onChange({ start, end }, start, cuts);
  editor.finishTrimEdit();
}

const rangeOf = ({ p: { start, end, cuts } }: EditorState) => (cuts ? { start, end, cuts } : { start, end });

test('steps are taken back and again, and a new one ends the way forward', () => {
  const editor = trimming();
  const ends = () => [editor.history.past, editor.history.future].map(steps => steps.map(({ end }) => end));
  edit(editor, 0, 20);
  // The same range again adds no step, so 20 stands only once in the past.
  edit(editor, 0, 20);
  edit(editor, 0, 30);
  editor.restoreTrimEdit('undo');
  editor.restoreTrimEdit('undo');
  editor.restoreTrimEdit('redo');
  // Two undos lead from 30 over 20 to 10, and the redo goes back up to 20: 10 lies behind it and
  // 30 ahead.
  expect([editor.p.end, ...ends()]).toEqual([20, [10], [30]]);
  edit(editor, 0, 40);
  expect(ends()).toEqual([[10, 20], []]);
  expect(editor.p.trimHistory).toEqual(editor.history);

  // With a finger still on the range, its edit is the step that is taken back.
  editor.beginTrimEdit();
  editor.rangeCallbacks.onChange({ start: 0, end: 50 }, 0);
  editor.restoreTrimEdit('undo');
  // The undo has already recorded 40 and cleared `trimBefore`, so this late finish returns at once
  // and leaves 50 as the step ahead.
  editor.finishTrimEdit();
  expect([editor.p.end, ...ends()]).toEqual([40, [10, 20], [50]]);
});

test('parts that touch stay two when an edge of their short moves', () => {
  // Nothing is missing between the parts, so only `joinedAt` tells the seam at 20 from one
  // unbroken run of 10–30.
  const editor = trimming({ start: 10, end: 30, cuts: spans([10, 20], [20, 30]), joinedAt: [20] });
  edit(editor, 9, 30);
  edit(editor, 9, 31);
  expect(editor.p).toMatchObject({ cuts: spans([9, 20], [20, 31]), joinedAt: [20] });
});

test('a joined short that gave way to a card comes back with its parts', () => {
  const cuts = spans([0, 4], [20, 24]);
  const editor = trimming({ start: 0, end: 24, cuts, joinedAt: [4] });
  const card = { start: 2, end: 30, cuts: spans([2, 5], [8, 30]), cues: [] } as unknown as Recommendation;
  // The card empties `joinedAt` too. A snapshot without it would make undo keep the present, empty
  // list while the old cuts return.
  trimStep(editor, () => editor.applyCard(card));
  expect(editor.p).toMatchObject({ cuts: card.cuts, joinedAt: [] });
  editor.restoreTrimEdit('undo');
  expect(editor.p).toMatchObject({ cuts, joinedAt: [4] });
});

test('undo goes back to the collected range that was trimmed, with all that belongs to it', () => {
  const ranges = [
    collected('a', 0, 10, { headline: 'A의 제목', videoScale: 1.2 }),
    collected('b', 20, 30, { headline: 'B의 제목', cuts: spans([20, 24], [26, 30]) }),
  ];
  const editor = trimming({ manualSelections: ranges, manualSelectionId: 'a' }, { manualSelections: ranges });
  editor.activeManualIndex = 0;
  // The project holds the fields of the active range itself and names it by `manualSelectionId`;
  // `selectionId` belongs to the entries of the list.
  Object.assign(editor.p, ranges[0], { selectionId: undefined });
  edit(editor, 0, 15);
  editor.selectManualRange(1);
  // B has no scale of its own, so the 1.2 of A must not linger in the project.
  expect(editor.p).toMatchObject({ start: 20, headline: 'B의 제목', videoScale: undefined });
  editor.p.headline = 'B의 새 제목';

  // The step belongs to A while B is active. Restoring stores B first, with its new headline, then
  // loads A and only then applies the old times.
  editor.restoreTrimEdit('undo');
  expect(editor.p).toMatchObject({ start: 0, end: 10, cuts: undefined, headline: 'A의 제목', videoScale: 1.2 });
  expect(editor.activeManualIndex).toBe(0);
  expect(editor.manualSelections).toMatchObject([{ end: 10 }, { start: 20, headline: 'B의 새 제목' }]);
  editor.restoreTrimEdit('redo');
  expect(editor.manualSelections).toMatchObject([{ end: 15, headline: 'A의 제목' }, { start: 20 }]);
});

test('a step that ends after the source is refused, unless only its times were rounded', () => {
  const step = (end: number) => ({ past: [{ start: 0, end }], future: [] });
  const editor = trimming({ end: 5 }, { duration: 12.37, history: step(100) });
  editor.restoreTrimEdit('undo');
  expect(editor.toast).toHaveBeenCalledWith('이 원본에서 이전 구간을 복원할 수 없어요.');
  // A refusal comes before the history is replaced, so the step isn't used up.
  expect([editor.p.end, editor.history]).toEqual([5, step(100)]);
  // With 12.37 seconds of source and a tolerance of 0.1, ends up to 12.47 are accepted and then
  // clamped to 12.37.
  editor.history = step(12.4);
  editor.restoreTrimEdit('undo');
  expect(editor.p.end).toBe(12.37);
});

test('undo brings back corrected subtitles, also in the card of the range', () => {
  const lines = [cue(0, 4, '첫 줄'), cue(4, 10, '둘째 줄')];
  const card = { start: 0, end: 10, label: '추천 1', headline: '', summary: '', cues: lines } as Recommendation;
  const corrected = [cue(0, 4, '고친 줄'), cue(4, 10, '둘째 줄')];
  const project = { subtitleCues: corrected, autoSubtitles: true, _subtitlesUserEdited: true };
  const editor = trimming(project, { waveRecommendations: [card] });
  editor.keepCuesInCard();
  editor.beginTrimEdit();
  editor.rangeCallbacks.onChange({ start: 4, end: 10 }, 4);
  editor.p.subtitleCues = corrected.slice(1);
  editor.finishTrimEdit();
  // The redo in between returns to 4–10, where the first line isn't heard; the last undo shows
  // that it isn't lost by that.
  for (const direction of ['undo', 'redo', 'undo'] as const) editor.restoreTrimEdit(direction);
  expect(editor.p.subtitleCues).toEqual(corrected);
  expect(card.cues).toEqual(corrected);
});

test('lines that were typed after a cut aren’t taken back with it', () => {
  const typed = [cue(0, 10, '고친 줄')];
  const editor = trimming({ subtitleCues: [cue(0, 10, '첫 줄')], autoSubtitles: true });
  const state = () => [editor.p.end, editor.p.subtitleCues?.[0]?.text];
  edit(editor, 0, 8);
  // No edit surrounds this typing. Restoring finds it by comparing with `trimAfter`: only the
  // lines differ, so they become a step of their own, and the first undo leaves the end at 8.
  editor.p.subtitleCues = typed;
  editor.restoreTrimEdit('undo');
  expect(state()).toEqual([8, '첫 줄']);
  editor.restoreTrimEdit('redo');
  expect(state()).toEqual([8, '고친 줄']);
  edit(editor, 0, 6);
  editor.restoreTrimEdit('undo');
  expect(state()).toEqual([8, '고친 줄']);
});

test('a step that writes subtitles and texts is taken back whole; what was typed since stays', () => {
  const before = {
    headline: '내 제목',
    caption: '내 자막',
    reinterpretationNote: '내 해설',
    reinterpretationEdited: true,
  };
  const editor = trimming(before);
  trimStep(editor, () => {
    const script = { headline: '대본 제목', caption: '', subtitleCues: [cue(0, 4, '해설')], autoSubtitles: true };
    Object.assign(editor.p, script);
  });
  // The step didn't change the note, so undo has no older text for it, unlike the headline and the
  // caption.
  editor.p.reinterpretationNote = '새 해설';
  editor.restoreTrimEdit('undo');
  expect(editor.p).toMatchObject({
    ...before,
    reinterpretationNote: '새 해설',
    subtitleCues: [],
    autoSubtitles: false,
  });
  editor.restoreTrimEdit('redo');
  expect(editor.p).toMatchObject({ headline: '대본 제목', subtitleCues: [{ text: '해설' }], autoSubtitles: true });
});

test('subtitles that came after a step reach over its range when it is taken back', () => {
  const speech = [cue(0, 4, '하나'), cue(5, 9, '둘')];
  const editor = trimming();
  edit(editor, 0, 4);
  Object.assign(editor, { editorTranscript: speech });
  // The subtitles cover only the present 0–4. Undo widens the range to 0–10, so the line at 5–9
  // has to come from the transcript.
  Object.assign(editor.p, { subtitleCues: speech.slice(0, 1), autoSubtitles: true });
  editor.restoreTrimEdit('undo');
  expect(editor.p.subtitleCues).toEqual(speech);
});

test.each([
  { name: 'drawn in and out in one go', moves: [7, 30], kept: spans([0, 5], [8, 30]) },
  { name: 'drawn in', moves: [20], kept: spans([0, 5], [8, 20]) },
  { name: 'drawn out', moves: [40], kept: spans([0, 5], [8, 40]) },
  { name: 'drawn in before the cut', moves: [5], kept: undefined },
])('a range that is $name keeps its cuts', ({ moves, kept }) => {
  const editor = trimming({ start: 0, end: 30, cuts: spans([0, 5], [8, 30]) });
  editor.beginTrimEdit();
  // Moves are fitted from the range as it was at the beginning of the edit, not from the move
  // before. An end at 7 lies in the gap of 5–8 and loses the second part, yet 30 brings it back.
  for (const end of moves) editor.rangeCallbacks.onChange({ start: 0, end }, end - 0.1);
  editor.finishTrimEdit();
  expect(editor.p.cuts).toEqual(kept);
});

test('cuts that were made for the pauses go with the range; cuts by hand stay', () => {
  const editor = trimming({ start: 0, end: 30, cuts: spans([0, 5], [8, 30]), autoSilence: true });
  edit(editor, 0, 30, spans([0, 5], [9, 30]));
  edit(editor, 0, 29);
  expect(editor.p.cuts).toEqual(spans([0, 5], [9, 29]));
  // With this mark the same cuts count as made for the pauses, so a moved edge drops them instead
  // of trimming the last part to 28.
  editor.p.autoSilence = true;
  edit(editor, 0, 28);
  expect(editor.p.cuts).toBeUndefined();
});

test.each([true, false])(
  'time that the range gains is subtitled, a subtitle that was taken out stays out (shown: %s)',
  autoSubtitles => {
    const editorTranscript = [
      cue(0, 3, '하나'),
      cue(3, 6, '둘'),
      cue(6, 9.9, '셋'),
      cue(10, 13, '넷'),
      cue(20, 25, '다섯'),
    ];
    // The line at 3–6 is taken out. The last one ends at 10 where the transcript has 9.9, and
    // mustn't be added twice when the range grows from 10.
    const subtitleCues = [cue(0, 3, '하나'), cue(6, 10, '셋')];
    const editor = trimming({ subtitleCues, autoSubtitles }, { editorTranscript });
    edit(editor, 0, 14);
    expect(editor.p.subtitleCues?.map(({ text }) => text)).toEqual(['하나', '셋', '넷']);
    // The edge now runs through the missing line at 3–6, and growing again from 5 must not bring
    // it back.
    edit(editor, 0, 5);
    edit(editor, 0, 14);
    expect(editor.p.subtitleCues?.map(({ text }) => text)).toEqual(['하나', '셋', '넷']);
    // The transcript has nothing in 40–50, so the line at 20–25 can only be added by the next
    // move.
    edit(editor, 40, 50);
    edit(editor, 19, 29);
    expect(editor.p.subtitleCues?.at(-1)?.text).toBe('다섯');
  },
);

test('nothing changes the range while it is exported or recognised', () => {
  for (const busy of [{ exporting: true }, { analyzing: true }]) {
    // A step waits in the past, so an undo that got through would set the end to 5, and the edit
    // would set it to 20.
    const editor = trimming({}, { ...busy, history: { past: [{ start: 0, end: 5 }], future: [] } });
    edit(editor, 0, 20);
    editor.restoreTrimEdit('undo');
    expect(rangeOf(editor)).toEqual({ start: 0, end: 10 });
  }
});

test('a reset can be taken back with the subtitles that were corrected', () => {
  const subtitleCues = [cue(0, 5, '고친 줄')];
  const editor = trimming({ subtitleCues, autoSubtitles: true, _subtitlesUserEdited: true });
  const card = { start: 0, end: 10, headline: '', cues: [cue(0, 5, '틀린 줄')] } as Partial<Recommendation>;
  editor.refreshRecommendations = vi.fn(() => [card as Recommendation]);
  // Clearing the cuts and resetting share one edit, so a single undo goes back past both. Its
  // snapshot has to be taken before the reset replaces the corrected lines.
  editor.beginTrimEdit();
  editor.rangeCallbacks.onChange({ start: 0, end: 10 }, 0, null);
  editor.rangeCallbacks.onResetRange({ start: 0, end: 10 });
  editor.finishTrimEdit();
  // Unless the reset has really replaced the line, the check after the undo would prove nothing.
  expect(editor.p.subtitleCues?.[0]?.text).toBe('틀린 줄');
  editor.restoreTrimEdit('undo');
  expect(editor.p.subtitleCues).toEqual(subtitleCues);
});
