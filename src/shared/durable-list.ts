import type { DBSchema } from 'idb';
import { onDeviceDatabase } from './database';
import { NO_SPACE } from './durable-setting';
import { readSettingText, writeSettingText } from './settings';

// A text that is too large to be copied whole at every change, as the list of projects is. Each write also puts what has
// changed into the object database, under a stamp that the key-value store keeps beside the text. After a crash, the
// copies with a later stamp than the stored one are what was lost.

/** One record of a text that holds many. Without a text, the record was removed. */
export interface Part {
  id: string;
  text?: string;
}

interface Copy extends Part {
  key: string;
  stamp: number;
}

interface Copies extends DBSchema {
  copies: { key: [key: string, id: string]; value: Copy; indexes: { stamps: [key: string, stamp: number] } };
}

const open = onDeviceDatabase<Copies>('kovimbra-durable-settings', 1, database => {
  database.createObjectStore('copies', { keyPath: ['key', 'id'] }).createIndex('stamps', ['key', 'stamp']);
});

/** The id of the copy of a whole text. */
const WHOLE = '';

interface RestoreOptions {
  /** Lays the lost parts, oldest first, into the text. A setting that is written in parts needs it. */
  merge?(text: string | undefined, lost: Part[]): string;
  /** Counts every copy as lost, for a stored text that is damaged. */
  everything?: boolean;
}

/** A key of the key-value store whose writes outlive a browser that is killed. */
interface DurableList {
  /**
   * Stores the text at once, or removes the key, and fails as the key-value store does. The copy follows: of the whole
   * text, or only of the part that has changed.
   */
  write(text: string | undefined, changed?: Part): void;
  /** Settles when the last write is on the disk, and fails with a sentence when it can't get there. */
  kept(): Promise<void>;
  /** Puts back what the key-value store has lost, and answers whether there was any. Call it before the first write. */
  restore(options?: RestoreOptions): Promise<boolean>;
}

export function durableList(key: string): DurableList {
  const stampKey = `${key}:stamp`;
  const storedStamp = () => Number(readSettingText(stampKey)) || 0;
  const store = (text: string | undefined, stamp: number) => {
    if (text === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, text);
    writeSettingText(stampKey, String(stamp));
  };
  let copying = Promise.resolve();
  let writes = 0;

  return {
    write(text, changed = { id: WHOLE, text }) {
      const stamp = Math.max(Date.now(), storedStamp() + 1);
      store(text, stamp);
      writes += 1;
      copying = putCopy({ ...changed, key, stamp });
      // Only a caller that waits has somebody to tell.
      copying.catch(() => undefined);
    },
    kept: () => copying,
    async restore({ merge, everything = false } = {}) {
      const since = everything ? 0 : storedStamp();
      let lost: Copy[];
      let seen: number;
      // A write that comes in between is among the copies of the next reading, and the newest of them.
      do {
        seen = writes;
        lost = await copiesAfter(key, since);
      } while (seen !== writes);
      const newest = lost.at(-1);
      if (!newest) return false;
      const whole = lost.find(({ id }) => id === WHOLE);
      const text = whole ? whole.text : readSettingText(key);
      const parts = lost.filter(copy => copy !== whole);
      store(merge && parts.length ? merge(text, parts) : text, Math.max(newest.stamp, storedStamp()));
      return true;
    },
  };
}

async function putCopy(copy: Copy): Promise<void> {
  try {
    const { store, done } = (await open()).transaction('copies', 'readwrite', { durability: 'strict' });
    // A whole text takes the place of all parts. Lists sort after all texts, which makes `[]` the end of the ids.
    const cleared = copy.id === WHOLE && store.delete(IDBKeyRange.bound([copy.key], [copy.key, []]));
    await Promise.all([done, cleared, store.put(copy)]);
  } catch (cause) {
    throw new Error(NO_SPACE, { cause });
  }
}

async function copiesAfter(key: string, stamp: number): Promise<Copy[]> {
  const later = IDBKeyRange.bound([key, stamp], [key, Number.POSITIVE_INFINITY], true);
  return (await open()).getAllFromIndex('copies', 'stamps', later);
}
