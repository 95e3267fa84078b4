/*
 * Makes real shorts, hands them to the upload calendar and checks that their posts can still play
 * them after reloads and beside a second window. The helpers are steps that build on each other:
 * making or reopening a short leads to the result that can be handed over, handing over opens the
 * post form, and saving the form gives a post that can be played.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { chooseFiles, newVisitor, openStudio, told } from './app';

const FORM = '#creator-post-form';

/**
 * Returns as soon as the export is pressed. The click in handOver then waits until the result
 * offers its button.
 */
async function makeShort(page: Page, path: string): Promise<void> {
  await page.click('[data-nav="projects"]:visible');
  await chooseFiles(page, '#main [data-action="upload"]', path);
  await page.click('#editor [data-edit="export"]:enabled');
}

/**
 * Of several projects, the click takes the first in the list.
 */
async function reopenShort(page: Page): Promise<void> {
  await page.click('[data-nav="projects"]:visible');
  await page.click('[data-project]');
  await page.click('#editor [data-edit="resume-export"]');
}

async function handOver(page: Page): Promise<void> {
  await page.click('text=업로드 달력에 연결');
  await page.waitForSelector(FORM);
}

async function savePost(page: Page): Promise<void> {
  await page.click(`${FORM} [type="submit"]`);
  await told(page, '업로드 일정을 저장했어요.');
}

/**
 * The duration is NaN until the video's metadata is read, and NaN is greater than nothing, so the
 * poll goes on until a real file has loaded.
 */
async function playPost(page: Page, index = 0): Promise<void> {
  await page.click(`[data-creator-play] >> nth=${index}`);
  const player = page.locator('.video-viewer video');
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.duration)).toBeGreaterThan(0.5);
}

test('a finished short is handed to the calendar, and plays from its post after a reload, where it can be saved', async () => {
  const visitor = await newVisitor();
  const page = await openStudio(visitor, '#projects');
  await makeShort(page, 'src/render/recording/test-sources/no-sound.mp4');
  await handOver(page);
  await savePost(page);
  await reopenShort(page);
  await handOver(page);
  await savePost(page);
  // By now that can be the only place where it is left. Saved again later, or from its other post, it is still one file.
  for (const post of [0, 1, 0]) {
    // A reload in each round drops what the page held in memory, so the video has to come from
    // storage.
    await page.reload();
    await playPost(page, post);
    await page.click('.video-viewer summary');
    await page.click('.video-viewer >> text=파일 저장');
    await told(page, '다운로드를 시작했어요. 내 영상에서도 다시 볼 수 있어요.');
  }
  const library = await openStudio(visitor, '#saved');
  await library.click('text=완성된 영상 보기');
  // Counting doesn't wait for anything, so the first entry has to be there before it.
  await library.waitForSelector('[data-saved-video-edit]');
  expect(await library.locator('[data-saved-video-edit]').count()).toBe(1);
  await library.click('[data-saved-video-edit]');
  await library.waitForSelector('#editor [data-edit="export"]:enabled');
});

test('two windows each hand over a short, one of them twice, and keep it with what was typed beside it', async () => {
  const visitor = await newVisitor();
  // Both pages belong to one visitor and so share their storage, which is what lets one window's
  // start endanger the other's video.
  const [first, second] = [await openStudio(visitor), await openStudio(visitor)];
  await makeShort(second, 'simulator/site/clips/red.mp4');
  // This post stays unsaved until the end. Its video has to survive the reload of the other window
  // all the same.
  await handOver(second);
  await makeShort(first, 'src/render/recording/test-sources/no-sound.mp4');
  await handOver(first);
  // Typed but not saved: handing over the same short again after the reload has to bring the form
  // back with this note.
  await first.fill(`${FORM} [name="notes"]`, '메모');
  // A start removes the videos that nobody needs.
  await first.reload();
  await reopenShort(first);
  await handOver(first);
  expect(await first.inputValue(`${FORM} [name="notes"]`)).toBe('메모');
  for (const page of [second, first]) {
    await savePost(page);
    await playPost(page);
  }
});
