import { type Hook, matches } from '../../shared/hooks';
import { listenTo } from '../../shared/listen';
import { type Rows, tellFailure } from '../../shared/room';
import { whileHere } from '../../shared/while-here';
import { navigate } from './history';
import { isRoute, loadedPage, routeNamed } from './routes';
import { toast } from './toast';

/** The rows of the shell and of every room that is loaded. No hook is claimed twice, so their order doesn't count. */
const tables: Rows[] = [];

export function addRows(rows: Rows): void {
  tables.push(rows);
}

/** Hooks that the frame or other rooms carry for a room, each with what loads that room. */
const carried: { hook: Hook; load(): Promise<unknown> }[] = [];

export function addCarriedHook(hook: Hook, load: () => Promise<unknown>): void {
  carried.push({ hook, load });
}

export function installDispatch(): void {
  document.addEventListener('click', followRouteLink);
  listenTo(document, tables, { toast, otherwise: button => void loadAndClick(button) });
}

/** The buttons whose room is on its way: a second tap on one is the same press. */
const waiting = new WeakSet<HTMLElement>();

async function loadAndClick(button: HTMLElement): Promise<void> {
  const room = carried.find(({ hook }) => matches(hook, button));
  if (!room || waiting.has(button)) return;
  waiting.add(button);
  await tellFailure({ toast }, async () => {
    await whileHere(room.load());
    if (button.isConnected) button.click();
  });
  waiting.delete(button);
}

/** A plain click on a link to a page of the app. Anything else about a link is the browser's. */
function followRouteLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest('a[href^="#"]');
  if (!link) return;
  const route = link.getAttribute('href')?.slice(1);
  const isPlain = event.button === 0 && !(event.metaKey || event.ctrlKey || event.shiftKey || event.altKey);
  if (!isRoute(route) || event.defaultPrevented || !isPlain) return;
  event.preventDefault();
  openRoute(route);
}

/** Goes to the top of a page; a name outside the route table leads home. */
export function openRoute(name: string): void {
  const route = routeNamed(name);
  const page = loadedPage(route);
  if (page?.open) page.open();
  else navigate(route);
  window.scrollTo(0, 0);
}
