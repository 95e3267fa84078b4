import type { RoomHost } from '../shared/room';
import type { LocaleId } from './app-locale';

/** What the account room is given. The shell keeps the language, because its frame speaks it before any room is loaded. */
export interface AccountHost extends RoomHost {
  locale(): LocaleId;
  setLocale(id: LocaleId): void;
}
