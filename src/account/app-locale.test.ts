/*
 * Pins down how a locale is chosen from the device, from a stored value and for the picker, and
 * how frame texts fall back.
 */
import { expect, test } from 'vitest';
import {
  detectDeviceLocale,
  type LocaleEnvironment,
  normalizeAppLocale,
  orderedAppLocales,
  readAppLocale,
  uiText,
} from './app-locale';

/**
 * No zone rule matches Paris, so the languages decide.
 */
const paris = (...languages: string[]): LocaleEnvironment => ({ timeZone: 'Europe/Paris', languages });

test.each<[LocaleEnvironment, string]>([
  [{ timeZone: 'Asia/Seoul', languages: ['en-US'] }, 'ko-KR'],
  [{ timeZone: ' asia/tokyo ' }, 'ja-JP'],
  [{ timeZone: 'America/Argentina/Cordoba' }, 'es-419'],
  [{ timeZone: 'Australia/Perth' }, 'en-US'],
  [paris('fr-FR', 'en-GB'), 'en-US'],
  [paris('en-KR'), 'ko-KR'],
  [paris('pt_BR'), 'pt-BR'],
  [paris('pt'), 'pt-PT'],
  [paris('pt-AO', 'zh-TW'), 'ko-KR'],
  [paris(), 'ko-KR'],
  [{ timeZone: 'Europe/Paris', language: 'es-MX' }, 'es-419'],
])('a device with %o starts in %s', (device, locale) => expect(detectDeviceLocale(device)).toBe(locale));

// Unlike a device tag, a stored value goes by language before region: 'en-KR' gives 'en-US' here
// but 'ko-KR' above.
test.each([
  ['ja_JP', 'ja-JP'],
  ['jp', 'ja-JP'],
  ['Português (Brasil)', 'pt-BR'],
  ['PT', 'pt-PT'],
  ['en-KR', 'en-US'],
  ['pt-AO', 'ko-KR'],
  ['', 'ko-KR'],
  [undefined, 'ko-KR'],
])('the value %s stands for %s', (value, locale) => expect(normalizeAppLocale(value)).toBe(locale));

test('the picker begins with the locale of the device, then the chosen one', () => {
  const ids = orderedAppLocales({ detectedLocale: 'pt-BR', activeLocale: 'en-US' }).map(({ id }) => id);
  expect(ids).toEqual(['pt-BR', 'en-US', 'ko-KR', 'ja-JP', 'es-419', 'pt-PT']);
});

test('a stored pick decides, an empty one does not', () => {
  const storage = (text: string) => ({ read: () => text, write: () => true });
  const tokyo = { timeZone: 'Asia/Tokyo' };
  // An unknown pick still counts as a pick: it becomes the Korean default, and Tokyo is not
  // consulted.
  expect(readAppLocale(storage('fr-FR'), tokyo)).toBe('ko-KR');
  expect(readAppLocale(storage(''), tokyo)).toBe('ja-JP');
});

test('texts fall back to Korean, then to their key', () => {
  expect(uiText('nav.home', 'xx')).toBe('홈');
  // Guards against inherited names: `toString` exists on every plain object but is no text key.
  expect(uiText('toString', 'en-US')).toBe('toString');
  // '$&' would insert the match if it were a plain replacement string; a placeholder without a
  // value stays as written.
  expect(uiText('{name} · {other}', 'en-US', { name: '$&' })).toBe('$& · {other}');
});
