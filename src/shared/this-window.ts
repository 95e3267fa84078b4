import { claim } from './window-lock';

// What was begun in a window and isn't saved belongs to it, until it is closed.

/** Where a tab remembers its id for its next load. */
const ID_KEY = 'kovimbra-window';

/**
 * Milliseconds in which a page that is being reloaded lets go of its id. Whoever still has it then is another tab, of which
 * this one is a copy.
 */
const RELOAD_TIME = 1000;

const lockOf = (id: string) => `window-${id}`;

let holding: Promise<string> | undefined;

/** The id of this window. It stays the same over a reload, and no other open window has it. */
export function windowId(): Promise<string> {
  holding ??= hold();
  return holding;
}

/** Stands in for a window that was closed, until it is let go. Fails while that window is open. */
export const claimClosed = (id: string): Promise<() => void> => claim(lockOf(id));

async function hold(): Promise<string> {
  const known = windowIds();
  const [last] = known.split(' ');
  if (last && (await isLetGo(last))) return last;
  const id = crypto.randomUUID();
  await claim(lockOf(id)).catch(console.warn);
  remember(`${id} ${known}`);
  return id;
}

/** Takes the id of the tab's last load, if nobody has it. */
async function isLetGo(id: string): Promise<boolean> {
  const stop = new AbortController();
  const timer = setTimeout(() => stop.abort(), RELOAD_TIME);
  try {
    await claim(lockOf(id), { wait: true, signal: stop.signal });
    return true;
  } catch {
    return false;
  } finally {
    clearTimeout(timer);
  }
}

/**
 * The ids that this tab has had, with blanks between them and the last one first: a busy device can let go of one too late.
 * Without the tab's record a reload counts as another window.
 */
export function windowIds(): string {
  try {
    return sessionStorage.getItem(ID_KEY) ?? '';
  } catch {
    return '';
  }
}

function remember(known: string): void {
  try {
    sessionStorage.setItem(ID_KEY, known);
  } catch {
    // The next load begins anew.
  }
}
