import { type DBSchema, type IDBPDatabase, type IDBPTransaction, openDB, type StoreNames } from 'idb';

/**
 * Brings a database to its newest version. `from` is the version that the device has, 0 when it has none. What version 1
 * made stands behind `if (from < 1)` as soon as there is a version 2, whose own step follows behind `if (from < 2)`: a store
 * that is made twice ends the upgrade, and the device no longer reaches its data.
 */
type Upgrade<Schema extends DBSchema> = (
  database: IDBPDatabase<Schema>,
  transaction: IDBPTransaction<Schema, StoreNames<Schema>[], 'versionchange'>,
  from: number,
) => void;

/**
 * An on-device database that opens on first use. Every caller shares the one connection;
 * when opening fails, or the browser closes the connection, the next call opens anew.
 */
export function onDeviceDatabase<Schema extends DBSchema>(name: string, version: number, upgrade: Upgrade<Schema>) {
  let connection: Promise<IDBPDatabase<Schema>> | undefined;
  const forget = () => {
    connection = undefined;
  };
  return function open(): Promise<IDBPDatabase<Schema>> {
    connection ??= openDB<Schema>(name, version, {
      upgrade: (database, from, _to, transaction) => upgrade(database, transaction, from),
      terminated: forget,
      // Another tab wants to upgrade or delete the database: let it, instead of blocking it for ever.
      blocking(_current, _blocked, event) {
        forget();
        (event.target as IDBDatabase).close();
      },
    }).catch(error => {
      forget();
      throw error;
    });
    return connection;
  };
}

/**
 * One transaction over one or several stores. It resolves with what `work` gave, and only after the transaction has
 * completed, because a request that succeeded can still be rolled back. `interrupted` is the sentence for a
 * transaction that was aborted without a reason of its own. A "strict" one has reached the disk itself, and outlives
 * also a device that loses its power.
 */
export async function transact<
  Schema extends DBSchema,
  Stores extends StoreNames<Schema>[],
  Mode extends 'readonly' | 'readwrite',
  Result,
>(
  database: IDBPDatabase<Schema>,
  stores: [...Stores],
  mode: Mode,
  work: (transaction: IDBPTransaction<Schema, Stores, Mode>) => Promise<Result>,
  interrupted = '저장 작업이 중단됐어요.',
  durability?: IDBTransactionDurability,
): Promise<Result> {
  const transaction = database.transaction<Stores, Mode>(stores as unknown as Stores, mode, { durability });
  const done = transaction.done.catch(() => {
    throw transaction.error ?? new Error(interrupted);
  });
  try {
    const result = await work(transaction);
    await done;
    return result;
  } catch (error) {
    try {
      transaction.abort();
      done.catch(() => undefined);
    } catch {
      // It fell before the work did, and knows the reason.
      await done;
    }
    throw error;
  }
}

/** So many records come in one reply. The browser takes longer over a large one, and the page stands still meanwhile. */
const SLICE = 100;

/** The records of a store slice by slice, in the order of their ids. `read` asks for the next ones. */
export async function* inSlices<Value extends { id: string }>(
  read: (range: IDBKeyRange | null, count: number) => Promise<Value[]>,
): AsyncGenerator<Value[]> {
  let range: IDBKeyRange | null = null;
  for (;;) {
    const slice = await read(range, SLICE);
    yield slice;
    const last = slice[SLICE - 1];
    if (!last) return;
    range = IDBKeyRange.lowerBound(last.id, true);
  }
}
