/*
 * Produces real ranking videos in the browser and checks the downloaded name and the playing time.
 * The first test joins two clips, one of them trimmed in the editor, and then finds the way from
 * the saved video back to its draft; the second renders the practice draft.
 */
import { expect, test } from 'vitest';
import { newVisitor, openStudio } from './app';

test('two files, one trimmed in the editor, become a saved video that leads back to its draft', async () => {
  const page = await openStudio(await newVisitor(), '#ranking-shorts');
  await page.fill('[data-rank-field="subtitle"]', '두 장면');
  await page.uncheck('[data-rank-card="enabled"]');
  await page.setInputFiles('.rank-file', 'simulator/site/clips/red.mp4');
  await page.fill('.rank-editing:not([inert]) [data-rank-row="end"]', '1');
  await page.click('[data-rank-action="next"]');
  await page.setInputFiles('.rank-file', 'simulator/site/clips/blue.mp4');
  await page.click('.rank-scene [data-rank-edit]');
  await page.waitForSelector('#editor [data-edit="export"]:enabled');
  // The second clip now lasts 1.5 seconds and the first was cut to 1, which makes the 2.5 seconds
  // expected below.
  await page.fill('[data-trim-time="end"]', '0:01.5');
  await page.keyboard.press('Enter');
  await page.click('#editor [data-edit="export"]');
  await page.waitForSelector('text=직접 편집한 구간 · 2.5초');

  // The wait begins before the tap, since a download that came earlier would be missed.
  const download = page.waitForEvent('download');
  await page.click('[data-rank-action="produce"]');
  expect((await download).suggestedFilename()).toMatch(/^두 장면\.(webm|mp4)$/);
  await page.click('[data-rank-action="upload"]');
  const player = page.locator('body[data-page="upload"] main video');
  // With 0 digits toBeCloseTo allows a difference of less than half a second, as a recording
  // doesn't match its plan to the frame.
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.duration)).toBeCloseTo(2.5, 0);

  await page.goBack();
  // The empty draft takes the place of the finished one, so the subtitle found at the end must
  // come from the saved video.
  await page.click('[data-rank-action="new"]');
  await page.waitForSelector('.rank-dock:has-text("선택 0개")');
  await page.click('[data-flow-jump="2"]');
  await page.click('[data-saved-library-tab="finished"]');
  await page.click('[data-saved-video-edit]');
  await page.waitForSelector('text=✓ 완성된 영상');
  expect(await page.inputValue('[data-rank-field="subtitle"]')).toBe('두 장면');
});

test('without a server the practice draft becomes a file as long as its preview', async () => {
  const page = await openStudio(await newVisitor(), '#ranking-shorts');
  await page.click('[data-rank-action="demo"]');
  // The whole length shown here, 17.5 seconds, is what the finished file is measured against.
  await page.waitForSelector('.rank-time:text("0:00.0 / 0:17.5")');
  const download = page.waitForEvent('download');
  await page.click('[data-rank-action="render"]');
  expect((await download).suggestedFilename()).toMatch(/^오늘의 장면 베스트\.(webm|mp4)$/);
  await page.click('[data-rank-action="watch"]');
  const player = page.locator('.video-viewer video');
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.duration)).toBeCloseTo(17.5, 0);
});
