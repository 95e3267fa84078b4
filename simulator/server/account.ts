import { randomBytes, randomUUID } from 'node:crypto';
import type { AccountUser } from '../../src/model/account';
import { validateUploadCopyInput } from '../../src/planning/contracts/upload-copy-check';
import { isRecord } from '../../src/shared/text';
import { uploadQueue, writtenCopy } from '../account/upload-queue';
import { CLIENT_ID, type Claims, identityServer, people } from './identity';
import type { ApiReply, ApiRequest, Route, Routes } from './server';

interface AccountServer {
  routes: Routes;
  /** What the server does differently from now on. */
  switches: {
    /** These fields are laid over the reply of an endpoint: another user, a wrong proof, a bad token. */
    spoil: Record<string, Record<string, unknown>>;
    /** An endpoint does its work at once, and keeps its reply back until this promise has settled. */
    hold: Record<string, Promise<unknown>>;
    notConfigured?: boolean;
    /** The endpoint that answers with a redirect. */
    redirect?: string;
  };
  /** The endpoints that were asked and the status that each got, in order: "me 200". */
  readonly asked: readonly string[];
  /** Lets every access token run out now. */
  expireTokens(): void;
}

interface SignIn {
  user: AccountUser;
  access: string;
  refresh: string;
  expires: number;
}

/** Seconds that a new access token lasts. */
const TOKEN_SECONDS = 3600;

const random = () => randomBytes(32).toString('base64url');
const REFUSED: ApiReply = { status: 401, body: { code: 'UNAUTHORIZED' } };

/** The sign-in provider, and the account server that trusts it. */
export function accountStandIns() {
  const identity = identityServer();
  return { identity, accounts: accountServer(identity.claimsOf) };
}

/** The account server with its upload-copy jobs. It is strict: a challenge and a refresh token count once. */
function accountServer(claimsOf: (credential: unknown) => Claims | undefined): AccountServer {
  const switches: AccountServer['switches'] = { spoil: {}, hold: {} };
  const asked: string[] = [];
  const nonces = new Map<unknown, string>();
  const signIns = new Set<SignIn>();
  const queue = uploadQueue(['queued', 'writing']);

  const fieldsOf = ({ body }: ApiRequest) => (isRecord(body) ? body : {});

  function issueTokens(user: AccountUser): Record<string, unknown> {
    const [access, refresh] = [`kovimbra_a_${random()}`, `kovimbra_r_${random()}`];
    signIns.add({ user, access, refresh, expires: Date.now() + TOKEN_SECONDS * 1000 });
    return { access_token: access, refresh_token: refresh, token_type: 'Bearer', expires_in: TOKEN_SECONDS };
  }

  /** Ends the sign-in whose refresh token the request names, and answers it. */
  function spend(request: ApiRequest): SignIn | undefined {
    const signIn = [...signIns].find(({ refresh }) => refresh === fieldsOf(request).refreshToken);
    return signIn && signIns.delete(signIn) ? signIn : undefined;
  }

  const forBearer =
    (answer: (user: AccountUser, request: ApiRequest) => ApiReply) =>
    (request: ApiRequest): ApiReply => {
      const signIn = [...signIns].find(({ access }) => request.headers.authorization === `Bearer ${access}`);
      return signIn && signIn.expires > Date.now() ? answer(signIn.user, request) : REFUSED;
    };

  function config(): ApiReply {
    if (switches.notConfigured) return { status: 503, body: { code: 'ACCOUNT_NOT_CONFIGURED' } };
    return {
      body: { version: 1, applicationId: 'com.kovimbra.studio', authProvider: 'kovimbra', googleClientId: CLIENT_ID },
    };
  }

  function challenge(): ApiReply {
    const body = { challengeId: randomUUID(), nonce: random() };
    nonces.set(body.challengeId, body.nonce);
    return { body };
  }

  function google(request: ApiRequest): ApiReply {
    const { idToken, challengeId } = fieldsOf(request);
    const [claims, nonce] = [claimsOf(idToken), nonces.get(challengeId)];
    nonces.delete(challengeId);
    const user = people.find(({ id }) => id === claims?.account);
    const agrees = nonce !== undefined && claims?.nonce === nonce && claims.clientId === CLIENT_ID;
    return user && agrees ? { body: { ...issueTokens(user), user } } : REFUSED;
  }

  function refresh(request: ApiRequest): ApiReply {
    const signIn = spend(request);
    return signIn ? { body: issueTokens(signIn.user) } : REFUSED;
  }

  function submit({ id }: AccountUser, request: ApiRequest): ApiReply {
    try {
      const input = validateUploadCopyInput(request.body);
      const copy = writtenCopy(input);
      if (request.headers.prefer !== 'respond-async') return { body: copy };
      return { status: 202, body: queue.submit(id, String(input.requestId), copy) };
    } catch (error) {
      return { status: 400, body: { error: (error as Error).message } };
    }
  }

  const endpoints: Record<string, (request: ApiRequest) => ApiReply> = {
    'GET account/config': config,
    'POST account/challenge': challenge,
    'POST account/google': google,
    'GET account/me': forBearer(user => ({ body: { user } })),
    'POST account/refresh': refresh,
    // The refresh token is proof enough: the access token of a tab that lay idle has run out.
    'POST account/logout': request => (spend(request) ? { body: {} } : REFUSED),
    'POST studio/upload-copy': forBearer(submit),
    'GET studio/status': forBearer(({ id }, { url }) => ({
      body: queue.status(id, url.searchParams.get('requestId') ?? ''),
    })),
    'POST studio/cancel': forBearer(({ id }, request) => ({
      body: { found: queue.cancel(id, String(fieldsOf(request).requestId)) },
    })),
  };

  function withSwitches(name: string, answer: (request: ApiRequest) => ApiReply): Route {
    return async request => {
      if (switches.redirect === name) return { status: 307, headers: { Location: '/api/kovimbra/account/config' } };
      const { status = 200, body } = answer(request);
      asked.push(`${name} ${status}`);
      await switches.hold[name];
      return { status, body: { ...(body as object), ...switches.spoil[name] } };
    };
  }

  const routes = Object.entries(endpoints).map(([key, answer]) => [
    key.replace(' ', ' /api/kovimbra/'),
    withSwitches(key.slice(key.indexOf('/') + 1), answer),
  ]);
  return {
    routes: Object.fromEntries(routes),
    switches,
    asked,
    expireTokens() {
      for (const signIn of signIns) signIn.expires = 0;
    },
  };
}
