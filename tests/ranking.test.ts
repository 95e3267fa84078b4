/*
 * Checks the ranking studio around its draft: what a reload keeps, which window may edit, what
 * counts as an edit, and how production deals with a missing server or with someone leaving. Each
 * test starts with a new visitor, so its draft and settings are its own.
 */
import { expect, test } from 'vitest';
import { newVisitor, openStudio } from './app';

const TITLE = '[data-rank-field="title"]';

test('a reload keeps the last keystroke and its undo step, and a second window waits its turn', async () => {
  const visitor = await newVisitor();
  const page = await openStudio(visitor, '#ranking-shorts');
  await page.fill(TITLE, '마지막 글자');
  await page.reload();
  expect(await page.inputValue(TITLE)).toBe('마지막 글자');
  // The undo comes after the reload, so the step must have been stored along with the text. It
  // brings back the title that the draft began with.
  await page.click('[data-rank-action="undo"]');
  expect(await page.inputValue(TITLE)).toBe('끝까지 보고 고른');

  const second = await openStudio(visitor, '#ranking-shorts');
  await second.waitForSelector('[role="alert"]:has-text("다른 창에서 편집하고 있는 작업이에요.")');
  await page.click('.bottom-nav [data-nav="home"]');
  // The lock shows who is editing. Leaving the page gives it up a little later, and reopening the
  // second window before that would only meet the same notice again.
  await expect
    .poll(async () => (await page.evaluate(() => navigator.locks.query())).held?.map(({ name }) => name))
    .not.toContain('kovimbra-ranking-studio');
  await second.click('text=다시 열기');
  expect(await second.inputValue(TITLE)).toBe('끝까지 보고 고른');
});

test('looking at a scene is no edit', async () => {
  const page = await openStudio(await newVisitor(), '#ranking-shorts');
  await page.click('[data-rank-action="demo"]');
  // Opens the editor on a scene and leaves it unchanged; an undo step would show that the draft
  // had been written all the same.
  await page.click('.rank-quick [data-rank-edit]');
  await page.waitForSelector('#editor [data-edit="export"]:enabled');
  await page.keyboard.press('Escape');
  await page.waitForSelector('.rank-editing:not([inert])');
  expect(await page.getAttribute('[data-rank-action="undo"]', 'aria-disabled')).toBe('true');
});

test('a server that is away stops production before it changes the draft, and who has none needs none', async () => {
  const page = await openStudio(await newVisitor(), '#ranking-shorts');
  // An address on this machine at which no server is expected to answer, so the request fails
  // without leaving it.
  await page.evaluate(() => localStorage.setItem('kovimbra-catalog-server-v1', 'http://127.0.0.1:9'));
  for (const clip of ['red', 'blue']) {
    await page.setInputFiles('.rank-file', `simulator/site/clips/${clip}.mp4`);
    await page.waitForSelector(`.rank-original:has-text("${clip}.mp4")`);
    await page.click('[data-rank-action="next"]');
  }
  await page.click('[data-rank-action="produce"]');
  await expect.poll(() => page.textContent('.rank-error')).toContain('‘AI 제목·설명 자동 추천’을 끄면');
  expect(await page.locator('[data-rank-field="aiSceneCopy"]').evaluate(box => box === document.activeElement)).toBe(
    true,
  );
  // Still one draft: the refused attempt hasn't started another.
  expect(await page.locator('.rank-draft-list > *').count()).toBe(1);
  await page.evaluate(() => localStorage.removeItem('kovimbra-catalog-server-v1'));
  await page.click('[data-rank-action="produce"]');
  await page.waitForSelector('.rank-progress:has-text("AI 추천 없이 영상 만들기")');

  // Leaving is tried through the navigation and through the back function. Both ask first, and
  // `false` keeps the production running; only `true` further down leaves.
  await page.click('.bottom-nav [data-action="create"]');
  await page.click('[data-leave="false"]');
  await page.evaluate(() => window.kovimbraBack());
  await page.click('[data-leave="false"]');
  await page.waitForSelector('.rank-progress:has-text("영상 만들기")');
  await page.click('.bottom-nav [data-nav="home"]');
  await page.click('[data-leave="true"]');
  await page.waitForSelector('body[data-page="home"]');
});

test('the time display follows the edits, and a card font that failed once is fetched again', async () => {
  const page = await openStudio(await newVisitor(), '#ranking-shorts');
  await page.click('[data-rank-action="demo"]');
  // The practice draft lasts 17.5 seconds, and this shorter scene takes one second off.
  await page.fill('.rank-editing:not([inert]) [data-rank-row="end"]', '1');
  expect(await page.textContent('.rank-time')).toBe('0:00.0 / 0:16.5');

  // A stylesheet from another origin, whose rules a script may not read, is in the page while the
  // card font is loaded.
  await page.route('http://elsewhere.test/*', route => route.fulfill({ contentType: 'text/css', body: 'b {}' }));
  await page.addStyleTag({ url: 'http://elsewhere.test/foreign.css' });
  await page.route('**/text-serif.woff2', route => route.abort());
  await page.selectOption('[data-rank-card="font"]', 'serif', { force: true });
  await page.waitForSelector('.rank-error:has-text("순위 화면 글꼴을 불러오지 못했어요.")');
  // From here the font can be fetched, so the preview must ask for it again and not hold on to the
  // failure. A time past 0:00.0 shows that it plays.
  await page.unrouteAll();
  await page.click('[data-rank-action="preview"]');
  await expect.poll(() => page.textContent('.rank-time')).not.toMatch(/^0:00\.0/);
});
