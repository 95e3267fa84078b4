/*
 * Turns speech, titles or several selected clips into one short line for the video, a top headline
 * or a bottom commentary. Both exported recommend functions first reduce their request to a common
 * source, then build a prompt and hand the model's reply to a check callback that returns a clean
 * line or throws an instruction in words. If the model ends with an UnusableReply, the rule-based
 * builder writes the line from the same source instead. The sanitizers are pure and share one
 * acceptance test, in which an empty string stands for "not usable".
 */
import { buildReinterpretationNote } from '../../copy/commentary';
import { cleanSubtitleCueText, isTransitionOrDanglingCommentary, letterCount, normCompare } from '../../copy/cue-text';
import { buildRecommendationHeadline } from '../../copy/headline';
import { isTranslationTarget } from '../../language/language-policy';
import type { CommentaryOptions, CopyItem, HeadlineOptions, RecommendationCue } from '../../model/recommendation';
import type { TranslationTarget } from '../../model/translation';
import { japaneseScript, latinLetter } from '../../shared/script-classes';
import { cutText, oneLine, shortened } from '../../shared/text';
import { trimmedText } from '../contracts/untrusted-text';
import { normalizeKoreanRankingTitle } from './korean-slips';
import {
  askModel,
  type DeviceTaskOptions,
  type Prompt,
  promptOf,
  recordIn,
  runTask,
  SCRIPT_RULES,
  TARGET_NAMES,
  UnusableReply,
} from './ondevice-runtime';

// Headlines and commentary by the phone's language model.

interface HeadlineRequest extends Pick<HeadlineOptions, 'cues' | 'items' | 'previousHeadline' | 'cycleIndex'> {
  /**
   * Stands in for the title when sourceTitle is empty; it also goes to the model under the key
   * sourceTitle.
   */
  currentHeadline?: string;
  sourceTitle?: string;
  sourceText?: string;
}

interface CommentaryRequest
  extends Pick<CommentaryOptions, 'headline' | 'cues' | 'items' | 'previousNote' | 'cycleIndex'> {
  sourceText?: string;
}

/**
 * The trailing + strips labels that are stacked: "✨ AI 추천 2: 제목 - 겨울 코트" becomes "겨울 코트". A
 * separator (·, : or -) must follow the label, so a headline that merely begins with 추천 keeps that
 * word.
 */
const headlineLabel =
  /^(?:✨\s*)?(?:(?:폰\s*)?AI\s*)?(?:(?:추천\s*\d*|상단\s*제목|추천\s*제목|제목\s*추천|재추천(?:\s*제목)?|제목)\s*[·:-]\s*)+/i;
/**
 * Unlike the headline pattern, this one has no repetition, so it removes a single label from the
 * start.
 */
const commentaryLabel =
  /^(?:✨\s*)?(?:AI\s*)?(?:추천\s*문구|재추천(?:\s*문구)?|하단\s*해설|재해석(?:\s*코멘트)?|한\s*줄\s*요약)\s*[·:-]\s*/i;

/** A model's headline, the studio server's too, in at most 40 characters; empty when nothing of it can be used. */
export function sanitizeRecommendedHeadline(text: string, previousHeadline = ''): string {
  // The label goes before the quotes, and its pattern is anchored to the start, so a label inside
  // quotation marks stays. The closing set includes full stops, so a headline loses its final
  // period while "!" and "?" survive.
  const headline = oneLine(text.trim().replace(headlineLabel, '')).replace(/^["'「『【[]+|["'」』】\]。.]+$/g, '');
  return usableLine(headline, previousHeadline, 3, 40);
}

/** A model's commentary in at most 64 characters; empty when nothing of it can be used. */
export function sanitizeRecommendedCommentary(text: string, headline = ''): string {
  // Full stops are missing from the closing set here on purpose of form: a commentary is a whole
  // sentence and keeps its period.
  const commentary = oneLine(text.trim().replace(commentaryLabel, '')).replace(/^["'「『]+|["'」』]+$/g, '');
  return usableLine(commentary, headline, 6, 64);
}

/**
 * Accepts or refuses a line. Too few letters, a match with the taken text or a transition phrase
 * gives an empty string, but excess length does not: such a line is shortened. The comparison with
 * the taken text sees the line at its full length, before that cut.
 */
function usableLine(text: string, taken: string, leastLetters: number, maxLength: number): string {
  const line = text.trim();
  // An empty taken text switches the comparison off, which is how callers say that there is
  // nothing to avoid.
  const isTaken = taken && normCompare(line) === normCompare(taken);
  if (letterCount(line) < leastLetters || isTaken || isTransitionOrDanglingCommentary(line)) return '';
  return shortened(line, maxLength);
}

interface Segment {
  /** The segment's number, from 1. */
  index: number;
  /**
   * At most 80 characters; may be empty when the segment has text.
   */
  headline: string;
  text: string;
}

interface Source {
  /** The segments of a combined short; empty when the line is for one clip. */
  segments: Segment[];
  /**
   * What the model reads as sourceText, cut to 1100 characters. With segments it is their joined
   * form, otherwise the clip's own speech.
   */
  text: string;
}

/**
 * Numbers are given before empty items are filtered out, so they still match the item's place:
 * with three items and an empty second, the segments are 1 and 3. If fewer than two remain, the
 * request counts as a single clip and its own cues or sourceText are used.
 */
function sourceOf({ cues, items = [], sourceText }: HeadlineRequest | CommentaryRequest): Source {
  const all = items.length > 1 ? items.map(segmentOf).filter(({ headline, text }) => headline || text) : [];
  const segments = all.length > 1 ? all : [];
  // The joined form can exceed the limit: three segments with 420 characters of text each make
  // over 1260, so the end of the last one is cut here. The segments array is returned without that
  // cut and carries its text in full to the prompt.
  const said = segments.length
    ? segments.map(({ index, headline, text }) => `[추천${index}] ${headline && `${headline} - `}${text}`).join(' / ')
    : usableSpeech(cues) || cleanSubtitleCueText(sourceText);
  return { segments, text: cutText(said, 1100) };
}

/**
 * Cues win over the plain texts, because they can be filtered line by line. Of sourceText,
 * transcript and summary the first non-empty one is taken whole, even if cleaning then leaves
 * nothing of it.
 */
function segmentOf({ headline = '', cues, sourceText, transcript, summary }: CopyItem, position: number): Segment {
  const text = usableSpeech(cues) || cleanSubtitleCueText(sourceText || transcript || summary);
  return { index: position + 1, headline: cutText(headline, 80), text: cutText(text, 420) };
}

/**
 * Missing cues, or cues that are all transitions, give an empty string, and callers rely on that
 * being falsy to move on to their next source.
 */
function usableSpeech(cues: RecommendationCue[] = []): string {
  return cues
    .map(({ text }) => cleanSubtitleCueText(text))
    .filter(line => !isTransitionOrDanglingCommentary(line))
    .join(' ');
}

/**
 * The English entry must come after the spread, or the shared rule would replace it.
 */
const scriptRules: Readonly<Record<TranslationTarget, string>> = {
  ...SCRIPT_RULES,
  en: 'Write in natural English only without Korean, Hanzi, Kana, or emojis.',
};

/**
 * One matching character anywhere is enough to refuse the whole line. It is applied when the
 * target is Korean.
 */
const isNotKorean = (text: string): boolean => latinLetter.test(text) || japaneseScript.test(text);

/** A headline for the top of the frame. Where the model finds nothing usable, the one written by rule. */
export async function recommendHeadlineWithOnDevice(
  request: HeadlineRequest,
  language: TranslationTarget = 'ko',
  options: DeviceTaskOptions = {},
): Promise<string> {
  const { currentHeadline = '', sourceTitle = '', sourceText = '', previousHeadline = '' } = request;
  const { cues, items, cycleIndex } = request;
  const source = sourceOf(request);
  // A title alone is enough to go on; the request fails when there is neither a title nor any
  // usable speech.
  const title = sourceTitle || currentHeadline;
  if (!source.text && !title) throw new Error('제목을 추천할 대사나 원문이 아직 없어요.');

  // A language that is not a translation target falls back to Korean, which also switches on the
  // Korean-only checks below.
  const target = isTranslationTarget(language) ? language : 'ko';
  const wanted = '직전 제목과 겹치지 않는 8~28자 내외 상단 제목을 {"headline":"..."} JSON으로 반환하세요.';
  const prompt: Prompt = {
    requestId: `headline-${crypto.randomUUID().slice(0, 24)}-`,
    // Built by a function because the correction differs between attempts. A segment count of 0 is
    // falsy and so leaves out the rule about combined clips.
    system: correction => headlinePrompt(target, source.segments.length, previousHeadline, correction),
    user: userPrompt({ sourceTitle: title }, source),
    maxTokens: 140,
    wanted,
  };
  const written = await writeLine(options, prompt, (reply, attempt) => {
    const raw = textIn(reply, 'headline', 'title', 'text');
    // Repeating the previous headline is refused on the first attempt alone. Later attempts pass
    // an empty string, so a repeated line is then accepted rather than lost.
    const previous = attempt === 1 ? previousHeadline : '';
    const line = sanitizeRecommendedHeadline(target === 'ko' ? normalizeKoreanRankingTitle(raw) : raw, previous);
    if (!line) throw new Error(wanted);
    // Tested after sanitizing, since a label may hold Latin letters: "AI 추천: 겨울 코트" has become "겨울
    // 코트" by now and passes.
    if (target === 'ko' && isNotKorean(line)) {
      throw new Error('영문·한자·일본어 없이 순수 한글과 숫자로만 자연스러운 상단 제목을 작성하세요.');
    }
    return line;
  });
  // The raw sourceText comes into play when cleaning left no speech. The previous headline and the
  // cycle index go along, as the rule-based builder has not seen the prompt.
  const headline =
    written ||
    buildRecommendationHeadline(source.text || sourceText, title, { cues, items, previousHeadline, cycleIndex });
  if (!headline) throw new Error('대사에서 추천 제목을 만들지 못했어요.');
  return headline;
}

/** A sentence for the bottom of the frame. Where the model finds nothing usable, the one written by rule. */
export async function recommendCommentaryWithOnDevice(
  request: CommentaryRequest,
  language: TranslationTarget = 'ko',
  options: DeviceTaskOptions = {},
): Promise<string> {
  const { headline = '', sourceText = '', previousNote = '', cues, items, cycleIndex } = request;
  const source = sourceOf(request);
  // A headline without speech is enough here, as the prompt can be built on it.
  if (!source.text && !headline) throw new Error('추천문구를 만들 대사가 아직 없어요.');

  const target = isTranslationTarget(language) ? language : 'ko';
  const wanted =
    '전환 멘트나 제목 반복 없이 16~58자 완결형 추천문구 한 문장을 {"commentary":"..."} JSON으로 반환하세요.';
  const prompt: Prompt = {
    requestId: `commentary-${crypto.randomUUID().slice(0, 24)}-`,
    system: correction => commentaryPrompt(target, source.segments.length, previousNote, correction),
    user: userPrompt({ headline }, source),
    maxTokens: 180,
    wanted,
  };
  const written = await writeLine(options, prompt, (reply, attempt) => {
    // The headline is passed as the taken text, so a commentary that merely repeats it is refused
    // on every attempt.
    const line = sanitizeRecommendedCommentary(textIn(reply, 'commentary', 'description', 'text'), headline);
    if (!line) throw new Error(wanted);
    if (target === 'ko' && isNotKorean(line)) {
      throw new Error('영문·한자·일본어 없이 순수 한글과 숫자로만 완결된 한 문장을 작성하세요.');
    }
    // Likeness to the previous note is a softer rule than likeness to the headline: it counts on
    // the first attempt and is waived afterwards.
    if (attempt === 1 && previousNote && normCompare(line) === normCompare(previousNote)) {
      throw new Error('직전 문구와 겹치지 않는 새로운 표현의 완결형 한 문장을 반환하세요.');
    }
    return line;
  });
  const transcript = source.text || sourceText;
  const note = written || buildReinterpretationNote({ cues, transcript, headline, items, previousNote, cycleIndex });
  if (!note) throw new Error('대사에서 추천문구를 만들지 못했어요.');
  return note;
}

/** The first of these fields that holds a text: models name theirs as they like. */
function textIn(reply: string, ...fields: string[]): string {
  const record = recordIn(reply);
  // Fields are tried in the order given, so {"title":"겨울 코트"} serves as a headline when "headline"
  // is missing or blank. With no match the result is empty, which the sanitizers turn into a
  // refusal.
  return fields.map(field => trimmedText(record[field])).find(Boolean) ?? '';
}

/** Has the model write one line; nothing when no reply can be used. */
async function writeLine(
  options: DeviceTaskOptions,
  prompt: Prompt,
  check: (reply: string, attempt: number) => string,
): Promise<string | undefined> {
  const { signal, onProgress } = options;
  try {
    return await runTask(options, bridge => askModel(bridge, { ...prompt, signal, onProgress }, check));
  } catch (error) {
    // This one error means that the model answered badly, and undefined sends the caller to the
    // rule-based text. Other errors pass through, so they are not hidden behind a fallback line.
    if (error instanceof UnusableReply) return undefined;
    throw error;
  }
}

/**
 * Title values are cut to 120 characters. The segments key is absent for a single clip, because
 * spreading the number 0 adds nothing to the object.
 */
function userPrompt(title: Record<string, string>, { segments, text }: Source): string {
  const titles = Object.entries(title).map(([key, value]) => [key, cutText(value, 120)]);
  return JSON.stringify({ ...Object.fromEntries(titles), ...(segments.length && { segments }), sourceText: text });
}

function headlinePrompt(target: TranslationTarget, segments: number, previous: string, correction?: string): string {
  const rule = scriptRules[target];
  const before = cutText(previous, 50);
  // Korean has its own prompt, written in Korean; the other targets share the English one below,
  // which names the language to write in. The requested 28 characters lie well under the 40 at
  // which the sanitizer shortens.
  if (target === 'ko') {
    return promptOf(
      '주어진 원본 제목(sourceTitle)과 대본(sourceText) 사실만 바탕으로 세로 쇼츠 영상 상단에 크게 표시할 핵심 후킹 제목(8~28자 내외 명사구 또는 임팩트 있는 짧은 문구)을 작성하세요.',
      segments &&
        `선택된 ${segments}개 추천 구간(segments)의 핵심 아이템·소재를 아우르는 합본 상단 제목(8~28자 내외 명사구 또는 후킹 한 줄)으로 작성하세요. 어느 한 구간만 편중하지 마세요.`,
      before && `직전 제목("${before}")과 단어 구성·관점을 다르게 새로운 상단 제목으로 재추천하세요.`,
      rule,
      '"AI", "추천", "재추천", 번호 접두사를 절대 넣지 마세요.',
      '"다음 아이템은", "소개해 보겠습니다" 같은 미완성 전환 멘트를 쓰지 마세요.',
      correction && `수정사항: ${correction}`,
      '순수 JSON만 출력: {"headline":"..."}',
    );
  }
  return promptOf(
    `Write one scroll-stopping top headline (<=38 chars) in ${TARGET_NAMES[target]} grounded strictly in sourceTitle and sourceText.`,
    segments && `Cover ALL ${segments} selected segments together in one concise top headline (<=36 chars).`,
    before && `Write a fresh headline different from "${before}".`,
    rule,
    'Never include "AI" prefixes or clip numbers.',
    correction && `Correction: ${correction}`,
    'Reply ONLY with JSON: {"headline":"..."}',
  );
}

function commentaryPrompt(target: TranslationTarget, segments: number, previous: string, correction?: string): string {
  const rule = scriptRules[target];
  // The previous note is quoted at up to 70 characters, more than the 64 a sanitized commentary
  // can have, so such a note appears whole.
  const before = cutText(previous, 70);
  if (target === 'ko') {
    return promptOf(
      '주어진 쇼츠 제목(headline)과 대본(sourceText) 사실만 바탕으로 영상 하단에 표시할 핵심 추천문구 한 문장(16~58자 완결형 문장)을 작성하세요.',
      segments &&
        `선택된 ${segments}개 추천 구간(segments)의 핵심 아이템·특징을 모두 아울러 재해석한 한 문장(18~58자 완결형 문장)으로 연결해 작성하세요. 어느 한 구간만 언급하지 마세요.`,
      before && `직전 문구("${before}")와 표현·문장을 다르게 새로 재추천하세요.`,
      rule,
      '"AI", "추천문구", "재추천", 번호 접두사를 절대 넣지 마세요.',
      '"다음 아이템은", "이건데요", "소개해 보겠습니다" 같은 전환·미완성 멘트는 절대 쓰지 말고 실제 소개된 아이템·특징·포인트를 자연스럽게 요약하세요.',
      '제목을 그대로 반복하지 마세요.',
      correction && `수정사항: ${correction}`,
      '순수 JSON만 출력: {"commentary":"..."}',
    );
  }
  return promptOf(
    `Write one concise viewer-facing bottom commentary line (<=70 chars, complete sentence) in ${TARGET_NAMES[target]} grounded strictly in headline and sourceText.`,
    segments &&
      `Synthesize and reinterpret ALL ${segments} selected segments together into one cohesive sentence without focusing on only one segment.`,
    before && `Write a fresh phrasing different from "${before}".`,
    rule,
    'Never include "AI" prefixes or transition teasers, and do not repeat headline verbatim.',
    correction && `Correction: ${correction}`,
    'Reply ONLY with JSON: {"commentary":"..."}',
  );
}
