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

/** The outcome of `work`, or the stop as soon as the signal gives it; `work` itself goes on unheard. */
export async function untilAborted<T>(work: Promise<T>, signal: AbortSignal | undefined, message: string): Promise<T> {
  if (!signal) return work;
  let stop: (() => void) | undefined;
  const stopped = new Promise<never>((_, reject) => {
    stop = () => reject(abortError(message));
    if (signal.aborted) stop();
    else signal.addEventListener('abort', stop, { once: true });
  });
  try {
    return await Promise.race([stopped, work]);
  } finally {
    if (stop) signal.removeEventListener('abort', stop);
  }
}

/** Waits so many milliseconds; a stop ends the wait at once, with its sentence. */
export function pause(milliseconds: number, signal?: AbortSignal, message = '중지했어요.'): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wait = new Promise<void>(resolve => {
    timer = setTimeout(resolve, milliseconds);
  });
  return untilAborted(wait, signal, message).finally(() => clearTimeout(timer));
}
