import type { Route } from '../../model/navigation';
import { onAbort } from '../../shared/abort';
import { html, type Markup, setMarkup } from '../../shared/html';
import { icon } from '../../shared/icons';
import { patchMarkup } from '../../shared/patch';
import { COVERS, type Page } from '../../shared/room';
import { messageOf } from '../../shared/text';
import { state } from './state';

// The pages of the app, how one takes the place of another, and how the shown one is kept up to date.

/** The route table. A page whose room isn't loaded yet stands in it as the function that fetches it. */
const pages = new Map<Route, Page | (() => Promise<Page>)>();

export function addPage(route: Route, page: Page | (() => Promise<Page>)): void {
  pages.set(route, page);
}

/** The route that a name or a fragment stands for; "home" for anything that isn't in the table. */
export function routeNamed(name: unknown): Route {
  return isRoute(name) ? name : 'home';
}

export function isRoute(name: unknown): name is Route {
  return pages.has(name as Route);
}

/** The page of a route, once its room is loaded. */
export function loadedPage(route: Route): Page | undefined {
  const entry = pages.get(route);
  return typeof entry === 'function' ? undefined : entry;
}

export function routeInLocation(): Route {
  return routeNamed(location.hash.slice(1));
}

/** The stay on one page. Its end releases all that the page has mounted. */
interface Visit {
  readonly route: Route;
  readonly end: AbortController;
  page: Page;
  hasFailed?: true;
}

let visit: Visit | undefined;

/**
 * Puts the current route on the screen, and settles when its page is loaded and mounted. The page that is shown
 * already is only patched, unless it is to be mounted anew or has failed.
 */
export async function showPage({ remount = false } = {}): Promise<void> {
  const { route } = state;
  const entry = pages.get(route);
  const main = document.getElementById('main');
  if (!entry || !main) return;
  const staysOnRoute = visit?.route === route;
  if (staysOnRoute && !remount && !visit?.hasFailed) return render();

  const hadFocus = main.contains(document.activeElement);
  visit?.end.abort();
  closeTransientViewers();
  const own: Visit = { route, end: new AbortController(), page: loadingPage };
  const { signal } = own.end;
  visit = own;
  document.body.dataset.page = route;
  updateNavBackVisibility();
  if (!staysOnRoute) setMarkup(main, html``);
  // What had the focus may be gone; the next tab key then goes on in the new page.
  const show = (page: Page) => {
    own.page = page;
    patchMarkup(main, page.view());
    markNavigation(route, page.nav);
    if (hadFocus && document.activeElement === document.body) main.focus({ preventScroll: true });
  };

  try {
    if (typeof entry === 'function') show(loadingPage);
    const page = typeof entry === 'function' ? await entry() : entry;
    if (signal.aborted) return;
    show(page);
    const release = await page.mount?.(main, signal);
    if (release) onAbort(signal, release);
  } catch (error) {
    if (signal.aborted) return;
    own.end.abort();
    own.hasFailed = true;
    show({ nav: own.page.nav, view: () => failureView(route, error) });
  }
}

const loadingPage: Page = { nav: '', view: () => html`<p class="loading" role="status">화면을 여는 중…</p>` };

function failureView(route: Route, error: unknown): Markup {
  return html`
    <div class="empty">
      ${icon('info')}
      <p role="alert">${messageOf(error, '화면을 열지 못했어요. 다시 시도해주세요.')}</p>
      <button type="button" class="button next" data-route="${route}">다시 열기</button>
    </div>`;
}

/** Watches the dialog beneath which a render waits. */
let uncovering: MutationObserver | undefined;

/** Patches the shown page with what has changed, and leaves what it has mounted alone. A covered page waits. */
export function render(): void {
  const main = document.getElementById('main');
  if (!visit || !main) return;
  uncovering?.disconnect();
  const cover = document.querySelector(COVERS);
  if (cover) {
    uncovering ??= new MutationObserver(render);
    uncovering.observe(cover, { attributeFilter: ['open'] });
    return;
  }
  patchMarkup(main, visit.page.view());
  visit.page.refresh?.(main);
}

/** The step of the shortcut bar that a route belongs to. Step 5 has no button of its own. */
const flowSteps: Partial<Record<Route, string>> = {
  discover: '1',
  saved: '2',
  'template-select': '3',
  'shorts-create': '4',
  upload: '6',
};

function markNavigation(route: Route, nav: string): void {
  mark('[data-nav]', 'page', ({ dataset }) => dataset.nav === nav);
  mark('.workflow-shortcuts [data-flow-jump]', 'step', ({ dataset }) => dataset.flowJump === flowSteps[route]);
  mark('.workflow-shortcuts [data-route]', 'page', ({ dataset }) => dataset.route === route);
  // The bar is longer than a phone is wide.
  const bar = document.querySelector('.workflow-shortcuts');
  const current = bar?.querySelector<HTMLElement>('[aria-current]');
  if (bar) bar.scrollLeft = current ? current.offsetLeft - (bar.clientWidth - current.offsetWidth) / 2 : 0;
}

function mark(selector: string, as: 'page' | 'step', isCurrent: (element: HTMLElement) => boolean): void {
  for (const element of document.querySelectorAll<HTMLElement>(selector)) {
    if (isCurrent(element)) element.setAttribute('aria-current', as);
    else element.removeAttribute('aria-current');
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

/** Closes every open video viewer and template demo: they belong to the page that is being left. */
function closeTransientViewers(): void {
  const viewers = document.querySelectorAll<HTMLDialogElement>('dialog:is(.video-viewer, .template-demo)[open]');
  for (const viewer of viewers) viewer.close();
}
