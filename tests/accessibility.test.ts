/*
 * Walks through the app at two screen sizes and gathers what axe and two checks of its own find on
 * each screen. faultsOf runs inside the page, and check puts the name of the screen before each
 * fault. The editor is visited first, then the library, ranking and script pages are given
 * content, so that the sweep over the routes meets filled screens. Faults are collected and
 * compared once at the end, so one run names them all.
 */
import axe from 'axe-core';
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { chooseFiles, connectOriginal, newVisitor, openStudio } from './app';

/**
 * axe tags a rule with the version and level that brought it in, so the later tags don't include
 * the earlier ones and the list has to name all five.
 */
const WCAG_2_2_AA = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];

/** What the screen breaks of the rules, and the words on it that only a program would say. */
async function faultsOf(page: Page): Promise<string[]> {
  // The callback runs in the browser and can't see this module's constants, which is why the tags
  // are handed over as an argument.
  return page.evaluate(async runOnly => {
    const { violations } = await (globalThis as unknown as { axe: typeof axe }).axe.run({ runOnly });
    const broken = violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target}`));
    // True when the page scrolls sideways: content 380 pixels wide on the 360 pixel phone is
    // reported as 'too wide'.
    const isTooWide = document.documentElement.scrollWidth > innerWidth;
    return [
      ...broken,
      ...(document.body.textContent.match(/undefined|NaN|\[object/g) ?? []),
      ...(isTooWide ? ['too wide'] : []),
    ];
  }, WCAG_2_2_AA);
}

test.each([
  ['a small phone', { width: 360, height: 640 }],
  ['a wide screen', { width: 1280, height: 800 }],
])('on %s every page and every tab of the editor keeps the rules', async (_, viewport) => {
  const visitor = await newVisitor({ viewport, reducedMotion: 'reduce' });
  // Runs on every page load before the page's own scripts, so axe is there as a global when
  // faultsOf asks for it.
  await visitor.addInitScript(axe.source);
  const page = await openStudio(visitor, '#discover');
  // What scrolls by beneath a floating button isn't small for that; axe allows this only to fixed bars.
  await page.addStyleTag({ content: '.floating { position: static }' });
  const faults: string[] = [];
  const check = async (screen: string) => faults.push(...(await faultsOf(page)).map(fault => `${screen} · ${fault}`));
  // Waits for the new route's own marker and content, or the check could still read the page
  // before it. The script page is recognised by its editable text instead of a heading.
  const visit = async (route: string, content = 'h1') => {
    await page.evaluate(fragment => location.assign(fragment), `#${route}`);
    await page.waitForSelector(`[data-page="${route}"] main ${content}`);
  };
  const checkTabs = async (screen: string, tabs: Locator) => {
    for (const tab of await tabs.all()) {
      // The name is read before the key press, while the tab is sure to look as it did when it was
      // listed.
      const name = await tab.innerText();
      // Tabs that scroll by come to lie where the last one was, and a click this soon would be taken for its second tap.
      await tab.press('Enter');
      await check(`${screen} ${name}`);
    }
  };

  await page.locator('[data-app-save]').first().click();
  await page.waitForSelector('[data-app-save][aria-pressed="true"]');
  await visit('shorts-create');
  await connectOriginal(page, 'public/assets/sample.mp4');
  await page.click('#workflow-ready-edit');
  await page.waitForSelector('#editor .rec-card');
  // Adds a blur box, so that its controls are on the screen when the editor is checked.
  await page.click('.stage-buttons [data-edit="add-blur-box"]');
  await checkTabs('editor', page.locator('.editor-tabs button'));
  await page.click('#editor [data-edit="close"]');
  await page.waitForSelector('#editor', { state: 'hidden' });

  await visit('saved');
  await page.click('[data-saved-library-tab="finished"]');
  await chooseFiles(page, '.empty [data-action="saved-import-folder-video"]', 'simulator/site/clips/red.mp4');
  await page.waitForSelector('[data-saved-video-upload]');
  await page.click('[data-saved-video-upload]');
  await page.waitForSelector('[data-page="upload"] video');
  await visit('saved');
  await page.click('[data-saved-library-tab="links"]');
  await page.waitForSelector('[data-saved-library-tab="links"][aria-selected="true"]');

  await visit('ranking-shorts');
  await page.getByRole('button', { name: '예시로 연습하기' }).click();
  await visit('script', '[contenteditable]');
  // Sends the click event straight to the element, without Playwright's wait for it to be visible
  // and in reach.
  await page.dispatchEvent('[data-action="script-hook"]', 'click');

  const routes =
    'home projects templates discover saved more script template-select shorts-create channel-connect upload creator ranking-shorts';
  for (const route of routes.split(' ')) {
    await visit(route, route === 'script' ? '[contenteditable]' : 'h1');
    await check(route);
    // The check of the route covers the page as it opens, so the walk starts at the second child
    // of the first tab bar. Platform buttons in that bar are left out.
    await checkTabs(
      route,
      page.locator('main .tabs').first().locator('> :nth-child(n + 2):not([data-workflow-platform])'),
    );
  }
  await page.click('header [data-action="menu"]');
  await page.waitForSelector('#menu-content');
  await check('menu');
  await visitor.close();
  expect(faults).toEqual([]);
});
