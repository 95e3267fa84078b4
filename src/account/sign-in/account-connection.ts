import { signInProvider, tokenPrefixes } from '../../shared/account-settings';
import { CodedError } from '../../shared/coded-error';
import { isRecord } from '../../shared/text';

export const APPLICATION_ID = 'com.kovimbra.studio';
export const AUTH_PROVIDER = 'kovimbra';

/** The origins on which a browser can sign in. The first is where `npm start` serves the studio. */
export const SIGN_IN_ORIGINS = ['http://localhost:5173', 'http://localhost:5174', 'http://localhost:5184'] as const;

export function webAccountSupported(origin: string): boolean {
  return SIGN_IN_ORIGINS.some(known => known === origin);
}

type BridgeCode = 'CANCELLED' | 'GOOGLE_CONFIG' | 'LOGIN_TIMEOUT' | 'AUTH_EXPIRED' | 'NETWORK' | 'RESPONSE';

/** A failure of the browser's sign-in, with the HTTP status where a server's reply caused it. */
export class BridgeError extends CodedError {
  readonly status: number | undefined;
  constructor(
    code: BridgeCode,
    { status, message = '계정을 확인하지 못했어요.' }: { status?: number; message?: string } = {},
  ) {
    super(message, code);
    this.status = status;
  }
}

/** What stands between the beginning and the end of a text; nothing when it begins or ends otherwise. */
function between(text: unknown, prefix: string | undefined, suffix: string | undefined): string {
  const fits = typeof text === 'string' && prefix !== undefined && suffix !== undefined;
  return fits && text.startsWith(prefix) && text.endsWith(suffix)
    ? text.slice(prefix.length, text.length - suffix.length)
    : '';
}

/** 256 bits in the URL-safe Base64 alphabet. */
const RANDOM_TEXT = /^[\w-]{43}$/;

export const isNonce = (value: unknown): value is string => RANDOM_TEXT.test(between(value, '', ''));

export function isToken(kind: keyof typeof tokenPrefixes, value: unknown): value is string {
  return RANDOM_TEXT.test(between(value, tokenPrefixes[kind], ''));
}

/** Answers the server's sign-in configuration if it is the one of this app and its cloud project, and throws if not. */
export function validateAccountConfig(config: unknown): { googleClientId: string } {
  const value = isRecord(config) ? config : {};
  const { projectNumber, clientSuffix } = signInProvider;
  const client = between(value.googleClientId, projectNumber && `${projectNumber}-`, clientSuffix);
  const isOurs = value.version === 1 && value.applicationId === APPLICATION_ID && value.authProvider === AUTH_PROVIDER;
  if (isOurs && /^[a-z0-9]+$/.test(client)) return value as { googleClientId: string };
  throw new BridgeError('GOOGLE_CONFIG', { message: 'Google 로그인 설정을 확인해주세요.' });
}
