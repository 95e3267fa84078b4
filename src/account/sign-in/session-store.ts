import type { AccountUser } from '../../model/account';
import { isRecord } from '../../shared/text';

export const SESSION_KEY = 'kovimbra-account-web-v2';

/** The sign-in of this tab. It is the only place where tokens lie. */
export interface WebAccountSession {
  access: string;
  refresh: string;
  /** The access token runs out at this time, in milliseconds since the epoch. */
  expires: number;
  user: AccountUser | null;
}

export interface SessionStore {
  /** A record that is damaged is removed, and counts as signed out. */
  read(): WebAccountSession | undefined;
  /** Stores the record, or without one removes it. Answers whether the browser let that happen. */
  write(session: WebAccountSession | undefined): boolean;
}

export type SessionStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

/** The storage is asked for at each use, since a browser that blocks it throws already at the question. */
export function createSessionStore(storage: () => SessionStorage): SessionStore {
  function write(session: WebAccountSession | undefined): boolean {
    try {
      if (session) storage().setItem(SESSION_KEY, JSON.stringify(session));
      else storage().removeItem(SESSION_KEY);
      return true;
    } catch {
      return false;
    }
  }

  function read(): WebAccountSession | undefined {
    try {
      const stored: unknown = JSON.parse(storage().getItem(SESSION_KEY) ?? 'null');
      if (isSession(stored)) return stored;
    } catch {
      // It is removed below.
    }
    write(undefined);
    return undefined;
  }

  return { read, write };
}

function isSession(value: unknown): value is WebAccountSession {
  if (!isRecord(value)) return false;
  return (
    [value.access, value.refresh].every(token => typeof token === 'string' && token) && Number.isFinite(value.expires)
  );
}
