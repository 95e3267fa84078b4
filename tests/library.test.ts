/*
 * Walks through the library in a real browser, from saving material to using it. The first test
 * keeps two windows of one visitor open, so that what one window stores must show up in the other
 * without a reload. The second brings in local files, sends one to the upload page and returns to
 * the list.
 */
import { expect, test } from 'vitest';
import { chooseFiles, newVisitor, openStudio } from './app';

test('a link saved on the find page becomes a short, and a second window sees it', async () => {
  const visitor = await newVisitor();
  // This window opens before anything is saved and is not loaded again, so the link and the source
  // it shows later must have reached it while it was open.
  const other = await openStudio(visitor, '#saved');
  await other.getByText('저장한 영상이 없어요').waitFor();
  const page = await openStudio(visitor, '#discover');
  await page.locator('[data-app-save]').first().click();
  // The pressed state shows that the save has registered; the following steps build on that link.
  await page.waitForSelector('[data-app-save][aria-pressed="true"]');
  await page.click('.workflow-shortcuts [data-flow-jump="2"]');
  await page.click('[data-source-template]');
  await page.click('[data-source-template-set="kinetic"]');
  await page.click('[data-source-similar-channels]');
  await page.click('#sheet [data-action="close-sheet"]');
  await page.click('[data-source-shorts]');
  await page.waitForSelector('body[data-page="shorts-create"]');

  await other.click('[data-saved-library-tab="links"]');
  await other.getByText('보관한 유튜브 링크 1개').waitFor();
  await other.click('[data-action="source-exclusions"]');
  await other.locator('#source-exclusion-rows').getByText('가져온 영상').waitFor();
});

test('videos from a folder are kept without a download, and the way back finds the place in their list', async () => {
  const page = await openStudio(await newVisitor(), '#projects');
  const downloads: unknown[] = [];
  // The listener has to be in place before the import starts, or an early download would go
  // unnoticed.
  page.on('download', download => downloads.push(download));
  await page.click('[data-work-tab="videos"]');
  await chooseFiles(
    page,
    '.empty [data-action="saved-import-folder-video"]',
    ['red', 'green', 'blue'].map(name => `simulator/site/clips/${name}.mp4`),
  );
  await page.getByText('완성된 영상 3개').waitFor();
  expect(await page.textContent('[data-work-tab="projects"]')).toBe('편집 중인 작업 3');
  expect(downloads).toEqual([]);

  // The files went in as red, green, blue, yet the last card is red: the list runs from newest to
  // oldest. Its place at the bottom also means that the page has to scroll to reach it, which the
  // check of the scroll position relies on.
  await page.locator('[data-saved-video-upload]').last().click();
  await page.getByText('‘red’ 영상을 업로드 대상으로 선택했어요.').waitFor();
  await page.waitForSelector('body[data-page="upload"]');
  await page.click('#app-nav-back');
  await page.waitForSelector('[data-saved-video]');
  await expect.poll(() => page.evaluate(() => window.scrollY)).toBeGreaterThan(100);

  await page.locator('[data-saved-video-edit]').last().click();
  await page.waitForSelector('#editor[open]');
});
