import type { DBSchema } from 'idb';
import { base64Of, bytesOf } from '../shared/base64';
import { onDeviceDatabase, transact } from '../shared/database';
import { readSettingText, removeSetting, writeSettingText } from '../shared/settings';

export interface ScriptDocumentRecord {
  /** The whole state of the document, as one Yjs update. */
  update?: Uint8Array;
  updatedAt: number;
  title: string;
}

interface Notes extends DBSchema {
  documents: { key: string; value: ScriptDocumentRecord };
}

const open = onDeviceDatabase<Notes>('kovimbra-notes', 1, database => database.createObjectStore('documents'));

const INTERRUPTED = '대본 저장이 중단됐어요.';

/** The last read or write of each key. A view that opens reads behind the writes of the one that is leaving. */
const chains = new Map<string, Promise<unknown>>();

function inTurn<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
  const turn = (chains.get(key) ?? Promise.resolve()).then(work, work);
  chains.set(key, turn);
  return turn;
}

export function readScript(key: string): Promise<ScriptDocumentRecord | undefined> {
  return inTurn(key, async () =>
    transact(
      await open(),
      ['documents'],
      'readonly',
      reading => reading.objectStore('documents').get(key),
      INTERRUPTED,
    ),
  );
}

/** Stores what `merge` makes of the stored record. Both happen in one transaction, so no other window writes between. */
export function writeScript(
  key: string,
  merge: (stored: ScriptDocumentRecord | undefined) => ScriptDocumentRecord,
): Promise<void> {
  return inTurn(key, async () =>
    transact(
      await open(),
      ['documents'],
      'readwrite',
      async writing => {
        const documents = writing.objectStore('documents');
        await documents.put(merge(await documents.get(key)), key);
      },
      INTERRUPTED,
    ),
  );
}

export async function scriptKeys(): Promise<string[]> {
  return (await open()).getAllKeys('documents');
}

/** A script that a page was left with before its write could begin. The browser drops one that begins while it unloads. */
const unsavedKey = (key: string) => `kovimbra-script-unsaved-v1:${key}`;

export function keepUnsavedScript(key: string, update: Uint8Array): void {
  writeSettingText(unsavedKey(key), base64Of(update.slice().buffer));
}

export function unsavedScript(key: string): Uint8Array | undefined {
  const text = readSettingText(unsavedKey(key));
  return text === undefined ? undefined : bytesOf(text);
}

export const forgetUnsavedScript = (key: string): void => removeSetting(unsavedKey(key));
