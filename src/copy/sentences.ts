/** Speech as finished polite sentences, the ones that say most in front. */

import type { CopyItem, RecommendationCue } from '../model/recommendation';
import type { TranscriptSegment } from '../model/transcript';
import { cutText } from '../shared/text';
import {
  cleanSubtitleCueText,
  isDuplicateOfHeadline,
  isTransitionOrDanglingCommentary,
  letterCount,
  normCompare,
  piecesOf,
} from './cue-text';
import {
  countOf,
  filler,
  insightWords,
  isFinished,
  nonSpeech,
  numberWithUnit,
  outro,
  productWords,
} from './vocabulary';

type Speech = Pick<RecommendationCue, 'text' | 'hidden'>[];

/** Each replaced at the end of a sentence, in this order. */
const POLITE_ENDINGS: [ending: RegExp, polite: string][] = [
  [/잖아요?$/, '잖아요'],
  [/거든요?$/, '거든요'],
  [/더라고$/, '더라고요'],
  [/하고요$/, '해요'],
  [/이고요$/, '이에요'],
  [/있고요$/, '있어요'],
  [/없고요$/, '없어요'],
  [/좋고요$/, '좋아요'],
  [/많고요$/, '많아요'],
  [/작고요$/, '작아요'],
  [/크고요$/, '커요'],
  [/예쁘고요$/, '예뻐요'],
];

const LINKED_ENDINGS: [ending: RegExp, linked: string][] = [
  [/예요$/, '이고'],
  [/이에요$/, '이고'],
  [/해요$/, '하고'],
  [/있어요$/, '있고'],
  [/없어요$/, '없고'],
  [/좋아요$/, '좋고'],
  [/가벼워요$/, '가볍고'],
  [/예뻐요$/, '예쁘고'],
  [/편해요$/, '편하고'],
  [/거든요$/, '고'],
  [/잖아요$/, '고'],
  [/더라고요$/, '고'],
  [/습니다$/, '고'],
  [/입니다$/, '이고'],
];

const replaceEndings = (text: string, endings: [RegExp, string][]) =>
  endings.reduce((result, [ending, other]) => result.replace(ending, other), text);

/** What somebody said as one finished polite sentence; empty when nothing remains. */
export function polishCommentarySentence(said: string): string {
  let text = cleanSubtitleCueText(said);
  for (let rest = text; filler.test(rest); text = rest) {
    rest = rest.replace(filler, '').trim();
    if (letterCount(rest) < 6) break;
  }
  text = withoutOpening(text, /^[첫두세네]\s*번째(?:\s*(?:아이템|제품|물건|추천템|애정템|템))?[은는이가도]?\s+/);
  text = withoutOpening(text, /^(?:이거는|이건|요거는|요건|그거는|그건)\s+/)
    .replace(/\s(?:이거는|요거는)\s+(?=좀|되게|너무|진짜|완전)/g, ' ')
    .replace(/(^|[^가-힣])([가-힣]{1,4})\s+\2(?![가-힣])/g, '$1$2')
    .replace(/(?:[~ㅋㅎ]+|하하|허허|헤헤)\s*$/, '')
    .trim();

  const mark = /[?!]$/.exec(text)?.[0] ?? '';
  const stem = replaceEndings(politeStem(text.replace(/[.?!。！？\s]+$/, '')), POLITE_ENDINGS)
    .replace(/[,·~]+$/, '')
    .trim();
  return stem && stem + mark;
}

function withoutOpening(text: string, opening: RegExp): string {
  const rest = text.replace(opening, '');
  return letterCount(rest) >= 8 ? rest : text;
}

function politeStem(stem: string): string {
  if (stem.endsWith('거야')) return stem.replace(/야$/, '예요');
  if (/(?:아니|이)야$/.test(stem)) return stem.replace(/야$/, '에요');
  const last = /([가-힣])야$/.exec(stem)?.[1];
  const endsInVowel = last !== undefined && (last.charCodeAt(0) - 0xac00) % 28 === 0;
  return endsInVowel ? stem.replace(/야$/, '예요') : stem;
}

/** What a sentence is about, in a few words. */
export function compactTopicSnippet(text: string, maxLength = 22): string {
  const topic = cleanSubtitleCueText(text)
    .replace(/^(?:[첫두세]\s*번째|다음|그리고|그래서|근데|결국|실제로|진짜|정말|완전)\s+/, '')
    .replace(/[.?!…"')~。！？\s]+$/, '')
    .replace(
      /(?:인데요|은데요|는데요|건데요|거든요|잖아요|더라고요|답니다|랍니다|습니다|입니다|예요|이에요|네요|군요|어요|아요|해요|워요|져요|써요|죠|다)$/,
      '',
    )
    .replace(/(?:인데|은데|는데|건데|해서|아서|어서|이고|하고|있고|좋고)$/, '')
    .replace(/[,·\s]+$/, '')
    .trim();
  if (topic.length <= maxLength) return topic;
  const cut = cutText(topic, maxLength);
  const gap = cut.lastIndexOf(' ');
  return (gap >= Math.floor(maxLength / 2) ? cut.slice(0, gap) : cut).trim();
}

/** A sentence as the first half of a longer one. */
export function connectFirstClause(text: string, maxLength = 26): string {
  const sentence = polishCommentarySentence(text).replace(/[.?!。！？\s]+$/, '');
  const linked = replaceEndings(sentence, LINKED_ENDINGS);
  return linked === sentence || linked.length > maxLength ? compactTopicSnippet(sentence, maxLength) : linked;
}

/** Says something of its own: no outro, no teaser, no half sentence. */
export const isUsable = (text: string, letters: number): boolean =>
  letterCount(text) >= letters && !outro.test(text) && !isTransitionOrDanglingCommentary(text);

export interface RankedSpeech {
  /** Polished, best first, no two the same. */
  sentences: string[];
  /** The cleaned cues. */
  lines: string[];
  transcript: string;
}

/** `headline`: sentences that repeat it come last. */
export function rankCommentaryCandidates(
  cues: Speech = [],
  transcript: string | TranscriptSegment[] = '',
  headline = '',
): RankedSpeech {
  const lines = cues
    .filter(({ text, hidden }) => !hidden && text && !nonSpeech.test(text) && !outro.test(text))
    .map(cue => cleanSubtitleCueText(cue.text))
    .filter(Boolean);
  const fallback = textOf(transcript);
  const utterances = lines.length ? joinUtterances(lines) : [cleanSubtitleCueText(fallback)];
  const headlineKey = normCompare(headline);
  const candidates = utterances.flatMap(utterance => piecesOf(utterance)).flatMap(said => polished(said, headlineKey));

  const scores = new Map<string, { text: string; score: number }>();
  candidates.forEach((text, index) => {
    const key = normCompare(text);
    // What is said later weighs slightly more.
    const place = (1.2 * (index + 1)) / candidates.length;
    if (key && !scores.has(key)) scores.set(key, { text, score: worthOf(text, headlineKey) + place });
  });
  const sentences = [...scores.values()].sort((a, b) => b.score - a.score).map(({ text }) => text);
  return { sentences, lines, transcript: fallback };
}

function worthOf(text: string, headlineKey: string): number {
  return (
    (isDuplicateOfHeadline(text, headlineKey) ? -25 : 0) +
    2.2 * countOf(text, insightWords) +
    1.4 * Math.min(3, countOf(text, productWords)) +
    (numberWithUnit.test(text) ? 2.5 : 0) +
    (isFinished(text) ? 2.5 : 0) +
    (text.length >= 12 && text.length <= 54 ? 2 : 0)
  );
}

/** Cues break sentences anywhere: they are joined until one ends, or grows too long. */
function joinUtterances(lines: string[]): string[] {
  const utterances: string[] = [];
  let open = '';
  for (const line of lines) {
    open = open ? `${open} ${line}` : line;
    if (/[.?!。！？]$/.test(line) || isFinished(line) || open.length >= 90) {
      utterances.push(open);
      open = '';
    }
  }
  return open ? [...utterances, open] : utterances;
}

/** The sentence, and its clauses where it is too long or repeats the headline. */
function polished(said: string, headlineKey: string): string[] {
  if (outro.test(said) || isTransitionOrDanglingCommentary(said)) return [];
  const sentence = polishCommentarySentence(said);
  const whole = isUsable(sentence, 5) ? [sentence] : [];
  if (sentence.length <= 56 && !isDuplicateOfHeadline(sentence || said, headlineKey)) return whole;
  const clauses = piecesOf(said, ',·').map(polishCommentarySentence);
  return [...whole, ...clauses.filter(clause => isUsable(clause, 5)).slice(1)];
}

export function textOf(transcript: string | TranscriptSegment[] = ''): string {
  return typeof transcript === 'string' ? transcript : transcript.map(segment => segment.text).join(' ');
}

/** What is said in a segment of a short. */
export const sourceTextOf = ({ sourceText, transcript, summary }: CopyItem): string =>
  sourceText || transcript || summary || '';

export const cuesOf = (items: CopyItem[]): RecommendationCue[] => items.flatMap(item => item.cues ?? []);

export const isSong = (item: CopyItem): boolean => item.recommendKind === 'music' || item.musicClimax === true;
