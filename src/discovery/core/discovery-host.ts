import type { RoomHost } from '../../shared/room';

export interface DiscoveryHost extends RoomHost {
  /** Notes the view as it is, with its scroll position and its sheets, and answers the way back to it. */
  rememberView(): () => void;
}

/** Patches the find page, if it is the one that is shown. */
export function renderFindPage(host: RoomHost): void {
  if (host.route() === 'discover') host.render();
}
