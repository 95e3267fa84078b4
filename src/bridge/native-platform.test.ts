/*
 * Runs the phone bridge against a simulated phone and checks shared items, the clipboard limit,
 * and plugin calls and events. The first `installPhone()` comes before the dynamic imports,
 * because static imports of the bridge would be evaluated ahead of it. Each test then starts with
 * a new phone, whose recorded calls and clipboard it inspects.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone } from '../../simulator/phone/install';

let phone: Phone = installPhone();
const { onDeviceLlmBridge, receiveSharedText, writeClipboardText } = await import('./native-platform');
const { openYouTube } = await import('./sites');
const { registerNativePlugin } = await import('./plugins');

beforeEach(() => {
  phone = installPhone();
});

test('what is shared into the app arrives at start and later, a lone subject never', async () => {
  phone.share({ videoUrl: 'https://phone/1' });
  const callback = vi.fn();
  await receiveSharedText(callback);
  const video = { videoUrl: 'https://phone/1', videoName: '공유 영상.mp4', videoMime: 'video/mp4', videoSize: 0 };
  expect(callback.mock.calls).toEqual([['', '', video]]);

  // A subject without text or video makes no callback, so the next share is the second call, not
  // the third.
  phone.share({ subject: '제목만' });
  phone.share({ text: '링크', subject: '제목' });
  await vi.waitFor(() => expect(callback).toHaveBeenCalledTimes(2), 30_000);
  expect(callback).toHaveBeenLastCalledWith('링크', '제목', undefined);
});

test('a text is copied whole or not at all', async () => {
  await writeClipboardText('자막', { maxLength: 2 });
  // With its space this text has 4 characters against a limit of 2. It is refused before any
  // write, so the earlier text stays.
  await expect(writeClipboardText('긴 자막', { maxLength: 2 })).rejects.toThrow('한 번에 2자까지 복사할 수 있어요.');
  expect(phone.clipboard).toBe('자막');
});

test('calls and events of a plugin pass through unchanged', async () => {
  const heard = vi.fn();
  const listener = await onDeviceLlmBridge.addListener('downloadProgress', heard);
  phone.emit('OnDeviceLlm', 'downloadProgress', { downloadedBytes: 1, totalBytes: 2 });
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith({ downloadedBytes: 1, totalBytes: 2 }), 30_000);
  await listener.remove();

  await openYouTube('search', 'FR', '바다');
  expect(phone.calls.at(-1)?.argument).toEqual({ section: 'search', country: 'KR', query: '바다' });
});

test('a plugin can be the result of an async function', async () => {
  const plugin = registerNativePlugin<{ consume(): Promise<unknown> }>('AppIntake');
  // Returning from an async function looks for a `then` on the value; a plugin that offered one
  // would be called instead of handed over.
  expect(await (async () => plugin)()).toBe(plugin);
  expect(phone.calls).toEqual([]);
});
