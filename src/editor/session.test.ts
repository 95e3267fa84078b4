/*
 * Tests the life of an editor session: what a stored project becomes when it opens, when it is
 * stored, and the ways in which it may close. The rules for opening are checked on the plain
 * functions of the session data. Most of the rest opens a real dialog with `openEditor` and
 * watches the mocks of its context. A few cases put the real `sessionEnd` calls onto a test
 * editor, to set states that are hard to reach by hand.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Recommendation } from '../model/recommendation';
import type { SegmentCopyEntry } from '../model/segment-copy';
import { html, partOf } from '../shared/html';
import { shortSeconds } from '../timeline/short-length';
import { cutOutTrimRange } from '../timeline/trim-range';
import type { Editable, EditorContext } from './core/context';
import { newEditorOutput } from './export/output-data';
import { latestEditorOutput, storeEditorOutput } from './export/outputs';
import { openEditor } from './session';
import { openedProject, openedRanges, openedRecommending, openedTab } from './session-data';
import { sessionEnd } from './session-end';
import { testEditor } from './testing';

/** A link needs no source, so it can be edited at once. */
const link: Editable = {
  id: 'p1',
  kind: 'youtube',
  title: '링크',
  createdAt: 0,
  updatedAt: 0,
  start: 0,
  end: 10,
  caption: '',
  style: 'kinetic',
  ratio: '9:16',
  fit: 'cover',
};

/**
 * The spread stands before `save` and `onClose`, so these two are mocks in every context: a test's
 * own `save` is wrapped, and `onClose` can't be replaced.
 */
const contextWith = (more: Partial<EditorContext> = {}) => ({
  icon: () => html``,
  toast: vi.fn(),
  formatDuration: String,
  saved: true,
  ...more,
  save: vi.fn(more.save ?? (async (_project: Editable): Promise<unknown> => undefined)),
  onClose: vi.fn(),
});

const dialog = () => document.querySelector<HTMLDialogElement>('dialog#editor');
const button = (selector: string) => dialog()?.querySelector<HTMLButtonElement>(selector);

/** What the creator has changed since the editor opened: the title, in the record that `save` gets. */
async function openChanged(context: ReturnType<typeof contextWith>, project = link) {
  // The blank title is what makes the record differ. The context is copied but its mocks are
  // shared, so a test can look at the context it passed in.
  const session = await openEditor({ ...project, title: ' ' }, { ...context, saved: false });
  if (!session) throw new Error('The editor did not open.');
  return session;
}

beforeEach(() => {
  // The helpers find the editor by its id in the document, so one left by an earlier test would be
  // taken for the new one.
  dialog()?.remove();
});

/**
 * The cast is enough here because these tests depend on how many cards there are, not on what they
 * hold.
 */
const cards = (count: number) =>
  Array.from({ length: count }, () => ({ start: 0, end: 10, cues: [] }) as unknown as Recommendation);

test('a project opens with a template that exists, and without cards made for something else', () => {
  const open = (project: Partial<Editable>, context: Partial<EditorContext> = {}) =>
    openedProject({ ...link, recommendations: cards(3), ...project }, contextWith(context));
  // The template found for 'impact' has the id 'kinetic', and as it has a layout, the square ratio
  // gives way to 9:16.
  expect(open({ style: 'impact', ratio: '1:1' })).toMatchObject({ style: 'kinetic', ratio: '9:16' });
  expect(open({ style: 'gone' }).style).toBe(open({ style: 'kinetic' }).style);

  const keepsCards = (project: Partial<Editable>, context: Partial<EditorContext>) =>
    open(project, context).recommendations !== undefined;
  expect(keepsCards({ recommendKind: 'talk' }, { recommendKind: 'music' })).toBe(false);
  expect(keepsCards({ recommendKind: 'music' }, { recommendKind: 'music' })).toBe(true);
  // A project without a stored length counts as one of 26 seconds. Asking for 30 therefore
  // outdates its cards, asking for 26 doesn't. In the last case the lead-in comes from the project
  // itself, so nothing differs.
  expect(keepsCards({}, { musicTargetDuration: 30 })).toBe(false);
  expect(keepsCards({}, { musicTargetDuration: 26 })).toBe(true);
  expect(keepsCards({ musicPreRoll: 5 }, {})).toBe(true);
});

test('a short offers its own latest file, and only a project without one that of another short', async () => {
  const project = { ...link, id: 'week', kind: 'sample' } as const;
  const owner = { kind: 'project', projectId: project.id } as const;
  const long = `${'아주 긴 이름의 '.repeat(12)}화요일`;
  // The first file belongs to the range 0–10, the second to 20–30. `createdAt` is the index, so
  // the one with the long name is the latest.
  for (const [index, name] of ['월요일', long].entries()) {
    const made = { ...project, start: 20 * index, end: 20 * index + 10 };
    const output = newEditorOutput(made, owner, new Blob(['film']), `${name}.webm`, 10);
    await storeEditorOutput({ ...output, createdAt: index });
  }
  // The range 2–10 overlaps the first short, so its file is offered although the other is newer.
  // The range 40–48 meets neither: a finished short gets no offer, any other project gets the
  // latest file.
  for (const [start, isFinishedShort, offer] of [
    [2, true, '완성본 있음 · 월요일.webm'],
    [2, false, '완성본 있음 · 월요일.webm'],
    [40, true, undefined],
    [40, false, `완성본 있음 · ${long}.webm`],
  ] as const) {
    const session = await openEditor({ ...project, start, end: start + 8 }, contextWith({ isFinishedShort }));
    // The editor has asked before.
    await latestEditorOutput(owner);
    // An expected `undefined` would pass at the first poll, before the editor had its answer. The
    // wait above gives the lookup time to end.
    const offered = () => dialog()?.querySelector('.editor-recovery:not([hidden]) span')?.textContent;
    await expect.poll(offered).toBe(offer);
    const footer = dialog()?.querySelector('.editor-bottom');
    // Equal widths mean that nothing sticks out sideways, even with the name of more than a
    // hundred characters.
    expect(footer?.scrollWidth).toBe(footer?.clientWidth);
    await session?.close();
  }
});

test('a joined short of an earlier version gains no clock when a line of it is cut out', () => {
  const cuts = [
    { start: 0, end: 10 },
    { start: 20, end: 30 },
  ];
  const stored = { ...link, start: 0, end: 30, cuts, clockMode: 'between' as const, status: 'done' as const };
  // The stored project has no `joinedAt`. Opening notes the end of each part but the last, here
  // [10].
  const p = openedProject(stored, contextWith());
  expect(shortSeconds(p)).toBeCloseTo(shortSeconds(stored));
  const { cuts: kept } = cutOutTrimRange({ start: 4, end: 6 }, 60, cuts);
  // Cutting 4–6 leaves 0–4, 6–10 and 20–30, which is 18 seconds. There are two gaps now, but just
  // the one at 10 is a noted border, so 0.9 is added once and not twice.
  expect(shortSeconds({ ...p, cuts: kept })).toBeCloseTo(18 + 0.9);
});

test('stored ticks, ranges and tabs are taken as far as they still mean something', () => {
  const ticks = (selectedRecommendations: number[], count: number) =>
    openedRecommending({ ...link, selectedRecommendations, recommendations: cards(count) }, contextWith())
      .selectedWaveRecs;
  // With three cards, 7 and -1 point at nothing and 2 remains. Without cards there is no upper
  // bound, so 7 stays as well. When no tick is left, the first card is taken.
  expect([ticks([7, -1, 2], 3), ticks([7, -1, 2], 0), ticks([7], 3)]).toEqual([[2], [7, 2], [0]]);

  const segmentCopy = [0, 10].map(start => ({ start, end: start + 10, headline: '' }) as SegmentCopyEntry);
  const target = (selectedRecommendations: number[], segmentCopyMode?: 'shared') => {
    const joined = { segmentCopy, segmentCopyMode, recommendations: cards(3), selectedRecommendations };
    return openedRecommending({ ...link, ...joined }, contextWith()).activeCopyTarget;
  };
  // One tick leaves the choice to the segment texts: the first segment, or 'shared' when they are
  // stored so. Two ticks among several cards mean 'shared' before the segments are looked at.
  expect([target([0]), target([0], 'shared'), target([0, 1])]).toEqual(['seg:0', 'shared', 'shared']);

  const range = { ...link, start: 20, end: 30 };
  // Twelve equal ranges, two more than are kept, and the first has an empty id that has to be
  // replaced.
  const manualSelections = Array.from({ length: 12 }, (_, index) => ({
    ...range,
    selectionId: index ? `r${index}` : '',
  }));
  // The project's own range is 0–10 and matches none of these, so index 3 can come from the id
  // alone. Further down there is no id; the equal times decide, and the first match wins.
  const ranges = openedRanges({ ...link, manualSelections, manualSelectionId: 'r3' });
  expect(ranges.manualSelections).toHaveLength(10);
  expect(ranges.manualSelections[0]?.selectionId).not.toBe('');
  expect(ranges.activeManualIndex).toBe(3);
  expect(openedRanges({ ...range, manualSelections }).activeManualIndex).toBe(0);

  expect(openedTab(link, contextWith())).toBe('caption');
  // A file would open on 'trim' by itself, so 'text' shows that the tab asked for goes first.
  expect(openedTab({ ...link, kind: 'file' }, contextWith({ initialTab: 'text' }))).toBe('text');
});

test('closing stores what has changed, and nothing else', async () => {
  const untouched = contextWith();
  await (await openEditor(link, untouched))?.close();
  expect(untouched.save).not.toHaveBeenCalled();
  expect(untouched.onClose).toHaveBeenCalledExactlyOnceWith({ userBack: false });
  // Closing leaves the dialog element in the document, shut and emptied, for the next editor to
  // use.
  expect(dialog()).toMatchObject({ open: false, childElementCount: 0 });

  const changed = contextWith();
  await (await openChanged(changed)).close();
  expect(changed.save).toHaveBeenCalledOnce();
  expect(changed.save.mock.calls[0]?.[0].title).toBe('제목 없는 쇼츠');
});

test('what changes while the project is being stored is stored too', async () => {
  const titles: string[] = [];
  const context = contextWith({
    async save(project) {
      titles.push(project.title);
      await Promise.resolve();
      // Changes the title after the first save has taken it, as late work could. The closing loop
      // finds the difference and saves again; the second save changes nothing, so the loop ends at
      // two.
      if (titles.length === 1) project.title = '나중 제목';
    },
  });
  await (await openChanged(context)).close();
  expect(titles).toEqual(['제목 없는 쇼츠', '나중 제목']);
});

test('another project opens only when the open one could be stored; a full store leaves a way out', async () => {
  const full = contextWith({ save: () => Promise.reject(new Error('기기 저장 공간이 부족해요.')) });
  await openChanged(full);
  // Opening first tries to close the editor that is there. Its save fails, so no session comes
  // back and the old editor stays.
  expect(await openEditor(link, contextWith())).toBeUndefined();
  expect(full.toast).toHaveBeenCalledWith('기기 저장 공간이 부족해요.');
  expect(full.onClose).not.toHaveBeenCalled();

  const question = () => button('.leave-question')?.closest('dialog');
  // The button without a value is the one that continues editing. The question is removed in its
  // close event, which comes later, hence the poll.
  button('.leave-question button:not([value])')?.click();
  await expect.poll(question).toBeFalsy();
  expect(dialog()?.open).toBe(true);

  // Stands for the cancel event that a browser sends to a dialog, as for the Escape key. It leads
  // to another failed save and the question again.
  dialog()?.dispatchEvent(new Event('cancel', { cancelable: true }));
  await expect.poll(question).toBeTruthy();
  // Leaving ends the session without a further save and reports it as a step back by the user.
  button('.leave-question [value="leave"]')?.click();
  await expect.poll(() => dialog()?.open).toBe(false);
  expect(full.onClose).toHaveBeenCalledExactlyOnceWith({ userBack: true });
  const next = contextWith();
  await (await openEditor(link, next))?.close();
  expect(next.onClose).toHaveBeenCalledOnce();
});

test('a dismissed file chooser leaves the editor open; a dialog that the browser closed is closed properly', async () => {
  const context = contextWith();
  await openEditor(link, context);
  const field = document.createElement('input');
  dialog()?.append(field);
  // A file field sends a bubbling `cancel` when its chooser is dismissed. It reaches the dialog
  // too, which must tell it from one of its own.
  field.dispatchEvent(new Event('cancel', { bubbles: true }));
  expect(dialog()?.open).toBe(true);
  // Shuts the element directly, past the session's `close`. The owner must still be told, once, as
  // if the user had gone back.
  dialog()?.close();
  await expect.poll(() => context.onClose.mock.calls).toEqual([[{ userBack: true }]]);
  expect(dialog()?.open).toBe(false);
});

test('an app that goes out of sight stores the project, or keeps it for an owner who makes something of a save', async () => {
  const hide = () => {
    // The listeners run during `dispatchEvent`, so the getter can be restored right after it. The
    // document counts as hidden for that moment alone.
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange'));
    hidden.mockRestore();
  };
  const own = contextWith();
  const session = await openChanged(own);
  hide();
  // There is no poll here: the save has to start within the event itself, as a hidden page may not
  // get to run later.
  expect(own.save).toHaveBeenCalledOnce();
  await session.close();

  const keep = vi.fn(async (_: Editable) => undefined);
  const clip = contextWith({ keep });
  await openEditor(link, clip);
  hide();
  expect(keep).not.toHaveBeenCalled();
  const field = partOf<HTMLInputElement>(document, '#edit-headline');
  // The empty headline comes second on purpose. Clearing a text is a change like any other and has
  // to be kept as well.
  for (const headline of ['새 제목', '']) {
    field.value = headline;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    hide();
    await expect.poll(() => keep.mock.lastCall?.[0].headline).toBe(headline);
  }
  expect(clip.save).not.toHaveBeenCalled();
});

test('corrections from the timed dialog are stored without another touch', async () => {
  const context = contextWith({ openSubtitleEditor: true });
  const session = await openEditor({ ...link, subtitleCues: [{ start: 0, end: 2, text: '틀린 말' }] }, context);
  const field = document.querySelector<HTMLTextAreaElement>('dialog:not(#editor)[open] textarea');
  if (!field) throw new Error('The dialog has no line.');
  field.value = '고친 말';
  // `click()` sends a click but no pointer or key event, so the save that follows has to come from
  // the dialog's own work.
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === '자막 적용')?.click();
  await expect.poll(() => context.save.mock.lastCall?.[0].subtitleCues).toMatchObject([{ text: '고친 말' }]);
  await session?.close();
});

test('a full store is told while the creator works, once', async () => {
  const context = contextWith({ save: () => Promise.reject(new Error('기기 저장 공간이 부족해요.')) });
  await openChanged(context);
  const touch = async (saves: number) => {
    dialog()?.dispatchEvent(new Event('pointerup'));
    await expect.poll(() => context.save.mock.calls.length).toBe(saves);
  };
  await touch(1);
  await expect.poll(() => vi.mocked(context.toast).mock.calls).toEqual([['기기 저장 공간이 부족해요.']]);
  // The second touch tries to store again, and that fails too, but the notice isn't repeated.
  await touch(2);
  expect(context.toast).toHaveBeenCalledOnce();
});

test('a source that fails keeps what was changed', async () => {
  const closeWith = async (wasReady: boolean, title: string) => {
    const editor = testEditor({}, { ready: false, wasReady, lastSaved: undefined });
    // Puts the real calls over the mocks, and notes the project as it was opened before the title
    // is set. A title that differs is then a change.
    Object.assign(editor, sessionEnd(editor), { openedAs: JSON.stringify(editor.p) });
    editor.p.title = title;
    await editor.close();
    return vi.mocked(editor.save).mock.calls.length;
  };
  // A source that never got ready leads to a save just when the project differs from its opened
  // state. Once it was ready, the unsaved project is stored even without a new title.
  expect([
    await closeWith(false, '시험 영상'),
    await closeWith(false, '새 제목'),
    await closeWith(true, '시험 영상'),
  ]).toEqual([0, 1, 1]);
});

test('a range that its collected one refuses doesn’t keep the project from being stored', async () => {
  // The sentence returned here is a refusal. It has to reach the creator as a notice, while the
  // project is stored all the same.
  const syncActiveSelection = () => '선택한 구간은 60초 이하여야 해요.';
  const editor = testEditor({}, { syncActiveSelection });
  Object.assign(editor, sessionEnd(editor));
  await editor.persist();
  expect(editor.save).toHaveBeenCalledOnce();
  expect(editor.toast).toHaveBeenCalledWith('선택한 구간은 60초 이하여야 해요.');
});

test('back leads through the places from which the creator had jumped', async () => {
  const editor = testEditor({}, { tab: 'caption', jumpedFromTab: 'trim', jumpedFromExportResult: true });
  Object.assign(editor, sessionEnd(editor), { recentExport: { id: 'o1' } });
  // Each step back uses up one place: first the noted tab, then the export result. The third finds
  // neither and really closes, which the aborted signal shows.
  await editor.close({ userBack: true });
  expect(editor.tab).toBe('trim');
  await editor.close({ userBack: true });
  expect(editor.showExportResult).toHaveBeenCalledWith(editor.recentExport);
  expect(editor.abort.signal.aborted).toBe(false);
  await editor.close({ userBack: true });
  expect(editor.abort.signal.aborted).toBe(true);
});
