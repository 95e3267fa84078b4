/*
 * Drives the running studio in a real browser through the editor: picking videos, writing a
 * headline, switching caption fonts and collecting trim ranges. Each test opens a studio for a
 * visitor of its own and acts through selectors. What was kept is read back from the page or from
 * local storage. Results that arrive late are polled for, since a click returns before the app has
 * answered it.
 */
import { expect, test } from 'vitest';
import { UNPLAYABLE } from '../src/render/recording/source-check';
import { editVideo, newVisitor, openStudio, pickVideo, setTime, told } from './app';

test('a picked video opens in the editor, and what is written there outlives a browser that closes', async () => {
  const page = await openStudio(await newVisitor());
  await editVideo(page, 'public/assets/sample.mp4');
  await page.click('#editor [data-tab="caption"]');
  await page.fill('#edit-headline', '닫아도 남는 제목');
  await page.reload();

  await page.click('.card-text');
  await page.click('#editor [data-tab="caption"]');
  expect(await page.inputValue('#edit-headline')).toBe('닫아도 남는 제목');
  await page.click('#editor [data-edit="close"]');
  await page.waitForSelector('#editor', { state: 'hidden' });
  expect(await page.locator('.card').count()).toBe(1);
});

test('a picked video gives its card a picture; a file without one is refused', async () => {
  const page = await openStudio(await newVisitor(), '#projects');
  await editVideo(page, 'src/render/recording/test-sources/no-length.webm');
  await expect.poll(() => page.innerText('#editor .playback-time')).toContain('/ 00:02');
  // The picture in the card comes from the video, so the test lets a running seek end before it
  // closes the editor.
  await page.waitForFunction(() => document.querySelector<HTMLVideoElement>('#editor video')?.seeking === false);
  await page.click('#editor [data-edit="close"]');
  await page.waitForSelector('#editor', { state: 'hidden' });
  expect(await page.evaluate(() => localStorage.getItem('brinvex-mobile-projects-v1'))).toContain('data:image/jpeg');

  await pickVideo(page, 'src/render/recording/test-sources/no-picture.mp4');
  await told(page, UNPLAYABLE);
  // The refused file must leave no card behind: the one counted belongs to the first video.
  expect(await page.locator('.card').count()).toBe(1);
});

test('a font that could not be fetched is asked for again', async () => {
  const page = await openStudio(await newVisitor());
  await editVideo(page, 'public/assets/sample.mp4');
  await page.click('#editor [data-tab="caption"]');
  // Blocked only once the editor is open, so that the choice of a font below is what fails.
  await page.route('**/*.woff2', route => route.abort());
  await page.fill('#edit-headline', '뷁');
  await page.click('#editor [data-tab="text"]');
  const chooseFont = (font: string) => page.click(`[data-caption-font-chip="${font}"]`);
  await chooseFont('hand');
  await told(page, '선택한 글꼴을 불러오지 못했어요.');

  await page.unroute('**/*.woff2');
  // Choosing another font first makes the next click on the failed one a real change again.
  await chooseFont('gothic');
  // The check is made with the syllable that was typed, because a font can be loaded for some
  // characters and not for others.
  const isThere = (font: string) => page.evaluate(font => document.fonts.check(font, '뷁'), `700 24px ${font}`);
  await expect.poll(() => isThere('Pretendard')).toBe(true);
  await chooseFont('hand');
  await expect.poll(() => isThere('TrevaskHand')).toBe(true);
});

test('a double tap deletes one collected range, and not the next one too', async () => {
  const page = await openStudio(await newVisitor());
  await editVideo(page, 'public/assets/sample.mp4');
  await setTime(page, 'end', '2');
  const ranges = page.locator('[data-trim-remove]');
  for (const count of [1, 2, 3, 4, 5]) {
    await page.click('[data-trim="add-range"]');
    await expect.poll(() => ranges.count()).toBe(count);
  }
  // A double tap that counted twice would leave 3 ranges instead of 4 in the first round.
  for (const [left, button] of [
    [4, '[data-trim-remove="0"]'],
    [3, '[data-trim="remove-range"]'],
  ] as const) {
    await page.locator(button).scrollIntoViewIfNeeded();
    // Measured once, before both taps: the second one hits the same spot, where the button of the
    // next range may have moved up by then.
    const { x = 0, y = 0 } = (await page.locator(button).boundingBox()) ?? {};
    // On a busy machine the answer to the first tap can take longer than a double tap.
    await Promise.all([1, 2].map(() => page.touchscreen.tap(x + 10, y + 10)));
    await expect.poll(() => ranges.count()).toBe(left);
  }
});
