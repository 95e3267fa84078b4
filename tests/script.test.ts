/*
 * Tests the script page together with the editor that it serves: a sentence travels from the
 * script to the caption, typing survives an abrupt leave, and a step back returns to the editor.
 * It also covers a project open in two windows and the caret on a small screen. Tests that need a
 * project start from scriptOfSample, which leaves the page on the script with the editor one step
 * back.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { newVisitor, openStudio, told } from './app';

const DOCUMENT = '#script-editor [contenteditable]';
const TO_SCRIPT = 'text=대본에서 문장 가져오기';

/** The script page of the sample project, reached from its editor's caption tab over the projects page. */
async function scriptOfSample(): Promise<Page> {
  const page = await openStudio(await newVisitor(), '#projects');
  await page.click('header [data-action="guide"]');
  await page.click('#sheet [data-action="sample"]');
  await page.click('#editor [data-tab="caption"]');
  await page.fill('#edit-headline', '대본이 있는 영상');
  await page.click(TO_SCRIPT);
  await page.waitForSelector('#script-status[data-status="saved"]');
  return page;
}

test('a sentence of the script becomes the caption, and the script outlives a reload and is saved as a file', async () => {
  const page = await scriptOfSample();
  await page.fill('#script-title', '첫 대본');
  await page.click('text=어디서 시작할까요?');
  await page.click('[data-action="script-hook"]');
  await page.click('[data-action="script-paragraph"]');
  await page.keyboard.insertText('오늘의 한 줄');
  // Selects from the caret back to the start of the line, which is the sentence just inserted. The
  // caption button needs this selection.
  await page.keyboard.press('Shift+Home');
  await page.click('[data-action="script-caption"]');

  await page.waitForSelector('#editor[open] [data-panel="caption"]');
  expect(await page.inputValue('#edit-caption')).toBe('오늘의 한 줄');
  expect(new URL(page.url()).hash).toBe('#projects');

  await page.reload();
  await page.click('.card-text');
  await page.click('#editor [data-tab="caption"]');
  await page.click(TO_SCRIPT);
  await page.waitForSelector(DOCUMENT);
  // Listens before the click, because a download that starts at once would otherwise go unheard.
  const download = page.waitForEvent('download');
  await page.click('[data-action="script-export"]');
  const text = readFileSync(await (await download).path(), 'utf8');
  // The s flag lets the dot cross line breaks, so anything may stand between '첫 3초, ' and the last
  // line, while the title and the sentence must match exactly.
  expect(text).toMatch(/^# 첫 대본\n\n\n첫 3초, .*\n오늘의 한 줄\n$/s);
});

test('what is typed without a pause outlives a reload, another address and a closed page', async () => {
  const visitor = await newVisitor();
  const leave: ((page: Page) => Promise<unknown>)[] = [
    page => page.reload(),
    page => page.goto('about:blank'),
    page => page.close({ runBeforeUnload: true }),
  ];
  let written = '';
  // A round first checks what the earlier rounds wrote, then adds the sentence and leaves at once.
  // The rounds share one visitor and so its storage; what the third one wrote is checked after the
  // loop.
  for (const go of leave) {
    const page = await openStudio(visitor, '#script');
    await page.waitForSelector('#script-status[data-status="saved"]');
    expect(await page.textContent(DOCUMENT)).toBe(written);
    await page.click(DOCUMENT);
    await page.keyboard.press('Control+End');
    for (const letter of '쉬지 않고 쓴 문장.') await page.keyboard.insertText(letter);
    written += '쉬지 않고 쓴 문장.';
    await go(page);
    // A close with runBeforeUnload doesn't wait until the page is gone, but this one does. On a
    // page already closed it does nothing.
    await page.close();
  }
  const page = await openStudio(visitor, '#script');
  await expect.poll(() => page.textContent(DOCUMENT)).toBe(written);
});

test('a step back reopens the editor, also when that stood over the script page itself', async () => {
  const page = await scriptOfSample();
  await page.click('#app-nav-back');
  await page.waitForSelector('#editor[open] [data-panel="caption"]');
  // It lies where the step back was, and a click this soon would be taken for its second tap.
  await page.press('#editor [data-edit="close"]', 'Enter');

  // A change of the fragment alone keeps the document loaded, so the script page lies under the
  // editor that is opened next, and the last step back must end on '#script' instead of
  // '#projects'.
  await page.evaluate(() => location.assign('#script'));
  await page.waitForSelector(DOCUMENT);
  await page.click('[data-action="script-open-video"]');
  await page.click('#editor [data-tab="caption"]');
  await page.click(TO_SCRIPT);
  await page.click('#app-nav-back');
  await page.waitForSelector('#editor[open] [data-panel="caption"]');
  expect(new URL(page.url()).hash).toBe('#script');
});

test('the project that another window edits gets no caption, and that window’s saves leave the typing alone', async () => {
  const page = await scriptOfSample();
  // A page of the same context shares its localStorage, so both windows work on the same stored
  // project.
  const other = await openStudio(page.context(), '#projects');
  await other.click('.card-text');
  await other.click('#editor [data-tab="caption"]');

  await page.click(DOCUMENT);
  await page.keyboard.insertText('앞');
  await other.fill('#edit-headline', '다른 창의 제목');
  // The second letter has to follow the other window's save. Typed earlier, it wouldn't show that
  // the save left the text and the caret in place.
  await expect
    .poll(() => page.evaluate(() => localStorage.getItem('brinvex-mobile-projects-v1')))
    .toContain('다른 창의 제목');
  await page.keyboard.insertText('뒤');
  await page.keyboard.press('Shift+Home');
  await expect.poll(() => page.textContent('#script-selection')).toBe('앞뒤');
  expect(await page.textContent('#script-stats')).toBe('2자 · 1개 블록');
  await page.click('[data-action="script-caption"]');
  await told(page, '다른 창에서 편집하고 있는');
});

test('in a long script the caret stays in sight on a small phone', async () => {
  const page = await openStudio(await newVisitor({ viewport: { width: 360, height: 640 } }), '#script');
  await page.waitForSelector(DOCUMENT);
  for (let times = 0; times < 12; times += 1) await page.dispatchEvent('[data-action="script-storyboard"]', 'click');
  // Tests the top and the bottom of the caret at x = 100. elementFromPoint gives null outside the
  // viewport and the covering element where a bar lies on top, and contains is false for both. A
  // missing position, or one of exactly 0, counts as unseen too.
  const isCaretSeen = () =>
    page.evaluate(() => {
      const line = getSelection()?.anchorNode?.parentElement;
      const caret = getSelection()?.getRangeAt(0).getBoundingClientRect();
      return [caret?.top, caret?.bottom].every(
        y => y && line?.closest('.script-paper')?.contains(document.elementFromPoint(100, y)),
      );
    });
  await page.tap(`${DOCUMENT} > :nth-child(3)`);
  // The page makes room for a keyboard a moment after the tap.
  await page.waitForTimeout(600);
  await expect.poll(isCaretSeen).toBe(true);
  for (const key of ['ArrowDown', 'ArrowUp']) {
    // Arrow keys move the caret without changing the text, and the letter then edits at the new
    // place, so both have happened before the caret is looked for.
    for (let times = 0; times < 20; times += 1) await page.keyboard.press(key);
    await page.keyboard.press('a');
    await expect.poll(isCaretSeen).toBe(true);
  }
});
