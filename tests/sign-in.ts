import type { BrowserContext, Page } from 'playwright';
import { inject } from 'vitest';
import { ACCOUNT_ORIGIN, signInProvider } from '../src/shared/account-settings';

/** One of the few origins on which a browser can sign in. No port is bound for it. */
export const SIGN_IN_STUDIO = 'http://localhost:5184/';

/** Passes the studio's sign-in origin on to the built studio, and the account's and the provider's on to their stand-in. */
export async function allowSignIn(visitor: BrowserContext, accountUrl: string): Promise<void> {
  const passes = [
    [SIGN_IN_STUDIO, inject('studio')],
    [`${ACCOUNT_ORIGIN}/`, `${accountUrl}/`],
    [new URL('/', signInProvider.script).href, `${accountUrl}/`],
  ] as const;
  for (const [from, to] of passes) {
    await visitor.route(`${from}**`, route =>
      route
        .fetch({ url: route.request().url().replace(from, to) })
        .then(response => route.fulfill({ response }))
        .catch(() => route.abort().catch(() => undefined)),
    );
  }
}

/** Signs in from the menu, and leaves the account sheet open. */
export async function signIn(page: Page): Promise<void> {
  await page.click('header [data-action="menu"]');
  await page.click('#sheet [data-action="account-login"]');
  await page.click('#google-signin-button button');
  await page.waitForSelector('#account-sheet-content [data-action="account-logout"]');
}
