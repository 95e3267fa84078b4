/*
 * Checks that the app's confirmations are true: what was confirmed survives a crash, two windows
 * do not overwrite each other, and a full store confirms nothing. `works` describes each kind of
 * change as data, with where it is made, how, what confirms it and what shows it later. The three
 * tests run through that table with `goTo`, `keep` and `expectShown`, so a new entry joins them
 * all, or the two with a single window if it has one value.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { newDevice, newProfile, newVisitor, openStudio, told } from './app';

/** Something that a creator does with a value, is told is kept, and sees afterwards. */
interface Work {
  name: string;
  at: string;
  /** The control that leads there on the page. */
  tab?: string;
  /** What is there once the page has loaded. */
  control: string;
  /** Two windows do the same with these. What can only be one thing has one. */
  values: [string, string?];
  /**
   * Must not wait for the confirmation itself, because the test with a full store calls this where
   * none comes.
   */
  does(page: Page, value: string): Promise<unknown>;
  /** Waits for the confirmation. */
  confirms(page: Page, value: string): Promise<unknown>;
  /**
   * A selector that may match only once the value is kept. For a control that is there in any
   * case, it has to include the state, such as `aria-pressed`.
   */
  shows(value: string): string;
}

const works: Work[] = [
  {
    name: 'a template of one’s own',
    at: '#templates',
    control: '[data-action="template-new"]',
    values: ['빨간 틀', '파란 틀'],
    async does(page, name) {
      await page.click('[data-action="template-new"]');
      await page.fill('#new-template-form [name="name"]', name);
      await page.click('#new-template-form [type="submit"]');
    },
    // No toast is awaited here: the sheet closing is the confirmation.
    confirms: page => page.waitForSelector('#sheet', { state: 'hidden' }),
    shows: name => `#template-library :text("${name}")`,
  },
  {
    name: 'the chosen template',
    at: '#template-select',
    control: '[data-workflow-template-set="ticket"]',
    values: ['ticket'],
    does: (page, id) => page.click(`[data-workflow-template-set="${id}"]`),
    confirms: page => told(page, '템플릿을 적용했어요.'),
    shows: id => `[data-workflow-template-set="${id}"][aria-pressed="true"]`,
  },
  {
    name: 'the copyright check',
    at: '#discover',
    tab: '.workflow-shortcuts [data-action="source-exclusions"]',
    control: '#copyright-option-enabled',
    values: ['enabled'],
    does: (page, option) => page.click(`#copyright-option-${option}`),
    confirms: page => told(page, '저작권 검사 옵션을 켰어요.'),
    shows: option => `#copyright-option-${option}:checked`,
  },
  {
    name: 'a favourite',
    at: '#templates',
    control: '[data-template-favorite="frame"]',
    values: ['frame', 'ticket'],
    does: (page, id) => page.click(`[data-template-favorite="${id}"]`),
    // The pressed star is both the confirmation and what is looked for later.
    confirms: (page, id) => page.waitForSelector(`[data-template-favorite="${id}"][aria-pressed="true"]`),
    shows: id => `[data-template-favorite="${id}"][aria-pressed="true"]`,
  },
  {
    name: 'a channel of one’s own',
    at: '#channel-connect',
    control: '[data-action="workflow-open-my-channel-sheet"]',
    values: ['@red-kitchen', '@blue-kitchen'],
    async does(page, handle) {
      await page.click('[data-action="workflow-open-my-channel-sheet"]');
      await page.fill('#my-channel-handle', handle);
      await page.fill('#my-channel-name', handle);
      await page.click('[data-action="workflow-save-my-channel-sheet"]');
    },
    confirms: page => told(page, '✅ 내 채널을'),
    shows: handle => `#main :text("${handle}")`,
  },
  {
    name: 'a keyword',
    at: '#discover',
    tab: '[data-find-tab="channels"]',
    control: '#interest-quick-add-form input',
    values: ['바다 요리', '산속 요리'],
    async does(page, label) {
      await page.fill('#interest-quick-add-form input', label);
      await page.click('#interest-quick-add-form button');
    },
    confirms: page => told(page, '키워드를 추가했어요'),
    shows: label => `[data-interest-search="${label}"]`,
  },
  {
    name: 'the language of the menus',
    at: '#more',
    control: 'header [data-action="menu"]',
    values: ['en-US'],
    async does(page, locale) {
      await page.click('header [data-action="menu"]');
      await page.click('#sheet .locale summary');
      await page.click(`[data-set-locale="${locale}"]`);
    },
    confirms: page => told(page, '설정이 적용됐어요.'),
    // Does not use the value: an English word in the header shows that the locale was kept.
    shows: () => 'header :text("Help")',
  },
  {
    name: 'the design of a channel',
    at: '#creator',
    tab: '[data-creator-tab="channels"]',
    control: '#creator-channel-form [name="name"]',
    values: ['퇴근 후 부엌', '주말 산책'],
    async does(page, name) {
      await page.fill('#creator-channel-form [name="name"]', name);
      await page.click('#creator-channel-form [type="submit"]');
    },
    confirms: page => told(page, '채널 디자인을 저장했어요.'),
    shows: name => `#creator-tab-channels h3:text("${name}")`,
  },
  {
    name: 'a planned post',
    at: '#creator',
    tab: '[data-creator-tab="calendar"]',
    control: '#creator-post-form [name="title"]',
    values: ['여름 예고편', '겨울 예고편'],
    async does(page, title) {
      await page.fill('#creator-post-form [name="title"]', title);
      await page.click('#creator-post-form [type="submit"]');
    },
    confirms: page => told(page, '업로드 일정을 저장했어요.'),
    shows: title => `#creator-day-box :text("${title}")`,
  },
];

async function goTo(page: Page, { at, tab, control }: Work): Promise<void> {
  // Replaces the hash, or appends one at the end of an address without it: `/#more` and `/` both
  // become `/#templates`. A change of hash alone does not reload the document, so the page keeps
  // its state in memory.
  await page.goto(page.url().replace(/#.*|$/, at));
  if (tab) await page.click(tab);
  await page.waitForSelector(control);
}

async function keep(page: Page, work: Work, value: string): Promise<void> {
  await work.does(page, value);
  await work.confirms(page, value);
}

async function expectShown(page: Page, work: Work, value: string): Promise<void> {
  const found = page.locator(work.shows(value));
  // One match is enough, since a value may appear in several places on the page.
  await expect.poll(() => found.count(), { message: `${work.name}: ${value}`, timeout: 20_000 }).toBeGreaterThan(0);
}

test('whatever was confirmed is there after the browser has died a second later', async () => {
  const profile = newProfile();
  const device = await newDevice(profile);
  const page = await openStudio(device);
  // The larger the key-value store, the later it reaches the disk.
  await page.evaluate(() => localStorage.setItem('ballast', '가'.repeat(1_500_000)));
  for (const work of works) {
    const [value] = work.values;
    await goTo(page, work);
    await keep(page, work, value);
  }
  await page.waitForTimeout(1000);
  // The wait begins before the crash, or the event could pass unheard.
  const died = device.waitForEvent('close');
  const browser = await device.newCDPSession(page);
  // The browser dies before it can answer the command, so the rejection is expected and dropped.
  browser.send('Browser.crash').catch(() => undefined);
  await died;

  // A new browser on the same profile finds nothing but what had reached the disk.
  const shown = await openStudio(await newDevice(profile));
  for (const work of works) {
    await goTo(shown, work);
    await expectShown(shown, work, work.values[0]);
  }
});

test('of two windows that write to the same record neither undoes the other', async () => {
  const visitor = await newVisitor();
  const [one, two] = [await openStudio(visitor), await openStudio(visitor)];
  // Keeps the entries with two values. The new template stays, with one name for each window,
  // while the chosen template has a single value and drops out.
  const shared = works.flatMap(work =>
    work.values[1] ? [{ work, first: work.values[0], second: work.values[1] }] : [],
  );
  for (const { work, first, second } of shared) {
    // Both windows have the page open before either writes, so neither has seen the other's value.
    // The two changes then run at once, and a window that wrote back its old copy of the record
    // would erase the other's.
    await Promise.all([goTo(one, work), goTo(two, work)]);
    await Promise.all([keep(one, work, first), keep(two, work, second)]);
  }
  // A third window has no memory of either change, so it shows what the store holds.
  const page = await openStudio(visitor);
  for (const { work, first, second } of shared) {
    await goTo(page, work);
    for (const value of [first, second]) await expectShown(page, work, value);
  }
});

test('with a full store nothing is confirmed', async () => {
  const page = await openStudio(await newVisitor());
  for (const work of works) {
    const [value] = work.values;
    await goTo(page, work);
    // Put in place after the page has opened, so that its own writes on the way there still
    // succeed.
    await page.evaluate(() => {
      Storage.prototype.setItem = () => {
        throw new DOMException('full', 'QuotaExceededError');
      };
    });
    // Calls `does` and not `keep`, which would wait for a confirmation that must not come.
    await work.does(page, value);
    await page.locator(':text-matches("저장 공간이 부족|저장하지 못했어요")').first().waitFor();
    // The reload brings back the real `setItem` for the next entry and drops whatever the page
    // held only in memory.
    await page.reload();
    await goTo(page, work);
    // `count` does not wait, so the zero means something only because `goTo` has waited for the
    // page's control.
    expect(await page.locator(work.shows(value)).count(), work.name).toBe(0);
  }
});
