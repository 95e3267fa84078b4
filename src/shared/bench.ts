/** Milliseconds of one run: the median of many, after a few to warm up. */
export function millisecondsOf(run: () => unknown, runs = 60): number {
  const times = Array.from({ length: runs + 5 }, () => {
    const start = performance.now();
    run();
    return performance.now() - start;
  });
  const sorted = times.slice(5).sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? 0;
}

/** Milliseconds of one run of work that takes its time. */
export async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Prints one figure of docs/performance.md: how long it took, by the time that it may take. */
export function figure(name: string, milliseconds: number, allowed: number): void {
  const share = Math.round((100 * milliseconds) / allowed);
  console.log(`${name}: ${share}% of ${allowed.toFixed(1)} ms (${milliseconds.toFixed(2)} ms)`);
}

/** The time between two frames of a screen that draws 60 a second. */
export const SCREEN_FRAME_MS = 1000 / 60;
