/*
 * Tests the script editor in a real browser with its real store, from opening and saving to undo,
 * paste, drop and failing writes. `mount` uses a random key unless it is given one, so tests don't
 * share scripts by accident; mounting one key twice stands for a script that is reopened, or for a
 * second window. Saves that the editor starts by itself are awaited by polling.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { markdownFile, type ScriptStatus, type TemplateName } from './script-data';
import { mountScriptEditor } from './script-editor';
import { readScript, writeScript } from './script-store';

async function mount(key: string = crypto.randomUUID()) {
  const host = document.body.appendChild(document.createElement('div'));
  const statuses: ScriptStatus[] = [];
  const told = { onStats: vi.fn(), onError: vi.fn(), onTitle: vi.fn(), onSelection: vi.fn(), onExport: vi.fn() };
  onTestFinished(() => host.remove());
  const view = await mountScriptEditor(host, {
    key,
    title: '기본',
    // Collected from the start of the mount, so the statuses of the opening are in the list as
    // well.
    onStatus: status => statuses.push(status),
    ...told,
  });
  if (!view) throw new Error('No view.');
  onTestFinished(view.dispose);
  return { key, host, view, statuses, ...told, surface: host.firstElementChild as HTMLElement };
}

/**
 * Makes each `put` fail as on a full device, for scripts and attachments alike. The answered
 * function frees the store in the middle of a test; the end of the test does so in any case.
 */
function fillStore() {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  onTestFinished(() => put.mockRestore());
  return () => put.mockRestore();
}

/**
 * A paste event made by script inserts nothing by itself, so whatever appears was put there by the
 * editor.
 */
function paste(surface: HTMLElement, fill: (data: DataTransfer) => void): void {
  const clipboardData = new DataTransfer();
  fill(clipboardData);
  surface.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

test('a new script is stored before it is handed over; a stored one comes back and writes nothing', async () => {
  const first = await mount();
  expect(first.statuses).toEqual(['editing', 'saving', 'saved']);
  expect(first.onStats).toHaveBeenLastCalledWith({ characters: 0, blocks: 1 });
  first.view.addParagraph('h2', '가 나');
  // 79 syllables and an emoji of two UTF-16 units make 81, one above the limit of 80. The emoji
  // has to go whole, which leaves 79, instead of being cut in half.
  first.view.rename(`${'가'.repeat(79)}😀`);
  // The next view reads behind the last write of this one.
  void first.view.dispose();

  const second = await mount(first.key);
  // A click, a moved caret and an undo with nothing to take back are no edits, so "saved" must
  // remain the only status.
  await userEvent.click(second.surface);
  await userEvent.keyboard('{ArrowUp}');
  second.view.undo();
  expect(second.view.content()).toBe('\n가 나');
  expect(second.onTitle).toHaveBeenCalledExactlyOnceWith('가'.repeat(79));
  expect(second.statuses).toEqual(['saved']);
});

test('"saved" is told only by a write that covers the last change', async () => {
  const { view, statuses } = await mount();
  // Emptied in place, because the status callback keeps pushing to this same array.
  statuses.length = 0;
  view.rename('하나');
  const writing = view.save();
  view.rename('둘');
  await writing;
  // The write began with the first title and ended after the second was set, so it may not report
  // "saved". The write that follows by itself does.
  expect(statuses).toEqual(['editing', 'saving', 'editing']);
  await expect.poll(() => statuses.slice(3)).toEqual(['saving', 'saved']);
});

test('a script is stored also while it is typed without a pause', async () => {
  const { key, view } = await mount();
  // Renames come every 100 ms, so a save that waited for a pause would never run.
  const typing = setInterval(() => view.rename('쉬지 않고'), 100);
  onTestFinished(() => clearInterval(typing));
  await expect.poll(async () => (await readScript(key))?.title).toBe('쉬지 않고');
});

test('a template is one undo step, apart from what was typed before it', async () => {
  const { view, surface } = await mount();
  await userEvent.type(surface, 'abc');
  // `toString` is no template, yet a plain lookup finds it on any object. It must insert nothing.
  for (const name of ['hook', 'hook', 'toString']) view.insertTemplate(name as TemplateName);
  // One line of typing and two templates of six paragraphs make 13. Two undos leave `abc`, and one
  // redo gives 1 + 6 = 7.
  expect(view.content().split('\n')).toHaveLength(13);
  view.undo();
  view.undo();
  expect(view.content()).toBe('abc');
  view.redo();
  expect(view.content().split('\n')).toHaveLength(7);
});

test('typed marks make headings and lists, whose items are one block and one plain line each', async () => {
  const { view, surface, onStats, onSelection, onExport } = await mount();
  // Tab nests the second item, and Shift-Enter breaks its line without starting a block. That
  // leaves the blocks `h`, `a` and `b` with `c`: three blocks, four characters, as the break isn't
  // counted.
  await userEvent.type(surface, '## h{Enter}- a{Enter}{Tab}b{Shift>}{Enter}{/Shift}c');
  expect(surface.querySelector('h2 + ul li li')?.textContent).toBe('bc');
  expect(onStats).toHaveBeenLastCalledWith({ characters: 4, blocks: 3 });
  await userEvent.keyboard('{Control>}a{/Control}');
  await expect.poll(() => onSelection.mock.lastCall).toEqual(['h\na\nb\nc']);
  // With the title emptied, the exported file is expected to carry the title given at the mount.
  view.rename('');
  view.exportText();
  const [file, name] = onExport.mock.lastCall ?? [];
  expect([await file.text(), name]).toEqual(['# 기본\n\nh\na\nb\nc\n', '기본.md']);
});

// The rows cover forbidden characters, a name cut to 70 before the extension is added, and the
// fallback for an empty title.
test.each([
  ['a/b:c', 'a_b_c.md'],
  ['가'.repeat(100), `${'가'.repeat(70)}.md`],
  ['', 'kovimbra-script.md'],
])('the file of "%s" has a name that can be written', (title, name) => {
  expect(markdownFile(title, '').name).toBe(name);
});

test('two windows keep each other’s lines, a syllable under way too, and undo takes only one’s own', async () => {
  const one = await mount();
  const other = await mount(one.key);
  one.view.addParagraph('text', '가');
  await one.view.save();
  other.surface.focus();
  // Opens an input method composition that is still under way during the save below. The later
  // `insertText` completes it from 나 to 난.
  await cdp().send('Input.imeSetComposition', { text: '나', selectionStart: 1, selectionEnd: 1 });
  await expect.poll(other.view.content).toBe('나');
  await other.view.save();
  expect(other.statuses.at(-1)).toBe('saved');
  await cdp().send('Input.insertText', { text: '난' });
  await expect.poll(other.view.content).toBe('난\n가');
  await other.view.save();
  expect((await mount(one.key)).view.content()).toBe('난\n가');
  // Undoing twice must take back no more than this window's own text; 가 came from the other one
  // and stays.
  other.view.undo();
  other.view.undo();
  expect(other.view.content()).toBe('\n가');
});

test('pasted markup keeps only known formats; a pasted file is stored, or leaves no block', async () => {
  const { key, view, surface, onError } = await mount();
  // The schema knows neither links nor images, so the link's text survives with its bold mark and
  // the image vanishes.
  paste(surface, data => data.setData('text/html', '<p><a href="/x"><b>굵게</b></a><img src="/x.png"></p>'));
  expect(surface.innerHTML).toBe('<p><strong>굵게</strong></p>');

  const canvas = new OffscreenCanvas(4, 4);
  // A canvas without a context can't be converted to a blob.
  canvas.getContext('2d');
  // The first name is in decomposed Unicode and has to come back composed. The second has angle
  // brackets, which must show as text, and no image type, so it becomes a row.
  const files = [
    new File([await canvas.convertToBlob()], '그림.png'.normalize('NFD'), { type: 'image/png' }),
    new File(['x'], '<표>.csv'),
  ];
  const pasteFiles = () =>
    paste(surface, data => {
      for (const file of files) data.items.add(file);
    });
  const free = fillStore();
  pasteFiles();
  await expect.poll(() => onError).toHaveBeenCalled();
  // The bytes are stored before the block is inserted, so a failed write leaves no figure pointing
  // at nothing.
  expect(surface.querySelector('figure')).toBeNull();
  free();
  pasteFiles();
  await expect.poll(() => surface.querySelectorAll('figure').length).toBe(2);
  await view.dispose();

  const { host } = await mount(key);
  await expect.poll(() => host.querySelector('figure img')?.getAttribute('alt')).toBe('그림.png');
  expect(host.querySelector('figure button')?.textContent).toBe('<표>.csv');
});

test('a pasted table keeps its rows and words apart', async () => {
  const { view, surface } = await mount();
  // The last row's cell has a paragraph of its own, which must give one line and not an extra one
  // for the row. Cells within a row are kept apart by a space.
  const table =
    '<tr><th>컷</th><th>대사</th></tr><tr><td>1</td><td><b>첫</b> 문장</td></tr><tr><td><p>끝</p></td></tr>';
  paste(surface, data => data.setData('text/html', `<table><tbody>${table}</tbody></table>`));
  expect(view.content()).toBe('컷 대사\n1 첫 문장\n끝');
});

test('a dropped file lands where it is let go, not at the caret', async () => {
  const { view, surface } = await mount();
  view.addParagraph('text', '끝');
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(['x'], '표.csv'));
  // The point lies two pixels inside the empty first paragraph, above 끝, so the order of the text
  // shows where the file went.
  const { left, top } = surface.children[0]?.getBoundingClientRect() ?? new DOMRect();
  const drop = new DragEvent('drop', { dataTransfer, clientX: left + 2, clientY: top + 2, cancelable: true });
  // Otherwise the browser would open the file.
  expect(surface.dispatchEvent(drop)).toBe(false);
  await expect.poll(() => surface.textContent).toBe('표.csv끝');
});

test('on a full store the text stays, and the next save stores it', async () => {
  const { key, view, statuses, onError } = await mount();
  const free = fillStore();
  view.addParagraph('text', '남아요');
  await expect(view.save()).rejects.toThrow();
  expect(statuses.at(-1)).toBe('error');
  expect(onError).toHaveBeenCalledWith('대본을 저장할 수 없어요. 기기 저장 공간을 확인해주세요.');
  // A new script is stored before it is handed over, so on a full store the mount itself fails. It
  // must also remove its editor, which leaves just the first one on the page.
  await expect(mount()).rejects.toThrow();
  expect(document.querySelectorAll('[contenteditable]')).toHaveLength(1);
  free();
  // Disposing writes what the failed save could not, now that the store has room.
  await view.dispose();
  expect((await mount(key)).view.content()).toBe('\n남아요');
});

test('a damaged record fails the mount and stays as it is', async () => {
  const record = { update: new Uint8Array([9, 200, 200, 7]), updatedAt: 1, title: '깨짐' };
  // Written past the editor, straight into the store, to have a record whose update can't be read.
  await writeScript('damaged', () => record);
  await expect(mount('damaged')).rejects.toThrow();
  // The failed opening must not replace the record with an empty script, or its content would be
  // lost for good.
  expect(await readScript('damaged')).toEqual(record);
});
