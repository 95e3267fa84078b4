/*
 * Follows sign-in and sign-out through the real pages in a browser, with a server whose answers
 * the tests can change. The first test covers how long a session lasts and how the open menu
 * reacts, the second the ways to leave the sign-in sheet, and the third an origin where sign-in
 * isn't offered and a browser without a share function. The request list of the server backs up
 * what the screen shows.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { newVisitor, openStudio, told } from './app';
import { openWithSignIn, signIn } from './sign-in';

/**
 * Returns a function, so that expect.poll can read the name again and again until it fits.
 */
const nameShown = (page: Page) => () => page.textContent('#account-settings .profile b');

test('a sign-in outlives a reload but not its tab, and the open menu follows a sign-out in place', async () => {
  const { page, server } = await openWithSignIn('#more');
  // A name that looks like markup. It must show up letter by letter, because as a real image
  // element it would add no text.
  server.switches.spoil.me = { user: { id: 'haru', name: '<img src=x>', emailVerified: true } };
  await signIn(page);
  expect(await page.textContent('#sheet .profile b')).toBe('<img src=x>');
  await page.reload();
  await expect.poll(nameShown(page)).toBe('<img src=x>');
  // A second page in the same context shares localStorage but not sessionStorage, so it has to
  // offer the sign-in.
  const otherTab = await page.context().newPage();
  await otherTab.goto(page.url());
  await expect.poll(nameShown(otherTab)).toBe('로그인하고 계정 확인');

  await page.click('header [data-action="menu"]');
  // Keeps hold of the element itself. If the sign-out rebuilt the menu, this row would no longer
  // be connected to the page, even with an equal one in its place.
  const share = await page.waitForSelector('[data-action="open-share-hub"]');
  await page.click('#sheet [data-action="account-logout"]');
  await page.waitForSelector('#sheet [data-action="account-login"]');
  expect(await share.evaluate(row => row.isConnected)).toBe(true);
  // Polled because the menu may change before the request for the sign-out has reached the server.
  await expect.poll(() => server.asked.at(-1)).toBe('logout 200');
});

test('leaving the sign-in sheet in any way says nothing and disables nothing; a failure shows its sentence', async () => {
  const { page, server } = await openWithSignIn('#more');
  // In turn the close button, a click beside the sheet, the Escape key and the app's own back
  // function.
  const waysOut = [
    () => page.click('#sheet [data-action="close-sheet"]'),
    () => page.mouse.click(20, 20),
    () => page.keyboard.press('Escape'),
    () => page.evaluate(() => window.kovimbraBack()),
  ];
  for (const leave of waysOut) {
    await page.click('#account-settings [data-action="account-login"]');
    // Leaving starts once Google's button is there, so the sign-in is really waiting for a choice
    // when it is broken off.
    await page.waitForSelector('#google-signin-button button');
    await leave();
    // Waits until the account area is no longer busy. After that neither an open sheet nor an
    // error may be left, so the next round can press the same button.
    await page.waitForSelector('#account-settings [aria-busy="false"]');
    expect(await page.locator('#sheet[open], #account-settings .error').count()).toBe(0);
  }
  // Switched on after the loop, so the sign-ins before it met a server that was set up and this
  // one has to fail.
  server.switches.notConfigured = true;
  await page.click('#account-settings [data-action="account-login"]');
  expect(await page.textContent('#account-sheet-content .error')).toBe('이 앱의 Google 로그인 등록을 확인해주세요.');
});

test('another origin loads no foreign script and says where to sign in; without a share sheet the text is copied', async () => {
  const visitor = await newVisitor({ permissions: ['clipboard-read', 'clipboard-write'] });
  // The browser defines share on the prototype, so it is removed there, before the app's scripts
  // can look for it.
  await visitor.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'share'));
  const page = await openStudio(visitor);
  await page.click('header [data-action="menu"]');
  await page.click('[data-action="account-login"]');
  expect(await page.getAttribute('#account-sheet-content a', 'href')).toBe('http://localhost:5173/#discover');
  expect(await page.locator('script[src*="gsi"]').count()).toBe(0);

  await page.click('[data-action="sheet-back"]');
  await page.click('[data-action="open-share-hub"]');
  await page.click('[data-action="share-app-promo"]');
  await told(page, '소개 문구와 링크를 복사했어요');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(
    /만들어보세요\.\nhttps:.*id=com\.kovimbra\.studio$/,
  );
});
