/*
 * Pins down which kind a video is given and how the line of counts adds up when several rules
 * would hide the same video.
 */
import { expect, test } from 'vitest';
import { namesOf, video } from '../../catalog/testing';
import { kindOf, siftResults } from './find-data';

// The limit is inclusive: 180 seconds is still short, 181 is long. A title speaks for a live
// stream only when the length is missing, so 'LIVE' with 180 seconds doesn't count, and 'Alive'
// fails on the word boundary.
test.each([
  [{ duration: 180, title: 'LIVE' }, '쇼츠 후보'],
  [{ duration: 181 }, '롱폼'],
  [{ duration: 0, title: 'Alive in 1247' }, '길이 미확인'],
  [{ title: 'lofi 24 / 7' }, '실시간'],
  [{ duration: 9, liveStatus: 'is_live' }, '실시간'],
])('%o is %s', (fields, kind) => {
  expect(kindOf(video('a', fields))).toContain(kind);
});

test('a hidden video is counted under the first rule that hides it', () => {
  const loaded = [video('all', { isLive: true }), video('live', { isLive: true }), video('risky'), video('fine')];
  // The video 'all' breaks all three rules and 'live' breaks two, yet each adds to one count only.
  const rules = {
    excludedIds: new Set([video('all').id]),
    isRisky: ({ id }: { id: string }) => !id.startsWith('fine'),
  };
  const { shown, counts } = siftResults(loaded, 9, { ...rules, showsAll: false });
  expect(namesOf(shown)).toEqual(['fine']);
  expect(counts).toBe(
    '표시 1개 / 불러온 결과 4개 · 직접 제외 1개 · 실시간 방송 1개 제외 · 저작권 위험 1개 숨김 · 누적 9개',
  );
  expect(siftResults(loaded, 0, { ...rules, showsAll: true }).counts).toBe('표시 4개 / 불러온 결과 4개');
});
