import { expect, test } from 'vitest';
import { editVideo, newVisitor, openStudio, pickVideo } from './app';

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
  await page.waitForFunction(() => document.querySelector<HTMLVideoElement>('#editor video')?.seeking === false);
  await page.click('#editor [data-edit="close"]');
  await page.waitForSelector('#editor', { state: 'hidden' });
  expect(await page.evaluate(() => localStorage.getItem('brinvex-mobile-projects-v1'))).toContain('data:image/jpeg');

  await pickVideo(page, 'src/render/recording/test-sources/no-picture.mp4');
  await expect.poll(() => page.innerText('#toast')).toBe('영상을 재생할 수 없어요. 다른 형식의 파일을 선택해주세요.');
  expect(await page.isDisabled('.editor-bottom [data-edit="export"]')).toBe(true);
});
