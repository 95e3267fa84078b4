import type { UploadCopy, UploadCopyRequest } from '../../model/planning';
import type { TimedText, TranslationTarget } from '../../model/translation';
import { isRequestId } from '../../shared/request-id';
import { hangul, hangulSyllable, japaneseScript, kana, latinLetter } from '../../shared/script-classes';
import { isRecordOf, isTextUpTo } from '../../shared/text';

/** The Korean name of each language of an upload. */
export const UPLOAD_LANGUAGE_NAMES: Readonly<Record<TranslationTarget, string>> = {
  ko: '한국어',
  en: '영어',
  ja: '일본어',
};

/** The model of the server that writes upload copy. */
export const UPLOAD_COPY_MODEL = 'gemma2:2b';

/** The text without the labels that the studio gives its recommendations, "AI 추천 2 · " and the like. */
export function stripAiPrefix(text: string): string {
  return text.replace(/^(?:AI\s*(?:추천|推奨|recommendation)\s*\d*\s*[·:-]\s*)+/i, '').trim();
}

const MAX_SEGMENTS = 200;
const MAX_CHARACTERS = 12_000;
const MAX_CLIP_SECONDS = 600;

/** The request with its texts trimmed. Fails with the Korean sentence of the first rule that is broken. */
export function validateUploadCopyInput(request: unknown): UploadCopyRequest {
  const { requestId, headline, segments } = isRecordOf(request, 'requestId', 'headline', 'segments') ? request : {};
  if (!isTextUpTo(320, headline) || !Array.isArray(segments) || segments.length > MAX_SEGMENTS) {
    throw new Error('제목·설명을 만들 영상 정보를 확인해주세요.');
  }
  if (requestId && !isRequestId(requestId)) throw new Error('문구 생성 요청 ID를 확인해주세요.');
  if (!segments.every(isSegment)) throw new Error('영상 자막 시간표를 확인해주세요.');
  const length = segments.reduce((sum, { text }) => sum + text.length, 0);
  if (length > MAX_CHARACTERS) throw new Error('문구를 만들 자막이 너무 길어요.');
  return {
    headline: headline.trim(),
    segments: segments.map(segment => ({ ...segment, text: segment.text.trim() })),
    ...(isRequestId(requestId) && { requestId }),
  };
}

function isSegment(segment: unknown): segment is TimedText {
  if (!isRecordOf(segment, 'start', 'end', 'text')) return false;
  const { start, end, text } = segment;
  if (typeof start !== 'number' || typeof end !== 'number') return false;
  return start >= 0 && start < end && end <= MAX_CLIP_SECONDS && isTextUpTo(2000, text);
}

/** Markup, or a control character other than tab and line break. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
const unprintable = /[<>\u0000-\u0008\u000b\u000c\u000e-\u001f]/;

/** The copy with its texts trimmed. Fails with a Korean sentence. */
export function validateUploadCopy(copy: unknown): UploadCopy {
  const { title, description } = isRecordOf(copy, 'title', 'description') ? copy : {};
  const isWritten = isTextUpTo(100, title) && isTextUpTo(5000, description);
  if (!isWritten || unprintable.test(title) || unprintable.test(description)) {
    throw new Error('제목은 100자, 설명은 5,000자 이내로 작성해주세요.');
  }
  return { title: title.trim(), description: description.trim() };
}

interface LanguageRule {
  isWrittenIn(text: string): boolean;
  hashtag: RegExp;
}

const languageRules: Readonly<Record<TranslationTarget, LanguageRule>> = {
  ko: {
    isWrittenIn: text => hangulSyllable.test(text) && !japaneseScript.test(text),
    hashtag: /^#[가-힣0-9_]{2,30}$/,
  },
  en: {
    isWrittenIn: text => latinLetter.test(text) && !hangul.test(text) && !japaneseScript.test(text),
    hashtag: /^#[A-Za-z0-9_]{2,30}$/,
  },
  ja: {
    isWrittenIn: text => kana.test(text) && !hangul.test(text),
    hashtag: /^#[一-龯々ぁ-ヿ0-9_]{2,30}$/,
  },
};

const isUploadLanguage = (language: string): language is TranslationTarget =>
  Object.hasOwn(UPLOAD_LANGUAGE_NAMES, language);

/** The language itself when the studio writes upload copy in it; any other fails with a sentence. */
export function uploadLanguage(language: string): TranslationTarget {
  if (!isUploadLanguage(language)) throw new Error('지원하지 않는 업로드 언어예요.');
  return language;
}

/** The copy itself when it is written in the language and has its three hashtags. */
export function validateUploadCopyLanguage(copy: UploadCopy, language: string): UploadCopy {
  const target = uploadLanguage(language);
  const { isWrittenIn, hashtag } = languageRules[target];
  const name = UPLOAD_LANGUAGE_NAMES[target];
  if (![copy.title, copy.description].every(isWrittenIn)) throw new Error(`${name} 제목·설명으로 다시 작성해주세요.`);
  const tags = copy.description.match(/#[\p{L}\p{N}_]+/gu) ?? [];
  if (tags.filter(tag => hashtag.test(tag)).length < 3) throw new Error(`${name} 해시태그 3개를 포함해주세요.`);
  return copy;
}
