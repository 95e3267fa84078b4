/** Lets the studio open without a network once it has been visited. Where that fails it simply needs the network. */
export function registerOfflineWorker(): void {
  if (import.meta.env.PROD) navigator.serviceWorker?.register('sw.js').catch(() => undefined);
}
