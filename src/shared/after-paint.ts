/** Runs work once the screen shows the present state, unless the signal aborts first: a tap gets its answer before it. */
export function afterPaint(signal: AbortSignal, work: () => void): void {
  requestAnimationFrame(() => setTimeout(() => signal.aborted || work()));
}
