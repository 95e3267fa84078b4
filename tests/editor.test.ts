import { expect, test } from 'vitest';
import { newVisitor, openStudio, pickVideo } from './app';

test('a picked video opens in the editor, and what is written there outlives a browser that closes', async () => {
  const page = await openStudio(await newVisitor());
  await pickVideo(page, 'public/assets/sample.mp4');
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
