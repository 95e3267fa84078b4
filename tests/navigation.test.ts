/*
 * Checks how the studio moves between views and sheets, and how each way back undoes those moves:
 * the app's own button, the browser's history and the call that a phone makes. Small helpers read
 * the heading, the title of the open sheet and whether a sheet is open, and the tests compare
 * these after each step. Later tests cover closing by a click outside, language, narrow screens,
 * the keyboard and a screen that fails to load. Order matters within each test, since each step
 * adds to or takes from the same history.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { newVisitor, openStudio, told } from './app';

const heading = (page: Page) => page.locator('main h1').innerText();
/**
 * The selector demands an open sheet, so reading the title also waits for one to open.
 */
const sheetTitle = (page: Page) => page.locator('#sheet[open] #sheet-title').innerText();
const sheetBack = (page: Page) => page.locator('#sheet [data-action="sheet-back"]').count();
/**
 * The answer is true when the app used the step for itself, and false when nothing is left to go
 * back to.
 */
const phoneBack = (page: Page) => page.evaluate(() => window.kovimbraBack());
/** The code of the guide comes after the first page, on a busy machine also after the press. */
const guideShown = (page: Page) => page.waitForSelector('#sheet[open] #sheet-title:text-is("사용 방법")');
const isOpen = (page: Page) => page.locator('#sheet').evaluate((sheet: HTMLDialogElement) => sheet.open);

test('back returns to the view before, with its scroll position and the sheet that was open over it', async () => {
  // The low viewport makes the page longer than the window; otherwise there would be no scroll
  // position to restore.
  const page = await openStudio(await newVisitor({ viewport: { width: 390, height: 480 } }), '#more');
  await heading(page);
  await page.evaluate(() => window.scrollTo(0, 120));
  await page.click('[data-action="menu"]');
  await page.click('#sheet [data-route="more"]');
  expect(await isOpen(page)).toBe(false);

  await page.click('[data-action="menu"]');
  // The link is put into the sheet so that the page changes while the sheet is still open. Going
  // back must then bring the sheet up again.
  await page.evaluate(() => {
    const link = document.createElement('a');
    link.href = '#projects';
    link.textContent = 'projects';
    document.querySelector('#sheet .sheet-body')?.append(link);
  });
  await page.click('#sheet a[href="#projects"]');
  await page.waitForURL(/#projects$/);
  await page.click('#app-nav-back');
  await page.waitForURL(/#more$/);
  expect(await sheetTitle(page)).toBe('메뉴');
  // The restored menu is the bottom sheet, so it offers no way back to another one.
  expect(await sheetBack(page)).toBe(0);

  await page.keyboard.press('Escape');
  expect(await isOpen(page)).toBe(false);
  await page.evaluate(() => window.scrollTo(0, 120));
  await page.click('.bottom-nav [data-nav="projects"]');
  await page.waitForURL(/#projects$/);
  await page.goBack();
  // The position may be restored some time after the navigation, so the test waits for it instead
  // of reading it once.
  await page.waitForFunction(() => window.scrollY === 120);
  expect(await heading(page)).toBe('설정 및 도움말');
});

test('the phone steps back through sheets, then through views, then out of the app', async () => {
  const page = await openStudio(await newVisitor());
  expect(await phoneBack(page)).toBe(false);
  await page.click('.bottom-nav [data-nav="projects"]');
  await page.click('[data-action="menu"]');
  await page.waitForSelector('#sheet[open]');
  // A click from script reaches the header's button even while a sheet lies over it, where a real
  // pointer would be blocked.
  await page.evaluate(() => document.querySelector<HTMLElement>('header [data-action="guide"]')?.click());
  await guideShown(page);
  // Three steps are used up in turn: from guide to menu, from menu to no sheet, and from projects
  // to home. The fourth finds nothing and returns false.
  expect(await phoneBack(page)).toBe(true);
  expect(await sheetTitle(page)).toBe('메뉴');
  expect(await sheetBack(page)).toBe(0);
  expect(await phoneBack(page)).toBe(true);
  expect(await isOpen(page)).toBe(false);
  expect(await phoneBack(page)).toBe(true);
  await page.waitForURL(/(#home|\/)$/);
  expect(await phoneBack(page)).toBe(false);
});

test("the browser's back button closes an open sheet and stays on the page", async () => {
  const page = await openStudio(await newVisitor());
  await page.click('.bottom-nav [data-nav="projects"]');
  await page.click('[data-action="guide"]');
  await guideShown(page);
  // The browser goes nowhere, so nothing tells when it has finished.
  await page.goBack({ timeout: 1000 }).catch(() => undefined);
  await expect.poll(() => isOpen(page)).toBe(false);
  expect(page.url()).toMatch(/#projects$/);
});

test("the browser's back button still goes back after a long day", async () => {
  const page = await openStudio(await newVisitor({ viewport: { width: 390, height: 480 } }));
  for (let visit = 0; visit < 45; visit += 1) {
    // Even visits open projects and odd ones more. The last visit is number 44, so the loop ends
    // on projects, with more one step back and projects two steps back.
    const route = visit % 2 ? 'more' : 'projects';
    await page.evaluate(name => {
      location.hash = name;
    }, route);
    await page.waitForSelector(`body[data-page="${route}"]`);
  }
  await page.goBack();
  await page.waitForSelector('body[data-page="more"]');
  await page.click('#app-nav-back');
  await page.waitForSelector('body[data-page="projects"]');
  // Going forward works only if the app's button stepped back in the browser's history; a new
  // entry would have removed what lay ahead.
  await page.goForward();
  await page.waitForSelector('body[data-page="more"] h1');
  await page.evaluate(() => window.scrollTo(0, 60));
  await page.click('.bottom-nav [data-nav="projects"]');
  await page.waitForSelector('body[data-page="projects"]');
  await page.goBack();
  await page.waitForFunction(() => window.scrollY === 60);
});

test('a click beside a sheet closes it, on every side, but marking its text never does', async () => {
  const page = await openStudio(await newVisitor({ viewport: { width: 1280, height: 800 } }));
  // The points lie above, below and to the left of the sheet in a window of 1280 by 800.
  for (const [x, y] of [
    [640, 20],
    [640, 780],
    [100, 400],
  ] as const) {
    await page.click('header [data-action="guide"]');
    await guideShown(page);
    await page.mouse.click(x, y);
    expect(await isOpen(page), `${x}, ${y}`).toBe(false);
  }
  await page.click('header [data-action="guide"]');
  await guideShown(page);
  await page.mouse.move(640, 400);
  await page.mouse.down();
  // The button is released at a point where a plain click closed the sheet. When press and release
  // hit different elements, browsers send the click to their nearest common ancestor, so the place
  // of release alone does not tell a drag from a click outside.
  await page.mouse.move(100, 400);
  await page.mouse.up();
  expect(await isOpen(page)).toBe(true);
});

test('a sheet that is opened in the turn in which another was closed keeps its back stack', async () => {
  const page = await openStudio(await newVisitor());
  const click = (hook: string) => page.evaluate(name => document.querySelector<HTMLElement>(name)?.click(), hook);
  await click('header [data-action="menu"]');
  await page.waitForSelector('#sheet[open]');
  // All three clicks run in one task. A dialog announces its closing in a later task, so that
  // event arrives when the new sheets are already open and must not clear their stack.
  await page.evaluate(() => {
    document.querySelector<HTMLElement>('#sheet [data-action="close-sheet"]')?.click();
    document.querySelector<HTMLElement>('header [data-action="menu"]')?.click();
    document.querySelector<HTMLElement>('header [data-action="guide"]')?.click();
  });
  await guideShown(page);
  // This leaves time for the late close event, so that the step back is tried after it.
  await page.waitForTimeout(50);
  await click('#sheet [data-action="sheet-back"]');
  expect(await sheetTitle(page)).toBe('메뉴');
});

test('a fragment without a page leads home, and the frame speaks the chosen language', async () => {
  const visitor = await newVisitor();
  const page = await openStudio(visitor, '#nowhere');
  expect(await page.getAttribute('body', 'data-page')).toBe('home');
  await page.click('[data-action="menu"]');
  await page.click('.locale summary');
  await page.click('[data-set-locale="ja-JP"]');
  // The menu is still open here, so its title has to change in place.
  expect(await sheetTitle(page)).toBe('メニュー');
  await told(page, '🇯🇵 日本語 (JPY) 설정이 적용됐어요.');
  expect(await page.getAttribute('html', 'lang')).toBe('ja');
  // After the reload the language can come only from what was stored.
  await page.reload();
  expect(await page.innerText('.bottom-nav [data-nav="projects"]')).toBe('マイプロジェクト');
  expect(await page.getAttribute('html', 'lang')).toBe('ja');
});

test('everything fits a narrow phone and can be reached by keyboard', async () => {
  const page = await openStudio(await newVisitor({ viewport: { width: 360, height: 640 } }), '#more');
  await heading(page);
  for (const open of ['menu', 'guide', 'storage', 'install', 'about', 'licenses', 'clear']) {
    // A missing button would be skipped silently here, but the wait for an open sheet would then
    // fail, since Escape closed the one before.
    await page.evaluate(word => document.querySelector<HTMLElement>(`[data-action="${word}"]`)?.click(), open);
    await page.waitForSelector('#sheet[open]');
    const overflow = await page.evaluate(() => {
      const sheet = document.querySelector('#sheet') as HTMLElement;
      // The larger excess of the two counts, so neither the page nor the sheet may be wider than
      // its visible area. With a scroll width of 372 in a window of 360 the result is 12, and the
      // check fails.
      return Math.max(document.documentElement.scrollWidth - innerWidth, sheet.scrollWidth - sheet.clientWidth);
    });
    expect(overflow, open).toBeLessThanOrEqual(0);
    await page.keyboard.press('Escape');
  }
  await page.focus('#app-nav-back');
  const reached = new Set<string>();
  for (let step = 0; step < 40; step += 1) {
    // The focused element is noted before Tab is pressed, so the starting button counts too.
    // Elements without an action add an empty string, which the check below ignores.
    reached.add(await page.evaluate(() => document.activeElement?.getAttribute('data-action') ?? ''));
    await page.keyboard.press('Tab');
  }
  expect([...reached]).toEqual(expect.arrayContaining(['nav-back', 'guide', 'menu', 'install', 'clear', 'create']));
});

test('a screen whose code could not be fetched says so, and opens once the network is back', async () => {
  const visitor = await newVisitor();
  // The block is set before the studio opens, so the very first attempt to load the screen fails.
  await visitor.route('**/parts/room-*', request => request.abort());
  const page = await openStudio(visitor, '#more');
  expect(await page.innerText('main [role="alert"]')).toContain('화면을 불러오지 못했어요.');
  await visitor.unrouteAll();
  await page.getByRole('button', { name: '다시 열기' }).click();
  expect(await heading(page)).toBe('설정 및 도움말');
  await page.click('[data-action="menu"]');
  const cardOverflow = () => page.locator('.locale details').evaluate(card => getComputedStyle(card).overflow);
  // Styles can take effect later than the code that builds the sheet, hence the repeated look.
  await expect.poll(cardOverflow, { message: 'its styles have come too' }).toBe('hidden');
});
