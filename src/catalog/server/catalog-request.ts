import { nativeHttpRequest } from '../../bridge/native-platform';
import { isNative } from '../../bridge/plugins';
import { serverAddress } from '../../shared/server-address';
import { isRecord } from '../../shared/text';
import { catalogAddress, currentStay, fallbackServers } from './current-server';

// One request to the catalog server.

const UNREACHABLE =
  '자료 서버에 연결하지 못했어요. 인터넷 연결 상태를 확인해주세요. 기기에 보관된 자료는 계속 사용할 수 있어요.';
export const BAD_REPLY = '자료 동기화 응답을 확인해주세요.';
const FALLBACK_TIMEOUT_MS = 2200;

/** The server answered, but with a status of failure. */
export class RefusedError extends Error {}

interface Sending {
  timeout: number;
  /** A request with a body is a POST, and its reply isn't read. */
  body?: unknown;
  /** Ends a browser's request. The phone's can't be withdrawn. */
  signal?: AbortSignal;
}

/** One request to one origin. `path` lies below "/api/catalog/". */
export async function sendToCatalog(origin: string, path: string, sending: Sending): Promise<unknown> {
  const url = `${origin}/api/catalog/${path}`;
  return isNative() ? sendByPhone(url, sending) : sendByBrowser(url, sending);
}

const JSON_BODY = { 'Content-Type': 'application/json' };

async function sendByPhone(url: string, { timeout, body }: Sending): Promise<unknown> {
  const { status, data } = await nativeHttpRequest({
    url,
    ...(body
      ? { method: 'POST', headers: JSON_BODY, data: body, connectTimeout: 3500 }
      : { method: 'GET', headers: {}, connectTimeout: Math.min(timeout, 3000) }),
    readTimeout: timeout,
    responseType: 'json',
    disableRedirects: true,
  });
  if (status !== 200 && status !== 202) throw new RefusedError(`HTTP ${status}`);
  return typeof data === 'string' && !body ? JSON.parse(data) : data;
}

async function sendByBrowser(url: string, { timeout, body, signal }: Sending): Promise<unknown> {
  const stop = new AbortController();
  const timer = setTimeout(() => stop.abort(), timeout);
  signal?.addEventListener('abort', () => stop.abort(), { signal: stop.signal });
  try {
    const post = body ? { method: 'POST', headers: JSON_BODY, body: JSON.stringify(body) } : {};
    const response = await fetch(url, { ...post, credentials: 'omit', signal: stop.signal });
    if (!response.ok) throw new RefusedError(`HTTP ${response.status}`);
    return body ? undefined : await response.json();
  } finally {
    clearTimeout(timer);
    stop.abort();
  }
}

interface Asking {
  timeout?: number;
  signal?: AbortSignal;
  /** An origin that is being tried. It is asked alone, and its answer says nothing about the current server. */
  trial?: string;
  /** Tells whether a reply is one of a catalog server. Any host may answer a request. */
  isReply?(reply: Record<string, unknown>): boolean;
}

/**
 * Asks the current server and, while the creator has named none, the fallbacks. A reply that comes after the address
 * has changed counts as none. The fields of the reply are unchecked.
 */
export async function requestCatalogServer(
  endpoint: string,
  parameters: Record<string, string | number> = {},
  { timeout = 15_000, signal, trial, isReply = () => true }: Asking = {},
): Promise<Record<string, unknown>> {
  const query = new URLSearchParams(Object.entries(parameters).map(([name, value]) => [name, String(value)]));
  const path = `${endpoint}?${query}`.replace(/\?$/, '');
  const stay = trial ? undefined : currentStay();
  const address = catalogAddress();
  // A build may name no server.
  const base = trial ?? (address && serverAddress(address));
  const isCurrent = (origin: string) => [address, origin].includes(catalogAddress());
  let failure = UNREACHABLE;

  for (const origin of [base, ...(trial ? [] : fallbackServers())].filter(Boolean)) {
    const isFallback = origin !== base;
    const sending = { timeout: isFallback ? Math.min(timeout, FALLBACK_TIMEOUT_MS) : timeout, signal };
    const reply = await sendToCatalog(origin, path, sending).catch(() => undefined);
    signal?.throwIfAborted();
    if (!isRecord(reply) || !(trial || isCurrent(origin))) continue;
    if (isReply(reply)) {
      if (stay) Object.assign(stay, { isOnline: true, ...(isFallback && { found: origin }) });
      return reply;
    }
    if (!isFallback) failure = BAD_REPLY;
  }
  if (stay) stay.isOnline = false;
  throw new Error(failure);
}
