import { isNative } from '../../bridge/plugins';
import { durableSetting } from '../../shared/durable-setting';
import {
  DEFAULT_CATALOG_SERVER,
  NEARBY_SERVERS,
  SERVER_KEY,
  SERVER_PORT,
  storedServerAddress,
} from '../../shared/server-address';
import { removeSetting } from '../../shared/settings';

// Which server the catalog is at. One that is only being tried is none of this: the run that tries it names it, and
// moves here when its catalog is on the device. So an address that fails leaves nothing to be put back.

/** The time at one server, until its address changes. */
interface Stay {
  /** Aborts when the catalog leaves the server, and with it what belongs to that: the long poll and the search session. */
  left: AbortController;
  /** The long poll is running. */
  isWatched: boolean;
  /** The last request got a reply. */
  isOnline: boolean;
  /** The fallback that answers in place of the default server. */
  found?: string;
}

const newStay = (): Stay => ({ left: new AbortController(), isWatched: false, isOnline: false });

let stay = newStay();

export const currentStay = (): Stay => stay;

/** Tells whether the last request got a reply. */
export const isCatalogOnline = (): boolean => stay.isOnline;

/** A signal that aborts when the server's address is changed. */
export const untilAddressChange = (): AbortSignal => stay.left.signal;

/** Ends the stay, in this window. The address decides where the next one is. */
export function leaveServer(): void {
  stay.left.abort();
  stay = newStay();
}

const address = durableSetting<string>(SERVER_KEY, { empty: '', read: String, isPlain: true });

/** Makes an origin the server of every window, and stores what it has brought: both, or neither. */
export async function moveToServer(origin: string, storeCatalog: () => Promise<void>): Promise<void> {
  const before = address.read();
  await address.change(() => origin);
  try {
    await storeCatalog();
  } catch (error) {
    await address.change(() => before).catch(() => undefined);
    throw error;
  }
  leaveServer();
  stay.isOnline = true;
}

export function returnToDefaultServer(): void {
  removeSetting(SERVER_KEY);
  leaveServer();
}

const isOwnServer = () => location.port === SERVER_PORT;

/** The address that the creator stored, in this window or another, else the default one. */
export const chosenCatalogAddress = (): string =>
  storedServerAddress() || (isOwnServer() ? location.origin : DEFAULT_CATALOG_SERVER);

export const catalogAddress = (): string => storedServerAddress() || stay.found || chosenCatalogAddress();

/** The servers that may answer in place of the current one. There are none once the creator has named one. */
export function fallbackServers(): string[] {
  if (storedServerAddress() || isOwnServer()) return [];
  const near = isNative() ? [] : [`http://127.0.0.1:${SERVER_PORT}`, ...NEARBY_SERVERS];
  return [...new Set([DEFAULT_CATALOG_SERVER, ...near])].filter(origin => ![catalogAddress(), ''].includes(origin));
}
