/*
 * Edits a video whose data breaks off partway and checks that the editor recovers, that undo and
 * redo still work, and that the trimmed length survives closing and reopening.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { drag, newProfile, newVisitor, openStudio, pickVideo } from './app';

test('a damaged spot in the source ends neither the editing nor the work so far', async () => {
  const film = readFileSync('public/assets/sample.mp4');
  const path = join(newProfile(), 'damaged.mp4');
  // Everything from the first third onward becomes zeros, while the file keeps its size: of 300
  // bytes, the last 200 would be blank.
  writeFileSync(path, film.fill(0, Math.floor(film.length / 3)));
  const page = await openStudio(await newVisitor());
  await pickVideo(page, path);
  // The locator is looked up anew at each use, so it also serves after the editor was closed and
  // reopened.
  const button = page.locator('#editor [data-edit="export"]:enabled');
  await button.waitFor();

  await drag(page, '[data-trim-edge="end"]', 80);
  await expect.poll(() => page.innerText('#toast')).toBe('이 부분을 재생하지 못해 원본을 다시 불러왔어요.');
  await button.waitFor();
  // A tap ends before the page has heard of it.
  await page.tap('[data-trim="undo"]');
  await expect.poll(() => button.innerText()).toBe('00:00~00:10 영상 만들기 (총 10.0초)');
  await page.tap('[data-trim="redo"]');
  await expect.poll(() => button.innerText()).not.toContain('10.0초');
  const label = await button.innerText();

  await page.tap('#editor [data-edit="close"]');
  await page.waitForSelector('#editor', { state: 'hidden' });
  await page.tap('.card-text');
  await expect.poll(() => button.innerText()).toBe(label);
});
