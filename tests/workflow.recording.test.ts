/*
 * Makes whole shorts by touch, from the home page to the downloaded file, once with a restart
 * afterwards and once without a network. beginShort leaves the editor open with a range of two
 * seconds, and finishShort starts from exactly there, so they are called in this order and a test
 * can change the short between them. The downloaded bytes are returned, so that a test can look
 * into the finished video itself.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { expect, inject, onTestFinished, test } from 'vitest';
import { startServer } from '../simulator/server/server';
import { connectOriginal, newVisitor, openStudio, setTime } from './app';
import { contrastInFile, watchLettering } from './lettering';
import { watchRoad } from './road';

const PLAYER = '[data-workflow-output-preview]';

/** From the home page into the editor, with two seconds of a file in the chosen template. */
async function beginShort(page: Page, template: string): Promise<void> {
  // Returns the labels of all such buttons, so comparing the whole list also shows that just one
  // next step is offered.
  const nextStep = () => page.locator('main .button.next').allInnerTexts();
  await page.tap(`[data-workflow-template-set="${template}"]`);
  await page.waitForURL(/#shorts-create$/);
  await expect.poll(nextStep).toEqual(['원본 영상 선택']);
  await connectOriginal(page, 'simulator/site/clips/red.mp4');
  expect(await page.innerText('#workflow-original-help')).toBe('연결됨 · red');
  expect(await nextStep()).toEqual(['쇼츠 만들기 · 결과 확인']);

  await page.tap('#workflow-waveform-recommend');
  await page.waitForSelector('#editor [data-edit="export"]:enabled');
  await setTime(page, 'start', '0');
  await setTime(page, 'end', '2');
}

/** From the editor over the download step, where the title is typed, to the saved file. */
async function finishShort(page: Page, title: string): Promise<Buffer> {
  await page.tap('#editor [data-edit="export"]:enabled');
  await page.getByRole('button', { name: '채널 선택·업로드로' }).tap({ timeout: 60_000 });
  // A visitor who is not signed in is told about it here. Waiting for the message lets the step
  // settle before a title is typed.
  await page.waitForSelector('#upload-copy-status:has-text("로그인")');
  const player = page.locator(PLAYER);
  // The promise of play() is fulfilled when playback begins, and by then the duration is known. A
  // recording of 2.04 seconds, for example, has to be shown as 2초.
  const seconds = await player.evaluate((video: HTMLVideoElement) => video.play().then(() => video.duration));
  const badge = () => page.innerText('[data-workflow-output-duration]');
  await expect.poll(badge).toContain(`재생 길이 ${Math.round(seconds)}초`);

  await page.fill('#youtube-upload-title', title);
  // The wait starts before the tap, as a download that begins at once could otherwise be missed.
  // It is awaited only afterwards.
  const download = page.waitForEvent('download');
  await page.tap('[data-action="workflow-save-output"]');
  const file = readFileSync(await (await download).path());
  // Reads the previewed video from the player's own address. Equal sizes tie the saved file to the
  // one that was shown.
  const size = await player.evaluate(async ({ src }: HTMLVideoElement) => (await (await fetch(src)).blob()).size);
  expect(file).toHaveLength(size);
  return file;
}

test('a first visit leads from a template to a saved short, whose texts outlive a restart', async () => {
  const visitor = await newVisitor({ permissions: ['clipboard-read', 'clipboard-write'] });
  await watchRoad(visitor);
  const page = await openStudio(visitor);
  await beginShort(page, 'layout-paper');
  await finishShort(page, '첫 쇼츠');
  // The line break at the front is a test of exactness: HTML drops the first line break of a
  // textarea when the text is written into the markup.
  await page.fill('#youtube-upload-description', '\n설명 #쇼츠');
  await page.tap('[data-upload-copy="title"]');
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('첫 쇼츠');

  await page.reload();
  // Playing after the reload shows that the video was kept as well, not just the texts.
  await page.locator(PLAYER).evaluate((video: HTMLVideoElement) => video.play());
  expect(await page.inputValue('#youtube-upload-title')).toBe('첫 쇼츠');
  expect(await page.inputValue('#youtube-upload-description')).toBe('\n설명 #쇼츠');
  // The message about signing in, which finishShort waited for, must not return when the texts are
  // already there.
  expect(await page.textContent('#upload-copy-status')).toBe('');
});

test('one look at the home page is enough to make a short offline, even with a rare syllable', async () => {
  const server = await startServer({ root: inject('build') });
  onTestFinished(() => server.close());
  // The offline start depends on a service worker, so this visitor has to allow them.
  const visitor = await newVisitor({ serviceWorkers: 'allow' });
  await watchRoad(visitor);
  const first = await visitor.newPage();
  await first.goto(server.url);
  // The installation ends with the removal of earlier releases.
  await first.evaluate(() => caches.open('kovimbra-v1'));
  // The old cache was created by the test itself, so its disappearance can be awaited. Going
  // offline earlier could interrupt the installation halfway.
  await expect.poll(() => first.evaluate(() => caches.has('kovimbra-v1'))).toBe(false);
  await first.close();
  // The connection is cut on both sides, at the server and in the browser, so the next page has to
  // live on what the first visit stored.
  server.faults.offline = true;
  await visitor.setOffline(true);

  const page = await visitor.newPage();
  await page.goto(server.url);
  await beginShort(page, 'kinetic');
  await page.tap('#editor [data-tab="caption"]');
  await page.fill('#edit-headline', '똠얌꿍');
  await page.locator('#edit-headline').blur();
  await page.waitForSelector('#editor:not(.keyboard-editing)');
  // Watching begins after the headline is typed and before the export, so the lettering of the
  // finished video is among what it reports.
  const lettering = await watchLettering(page);
  const file = await finishShort(page, '똠얌꿍 끓이기');

  const headlines = (await lettering()).filter(({ text }) => text.includes('똠'));
  // Comparing with an array checks its length too: exactly one entry may contain the syllable, and
  // the font must have had its syllables when it was drawn.
  expect(headlines).toMatchObject([{ family: 'Pretendard', hadSyllables: true }]);
  for (const headline of headlines) expect(await contrastInFile(page, file, headline)).toBeGreaterThan(0.1);
});
