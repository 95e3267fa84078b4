import type { DBSchema, IDBPTransaction } from 'idb';
import { onDeviceDatabase, transact } from './database';
import { parseJson, readSettingText, removeSetting, writeSettingText } from './settings';

// Records that the creator is told are kept. The key-value store answers at once, but reaches the disk late: minutes
// later when it is large. So a record changes in one transaction of the object database, which is what confirms the
// change, and the key-value store holds the copy that everything reads.

interface Kept {
  key: string;
  text: string;
  /** Grows with every change of any record. */
  stamp: number;
}

interface KeptRecords extends DBSchema {
  records: { key: string; value: Kept; indexes: { stamps: number } };
  /** Texts that nothing could read, set aside before another took their place. */
  damaged: { key: [key: string, at: number]; value: string };
}

const open = onDeviceDatabase<KeptRecords>('kovimbra-settings', 1, database => {
  database.createObjectStore('records', { keyPath: 'key' }).createIndex('stamps', 'stamp');
  database.createObjectStore('damaged');
});

/** The stamp up to which the key-value store has every change. After a crash, the later ones are what it lost. */
const STAMP_KEY = 'kovimbra-settings-stamp';

const reachedStamp = () => Number(readSettingText(STAMP_KEY)) || 0;

export const NO_SPACE = '기기 저장 공간이 부족하거나 저장 권한이 없어요. 공간을 확보하고 다시 시도해주세요.';

/** What this window is still storing, the earliest first. Each change can be made again on another text. */
const underWay: Change[] = [];

interface Change {
  key: string;
  /** What another window has written meanwhile, perhaps without this change. */
  theirs?: string | undefined;
  /** Fails when the change refuses the value. */
  apply(text: string | undefined): string;
}

// Before any reader hears of it.
window.addEventListener('storage', ({ key }) => {
  for (const change of underWay) if (change.key === key) change.theirs = readSettingText(key);
});

interface SettingForm<Value> {
  /** What is read where nothing is stored, or nothing that can be read. */
  empty: Value;
  /** The value in what is stored, with its defaults; nothing where that is damaged. */
  read(stored: unknown): Value | undefined;
  /** What is stored is no JSON, but the value itself, which is a text. */
  isPlain?: boolean;
}

/** A record under a key of the key-value store. Its readers never wait, and what was confirmed outlives a crash. */
export interface DurableSetting<Value> {
  /**
   * The value as any window stored it last, with what this one is still storing. All readers share it: it is changed only
   * through `change`.
   */
  read(): Value;
  /**
   * Stores what `change` makes of the stored value. Readers see it at once; it is kept when the promise settles. After a
   * failure, which has a sentence for the creator, the old value stands again. `change` may be called twice, because
   * another window may have stored something meanwhile: it touches only what is to change, and an error of its own
   * comes through.
   */
  change(change: (stored: Value) => Value): Promise<void>;
  /** Hears of values that this window's readers haven't seen: another window's, and those that a crash had taken. */
  follow(listener: (value: Value) => void, signal?: AbortSignal): void;
}

export function durableSetting<Value>(
  key: string,
  { empty, read, isPlain }: SettingForm<Value>,
): DurableSetting<Value> {
  const valueIn = (text: string | undefined) => (text === undefined ? empty : read(isPlain ? text : parseJson(text)));
  const textOf = (value: Value) => (isPlain ? String(value) : JSON.stringify(value));
  let seen: { text: string | undefined; value: Value | undefined } | undefined;

  /** The value in the key-value store; nothing for a damaged text, which gives way to its copy where there is one. */
  function stored(): Value | undefined {
    const text = readSettingText(key);
    if (!seen || seen.text !== text) {
      seen = { text, value: valueIn(text) };
      if (seen.value === undefined)
        keptCopy(key)
          .then(copy => copy && store(value => value))
          .catch(console.warn);
    }
    return seen.value;
  }

  /** The value as this window shows it: what is still being stored stays, whatever another one has written. */
  function inView(): Value | undefined {
    const value = stored();
    const own = underWay.filter(change => change.key === key);
    if (value === undefined || !own.length) return value;
    const text = readSettingText(key);
    const isTheirs = text !== undefined && own.some(({ theirs }) => theirs === text);
    return isTheirs ? valueIn(withChanges(text, own)) : value;
  }

  async function store(change: (stored: Value) => Value): Promise<void> {
    const before = readSettingText(key);
    const reached = reachedStamp();
    const value = inView();
    // Nothing is written over a damaged text before that lies aside.
    const damaged = value === undefined ? before : undefined;
    const shown = value === undefined ? before : textOf(change(value));
    const own: Change = { key, apply: text => textOf(change(valueIn(text) ?? empty)) };
    underWay.push(own);
    try {
      if (shown !== undefined && shown !== before) localStorage.setItem(key, shown);
      await restoreSettings();
      const next = (copy?: Kept) => {
        const isLost = copy && (copy.stamp > reached || damaged);
        return own.apply(isLost ? copy.text : before);
      };
      const news = await keep(own, next, damaged);
      if (news !== undefined) tellReaders(key, news);
    } catch (cause) {
      if (readSettingText(key) === shown) putBack(key, before);
      throw cause instanceof DOMException ? new Error(NO_SPACE, { cause }) : cause;
    } finally {
      underWay.splice(underWay.indexOf(own), 1);
    }
  }

  return {
    read: () => inView() ?? empty,
    change(change) {
      const kept = store(change);
      // Only a caller that waits has somebody to tell.
      kept.catch(() => undefined);
      return kept;
    },
    follow(listener, signal) {
      const hear = (event: StorageEvent) => {
        if (event.key === key) listener(inView() ?? empty);
      };
      window.addEventListener('storage', hear, { signal });
    },
  };
}

/**
 * Puts the text that `next` makes into both stores, or into neither. Where the key-value store held another one, it answers
 * what readers see there now.
 */
async function keep(
  change: Change,
  next: (copy?: Kept) => string,
  damaged: string | undefined,
): Promise<string | undefined> {
  const { key } = change;
  const stores: ['records', 'damaged'] = ['records', 'damaged'];
  const work = async (transaction: IDBPTransaction<KeptRecords, typeof stores, 'readwrite'>) => {
    const records = transaction.objectStore('records');
    const newest = await records.index('stamps').openKeyCursor(null, 'prev');
    const text = next(await records.get(key));
    const stamp = Math.max(Date.now(), (newest?.key ?? 0) + 1, reachedStamp() + 1);
    await records.put({ key, text, stamp });
    if (damaged) await transaction.objectStore('damaged').put(damaged, [key, Date.now()]);
    // Readers have seen already what this window has changed since.
    const later = underWay.slice(underWay.indexOf(change) + 1).filter(change => change.key === key);
    const shown = withChanges(text, later);
    const isNews = readSettingText(key) !== shown;
    if (isNews) localStorage.setItem(key, shown);
    // A window that starts must not find the record first: it would take it for one that a crash took.
    writeSettingText(STAMP_KEY, String(stamp));
    return isNews ? shown : undefined;
  };
  return transact(await open(), stores, 'readwrite', work, undefined, 'strict');
}

function withChanges(text: string, changes: Change[]): string {
  return changes.reduce((text, { apply }) => {
    try {
      return apply(text);
    } catch {
      // Whoever made the change is told in its turn.
      return text;
    }
  }, text);
}

/** Every damaged text of a key. Lists sort after all numbers, which makes `[]` the end of the times. */
const damagedTexts = (key: string) => IDBKeyRange.bound([key], [key, []]);

/** Keeps a text that can't be read, so that another may take its place. */
export async function setAside(key: string, text: string): Promise<void> {
  await (await open()).put('damaged', text, [key, Date.now()]);
}

export async function isAside(key: string): Promise<boolean> {
  return Boolean(await (await open()).getKey('damaged', damagedTexts(key)));
}

export async function forgetAside(key: string): Promise<void> {
  await (await open()).delete('damaged', damagedTexts(key));
}

/** The text of a key as it was confirmed last. */
export async function keptCopy(key: string): Promise<Readonly<Kept> | undefined> {
  return (await open()).get('records', key);
}

function putBack(key: string, text: string | undefined): void {
  if (text === undefined) removeSetting(key);
  else writeSettingText(key, text);
}

/** Tells this window's readers what the browser tells those of all others. */
function tellReaders(key: string, newValue: string): void {
  window.dispatchEvent(new StorageEvent('storage', { key, newValue }));
}

let restoring: Promise<void> | undefined;

/** Puts back what a crash has taken from the key-value store, once in each run. Readers hear of it. */
export function restoreSettings(): Promise<void> {
  restoring ??= restore().catch(error => {
    restoring = undefined;
    throw error;
  });
  return restoring;
}

async function restore(): Promise<void> {
  const later = IDBKeyRange.lowerBound(reachedStamp(), true);
  const lost = await (await open()).getAllFromIndex('records', 'stamps', later);
  for (const { key, text, stamp } of lost) {
    // Another window has stored it a moment ago, and may show more by now.
    if (stamp <= reachedStamp()) continue;
    if (readSettingText(key) !== text) {
      localStorage.setItem(key, text);
      tellReaders(key, text);
    }
    writeSettingText(STAMP_KEY, String(stamp));
  }
}
