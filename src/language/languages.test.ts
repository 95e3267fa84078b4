/*
 * Checks how loose language values are settled, how a text's language is recognised, and which
 * replies to a topic translation are accepted. The language tests feed in stored ids, codes and
 * unknown values and compare the fallbacks. The topic test builds one request and then holds
 * several altered replies against it, so each refusal comes from a single changed field.
 */
import { expect, test } from 'vitest';
import { setMarkup } from '../shared/html';
import {
  displayLanguageName,
  matchesSourceLanguage,
  outputLanguage,
  outputLanguageOptions,
  SOURCE_LANGUAGES,
  sourceLanguage,
  sourceLanguagePattern,
} from './language-policy';
import { topicNeedsTranslation, topicTranslationResult, validateTopicTranslationInput } from './topic-translation';

test('stored languages are read in both spellings, and unknown ones have a default', () => {
  expect(['english', 'en', 'ja', 'auto', undefined].map(sourceLanguage)).toEqual([
    'english',
    'english',
    'japanese',
    'korean',
    'korean',
  ]);
  // "korean" is an id for spoken languages, not for output, so here it falls back to "original".
  expect(['ja', 'korean', undefined].map(outputLanguage)).toEqual(['ja', 'original', 'original']);
  expect(['ja', undefined].map(displayLanguageName)).toEqual(['일본어', '원문']);
});

test('a list of languages selects the current one', () => {
  const list = document.createElement('select');
  setMarkup(list, outputLanguageOptions('ja'));
  expect(list.value).toBe('ja');
  // An unknown value selects "original", which carries a longer label in this list than
  // `displayLanguageName` gives it.
  setMarkup(list, outputLanguageOptions('nothing'));
  expect([list.length, list.selectedOptions[0]?.label]).toEqual([4, '원문 유지 · 번역 안 함']);
});

test.each([
  ['강아지 TOP 3', ['korean']],
  ['漢字 한글', ['korean']],
  ['漢字', ['japanese']],
  ['TOP 3\nvideos', ['english']],
  ['123!', []],
])('«%s» is written in %s', (text, languages) => {
  const ids = SOURCE_LANGUAGES.map(({ id }) => id);
  expect(ids.filter(id => matchesSourceLanguage(text, id))).toEqual(languages);
  // The pattern must give the same answer as the function. Its negated classes also match a line
  // break, so "TOP 3\nvideos" still counts as English.
  expect(ids.filter(id => new RegExp(sourceLanguagePattern(id) ?? '').test(text))).toEqual(languages);
});

test('a topic is translated for another language, and only the reply to it is taken', () => {
  expect(topicNeedsTranslation('dog', 'en')).toBe(false);
  expect(topicNeedsTranslation('dog', 'ko')).toBe(true);
  expect(topicNeedsTranslation('dog', 'original')).toBe(false);

  const request = validateTopicTranslationInput({ topic: ' dog ', target: 'ko', requestId: '' });
  expect(request).toEqual({ topic: 'dog', target: 'ko' });
  // One character over the limit of 120.
  expect(() => validateTopicTranslationInput({ topic: 'd'.repeat(121), target: 'ko' })).toThrow('120자 이내');

  const reply = { model: 'qwen2.5:7b', topic: 'dog', target: 'ko', text: ' 강아지 ' };
  expect(topicTranslationResult(reply, request)).toEqual({ ...reply, text: '강아지' });
  for (const wrong of [undefined, { ...reply, topic: 'cat' }, { ...reply, model: 'other' }]) {
    expect(() => topicTranslationResult(wrong, request)).toThrow('다른 번역 응답');
  }
  expect(() => topicTranslationResult({ ...reply, text: '<b>강아지' }, request)).toThrow('결과를 확인하지');
  // Stricter than `matchesSourceLanguage`, which accepts Han characters beside Hangul, as the row
  // "漢字 한글" above shows.
  expect(() => topicTranslationResult({ ...reply, text: '犬 강아지' }, request)).toThrow('한국어 주제 번역');
});
