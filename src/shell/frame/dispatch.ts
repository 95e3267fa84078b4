import { type Hook, matches } from '../../shared/hooks';
import { type Rows, tellFailure } from '../../shared/room';
import { navigate } from './history';
import { isRoute, loadedPage, routeNamed } from './routes';
import { toast } from './toast';

/** The rows of the shell and of every room that is loaded. No hook is claimed twice, so their order doesn't count. */
const tables: Rows[] = [];

export function addRows(rows: Rows): void {
  tables.push(rows);
}

const rowsOf = <Kind extends keyof Rows>(kind: Kind) =>
  tables.flatMap<NonNullable<Rows[Kind]>[number]>(table => table[kind] ?? []);

/** Hooks that the frame or other rooms carry for a room, each with what loads that room. */
const carried: { hook: Hook; load(): Promise<unknown> }[] = [];

export function addCarriedHook(hook: Hook, load: () => Promise<unknown>): void {
  carried.push({ hook, load });
}

/** One listener per kind of event serves every control of every screen, so that any markup can be painted at any time. */
export function installDispatch(): void {
  document.addEventListener('click', event => {
    if (!(event.target instanceof Element) || followRouteLink(event, event.target)) return;
    const button = event.target.closest<HTMLElement>('button, [data-route]');
    if (!button || button.ariaDisabled === 'true') return;
    if (!runClick(button)) void loadAndClick(button);
  });
  document.addEventListener('submit', event => {
    const form = event.target as HTMLFormElement;
    // A field named "id" takes the place of the form's own `id`.
    const row = rowsOf('forms').find(candidate => candidate.form === form.getAttribute('id'));
    if (!row) return;
    event.preventDefault();
    void tellFailure({ toast }, () => row.run(form, new FormData(form)));
  });
  for (const type of ['input', 'change'] as const) {
    document.addEventListener(type, event => {
      const field = event.target as HTMLInputElement;
      for (const row of rowsOf(`${type}s`)) {
        if (field.matches(row.field)) void tellFailure({ toast }, () => row.run(field));
      }
    });
  }
}

/** Runs the row of a button; false when no room that is loaded has one. */
function runClick(button: HTMLElement): boolean {
  const row = rowsOf('clicks').find(candidate => matches(candidate, button));
  if (row) void tellFailure({ toast }, () => row.run(button.getAttribute(row.attribute) ?? '', button));
  return row !== undefined;
}

/** The buttons whose room is on its way: a second tap on one is the same press. */
const waiting = new WeakSet<HTMLElement>();

async function loadAndClick(button: HTMLElement): Promise<void> {
  const room = carried.find(({ hook }) => matches(hook, button));
  if (!room || waiting.has(button)) return;
  waiting.add(button);
  await tellFailure({ toast }, async () => {
    await room.load();
    if (button.isConnected) runClick(button);
  });
  waiting.delete(button);
}

/** A plain click on a link to a page of the app. Anything else about a link is the browser's. */
function followRouteLink(event: MouseEvent, target: Element): boolean {
  const link = target.closest('a[href^="#"]');
  const route = link?.getAttribute('href')?.slice(1);
  const isPlain = event.button === 0 && !(event.metaKey || event.ctrlKey || event.shiftKey || event.altKey);
  if (!isRoute(route) || event.defaultPrevented || !isPlain) return false;
  event.preventDefault();
  openRoute(route);
  return true;
}

/** Goes to the top of a page; a name outside the route table leads home. */
export function openRoute(name: string): void {
  const route = routeNamed(name);
  const page = loadedPage(route);
  if (page?.open) page.open();
  else navigate(route);
  window.scrollTo(0, 0);
}
