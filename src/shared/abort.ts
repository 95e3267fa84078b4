/** The stop that the user asked for, with the sentence that a screen may show for it. */
export function abortError(message: string): DOMException {
  return new DOMException(message, 'AbortError');
}

export function isAbort(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError';
}

export function throwIfAborted(signal: AbortSignal | undefined, message: string): void {
  if (signal?.aborted) throw abortError(message);
}

/** A stop of one's own, which the owner's signal gives as well. (`AbortSignal.any` is missing in older web views.) */
export function followAbort(owner: AbortSignal | undefined): AbortController {
  const own = new AbortController();
  if (owner?.aborted) own.abort();
  else owner?.addEventListener('abort', () => own.abort(), { signal: own.signal });
  return own;
}

/** Cleans up when the signal aborts, and at once when it has already. A clean-up that fails changes nothing. */
export function onAbort(signal: AbortSignal, cleanUp: () => unknown): void {
  const run = async () => {
    try {
      await cleanUp();
    } catch {
      // The work is over, and nobody is left to tell.
    }
  };
  if (signal.aborted) run();
  else signal.addEventListener('abort', run, { once: true });
}

/**
 * The outcome of `work`, unless the signal aborts first; `work` itself goes on unheard. The abort fails with the signal's
 * own reason or, given a `message`, as a stop with that sentence.
 */
export function raceAbort<T>(signal: AbortSignal | undefined, work: Promise<T>, message?: string): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const stop = () => reject(message ? abortError(message) : signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

/** Waits so many milliseconds; a stop ends the wait at once, with its sentence. */
export function pause(milliseconds: number, signal?: AbortSignal, message = '중지했어요.'): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wait = new Promise<void>(resolve => {
    timer = setTimeout(resolve, milliseconds);
  });
  return raceAbort(signal, wait, message).finally(() => clearTimeout(timer));
}
