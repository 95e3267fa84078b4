import { isRecord } from '../../shared/text';

// What the creator has begun in the forms and not saved yet. Markup is made from these records and never read for what
// was meant, so that a form shows what saving it writes.

/** How the keys begin under which each window keeps its forms in the key-value store. */
export const FORMS_KEY = 'kovimbra-creator-typed-v1';

/** The values of a form by the names of its fields, as texts. */
export type Values = Readonly<Record<string, string>>;

export interface FormRecord {
  /** What the form was opened with in place of its defaults: a proposed title, a video, the day that was chosen. */
  opened: Values;
  /** What the creator has given since. */
  given: Values;
  /** A proposal waits in its form also while the creator gives it nothing. */
  isProposal?: boolean;
  /** The record that a new form is saved as takes over its id: a form that comes back after a crash knows that it was. */
  id?: string;
  /** The window that it was taken from, while this one has given it nothing. That one may come back, as after a crash. */
  from?: string;
}

/** The forms that were begun, by their keys. The one that was changed last comes last. */
export type Forms = Readonly<Record<string, FormRecord>>;

const isValues = (value: unknown): value is Values =>
  isRecord(value) && Object.values(value).every(text => typeof text === 'string');

const isForm = (entry: [string, unknown]): entry is [string, FormRecord] =>
  isRecord(entry[1]) && isValues(entry[1].opened) && isValues(entry[1].given);

/** The forms in a stored value, without what isn't one. */
export const readForms = (stored: unknown): Forms =>
  Object.fromEntries(Object.entries(isRecord(stored) ? stored : {}).filter(isForm));

/** The values that a form shows. The defaults are those of a new record, or what is stored of the one that is edited. */
export const shownValues = <Fields extends Values>(record: FormRecord | undefined, defaults: Fields): Fields => ({
  ...defaults,
  ...record?.opened,
  ...record?.given,
});

/** Whether a form holds something that the creator would miss. */
export const isBegun = (record: FormRecord | undefined): boolean =>
  record !== undefined && Object.keys(record.given).length > 0;

export const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

export const without = <Item>(items: Readonly<Record<string, Item>>, key: string): Record<string, Item> =>
  Object.fromEntries(Object.entries(items).filter(([other]) => other !== key));

/** The forms without those that hold nothing. They are as good as new. */
export const withoutEmpty = (forms: Forms): Forms =>
  Object.fromEntries(Object.entries(forms).filter(([, record]) => isBegun(record) || record.isProposal));

/** Puts a form last, if it holds anything. */
const withForm = (forms: Forms, key: string, record: FormRecord): Forms => ({
  ...without(forms, key),
  ...withoutEmpty({ [key]: record }),
});

/**
 * Gives a form values. With the first one it takes the day that it shows, and stays there when it is left. It is still the
 * same form when the creator empties it to write something else.
 */
export function withGiven(forms: Forms, key: string, given: Values, defaults: Values, day: Values = {}): Forms {
  const record = forms[key];
  const opened = { ...day, ...record?.opened };
  const unasked = { ...defaults, ...opened };
  const changes = Object.entries({ ...record?.given, ...given }).filter(([name, value]) => value !== unasked[name]);
  const id = record?.id ?? crypto.randomUUID();
  return {
    ...without(forms, key),
    [key]: { ...record, opened, given: Object.fromEntries(changes), id, from: undefined },
  };
}

/** Opens a form on a proposal, in place of all that it held. */
export const withProposal = (forms: Forms, key: string, opened: Values): Forms =>
  withForm(forms, key, { opened, given: {}, isProposal: true, id: crypto.randomUUID() });

/** The forms without those that were saved. */
export const withoutSaved = (forms: Forms, isSaved: (id: string | undefined) => boolean): Forms =>
  Object.fromEntries(Object.entries(forms).filter(([, { id }]) => !isSaved(id)));

/** Takes back what a form was given, or the named values of that. What was proposed stays. */
export function withoutGiven(forms: Forms, key: string, names?: readonly string[]): Forms {
  const record = forms[key];
  const given = names ? names.reduce<Values>(without, record?.given ?? {}) : {};
  return record ? withForm(forms, key, { ...record, given }) : forms;
}

/** Dismisses a proposal with which the creator has not begun. */
export const withoutProposal = (forms: Forms, key: string): Forms =>
  forms[key] && !isBegun(forms[key]) ? without(forms, key) : forms;

// New posts wait for one another: the form shows the one that was proposed last, and once that is saved or dismissed the
// one before it.

export const NEW_POST = 'new-post';
export const SERIES = 'series';
export const SERIES_DRAFT = 'series-draft';

export const newPostKey = (forms: Forms): string =>
  Object.keys(forms).findLast(key => key.startsWith(NEW_POST)) ?? NEW_POST;

/** The form of a new post that was proposed on a subject: on a title, or on the key of a video. */
export const proposedPostKey = (subject: string): string => `${NEW_POST} ${subject}`;

/**
 * Proposes a new post on a subject. One on the same subject that was begun goes on as it was, also where that was known by
 * `earlier` another key, and every proposal that wasn't makes room.
 */
export function withProposedPost(
  forms: Forms,
  subject: string,
  opened: Values,
  earlier = proposedPostKey(subject),
): Forms {
  const key = proposedPostKey(subject);
  const begun = Object.fromEntries(Object.entries(forms).filter(([, record]) => isBegun(record)));
  const record = begun[earlier];
  if (!record) return withProposal(begun, key, opened);
  // A video that comes with the proposal was chosen last.
  const given = opened.media ? without(record.given, 'media') : record.given;
  const proposed = { ...record, opened: { ...record.opened, ...opened }, given, isProposal: true, from: undefined };
  return withForm(without(begun, earlier), key, proposed);
}

/** Moves the new post to a day that was chosen, and a series that was begun. One that was merely proposed goes. */
export function withDay(forms: Forms, day: string): Forms {
  const key = newPostKey(forms);
  const { [key]: post, [SERIES]: series } = forms;
  let moved = withoutProposal(forms, SERIES);
  if (series && isBegun(series)) {
    moved = withForm(moved, SERIES, { ...series, opened: { ...series.opened, startDay: day } });
  }
  if (!post) return moved;
  return withForm(moved, key, { ...post, opened: { ...post.opened, day }, given: without(post.given, 'day') });
}

/**
 * The forms of a window with those that another one has left, or with the `wanted` ones of them. New posts wait for one
 * another here. Any other form that both have begun is `waiting` there until this window is done with its own.
 */
export function withLeft(
  forms: Forms,
  left: Forms,
  isWanted = (_: FormRecord) => true,
): { forms: Forms; waiting: Forms } {
  const taken: Record<string, FormRecord> = {};
  const waiting: Record<string, FormRecord> = {};
  const isHere = ({ id }: FormRecord) => id !== undefined && Object.values(forms).some(record => record.id === id);
  for (const [key, record] of Object.entries(left)) {
    if (!isWanted(record)) waiting[key] = record;
    else if (isHere(record)) continue;
    else if (!forms[key]) taken[key] = record;
    else if (!key.startsWith(NEW_POST)) waiting[key] = record;
    else if (isBegun(record)) taken[proposedPostKey(record.id ?? crypto.randomUUID())] = record;
  }
  return { forms: { ...taken, ...forms }, waiting };
}
