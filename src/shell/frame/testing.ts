import { vi } from 'vitest';
import type { Route } from '../../model/navigation';
import { html, partOf, setMarkup } from '../../shared/html';
import { installDispatch } from './dispatch';
import { installHistory, navigate, type Reopeners } from './history';
import { addPage } from './routes';
import { installSheet } from './sheet';

/** The frame of the app with an empty home page, listening as it does after start-up. */
export function testFrame(reopeners: Reopeners = {}) {
  setMarkup(
    document.body,
    html`<main id="main"></main><dialog id="sheet"></dialog><dialog id="editor"></dialog><div id="toast"></div>`,
  );
  addPage('home', { nav: 'home', view: () => html`home` });
  installDispatch();
  installSheet();
  installHistory(reopeners);
  /** Navigates, and waits until the page is shown. */
  const visit: (...where: Parameters<typeof navigate>) => Promise<void> = async (route, options) => {
    navigate(route, options);
    await arrivalAt(route);
  };
  return { main: partOf(document, '#main'), visit };
}

export async function arrivalAt(route: Route): Promise<void> {
  await vi.waitUntil(() => document.body.dataset.page === route, { timeout: 30_000 });
  await new Promise(requestAnimationFrame);
}
