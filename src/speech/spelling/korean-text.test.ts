/*
 * Pins down how Korean text is taken apart and compared by sound, and how particles are fitted to
 * nouns or split off. The fast search for sound-alikes is held against a plain search over the
 * parts of a text.
 */
import { expect, test } from 'vitest';
import {
  countNonZeroConsonants,
  decodeHtmlEntities,
  decomposeJamo,
  fixKoreanParticleAfterNoun,
  hasSoundAlike,
  normalizePhoneticKo,
  phoneticJamoSimilarity,
  splitTrailingKoreanParticle,
} from './korean-text';

test('entities are decoded once', () => {
  expect(decodeHtmlEntities('A&#39;s &AMP; B&nbsp;&quot;')).toBe('A\'s & B "');
  // Decoding "&amp;amp;" last leaves "&amp;lt;" as visible text instead of turning it into "<".
  expect(decodeHtmlEntities('&amp;lt;')).toBe('&lt;');
});

test('letters that sound alike make similar words', () => {
  expect(decomposeJamo('값 A1')).toBe('ㄱㅏㅄ');
  // Both ㅇ of 앙 are ignored, while the double final ㄺ of 닭 counts once.
  expect([countNonZeroConsonants('앙'), countNonZeroConsonants('닭')]).toEqual([0, 2]);
  // Both words have 11 letters. ㄹ to ㅇ costs 1 and ㅏ to ㅔ costs 0.38, so the result is 1 − 1.38 /
  // 11.
  expect(phoneticJamoSimilarity('데오드란트', '데오드엔트')).toBeCloseTo(0.8745, 4);
  expect(phoneticJamoSimilarity('비타세럼', '비타새럼')).toBeCloseTo(0.958, 3);
  expect(phoneticJamoSimilarity('크림', '크림!')).toBe(1);
  expect(phoneticJamoSimilarity('cream', '크림')).toBe(0);
  expect(['세럼 NT', 'mint', '5일 크림'].map(normalizePhoneticKo)).toEqual(['세럼 엔트', 'mint', '오일 크림']);
});

test('a sound-alike is found wherever it stands, and only where one is', () => {
  const text = '요즘은데오드엔트를가방에넣고다녀요비타새럼도좋아하고히아루론산은매일발라요';
  const words = ['데오드란트', '비타세럼', '히알루론산', '요즈믄', '발라용', '무선충전기', '넣고다니는가방', '좋아'];
  // Tries each start with each length within the slack, without the pass that narrows down the
  // ends first.
  const isAlike = (word: string, slack: number, least: number) =>
    Array.from(text).some((_, from) =>
      Array.from({ length: 2 * slack + 1 }, (_, more) => text.slice(from, from + word.length - slack + more)).some(
        part => part.length >= 2 && phoneticJamoSimilarity(word, part) >= least,
      ),
    );
  for (const least of [0.6, 0.68, 0.8, 0.95]) {
    for (const slack of [1, 2]) {
      const found = words.filter(word => hasSoundAlike(text, word, { slack, least }));
      // Equality catches both a missed word and a false find; the message tells which limits
      // failed.
      expect(found, `${least}, ${slack}`).toEqual(words.filter(word => isAlike(word, slack, least)));
    }
  }
  expect(hasSoundAlike(text, '데오드란트', { slack: 1, least: 0.8 })).toBe(true);
  expect(hasSoundAlike(text, '무선충전기', { slack: 1, least: 0.8 })).toBe(false);
});

// A final ㄹ takes 로 like a vowel does, yet 은 like a consonant. 부터 has a single form.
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

// The shortest possible stem wins, so 집으로 gives up 으로 and not just 로. A stem needs at least one
// syllable and no Latin letters.
test.each([
  ['집으로', '집', '으로'],
  ['학교에서', '학교', '에서'],
  ['고양이', '고양', '이'],
  ['사과', '사', '과'],
  ['을', undefined, undefined],
  ['AI를', undefined, undefined],
])('%s is %s and %s', (word, stem, particle) => {
  expect(splitTrailingKoreanParticle(word)).toEqual(stem && { stem, particle });
});
