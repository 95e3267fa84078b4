/** Lets the studio open without a network once it has been visited. Where that fails it simply needs the network. */
export function registerOfflineWorker(): void {
  if (import.meta.env.PROD) navigator.serviceWorker?.register('sw.js').catch(() => undefined);
}

/**
 * Gives the failure to load a part of the app a sentence, for whoever was about to use it. After a release the parts of
 * an open page are gone, and a browser remembers a failed one for as long as the page lives.
 */
export function explainMissingParts(): void {
  window.addEventListener('vite:preloadError', ({ payload }) => {
    payload.message = '앱의 일부를 불러오지 못했어요. 인터넷 연결을 확인하고 앱을 닫았다가 다시 열어주세요.';
  });
}
