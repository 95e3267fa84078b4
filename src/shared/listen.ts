import { matches, pressedButton } from './hooks';
import { type FailureOptions, type Rows, tellFailure } from './room';

interface ListenOptions extends FailureOptions {
  signal?: AbortSignal;
  /** Hears of a press on a button that no row is for. */
  otherwise?(button: HTMLElement): void;
}

/**
 * One listener per kind of event serves every control in an element, so that any markup can be painted at any time.
 * The tables are read at each event: rooms that come later bring their own.
 */
export function listenTo(element: Document | HTMLElement, tables: readonly Rows[], options: ListenOptions): void {
  const { signal, otherwise } = options;
  const run = (work: () => unknown) => void tellFailure(options, work);
  const rowsOf = <Kind extends keyof Rows>(kind: Kind) =>
    tables.flatMap<NonNullable<Rows[Kind]>[number]>(table => table[kind] ?? []);

  function onClick(event: Event): void {
    const button = pressedButton(event);
    if (!button) return;
    const row = rowsOf('clicks').find(candidate => matches(candidate, button));
    if (row) run(() => row.run(button.getAttribute(row.attribute) ?? '', button));
    else otherwise?.(button);
  }

  function onSubmit(event: Event): void {
    const form = event.target as HTMLFormElement;
    // A field named "id" takes the place of the form's own `id`.
    const row = rowsOf('forms').find(candidate => candidate.form === form.getAttribute('id'));
    if (!row) return;
    event.preventDefault();
    run(() => row.run(form, new FormData(form)));
  }

  element.addEventListener('click', onClick, { signal });
  element.addEventListener('submit', onSubmit, { signal });
  for (const type of ['input', 'change'] as const) {
    const onField = ({ target }: Event) => {
      const field = target as HTMLInputElement;
      for (const row of rowsOf(`${type}s`)) if (field.matches(row.field)) run(() => row.run(field));
    };
    element.addEventListener(type, onField, { signal });
  }
}
