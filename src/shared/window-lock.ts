import { CodedError } from './coded-error';

// Two windows that work on one thing would store over each other's work. A lock ends with its window at the latest.

interface ClaimOptions {
  /** Lets the lock go when it aborts, and ends the wait for it with an abort. */
  signal?: AbortSignal;
  /** Waits until the other window is done, instead of failing. */
  wait?: boolean;
  /** Windows that share the lock have it together, and keep out only those that want it alone. */
  isShared?: boolean;
}

const TAKEN = '다른 창에서 편집하고 있는 작업이에요. 그 창에서 편집을 마친 뒤 열어주세요.';

/** Settles for each name when this window has let its lock go. The browser takes a moment over that, in which it would refuse them. */
const leaving = new Map<string, Promise<unknown>>();

/**
 * Takes the lock of a name for this window, and answers how to let it go. While somebody else holds it, the claim
 * fails with a sentence for the creator and the code "locked".
 */
export async function claim(
  name: string,
  { signal, wait = false, isShared = false }: ClaimOptions = {},
): Promise<() => void> {
  await leaving.get(name);
  signal?.throwIfAborted();
  // Locks exist only in secure contexts.
  if (!('locks' in navigator)) return () => undefined;

  return new Promise((resolve, reject) => {
    let letGo = () => {};
    const hold = (lock: Lock | null) => {
      signal?.throwIfAborted();
      if (!lock) throw new CodedError(TAKEN, 'locked');
      resolve(release);
      return new Promise<void>(done => {
        letGo = done;
      });
    };
    const mode = isShared ? 'shared' : 'exclusive';
    const options: LockOptions = wait ? { mode, signal } : { mode, ifAvailable: true };
    const gone = navigator.locks.request(`kovimbra-${name}`, options, hold).catch(reject);
    const release = () => {
      leaving.set(name, Promise.all([leaving.get(name), gone]));
      letGo();
    };
    signal?.addEventListener('abort', release, { once: true });
  });
}
