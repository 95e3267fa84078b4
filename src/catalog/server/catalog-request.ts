import { nativeHttpRequest } from '../../bridge/native-platform';
import { isNative } from '../../bridge/plugins';
import { SERVER_KEY, SERVER_PORT, serverAddress, storedServerAddress } from '../../shared/server-address';
import { writeSettingText } from '../../shared/settings';
import { isRecord } from '../../shared/text';

// Which server the catalog talks to, and one request to it.

export const DEFAULT_CATALOG_SERVER: string = import.meta.env.VITE_CATALOG_SERVER;

const UNREACHABLE =
  '자료 서버에 연결하지 못했어요. 인터넷 연결 상태를 확인해주세요. 기기에 보관된 자료는 계속 사용할 수 있어요.';
const FALLBACK_TIMEOUT_MS = 2200;

const isOwnServer = () => location.port === SERVER_PORT;

function fallbackOrigins(): string[] {
  if (isNative()) return [DEFAULT_CATALOG_SERVER];
  const studios = String(import.meta.env.VITE_STUDIO_SERVERS ?? '').split(/[\s,]+/);
  return [...new Set([DEFAULT_CATALOG_SERVER, `http://127.0.0.1:${SERVER_PORT}`, ...studios])].filter(Boolean);
}

/** The address that the creator has just entered. It is stored only once its catalog is on the device. */
let trial: string | undefined;
/** The fallback that answered in place of the default server, for this run of the app. */
let found: string | undefined;
let online = false;

/** The address that the creator stored, in this window or another, else the default one. */
export const chosenCatalogAddress = (): string =>
  storedServerAddress() || (isOwnServer() ? location.origin : DEFAULT_CATALOG_SERVER);

export const catalogAddress = (): string => trial ?? (storedServerAddress() || found || chosenCatalogAddress());

/** Tells whether the last request got a reply. */
export const isCatalogOnline = (): boolean => online;

export const isOnTrial = (origin: string): boolean => trial === origin;

/** Makes an origin the current one, without any fallback, until `endTrial`. */
export function beginTrial(origin: string): void {
  trial = origin;
}

export function endTrial(origin: string): void {
  if (trial === origin) trial = undefined;
}

export function storeAddress(origin: string): void {
  if (!writeSettingText(SERVER_KEY, origin)) throw new Error('서버 주소를 기기에 보관하지 못했어요.');
}

export function forgetAddress(): void {
  trial = undefined;
  found = undefined;
  try {
    localStorage.removeItem(SERVER_KEY);
  } catch {
    // A store that is blocked holds no address.
  }
}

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

/**
 * Asks the current server and, while the creator has named none, the fallbacks. A reply that comes after the address
 * has changed counts as none. The fields of the reply are unchecked.
 */
export async function requestCatalogServer(
  endpoint: string,
  parameters: Record<string, string | number> = {},
  { timeout = 15_000, signal }: Partial<Omit<Sending, 'body'>> = {},
): Promise<Record<string, unknown>> {
  const query = new URLSearchParams(Object.entries(parameters).map(([name, value]) => [name, String(value)]));
  const path = `${endpoint}?${query}`.replace(/\?$/, '');
  const address = catalogAddress();
  const base = serverAddress(address);

  for (const origin of [base, ...fallbackOrigins().filter(fallback => fallback !== base)]) {
    const isFallback = origin !== base;
    if (isFallback && (trial || storedServerAddress() || isOwnServer())) break;
    const sending = { timeout: isFallback ? Math.min(timeout, FALLBACK_TIMEOUT_MS) : timeout, signal };
    const reply = await sendToCatalog(origin, path, sending).catch(() => undefined);
    signal?.throwIfAborted();
    const current = catalogAddress();
    if (!isRecord(reply) || (current !== address && current !== origin)) continue;
    if (isFallback) found = origin;
    online = true;
    return reply;
  }
  // What failed at an address that has been left says nothing about the current one.
  if (catalogAddress() === address) online = false;
  throw new Error(UNREACHABLE);
}
