import type { DBSchema, IDBPDatabase } from 'idb';
import { onDeviceDatabase, transact } from './database';
import { NO_SPACE } from './durable-setting';

// Many records under one key, together too large to be written whole at every change. Each is stored by itself, and so is
// its deletion: what one window stores takes nothing away that another one has stored, whether it has heard of that or not.

/** What has become of a record. Without a text it was deleted. */
export interface RecordChange {
  id: string;
  text?: string;
}

export interface StoredRecord extends RecordChange {
  key: string;
  /** Milliseconds since the epoch, and later than that of every earlier change under the key. */
  stamp: number;
}

interface StoredRecords extends DBSchema {
  copies: { key: [key: string, id: string]; value: StoredRecord; indexes: { stamps: [key: string, stamp: number] } };
}

// An earlier release kept copies of settings here. The names stay, because the data does.
const open = onDeviceDatabase<StoredRecords>('kovimbra-durable-settings', 1, database => {
  database.createObjectStore('copies', { keyPath: ['key', 'id'] }).createIndex('stamps', ['key', 'stamp']);
});

/** The database as the latest exchange has opened it. A page that is closing has no time to wait for it. */
let opened: IDBPDatabase<StoredRecords> | undefined;

interface DurableRecords {
  /**
   * Hands `answer` what other windows have changed since the last exchange, the latest last, or every record when asked
   * for `everything`. What it answers is stored in the same transaction, and outlives a crash when the promise settles.
   * A failure has a sentence for the creator. One exchange waits for the other.
   */
  exchange(answer: (news: StoredRecord[]) => RecordChange[], options?: { everything: boolean }): Promise<void>;
  /**
   * Sends a change to the database before it returns, so that it is stored even when the page is gone in the next moment.
   * If the page isn't, an exchange has to follow.
   */
  storeInPassing(change: RecordChange): void;
  /** The record of an id; also that of a deleted one. */
  find(id: string): Promise<StoredRecord | undefined>;
  /** Calls the listener whenever another window has changed something. */
  follow(listener: () => void): void;
}

export function durableRecords(key: string): DurableRecords {
  const otherWindows = new BroadcastChannel(key);
  /** The stamp of the latest change that this window knows of. */
  let latest = 0;

  return {
    async exchange(answer, { everything } = { everything: false }) {
      const unheard = IDBKeyRange.bound([key, everything ? 0 : latest], [key, Number.POSITIVE_INFINITY], true);
      let changes: RecordChange[] = [];
      try {
        opened = await open();
        latest = await transact(
          opened,
          ['copies'],
          'readwrite',
          async transaction => {
            const records = transaction.objectStore('copies');
            const news = await records.index('stamps').getAll(unheard);
            let stamp = news.at(-1)?.stamp ?? latest;
            changes = answer(news);
            for (const change of changes) {
              stamp = Math.max(Date.now(), stamp + 1);
              await records.put({ ...change, key, stamp });
            }
            return stamp;
          },
          undefined,
          'strict',
        );
      } catch (cause) {
        throw new Error(NO_SPACE, { cause });
      }
      if (changes.length) otherWindows.postMessage(undefined);
    },
    storeInPassing(change) {
      const put = async () => {
        if (!opened) return;
        const transaction = opened.transaction('copies', 'readwrite', { durability: 'strict' });
        transaction.store.put({ ...change, key, stamp: Math.max(Date.now(), latest + 1) }).catch(() => undefined);
        // The browser takes back what a closed page has not committed itself.
        transaction.commit();
        // Whoever hears of it sooner reads the records without it, and nobody tells them again.
        otherWindows.postMessage(undefined);
        await transaction.done;
      };
      put().catch(() => undefined);
    },
    find: async id => (await open()).get('copies', [key, id]),
    follow(listener) {
      otherWindows.onmessage = () => listener();
    },
  };
}
