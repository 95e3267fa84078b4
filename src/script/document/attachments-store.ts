import type { DBSchema } from 'idb';
import { onDeviceDatabase, transact } from '../../shared/database';

// The pictures and files of all scripts. A document holds only their ids and names.

interface Assets extends DBSchema {
  blobs: { key: string; value: Blob };
}

const open = onDeviceDatabase<Assets>('kovimbra-note-assets', 1, database => database.createObjectStore('blobs'));

/** Stores the bytes of a file with their type, and answers their id. */
export async function storeAttachment(file: Blob): Promise<string> {
  const id = crypto.randomUUID();
  const blob = file.slice(0, file.size, file.type);
  await transact(await open(), ['blobs'], 'readwrite', transaction => transaction.objectStore('blobs').put(blob, id));
  return id;
}

export async function readAttachment(id: string): Promise<Blob | undefined> {
  return (await open()).get('blobs', id);
}
