import type { BrowserContext, Page } from 'playwright';
import { inject, onTestFinished } from 'vitest';
import { startStandIns } from '../simulator/server/stand-ins';
import { ACCOUNT_ORIGIN, signInProvider } from '../src/shared/account-settings';
import { newVisitor } from './app';

/** One of the few origins on which a browser can sign in. No port is bound for it. */
export const SIGN_IN_STUDIO = 'http://localhost:5184/';

/** Passes the studio's sign-in origin on to the built studio, and the account's and the provider's on to their stand-in. */
export async function allowSignIn(visitor: BrowserContext, accountUrl: string): Promise<void> {
  const passes = [
    [SIGN_IN_STUDIO, inject('studio')],
    [`${ACCOUNT_ORIGIN}/`, `${accountUrl}/`],
    [new URL('/', signInProvider.script).href, `${accountUrl}/`],
  ] as const;
  for (const [from, to] of passes) await passOn(visitor, from, to);
}

/** Answers the addresses below one from another. A page that came this way reaches local servers only this way. */
export async function passOn(visitor: BrowserContext, from: string, to = from): Promise<void> {
  await visitor.route(`${from}**`, route =>
    route
      .fetch({ url: route.request().url().replace(from, to) })
      .then(response => route.fulfill({ response }))
      .catch(() => route.abort().catch(() => undefined)),
  );
}

/** The studio at a fragment, for a new visitor who can sign in with a stand-in that goes with the test. */
export async function openWithSignIn(fragment = '') {
  const { account, close } = await startStandIns();
  onTestFinished(close);
  const visitor = await newVisitor();
  onTestFinished(() => visitor.close());
  await allowSignIn(visitor, account.url);
  const page = await visitor.newPage();
  await page.goto(SIGN_IN_STUDIO + fragment);
  return { page, server: account.accounts };
}

/** Signs in from the menu, and leaves the account sheet open. */
export async function signIn(page: Page): Promise<void> {
  await page.click('header [data-action="menu"]');
  await page.click('#sheet [data-action="account-login"]');
  // It lies where the last press was, and a click this soon would be taken for its second tap.
  await page.press('#google-signin-button button', 'Enter');
  await page.waitForSelector('#account-sheet-content [data-action="account-logout"]');
}
