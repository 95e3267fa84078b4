/*
 * Drives the original picker in a real browser page, from the pure step that merges projects and
 * jobs into one list to the dialog that hands a chosen original over. A helper mounts the picker
 * inside an open parent dialog with spies for its three callbacks, and removes both when the test
 * finishes. The tests press buttons by their data hook, let pending promises settle, then check
 * the status text and which spy heard what. Several depend on timing: whether the dialog is still
 * connected when a callback runs, and what happens to work that ends after closing.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { partOf } from '../shared/html';
import {
  type OriginalChoice,
  type OriginalPickerOptions,
  openOriginalPicker,
  storedOriginalChoices,
} from './original-picker';

type Loaded = { blob?: Blob; name?: string };

const blob = new Blob(['video']);
const job = (id: string, sourceProjectId?: string) => ({ id, name: id, duration: 59.9, createdAt: 1, sourceProjectId });
/**
 * The entries cover a title that looks like markup, an empty title that needs a fallback, and
 * durations that are absent, over an hour or fractional.
 */
const kept = storedOriginalChoices(
  [
    { id: 'a', title: '<img src=x> 바다' },
    { id: 'b', title: '', duration: 3725 },
  ],
  [job('산책')],
);

/** Opens the picker over a dialog, as the batch panel does. */
function open(options: Partial<OriginalPickerOptions<Loaded>> = {}) {
  const parent = document.body.appendChild(document.createElement('dialog'));
  parent.showModal();
  const told = { onSelect: vi.fn(), onFile: vi.fn(), onError: vi.fn() };
  const load = async ({ title }: OriginalChoice) => ({ blob, name: title });
  // `options` is spread last, so a test can replace the list, the loader or a spy. A replaced spy
  // would no longer be the one returned in `told`.
  const picker = openOriginalPicker({ parent, list: async () => kept, load, ...told, ...options });
  onTestFinished(() => {
    picker.close();
    parent.remove();
  });
  const dialog = partOf<HTMLDialogElement>(parent, 'dialog');
  const buttons = (hook: string) => [...dialog.querySelectorAll<HTMLButtonElement>(`[data-original-picker="${hook}"]`)];
  async function press(hook: string, index = 0) {
    buttons(hook)[index]?.click();
    await nextTask();
  }
  return { ...told, parent, dialog, buttons, press, status: () => partOf(dialog, '[role="status"]').textContent };
}

/**
 * A timeout runs after the promise reactions already queued, so a list or load that settles at
 * once has been rendered by the time this resolves.
 */
const nextTask = () => new Promise(resolve => setTimeout(resolve));

test('an original is listed once, by its origin and never by its name', () => {
  const projects = [
    { id: 'kept', title: '영상' },
    { id: '', title: '영상' },
    { id: 'twin', title: '영상' },
  ];
  // Job 1 is dropped because its source project is already listed, and job 3 because job 2 has
  // claimed `project:gone`. An empty source id counts as none, so job 5 is keyed by its own id,
  // while an entry with an empty id is left out.
  const jobs = [job('1', 'kept'), job('2', 'gone'), job('3', 'gone'), job('4'), job('5', ''), job('')];
  expect(storedOriginalChoices(projects, jobs).map(({ kind, id, key }) => [kind, id, key])).toEqual([
    ['project', 'kept', 'project:kept'],
    ['project', 'twin', 'project:twin'],
    ['batch', '2', 'project:gone'],
    ['batch', '4', 'batch:4'],
    ['batch', '5', 'batch:5'],
  ]);
});

test('a kept original is chosen from the list and handed over once the picker is gone', async () => {
  const { dialog, buttons, press, onSelect, onError } = open({ currentName: '<b>지금</b>' });
  // The spy returns whether the dialog is still in the page at the moment of the call, so a
  // returned `false` proves that the picker was removed first.
  onSelect.mockImplementation(() => dialog.isConnected);
  expect(dialog.textContent).toContain('현재 원본: <b>지금</b>');
  await press('kept');
  // Minutes aren't folded into hours and seconds are cut, not rounded: 3725 gives 62:05 and 59.9
  // gives 0:59.
  expect(buttons('choice').map(row => row.textContent.trim())).toEqual([
    '<img src=x> 바다 가져온 원본',
    '보관된 원본 가져온 원본 · 62:05',
    '산책 이전 제작 원본 · 0:59',
  ]);
  await press('choice', 2);
  expect(onSelect).toHaveBeenCalledExactlyOnceWith({ blob, name: '산책' });
  expect(onSelect).toHaveReturnedWith(false);
  expect(onError).not.toHaveBeenCalled();
});

test("the folder's chooser starts within the tap, with the picker out of its way", () => {
  const { dialog, buttons, onFile } = open();
  onFile.mockImplementation(() => dialog.isConnected);
  // Clicked without `press`, which awaits a task: the callback must have run synchronously by the
  // next line.
  buttons('file')[0]?.click();
  expect(onFile).toHaveReturnedWith(false);
});

test('a list that fails can be asked for again, and an empty one says what to do', async () => {
  const failure = new Error('broken');
  const { press, status, onError } = open({ list: vi.fn().mockRejectedValueOnce(failure).mockResolvedValue([]) });
  await press('kept');
  expect(status()).toContain('원본 목록을 불러오지 못했어요.');
  expect(onError).toHaveBeenCalledExactlyOnceWith(failure);
  await press('kept');
  expect(status()).toContain('아직 보관된 원본이 없어요.');
});

test.each([[undefined], [new Blob()]])('a file that is gone or empty leaves the picker usable', async gone => {
  const load = vi.fn().mockResolvedValueOnce({ blob: gone }).mockResolvedValue({ blob });
  const { buttons, press, status, onSelect, onError } = open({ load });
  await press('kept');
  await press('choice');
  expect(status()).toContain('이 원본을 연결하지 못했어요.');
  expect(onError).toHaveBeenLastCalledWith(new Error('원본을 찾지 못했어요. 폰 폴더에서 다시 가져와주세요.'));
  // Focus is back on the row that failed, so the same original can be tried again from the
  // keyboard.
  expect(document.activeElement).toBe(buttons('choice')[0]);

  const refusal = new Error('너무 커요.');
  onSelect.mockRejectedValue(refusal);
  await press('choice');
  expect(onError).toHaveBeenLastCalledWith(refusal);
});

test('while a file loads no tap counts; Escape closes the picker alone and drops the file', async () => {
  // Holds the load open: `finish` does nothing until the first call of `load` swaps in the
  // resolver of its promise.
  let finish: (original: Loaded) => void = () => undefined;
  const load = vi.fn(() => new Promise<Loaded>(resolve => (finish = resolve)));
  const { parent, dialog, press, onFile, onSelect, onError } = open({ load });
  await userEvent.click(partOf(dialog, '[data-original-picker="kept"]'));
  await press('choice');
  await press('choice', 1);
  await press('file');
  expect(load).toHaveBeenCalledOnce();

  await userEvent.keyboard('{Escape}');
  expect([dialog.isConnected, parent.open]).toEqual([false, true]);
  finish({ blob });
  await nextTask();
  for (const told of [onFile, onSelect, onError]) expect(told).not.toHaveBeenCalled();
});

test('after closing, a failed list is dropped and a failed load is still told', async () => {
  // Rejects a task later, which leaves room to close the dialog while the request is still
  // pending.
  const failLater = () => nextTask().then(() => Promise.reject(new Error('broken')));
  const listing = open({ list: failLater });
  listing.buttons('kept')[0]?.click();
  listing.dialog.close();

  const loading = open({ load: failLater });
  await loading.press('kept');
  loading.buttons('choice')[0]?.click();
  loading.dialog.close();
  // The list request began first, so its failure has long settled once this one is reported, and
  // the check below can't pass merely by being early.
  await expect.poll(() => loading.onError.mock.calls).toHaveLength(1);
  expect(listing.onError).not.toHaveBeenCalled();
});
