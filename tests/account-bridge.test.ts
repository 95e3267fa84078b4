/*
 * Each test gets a server of its own and a browser side built on it: storage in a Map, a Google
 * client that picks an account by itself, the bridge, and the account controller on top. Tests
 * bend the server's answers through switches, faults and hold, then compare the state with asked,
 * the list of requests with their status. Putting an older record back into storage plays the part
 * of another tab. Most session tests start from signedInTab, whose askedSince leaves out the
 * requests of the sign-in.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { accountStandIns } from '../simulator/server/account';
import { startServer } from '../simulator/server/server';
import { validateAccountConfig } from '../src/account/sign-in/account-connection';
import { createAccountController } from '../src/account/sign-in/account-data';
import { createWebAccountBridge } from '../src/account/sign-in/account-web';
import type { Identity } from '../src/account/sign-in/identity';
import { SESSION_KEY } from '../src/account/sign-in/session-store';
import { awaitQueuedResult } from '../src/planning/server/server-queue';
import { ACCOUNT_ORIGIN } from '../src/shared/account-settings';

// The browser's sign-in against the strict stand-in, over real HTTP.

const EXPIRED = '로그인이 만료됐어요. 다시 로그인해주세요.';
/**
 * Stands for answers that can't be used or don't arrive. A well-formed answer that belongs to
 * someone or something else gives EXPIRED instead, and trouble with the configuration gives
 * UNREGISTERED.
 */
const UNCHECKED = '계정을 확인하지 못했어요. 네트워크를 확인하고 다시 시도해주세요.';
const UNREGISTERED = '이 앱의 Google 로그인 등록을 확인해주세요.';

/**
 * Part of the input as well, so that status calls can name the job that uploadCopy started.
 */
const requestId = 'a-request-of-this-test';
const input = {
  requestId,
  headline: '김치찌개 끓이는 법',
  segments: [{ start: 0, end: 2, text: '물을 먼저 끓여요.' }],
};

/**
 * The options replay a Google script that doesn't load and a user who makes no choice. By default
 * both steps succeed without help.
 */
async function newTab({ loadGoogle = async () => {}, choosesAccount = true } = {}) {
  const { identity, accounts } = accountStandIns();
  const server = await startServer({ routes: { ...identity.routes, ...accounts.routes } });
  onTestFinished(server.close);
  const stored = new Map<string, string>();
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: vi.fn((key: string, text: string) => void stored.set(key, text)),
    removeItem: (key: string) => void stored.delete(key),
  };
  // Plays Google's side: it trades the client id and the nonce of the running sign-in for a
  // credential, so a sign-in that passes on a wrong nonce can't succeed.
  const initialize = vi.fn<Identity['initialize']>(async ({ client_id: clientId, nonce, callback }) => {
    if (!choosesAccount) return;
    const body = JSON.stringify({ clientId, nonce, account: 'haru' });
    const reply = await (await fetch(`${server.url}/gsi/token`, { method: 'POST', body })).json();
    // A double tap on the provider's button.
    callback(reply);
    // The second call must have no effect. The first sign-in test proves it by finding a single
    // 'google 200' among the requests.
    callback(reply);
  });
  const id = { initialize, renderButton() {}, prompt() {}, cancel() {}, disableAutoSelect() {} };
  const bridge = createWebAccountBridge({
    storage,
    loadGoogle,
    getGoogle: () => ({ accounts: { id } }),
    // The bridge asks for its real origin, and that part is swapped for the address of the local
    // server, so the paths and options of the requests are tested unchanged.
    fetch: (url, options) => fetch(String(url).replace(String(ACCOUNT_ORIGIN), server.url), options),
  });

  /** Keeps the replies of an endpoint back until the answered function is called. */
  function hold(name: string): () => void {
    // A promise runs its executor at once, so release is already the real resolver when it is
    // returned.
    let release = () => {};
    accounts.switches.hold[name] = new Promise<void>(resolve => {
      release = resolve;
    });
    return release;
  }
  return { ...accounts, server, stored, storage, initialize, bridge, hold, account: createAccountController(bridge) };
}

/**
 * Remembers how many requests the sign-in made and slices them off, so tests can compare exact
 * lists of what came later.
 */
async function signedInTab() {
  const tab = await newTab();
  await tab.account.signIn();
  const before = tab.asked.length;
  return { ...tab, askedSince: () => tab.asked.slice(before) };
}

type Tab = Awaited<ReturnType<typeof newTab>>;

test('a configuration that is no record is refused like any other', () => {
  expect(() => validateAccountConfig(null)).toThrow(expect.objectContaining({ code: 'GOOGLE_CONFIG' }));
});

test('a sign-in spends one challenge, and no token reaches the state', async () => {
  const { account, asked } = await newTab();
  const listener = vi.fn();
  account.subscribe(listener);
  const state = await account.signIn();
  expect(state).toMatchObject({ user: { name: '김하루' }, authProvider: 'kovimbra', busy: false, error: '' });
  // The tokens start with 'kovimbra_'. The provider name 'kovimbra' in the same state has no
  // underscore and doesn't match.
  expect(JSON.stringify(state)).not.toContain('kovimbra_');
  expect(asked).toEqual(['config 200', 'challenge 200', 'google 200', 'me 200']);
  expect(listener).toHaveBeenCalledTimes(3);
});

/**
 * Returns a step to run before the sign-in, which sets the fields to be spoiled in the reply of
 * one endpoint.
 */
const spoiled = (name: string, fields: Record<string, unknown>) => (tab: Tab) => {
  tab.switches.spoil[name] = fields;
};

// Several rows sit right at a limit. A nonce of 42 characters is malformed, while one of 43 has
// the right form but belongs to no challenge, hence the different sentences. 2,592,001 seconds is
// one more than 30 days. The X in place of a dot catches a suffix pattern that takes a dot for any
// character.
test.each<[string, (tab: Tab) => unknown, string]>([
  ['a server that is not set up', tab => Object.assign(tab.switches, { notConfigured: true }), UNREGISTERED],
  ['a version that is a text', spoiled('config', { version: '1' }), UNREGISTERED],
  [
    'a client of another project',
    spoiled('config', { googleClientId: '1-a.apps.googleusercontent.com' }),
    UNREGISTERED,
  ],
  [
    'a suffix that is only alike',
    spoiled('config', { googleClientId: '000000000000-a.appsXgoogleusercontent.com' }),
    UNREGISTERED,
  ],
  ['a short nonce', spoiled('challenge', { nonce: 'a'.repeat(42) }), UNCHECKED],
  ['a nonce of another challenge', spoiled('challenge', { nonce: 'a'.repeat(43) }), EXPIRED],
  ['tokens that last too long', spoiled('google', { expires_in: 2_592_001 }), UNCHECKED],
  ['a refresh token as access token', spoiled('google', { access_token: `kovimbra_r_${'a'.repeat(43)}` }), UNCHECKED],
  ['an unverified user', spoiled('google', { user: { id: 'haru', emailVerified: 'true' } }), UNCHECKED],
  ['another user', spoiled('me', { user: { id: 'bada', emailVerified: true } }), EXPIRED],
  ['a redirect', tab => Object.assign(tab.switches, { redirect: 'config' }), UNCHECKED],
  ['no network', tab => Object.assign(tab.server.faults, { offline: true }), UNCHECKED],
  ['a blocked store', tab => tab.storage.setItem.mockImplementation(() => JSON.parse('')), UNCHECKED],
])('%s signs nobody in', async (_, prepare, error) => {
  const tab = await newTab();
  prepare(tab);
  expect(await tab.account.signIn()).toMatchObject({ user: null, busy: false, error });
  // A refused sign-in must leave nothing behind in storage, not even when it failed at its last
  // request.
  expect(tab.stored.size).toBe(0);
});

test('a cancel ends a sign-in whose script never comes, without a sentence', async () => {
  const { account, bridge } = await newTab({ loadGoogle: () => new Promise(() => {}) });
  const signingIn = account.signIn();
  // A refresh during the sign-in answers with the busy state instead of waiting for a script that
  // won't load.
  expect(await account.refresh()).toMatchObject({ busy: true });
  bridge.cancelSignIn();
  expect(await signingIn).toMatchObject({ user: null, busy: false, error: '' });
});

test('after two minutes without a choice the sign-in is over, and a late choice sends nothing', async () => {
  const { account, initialize, asked } = await newTab({ choosesAccount: false });
  // Just the two timeout functions are faked, because the requests still travel over real HTTP and
  // need the rest of the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const signingIn = account.signIn();
  // The choice has to be open before the clock moves on, which is when initialize has been called.
  await vi.waitFor(() => expect(initialize).toHaveBeenCalled(), { timeout: 10_000, interval: 20 });
  await vi.advanceTimersByTimeAsync(120_000);
  expect((await signingIn).error).toBe('Google 로그인이 완료되지 않았어요. 다시 로그인해주세요.');
  // Calls back after the sign-in has ended. The list below has no google request, so the late
  // credential was dropped.
  initialize.mock.lastCall?.[0].callback({ credential: 'late' });
  await account.refresh();
  expect(asked).toEqual(['config 200', 'challenge 200']);
});

test.each(['not JSON', '{}', '{"access":"a","refresh":"r"}'])(
  'the record %s is removed and sends nothing',
  async text => {
    const { stored, bridge, asked } = await newTab();
    stored.set(SESSION_KEY, text);
    // The array is filled from left to right, so the size is read after status() has finished. The
    // third record is valid JSON and is still refused, so being readable isn't enough.
    expect([await bridge.status(), stored.size, asked]).toEqual([{ user: null }, 0, []]);
  },
);

test('a check and a job that are both refused share one renewal', async () => {
  const { account, bridge, expireTokens, askedSince } = await signedInTab();
  expireTokens();
  // Both calls start with expired tokens and meet a refusal at about the same time. A renewal
  // spends the old tokens, so a second one with the same tokens would fail and sign the user out.
  const [state, reply] = await Promise.all([account.refresh(), bridge.uploadCopy({ input })]);
  expect([state.user?.id, reply.accepted]).toEqual(['haru', true]);
  expect(askedSince().filter(line => line.startsWith('refresh'))).toEqual(['refresh 200']);
});

test('a check that returns late does not write back the tokens that a job has spent', async () => {
  const { account, bridge, expireTokens, hold, askedSince } = await signedInTab();
  const release = hold('me');
  const checking = account.refresh();
  // The server must have answered the check before the tokens expire. That reply is held back
  // while the job renews them, and arrives when newer tokens are already stored.
  await expect.poll(askedSince).toEqual(['me 200']);
  expireTokens();
  await bridge.uploadCopy({ input });
  release();
  await checking;
  // Forces one more renewal from what is stored. Had the late check written back the spent tokens,
  // the server would refuse them and the user would be gone.
  expireTokens();
  expect(await account.refresh()).toMatchObject({ user: { id: 'haru' }, error: '' });
});

test('without a network the user stays; with tokens that another tab has spent they are signed out', async () => {
  const { account, server, stored, expireTokens } = await signedInTab();
  server.faults.offline = true;
  expect(await account.refresh()).toMatchObject({ user: { id: 'haru' }, error: UNCHECKED });
  server.faults.offline = false;
  const old = String(stored.get(SESSION_KEY));
  expireTokens();
  await account.refresh();
  // Brings back the record from before the renewal, as if another tab had used it. No network
  // keeps the user, but a refusal by the server ends the session and empties the storage.
  stored.set(SESSION_KEY, old);
  expect(await account.refresh()).toMatchObject({ user: null, error: EXPIRED });
  expect(stored.size).toBe(0);
});

test('a sign-out wins over a check, cancels a job at once, and ends the tokens on the server', async () => {
  const { account, bridge, stored, hold, askedSince } = await signedInTab();
  const old = String(stored.get(SESSION_KEY));
  const first = await bridge.uploadCopy({ input });
  const release = hold('me');
  const checking = account.refresh();
  await expect.poll(askedSince).toContain('me 200');
  // The check has its answer waiting on the server at this point. When it is released after the
  // sign-out, it must not bring back the user, the busy state or a record.
  await account.signOut();
  release();
  await checking;
  expect([account.read().user, account.read().busy, stored.size]).toEqual([null, false, 0]);

  const poll = vi.fn(() => bridge.uploadCopyStatus({ requestId }));
  await expect(awaitQueuedResult(first, { requestId, poll, pollMs: 0 })).rejects.toMatchObject({ code: 'CANCELLED' });
  // One poll is enough to learn of the cancel, so the waiting job ends at once instead of asking
  // again.
  expect(poll).toHaveBeenCalledOnce();
  await expect.poll(askedSince).toEqual(expect.arrayContaining([expect.stringMatching(/^cancel/), 'logout 200']));
  // Signing in again with the old record fails, which shows that the tokens were ended on the
  // server and not merely forgotten here.
  stored.set(SESSION_KEY, old);
  expect((await account.refresh()).error).toBe(EXPIRED);
});

test('a job is followed to its result while its tokens run out, and is forgotten then', async () => {
  const { bridge, expireTokens } = await signedInTab();
  const phases: unknown[] = [];
  const result = await awaitQueuedResult(await bridge.uploadCopy({ input }), {
    requestId,
    pollMs: 0,
    poll: () => bridge.uploadCopyStatus({ requestId }),
    // Lets the tokens expire at every reported phase, so the next status call has to renew them
    // and still find the same job.
    onProgress({ phase }) {
      phases.push(phase);
      expireTokens();
    },
  });
  expect([phases, result.title]).toEqual([['queued', 'queued', 'writing'], expect.stringContaining('김치찌개')]);
  // Once the result has been handed over, asking for the same job again is an error.
  await expect(bridge.uploadCopyStatus({ requestId })).rejects.toMatchObject({ code: 'RESPONSE' });
});

test('signed out, a job sends nothing; one that gets no answer fails as a failure and is cancelled', async () => {
  const { account, bridge, asked, hold } = await newTab();
  await expect(bridge.uploadCopy({ input })).rejects.toMatchObject({ code: 'AUTH_EXPIRED' });
  expect(asked).toEqual([]);

  await account.signIn();
  // The returned release function is left unused, so the reply to this job stays back for the
  // whole test.
  hold('upload-copy');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  // The catch is attached at once, because the rejection comes while the clock is being moved and
  // would otherwise count as unhandled.
  const failure = bridge.uploadCopy({ input }).catch(error => error);
  await vi.waitFor(() => expect(asked).toContain('upload-copy 202'), { timeout: 10_000, interval: 20 });
  // Moves the clock by 5 minutes and 20 seconds, enough for the call to give up. It must do so as
  // a TimeoutError and not look like a cancel by the user.
  await vi.advanceTimersByTimeAsync(320_000);
  vi.useRealTimers();
  expect(await failure).toMatchObject({ name: 'TimeoutError' });
  await expect.poll(() => asked).toContain('cancel 200');
});
