/*
 * Drives one editing session from picked file to saved shorts and back. Two ranges are collected
 * from the sample video, each is made into a short, one of them is looked at, and the batch is
 * closed. The label and the height of two controls, read just before the batch starts, are what
 * the editor must show again at the end.
 */
import { expect, test } from 'vitest';
import { editVideo, newVisitor, openStudio, setTime } from './app';

test('collected ranges become saved shorts, and the editor comes back as it was left', async () => {
  const page = await openStudio(await newVisitor());
  const downloads: string[] = [];
  page.on('download', file => downloads.push(file.suggestedFilename()));
  await editVideo(page, 'public/assets/sample.mp4');
  const setRange = async (start: number, end: number) => {
    await setTime(page, 'start', String(start));
    await setTime(page, 'end', String(end));
  };
  await page.waitForSelector('#editor [data-edit="export"]:enabled');
  await setRange(0, 1);
  // The first press collects the present range, the second begins another.
  await page.click('[data-trim="add-range"]');
  await page.click('[data-trim="add-range"]');
  await setRange(3, 4);
  const remove = page.locator('[data-trim="remove-range"]');
  const active = await remove.textContent();
  const make = page.locator('[data-trim="make-added-each"]');
  // Scrolling comes first because the click would otherwise scroll by itself, after the position
  // was read.
  await make.scrollIntoViewIfNeeded();
  const place = (await make.boundingBox())?.y ?? 0;
  await make.click();

  await page.waitForSelector('[data-batch-action="open-saved"]:enabled');
  // The ranges 0 to 1 and 3 to 4 make two seconds. The pattern leaves the tenths open, so 2.0 and
  // 2.9 both pass.
  expect(await page.textContent('#batch-summary-count')).toMatch(/^2 \/ 2개 완성 · 총 2\.\d초$/);
  expect(downloads).toHaveLength(2);

  // Looking at a short in the editor is no edit.
  await page.click('[data-batch-edit] >> nth=0');
  await page.waitForSelector('#editor [data-trim="add-range"]');
  await page.keyboard.press('Escape');
  await page.waitForSelector('#editor[open]', { state: 'detached' });
  expect(await page.locator('.batch-card video').count()).toBe(2);

  await page.click('[data-batch-action="close"] >> nth=0');
  await expect.poll(() => remove.textContent()).toBe(active);
  await expect.poll(async () => Math.abs(((await make.boundingBox())?.y ?? 0) - place)).toBeLessThan(5);
});
