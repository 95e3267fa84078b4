import { type Hook, matches } from '../../shared/hooks';
import { go } from './history';
import { isRoute } from './routes';
import { closeSheet } from './sheet';

/** What a click on a hooked button does. `value` is the hook's argument: an id, a tab, a number. */
export interface ClickRow extends Hook {
  run(value: string, button: HTMLElement): unknown;
}

/** A row for the hook `data-action="word"`. */
export function onAction(word: string, run: (button: HTMLElement) => unknown): ClickRow {
  return { attribute: 'data-action', word, run: (_, button) => run(button) };
}

/** A row for a hook that carries an argument, such as `data-delete="…"`. */
export function onHook(
  attribute: Hook['attribute'],
  run: ClickRow['run'],
  options: Pick<Hook, 'allowEmpty'> = {},
): ClickRow {
  return { attribute, run, ...options };
}

/** What typing or choosing in a field does. */
export interface FieldRow<Field extends Element = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement> {
  /** Selector of the field. */
  field: string;
  run(field: Field): unknown;
  /** Later rows are asked too. */
  goOn?: boolean;
}

export interface FormRow {
  /** Id of the form. */
  form: string;
  run(form: HTMLFormElement, fields: FormData): unknown;
}

/** In each list the first row that matches handles the event. */
export interface DispatchTable {
  clicks: readonly ClickRow[];
  forms: readonly FormRow[];
  inputs: readonly FieldRow[];
  changes: readonly FieldRow[];
}

/** One listener per kind of event serves every control of every screen, so that any markup can be rebuilt at any time. */
export function installDispatch(table: DispatchTable): void {
  document.addEventListener('click', event => {
    if (!(event.target instanceof Element) || followRouteLink(event, event.target)) return;
    const button = event.target.closest<HTMLElement>('button, [data-route]');
    const row = button && table.clicks.find(candidate => matches(candidate, button));
    if (row) row.run(button.getAttribute(row.attribute) ?? '', button);
  });
  document.addEventListener('submit', event => {
    const form = event.target as HTMLFormElement;
    const row = table.forms.find(candidate => candidate.form === form.id);
    if (!row) return;
    event.preventDefault();
    row.run(form, new FormData(form));
  });
  for (const [type, rows] of [
    ['input', table.inputs],
    ['change', table.changes],
  ] as const) {
    document.addEventListener(type, ({ target }) => {
      for (const row of rows) {
        if (!(target instanceof Element) || !target.matches(row.field)) continue;
        row.run(target as HTMLInputElement);
        if (!row.goOn) return;
      }
    });
  }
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

/** Leaves the sheet, which comes back with a step back, for the top of a page. */
export function openRoute(route: string): void {
  closeSheet();
  go(route);
  window.scrollTo(0, 0);
}
