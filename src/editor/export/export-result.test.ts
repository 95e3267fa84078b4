/*
 * Works the result sheet the way a creator does, then checks the project, the sheet and the calls
 * made on the editor. `openSheet` shows an output made from the project as it stands, so a sheet
 * starts up to date unless a test says otherwise. `press` and `type` look up the matching rows of
 * the exported tables and run them directly, without an event, so a test can await what a click
 * started. The project `editor.p` is the state they share: fields write into it, and the sheet is
 * judged against it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { captionVisualAtTime } from '../../language/captions';
import type { EditorOutput } from '../../model/editor-output';
import { testCard } from '../../recommend/testing';
import { cardToClip } from '../cards/apply-card';
import { cardCallbacks } from '../cards/card-callbacks';
import type { Editable, EditorContext } from '../core/context';
import type { EditorState } from '../core/state';
import { copyTargets } from '../headlines/copy-targets';
import { testEditor } from '../testing';
import { exportResult, exportResultClicks } from './export-result';
import { newEditorOutput } from './output-data';
import { quickEditFields, quickRangeFields } from './quick-edit';

beforeEach(() => {
  // A browser saves by a download.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => undefined);
});
// Takes the spies off the prototypes, which all tests here share.
afterEach(() => vi.restoreAllMocks());

/**
 * `output` is taken out of the second argument because it overrides the video's record, while the
 * rest goes into the editor's context.
 */
function openSheet(
  project: Partial<Editable> = {},
  { output, ...more }: Partial<EditorContext> & { output?: Partial<EditorOutput> } = {},
): EditorState {
  const editor = testEditor(project);
  Object.assign(editor, exportResult(editor));
  // The context has to be complete before the sheet is shown, as rows such as the one for
  // `onOutput` are left out where their callback is missing.
  Object.assign(editor.context, more);
  const file = new Blob(['film'], { type: 'video/webm' });
  editor.showExportResult({ ...newEditorOutput(editor.p, editor.exportOwner, file, '바다.webm', 12.3), ...output });
  return editor;
}

/**
 * Runs the first row whose attribute the control carries. A row without a `word` takes any value,
 * such as `start:0.5`, and gets that value to work with. The result is handed back so that a
 * promise can be awaited.
 */
function press(editor: EditorState, selector: string): unknown {
  const control = editor.find(selector);
  if (!control) throw new Error(`The sheet has no ${selector}.`);
  const row = exportResultClicks.find(({ attribute, word }) => {
    const value = control.getAttribute(attribute);
    return value !== null && (word === undefined || word === value);
  });
  return row?.run(editor, control.getAttribute(row.attribute) ?? '', control);
}

function type(editor: EditorState, id: string, value: string): void {
  const field = editor.find<HTMLInputElement>(`#export-quick-${id}`);
  if (!field) throw new Error(`The sheet has no field ${id}.`);
  field.value = value;
  // Setting `value` fires no event, so the rows are run by hand, from both tables and each one
  // that matches.
  for (const row of [...quickEditFields, ...quickRangeFields]) if (field.matches(row.field)) row.run(editor, field);
}

test('typing a headline leaves range, cuts and translation alone', () => {
  const cuts = [
    { start: 12.34, end: 20 },
    { start: 50, end: 82.3 },
  ];
  const displayTranslation = { target: 'original' } as const;
  const editor = openSheet({ start: 12.34, end: 82.3, cuts, displayTranslation }, { onOutput: vi.fn() });
  const note = editor.find('#export-quick-dirty');
  // This row is the counterpart of the note: while the note says that something changed, the video
  // can't be handed on.
  const goOn = editor.find<HTMLButtonElement>('[data-edit="workflow-export"]');
  // What the fields show is no change: neither the sample headline nor the rounded range.
  expect(editor.applyExportQuickEdits({ notifyError: true })).toBe(true);
  expect([note?.hidden, goOn?.disabled]).toEqual([true, false]);

  type(editor, 'headline', '새 제목');
  expect(editor.p).toMatchObject({ headline: '새 제목', start: 12.34, end: 82.3, cuts, displayTranslation });
  // A text must not open a trim step, or undoing it would go back to a range that never changed.
  expect(editor.beginTrimEdit).not.toHaveBeenCalled();
  expect([note?.hidden, goOn?.disabled]).toEqual([false, true]);
});

test('what is typed for a joined short shows over all of it, and the texts of its parts can be chosen again', () => {
  const part = (start: number) => ({
    ...{ recIndex: 0, label: '', start, end: start + 5, headline: `제목 ${start}` },
    ...{ reinterpretationNote: `해설 ${start}`, showReinterpretation: true },
  });
  const project = { headline: '제목 0', reinterpretationNote: '모두의 해설', segmentCopy: [part(0), part(5)] };
  // The parts run from 0 to 5 and from 5 to 10, so 2 and 7 look into one each. Two equal answers
  // mean that a text holds for the whole short.
  const shownIn = ({ p }: EditorState) =>
    [2, 7].map(time => {
      // A missing `showReinterpretation` counts as shown; only an explicit false hides the note.
      const { headline, reinterpretationNote, showReinterpretation } = captionVisualAtTime(p, time);
      return [headline, showReinterpretation !== false && reinterpretationNote];
    });
  // The text that wasn't typed comes from the project too: after a new note the second part reads
  // '제목 0' and no longer its own '제목 5'.
  for (const [field, text, shown] of [
    ['headline', '한 제목', ['한 제목', '모두의 해설']],
    ['reinterpretation', '한 해설', ['제목 0', '한 해설']],
  ] as const) {
    // Each round gets its own copy, so that `project` still holds the old part texts for the
    // comparison below.
    const editor = openSheet(structuredClone(project));
    // Starting from the second part shows that typing here moves the choice to the shared texts.
    editor.activeCopyTarget = 'seg:1';
    type(editor, field, text);
    expect(shownIn(editor)).toEqual([shown, shown]);
    expect(editor.activeCopyTarget).toBe('shared');
    expect(editor.p.segmentCopy).toEqual(project.segmentCopy);
  }

  // Switching the note off is no typed text, so both parts keep their own headlines.
  const silent = openSheet(structuredClone(project));
  silent.find('#export-quick-reinterp-on')?.click();
  silent.applyExportQuickEdits();
  expect(shownIn(silent)).toEqual([
    ['제목 0', false],
    ['제목 5', false],
  ]);
});

test('what is typed for the film of a collected range stays with that range', () => {
  const card = testCard(0, 10, { headline: '카드 제목' });
  const next = testCard(20, 30, { headline: '다음 제목' });
  const editor = openSheet();
  const range = { ...editor.p, selectionId: 'a' };
  const clip = { ...copyTargets(editor), ...cardToClip(editor) };
  // The real calls for texts and cards replace those of the test editor, since the test is about
  // how they work together. The collected range is the active one, and both cards are in the list.
  Object.assign(editor, clip, { waveRecommendations: [card, next], manualSelections: [range], activeManualIndex: 0 });
  type(editor, 'headline', '새 제목');
  // Playing the other card loads its texts into the project, so the typed headline survives only
  // if it was stored with the range.
  cardCallbacks(editor).onPreviewRecommendation(1, next, [1]);
  expect(editor.p.headline).toBe('다음 제목');
  // Its card plays beside it now, and still shares its texts.
  cardCallbacks(editor).onPreviewRecommendation(0, card, [0]);
  // -1 means that no collected range is active, yet the typed headline comes back with the card.
  expect([editor.activeManualIndex, editor.p.headline]).toEqual([-1, '새 제목']);
  type(editor, 'headline', '더 나은 제목');
  expect(editor.manualSelections[0]?.headline).toBe('더 나은 제목');
});

test('what is typed for a card’s short outlives its ▶, and what is typed for another short leaves the card alone', async () => {
  const card = testCard(0, 10, { headline: '카드 제목', headlineEdited: true });
  const typed = { headline: '새 제목', reinterpretationNote: '새 해설', showReinterpretation: false };
  const typedFor = (project: Partial<Editable>, state: Partial<EditorState> = {}) => {
    // The first card is a copy, so `card` keeps its old texts and can be compared with at the end.
    const editor = Object.assign(openSheet(project), { waveRecommendations: [{ ...card }, testCard(20, 30)] }, state);
    type(editor, 'headline', typed.headline);
    type(editor, 'reinterpretation', typed.reinterpretationNote);
    editor.find('#export-quick-reinterp-on')?.click();
    editor.applyExportQuickEdits();
    return editor;
  };
  const editor = typedFor({});
  // Playing loads the card's texts into the project again. The `card` handed over still has the
  // old headline, so the typed one can only come from what the editor keeps.
  const play = () => cardCallbacks(Object.assign(editor, cardToClip(editor))).onPreviewRecommendation(0, card, [0]);
  play();
  expect(editor.p).toMatchObject(typed);
  // Made longer than its card, the clip is still the card's.
  type(editor, 'end', '11');
  type(editor, 'headline', '더 나은 제목');
  play();
  expect(editor.p).toMatchObject({ end: 10, headline: '더 나은 제목' });
  // The recommendation writes straight into the project, past the fields, and has to reach the
  // card all the same.
  vi.mocked(editor.runAiTitleRecommendation).mockImplementation(async () => {
    editor.p.headline = '추천 제목';
  });
  await press(editor, '[data-export-headline="rerec"]');
  play();
  expect(editor.p.headline).toBe('추천 제목');

  // One short is joined from two cards, the other is made while two cards are selected. In both
  // cases the typed texts belong to the whole, so the first card must stay as it was.
  const others = [
    typedFor({ end: 30, cuts: [card, testCard(20, 30)], joinedAt: [10] }),
    typedFor({}, { selectedWaveRecs: [0, 1] }),
  ];
  for (const { waveRecommendations } of others) expect(waveRecommendations[0]).toEqual(card);
});

test('a typed range is one undoable step, and one that can not be taken keeps the old one', () => {
  const editor = openSheet({ start: 12.34, end: 40, cuts: [{ start: 13, end: 14 }] });
  // An empty field is no number, and 12.3 is what the field already shows for 12.34, so neither is
  // a change of the range.
  type(editor, 'start', '');
  type(editor, 'start', '12.3');
  expect(editor.beginTrimEdit).not.toHaveBeenCalled();
  // From 12.34 to 12.5 is less than half a second, so the old end stays. The caption typed next is
  // taken nevertheless, and the complaint comes only when it is asked for.
  type(editor, 'end', '12.5');
  type(editor, 'caption', '파도');
  expect(editor.p).toMatchObject({ start: 12.34, end: 40, caption: '파도' });
  expect(editor.applyExportQuickEdits({ notifyError: true })).toBe(false);
  expect(editor.toast).toHaveBeenCalledExactlyOnceWith('구간은 0.5초 이상 60초 이내로 설정해주세요.');

  type(editor, 'end', '30');
  expect(editor.p).toMatchObject({ start: 12.34, end: 30, cuts: [{ start: 13, end: 14 }] });
  expect(editor.finishTrimEdit).toHaveBeenCalledOnce();

  // A step counts from the tenth that is shown: 12.3 + 0.5 = 12.8, not 12.84.
  press(editor, '[data-export-step="start:0.5"]');
  expect(editor.p).toMatchObject({ start: 12.8, end: 30 });
  type(editor, 'end', '13.4');
  // The end goes from 13.4 to 12.9, only 0.1 behind the start at 12.8. The start gives way to
  // 12.4, which keeps the shortest length of 0.5.
  press(editor, '[data-export-step="end:-0.5"]');
  expect(editor.p).toMatchObject({ start: 12.4, end: 12.9 });
});

test('an edge that moves brings nothing back that was cut out', () => {
  const cuts = [
    { start: 10, end: 20 },
    { start: 23.1, end: 39.5 },
  ];
  const editor = openSheet({ start: 10, end: 39.5, cuts });
  const length = () => editor.find('#export-quick-len')?.textContent;
  // What counts is what is played: 10 seconds and 16.4 seconds, without the gap from 20 to 23.1.
  expect(length()).toBe('26.4초');
  press(editor, '[data-export-step="end:0.5"]');
  // The last part grows along with the end of the range, and the gap before it stays cut out.
  expect(editor.p.cuts).toEqual([cuts[0], { start: 23.1, end: 40 }]);
  expect(length()).toBe('26.9초');
  press(editor, '[data-export-step="end:-0.5"]');
  expect(editor.p).toMatchObject({ start: 10, end: 39.5, cuts });

  // Of parts that lie far apart only what is played counts.
  const parts = [
    { start: 0, end: 5 },
    { start: 90, end: 95 },
  ];
  // The range spans 95 seconds but plays 10, so the limit of 60 doesn't stop the step. The
  // duration of 300 leaves room behind the old end.
  const joined = Object.assign(openSheet({ start: 0, end: 95, cuts: parts }), { duration: 300 });
  press(joined, '[data-export-step="end:0.5"]');
  expect(joined.p.end).toBe(95.5);
});

test('saving shows how far it is, and a failure stays on the sheet', async () => {
  const onExportSaved = vi.fn();
  const editor = openSheet({}, { onExportSaved, onSavedVideos: vi.fn() });
  const button = editor.find<HTMLButtonElement>('.pair [data-edit="save-export"]');
  const status = editor.find('#export-save-status');
  // Storing fails as it does on a full disk, while the download goes its own way.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No space left.', 'QuotaExceededError');
  });
  await press(editor, '[data-edit="save-export"]');
  expect(status?.dataset.state).toBe('error');
  // The file itself went to the creator.
  expect(status?.textContent).toContain('다운로드를 시작했어요');
  full.mockRestore();

  // Not awaited yet, because the label in between is there only while the save is under way.
  const save = press(editor, '[data-edit="save-export"]');
  expect(button).toMatchObject({ textContent: '저장 중…', disabled: true });
  await save;
  expect(button).toMatchObject({ textContent: '저장 완료', disabled: true });
  expect(status?.dataset.state).toBe('saved');
  expect(editor.recentExport).toMatchObject({ saved: true, linked: true });
  // Once for two presses: the attempt that failed to store its record reported nothing.
  expect(onExportSaved).toHaveBeenCalledOnce();
  expect(editor.find('[data-edit="show-saved-videos"]')?.hidden).toBe(false);
});

test('an output that was saved but not recorded offers only that', () => {
  // `saved` without `linked` means that the file is out but its record is missing.
  const editor = openSheet({}, { output: { saved: true } });
  expect(editor.find('.pair [data-edit="save-export"]')?.textContent).toBe('저장 기록 다시 저장');
});

test('a video that was cut short says so', () => {
  const editor = openSheet({}, { output: { cutShort: true } });
  expect(editor.find('.export-watch')?.textContent).toContain('앞부분 12.3초만 담겼어요');
  expect(editor.find('h2')?.textContent).not.toContain('완성됐어요');
});

test('keys stay in the sheet, and go on at the main button after it', () => {
  const editor = openSheet();
  const button = editor.find<HTMLButtonElement>('[data-edit="export"]');
  // A disabled button takes no focus, so the last expectation could not be met with the attribute
  // in place.
  button?.removeAttribute('disabled');
  editor.dialog.showModal();
  // The button lies under the sheet, which has to keep the focus from getting there.
  button?.focus();
  expect(document.activeElement).not.toBe(button);
  press(editor, '[data-edit="done-export"]');
  expect(document.activeElement).toBe(button);
});

test('a jump leads to the place of the edit and leaves the way back', () => {
  const editor = openSheet();
  // Read before the jump, since leaving the sheet clears it. That the address can't be fetched
  // afterwards shows that it was revoked.
  const { exportURL = '' } = editor;
  press(editor, '[data-export-jump="bgm-upload"]');
  expect(editor).toMatchObject({
    tab: 'trim',
    bgmCollapsed: false,
    bgmCategory: 'custom',
    jumpedFromExportResult: true,
  });
  expect(editor.find('.export-overlay')).toBeNull();
  return expect(fetch(exportURL)).rejects.toThrow();
});

test('the video is handed on only by an editor that has closed, and only while it is up to date', async () => {
  const onOutput = vi.fn();
  const editor = openSheet({}, { onOutput });
  // This `close` doesn't end the editor, as when its project can't be stored, so the video stays
  // here.
  await press(editor, '[data-edit="workflow-export"]');
  expect(onOutput).not.toHaveBeenCalled();

  // From here on closing succeeds, which the sheet recognises by the aborted signal.
  editor.close = vi.fn(async () => editor.abort.abort());
  editor.p.headline = '새 제목';
  await press(editor, '[data-edit="workflow-export"]');
  expect(editor.close).not.toHaveBeenCalled();
  // With the old value back the project equals the snapshot again, and the same video may go on.
  editor.p.headline = undefined;
  await press(editor, '[data-edit="workflow-export"]');
  expect(onOutput).toHaveBeenCalledExactlyOnceWith(expect.any(Blob), '바다.webm', {
    ...editor.exportRecord?.snapshot,
    exportId: editor.exportRecord?.media?.id,
    record: { tool: 'editor', id: editor.exportRecord?.id },
  });
});

test('a change of the rights panel reaches project and fields, also when it can not be stored now', async () => {
  const editor = openSheet({}, { sourceMeta: () => ({ title: '우산 고치는 법' }) });
  // The project can't be stored, but the change has to be in `p` and in the fields before that is
  // known, and the creator is told once.
  editor.persist = vi.fn(() => Promise.reject(new Error('저장 공간이 부족해요.')));
  await press(editor, '[data-edit="monetization-script-gen"]');
  expect(editor.p.headline).toContain('우산');
  expect(editor.p.subtitleCues?.[0]).toMatchObject({ source: 'commentary' });
  expect(editor.find<HTMLInputElement>('#export-quick-headline')?.value).toBe(editor.p.headline);
  expect(editor.find('#export-quick-autosub')).not.toBeNull();
  expect(editor.toast).toHaveBeenCalledExactlyOnceWith('저장 공간이 부족해요.');
});
