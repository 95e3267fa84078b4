import { PATCHED } from '../../shared/patch';
import { readSetting, removeSetting, writeSetting } from '../../shared/settings';
import { isRecord } from '../../shared/text';

// What the creator has typed into the forms and not saved yet. It belongs to a form and its record, and outlives every
// render, also one that takes the form away for a while. That of a form which names its record outlives the visit too.

export const TYPED_KEY = 'kovimbra-creator-typed-v1';

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

interface TypedFields {
  /** Notes what the forms hold, before a render and as it is typed. */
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

/** What is typed in one form, by field. */
type States = Record<string, unknown>;

function storedStates(): Record<string, States> {
  const stored = readSetting(TYPED_KEY);
  return Object.fromEntries(
    Object.entries(isRecord(stored) ? stored : {}).filter((entry): entry is [string, States] => isRecord(entry[1])),
  );
}

/** Stores what forms hold, beside what the others are known to hold. */
function store(changes: Record<string, States>): void {
  const states = Object.entries({ ...storedStates(), ...changes }).filter(([, fields]) => Object.keys(fields).length);
  if (states.length) writeSetting(TYPED_KEY, Object.fromEntries(states));
  else removeSetting(TYPED_KEY);
}

export function typedFields(element: HTMLElement): TypedFields {
  const typed = new Map(Object.entries(storedStates()));
  const forms = () => element.querySelectorAll<HTMLFormElement>('form[id]');
  // A field named "id" takes the place of the form's own `id`.
  const recordOf = (form: HTMLFormElement) => `${form.getAttribute('id')} ${form.dataset.record ?? ''}`;
  return {
    note() {
      const lasting: Record<string, States> = {};
      for (const form of forms()) {
        const record = recordOf(form);
        const states = Object.fromEntries(typedIn(form).map(field => [keyOf(field), statesOf(field)[0]]));
        // Another window may have typed into a form that nobody has touched here.
        const isNews = JSON.stringify(states) !== JSON.stringify(typed.get(record) ?? {});
        typed.set(record, states);
        if (isNews && 'record' in form.dataset) lasting[record] = states;
      }
      if (Object.keys(lasting).length) store(lasting);
    },
    putBack() {
      for (const form of forms()) {
        const states = typed.get(recordOf(form));
        for (const field of states ? fieldsOf(form) : []) {
          const state = states?.[keyOf(field)];
          if (typeof state === 'string') setState(field, state);
        }
      }
    },
  };
}
