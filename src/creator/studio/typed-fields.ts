import { PATCHED } from '../../shared/patch';

// What the creator has typed into the forms and not saved yet. It belongs to a form and its record, and outlives every
// render, also one that takes the form away for a while.

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

interface TypedFields {
  /** Notes what the forms hold, before a render. */
  note(): void;
  /** Puts it back into the forms that are there after the render. */
  putBack(): void;
}

const isSwitch = (field: Field) => field.matches('[type="checkbox"], [type="radio"]');

const fieldsOf = (form: HTMLFormElement): Field[] =>
  [...form.elements].filter((field): field is Field => 'name' in field && field.matches('[name]:not([type="hidden"])'));

/** What tells a field from the others of its form: radios share their name. */
const keyOf = (field: Field) => (isSwitch(field) ? `${field.name}=${field.value}` : field.name);

/** The state of a field, and the one that its markup gave it. */
function statesOf(field: Field): [now: string, written: string] {
  if (field instanceof HTMLSelectElement) {
    const written = [...field.options].find(({ defaultSelected }) => defaultSelected) ?? field.options[0];
    return [field.value, written?.value ?? ''];
  }
  if (field instanceof HTMLInputElement && isSwitch(field)) return [`${field.checked}`, `${field.defaultChecked}`];
  return [field.value, field.defaultValue];
}

const typedIn = (form: HTMLFormElement) =>
  fieldsOf(form).filter(field => {
    const [now, written] = statesOf(field);
    return now !== written;
  });

/** Whether a form holds anything that isn't saved. */
export const isTyped = (form: HTMLFormElement | null): boolean => Boolean(form && typedIn(form).length);

/**
 * The fields of a form for its stored record, which another window may have changed since the form was shown: only what
 * was edited here takes the place of what is stored. `read` has the values that differ from their field's text.
 */
export function editedFields(
  stored: object | undefined,
  form: HTMLFormElement,
  fields: FormData,
  read: Readonly<Record<string, unknown>> = {},
): Record<string, unknown> {
  const edited = new Set(typedIn(form).map(({ name }) => name));
  const given = Object.entries({ ...Object.fromEntries(fields), ...read });
  return { ...stored, ...Object.fromEntries(given.filter(([name]) => !stored || edited.has(name))) };
}

function setState(field: Field, state: string): void {
  if (statesOf(field)[0] === state) return;
  if (field instanceof HTMLInputElement && isSwitch(field)) field.checked = state === 'true';
  else field.value = state;
  field.dispatchEvent(new Event(PATCHED));
}

export function typedFields(element: HTMLElement): TypedFields {
  const typed = new Map<string, Map<string, string>>();
  const forms = () => element.querySelectorAll<HTMLFormElement>('form[id]');
  // A field named "id" takes the place of the form's own `id`.
  const recordOf = (form: HTMLFormElement) => `${form.getAttribute('id')} ${form.dataset.record ?? ''}`;
  return {
    note() {
      for (const form of forms()) {
        typed.set(recordOf(form), new Map(typedIn(form).map(field => [keyOf(field), statesOf(field)[0]])));
      }
    },
    putBack() {
      for (const form of forms()) {
        const states = typed.get(recordOf(form));
        if (states?.size)
          for (const field of fieldsOf(form)) setState(field, states.get(keyOf(field)) ?? statesOf(field)[0]);
      }
    },
  };
}
