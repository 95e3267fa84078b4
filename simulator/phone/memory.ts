import type { DBSchema } from 'idb';
import { onDeviceDatabase } from '../../src/shared/database';

export interface SavedFile {
  /** Given by the database. */
  id?: number;
  name: string;
  mime: string;
  createdAt: number;
  /** Seconds; absent when the file doesn't say. */
  duration?: number;
  requestId?: string;
  /** The file is gone. Its request stays answered. */
  isDeleted?: true;
  file: Blob;
}

interface Schema extends DBSchema {
  videos: { key: number; value: SavedFile; indexes: { requestId: string } };
  notes: { key: string; value: unknown };
}

/** What the phone still knows after a restart: saved videos, and one small note for each plugin that needs it. */
export function phoneMemory(name: string) {
  const open = onDeviceDatabase<Schema>(name, 1, database => {
    const videos = database.createObjectStore('videos', { keyPath: 'id', autoIncrement: true });
    videos.createIndex('requestId', 'requestId', { unique: true });
    database.createObjectStore('notes');
  });
  return {
    open,
    read: async (plugin: string): Promise<unknown> => (await open()).get('notes', plugin),
    write: async (plugin: string, note: unknown): Promise<void> => {
      await (await open()).put('notes', note, plugin);
    },
  };
}

export type PhoneMemory = ReturnType<typeof phoneMemory>;
