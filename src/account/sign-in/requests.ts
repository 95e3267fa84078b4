import { raceAbort } from '../../shared/abort';
import { ACCOUNT_ORIGIN, ACCOUNT_PATH } from '../../shared/account-settings';
import { isRecord } from '../../shared/text';
import { BridgeError, isToken } from './account-connection';
import type { SessionStore, WebAccountSession } from './session-store';

export type Reply = Record<string, unknown>;

export interface Sending {
  /** A request with a body is a POST. */
  body?: unknown;
  /** The sign-in whose access token is the bearer. */
  session?: WebAccountSession;
  headers?: Record<string, string>;
  /** Milliseconds for the request and the reading of its reply. */
  timeout?: number;
  signal?: AbortSignal;
}

const REQUEST_MS = 20_000;
/** An access token that runs out within this time is renewed before it is used. */
const RENEW_MS = 30_000;
const MAX_TOKEN_SECONDS = 30 * 24 * 3600;

export type Requests = ReturnType<typeof createRequests>;

/**
 * The requests to the account server. A `generation` is the signal that aborts with "CANCELLED" when the creator signs
 * out or gives a sign-in up: what was begun under it ends at once, and stores nothing.
 */
export function createRequests(store: SessionStore, { fetch, now }: { fetch: typeof globalThis.fetch; now(): number }) {
  let renewal: Promise<WebAccountSession> | undefined;

  /** Sends one request, whatever its status. This is the one place where a token is attached. */
  async function send(path: string, { body, session, headers, timeout = REQUEST_MS, signal }: Sending) {
    if (!ACCOUNT_ORIGIN) throw new BridgeError('GOOGLE_CONFIG');
    signal?.throwIfAborted();
    const end = new AbortController();
    // A plain abort would pass for the creator's own stop.
    const timer = setTimeout(() => end.abort(new DOMException('The server did not answer.', 'TimeoutError')), timeout);
    signal?.addEventListener('abort', () => end.abort(signal.reason), { signal: end.signal });
    try {
      const response = await fetch(ACCOUNT_ORIGIN + path, {
        method: body === undefined ? 'GET' : 'POST',
        headers: {
          ...(body !== undefined && { 'Content-Type': 'application/json' }),
          ...(session && { Authorization: `Bearer ${session.access}` }),
          ...headers,
        },
        body: JSON.stringify(body),
        cache: 'no-store',
        credentials: 'omit',
        redirect: 'error',
        signal: end.signal,
      });
      const reply: unknown = await response.json().catch(() => undefined);
      end.signal.throwIfAborted();
      return { ok: response.ok, status: response.status, reply: isRecord(reply) ? reply : undefined };
    } finally {
      clearTimeout(timer);
      end.abort();
    }
  }

  /** Asks an endpoint of the account itself. */
  async function request(name: string, sending: Sending = {}): Promise<Reply> {
    const { ok, status, reply } = await send(ACCOUNT_PATH + name, sending);
    if (status === 401) throw new BridgeError('AUTH_EXPIRED', { status });
    if (!ok) throw new BridgeError(reply?.code === 'ACCOUNT_NOT_CONFIGURED' ? 'GOOGLE_CONFIG' : 'NETWORK', { status });
    if (!reply) throw new BridgeError('RESPONSE');
    return reply;
  }

  /** The record of a reply that brings tokens. */
  function tokenSession(reply: Reply, user: WebAccountSession['user']): WebAccountSession {
    const { access_token: access, refresh_token: refresh, token_type: type, expires_in: seconds } = reply;
    const isBearer = typeof type === 'string' && type.toLowerCase() === 'bearer';
    const lasts = typeof seconds === 'number' && seconds > 0 && seconds <= MAX_TOKEN_SECONDS;
    if (!isToken('access', access) || !isToken('refresh', refresh) || !isBearer || !lasts)
      throw new BridgeError('RESPONSE');
    return { access, refresh, expires: now() + seconds * 1000, user };
  }

  const runsOut = ({ expires }: WebAccountSession) => expires <= now() + RENEW_MS;
  const isRefused = (error: unknown) => error instanceof BridgeError && error.status === 401;

  /** Passes a failure on. After a refusal the creator is signed out. */
  function signOutIfRefused(error: unknown): never {
    if (!isRefused(error)) throw error;
    store.write(undefined);
    throw new BridgeError('AUTH_EXPIRED');
  }

  /** A refresh token counts once, so all callers share one request, and one who comes late takes what it has stored. */
  async function renew(held: WebAccountSession, generation: AbortSignal): Promise<WebAccountSession> {
    generation.throwIfAborted();
    const stored = store.read();
    const newest = stored && stored.user?.id === held.user?.id ? stored : held;
    if (newest.refresh !== held.refresh && !runsOut(newest)) return newest;
    renewal ??= spend(newest, generation).finally(() => {
      renewal = undefined;
    });
    return renewal;
  }

  async function spend({ refresh, user }: WebAccountSession, generation: AbortSignal): Promise<WebAccountSession> {
    const asking = request('refresh', { body: { refreshToken: refresh } });
    const session = tokenSession(await raceAbort(generation, asking).catch(signOutIfRefused), user);
    generation.throwIfAborted();
    store.write(session);
    return session;
  }

  /** Makes an attempt with a token that is still good, and after a 401 one more with a new one. */
  async function authenticated(
    held: WebAccountSession,
    generation: AbortSignal,
    attempt: (session: WebAccountSession) => Promise<Reply>,
  ): Promise<Reply> {
    const attemptWith = (session: WebAccountSession) => {
      generation.throwIfAborted();
      return raceAbort(generation, attempt(session));
    };
    const session = runsOut(held) ? await renew(held, generation) : held;
    try {
      return await attemptWith(session);
    } catch (error) {
      if (!isRefused(error)) throw error;
      return attemptWith(await renew(session, generation)).catch(signOutIfRefused);
    }
  }

  return { send, request, tokenSession, authenticated };
}
