/*
 * Has the phone's model write titles and descriptions, for the scenes of a ranking or for an
 * upload. Both ways check the request first, then build a prompt whose system text is a function
 * with room for a correction, and ask the model inside runTask, which hands over the bridge. The
 * callback given to askModel reads, cleans and checks a reply, and throws when the reply can't be
 * used. Upload texts for English or Japanese are translated before the prompt is built.
 */
import type { OnDeviceLlmPlugin } from '../../bridge/plugins';
import type { RankingCopyRow, RankingCopyScene, UploadCopy, UploadCopySource } from '../../model/planning';
import type { TranslationTarget } from '../../model/translation';
import { isAbort } from '../../shared/abort';
import { hangul, japaneseScript, kana } from '../../shared/script-classes';
import { cutText, isRecord } from '../../shared/text';
import { ONDEVICE_LLM_MODEL } from '../contracts/planner-routing';
import { validateRankingCopy, validateRankingCopyInput } from '../contracts/ranking-copy-check';
import { trimmedText } from '../contracts/untrusted-text';
import {
  stripAiPrefix,
  uploadLanguage,
  validateUploadCopy,
  validateUploadCopyInput,
  validateUploadCopyLanguage,
} from '../contracts/upload-copy-check';
import { cleanKorean, normalizeKoreanRankingTitle } from './korean-slips';
import {
  askModel,
  type DeviceTaskOptions,
  promptOf,
  recordIn,
  runTask,
  SCRIPT_RULES,
  TARGET_NAMES,
} from './ondevice-runtime';
import { translateSingleCueOnDevice } from './ondevice-translate';

/** A title and a description for each row, in their order. */
export async function recommendRankingCopyWithOnDevice(
  rows: RankingCopyRow[],
  language: TranslationTarget,
  options: DeviceTaskOptions = {},
): Promise<RankingCopyScene[]> {
  const requestId = crypto.randomUUID();
  const request = validateRankingCopyInput({ rows, language, requestId });
  const ranks = request.rows.map(({ rank }) => rank).join(', ');
  // The token limit grows with the rows and stops at 1024: 3 rows get 180 + 420 = 600, and 7 rows
  // would need 1160 but get 1024.
  const prompt = {
    requestId: `${requestId}-`,
    system: (correction?: string) => rankingPrompt(language, ranks, correction),
    user: JSON.stringify({ language, rows: request.rows }),
    maxTokens: Math.min(1024, 180 + 140 * request.rows.length),
    wanted:
      'Return valid JSON {"scenes":[{"rank":1,"title":"...","description":"..."}]} matching every requested rank in the target language only.',
    failure: 'AI 제목·설명 형식을 확인하지 못했어요.',
    signal: options.signal,
    onProgress: options.onProgress,
  };
  return runTask(options, bridge =>
    askModel(bridge, prompt, reply => {
      const { scenes: written } = recordIn(reply);
      // A value that is no list becomes undefined instead of failing here, so that
      // validateRankingCopy judges it like other faults.
      const scenes = Array.isArray(written) ? written.map(scene => cleanScene(scene, language)) : undefined;
      // Model and language are filled in here, as the model is only asked for scenes.
      return validateRankingCopy({ model: ONDEVICE_LLM_MODEL, language, scenes }, request);
    }),
  );
}

function rankingPrompt(language: TranslationTarget, ranks: string, correction?: string): string {
  const form = '{"scenes":[{"rank":1,"title":"...","description":"..."}]}';
  if (language === 'ko') {
    return promptOf(
      '각 항목의 sourceTitle과 sourceText 사실만 바탕으로 자연스러운 한국어 랭킹 쇼츠 장면 제목(title, 22자 이내 명사형)과 한 줄 설명(description, 60자 이내 완결 문장)을 작성하세요.',
      SCRIPT_RULES.ko,
      `어색한 중첩 수식어나 번역투 비문을 피하고 주어·서술어 호응을 자연스럽게 맞추세요. 요청된 순위 [${ranks}]를 빠짐없이 반환하세요.`,
      correction && `수정사항: ${correction}`,
      `순수 JSON만 출력: ${form}`,
    );
  }
  return promptOf(
    `You write short ranking video scene titles (<=32 chars) and descriptions (<=80 chars) in ${TARGET_NAMES[language]} based strictly on each item's sourceTitle/sourceText.`,
    SCRIPT_RULES[language],
    `Return exact ranks [${ranks}].`,
    correction && `Correction: ${correction}`,
    `Reply ONLY with JSON: ${form}`,
  );
}

/**
 * Never fails: a scene that is no record gets the rank NaN and empty texts, which are left to
 * validateRankingCopy. A rank written as "2" becomes 2. The cuts at 60 and 180 characters are
 * looser than the lengths that the prompts ask for.
 */
function cleanScene(scene: unknown, language: TranslationTarget): RankingCopyScene {
  const { rank, title, description } = isRecord(scene) ? scene : {};
  const written = trimmedText(title);
  return {
    rank: Number(rank),
    title: language === 'ko' ? normalizeKoreanRankingTitle(written) : cutText(written, 60),
    description: cutText(trimmedText(description).replaceAll('현관로에서', '현관에서'), 180),
  };
}

interface DeviceUploadCopyOptions extends DeviceTaskOptions<{ phase: 'running'; message: string }> {
  /** The language of the copy; Korean when absent. */
  language?: TranslationTarget;
}

/** Has the phone's model write the title and description of an upload; `engine` names the model. */
export async function uploadCopyWithOnDevice(
  source: UploadCopySource,
  { bridge: given, signal, onProgress, language = 'ko' }: DeviceUploadCopyOptions = {},
): Promise<{ copy: UploadCopy; engine: string }> {
  const target = uploadLanguage(language);
  const requestId = crypto.randomUUID();
  // The new id comes last, so it replaces one that the source may carry.
  const request = validateUploadCopyInput({ ...source, requestId });
  const report = (message: string) => onProgress?.({ phase: 'running', message });
  const onDownload = ({ message }: { message: string }) => report(message);

  return runTask({ bridge: given, signal, onProgress: onDownload }, async bridge => {
    report('폰 AI가 업로드 제목·설명을 다듬고 있어요.');
    const said = request.segments.map(({ text }) => text).join(' ');
    // A headline that is nothing but a label, such as "AI 추천 2 ·", would be empty once stripped,
    // so it is kept as it was.
    const texts = { headline: stripAiPrefix(request.headline) || request.headline, transcript: cutText(said, 1800) };
    const translated =
      target === 'ko' ? texts : await inLanguage(bridge, texts, target, { signal, onProgress: report });
    // For Korean `translated` is the same object as `texts`, while inLanguage returns a new one.
    // The comparison thus tells whether translating may have replaced the message, which is then
    // shown again.
    if (translated !== texts) report('폰 AI가 업로드 제목·설명을 다듬고 있어요.');
    const prompt = {
      requestId: `${requestId}-`,
      system: (correction?: string) => uploadPrompts[target](correction),
      user: JSON.stringify({ language: target, ...translated }),
      maxTokens: 360,
      wanted: '줄바꿈이나 큰따옴표 없이 {"title":"...","description":"..."} JSON으로 다시 작성하세요.',
      signal,
    };
    const copy = await askModel(bridge, prompt, reply => uploadCopyIn(reply, target));
    return { copy, engine: ONDEVICE_LLM_MODEL };
  });
}

interface UploadTexts {
  headline: string;
  transcript: string;
}

/**
 * Kana is what marks a text as Japanese, so one in kanji alone, such as "東京旅行", counts as foreign
 * and is translated too.
 */
const isForeign: Readonly<Record<'en' | 'ja', (text: string) => boolean>> = {
  en: text => hangul.test(text) || japaneseScript.test(text),
  ja: text => hangul.test(text) || !kana.test(text),
};

/**
 * The texts in the target language: the model writes better in the language that it reads. What can't be translated
 * stays.
 */
async function inLanguage(
  bridge: OnDeviceLlmPlugin,
  texts: UploadTexts,
  target: 'en' | 'ja',
  options: { signal?: AbortSignal; onProgress(message: string): void },
): Promise<UploadTexts> {
  const total = texts.transcript ? 2 : 1;
  const translate = async (text: string, id: number) => {
    if (!text || !isForeign[target](text)) return text;
    // The translator takes a cue, so the text gets a nominal second of time. A translated
    // transcript therefore covers at most its first 420 characters, while one that needs no
    // translation keeps up to 1,800.
    const cue = { id, start: 0, end: 1, text: cutText(text, 420) };
    try {
      return await translateSingleCueOnDevice(bridge, cue, target, { ...options, index: id, total });
    } catch (error) {
      // A stop by the user must end the whole task; other failures fall back to the uncut
      // original.
      if (isAbort(error)) throw error;
      return text;
    }
  };
  // The second text waits for the first, so the model translates one at a time.
  return { headline: await translate(texts.headline, 0), transcript: await translate(texts.transcript, 1) };
}

const uploadForm = '{"title":"...","description":"..."}';

/**
 * The wording follows the checks in validateUploadCopyLanguage: three hashtags in the script of
 * the language, and no characters of the scripts that it refuses. The lengths asked for, 80 and
 * 300, stay well below the 100 and 5,000 that validateUploadCopy accepts.
 */
const uploadPrompts: Readonly<Record<TranslationTarget, (correction?: string) => string>> = {
  ko: correction =>
    promptOf(
      '주어진 쇼츠 제목과 대본 내용만 바탕으로 시청자의 시선을 끄는 후킹용 유튜브 쇼츠 업로드용 한국어 제목(80자 이내, "AI", "AI 추천", 번호 접두사 절대 포함 금지)과 설명(300자 이내, 줄바꿈·큰따옴표 없이 한 줄 요약 후 공백 뒤 #해시태그 3개)을 작성하세요.',
      '한자·일본어·영문 해시태그를 쓰지 말고 순수 한글만 사용하세요. headline은 실제 영상 주제이므로 인물·주제는 headline을 우선 따르세요.',
      'transcript는 자동 음성인식이라 오타가 많으니 headline과 맞지 않는 단어는 쓰지 마세요. headline과 대본에 없는 사실은 쓰지 마세요.',
      correction && `수정 요청: ${correction}`,
      `순수 JSON만 출력: ${uploadForm}`,
    ),
  en: correction =>
    promptOf(
      'Write a catchy, scroll-stopping YouTube Shorts hooking title (<=80 chars, never include "AI", "AI recommendation", or clip numbers) and description (<=300 chars: one concise sentence followed by a space and 3 English #hashtags, no newlines or double quotes inside values) in natural English ONLY based strictly on the given headline and transcript.',
      'Never output Korean, Chinese, or Japanese characters. Use only facts in headline/transcript.',
      correction && `Correction: ${correction}`,
      'Reply ONLY with valid JSON: {"title":"...","description":"... #tag1 #tag2 #tag3"}',
    ),
  ja: correction =>
    promptOf(
      '与えられたタイトルと字幕のみをもとに、思わず見たくなるYouTubeショート用の魅力的なフックタイトル（80文字以内、「AI」「AI推奨」「おすすめ番号」などの内部ラベルは絶対に入れない）と説明文（300文字以内：改行やダブルクォートなしの1文要約＋半角スペース＋日本語の#ハッシュタグ3個）を作成してください。韓国語（ハングル）は絶対に使わないでください。',
      correction && `修正: ${correction}`,
      '純粋なJSONのみ出力: {"title":"...","description":"... #タグ1 #タグ2 #タグ3"}',
    ),
};

/** Verbs that the model joins to "법" as they are, where Korean needs "바르는 법". */
const brokenNoun = /(?:발라|타라|놓이|뛰기|접어|말라|삶아|닦아|돌려)법/;

function uploadCopyIn(reply: string, language: TranslationTarget): UploadCopy {
  const { title, description } = parseUploadCopyJson(reply);
  const plain = { title: stripAiPrefix(title), description: stripAiPrefix(description) };
  // Korean is normalized before the language check because the check counts hashtags: "#물 삶는법"
  // would be read as "#물", one character short of the two that a tag needs, but counts once
  // joined.
  const copy = validateUploadCopyLanguage(language === 'ko' ? normalizeUploadCopyFields(plain) : plain, language);
  if (language === 'ko' && brokenNoun.test(`${copy.title} ${copy.description}`)) {
    throw new Error('자연스러운 한국어 명사형(~바르는 법, ~관리법, ~사용법)으로 작성하세요.');
  }
  return validateUploadCopy(copy);
}

/**
 * The copy in a reply, also where the description has quotes that should have been escaped. Fails with what to write
 * instead.
 */
function parseUploadCopyJson(reply: string): UploadCopy {
  // The looser reading is tried only when no record could be read. A record that lacks a field
  // goes straight to the error.
  const { title, description } = readRecord(reply) ?? quotedFields(reply);
  if (typeof title === 'string' && typeof description === 'string') return { title, description };
  throw new Error(`JSON 형식으로 ${uploadForm}만 출력하세요.`);
}

function readRecord(reply: string): Record<string, unknown> | undefined {
  try {
    return recordIn(reply);
  } catch {
    return undefined;
  }
}

function quotedFields(reply: string): Partial<UploadCopy> {
  // Line breaks become blanks and the backticks of a closing code fence go, since the pattern
  // below needs the brace at the very end.
  const line = reply.replace(/\s+/g, ' ').replace(/\s*`*\s*$/, '');
  // The title stops at the first `","description":"`, while the description runs to the last quote
  // before the final brace. So `"description":"say "hi" now"}` gives `say "hi" now`.
  const fields = /"title"\s*:\s*"(.*?)"\s*,\s*"description"\s*:\s*"(.*)"\s*\}$/.exec(line);
  // Without a match both fields are undefined, which parseUploadCopyJson refuses.
  const [, title, description] = (fields ?? []).map(field => field.replaceAll('\\"', '"').trim());
  return { title, description };
}

/** The copy cleaned, with hashtags joined: they can't hold blanks, and "#물 삶는법" is meant to be one. */
function normalizeUploadCopyFields({ title, description }: UploadCopy): UploadCopy {
  // Joins a tag with one following word, and only when another tag or the end comes next: "#물 삶는법
  // #요리" becomes "#물삶는법 #요리". With two loose words after it a tag stays as it is. The lookahead
  // leaves the next "#" unread, so that tag can be joined as well.
  const joined = cleanKorean(description).replace(/#([가-힣0-9_]{1,12})\s+([가-힣0-9_]{1,12})(?=\s+#|\s*$)/g, '#$1$2');
  return { title: cleanKorean(title), description: joined };
}
