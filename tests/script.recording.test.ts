/*
 * Carries a sentence typed on the script page into the caption and exports the video. The
 * lettering is watched from before the export, which gives the drawn text to compare, and the
 * saved file's bytes go to the contrast check.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { editVideo, newVisitor, openStudio, setTime } from './app';
import { contrastInFile, watchLettering } from './lettering';
import { watchRoad } from './road';

test('a sentence of the script is the caption of the exported file', async () => {
  const visitor = await newVisitor();
  await watchRoad(visitor);
  const page = await openStudio(visitor);
  await editVideo(page, 'simulator/site/clips/red.mp4');
  await setTime(page, 'end', '2');
  await page.click('#editor [data-tab="caption"]');
  await page.click('text=대본에서 문장 가져오기');
  await page.waitForSelector('#script-status[data-status="saved"]');
  await page.click('[data-action="script-paragraph"]');
  await page.keyboard.insertText('오늘의 한 줄');
  await page.keyboard.press('Shift+Home');
  await page.click('[data-action="script-caption"]');

  const lettering = await watchLettering(page);
  await page.click('#editor[open] [data-edit="export"]:enabled');
  const download = page.waitForEvent('download');
  await page.click('.export-result [data-edit="save-export"]');
  const file = readFileSync(await (await download).path());

  // Keeps the drawn pieces that are part of the sentence; a blank one would pass includes, so trim
  // drops it first. Pieces such as '오늘의' and '한 줄' join to the whole, while a missing or repeated
  // one fails.
  const caption = (await lettering()).filter(({ text }) => text.trim() && '오늘의 한 줄'.includes(text));
  expect(caption.map(({ text }) => text.trim()).join(' ')).toBe('오늘의 한 줄');
  for (const piece of caption) expect(await contrastInFile(page, file, piece)).toBeGreaterThan(0.1);
});
