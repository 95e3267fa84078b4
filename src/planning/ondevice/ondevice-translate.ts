/*
 * Translates subtitle cues and search topics with the language model on the phone. Input is
 * validated first, then a task makes the model available and each text goes to askModel with a
 * prompt and a function that reads the reply. That function returns the finished text or throws a
 * Correction, whose first argument becomes the extra instruction of the next prompt and whose
 * second is the message for the user. Cues are translated one after another within a single task,
 * so results keep the order of the input and one failure ends the whole call.
 */
import type { OnDeviceLlmPlugin } from '../../bridge/plugins';
import {
  MAX_CUES,
  MAX_REQUEST_LENGTH,
  type TranslationCue,
  validateTranslationInput,
  validateTranslations,
} from '../../language/subtitle-translation-data';
import { topicTranslationResult, validateTopicTranslationInput } from '../../language/topic-translation';
import { keepsWarning } from '../../language/translation-meaning';
import { translationTermHints } from '../../language/translation-terms';
import type { ModelDownloadProgress } from '../../model/planning';
import type { TimedText, TopicTranslation, TranslateOptions, TranslationTarget } from '../../model/translation';
import { hangul, japaneseScript } from '../../shared/script-classes';
import { cutText, oneLine } from '../../shared/text';
import { ONDEVICE_LLM_MODEL } from '../contracts/planner-routing';
import { trimmedText } from '../contracts/untrusted-text';
import { cleanKorean } from './korean-slips';
import {
  askModel,
  Correction,
  type DeviceTaskOptions,
  promptOf,
  recordIn,
  runTask,
  TARGET_NAMES,
  UnusableReply,
} from './ondevice-runtime';

const WANTED = 'Return valid JSON {"text":"..."} in the target language only.';

/**
 * The rule stands in the prompt from the start. The texts in foreign and prohibition are sent only
 * as corrections, after a reply with the wrong script or a lost prohibition.
 */
interface TargetRules {
  rule: string;
  isForeign(text: string): boolean;
  foreign: string;
  prohibition: string;
}

/**
 * Without the g flag, test() keeps no position between calls, so the constant can be shared by all
 * targets.
 */
const otherScript = /[\p{Script=Arabic}\p{Script=Cyrillic}]/u;

/**
 * None of these checks looks for Latin letters, so a name such as "LED" passes them in Korean and
 * Japanese.
 */
const rules: Readonly<Record<TranslationTarget, TargetRules>> = {
  ko: {
    rule: '한국어(한글)로만 번역하고 한자·일본어 가나·이모지를 쓰지 마세요.',
    isForeign: text => japaneseScript.test(text) || otherScript.test(text),
    foreign: '한자·일본어 가나·외국 문자를 절대 쓰지 말고 순수 한글로만 다시 번역하세요.',
    prohibition: '원문의 금지(~지 마세요 / ~않도록) 의미를 반드시 유지하여 한글로만 번역하세요.',
  },
  ja: {
    rule: '자연스러운 일본어(히라가나·가타카나·일본 한자)로만 번역하고 한글·중국어식 표현·이모지를 쓰지 마세요.',
    isForeign: text => hangul.test(text) || otherScript.test(text),
    foreign: 'ハングルを使わず自然な日本語のみで翻訳してください。',
    prohibition: '原文の禁止表現（「〜ないでください」）を正確に保って自然な日本語で翻訳してください。',
  },
  en: {
    rule: '자연스러운 영어(English)로만 번역하고 한글·한자·가나·이모지를 쓰지 마세요.',
    isForeign: text => hangul.test(text) || japaneseScript.test(text) || otherScript.test(text),
    foreign: 'Translate using natural English ASCII letters only.',
    prohibition: 'Preserve the negative/prohibition meaning (do not / avoid / so it does not).',
  },
};

/**
 * Has the phone's model translate each cue. There may be any number: they reach the check of a request 24 at a time.
 */
export async function translateWithOnDevice(
  cues: TimedText[],
  { target = 'ko', bridge: given, signal, onProgress }: TranslateOptions & Pick<DeviceTaskOptions, 'bridge'> = {},
): Promise<string[]> {
  // This runs before the task, so bad input fails without touching the model. Ids start again at 0
  // in each request, which is why progress and errors below count by position in the flattened
  // list.
  const checked = requestsOf(cues).flatMap(
    request => validateTranslationInput({ cues: request, target, requestId: crypto.randomUUID() }).cues,
  );
  const total = checked.length;
  const onDownload = ({ message }: ModelDownloadProgress) => onProgress?.(message);
  return runTask({ bridge: given, signal, onProgress: onDownload }, async bridge => {
    const texts: string[] = [];
    // Each cue is awaited before the next is sent; the message therefore names the cue about to be
    // translated.
    for (const [index, cue] of checked.entries()) {
      onProgress?.(`폰 AI 제목·자막 번역 중 · ${index + 1} / ${total}`);
      texts.push(await translateSingleCueOnDevice(bridge, cue, target, { signal, onProgress, index, total }));
    }
    return texts;
  });
}

/**
 * Fills each request until the next cue would exceed the number or the total length allowed. With
 * 24 cues as the limit, 30 short ones become 24 and 6.
 */
function requestsOf(cues: TimedText[]): TranslationCue[][] {
  const requests: TranslationCue[][] = [];
  let request: TranslationCue[] = [];
  let length = 0;
  for (const { start: from, end: to, text } of cues) {
    if (request.length === MAX_CUES || length + text.length > MAX_REQUEST_LENGTH) {
      requests.push(request);
      request = [];
      length = 0;
    }
    // Unusable times are replaced, since only the text goes to the model. A cue from 5 to 5 ends
    // at 5.1, and one without finite times runs from 0 to 1.
    const start = Number.isFinite(from) ? from : 0;
    const end = Math.max(start + 0.1, Number.isFinite(to) ? to : 1);
    request.push({ id: request.length, start, end, text });
    length += text.length;
  }
  // The last request is added even when empty, so an empty list is still judged by the input
  // check.
  return [...requests, request];
}

/**
 * The index counts from 0 and is shown plus one; without these values the messages say 1 / 1.
 */
interface CueTranslationOptions extends Omit<TranslateOptions, 'target'> {
  index?: number;
  total?: number;
}

/** Translates one cue, inside a task that has the model ready. */
export async function translateSingleCueOnDevice(
  bridge: OnDeviceLlmPlugin,
  cue: TranslationCue,
  target: TranslationTarget,
  options: CueTranslationOptions = {},
): Promise<string> {
  // "AI 추천 3 · 여름" gives the number 3 and the rest "여름"; the s flag lets the rest span line
  // breaks. Korean targets skip this and keep the label as part of the text.
  const [, number, rest] = (target !== 'ko' && /^AI 추천\s+(\d+)\s*·\s*(.+)$/s.exec(cue.text)) || [];
  if (rest) {
    const label = target === 'ja' ? 'AI推奨' : 'AI recommendation';
    // The rest is shorter than the text, so the recursion ends. The options go along, which keeps
    // the cue's number in an error.
    const translation = await translateSingleCueOnDevice(bridge, { ...cue, id: 0, text: rest }, target, options);
    // The joined line is checked again under the id of the full cue, because the inner check saw
    // only the rest.
    return checkedTranslation(`${label} ${number} · ${translation}`, cue, target);
  }

  const { signal, onProgress, index = 0, total = 1 } = options;
  const prompt = {
    requestId: `tr-${crypto.randomUUID().slice(0, 24)}-`,
    // A function, because the prompt is built again when there is a correction.
    system: (correction?: string) => fragmentPrompt(cue.text, target, rules[target].rule, correction),
    user: cue.text,
    maxTokens: Math.min(512, Math.max(128, 4 * cue.text.length)),
    wanted: WANTED,
    failure: '번역 JSON 형식을 확인하지 못했어요.',
    signal,
    onProgress: ({ phase }: { phase?: string }) =>
      onProgress?.(`폰 AI 번역 중 · ${index + 1} / ${total}${phase === 'loading' ? ' (모델 준비 중)' : ''}`),
  };
  try {
    return await askModel(bridge, prompt, reply => translationIn(reply, cue, target));
  } catch (error) {
    // Only unusable replies get the cue's number. Other errors pass unchanged, so a stop is still
    // recognisable as an AbortError.
    if (!(error instanceof UnusableReply)) throw error;
    throw new Error(`${index + 1}번 문구 번역 실패: ${error.message}`, { cause: error });
  }
}

/**
 * Absent corrections and term hints are passed as undefined, so promptOf must cope with gaps.
 * Topics use this prompt too, but only for their correction.
 */
function fragmentPrompt(source: string, target: TranslationTarget, rule: string, correction?: string): string {
  return promptOf(
    `Translate the user's subtitle/title fragment accurately into ${TARGET_NAMES[target]}.`,
    rule,
    'Do not add explanations, hashtags, or emojis. Preserve numbers and negations.',
    terminology(source, target),
    correction && `Correction: ${correction}`,
    'Reply ONLY with JSON: {"text":"..."}',
  );
}

function terminology(source: string, target: TranslationTarget): string | undefined {
  const hints = translationTermHints(source, target).map(({ label, forms }) => `${label} -> ${forms.join('/')}`);
  return hints.length ? `Terminology: ${hints.join('; ')}.` : undefined;
}

function translationIn(reply: string, cue: TranslationCue, target: TranslationTarget): string {
  const { text: written } = recordIn(reply);
  // Valid JSON may still hold a list, a number or null here, and these must not be turned into
  // text.
  if (typeof written !== 'string') throw new Error('번역 JSON 형식을 확인하지 못했어요.');
  // Korean is cleaned before the script check, so a repairable slip such as "3일后" does not cost
  // another request.
  const text = target === 'ko' ? withoutLatinDoubles(written) : written.trim();
  const { isForeign, foreign, prohibition } = rules[target];
  if (isForeign(text)) throw new Correction(foreign, '다른 언어가 섞인 번역이 왔어요. 다시 번역해주세요.');
  // Meaning is judged after script, so a reply that fails both is corrected for its script.
  if (!keepsWarning(cue.text, text, target)) {
    throw new Correction(prohibition, '하지 말라는 뜻이 번역에서 빠졌어요. 다시 번역해주세요.');
  }
  return checkedTranslation(text, cue, target);
}

/** The text without a Latin double beside its Korean word: "Serum(세럼)을" and "세럼(Serum)을" say one thing twice. */
function withoutLatinDoubles(text: string): string {
  // The first pattern keeps the Korean inside the brackets, the second drops Latin inside them.
  // Digits are not matched, so "B5(비타민)" stays as it is.
  const hangulOnly = text
    .replace(/[A-Za-z][A-Za-z\s'-]*\(([가-힣][가-힣\s]*)\)/g, '$1')
    .replace(/\([A-Za-z][A-Za-z\s'-]*\)/g, '');
  return cleanKorean(hangulOnly);
}

/**
 * Puts one text through the check for lists of translations, paired with its cue by id.
 */
function checkedTranslation(text: string, cue: TranslationCue, target: TranslationTarget): string {
  const [translation] = validateTranslations({ translations: [{ id: cue.id, text }] }, [cue], target);
  return translation?.text ?? '';
}

/**
 * Korean is stricter here than for cues: two lowercase Latin letters in a row are foreign, so
 * "camping" is refused while "TV" passes. There is no prohibition text because topics are not
 * checked for warnings.
 */
const topicRules: Readonly<Record<TranslationTarget, Omit<TargetRules, 'prohibition'>>> = {
  ko: {
    rule: '한국어(한글)로만 작성하고 한자·가나·이모지를 쓰지 마세요.',
    isForeign: text => japaneseScript.test(text) || otherScript.test(text) || /[a-z]{2}/.test(text),
    foreign: '영어·한자를 남기지 말고 모든 단어를 자연스러운 한국어(한글) 키워드로만 번역하세요.',
  },
  ja: {
    rule: '자연스러운 일본어(히라가나·가타카나·일본 한자)로만 작성하고 한글·이모지를 쓰지 마세요.',
    isForeign: text => hangul.test(text),
    foreign: 'ハングルを残さず日本語の検索キーワードのみで作成してください。',
  },
  en: {
    rule: '자연스러운 영어(English)로만 작성하고 한글·한자·가나·이모지를 쓰지 마세요.',
    isForeign: text => hangul.test(text) || japaneseScript.test(text),
    foreign: 'Use natural English keywords only without Korean or CJK characters.',
  },
};

/**
 * The first prompt states this limit in words, so the two have to change together.
 */
const MAX_TOPIC_TRANSLATION = 60;
const UNREADABLE_TOPIC = '주제 번역 결과를 확인하지 못했어요. 다시 번역해주세요.';

/** Has the phone's model translate a topic into short keywords to search for. */
export async function translateTopicWithOnDevice(
  topic: string,
  target: TranslationTarget,
  options: DeviceTaskOptions<ModelDownloadProgress> = {},
): Promise<TopicTranslation> {
  const requestId = crypto.randomUUID();
  const request = validateTopicTranslationInput({ topic, target, requestId });
  const { rule, isForeign, foreign } = topicRules[target];
  const firstPrompt = promptOf(
    `Translate this short video search topic into natural ${TARGET_NAMES[target]} keywords only (under 60 characters, single line, no quotes or emojis).`,
    rule,
    terminology(request.topic, target),
    'Reply ONLY with JSON: {"text":"..."}',
  );
  const prompt = {
    requestId: `${requestId}-`,
    // The first try asks for short keywords; a correction switches to the general fragment prompt
    // with the topic's rule.
    system: (correction?: string) =>
      correction ? fragmentPrompt(request.topic, target, rule, correction) : firstPrompt,
    user: request.topic,
    maxTokens: 128,
    wanted: WANTED,
    failure: UNREADABLE_TOPIC,
    signal: options.signal,
  };
  return runTask(options, bridge =>
    askModel(bridge, prompt, reply => {
      // Quotes go first and closing punctuation next, so that neither uses up the 60 characters.
      // An emptied or foreign text is left to the checks below.
      const keywords = oneLine(trimmedText(recordIn(reply).text).replace(/["'`]/g, ''));
      const text = cutText(keywords.replace(/[。.!?]+$/, ''), MAX_TOPIC_TRANSLATION);
      if (isForeign(text)) throw new Correction(foreign, UNREADABLE_TOPIC);
      return topicTranslationResult({ model: ONDEVICE_LLM_MODEL, topic: request.topic, target, text }, request);
    }),
  );
}
