import { CACHE_NAME } from './offline-data';

/**
 * Lets the studio open without a network once it has been visited. Where that fails it simply needs the network. The
 * worker keeps the app's files in steps, and each of its messages asks for the next.
 */
export function registerOfflineWorker(): void {
  const { serviceWorker } = navigator;
  if (!import.meta.env.PROD || !serviceWorker) return;
  const goOn = () => serviceWorker.controller?.postMessage('next');
  serviceWorker.addEventListener('controllerchange', goOn);
  serviceWorker.addEventListener('message', goOn);
  window.addEventListener('online', goOn);
  window.addEventListener('load', () => {
    goOn();
    serviceWorker.register('sw.js').catch(() => undefined);
  });
  window.addEventListener('pageshow', holdRelease);
}

/** Tells the worker that a page of this release is open. The browser can set no page aside that holds a lock. */
function holdRelease(): void {
  const untilLeft = () =>
    new Promise<void>(resolve => window.addEventListener('pagehide', () => resolve(), { once: true }));
  navigator.locks.request(CACHE_NAME, { mode: 'shared' }, untilLeft).catch(() => undefined);
}

/**
 * Gives the failure to load a part of the app a sentence, for whoever was about to use it. After a release the parts of
 * an open page can be gone, and a browser remembers a failed one for as long as the page lives.
 */
export function explainMissingParts(): void {
  window.addEventListener('vite:preloadError', ({ payload }) => {
    payload.message = '앱의 일부를 불러오지 못했어요. 인터넷 연결을 확인하고 앱을 닫았다가 다시 열어주세요.';
  });
}
