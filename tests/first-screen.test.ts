/*
 * Checks that the main part of each page is visible without scrolling, on two sizes of phone. The
 * pages would be empty for a new visitor, so the test first saves a video, imports a finished one,
 * writes a post and connects an original. Then it goes through the routes and probes the screen at
 * points of each part. Parts that fail are collected and compared at the end, so one run names
 * them all.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { chooseFiles, connectOriginal, newVisitor, openStudio } from './app';

/** What a creator comes to a page for. */
const purposes: [route: string, part: string][] = [
  ['discover', '.video-cards > li'],
  ['saved', '.video-cards > li'],
  ['upload', '[data-action="workflow-save-output"]'],
  ['shorts-create', '[data-action="workflow-batch"]'],
  ['script', '#script-editor [contenteditable]'],
  ['creator', '.creator-grid'],
  ['ranking-shorts', '.rank-frame'],
];

/** Whether a part lies between the bars of the screen, with so many pixels of it at least, and nothing over it. */
const isSeen = (page: Page, part: string, least: number) =>
  page
    .locator(part)
    .first()
    .evaluate((element, pixels) => {
      // Probes two points on the vertical middle line, 2 pixels inside the edges. With 40 pixels
      // asked of a part 300 high, these are at 2 and 38; with ALL the second one is at 298.
      const { left, top, width, height } = element.getBoundingClientRect();
      const end = Math.min(height, pixels) - 2;
      return [2, end].every(y => {
        const hit = document.elementFromPoint(left + width / 2, top + y);
        // Outside the screen there is no hit, and both sides are falsy. A hit on a parent counts
        // as seen, one on a bar or any other element over the part does not.
        return element.contains(hit) || hit?.contains(element);
      });
    }, least);

/**
 * The smaller of this and the height is the height itself, so the whole part is asked for.
 */
const ALL = Number.POSITIVE_INFINITY;

test.each([
  ['whole on a phone', { width: 390, height: 844 }, ALL],
  ['begun on a small one', { width: 360, height: 640 }, 40],
])('what one comes for is on the first screen, %s', async (_, viewport, least) => {
  const page = await openStudio(await newVisitor({ viewport, reducedMotion: 'reduce' }), '#discover');
  const visit = async (route: string, part: string) => {
    await page.evaluate(fragment => location.assign(fragment), `#${route}`);
    await page.waitForSelector(`[data-page="${route}"] main ${part}`);
    // Being visible is judged from the top of the page, wherever the last step had scrolled to.
    await page.evaluate(() => scrollTo(0, 0));
  };
  await page.locator('[data-app-save]').first().click();
  await page.waitForSelector('[data-app-save][aria-pressed="true"]');
  await visit('saved', '[role="tab"]');
  await page.click('[data-saved-library-tab="finished"]');
  await chooseFiles(page, '.empty [data-action="saved-import-folder-video"]', 'simulator/site/clips/red.mp4');
  await page.waitForSelector('[data-saved-video-upload]');
  const hidden: string[] = [];
  // The route is only a label for the message here; the page has to be open already.
  const check = async (route: string, part: string) => {
    if (!(await isSeen(page, part, least))) hidden.push(`${route} ${part}`);
  };
  await check('finished videos', '.video-cards > li');
  await page.click('[data-saved-video-upload]');
  await page.waitForSelector('[data-page="upload"] video');
  await visit('creator', '#creator-post-form');
  await page.fill('#creator-post-form [name="title"]', '퇴근길 20분 파스타');
  await page.press('#creator-post-form [name="title"]', 'Enter');
  await page.waitForSelector('#creator-day-box h3');
  await page.evaluate(() => scrollTo(0, 0));
  // On the small phone the posts of a day may lie further down, so they are not asked for there.
  if (least === ALL) await check('the posts of a day', '#creator-day-box h3');
  await visit('shorts-create', '#workflow-original-select');
  await connectOriginal(page, 'public/assets/sample.mp4');

  for (const [route, part] of purposes) {
    await visit(route, part);
    await check(route, part);
  }
  // Whichever field of a ranking is edited, its picture shows the change.
  for (const field of ['[data-rank-field="title"]', '[data-rank-row="label"]']) {
    // Here the scroll position stays as the field needs it, because the frame has to be visible
    // beside that field.
    await page.locator(field).first().scrollIntoViewIfNeeded();
    await check(field, '.rank-frame');
  }
  await visit('shorts-create', '[data-action="workflow-batch"]');
  await page.click('[data-action="workflow-batch"]');
  await page.waitForSelector('#batch-submit');
  await check('batch', '#batch-submit');
  expect(hidden).toEqual([]);
});
