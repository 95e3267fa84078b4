import type { AccountServices } from '../model/neighbours';
import type { Room } from '../shared/room';
import type { AccountHost } from './host';
import { menuRows } from './menu-ui';
import { morePage } from './settings-ui';

/** The menu and the settings page. */
export function accountRoom(host: AccountHost): Room<AccountServices> {
  return { ...menuRows(host), pages: { more: { nav: 'more', view: () => morePage(host) } } };
}
