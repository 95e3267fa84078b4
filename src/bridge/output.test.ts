/*
 * Covers the browser's way of saving, where a download is started through a link and videos are
 * also kept in IndexedDB. Clicks on links are intercepted, so `downloads` collects the file names
 * in order and no file is written. The database is deleted before each test, because its records
 * would otherwise carry over and change the lists.
 */
import { deleteDB, openDB } from 'idb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deleteSavedVideo, listSavedVideos, saveOutput, saveOutputToFolder, saveSavedVideoToFolder } from './output';

const film = new Blob(['film'], { type: 'video/webm' });
let downloads: string[];

beforeEach(async () => {
  await deleteDB('kovimbra-exports');
  downloads = [];
  // A plain `function` is needed here: `this` is the clicked link, whose `download` holds the file
  // name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push(this.download);
  });
});
afterEach(() => vi.restoreAllMocks());

test('a video is downloaded and kept, anything else only downloaded', async () => {
  const video = await saveOutput(film, '바다.webm', { details: true });
  const script = await saveOutput(new Blob(['# 대본'], { type: 'text/markdown' }), '대본.md', { details: true });

  expect(downloads).toEqual(['바다.webm', '대본.md']);
  expect(video).toMatchObject({ message: '다운로드를 시작했어요. 내 영상에서도 다시 볼 수 있어요.', persisted: true });
  expect(script).toEqual({ message: '다운로드를 시작했어요.', persisted: false });
  const { videos } = await listSavedVideos();
  expect(videos).toMatchObject([{ id: video.media?.id, name: '바다.webm', size: 4 }]);
  expect(await videos[0]?.blob?.text()).toBe('film');
});

test('a copy that the browser has no room for is not claimed to be kept', async () => {
  // Only the copy in the database fails. The download must still start, and the message must not
  // promise a copy.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  expect(await saveOutput(film, '바다.webm', { details: true })).toEqual({
    message: '다운로드를 시작했어요. 앱 안 보관은 저장 공간 부족으로 생략됐어요.',
    persisted: false,
  });
  expect(downloads).toEqual(['바다.webm']);
});

test('pages run from the newest video to the last, over records of the first version too', async () => {
  // Builds the database at version 1, with a store and no index, and fills it out of order, so
  // that listing has to cope with it.
  const old = await openDB('kovimbra-exports', 1, {
    upgrade: database => void database.createObjectStore('videos', { keyPath: 'id' }),
  });
  for (const createdAt of [3, 1, 5, 2, 4]) {
    await old.put('videos', { id: `video ${createdAt}`, name: 'a.mp4', size: 4, createdAt, blob: film });
  }
  // A connection left open could block a later upgrade of the database.
  old.close();

  const page = async (offset?: number, limit?: number) => {
    // Zero is left out like a missing value, so `page(0, 3)` also tests the default offset.
    const { videos, ...rest } = await listSavedVideos({ ...(offset && { offset }), ...(limit && { limit }) });
    return { at: videos.map(({ createdAt }) => createdAt), ...rest };
  };
  expect(await page(0, 3)).toEqual({ at: [5, 4, 3], hasMore: true, nextOffset: 3 });
  expect(await page(3, 2)).toEqual({ at: [2, 1], hasMore: false, nextOffset: 5 });
  // The offset 2.7 counts as 2: in 5, 4, 3, 2, 1 that is the video made at 3, and the next page
  // begins at 3.
  expect(await page(2.7, 1)).toEqual({ at: [3], hasMore: true, nextOffset: 3 });
  // Past the end the offset comes back unchanged, while a negative one below counts as 0.
  expect(await page(9)).toEqual({ at: [], hasMore: false, nextOffset: 9 });
  expect(await page(-5)).toEqual({ at: [5, 4, 3, 2, 1], hasMore: false, nextOffset: 5 });

  await deleteSavedVideo('video 5');
  expect((await page(0, 1)).at).toEqual([4]);
  await expect(deleteSavedVideo('')).rejects.toThrow('삭제할 영상을 확인해주세요.');
});

test('a folder copy is named after the video alone', async () => {
  // The first name loses its digits and gains `.mp4`, the second keeps its own extension and its
  // case, and the empty one gets a default.
  for (const name of ['1712345678901-clip', '바다: 하나.MOV', '']) await saveOutputToFolder(film, name);
  expect(downloads).toEqual(['clip.mp4', '바다_ 하나.MOV', 'kovimbra-video.mp4']);

  await expect(saveSavedVideoToFolder(undefined)).rejects.toThrow('저장할 영상을 확인해주세요.');
  // This record has neither a blob nor a stored entry to read, so it fails with a different
  // message from a missing video.
  await expect(saveSavedVideoToFolder({ id: 'a', name: 'a', size: 1, createdAt: 1 })).rejects.toThrow(
    '저장할 영상 파일을 읽지 못했어요.',
  );
});
