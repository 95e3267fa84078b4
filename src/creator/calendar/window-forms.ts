import { readSetting, removeSetting, settingKeys, writeSetting } from '../../shared/settings';
import { claimClosed, windowId } from '../../shared/this-window';
import { FORMS_KEY, type Forms, readForms, withLeft, withoutEmpty } from './forms-data';

// Each window keeps what was begun in it under a key of its own, so two of them never write over each other's texts. What a
// closed one has left goes to the next that opens the calendar.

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

let taking = Promise.resolve();

/** Brings the forms that closed windows have left into this one. Wait for it before a visit reads them. */
export function takeForms(): Promise<void> {
  taking = taking.then(take);
  return taking;
}

async function take(): Promise<void> {
  const own = `${FORMS_KEY}:${await windowId()}`;
  ownKey = own;
  for (const key of settingKeys(FORMS_KEY).filter(key => key !== own)) {
    // Earlier releases had one key for all windows.
    const letGo = await claimClosed(key.slice(FORMS_KEY.length + 1)).catch(() => undefined);
    if (!letGo) continue;
    const { forms, waiting } = withLeft(read(own), read(key));
    // What a full store refuses stays where it was.
    if (write(own, forms)) write(key, waiting);
    letGo();
  }
}
