import { isRecord } from '../../shared/text';

// What the creator has begun in the forms and not saved yet. Markup is made from these records and never read for what
// was meant, so that a form shows what saving it writes.

/** The key of the forms in the key-value store. */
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
  /** Given with the first value. Two windows can begin with the same form, each with a record of its own. */
  id?: string;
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
  return { ...without(forms, key), [key]: { ...record, opened, given: Object.fromEntries(changes), id } };
}

/** Opens a form on a proposal, in place of all that it held. */
export const withProposal = (forms: Forms, key: string, opened: Values): Forms =>
  withForm(forms, key, { opened, given: {}, isProposal: true });

/** Takes back what a form was given. What was proposed stays. */
export function withoutGiven(forms: Forms, key: string): Forms {
  const record = forms[key];
  return record ? withForm(forms, key, { ...record, given: {} }) : forms;
}

/** Dismisses a proposal with which the creator has not begun. */
export const withoutProposal = (forms: Forms, key: string): Forms =>
  forms[key] && !isBegun(forms[key]) ? without(forms, key) : forms;

// New posts wait for one another: the form shows the one that was proposed last, and once that is saved or dismissed the
// one before it.

export const NEW_POST = 'new-post';
export const SERIES = 'series';

export const newPostKey = (forms: Forms): string =>
  Object.keys(forms).findLast(key => key.startsWith(NEW_POST)) ?? NEW_POST;

/** The form of a new post that was proposed on a subject: on a title, or on the key of a video. */
export const proposedPostKey = (subject: string): string => `${NEW_POST} ${subject}`;

/**
 * Proposes a new post on a subject. One on the same subject that was begun goes on as it was, and every proposal that
 * wasn't makes room.
 */
export function withProposedPost(forms: Forms, subject: string, opened: Values): Forms {
  const key = proposedPostKey(subject);
  const begun = Object.fromEntries(Object.entries(forms).filter(([, record]) => isBegun(record)));
  const record = begun[key];
  if (!record) return withProposal(begun, key, opened);
  return withForm(begun, key, { ...record, opened: { ...record.opened, ...opened }, isProposal: true });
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

// Each window has forms of its own, and the device keeps what was changed last.

/**
 * The kept forms after a window has changed its own. One that it is done with, has emptied or has merely proposed stays
 * where another window went on with it.
 */
export function withChanges(kept: Forms, before: Forms, after: Forms): Forms {
  const held = withoutEmpty(after);
  const isElsewhere = (key: string) => !isSame(kept[key], before[key]);
  const left = Object.entries(kept).filter(([key]) => held[key] || isElsewhere(key));
  const changed = Object.entries(held).filter(
    ([key, record]) => record !== before[key] && (isBegun(record) || !isBegun(kept[key]) || !isElsewhere(key)),
  );
  return changed.reduce<Forms>((forms, [key, record]) => withForm(forms, key, record), Object.fromEntries(left));
}

/**
 * The forms of a window after another one has changed the kept ones: a record that both have stays alike, and one that the
 * other window has begun by itself takes nothing away. The very same when that changes nothing.
 */
export function withNews(forms: Forms, before: Forms, after: Forms): Forms {
  const isNews = (key: string) =>
    forms[key]?.id !== undefined &&
    isSame(forms[key], before[key]) &&
    !isSame(before[key], after[key]) &&
    (!after[key] || after[key].id === forms[key]?.id);
  if (!Object.keys(forms).some(isNews)) return forms;
  const now = Object.entries(forms).flatMap(([key, record]) => {
    const latest = isNews(key) ? after[key] : record;
    return latest ? [[key, latest]] : [];
  });
  return Object.fromEntries(now);
}
