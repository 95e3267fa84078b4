/*
 * Checks how the studio keeps projects: the list lies in localStorage and the source videos in
 * IndexedDB, and the two must agree after reloads, deletions, refused files, full storage and work
 * in two windows. The tests make their films with fileOf, put them in with pickVideo or `add`, and
 * compare what the cards show with what storedSizes finds in the database. Pages that share a
 * visitor share its storage, which is how the tests with two windows let one page see the other's
 * saves.
 */
import { mkdtempSync, readFileSync, rmSync, statfsSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { UNPLAYABLE } from '../src/render/recording/source-check';
import { chooseFiles, editVideo, hideForAMoment, newDevice, newVisitor, openStudio, pickVideo } from './app';

const GB = 1024 ** 3;
const folder = mkdtempSync(join(tmpdir(), 'studio-'));
afterAll(() => rmSync(folder, { recursive: true }));

const film = readFileSync('src/render/recording/test-sources/no-sound.mp4');

/** A short film in a file of so many bytes. What is beyond the film takes no room on the disk. */
function fileOf(name: string, bytes = film.length): string {
  const path = join(folder, name);
  writeFileSync(path, film);
  // Truncating works both ways: 0 or 1000 bytes cut the film short, while a larger number puts
  // zeros behind it and leaves the film at the front whole.
  truncateSync(path, bytes);
  return path;
}

/** Picks a video and goes back from the editor, in which it opens. */
async function add(page: Page, path: string): Promise<void> {
  await pickVideo(page, path);
  await page.click('#editor [data-edit="close"]');
  await page.waitForSelector('#editor', { state: 'hidden' });
}

const toast = (page: Page) => page.innerText('#toast');
const titles = (page: Page) => page.locator('.card b').allInnerTexts();

/** Sizes of the source videos that the device keeps. */
const storedSizes = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<number[]>((resolve, reject) => {
        // Without a version number this opens the database as the studio has made it. The studio
        // must have created the `videos` store by then, or the transaction below throws.
        const request = indexedDB.open('brinvex-mobile');
        request.onerror = reject;
        request.onsuccess = () => {
          const videos = request.result.transaction('videos').objectStore('videos').getAll();
          videos.onsuccess = () => resolve(videos.result.map((video: Blob) => video.size));
          // Closing waits for transactions that have begun, so getAll still delivers. An open
          // connection could hold up a later upgrade or deletion of the database.
          request.result.close();
        };
      }),
  );

test('a long video is kept over a reload without ever being read, and gone after its project is deleted', async () => {
  const { bavail, bsize } = statfsSync(tmpdir());
  // With more than 8 GB free the video has 1 GB, otherwise 32 MB, so that the test can run on a
  // small disk too.
  const size = bavail * bsize > 8 * GB ? GB : GB / 32;
  const device = await newDevice();
  await device.addInitScript(() => {
    // Stands in for the ways in which a script gets at the bytes of a blob. The init script runs
    // again on the reload, so both starts are covered. `size` still works, and storedSizes needs
    // no more than that.
    const refuse = () => {
      throw new Error('The video was read.');
    };
    Object.assign(Blob.prototype, { arrayBuffer: refuse, stream: refuse, text: refuse, slice: refuse });
    FileReader.prototype.readAsArrayBuffer = refuse;
  });
  const page = await openStudio(device);
  await pickVideo(page, fileOf('겨울 바다에서 배운 것.final.MOV', size));
  // Storing the file can take long at this size, so the card gets a minute.
  await page.waitForSelector('.card', { timeout: 60_000 });
  await page.reload();
  // Only the last extension is dropped: the name ends in .final.MOV and the title in .final.
  await expect.poll(() => titles(page)).toEqual(['겨울 바다에서 배운 것.final']);
  expect(await storedSizes(page)).toEqual([size]);

  await page.click('.card [data-delete]');
  await page.click('#sheet [data-confirm-delete]');
  await expect.poll(() => toast(page)).toBe('프로젝트를 삭제했어요.');
  expect(await titles(page)).toEqual([]);
  expect(await storedSizes(page)).toEqual([]);
});

// huge.mp4 is a single byte over the limit: 2 * 1024 ** 3 + 1 = 2,147,483,649. cut-off.mp4 has a
// proper name and size, so only a look at its content can refuse it.
test.each([
  ['notes.txt', 10, 'MP4, MOV 또는 WebM 영상 파일을 선택해주세요.'],
  ['empty.mp4', 0, 'MP4, MOV 또는 WebM 영상 파일을 선택해주세요.'],
  ['huge.mp4', 2 * 1024 ** 3 + 1, '2GB 이하의 영상을 선택해주세요.'],
  ['cut-off.mp4', 1000, UNPLAYABLE],
])('%s is refused with its sentence', async (name, bytes, sentence) => {
  const page = await openStudio(await newVisitor());
  await pickVideo(page, fileOf(name, bytes));
  await expect.poll(() => toast(page)).toBe(sentence);
  expect(await titles(page)).toEqual([]);
  expect(await storedSizes(page)).toEqual([]);
});

test('a full store says so and keeps neither half of a project', async () => {
  const device = await newDevice();
  await device.addInitScript(() => {
    // Chromium counts what comes from the memory at once, and a file only when it has been copied.
    const put = IDBObjectStore.prototype.put;
    // A plain function and not an arrow, because `this` is the object store on which the original
    // `put` has to run. The substitute has zeros for content but the same size, so storedSizes
    // still reports the right numbers.
    IDBObjectStore.prototype.put = function (value: unknown, key) {
      return put.call(this, value instanceof Blob ? new Blob([new Uint8Array(value.size)]) : value, key);
    };
  });
  const page = await openStudio(device);
  const devtools = await device.newCDPSession(page);
  const { origin } = new URL(page.url());
  // Of the 10,000,000 bytes the first film takes 10,000, and the second with its 50,000,000 can't
  // fit.
  await devtools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 10_000_000 });
  await add(page, fileOf('first.mp4', 10_000));
  await pickVideo(page, fileOf('too-much.mp4', 50_000_000));
  await expect.poll(() => toast(page)).toBe('파일을 저장할 수 없어요. 브라우저 저장 공간을 확인해주세요.');
  // Without a quotaSize the override is lifted, so the next refusal can't come from this limit.
  await devtools.send('Storage.overrideQuotaForOrigin', { origin });

  // The list of projects has a room of its own, which fills up sooner.
  await page.evaluate(() => {
    // The sizes halve from 5,000,000 down to 1 and each is tried twice. What a large piece leaves
    // free is filled by smaller ones, until there is no room for another project in the list.
    for (let size = 5_000_000; size >= 1; size = Math.floor(size / 2)) {
      for (let part = 0; part < 2; part += 1) {
        try {
          localStorage.setItem(`fill-${size}-${part}`, 'x'.repeat(size));
        } catch {
          // This much does not fit any more.
        }
      }
    }
  });
  await pickVideo(page, fileOf('second.mp4'));
  await expect
    .poll(() => toast(page))
    .toBe('기기 저장 공간이 부족하거나 저장 권한이 없어요. 공간을 확보하고 다시 시도해주세요.');
  // For second.mp4 the database had room and the list had not. Its video must therefore be gone as
  // well, which the sizes on the next line show.
  expect(await titles(page)).toEqual(['first']);
  expect(await storedSizes(page)).toEqual([10_000]);
});

test('two windows never lose each other’s projects', async () => {
  const visitor = await newVisitor();
  const [one, two] = await Promise.all([openStudio(visitor, '#projects'), openStudio(visitor, '#projects')]);
  await pickVideo(one, fileOf('one.mp4'));
  await one.waitForSelector('.card');
  await expect.poll(() => titles(two)).toEqual(['one']);
  // A project that comes from the other window appears without a message.
  expect(await toast(two)).toBe('');
  await pickVideo(two, fileOf('two.mp4'));
  await two.waitForSelector('#editor[open]');
  // This editor has been open since before the other window saved. Closing it must not write back
  // a list without `two`.
  await one.click('#editor [data-edit="close"]');
  await expect.poll(async () => (await titles(one)).sort()).toEqual(['one', 'two']);
});

test('one window connects files while another one types: the next start has all of it', async () => {
  const visitor = await newVisitor();
  const typing = await openStudio(visitor);
  // The longer the list, the later one window sees what the other has written into it.
  await typing.evaluate(() => {
    const long = { id: 'long', kind: 'sample', title: 'long', transcript: '가'.repeat(3_000_000) };
    localStorage.setItem('brinvex-mobile-projects-v1', JSON.stringify([long]));
  });
  await typing.reload();
  const connecting = await openStudio(visitor, '#shorts-create');
  // The quotes are those that JSON puts around a value, so "one" isn't found within "after one".
  // The search runs on the stored text itself, and so waits for the write and not for the screen.
  const listed = (page: Page, text: string) =>
    page.waitForFunction(text => localStorage.getItem('brinvex-mobile-projects-v1')?.includes(text), `"${text}"`);

  await editVideo(typing, 'public/assets/sample.mp4');
  await typing.click('#editor [data-tab="caption"]');
  const names = ['one', 'two', 'three'];
  for (const name of names) {
    // The windows take turns, and each waits for its own write before the other goes on. Every
    // write thus follows one from the other window, which a writer with an outdated list would
    // wipe out.
    await connecting.click('#workflow-original-select');
    await chooseFiles(connecting, '[data-action="workflow-original-file"]', fileOf(`${name}.mp4`));
    await listed(connecting, name);
    await typing.fill('#edit-headline', `after ${name}`);
    await listed(typing, `after ${name}`);
  }
  await connecting.waitForSelector('#workflow-original-help:has-text("연결됨 · three")');
  // There is no wait for the stored list this time: hiding the page must be enough to save the
  // last words before it closes.
  await typing.fill('#edit-headline', 'the last letter');
  await hideForAMoment(typing);
  await typing.close();
  await connecting.close();

  const next = await openStudio(visitor, '#projects');
  await expect.poll(async () => (await titles(next)).sort()).toEqual(['long', 'one', 'sample', 'three', 'two']);
  // Three connected files and the sample film; the record `long` was written into the list without
  // a video.
  expect(await storedSizes(next)).toHaveLength(4);
  await next.click('.card-text:has-text("sample")');
  await next.click('#editor [data-tab="caption"]');
  expect(await next.inputValue('#edit-headline')).toBe('the last letter');
});

test('the search takes letters in their order and composes Hangul', async () => {
  const visitor = await newVisitor();
  const page = await openStudio(visitor);
  for (const name of ['ABC 한강.mp4', '바다 <b>.mp4']) {
    await add(page, fileOf(name.replace(/[<>]/g, '_')));
    await expect.poll(() => titles(page)).toContain(name.replace(/[<>]/g, '_').replace('.mp4', ''));
  }
  const search = page.locator('#project-search');
  await search.click();
  // Typed key by key, because the list is filtered in between. A field that lost its focus or
  // caret on the way would miss letters or mix their order.
  await page.keyboard.type('abc');
  expect(await search.inputValue()).toBe('abc');
  expect(await titles(page)).toEqual(['ABC 한강']);
  expect(await page.innerText('.list-tools [role="status"]')).toBe('전체 1개');

  await search.fill('');
  const devtools = await visitor.newCDPSession(page);
  // Each step replaces the one before, as an input method does while a syllable grows, and
  // insertText then completes it. If the field were exchanged midway, loose letters could remain.
  for (const text of ['ㅎ', '하', '한']) {
    await devtools.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
  }
  await devtools.send('Input.insertText', { text: '한' });
  expect(await search.inputValue()).toBe('한');
  expect(await titles(page)).toEqual(['ABC 한강']);

  // The search now holds 한zz, which no title contains, and the reset has to bring back both
  // projects.
  await page.keyboard.type('zz');
  await page.click('[data-action="reset-search"]');
  expect(await titles(page)).toHaveLength(2);
});

test('a save in another window costs this one neither the tap under way nor its open choice', async () => {
  const visitor = await newVisitor();
  const [one, two] = await Promise.all([openStudio(visitor, '#projects'), openStudio(visitor, '#projects')]);
  await add(two, fileOf('first.mp4'));
  await one.hover('.list-tools .themed-trigger');
  // The button stays down while the other window's save adds a card. A click needs press and
  // release on the same element, so redrawing the trigger in between would lose it.
  await one.mouse.down();
  await add(two, fileOf('second.mp4'));
  await expect.poll(() => titles(one)).toEqual(['second', 'first']);
  await one.mouse.up();
  await one.waitForSelector('.themed-dialog[open]');

  await add(two, fileOf('third.mp4'));
  await expect.poll(() => titles(one)).toHaveLength(3);
  // The choice was opened before the third project came and must still take effect on all three.
  await one.click('.themed-dialog [value="old"]');
  expect(await titles(one)).toEqual(['first', 'second', 'third']);
});

test('a record with nothing but its id and kind has a card', async () => {
  const page = await openStudio(await newVisitor(), '#projects');
  // Written straight into the storage, past the code that saves projects, to get a record without
  // title or dates. The card then shows a title for nameless ones.
  await page.evaluate(() => localStorage.setItem('brinvex-mobile-projects-v1', '[{"id":"bare","kind":"sample"}]'));
  await page.reload();
  await expect.poll(() => titles(page)).toEqual(['제목 없는 쇼츠']);
  await page.click('.card-text');
  await page.waitForSelector('#editor [data-rec-preview]', { state: 'attached' });
});
