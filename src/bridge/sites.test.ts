/*
 * Checks the browser side of opening outside pages and of reading the clipboard, with spies in
 * place of the window and clipboard calls, so that no real page opens.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { readClipboardText } from './native-platform';
import { isNative } from './plugins';
import { openSocialChannel, openYouTube } from './sites';

// The spies sit on shared globals; left in place, their recorded calls would carry over into the
// next test.
afterEach(() => vi.restoreAllMocks());

test('a browser opens the page of each section in a window of its own', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  expect(isNative()).toBe(false);
  await openYouTube();
  // "FR" is not an offered country, so it falls back to "KR", which the music chart's address
  // writes as "kr".
  await openYouTube('music', 'FR');
  await openYouTube('movies', 'JP');
  await openYouTube('search', 'US', '바다 & 산');
  await openYouTube('video', 'KR', 'dQw4w9WgXcQ');
  // Only "youtube" uses the address passed in; for "instagram" it is ignored.
  expect(await openSocialChannel('instagram', 'https://elsewhere')).toEqual({
    opened: 'browser',
    url: 'https://www.instagram.com/',
  });
  // Decoding turns %26 back into "&" but leaves the "+" that URLSearchParams writes for a space.
  expect(open.mock.calls.map(([address]) => decodeURIComponent(String(address)))).toEqual([
    'https://www.youtube.com/',
    'https://charts.youtube.com/charts/TrendingVideos/kr/weekly',
    'https://charts.youtube.com/charts/TrendingTrailers/JP',
    'https://www.youtube.com/results?search_query=바다+&+산&gl=US',
    'https://www.youtube.com/watch?v=dQw4w9WgXcQ',
    'https://www.instagram.com/',
  ]);
  expect(new Set(open.mock.calls.map(([, , features]) => features))).toEqual(new Set(['noopener,noreferrer']));
});

test('pages and channels that don’t exist are refused', async () => {
  const open = vi.spyOn(window, 'open');
  // The sections are a Map, so "constructor" finds no inherited member; the other two fail their
  // id checks.
  for (const [section, text] of [['constructor'], ['video', 'no id'], ['channel', 'UC-short']]) {
    await expect(openYouTube(section, 'KR', text)).rejects.toThrow('지원하지 않는 유튜브 메뉴예요.');
  }
  await expect(openSocialChannel('other')).rejects.toThrow('채널을 선택해주세요.');
  expect(open).not.toHaveBeenCalled();
});

test('an empty clipboard and a refused one each have their sentence', async () => {
  const read = vi.spyOn(navigator.clipboard, 'readText').mockResolvedValue(' \n');
  await expect(readClipboardText()).rejects.toThrow('복사한 링크가 없어요.');
  read.mockRejectedValue(new DOMException('Read permission denied.', 'NotAllowedError'));
  await expect(readClipboardText()).rejects.toThrow('입력창을 길게 눌러 복사·붙여넣기해주세요.');
});
