/*
 * Checks the Korean text helpers on words short enough to count by hand: entity decoding, likeness
 * of sound, and the particle that fits or ends a noun.
 */
import { expect, test } from 'vitest';
import {
  countNonZeroConsonants,
  decodeHtmlEntities,
  decomposeJamo,
  fixKoreanParticleAfterNoun,
  normalizePhoneticKo,
  phoneticJamoSimilarity,
  splitTrailingKoreanParticle,
} from './korean-text';

test('entities are decoded once', () => {
  expect(decodeHtmlEntities('A&#39;s &AMP; B&nbsp;&quot;')).toBe('A\'s & B "');
  // With the ampersand decoded first, this would go on to become a bare less-than sign.
  expect(decodeHtmlEntities('&amp;lt;')).toBe('&lt;');
});

test('letters that sound alike make similar words', () => {
  expect(decomposeJamo('값 A1')).toBe('ㄱㅏㅄ');
  expect([countNonZeroConsonants('앙'), countNonZeroConsonants('닭')]).toEqual([0, 2]);
  // Each word has 11 letters. ㄹ heard as ㅇ costs 1 and ㅏ as ㅔ 0.38, so 1 − 1.38 / 11 gives 0.8745.
  expect(phoneticJamoSimilarity('데오드란트', '데오드엔트')).toBeCloseTo(0.8745, 4);
  expect(phoneticJamoSimilarity('비타세럼', '비타새럼')).toBeCloseTo(0.958, 3);
  expect(phoneticJamoSimilarity('크림', '크림!')).toBe(1);
  expect(phoneticJamoSimilarity('cream', '크림')).toBe(0);
  expect(['세럼 NT', 'mint', '5일 크림'].map(normalizePhoneticKo)).toEqual(['세럼 엔트', 'mint', '오일 크림']);
});

test.each([
  ['세럼', '를', '을'],
  ['패치', '을', '를'],
  ['오일', '으로', '로'],
  ['크림', '로', '으로'],
  ['오일', '는', '은'],
  ['B5', '을', '을'],
  ['크림', '부터', '부터'],
])('%s with %s takes %s', (noun, particle, expected) => {
  expect(fixKoreanParticleAfterNoun(noun, particle)).toBe(expected);
});

test.each([
  ['집으로', '집', '으로'],
  ['학교에서', '학교', '에서'],
  ['고양이', '고양', '이'],
  ['사과', '사', '과'],
  ['을', undefined, undefined],
  ['AI를', undefined, undefined],
])('%s is %s and %s', (word, stem, particle) => {
  // A row without a stem expects undefined, because && passes the missing stem on.
  expect(splitTrailingKoreanParticle(word)).toEqual(stem && { stem, particle });
});
