/*
 * Keeps saved files as database records and serves them under content addresses from the phone's
 * file store. The record is what counts: listing puts a missing address back from it. Deleting
 * removes the address, but a record saved with a request id stays as an empty, marked one.
 */
import type { DeviceVideoLibraryPlugin } from '../../src/bridge/plugins';
import { transact } from '../../src/shared/database';
import type { SavedFile } from './memory';
import { type Inside, type Native, PhoneError, refuseWhenFull } from './plugin';
import { videoFacts, videoFrame } from './video-frame';

const uriOf = (id: number) => `content://media/external/downloads/${id}`;

/** Finished videos in the phone's download folder. They outlive a restart, and one request id saves one file, also once that is deleted. */
export function videoLibrary(inside: Inside): Native<DeviceVideoLibraryPlugin> {
  const { files, memory } = inside;

  function fileAt(path: string): Blob {
    const file = files.get(path);
    if (!file) throw new PhoneError('저장할 파일이 없어요.', 'NOT_FOUND');
    return file;
  }

  async function saved(id: string): Promise<SavedFile> {
    // An id that isn't a number is looked up as 0, because IndexedDB throws on NaN as a key.
    const found = await (await memory.open()).get('videos', Number(id) || 0);
    if (!found || found.isDeleted) throw new PhoneError('영상을 찾지 못했어요.', 'NOT_FOUND');
    return found;
  }

  return {
    async save({ path, name, mime, requestId }) {
      const file = fileAt(path).slice(0, undefined, mime);
      // Measured before the transaction opens, since an IndexedDB transaction closes while other
      // work is awaited. A file that can't be measured is still saved, without a duration.
      const duration = (await videoFacts(file).catch(() => undefined))?.seconds;
      const { id = 0, isDeleted } = await transact(await memory.open(), ['videos'], 'readwrite', async transaction => {
        const videos = transaction.objectStore('videos');
        // Looked up and added in one readwrite transaction, so two saves with the same request id
        // can't both add a record. An earlier record ends the save before the check for space, so
        // a repeat succeeds on a full phone.
        const earlier = requestId && (await videos.index('requestId').get(requestId));
        if (earlier) return earlier;
        refuseWhenFull(inside);
        const video: SavedFile = { name, mime, createdAt: Date.now(), file };
        if (duration) video.duration = duration;
        if (requestId) video.requestId = requestId;
        return { ...video, id: await videos.add(video) };
      });
      // A repeat of a deleted save still returns the old address, but puts no file behind it.
      if (!isDeleted && !files.get(uriOf(id))) files.put(uriOf(id), file);
      return { uri: uriOf(id) };
    },

    async saveToFolder({ path, id, name }) {
      const file = path === undefined ? (await saved(id ?? '')).file : fileAt(path);
      refuseWhenFull(inside);
      files.put(`content://picked-folder/${name}`, file);
      return { cancelled: false };
    },

    async listVideos({ offset, limit }) {
      // The records come in the order of their ids, so reversing puts the highest id first.
      const all = (await (await memory.open()).getAll('videos'))
        .filter(({ mime, isDeleted }) => mime.startsWith('video/') && !isDeleted)
        .reverse();
      const videos = all.slice(offset, offset + limit).map(({ id = 0, name, createdAt, duration, file }) => {
        if (!files.get(uriOf(id))) files.put(uriOf(id), file);
        return { id: String(id), name, size: file.size, createdAt, uri: uriOf(id), ...(duration && { duration }) };
      });
      const nextOffset = offset + videos.length;
      // With five videos, offset 4 and limit 3, one video is returned, nextOffset is 5 and hasMore
      // is false.
      return { videos, hasMore: nextOffset < all.length, nextOffset };
    },

    async videoThumbnail({ id }) {
      return { thumbnail: await videoFrame((await saved(id)).file) };
    },

    async deleteVideo({ id }) {
      const { requestId, ...video } = await saved(id);
      const database = await memory.open();
      // The marked record keeps the request id for save to find, while the empty blob frees the
      // space of the video.
      if (requestId) await database.put('videos', { ...video, requestId, isDeleted: true, file: new Blob() });
      else await database.delete('videos', Number(id));
      files.remove(uriOf(Number(id)));
    },

    async openVideo({ id }) {
      await saved(id);
    },
  };
}
