import type { CreatorData } from '../../model/creator';
import type { Rows } from '../../shared/room';
import { shownValues, type Values, withGiven, without } from '../calendar/forms-data';
import { changeForms, type Studio, type StudioState } from './state';

interface FormSource<Fields extends Values> {
  /** The key of the record that the form shows. */
  key(state: StudioState): string;
  /** The values that the form shows until others are given: those of a new record, or what is stored of an old one. */
  defaults(state: StudioState, data: CreatorData): Fields;
  /** The day that a new record is begun on, by the name of its field. */
  day?(state: StudioState): Values | undefined;
}

/** A form that shows a record of `state.forms`, and tells it what the creator gives. */
export interface TypedForm<Fields extends Values> {
  /** What the form shows, and saving it writes. */
  shown(state: StudioState, data: CreatorData): Fields;
  /** The id that a new record takes when it is saved. */
  newId(state: StudioState): string | undefined;
  give(studio: Pick<Studio, 'state' | 'store'>, given: Values): void;
  /** Forgets what was given, once it is saved or dismissed. */
  close(state: StudioState): void;
}

export function typedForm<Fields extends Values>({ key, defaults, day }: FormSource<Fields>): TypedForm<Fields> {
  return {
    shown: (state, data) => shownValues(state.forms[key(state)], defaults(state, data)),
    newId: state => state.forms[key(state)]?.id,
    give({ state, store }, given) {
      const [form, unasked, begun] = [key(state), defaults(state, store.read()), day?.(state)];
      changeForms(state, forms => withGiven(forms, form, given, unasked, begun));
    },
    close(state) {
      const form = key(state);
      changeForms(state, forms => without(forms, form));
    },
  };
}

/** The row by which a form hears of each value that it is given. */
export function onGiven(formId: string, run: (given: Values) => void): NonNullable<Rows['inputs']>[number] {
  return {
    field: `#${formId} [name]`,
    run(field) {
      const isUnticked = field instanceof HTMLInputElement && field.type === 'checkbox' && !field.checked;
      run({ [field.name]: isUnticked ? '' : field.value });
    },
  };
}
