import type { RoomHost } from '../shared/room';
import type { LocaleId } from './app-locale';
import type { AccountBridge, AccountController } from './sign-in/account-data';

/** What the account room is given. The shell keeps the language, because its frame speaks it before any room is loaded. */
export interface AccountHost extends RoomHost {
  locale(): LocaleId;
  setLocale(id: LocaleId): void;
}

/** What the room's screens are given: the host, and the one sign-in of the app. */
export interface AccountContext extends AccountHost {
  account: AccountController;
  loginBridge: AccountBridge;
}
