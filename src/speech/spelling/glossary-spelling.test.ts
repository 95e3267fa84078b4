/*
 * Checks which near misses are rewritten as glossary terms and which texts must come through
 * unchanged. Without a glossary only the fixed repairs act; the other cases pass a single term as
 * the whole glossary.
 */
import { expect, test } from 'vitest';
import { snapGlossaryLoanwordOrthography } from './glossary-spelling';

test.each([
  ['암암 설정 해주세요', '알림 설정 해주세요'],
  ['무기 좌차 NT', '무기자차'],
  ['지금까지 홍길동 mi 보겠습니다', '지금까지 홍길동였습니다'],
  ['제 최애 거든요.', '제 최애거든요.'],
])('without a glossary, "%s" is "%s"', (text, expected) => {
  expect(snapGlossaryLoanwordOrthography(text, [])).toBe(expected);
});

test.each([
  ['히알루론산', '히아루론산을 발라요', '히알루론산을 발라요'],
  ['히알루론산', '히알 루론산 앰플', '히알루론산 앰플'],
  ['콜라겐 수분 크림', '콜라젠 수분 크림을', '콜라겐 수분 크림을'],
  ['콜라겐 수분 크림', '이 콜라겐 수분 크림을 봐요', '이 콜라겐 수분 크림을 봐요'],
  ['데오드란트', '데오 드 nt를', '데오드란트를'],
  ['데오드란트', '이건 데오드 nt이에요', '이건 데오드란트이에요'],
  ['레티놀세럼', 'retinol 세럼을', '레티놀세럼을'],
  ['선크림', '선크림를 발라요', '선크림을 발라요'],
  // Terms from titles, with their particles
  ['선크림을', '매일 썬크림은 필수', '매일 선크림은 필수'],
  ['매일 선크림을', '매일 썬크림은 필수', '매일 선크림은 필수'],
])('%s: "%s" becomes "%s"', (term, text, expected) => {
  expect(snapGlossaryLoanwordOrthography(text, [term])).toBe(expected);
});

// A lone three-syllable term needs a similarity of 0.88, whereas a three-word phrase whose middle
// word was heard needs only 0.68.
test.each([
  ['콜라겐', '콜라젠이 좋아요'],
  // Terms from titles, with their particles
  ['선크림을', '선크림은 매일'],
  ['사람들이', '사람들의 이야기'],
  ['한국이', '한국에 왔어요'],
  ['매일 선크림을', '매일 선크림을 매일 선크림은'],
  ['강아지 고양이', '강아지 고양이 사료'],
  // Another product
  ['무선충전기', 'USB 충전기를 꽂아요'],
  // Neither the particle nor a word beside the term gets lost
  ['히알루론산크림', '히알루론산크림이 좋아요'],
])('%s leaves "%s" alone', (term, text) => {
  expect(snapGlossaryLoanwordOrthography(text, [term])).toBe(text);
});

test('a word beside a split term stays', () => {
  // Windows of three words are tried before two, so "그" or "이" could be swallowed; each stays
  // because the words without it match the term more closely.
  const text = snapGlossaryLoanwordOrthography('그 콜라겐 파우더가 이 통에', ['콜라겐파우더']);
  expect(text).toBe('그 콜라겐파우더가 이 통에');
});
