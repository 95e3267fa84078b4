/*
 * Opens the whole editor in a browser on real media and checks what it hands to `save`. `visit`
 * starts a session and returns a list that goes on filling; a test then acts through the dialog,
 * closes the session and compares the list with what should have been stored. Closing comes before
 * most of these comparisons, so that work stored at the last moment counts too. Where only the
 * outcome of rendering matters, render keys are compared instead of whole projects.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Project } from '../model/project';
import { editorRenderKey } from '../model/render-key';
import { testCard } from '../recommend/testing';
import { afterPaint } from '../shared/after-paint';
import { html, partOf } from '../shared/html';
import type { Editable, EditorContext } from './core/context';
import { openEditor } from './session';
import { productTalk } from './testing';

// The whole editor on real sources: what it stores when the creator only looks, and when they change one thing.

/** A video of 145 s whose sound is loud in its middle and pauses every five seconds. */
const longSource = await fetch(new URL('./long-source.webm', import.meta.url)).then(reply => reply.blob());
const shortSource = await fetch('/assets/sample.mp4').then(reply => reply.blob());

const transcript = productTalk(29);

/**
 * The base that the other projects spread and override. It covers seconds 0 to 10 and has no
 * headline, cuts or cards, so whatever of these turns up in a save was added by the editor.
 */
const picked: Project = {
  id: 'p1',
  kind: 'file',
  title: '바다',
  createdAt: 0,
  updatedAt: 0,
  start: 0,
  end: 10,
  caption: '',
  style: 'layout-pop',
  ratio: '9:16',
  fit: 'cover',
};

/** Made by the batch maker, with its pauses taken out. */
const doneClip: Editable = {
  ...picked,
  status: 'done',
  start: 3.2004,
  end: 14.8125,
  cuts: [
    { start: 3.2004, end: 7.4375 },
    { start: 8.0625, end: 8.125 },
    { start: 9.3125, end: 14.8125 },
  ],
  autoSilence: true,
  headline: '그리고',
  showReinterpretation: true,
  reinterpretationNote: '계획할 때 쓴 해설',
  autoSubtitles: true,
  subtitleCues: [{ start: 5, end: 7, text: '[음악] 두 번째 제품은 정말 추천해요.' }],
};

/**
 * `clipId` has to match the id of `picked`, which `doneClip` takes over.
 */
const batch = { exportOwner: { kind: 'batch-clip', batchId: 'b', clipId: 'p1' }, transcript } as const;
const scene = { applyToScene: true, blob: longSource, transcript };

const dialog = () => partOf<HTMLDialogElement>(document, '#editor');
/**
 * A scripted click runs its handlers at once and needs no visible target, but a disabled button
 * ignores it. That is why `visit` waits for an enabled export button.
 */
const press = (selector: string) => partOf(dialog(), selector).click();
const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));

/**
 * Belongs to the latest `visit`. Many tests call it themselves and `afterEach` calls it again, so
 * closing has to bear a second call.
 */
let close: () => Promise<void>;

/** Answers once the cards are there and the sound is read. The list fills with a copy of all that is saved. */
async function visit(project: Editable, context: Partial<EditorContext> = {}): Promise<Editable[]> {
  const saves: Editable[] = [];
  const session = await openEditor(project, {
    icon: () => html``,
    toast: vi.fn(),
    formatDuration: String,
    saved: true,
    blob: shortSource,
    // A copy, because the editor may go on changing the object it passed; without it an earlier
    // entry could take on later edits.
    save: async saved => saves.push(structuredClone(saved)),
    ...context,
  });
  if (!session) throw new Error('The editor did not open.');
  // Set before the waits below, so that the session is closed even when one of them fails.
  close = session.close;
  await expect.poll(() => dialog().querySelector('[data-edit="export"]:enabled')).toBeTruthy();
  await expect.poll(() => dialog().textContent).not.toContain('파형을 읽는 중');
  await pause(300);
  return saves;
}

async function lookAround(): Promise<void> {
  const video = partOf<HTMLVideoElement>(dialog(), 'video');
  // A tap on the range only moves the playhead.
  await userEvent.click(partOf(dialog(), '[data-trim-range]'), { force: true });
  press('[data-rec-toggle-transcript]');
  press('[data-seek-step="1"]');
  press('[data-edit="play"]');
  // Waits until something has really been played; otherwise the next press could come before
  // playback began.
  await expect.poll(() => video.played.length).toBeTruthy();
  press('[data-trim="play"]');
  for (const tab of ['caption', 'style', 'ratio', 'text', 'trim']) {
    press(`[data-tab="${tab}"]`);
    // Goes through the folds of the whole dialog for each of the five tabs. A fold that stays in
    // place is toggled five times and ends opposite to how it began.
    for (const fold of dialog().querySelectorAll('summary')) fold.click();
  }
  // The page counts as hidden only while the event is dispatched. Listeners run synchronously, so
  // the mock can be restored right after.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  hidden.mockRestore();
  // Longer than the rest after which work is stored.
  await pause(400);
  expect(partOf(dialog(), '.editor-save').textContent).toBe('보관됨');
}

function type(tab: string, selector: string, text: string): void {
  press(`[data-tab="${tab}"]`);
  const field = partOf<HTMLInputElement>(dialog(), selector);
  field.value = text;
  // Setting `value` from a script fires no event, so the editor would not notice the text without
  // this one. It bubbles to reach listeners further up.
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

afterEach(() => close());

/**
 * The same clip without its `status`. It is opened with an empty context, so neither an owner nor
 * a transcript comes with it.
 */
const { status: _, ...shapedProject } = doneClip;

test.each<[what: string, project: Editable, context: Partial<EditorContext>]>([
  ['a finished batch clip', doneClip, batch],
  ['a batch clip that is the first ten seconds', { ...picked, status: 'waiting' }, { ...batch, recommendMode: true }],
  ['a ranking scene', picked, scene],
  ['a stored project', shapedProject, {}],
  [
    'a project with a collected range',
    { ...picked, manualSelections: [{ ...picked, selectionId: 'a' }] },
    { transcript },
  ],
])('looking at %s stores nothing', async (_, project, context) => {
  const saves = await visit(project, context);
  await lookAround();
  await close();
  expect(saves).toEqual([]);
});

test.each<[what: string, project: Editable, context: Partial<EditorContext>]>([
  ['a batch clip', doneClip, batch],
  ['a batch clip in a former template', { ...doneClip, style: 'impact', cuts: [{ start: 3.25, end: 14.75 }] }, batch],
  ['a ranking scene', picked, scene],
])('another title is all that changes of %s', async (_, project, context) => {
  const saves = await visit(project, context);
  await lookAround();
  press('[data-rec-toggle-copy="0"]');
  press('[data-rec-count="2"]');
  type('ratio', '#edit-title', '산');
  await close();
  // Exactly one save is allowed, and it must be there once `close` resolves, as nothing waits
  // after the typing.
  expect(saves.map(editorRenderKey)).toEqual([editorRenderKey({ ...project, title: '산' })]);
});

/** Presses an edge of the range, moves it by so many pixels one after another, and lets go. */
function drag(edge: string, ...moves: number[]): void {
  // Measured once, before the press. Each move counts from this starting point and not from the
  // move before: `20, 0` goes out 20 pixels and returns to where it began.
  const handle = partOf(dialog(), `[data-trim-edge="${edge}"]`);
  const { left, width } = handle.getBoundingClientRect();
  const tell = (type: string, by: number) =>
    handle.dispatchEvent(
      new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: left + width / 2 + by, bubbles: true }),
    );
  // The browser knows no active pointer with this made-up id, and the real method would throw.
  const capture = vi.spyOn(Element.prototype, 'setPointerCapture').mockReturnValue();
  tell('pointerdown', 0);
  for (const by of moves) tell('pointermove', by);
  tell('pointerup', moves.at(-1) ?? 0);
  capture.mockRestore();
}

// None of these steps amounts to a change. The end is 14.8125, which reads 14.8 in tenths: typing
// 14.8 must not replace the exact time.
test.each<[what: string, clip: Partial<Editable>, step: () => void]>([
  ['"−" at the first second', { start: 0 }, () => press('[data-trim-step="start:-1"]')],
  ['the time that stands there', {}, () => typeTime('end', '14.8')],
  ['an edge that is held and let go', {}, () => drag('start', 0.01)],
  ['an edge that is drawn out and back in', {}, () => drag('end', 20, 0)],
])('a finished batch clip is what it was after %s', async (_, clip, step) => {
  const saves = await visit({ ...doneClip, ...clip }, batch);
  step();
  // Gives a delayed save time to show up before the session closes.
  await pause(400);
  await close();
  expect(saves).toEqual([]);
});

test.each(['계획할 때 쓴 해설', ''])(
  'undo makes a finished batch clip what it was, with its planned commentary "%s"',
  async reinterpretationNote => {
    const clip = { ...doneClip, reinterpretationNote };
    const saves = await visit(clip, batch);
    press('[data-trim-step="start:1"]');
    press('[data-edit="save"]');
    await expect.poll(() => saves).toHaveLength(1);
    press('[data-trim="undo"]');
    await close();
    // Shows that moving the start did replace the planned commentary. Otherwise the undo below
    // would have nothing to bring back.
    expect(saves[0]?.reinterpretationNote).not.toBe(reinterpretationNote);
    // The first save already holds the moved start, so the undone state has to be stored once
    // more, and just once.
    expect(saves.slice(1).map(editorRenderKey)).toEqual([editorRenderKey(clip)]);
  },
);

function typeTime(edge: string, time: string): void {
  const field = partOf<HTMLInputElement>(dialog(), `[data-trim-time="${edge}"]`);
  field.value = time;
  // The time fields are told by `change`, unlike the text fields that `type` fills through
  // `input`.
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

test('a scene that is applied as it came stays as it is; a card that the creator chooses becomes the scene', async () => {
  const untouched = await visit(picked, scene);
  press('.editor-bottom [data-edit="export"]');
  // Applying closes the dialog by itself, so `close` isn't called before the second visit replaces
  // it.
  await expect.poll(() => dialog().open).toBe(false);
  expect(untouched).toEqual([]);

  const saves = await visit(picked, scene);
  press('[data-rec-preview="1"]');
  await close();
  const { start, end } = saves[0]?.recommendations?.[1] ?? {};
  expect(saves).toMatchObject([{ start, end }]);
  // Keeps the comparison above from passing for the wrong reason: the untouched scene starts at 0,
  // and a missing card would leave `start` undefined.
  expect(start).toBeGreaterThan(10);
});

test('the stage has the shape of the short from the first preview to the end of the last', async () => {
  await visit(picked, scene);
  const isShort = () => dialog().classList.contains('range-previewing');
  press('[data-rec-preview="1"]');
  await expect.poll(isShort).toBe(true);
  press('[data-rec-preview="0"]');
  await new Promise<void>(resolve => afterPaint(new AbortController().signal, resolve));
  // Checked once and not polled, since a poll would forgive a moment without the class between the
  // two previews.
  expect(isShort()).toBe(true);
  press('[data-edit="stop-trim-preview"]');
  await expect.poll(isShort).toBe(false);
});

/** A card that comes from the sound. Until that is read, cards are spread evenly. */
const heard = expect.objectContaining({ source: 'waveform' });

test.each([
  ['short', shortSource, { start: 0, end: 10, poster: expect.stringContaining('data:image/jpeg') }],
  ['long', longSource, { recommendations: [heard, heard, heard], start: expect.toSatisfy(start => start > 0) }],
])('a %s file that was just picked keeps what its first visit found', async (_, blob, found) => {
  const first = await visit(picked, { blob });
  await close();
  expect(first).toMatchObject([{ ...found, headline: expect.any(String) }]);

  // The fallback only satisfies the types: with no first save, the expectation above has already
  // failed.
  const second = await visit(first[0] ?? picked, { blob });
  await lookAround();
  await close();
  expect(second).toEqual([]);
});

test('a clip that was made from a card without a tick is known by that card when it is opened again', async () => {
  // The tick is on card 0, but the clip's range of 5 to 8 and its headline are those of card 1.
  // The editor has to go by these and select `rec:1`.
  const card = (start: number, headline: string) => ({ ...testCard(start, start + 3), headline });
  await visit({
    ...picked,
    start: 5,
    end: 8,
    headline: '둘째 제목',
    recommendations: [card(0, '첫 제목'), card(5, '둘째 제목')],
    selectedRecommendations: [0],
  });
  press('[data-tab="caption"]');
  expect(partOf(dialog(), '[data-copy-target][aria-selected="true"]').dataset.copyTarget).toBe('rec:1');
  expect(partOf<HTMLTextAreaElement>(dialog(), '#edit-headline').value).toBe('둘째 제목');
});
