/*
 * Plays a sign-in provider in two halves that share one secret key. The script runs in the page,
 * shows a button per person, and posts the chosen account with the page's client id and nonce to
 * the token route. That route signs the claims, the page's callback receives the credential, and a
 * server then reads it back with claimsOf.
 */
import { createHmac, randomBytes } from 'node:crypto';
import type { Routes } from './server';

/** The client id that the settings in `.env` accept. */
export const CLIENT_ID = '000000000000-standin1.apps.googleusercontent.com';

/**
 * The list is also written into the script, where prompt offers the first person and renderButton
 * all of them.
 */
export const people = [
  { id: 'haru', name: '김하루', email: 'haru@example.com', emailVerified: true },
  { id: 'bada', name: '이바다', email: 'bada@example.com', emailVerified: true },
];

/**
 * What the page's script posts, and what comes back out of a signed credential.
 */
export interface Claims {
  clientId: string;
  nonce: string;
  /**
   * The id of one of the people, such as "haru".
   */
  account: string;
}

/** The provider's script, which runs in the page. `here` is the origin that served it. */
const script = `{
  const here = new URL(document.currentScript.src).origin;
  const people = ${JSON.stringify(people)};
  let settings;
  let listener;
  const notice = (kind, reason) => ({
    isNotDisplayed: () => kind === 'not-displayed',
    isSkippedMoment: () => false,
    isDismissedMoment: () => kind === 'dismissed',
    getDismissedReason: () => reason,
  });
  const choose = async account => {
    const { client_id: clientId, nonce, callback } = settings;
    const reply = await fetch(here + '/gsi/token', { method: 'POST', body: JSON.stringify({ clientId, nonce, account }) });
    callback(await reply.json());
  };
  const id = {
    initialize: given => void (settings = given),
    renderButton(container, { width }) {
      container.replaceChildren(...people.map(({ id, name }) => {
        const button = document.createElement('button');
        button.textContent = name + ' 계정으로 계속 (연습용)';
        button.style.cssText = 'height:44px;margin:4px 0;border-radius:22px;background:#fff;color:#111;width:' + width + 'px';
        button.onclick = () => choose(id);
        return button;
      }));
    },
    prompt(given) {
      listener = given;
      if (!settings) listener(notice('not-displayed'));
      else if (confirm(people[0].name + ' 계정으로 계속할까요?')) choose(people[0].id);
      else id.cancel();
    },
    cancel() {
      listener?.(notice('dismissed', 'cancel_called'));
      listener = undefined;
    },
    disableAutoSelect() {},
  };
  window.google = { accounts: { id } };
}`;

/** The sign-in provider: a script that offers two accounts, and ID tokens signed with a key made at start. */
export function identityServer() {
  // Each call makes its own key, so credentials do not outlive a restart or pass between two
  // instances.
  const key = randomBytes(32);
  // The form is payload, dot, signature. Base64url has no dot, so claimsOf can split there.
  const signed = (payload: string) => `${payload}.${createHmac('sha256', key).update(payload).digest('base64url')}`;
  const credentialFor = (claims: unknown) => signed(Buffer.from(JSON.stringify(claims)).toString('base64url'));

  // The token route signs the posted body as it stands, or an empty object when none was sent.
  const routes: Routes = {
    'GET /gsi/client': () => ({ text: script, headers: { 'Content-Type': 'text/javascript; charset=utf-8' } }),
    'POST /gsi/token': ({ body = {} }) => ({ body: { credential: credentialFor(body) } }),
  };

  /** What a credential says, if this provider has signed it. */
  function claimsOf(credential: unknown): Claims | undefined {
    const [payload = ''] = String(credential).split('.');
    // Signs the payload again and compares the whole credential, so a changed payload, a foreign
    // key or a value that is no string gives undefined. JSON is parsed only after the match.
    return credential === signed(payload) ? JSON.parse(Buffer.from(payload, 'base64url').toString()) : undefined;
  }

  return { routes, claimsOf };
}
