import { MAX_SOURCE_SECONDS } from '../bridge/media-limits';
import type { TranslationTarget } from '../model/translation';
import { emoji } from '../shared/emoji';
import { isRequestId } from '../shared/request-id';
import { hangul, hangulSyllable, japaneseScript, latinLetter, letter } from '../shared/script-classes';
import { isRecord, isRecordOf, isTextUpTo } from '../shared/text';
import { nonJapaneseSimplified } from './japanese-script';
import { isTranslationTarget } from './language-policy';
import { keepsCannotKnow, keepsProhibition } from './translation-meaning';
import { missingTranslationTerm } from './translation-terms';

// What a translator is asked and what it may answer.

export interface TranslationCue {
  /** Position in the request. */
  id: number;
  start: number;
  end: number;
  text: string;
}

export interface TranslationRequest {
  cues: TranslationCue[];
  requestId?: string;
  /** The language to translate into; Korean when absent. */
  target?: TranslationTarget;
}

interface TranslatedText {
  id: number;
  text: string;
}

/** The most cues that one request may hold. */
export const MAX_CUES = 24;
/** The most characters that the cues of one request may have together. */
export const MAX_REQUEST_LENGTH = 12_000;
const MAX_CUE_LENGTH = 2000;
const MAX_TRANSLATION_LENGTH = 500;

/** The request with its texts trimmed. Fails with the Korean sentence of the first rule that is broken. */
export function validateTranslationInput(request: unknown): TranslationRequest {
  if (!isRecordOf(request, 'cues', 'requestId', 'target')) throw new Error('번역할 자막을 확인해주세요.');
  const { cues, requestId, target } = request;
  if (!Array.isArray(cues) || !cues.length || cues.length > MAX_CUES) throw new Error('번역할 자막을 확인해주세요.');
  if (requestId && !isRequestId(requestId)) throw new Error('번역 요청 ID를 확인해주세요.');
  if (target && !isTranslationTarget(target)) throw new Error('번역할 언어를 확인해주세요.');
  if (!cues.every(isRequestCue)) throw new Error('번역할 자막 시간표를 확인해주세요.');
  const length = cues.reduce((sum, { text }) => sum + text.length, 0);
  if (length > MAX_REQUEST_LENGTH) throw new Error('번역할 자막이 너무 길어요.');
  return {
    cues: cues.map(cue => ({ ...cue, text: cue.text.trim() })),
    ...(isRequestId(requestId) && { requestId }),
    ...(isTranslationTarget(target) && { target }),
  };
}

function isRequestCue(cue: unknown, index: number): cue is TranslationCue {
  if (!isRecordOf(cue, 'id', 'start', 'end', 'text')) return false;
  const { id, start, end, text } = cue;
  if (id !== index || typeof start !== 'number' || typeof end !== 'number') return false;
  return start >= 0 && start < end && end <= MAX_SOURCE_SECONDS && isTextUpTo(MAX_CUE_LENGTH, text);
}

/** Mistakes of the translating models in Korean that a viewer would notice at once. */
export const koreanSlips = /귀여워히|브루드독/;
/** A sentence that stayed English: three words or more in capitals. */
export const capitalWords = /\b[A-Z]{2,}(?:[ \t]+[A-Z]{2,}){2,}\b/;
/** A polite ending with a particle after it. */
const brokenEnding = /[습입]니다(?:이고|하고|고|는)/;
const foreignLetter = /(?![A-Za-z]|\p{Script=Hangul})\p{L}/u;

/** Matches Chinese words. Japanese has "的話" too, in "世界的話題" and "比較的話しやすい": these don't count. */
const chineseWords = new RegExp(
  [
    '我们|我們|你们|你們|他们|他們|她们|她們|这个|這個|那个|那個|这里|這裡|这样|這樣|因为|因為|为了|為了',
    '想要|走向|去的|的话|的話(?![題さしすせそ])|没有|沒有|进行|進行中?的|沉浸',
  ].join('|'),
);
const latinNames = new Set(['YouTube', 'iPhone', 'OpenAI', 'TikTok', 'Instagram', 'SpaceX']);
const latinWords = (text: string): string[] => text.match(/[A-Za-z]+/g) ?? [];

interface Rule {
  /** The language that the rule is for; every one when absent. */
  target?: TranslationTarget;
  isKept(text: string, source: string, target: TranslationTarget): boolean;
  message: string | ((text: string, source: string, target: TranslationTarget) => string);
}

/**
 * The rules for a translation, in the order in which they are checked. Their sentences also tell the translating model
 * what to correct.
 */
const rules: readonly Rule[] = [
  {
    isKept: text => !emoji.test(text),
    message: '번역에 이모지가 포함됐어요. 이모지 없이 다시 작성해주세요.',
  },
  {
    target: 'ko',
    isKept: text => !japaneseScript.test(text),
    message: '한글 대신 다른 언어가 반환됐어요. 다시 번역해주세요.',
  },
  {
    target: 'ko',
    isKept: text => !koreanSlips.test(text),
    message: '한국어 맞춤법이 어색해요. 자연스러운 한국어(예: 귀엽게, 프렌치 불독)로 다시 작성해주세요.',
  },
  {
    target: 'ko',
    isKept: text => !brokenEnding.test(text),
    message:
      '한국어 맞춤법과 문장 연결이 어색해요. 합니다·습니다 뒤에 조사를 붙이지 말고 완결된 문장들로 다시 작성해주세요.',
  },
  {
    target: 'ko',
    isKept: (text, source) => hangulSyllable.test(text) || !(latinLetter.test(source) || japaneseScript.test(source)),
    message: '한글 번역 자막을 얻지 못했어요. 다시 시도해주세요.',
  },
  {
    target: 'en',
    isKept: (text, source) =>
      !hangul.test(text) && !japaneseScript.test(text) && (latinLetter.test(text) || !letter.test(source)),
    message: '영어 대신 다른 언어가 반환됐어요. 다시 번역해주세요.',
  },
  {
    target: 'ja',
    isKept: (text, source) => !hangul.test(text) && (japaneseScript.test(text) || !letter.test(source)),
    message: '일본어 대신 다른 언어가 반환됐어요. 다시 번역해주세요.',
  },
  {
    isKept: (text, source, target) => !missingTranslationTerm(source, text, target),
    message: missingTermMessage,
  },
  {
    target: 'ja',
    isKept: text => !nonJapaneseSimplified(text).length,
    message: '일본어 번역에 중국어 간체자가 섞였어요. 일본어 한자·가나 표기로 다시 번역해주세요.',
  },
  {
    target: 'ja',
    isKept: text => !chineseWords.test(text),
    message: '일본어 번역에 중국어 표현이 섞였어요. 일본어 문법과 어휘로 다시 번역해주세요.',
  },
  {
    target: 'ja',
    isKept: text => latinWords(text).every(word => !/[a-z]/.test(word) || latinNames.has(word)),
    message: '일본어 번역에 영어 단어가 섞였어요. 자연스러운 일본어로 다시 번역해주세요.',
  },
  {
    target: 'ko',
    isKept: text => !capitalWords.test(text),
    message: '한국어 번역에 영어 문장이 남아 있어요. 제목도 한국어로 번역해주세요.',
  },
  {
    target: 'ko',
    isKept: text => !foreignLetter.test(text),
    message: '한국어 번역에 다른 문자나 발음 기호가 섞였어요. 자연스러운 한글로 다시 작성해주세요.',
  },
  {
    target: 'ko',
    isKept: text => !latinWords(text).some(word => /^[a-z]{2,}$/.test(word)),
    message: '한국어 번역에 미번역 영어가 섞였어요. 자연스러운 한국어로 다시 번역해주세요.',
  },
  {
    isKept: (text, source, target) => keepsProhibition(source, text, target),
    message: '하지 말라는 금지 의미가 번역에 빠졌어요. 금지 표현을 유지해 다시 번역해주세요.',
  },
  {
    isKept: (text, source, target) => keepsCannotKnow(source, text, target),
    message:
      '원문의 ‘알 수 없다’는 부정·불능 의미가 번역에서 긍정으로 반전되었거나 누락되었어요. 부정 의미를 보존하여 다시 번역해주세요.',
  },
];

function missingTermMessage(text: string, source: string, target: TranslationTarget): string {
  const term = missingTranslationTerm(source, text, target);
  const expected = `${term?.label} → ${term?.forms.join(' / ')}`;
  return `번역에 원문의 용어가 빠졌거나 잘못됐어요: ${expected}. 모든 내용을 유지해 다시 번역해주세요.`;
}

/** Why a text can't stand for its source; nothing when it can. */
function translationFault(text: string, source: string, target: TranslationTarget): string | undefined {
  const broken = rules.find(rule => (rule.target ?? target) === target && !rule.isKept(text, source, target));
  return typeof broken?.message === 'function' ? broken.message(text, source, target) : broken?.message;
}

/** The text could be shown for its source in that language. */
export function isTranslationOf(source: string, text: string | undefined, target: TranslationTarget): boolean {
  return isTextUpTo(MAX_TRANSLATION_LENGTH, text) && !translationFault(text, source, target);
}

/**
 * The texts of a reply `{ translations: [{ id, text }] }`, trimmed and in the order of the cues. Fails with the Korean
 * sentence of the first rule that is broken.
 */
export function validateTranslations(
  reply: unknown,
  cues: readonly TranslatedText[],
  target: TranslationTarget = 'ko',
): TranslatedText[] {
  const translations = isRecord(reply) ? reply.translations : undefined;
  if (!Array.isArray(translations) || translations.length !== cues.length) {
    throw new Error('번역 자막이 빠졌어요. 다시 시도해주세요.');
  }
  const sources = new Map(cues.map(({ id, text }) => [id, text]));
  const texts = new Map<number, string>();
  for (const translation of translations) {
    const isAnswer = isTranslatedText(translation) && sources.has(translation.id) && !texts.has(translation.id);
    if (!isAnswer) throw new Error('번역 자막 형식을 확인해주세요.');
    const fault = translationFault(translation.text, sources.get(translation.id) ?? '', target);
    if (fault) throw new Error(fault);
    texts.set(translation.id, translation.text.trim());
  }
  return cues.map(({ id }) => ({ id, text: texts.get(id) ?? '' }));
}

function isTranslatedText(value: unknown): value is TranslatedText {
  return isRecord(value) && typeof value.id === 'number' && isTextUpTo(MAX_TRANSLATION_LENGTH, value.text);
}
