import type { OutputLanguage, TopicTranslation, TranslationModel, TranslationTarget } from '../model/translation';
import { isRequestId } from '../shared/request-id';
import { hangulSyllable, japaneseScript, latinLetter } from '../shared/script-classes';
import { isRecord, isRecordOf, isTextUpTo } from '../shared/text';
import { displayLanguageName, isTranslationTarget, type LanguageChoice } from './language-policy';

// A ranking looks for videos by topic, also in a language that the creator doesn't write.

/** The languages in which a topic can be searched; "original" searches it as typed. */
export const TOPIC_LANGUAGES: readonly LanguageChoice<OutputLanguage>[] = [
  { id: 'ko', name: '한국어' },
  { id: 'en', name: '영어' },
  { id: 'ja', name: '일본어' },
  { id: 'original', name: '원문 그대로' },
];

export interface TopicTranslationRequest {
  topic: string;
  target: TranslationTarget;
  requestId?: string;
}

const MAX_TOPIC_LENGTH = 120;
const MAX_TRANSLATION_LENGTH = 180;
const models: readonly TranslationModel[] = ['qwen2.5:7b', 'kvb-ondevice-v1'];

export function topicSourceLanguage(topic: string): TranslationTarget {
  if (hangulSyllable.test(topic)) return 'ko';
  return japaneseScript.test(topic) ? 'ja' : 'en';
}

export function topicNeedsTranslation(topic: string, target: OutputLanguage): boolean {
  return isTranslationTarget(target) && target !== topicSourceLanguage(topic);
}

/** The request with its topic trimmed. Fails with a Korean sentence. */
export function validateTopicTranslationInput(request: unknown): TopicTranslationRequest {
  const { topic, target, requestId } = isRecordOf(request, 'topic', 'target', 'requestId') ? request : {};
  if (!isTextUpTo(MAX_TOPIC_LENGTH, topic) || !isTranslationTarget(target)) {
    throw new Error('120자 이내의 주제와 번역 언어를 확인해주세요.');
  }
  if (requestId && !isRequestId(requestId)) throw new Error('주제 번역 요청 ID를 확인해주세요.');
  return { topic: topic.trim(), target, ...(isRequestId(requestId) && { requestId }) };
}

const isWrittenIn: Readonly<Record<TranslationTarget, (text: string) => boolean>> = {
  ko: text => hangulSyllable.test(text) && !japaneseScript.test(text),
  en: text => latinLetter.test(text) && !hangulSyllable.test(text) && !japaneseScript.test(text),
  ja: text => japaneseScript.test(text) && !hangulSyllable.test(text),
};

/** The trimmed translation. Fails with a Korean sentence. */
function validateTopicTranslationText(text: unknown, target: TranslationTarget): string {
  if (!isTextUpTo(MAX_TRANSLATION_LENGTH, text) || /[\n\r<>]/.test(text)) {
    throw new Error('주제 번역 결과를 확인하지 못했어요. 다시 번역해주세요.');
  }
  if (!isWrittenIn[target](text)) {
    throw new Error(`${displayLanguageName(target)} 주제 번역을 얻지 못했어요. 다시 번역해주세요.`);
  }
  return text.trim();
}

/** A checked reply, joined with the request that it answers. Fails with a Korean sentence. */
export function topicTranslationResult(reply: unknown, request: TopicTranslationRequest): TopicTranslation {
  const { model: name, topic, target, text } = isRecord(reply) ? reply : {};
  const model = models.find(known => known === name);
  if (!model || topic !== request.topic || target !== request.target) {
    throw new Error('현재 주제와 다른 번역 응답이 도착했어요. 다시 번역해주세요.');
  }
  return { ...request, model, text: validateTopicTranslationText(text, request.target) };
}
