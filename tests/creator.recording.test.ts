import { expect, test } from 'vitest';
import { chooseFiles, newVisitor, openStudio, told } from './app';

test('a finished short is handed to the calendar, and plays from its post after a reload', async () => {
  const page = await openStudio(await newVisitor(), '#projects');
  await chooseFiles(page, '#main [data-action="upload"]', 'src/render/recording/test-sources/no-sound.mp4');
  await page.click('#editor [data-edit="export"]:enabled');
  await page.click('text=업로드 달력에 연결');
  await page.click('#creator-post-form [type="submit"]');
  await told(page, '업로드 일정을 저장했어요.');

  await page.reload();
  await page.click('[data-creator-play]');
  const player = page.locator('.video-viewer video');
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.duration)).toBeGreaterThan(0.5);
});
