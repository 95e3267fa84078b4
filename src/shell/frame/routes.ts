import { applyStaticChromeLocale } from '../../account/app-locale';
import { type Markup, setMarkup } from '../../shared/html';
import { isTextFieldElement } from '../../shared/text-field';
import { hydrateIcons } from './icons';
import { type Route, state } from './state';

// The pages of the app, and how one takes the place of another.

type Release = () => void;

export interface Page {
  view(): Markup;
  /** The navigation entry that is marked while the page is shown. */
  nav: string;
  /** Repaints what has changed around a field that is being typed in: a rebuilt field breaks a half composed syllable. */
  refresh?(): void;
  /**
   * Brings the page to life after its markup is in place. It answers with what undoes that. After every wait it asks
   * `isCurrentRender` and gives up when the page has been left; a release that comes too late is called at once.
   */
  mount?(main: HTMLElement, token: number): Release | undefined | Promise<Release | undefined>;
}

const pages = new Map<Route, Page>();
const releases = new Set<Release>();

/** Puts a page into the route table. */
export function addPage(route: Route, page: Page): void {
  pages.set(route, page);
}

/** The route that a name or a fragment stands for; "home" for anything that isn't in the table. */
export function routeNamed(name: unknown): Route {
  return isRoute(name) ? name : 'home';
}

export function isRoute(name: unknown): name is Route {
  return pages.has(name as Route);
}

export function routeInLocation(): Route {
  return routeNamed(location.hash.slice(1));
}

function isCurrentRender(token: number): boolean {
  return token === state.scriptRender;
}

/** Releases what the page that is left had mounted and builds the page of the current route. */
export function render(): void {
  const page = pages.get(state.route);
  const main = document.getElementById('main');
  if (!page || !main) return;
  const hadFocus = main.contains(document.activeElement);
  const isShown = document.body.dataset.page === state.route;
  if (page.refresh && isShown && hadFocus && isTextFieldElement(document.activeElement)) {
    page.refresh();
    return;
  }

  for (const release of releases) release();
  releases.clear();
  closeTransientViewers();
  state.scriptRender += 1;

  document.body.dataset.page = state.route;
  setMarkup(main, page.view());
  // What had the focus is gone; the next tab key goes on in the new page.
  if (hadFocus) main.focus({ preventScroll: true });
  markNavigation(page.nav);
  updateNavBackVisibility();
  hydrateIcons();
  applyStaticChromeLocale(document, state.appLocale);
  void mount(page, main, state.scriptRender);
}

async function mount(page: Page, main: HTMLElement, token: number): Promise<void> {
  const mounting = page.mount?.(main, token);
  const release = mounting instanceof Promise ? await mounting : mounting;
  if (!release) return;
  if (isCurrentRender(token)) releases.add(release);
  else release();
}

function markNavigation(nav: string): void {
  for (const link of document.querySelectorAll<HTMLElement>('[data-nav]')) {
    if (link.dataset.nav === nav) link.setAttribute('aria-current', 'page');
    else link.removeAttribute('aria-current');
  }
}

/** A thumbnail that can't be loaded gives way to what stands behind it. */
export function installThumbnails(): void {
  const hide = ({ target }: Event) => {
    if (target instanceof HTMLImageElement && 'thumbnail' in target.dataset) target.hidden = true;
  };
  document.addEventListener('error', hide, true);
}

/** The header's back button is there whenever there is something to go back to. */
export function updateNavBackVisibility(): void {
  const button = document.getElementById('app-nav-back');
  if (button) button.hidden = state.route === 'home' && !state.routeHistory.length;
}

/** Closes every open video viewer: they belong to the page that is being left. */
export function closeTransientViewers(): void {
  for (const viewer of document.querySelectorAll<HTMLDialogElement>('dialog.video-viewer[open]')) viewer.close();
}
