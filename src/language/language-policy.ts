import type { SourceLanguage } from '../model/transcript';
import type { OutputLanguage, TranslationTarget } from '../model/translation';
import { type Markup, selectOptions } from '../shared/html';
import { hangul, hangulSyllable, japaneseScript, kana, latinLetter } from '../shared/script-classes';

export interface LanguageChoice<Id extends string> {
  readonly id: Id;
  /** The name of the language, in Korean. */
  readonly name: string;
}

/** Whether the older English and Korean subtitles are offered. Only stored data has them. */
export const BILINGUAL_SUBTITLES_ENABLED: boolean = false;

/** The languages that can be spoken in a source. Some stored records hold the code instead of the id. */
export const SOURCE_LANGUAGES: readonly (LanguageChoice<SourceLanguage> & { readonly code: TranslationTarget })[] = [
  { id: 'korean', code: 'ko', name: '한국어' },
  { id: 'english', code: 'en', name: '영어' },
  { id: 'japanese', code: 'ja', name: '일본어' },
];

/** The languages in which a short can show its texts. */
export const DISPLAY_LANGUAGES: readonly LanguageChoice<OutputLanguage>[] = [
  { id: 'original', name: '원문' },
  { id: 'ko', name: '한국어' },
  { id: 'en', name: '영어' },
  { id: 'ja', name: '일본어' },
];

/** The spoken language that a value names, also by the code "ko", "en" or "ja"; Korean for anything unknown. */
export function sourceLanguage(value: unknown): SourceLanguage {
  return SOURCE_LANGUAGES.find(({ id, code }) => id === value || code === value)?.id ?? 'korean';
}

export function sourceLanguageOptions(value: unknown): Markup {
  return selectOptions(SOURCE_LANGUAGES, sourceLanguage(value));
}

export function isOutputLanguage(value: unknown): value is OutputLanguage {
  return DISPLAY_LANGUAGES.some(({ id }) => id === value);
}

export function isTranslationTarget(value: unknown): value is TranslationTarget {
  return value !== 'original' && isOutputLanguage(value);
}

/** The output language that a value names; "original" for anything unknown. */
export function outputLanguage(value: unknown): OutputLanguage {
  return isOutputLanguage(value) ? value : 'original';
}

export function outputLanguageOptions(value: unknown): Markup {
  const choices = DISPLAY_LANGUAGES.map(language =>
    language.id === 'original' ? { ...language, name: '원문 유지 · 번역 안 함' } : language,
  );
  return selectOptions(choices, outputLanguage(value));
}

export function displayLanguageName(id: unknown): string {
  return DISPLAY_LANGUAGES.find(language => language.id === id)?.name ?? '원문';
}

/**
 * Whether a text is written in a language that sources can have. Korean texts may hold Latin letters and Han
 * characters.
 */
export function matchesSourceLanguage(text: string, language: string): boolean {
  switch (language) {
    case 'english':
      return latinLetter.test(text) && !hangul.test(text) && !japaneseScript.test(text);
    case 'japanese':
      return japaneseScript.test(text) && !hangul.test(text);
    case 'korean':
      return hangulSyllable.test(text) && !kana.test(text);
    default:
      return false;
  }
}

const HANGUL = '가-힣ㄱ-ㅎㅏ-ㅣ';
const KANA = 'ぁ-ゟ゠-ヿ';
const HAN = '一-龯';

const sourcePatterns = new Map([
  ['english', textWith('A-Za-z', HANGUL + HAN + KANA)],
  ['japanese', textWith(HAN + KANA, HANGUL)],
  ['korean', textWith('가-힣', KANA)],
]);

function textWith(needed: string, forbidden: string): string {
  return `^[^${forbidden}]*[${needed}][^${forbidden}]*$`;
}

/**
 * `matchesSourceLanguage` for a JSON schema, whose patterns know ranges but no scripts. Nothing for an unknown
 * language.
 */
export function sourceLanguagePattern(language: string): string | undefined {
  return sourcePatterns.get(language);
}
