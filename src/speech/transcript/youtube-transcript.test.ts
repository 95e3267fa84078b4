/*
 * Tests how captions are turned into transcript lines: filtering, merging, moving split particles
 * and closing sentences. Each case goes through the one public function, so an expected text shows
 * the effect of all these steps together.
 */
import { expect, test } from 'vitest';
import type { TimedText } from '../../model/translation';
import { normalizeYoutubeTranscript } from './youtube-transcript';

const caption = (start: number, end: number, text: string): TimedText => ({ start, end, text });

test('rolling captions become lines that follow each other', () => {
  const input = [
    caption(5, 9, '>> 새  소식'),
    caption(0, 2, '안녕하세요'),
    caption(1.5, 3, '안녕하세요'),
    caption(5, 8, '하나 더'),
    caption(7, 40, '끝'),
    caption(30, 31, '밖'),
    caption(8, 8, '빈 시간'),
    { start: 1, end: 2 } as TimedText,
    null as unknown as TimedText,
  ];
  // The repeated line spans 0 to 3. The two captions at 5 are joined in input order, and their end
  // of 9 is cut to 7, where the next begins.
  expect(normalizeYoutubeTranscript(input, 30)).toEqual([
    caption(0, 3, '안녕하세요.'),
    caption(5, 7, '새 소식 하나 더'),
    caption(7, 30, '끝'),
  ]);
});

test('captions that go on long after the file are those of another video', () => {
  const input = [caption(0, 2, '안녕하세요'), caption(40, 42, '끝')];
  // At 29 the limit is 39, so a caption at 40 empties the result. At 30 it is exactly 40, and only
  // that caption is dropped.
  expect([29, 30].map(duration => normalizeYoutubeTranscript(input, duration).length)).toEqual([0, 1]);
});

test.each([
  ['사과', '를 먹었다', '사과를', '먹었다'],
  ['USB', '을 꽂아', 'USB을', '꽂아'],
  ['서울', '에서 왔다', '서울에서', '왔다'],
  // "this product", not a particle
  ['반갑습니다', '이 제품은 좋아요', '반갑습니다.', '이 제품은 좋아요.'],
  ['새로운 소개', '이 제품은 좋아요', '새로운 소개', '이 제품은 좋아요.'],
  ['사과!', '를 먹었다', '사과!', '를 먹었다'],
])('"%s" before "%s"', (first, second, ...expected) => {
  // The pause of 0.5 s is within the 1.2 s allowed, so the texts alone decide.
  const segments = normalizeYoutubeTranscript([caption(0, 1, first), caption(1.5, 3, second)], 10);
  expect(segments.map(({ text }) => text)).toEqual(expected);
});

test('a particle after a long pause is a word of its own', () => {
  // Here the pause is 1.3 s.
  const segments = normalizeYoutubeTranscript([caption(0, 1, '사과'), caption(2.3, 3, '를 먹었다')], 10);
  expect(segments.map(({ text }) => text)).toEqual(['사과', '를 먹었다']);
});

test.each([
  ['이건 무엇인가요', '이건 무엇인가요?'],
  ['감사합니다', '감사합니다.'],
  ['그런가요', '그런가요'],
  ['좋네요!', '좋네요!'],
])('%s ends as %s', (text, expected) => {
  expect(normalizeYoutubeTranscript([caption(0, 1, text)], 10)[0]?.text).toBe(expected);
});
