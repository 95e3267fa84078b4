/*
 * Exercises saving, listing, deleting and sharing on a simulated phone. A save passes through two
 * places, first a file written in the cache and then the library that takes it over, so the tests
 * look at the arguments of both steps and at the bytes that arrived. Replies are scripted only
 * where a test needs a fixed address, a closed picker or a closed share sheet.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone } from '../../simulator/phone/install';
import { clipAddress } from '../../simulator/site/clips';

let phone: Phone = installPhone();
const { deleteSavedVideo, listSavedVideos, saveOutput, saveOutputToFolder, savedVideoSource, shareOutput, shareText } =
  await import('./output');

const film = new Blob(['film'], { type: 'video/webm;codecs=vp9' });

beforeEach(() => {
  phone = installPhone();
});

const argumentsOf = (operation: string) =>
  phone.calls.filter(call => call.operation === operation).map(call => call.argument);

test('a save writes the bytes into the cache, hands them to the library and answers where they are', async () => {
  // The last part of this address, 123, is expected back as the id of the saved video.
  phone.script('DeviceVideoLibrary', 'save', () => ({ uri: 'content://media/external/downloads/123' }));
  const saved = await saveOutput(film, '오늘: 1/2?.webm', { details: true });

  expect(saved).toEqual({
    message: '파일 앱 → 다운로드 → kovimbra에 저장했어요.',
    persisted: true,
    media: { kind: 'export', id: '123', name: '오늘: 1/2?.webm' },
  });
  const [save] = argumentsOf('save') as [{ path: string }];
  // The library's name gets 13 digits in front, and `:`, `/` and `?` become underscores, while the
  // answer above keeps the name as given. The type loses its `codecs` parameter.
  expect(save).toEqual({
    path: expect.any(String),
    name: expect.stringMatching(/^\d{13}-오늘_ 1_2_\.webm$/),
    mime: 'video/webm',
  });
  expect(await phone.file(save.path)?.text()).toBe('film');
});

test('a large file arrives whole, in pieces, and one whose piece is lost is not saved', async () => {
  // The values repeat every 251 bytes, so a piece that is lost or out of place shows up in the
  // comparison unless it shifts the bytes by a multiple of 251.
  const bytes = Uint8Array.from({ length: 7_000_001 }, (_, index) => index % 251);
  await saveOutput(new Blob([bytes], { type: 'video/mp4' }), '긴 영상.mp4');
  expect(argumentsOf('appendFile')).toHaveLength(2);
  const [save] = argumentsOf('save') as [{ path: string }];
  const arrived = new Uint8Array((await phone.file(save.path)?.arrayBuffer()) ?? []);
  expect([arrived.length, arrived.every((byte, index) => byte === bytes[index])]).toEqual([bytes.length, true]);

  // An empty read result stands for a piece that couldn't be loaded. The save must fail before the
  // library is called, which is why the count below stays at one.
  const outOfMemory = vi.spyOn(FileReader.prototype, 'result', 'get').mockReturnValue('');
  await expect(saveOutput(film, '빈 영상.webm')).rejects.toThrow('저장할 파일을 읽지 못했어요.');
  outOfMemory.mockRestore();
  expect(argumentsOf('save')).toHaveLength(1);
});

test('the same request is saved once, the same name twice', async () => {
  // Only the request id varies here, so it alone decides whether a save is a repeat; equal names
  // and bytes don't.
  const save = (requestId: string) => saveOutput(film, '바다.webm', { details: true, requestId, titleOnly: true });
  const first = await save('one');
  expect(await save('one')).toEqual(first);
  expect((await save('two')).media?.id).not.toBe(first.media?.id);

  const { videos, hasMore } = await listSavedVideos();
  expect(videos.map(({ name }) => name)).toEqual(['바다.webm', '바다.webm']);
  expect(hasMore).toBe(false);
  const source = savedVideoSource(videos[1] as (typeof videos)[0]);
  expect(await (await fetch(source)).text()).toBe('film');

  await deleteSavedVideo(first.media?.id ?? '');
  expect((await listSavedVideos()).videos).toHaveLength(1);
});

test('a video that the library has already is not written again, unless it was deleted there', async () => {
  const video = await (await fetch(clipAddress('red'))).blob();
  const first = await saveOutput(video, '바다.mp4', { details: true, requestId: 'export' });
  const exportId = first.media?.id ?? '';
  // The request id differs from the first save, so the match has to come from `exportId`. After
  // the deletion that id leads nowhere, and a new entry is made.
  const saveAgain = () => saveOutput(video, '바다.mp4', { details: true, requestId: 'upload', exportId });
  expect(await saveAgain()).toEqual(first);
  await deleteSavedVideo(exportId);
  expect((await saveAgain()).media?.id).not.toBe(exportId);
  expect((await listSavedVideos()).videos).toHaveLength(1);
});

test('a title too long for the file system is shortened, and keeps its extension', async () => {
  // Each `가` takes 3 bytes in UTF-8, so the title has 600 bytes before its extension. The limit of
  // 255 counts bytes, not characters, and holds for the cache file and the library entry alike.
  await saveOutput(film, `${'가'.repeat(200)}.webm`, { requestId: 'long', titleOnly: true });
  const [write] = argumentsOf('writeFile') as [{ path: string }];
  const [save] = argumentsOf('save') as [{ name: string }];
  for (const name of [write.path.replace('exports/', ''), save.name]) {
    expect(new TextEncoder().encode(name).length).toBeLessThanOrEqual(255);
    expect(name).toMatch(/가\.webm$/);
  }
});

test('a closed folder picker says nothing', async () => {
  // The leading digits and hyphen are dropped and `.mp4` is added to a name without an extension;
  // the type still comes from the blob.
  expect(await saveOutputToFolder(film, '1712345678901-바다')).toBe('선택한 폰 폴더에 영상을 저장했어요.');
  expect(argumentsOf('saveToFolder')).toMatchObject([{ name: '바다.mp4', mime: 'video/webm' }]);

  phone.script('DeviceVideoLibrary', 'saveToFolder', () => ({ cancelled: true }));
  // An empty message tells the caller that the picker was closed, without an error.
  expect(await saveOutputToFolder(film, '바다')).toBe('');
});

test('files and texts go to the share sheet; closing it is a stop, not a failure', async () => {
  await shareOutput(film, '바다.webm', '바다');
  expect(await shareText('', '보러 오세요')).toBe(true);
  expect(phone.shared).toEqual([
    { title: '바다', files: [expect.stringMatching(/^file:/)], dialogTitle: '영상 공유하기' },
    { title: 'kovimbra', text: '보러 오세요', dialogTitle: '공유하기' },
  ]);

  // The share sheet reports its closing as a failure with this message, which has to come out as
  // an `AbortError`.
  phone.script('Share', 'share', () => {
    throw new Error('Share canceled');
  });
  await expect(shareText('제목', '글')).rejects.toMatchObject({ name: 'AbortError' });
});
