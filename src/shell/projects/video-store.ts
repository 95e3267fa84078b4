import type { DBSchema } from 'idb';
import { onDeviceDatabase, transact } from '../../shared/database';

// The source videos of the projects of kind "file", as they were picked.

interface SourceVideos extends DBSchema {
  /** Each video under the id of its project. */
  videos: { key: string; value: Blob };
}

export const db = onDeviceDatabase<SourceVideos>('brinvex-mobile', 1, database => {
  database.createObjectStore('videos');
});

/** Reads, stores or removes the video of a project. It is done when the transaction has completed. */
export async function videoStore(
  action: 'get' | 'put' | 'delete',
  id: string,
  value?: Blob,
): Promise<Blob | undefined> {
  const mode = action === 'get' ? 'readonly' : 'readwrite';
  return transact(await db(), ['videos'], mode, async transaction => {
    const videos = transaction.objectStore('videos');
    if (action === 'get') return videos.get(id);
    await (value ? videos.put?.(value, id) : videos.delete?.(id));
  });
}

export async function removeVideos(ids: string[]): Promise<void> {
  await transact(await db(), ['videos'], 'readwrite', async transaction => {
    const videos = transaction.objectStore('videos');
    await Promise.all(ids.map(id => videos.delete(id)));
  });
}
