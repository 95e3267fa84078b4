import { readSetting, removeSetting, settingKeys, writeSetting } from '../../shared/settings';
import { claimClosed, windowId, windowIds } from '../../shared/this-window';
import { FORMS_KEY, type FormRecord, type Forms, readForms, withLeft, withoutEmpty } from './forms-data';

// Each window keeps what was begun in it under a key of its own, so two of them never write over each other's texts. What a
// closed one has left goes to the next that opens the calendar. A browser that brings its windows back starts one before
// the other: what the first has taken and not gone on with returns to its own window.

/** The key of this window's forms, once its id is known. */
let ownKey: string | undefined;

const read = (key: string) => readForms(readSetting(key));

function write(key: string, forms: Forms): boolean {
  if (Object.keys(forms).length) return writeSetting(key, forms);
  removeSetting(key);
  return true;
}

/** The forms that were begun in this window. */
export const windowForms = (): Forms => (ownKey ? read(ownKey) : {});

/** Keeps the forms of this window. One that holds nothing is as good as new. */
export const keepForms = (forms: Forms): boolean => ownKey !== undefined && write(ownKey, withoutEmpty(forms));

/** Whether a key that another window has written is this one's: that window has taken back what it had begun. */
export const isOwnKey = (key: string | null): boolean => key !== null && key === ownKey;

/** The forms of a visit without those that their own window has taken back. */
export function withoutReturned(forms: Forms): Forms {
  const kept = windowForms();
  return Object.fromEntries(Object.entries(forms).filter(([key, { from }]) => !from || kept[key]));
}

let taking = Promise.resolve();

/** Brings the forms that closed windows have left into this one. Wait for it before a visit reads them. */
export function takeForms(): Promise<void> {
  taking = taking.then(take);
  return taking;
}

async function take(): Promise<void> {
  const id = await windowId();
  const own = `${FORMS_KEY}:${id}`;
  ownKey = own;
  const known = windowIds();
  const wasThisWindow = (other?: string) => Boolean(other && known.includes(other));

  function bring(key: string, left: Forms, isWanted?: (record: FormRecord) => boolean): void {
    const { forms, waiting } = withLeft(read(own), left, isWanted);
    // What a full store refuses stays where it was.
    if (write(own, forms)) write(key, waiting);
  }

  // Earlier releases had one key for all windows.
  const idOf = (key: string) => key.slice(FORMS_KEY.length + 1);
  const others = settingKeys(FORMS_KEY).filter(key => key !== own);
  // What was begun here comes first, and so stays on top.
  for (const key of others.sort((a, b) => Number(wasThisWindow(idOf(b))) - Number(wasThisWindow(idOf(a))))) {
    const other = idOf(key);
    // A tab that is a copy of another has its ids as well: what that one has of its own stays there while it is open.
    const isFromHere = ({ from }: FormRecord) => from === id || (!wasThisWindow(other) && wasThisWindow(from));
    if (Object.values(read(key)).some(isFromHere)) bring(key, read(key), isFromHere);
    const letGo = await claimClosed(other).catch(() => undefined);
    if (!letGo) continue;
    const left = Object.entries(read(key)).map(([form, record]) => [form, { from: other, ...record }]);
    bring(key, Object.fromEntries(left));
    letGo();
  }
}
