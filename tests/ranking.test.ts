import { expect, test } from 'vitest';
import { newVisitor, openStudio } from './app';

const TITLE = '[data-rank-field="title"]';

test('a reload keeps the last keystroke and its undo step, and a second window waits its turn', async () => {
  const visitor = await newVisitor();
  const page = await openStudio(visitor, '#ranking-shorts');
  await page.fill(TITLE, '마지막 글자');
  await page.reload();
  expect(await page.inputValue(TITLE)).toBe('마지막 글자');
  await page.click('[data-rank-action="undo"]');
  expect(await page.inputValue(TITLE)).toBe('끝까지 보고 고른');

  const second = await openStudio(visitor, '#ranking-shorts');
  await second.waitForSelector('[role="alert"]:has-text("다른 창에서 편집하고 있는 작업이에요.")');
  await page.click('.bottom-nav [data-nav="home"]');
  await expect
    .poll(async () => (await page.evaluate(() => navigator.locks.query())).held?.map(({ name }) => name))
    .not.toContain('kovimbra-ranking-studio');
  await second.click('text=다시 열기');
  expect(await second.inputValue(TITLE)).toBe('끝까지 보고 고른');
});

test('looking at a scene is no edit, and without a server the AI copy fails with the draft whole', async () => {
  const page = await openStudio(await newVisitor(), '#ranking-shorts');
  await page.click('[data-rank-action="demo"]');
  await page.click('.rank-quick [data-rank-edit]');
  await page.waitForSelector('#editor [data-edit="export"]:enabled');
  await page.keyboard.press('Escape');
  await page.waitForSelector('.rank-editing:not([inert])');
  expect(await page.getAttribute('[data-rank-action="undo"]', 'aria-disabled')).toBe('true');

  await page.click('[data-rank-action="produce"]');
  await expect.poll(() => page.textContent('.rank-error')).toContain('서버');
  expect(await page.textContent('.rank-dock')).toContain('선택 5개 · 원본 5개');
  expect(await page.inputValue('[data-rank-row="label"]')).toBe('기억에 남는 마무리');
});
