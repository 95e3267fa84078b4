import { readSettingText } from './settings';

/** The key of the server address that the creator has entered: one for the catalogue and for the studio's models. */
export const SERVER_KEY = 'kovimbra-catalog-server-v1';

/** The studio server's port: a page served from it is its own server. */
export const SERVER_PORT = '5190';

/** The origins that a setting of the build names, with blanks or commas between them. Some write a slash after one. */
export const originsIn = (setting = ''): readonly string[] => setting.split(/\/*(?:[\s,]+|$)/).filter(Boolean);

/** The catalog server that is asked when the creator has set no other; empty when the build names none. */
export const [DEFAULT_CATALOG_SERVER = ''] = originsIn(import.meta.env.VITE_CATALOG_SERVER);

/** Where a studio server is looked for in the own network. */
export const NEARBY_SERVERS = originsIn(import.meta.env.VITE_STUDIO_SERVERS);

const privateHost =
  /^(?:localhost|127\.0\.0\.1|192\.168\.\d+\.\d+|10\.\d+\.\d+\.\d+|172\.(?:1[6-9]|2\d|3[01])\.\d+\.\d+)$/;

/** The origin that the text names. Fails with a sentence; only a server of the same network may do without encryption. */
export function serverAddress(text: string): string {
  const url = readUrl(text);
  const hasMore = url && (url.username || url.password || url.search || url.hash || url.pathname !== '/');
  if (!url || hasMore) throw new Error('서버의 기본 주소만 입력해주세요.');
  const isSafe = url.protocol === 'https:' || (url.protocol === 'http:' && privateHost.test(url.hostname));
  if (!isSafe) throw new Error('외부 서버는 HTTPS, 같은 네트워크 서버는 로컬 IP 주소를 사용해주세요.');
  return url.origin;
}

function readUrl(text: string): URL | undefined {
  try {
    return new URL(text);
  } catch {
    return undefined;
  }
}

/** The server address as the creator entered it; empty when there is none. */
export const storedServerAddress = (): string => readSettingText(SERVER_KEY) ?? '';

/** Address of the public catalog server, without trailing slashes. */
export function kovimbraPublicBase(): string {
  const own = location.port === SERVER_PORT ? location.origin : DEFAULT_CATALOG_SERVER;
  return (storedServerAddress() || own).replace(/\/+$/, '');
}
