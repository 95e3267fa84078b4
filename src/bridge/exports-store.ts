import { type DBSchema, type IDBPTransaction, openDB } from 'idb';
import type { SavedVideo } from '../model/export-media';
import { transact } from '../shared/database';

// Finished videos that a browser keeps, beside the copy in its download folder.

interface Exports extends DBSchema {
  videos: { key: string; value: SavedVideo; indexes: { createdAt: number } };
}

export interface VideoPage {
  videos: SavedVideo[];
  hasMore: boolean;
  nextOffset: number;
}

export function keepVideo(video: SavedVideo): Promise<void> {
  return withVideos('readwrite', async transaction => {
    await transaction.objectStore('videos').put(video);
  });
}

/** One page of the videos that the browser keeps, newest first. */
export function keptVideos({ offset, limit }: { offset: number; limit: number }): Promise<VideoPage> {
  return withVideos('readonly', async transaction => {
    const videos: SavedVideo[] = [];
    let next = await transaction.objectStore('videos').index('createdAt').openCursor(null, 'prev');
    if (next && offset) next = await next.advance(offset);
    while (next && videos.length < limit) {
      videos.push(next.value);
      next = await next.continue();
    }
    return { videos, hasMore: Boolean(next), nextOffset: offset + videos.length };
  });
}

export function dropVideo(id: string): Promise<void> {
  return withVideos('readwrite', transaction => transaction.objectStore('videos').delete(id));
}

/** Runs `work` in one transaction. The database is open only for that, so that it never blocks another tab. */
async function withVideos<Mode extends 'readonly' | 'readwrite', Result>(
  mode: Mode,
  work: (transaction: IDBPTransaction<Exports, ['videos'], Mode>) => Promise<Result>,
): Promise<Result> {
  const database = await openDB<Exports>('kovimbra-exports', 2, {
    upgrade(opened, _from, _to, transaction) {
      const videos = opened.objectStoreNames.contains('videos')
        ? transaction.objectStore('videos')
        : opened.createObjectStore('videos', { keyPath: 'id' });
      if (!videos.indexNames.contains('createdAt')) videos.createIndex('createdAt', 'createdAt');
    },
  });
  try {
    return await transact(database, ['videos'], mode, work);
  } finally {
    database.close();
  }
}
