/*
 * Checks headline grounding on short Korean phrases: which stems have no source in what was said,
 * and what headline cues yield, down to an empty one.
 */
import { expect, test } from 'vitest';
import { buildGroundedHeadlineFromCues, stripKoreanParticle, ungroundedHeadlineWords } from './grounded-headline';

const headline = (...texts: string[]) =>
  buildGroundedHeadlineFromCues(texts.map((text, index) => ({ start: index, end: index + 1, text })));

test('a headline is held against what was said', () => {
  const said = '이 크림은 보습이 좋아요';
  expect(ungroundedHeadlineWords('레티놀 앰플 추천', said)).toEqual(['레티놀', '앰플']);
  expect(ungroundedHeadlineWords('레티놀 앰플 추천', said, ['레티놀앰플'])).toEqual([]);
  // Only the first two syllables of a stem are looked up, so 보습 alone grounds 보습크림.
  expect(ungroundedHeadlineWords('보습크림 추천', said)).toEqual([]);
  // A reference without letters or digits can't contradict anything.
  expect(ungroundedHeadlineWords('레티놀 앰플', '!')).toEqual([]);
  expect(['영상에서부터', '하는'].map(stripKoreanParticle)).toEqual(['영상', '']);
});

test.each([
  [['매일 들고 다니는 거예요.', '제 최애 립밤이에요.'], '매일 들고 다니는 최애 립밤'],
  [['매일 들고 다니는 거예요.'], '매일 들고 다니는 애착 아이템'],
  [['자주 쓰는 파우치 소개'], '자주 쓰는 파우치 소개'],
  [['근데 이 가방은 정말 가벼워요. 끝'], '이 가방은 정말 가벼워요'],
  [['구독과 좋아요 부탁드려요', '[음악]'], ''],
  [['가나다라마 '.repeat(6)], '가나다라마 가나다라마 가나다라마 가나다라'],
])('%s gives "%s"', (texts, expected) => {
  // The last row has 35 characters, over the limit of 24, so the fallback cuts it at 22.
  expect(headline(...texts)).toBe(expected);
});
