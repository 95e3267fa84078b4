/*
 * Plays through the calendar and its neighbouring tabs: posts and half-written posts in one or two
 * windows, the way back, the guide and a damaged document. Windows opened from the same visitor
 * share their storage, and the two-window tests rest on that. Reloads are used throughout to tell
 * what was stored from what the page merely still shows.
 */
import { readFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { newVisitor, openStudio, told } from './app';

const KEY = 'kovimbra-creator-v1';
const TITLE = '#creator-post-form [name="title"]';

/**
 * Tells the open tab by its pressed state, which is how the tests follow the navigation.
 */
const shownTab = (page: Page) => page.getAttribute('.creator-studio .tabs [aria-pressed="true"]', 'data-creator-tab');

async function addPost(page: Page, title: string): Promise<void> {
  await page.fill(TITLE, title);
  await page.press(TITLE, 'Enter');
  await told(page, '업로드 일정을 저장했어요.');
}

test('two windows each add a post, a lost write comes back, and the home entry counts them', async () => {
  const visitor = await newVisitor();
  const [first, second] = [await openStudio(visitor, '#creator'), await openStudio(visitor, '#creator')];
  await addPost(first, '첫째');
  // The second window adds its post only when the first one's write has arrived. Until then the
  // key gives null and the wait goes on.
  await second.waitForFunction(key => localStorage.getItem(key), KEY);
  await addPost(second, '둘째');
  // Takes the stored document away, so after the reload both posts have to come from somewhere
  // else. Ticking off the first and counting one post to upload and one uploaded shows that
  // neither is lost.
  await second.evaluate(() => localStorage.clear());
  await second.reload();
  await second.click('#creator-day-box article:has-text("첫째") [data-toggle-uploaded]');
  await second.click('.bottom-nav [data-nav="home"]');
  await expect.poll(() => second.innerText('#main [data-action="creator"]')).toMatch(/올릴 것\s*1편.*올린 것\s*1편/s);
});

test('a half-written post keeps its day and its texts on other pages and over a reload', async () => {
  const page = await openStudio(await newVisitor(), '#creator');
  // Any day but the chosen one will do. On the chosen day, a draft that had lost its day would go
  // unnoticed.
  const day = await page.locator('.creator-day:not([aria-pressed="true"])').last().getAttribute('data-creator-day');
  await page.click(`.creator-day[data-creator-day="${day}"]`);
  await page.fill(TITLE, '쓰던 제목');
  await page.click('.bottom-nav [data-nav="home"]');
  await page.click('#main [data-action="creator"]');
  await page.waitForSelector(TITLE);
  await page.reload();
  expect(await page.inputValue(TITLE)).toBe('쓰던 제목');
  await page.press(TITLE, 'Enter');
  await told(page, '업로드 일정을 저장했어요.');
  // The box has to begin with the picked day and hold the title further on. The s flag lets the
  // pattern run across line breaks.
  expect(await page.innerText('#creator-day-box')).toMatch(new RegExp(`^${day}.*쓰던 제목`, 's'));
  expect(await page.inputValue(TITLE)).toBe('');
});

test('a double tap that archives a post leaves the one that moves up beneath the finger', async () => {
  const page = await openStudio(await newVisitor(), '#creator');
  const posts = page.locator('#creator-day-box article');
  for (const [index, title] of ['첫째', '둘째'].entries()) {
    await addPost(page, title);
    // The notice of the first post may still be showing when the second is added, so the number of
    // posts is what proves that it was saved.
    await expect.poll(() => posts.count()).toBe(index + 1);
  }
  // Both presses land on the same spot. After the first has archived a post, the next one lies
  // there, and the second press must not take it too.
  await page.locator('[data-archive-post]').first().dblclick();
  await expect.poll(() => posts.count()).toBe(1);
  // A count of one could be a passing state between two removals. After the reload it is what was
  // stored.
  await page.reload();
  await page.waitForSelector(TITLE);
  expect(await posts.count()).toBe(1);
});

test('of two windows each goes on with its own half-written post, and leaves it to the other when it closes', async () => {
  const visitor = await newVisitor();
  const [first, second] = [await openStudio(visitor, '#creator'), await openStudio(visitor, '#creator')];
  await first.fill(TITLE, '첫째');
  await second.fill(TITLE, '둘째');
  // This window reloads while its form isn't open, so its draft has to wait for the form to be
  // opened again.
  await first.click('.bottom-nav [data-nav="home"]');
  await first.reload();
  // A window that is being reloaded isn't closed.
  await second.reload();
  expect(await second.inputValue(TITLE)).toBe('둘째');
  await first.click('#main [data-action="creator"]');
  await first.waitForSelector(TITLE);
  expect(await first.inputValue(TITLE)).toBe('첫째');
  await addPost(first, '첫째');
  expect(await first.inputValue(TITLE)).toBe('');
  await second.close();
  // Each try reloads the window, because a draft left by a closed one is looked for at a start.
  // The first window has just saved its own, so its form is free for it.
  const laterShown = async () => {
    await first.reload();
    return first.inputValue(TITLE);
  };
  await expect.poll(laterShown).toBe('둘째');
});

test('a window that comes back after another has its own half-written post, unless that one went on with it', async () => {
  const visitor = await newVisitor();
  const [first, second] = [await openStudio(visitor, '#creator'), await openStudio(visitor, '#creator')];
  await second.fill(TITLE, '둘째');
  // Leaving for an empty page puts the second window away without closing it. The first one then
  // reloads and shows what it finds.
  const shownToFirst = async () => {
    await second.goto('about:blank');
    await first.reload();
    return first.inputValue(TITLE);
  };
  await expect.poll(shownToFirst).toBe('둘째');
  await second.goBack();
  expect(await second.inputValue(TITLE)).toBe('둘째');
  // Once its owner is back, the draft has to disappear from the window that had only shown it.
  await expect.poll(() => first.inputValue(TITLE)).toBe('');
  await expect.poll(shownToFirst).toBe('둘째');
  // Typing makes the draft this window's own. The second one therefore comes back to an empty
  // form, and the text here stays.
  await first.fill(TITLE, '첫째');
  await second.goBack();
  expect(await second.inputValue(TITLE)).toBe('');
  expect(await first.inputValue(TITLE)).toBe('첫째');
});

test('the way back leads through the tabs, and the shortcut to the calendar', async () => {
  const page = await openStudio(await newVisitor());
  await page.click('#main [data-action="creator"]');
  for (const tab of ['review', 'metrics']) await page.click(`.tabs [data-creator-tab="${tab}"]`);
  // From the calendar the tabs went to review and then metrics, so two steps back show review and
  // calendar. The third, below, leaves the creator pages.
  for (const tab of ['review', 'calendar']) {
    await page.click('#app-nav-back');
    await expect.poll(() => shownTab(page)).toBe(tab);
  }
  await page.click('#app-nav-back');
  await page.click('#main [data-action="creator"]');
  await page.click('[data-creator-tab="guide"]');
  await page.click('.workflow-shortcuts [data-route="creator"]');
  await expect.poll(() => shownTab(page)).toBe('calendar');
});

test('the guide is saved as it is shipped, and says so when it is missing', async () => {
  const page = await openStudio(await newVisitor(), '#creator');
  await page.click('[data-creator-tab="guide"]');
  // The wait for the download starts together with the click, since an event that came before the
  // wait would be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('text=전략 가이드 PDF 저장')]);
  const saved = readFileSync(await download.path());
  expect(saved.equals(readFileSync('public/assets/shortform-guide.pdf'))).toBe(true);
  // Latin-1 turns each byte into one character, so a binary file can be searched as text. The word
  // boundary keeps /Pages out of the count.
  expect(saved.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(12);
  // Answers with a web page and a successful status, so the studio can't tell from the status
  // alone that the guide is missing.
  await page.route('**/*.pdf', route => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  await page.click('[data-creator-action="save-guide"]');
  await told(page, '전략 가이드 파일을 읽지 못했어요.');
});

test('a damaged document is told of and left as it is', async () => {
  const page = await openStudio(await newVisitor());
  // Storage belongs to the site, so the page has to be open before the broken text can be put
  // there. The reload then makes the studio read it.
  await page.evaluate(key => localStorage.setItem(key, '{"version":1'), KEY);
  await page.reload();
  await page.click('#main [data-action="creator"]');
  expect(await page.innerText('.creator-studio [role="alert"]')).toContain('기존 자료는 덮어쓰지 않았습니다.');
  expect(await page.evaluate(key => localStorage.getItem(key), KEY)).toBe('{"version":1');
});
