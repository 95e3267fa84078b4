// A recording lives until its signal aborts, with the reason for its end. Whatever it has taken goes back then.

/** Lets go when the life ends, and at once when it is over already. A failure to let go changes nothing. */
export function atEnd(life: AbortSignal, letGo: () => unknown): void {
  const release = async () => {
    try {
      await letGo();
    } catch {
      // The next one is let go all the same.
    }
  };
  if (life.aborted) release();
  else life.addEventListener('abort', release, { once: true });
}

/** The outcome of `work`; the reason of the end when that comes first. */
export function beforeEnd<Result>(life: AbortSignal, work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const end = () => reject(life.reason);
    if (life.aborted) end();
    life.addEventListener('abort', end, { once: true });
    work.then(resolve, reject).finally(() => life.removeEventListener('abort', end));
  });
}
