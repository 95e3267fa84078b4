import type { AccountReply } from '../../bridge/plugins';
import type { AccountUser, UploadCopyBridge } from '../../model/account';
import { raceAbort } from '../../shared/abort';
import { html, setMarkup } from '../../shared/html';
import { isRecord } from '../../shared/text';
import { AUTH_PROVIDER, BridgeError, isNonce, validateAccountConfig } from './account-connection';
import type { AccountBridge, SignInOptions } from './account-data';
import { askForCredential, getGoogle, loadGoogleIdentity, type Provider } from './identity';
import { createRequests } from './requests';
import { createSessionStore, type SessionStorage } from './session-store';
import { createUploadJobs } from './upload-jobs';

/** What may stand in for the parts of the browser. */
interface WebAccountOptions {
  storage?: SessionStorage;
  fetch?: typeof fetch;
  now?(): number;
  getGoogle?(): Provider | undefined;
  loadGoogle?(): Promise<void>;
}

/** Milliseconds that the creator has for choosing an account. */
const SIGN_IN_MS = 120_000;

function isVerifiedUser(value: unknown): value is AccountUser {
  return isRecord(value) && Boolean(value.id) && value.emailVerified === true;
}

/** The sign-in of a browser: trades the provider's ID token for the account server's own tokens, and keeps those fresh. */
export function createWebAccountBridge(options: WebAccountOptions = {}): AccountBridge & UploadCopyBridge {
  const {
    fetch = (...request) => globalThis.fetch(...request),
    now = Date.now,
    loadGoogle = loadGoogleIdentity,
  } = options;
  const identity = () => (options.getGoogle ?? getGoogle)()?.accounts?.id;
  const store = createSessionStore(() => options.storage ?? sessionStorage);
  const requests = createRequests(store, { fetch, now });
  let generation = new AbortController();
  let isSigningIn = false;
  const { cancelAll, ...uploadCopy } = createUploadJobs(requests, store, () => generation.signal);

  /** Ends everything that is under way with "CANCELLED", and takes the provider's prompt away. */
  function nextGeneration(): void {
    generation.abort(new BridgeError('CANCELLED'));
    generation = new AbortController();
    tellProvider('cancel');
  }

  function tellProvider(what: 'cancel' | 'disableAutoSelect'): void {
    try {
      identity()?.[what]();
    } catch {
      // A fault in the provider's script must not keep the creator signed in.
    }
  }

  async function signIn({ buttonContainer: container }: SignInOptions = {}): Promise<AccountReply> {
    const { signal } = generation;
    const step = <Result>(work: Promise<Result>) => raceAbort(signal, work);
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isLate = false;
    isSigningIn = true;
    try {
      await step(loadGoogle());
      const { googleClientId: clientId } = validateAccountConfig(await step(requests.request('config')));
      const { nonce, challengeId } = await step(requests.request('challenge', { body: {} }));
      if (!isNonce(nonce) || typeof challengeId !== 'string') throw new BridgeError('RESPONSE');
      if (container && !container.isConnected) throw new BridgeError('CANCELLED');
      const provider = identity();
      if (!provider) throw new BridgeError('GOOGLE_CONFIG');

      timer = setTimeout(() => {
        isLate = true;
        nextGeneration();
      }, SIGN_IN_MS);
      const idToken = await step(askForCredential(provider, { clientId, nonce, container }));
      if (container) setMarkup(container, html`<p class="loading" role="status">계정을 확인하고 있어요…</p>`);
      const reply = await step(requests.request('google', { body: { idToken, challengeId } }));
      signal.throwIfAborted();
      if (!isVerifiedUser(reply.user) || !store.write(requests.tokenSession(reply, reply.user))) {
        throw new BridgeError('RESPONSE');
      }
      return await status();
    } catch (error) {
      throw isLate ? new BridgeError('LOGIN_TIMEOUT') : error;
    } finally {
      isSigningIn = false;
      clearTimeout(timer);
    }
  }

  /** Asks the server who is signed in. Nothing else says so: the ID token is never read. */
  async function status(): Promise<AccountReply> {
    const { signal } = generation;
    const held = store.read();
    if (!held) return { user: null };
    const { user } = await requests.authenticated(held, signal, session => requests.request('me', { session }));
    signal.throwIfAborted();
    if (!isVerifiedUser(user) || user.id !== held.user?.id) {
      store.write(undefined);
      throw new BridgeError('AUTH_EXPIRED');
    }
    // A job may have renewed the tokens meanwhile, or found them refused.
    const stored = store.read();
    if (!stored) throw new BridgeError('AUTH_EXPIRED');
    store.write({ ...stored, user });
    return { user, identityCheckedAt: now(), authProvider: AUTH_PROVIDER };
  }

  async function signOut(): Promise<AccountReply> {
    nextGeneration();
    cancelAll();
    const session = store.read();
    store.write(undefined);
    tellProvider('disableAutoSelect');
    if (session)
      requests.request('logout', { body: { refreshToken: session.refresh }, session }).catch(() => undefined);
    return { user: null };
  }

  return { signIn, status, signOut, cancelSignIn: () => isSigningIn && nextGeneration(), ...uploadCopy };
}
