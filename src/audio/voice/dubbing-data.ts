import { isTranslationTarget } from '../../language/language-policy';
import { validateTranslations } from '../../language/subtitle-translation-data';
import type { DubbingCue, DubbingCut, DubbingRequest, DubbingResult, TtsVoice, TtsVoiceId } from '../../model/sound';
import type { TranslationTarget } from '../../model/translation';
import { CodedError } from '../../shared/coded-error';
import { isRequestId } from '../../shared/request-id';
import { isRecord, isRecordOf, isTextUpTo } from '../../shared/text';
import { totalSeconds } from '../../timeline/kept-time';
import { fitsOneShort, HAIR, LONGEST_SECONDS } from '../../timeline/times';

// What all speech engines are asked and answer. Every check fails with the sentence of the first rule that is broken.

/** The model name that stands in every answer, whichever engine gave it, and in the key of every stored voice. */
export const TTS_MODEL = 'Qwen3-TTS-12Hz-1.7B-CustomVoice';
export const TTS_REVISION = '0c0e3051f131929182e2c023b9537f8b1c68adfe';
export const TTS_PROFILE = 'custom-voice-cpu-bf16-v1';

export const TTS_VOICES: readonly TtsVoice[] = [
  { id: 'Sohee', name: '소희 · 부드러운 여성', native: 'ko' },
  { id: 'Ono_Anna', name: '안나 · 경쾌한 여성', native: 'ja' },
  { id: 'Aiden', name: '에이든 · 또렷한 남성', native: 'en' },
  { id: 'Ryan', name: '라이언 · 활기찬 남성', native: 'en' },
];

export function defaultTtsVoice(language: string | undefined): TtsVoiceId {
  return TTS_VOICES.find(({ native }) => native === language)?.id ?? 'Aiden';
}

export function isTtsVoice(value: unknown): value is TtsVoiceId {
  return TTS_VOICES.some(({ id }) => id === value);
}

export const MAX_DUBBING_CUTS = 10;
const MAX_TEXTS = 32;
const MAX_TEXT_LENGTH = 1000;
const MAX_ALL_LENGTH = 3000;

export const wrongCuts = '음성을 넣을 구간을 확인해주세요.';
export const dubbingStopped = '음성 만들기를 중지했어요.';

export const isAtMost = (seconds: number, limit: number): boolean => seconds <= limit + HAIR;

/** A checked copy of a request for a voice, with its texts trimmed. Fails with a sentence. */
export function validateDubbingInput(value: unknown): DubbingRequest {
  if (!isRecordOf(value, 'requestId', 'language', 'speaker', 'profile', 'cuts')) {
    throw new Error('음성 요청에는 대본과 설정만 보낼 수 있어요.');
  }
  const { requestId, language, speaker, profile, cuts } = value;
  if (!isTranslationTarget(language) || !isTtsVoice(speaker) || profile !== TTS_PROFILE) {
    throw new Error('고정 음성과 언어 설정을 확인해주세요.');
  }
  if (requestId !== undefined && !isRequestId(requestId)) throw new Error('음성 요청 ID를 확인해주세요.');
  if (!Array.isArray(cuts) || !cuts.length || cuts.length > MAX_DUBBING_CUTS) throw new Error(wrongCuts);
  let until = 0;
  const checked = cuts.map(value => {
    const cut = validateCut(value, until);
    until = cut.end;
    return cut;
  });
  validateAmount(cuts);
  validateLanguage(checked, language);
  return { ...(requestId !== undefined && { requestId }), language, speaker, profile, cuts: checked };
}

/** A checked cut with its texts trimmed. `earliest` is the end of the cut before it. */
function validateCut(cut: unknown, earliest: number): DubbingCut {
  const { start, end, texts } = isRecordOf(cut, 'start', 'end', 'texts') ? cut : {};
  if (!isSeconds(start) || !isSeconds(end) || start < earliest || end <= start || !Array.isArray(texts)) {
    throw new Error('음성 구간이 잘못되었어요.');
  }
  if (!texts.every(isReadable)) throw new Error('읽을 대본을 확인해주세요.');
  return { start, end, texts: texts.map(text => text.trim()) };
}

const isSeconds = (value: unknown): value is number => Number.isFinite(value);

function isReadable(text: unknown): text is string {
  return isTextUpTo(MAX_TEXT_LENGTH, text) && ![...text].some(character => character <= '\b');
}

/** Fails when the cuts have no text, or too many seconds, texts or characters. White space around a text counts too. */
function validateAmount(cuts: DubbingCut[]): void {
  const texts = cuts.flatMap(cut => cut.texts);
  const length = texts.reduce((sum, text) => sum + text.length, 0);
  const isShort = fitsOneShort(totalSeconds(cuts)) && length <= MAX_ALL_LENGTH;
  if (isShort && texts.length >= 1 && texts.length <= MAX_TEXTS) return;
  throw new CodedError(`번역 음성은 ${LONGEST_SECONDS}초·32문장·3,000자 이내로 만들어주세요.`, 'voice');
}

/** Fails unless every text is written in the language: it must pass as its own translation. */
function validateLanguage(cuts: DubbingCut[], language: TranslationTarget): void {
  const translations = cuts.flatMap(({ texts }) => texts).map((text, id) => ({ id, text }));
  validateTranslations({ translations }, translations, language);
}

/** The checked reply of any engine. What it holds besides a result stays in it. */
export function validateDubbingResult(request: DubbingRequest, reply: unknown): DubbingResult {
  const { language, speaker, cuts } = request;
  const identity = { model: TTS_MODEL, revision: TTS_REVISION, profile: TTS_PROFILE, speaker, language };
  const { cues, duration, audioBase64, ...others } = isRecord(reply) ? reply : {};
  const isAnswer =
    Object.entries(identity).every(([key, value]) => others[key] === value) &&
    typeof audioBase64 === 'string' &&
    audioBase64.length >= 100 &&
    audioBase64.length <= 4_000_000;
  if (!isAnswer || !Array.isArray(cues)) throw new Error('번역 음성 응답을 확인하지 못했어요.');

  const texts = cuts.flatMap(cut => cut.texts);
  if (cues.length !== texts.length) throw new Error('번역 음성의 문장이 빠졌어요.');
  let until = Number.NEGATIVE_INFINITY;
  const areInTime = cues.every((cue: unknown, index): cue is DubbingCue => {
    if (!isCue(cue) || cue.text !== texts[index] || cue.start < until || cue.end <= cue.start) return false;
    until = cue.end;
    return cuts.some(({ start, end }) => isAtMost(start - cue.start, 0.001) && isAtMost(cue.end - end, 0.001));
  });
  if (!areInTime) throw new Error('번역 음성 시간표를 확인하지 못했어요.');
  if (!isSeconds(duration) || !isAtMost(Math.abs(duration - totalSeconds(cuts)), 0.02)) {
    throw new Error('번역 음성과 영상 길이가 달라요.');
  }
  return { ...others, ...identity, duration, cues, audioBase64 };
}

function isCue(value: unknown): value is DubbingCue {
  return isRecord(value) && isSeconds(value.start) && isSeconds(value.end);
}

/**
 * The key of a checked request. Stored voices are found by it, so its form never changes; the engine is no part of it.
 */
export function dubbingKey({ language, speaker, cuts }: DubbingRequest): string {
  return JSON.stringify({ model: TTS_MODEL, revision: TTS_REVISION, profile: TTS_PROFILE, language, speaker, cuts });
}
