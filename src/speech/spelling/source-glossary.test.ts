/*
 * Feeds titles, tags and descriptions to the glossary extraction and checks which terms survive
 * and in what order. The order matters because the number of terms is capped. The filter then
 * picks the terms that a transcript mentions.
 */
import { expect, test } from 'vitest';
import { extractSourceGlossary, filterRelevantGlossary } from './source-glossary';

const termsOf = (sourceDescription: string, sourceTags: string[] = []) =>
  extractSourceGlossary({ sourceDescription, sourceTags }).glossary;

test('title, tags and description give the terms, the most certain first', () => {
  // Quantities, stopwords and the 27-character tag drop out, and the second spelling of "Vitamin
  // C" counts as a duplicate. The hashtag survives on a boilerplate line because hashtags are
  // gathered from the whole text beforehand.
  const source = extractSourceGlossary({
    sourceTitle: '직접 선택 · 여름 파우치 (쿨링 미스트, 부채) &amp; 꿀팁!',
    sourceTags: ['#선크림', '30ml', '50%', 'Vitamin C', 'vitamin c', 'x'.repeat(27), 'y'.repeat(26), '추천'],
    sourceDescription: [
      '제품명: 수딩 젤 https://example.com/선물 me@example.com',
      '00:12 시작해요',
      '구독과 좋아요: 부탁 #휴대용선풍기',
      '',
    ].join('\n'),
  });
  expect(source.glossary).toEqual([
    ...['선크림', 'Vitamin C', 'y'.repeat(26), '휴대용선풍기', '쿨링 미스트', '부채'],
    ...['제품명', '제품명: 수딩 젤', '시작해요', '여름', '파우치', '쿨링', '미스트', '꿀팁'],
  ]);
  expect(source.cleanTitle).toBe('여름 파우치 (쿨링 미스트, 부채) & 꿀팁!');
  expect(source.videoSummary).toBe('제품명: 수딩 젤 / 시작해요');
});

test('a product keeps the words before it', () => {
  const terms = ['리프팅 콜라겐 넥패치', '콜라겐 넥패치', '리프팅', '콜라겐', '넥패치'];
  expect(termsOf('리프팅 콜라겐 넥패치 추천').slice(0, 5)).toEqual(terms);
  // The line itself is skipped as boilerplate; the product comes from the earlier search through
  // the whole text.
  expect(termsOf('무단 전재 금지 초강력선크림')).toEqual(['선크림']);
});

test('32 terms are enough', () => {
  const tags = Array.from({ length: 40 }, (_, index) => `태그${index}`);
  expect(termsOf('다른 것', tags)).toEqual(tags.slice(0, 32));
});

test('a term is relevant when it is said or sounds like what is said', () => {
  const glossary = ['데오드란트', 'Vitamin C', '넥패치', '선풍기', '오이'];
  // "nt" is read as 엔트, but the shared piece 데오드 is already enough. "Vitamin C" matches literally
  // once spaces and case are gone.
  expect(filterRelevantGlossary(glossary, '데오드 nt를 뿌리고 vitaminc를 먹어요')).toEqual(['데오드란트', 'Vitamin C']);
  // The result follows the glossary, not the speech, so the limit drops 오이 although it is said
  // first.
  expect(filterRelevantGlossary(glossary, '오이와 선풍기와 넥패치', { limit: 2 })).toEqual(['넥패치', '선풍기']);
  expect(filterRelevantGlossary(glossary, ' ')).toEqual([]);
});
