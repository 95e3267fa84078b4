import type { CopyItem, RecommendationCue } from '../model/recommendation';
import type { TranscriptSegment } from '../model/transcript';
import {
  cleanSubtitleCueText,
  isDuplicateOfHeadline,
  isTransitionOrDanglingCommentary,
  letterCount,
  normCompare,
  piecesOf,
} from './cue-text';
import { ambiguousEnd, linkedEndings, politeEndings, stemsInU, verbEndInL } from './verb-endings';
import {
  countOf,
  courtesy,
  danglingStart,
  filler,
  insightWords,
  isFinished,
  nonSpeech,
  noSubject,
  numberWithUnit,
  openEnd,
  outro,
  productWords,
  question,
  sentenceParts,
} from './vocabulary';

// Speech as finished polite sentences, the ones that say most in front.

type Speech = Pick<RecommendationCue, 'text' | 'hidden'>[];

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
  const stem = replaceEndings(politeStem(text.replace(/[.?!。！？\s]+$/, '')), politeEndings)
    .replace(/[,·~]+$/, '')
    .trim();
  return stem && stem + mark;
}

function withoutOpening(text: string, opening: RegExp): string {
  const rest = text.replace(opening, '');
  return letterCount(rest) >= 8 ? rest : text;
}

/** The final consonant of a syllable: 0 for none. */
const finalOf = (syllable: string): number => (syllable.charCodeAt(0) - 0xac00) % 28;
const [RIEUL, BIEUP, BIEUP_SIOT, SSANG_SIOT] = [8, 17, 18, 20];

/** "과" or "와", as it follows a name. */
export const withAnd = (name: string): string => name + (finalOf(name.slice(-1)) > 0 ? '과' : '와');

/** Whether the last word is a verb like "샀어" or "없지". No noun has such a syllable before its last one. */
const endsCasually = (text: string): boolean =>
  /[어네니지]$/.test(text) && [BIEUP_SIOT, SSANG_SIOT].includes(finalOf(text.slice(-2)));

function politeStem(stem: string): string {
  if (stem.endsWith('거야')) return stem.replace(/야$/, '예요');
  if (/(?:아니|이)야$/.test(stem)) return stem.replace(/야$/, '에요');
  const last = /([가-힣])야$/.exec(stem)?.[1];
  return last && !finalOf(last) ? stem.replace(/야$/, '예요') : stem;
}

/** A sentence in few words: "정답은 복습이에요" says as much without "이에요". Empty when it takes more: cut anywhere, it would lose its point. */
export function compactTopicSnippet(text: string, maxLength = 22): string {
  const words = cleanSubtitleCueText(text)
    .replace(/^(?:[첫두세]\s*번째|다음|그리고|그래서|근데|결국|실제로|진짜|정말|완전)\s+/, '')
    .replace(/[.?!…"')~。！？\s]+$/, '')
    .replace(/([^거])(?:이에요|예요)$/, '$1')
    .replace(/[,·\s]+$/, '')
    .trim();
  return words.length <= maxLength ? words : '';
}

/** What can stand before "핵심 포인트": the text when it names something, as "가벼운 가방" does, else what it speaks of. Can be empty. */
export function topicName(text: string, maxLength: number): string {
  const name = nameIn(text, maxLength) || subjectOf(text);
  return name.length <= maxLength ? name : '';
}

/** The text when it names something and tells nothing. */
function nameIn(text: string, maxLength: number): string {
  const words = compactTopicSnippet(text, maxLength);
  return !words || sentenceParts.test(words) || endsCasually(words) || question.test(text) ? '' : words;
}

/** What the texts of a segment name, else what they act on, the best first. A particle can follow it. */
export function segmentNames(texts: string[], maxLength: number): string[] {
  return [
    ...texts.map(text => topicName(text, maxLength)),
    ...texts.map(text => objectOf(wordsOf(text))).filter(name => name.length <= maxLength),
  ].filter(name => letterCount(name) >= 2);
}

const wordsOf = (text: string): string => compactTopicSnippet(text.replace(filler, ''), Number.POSITIVE_INFINITY);

/** What a sentence acts on: "묵은 김치" in "먼저 묵은 김치를 볶아요". Only a word that describes it goes along. */
function objectOf(sentence: string): string {
  const [, before = '', noun = '', particle] = /(?:^|\s)(?:([가-힣]+)\s)??([가-힣]{2,})([을를])\s/.exec(sentence) ?? [];
  if (!noun || finalOf(noun.slice(-1)) > 0 !== (particle === '을') || noSubject.test(noun)) return '';
  return /^[이그저제]$|[한운된묵]은?$/.test(before) ? `${before} ${noun}` : noun;
}

/**
 * What a sentence speaks of: "이 가방" in "이 가방은 정말 가벼워요". A verb before its noun can end like it, but seldom with the
 * particle that a noun would have.
 */
function subjectOf(sentence: string): string {
  const [, name = '', noun = '', particle] =
    /^((?:[이그저제]\s)?([가-힣]+))([은는])\s(?![게건걸거것]\s)/.exec(sentence) ?? [];
  const isNoun = finalOf(noun.slice(-1)) > 0 === (particle === '은') && !noSubject.test(noun);
  return name.length > 1 && isNoun ? name : '';
}

/** A sentence as the first half of a longer one; empty when it can't be, as a question. */
export function connectFirstClause(text: string): string {
  const sentence = polishCommentarySentence(text);
  if (question.test(sentence) || ambiguousEnd.test(sentence)) return '';
  const linked = replaceEndings(sentence, linkedEndings);
  if (linked !== sentence) return linked;
  const stem = endsCasually(sentence) ? sentence.slice(0, -1) : stemOf(sentence);
  return stem ? `${stem}고` : nameIn(sentence, 24);
}

/** A sentence as it stands before "고", told by the last syllable of its verb; empty when that isn't enough. */
function stemOf(sentence: string): string {
  const [, start = '', last = '', ending] = /^(.*)([가-힣])(니다|[어아워]요)$/.exec(sentence) ?? [];
  if (!last) return '';
  const final = finalOf(last);
  const withFinal = (other: number) => start + String.fromCharCode(last.charCodeAt(0) - final + other);
  if (ending === '니다') return final === BIEUP ? withFinal(verbEndInL.test(sentence) ? RIEUL : 0) : '';
  if (ending === '워요') return final || stemsInU.includes(last) ? `${start}${last}우` : withFinal(BIEUP);
  return final ? start + last : '';
}

/** Whether a text says something of its own: no greeting, no outro, no teaser, no half sentence. */
export const isUsable = (text: string, letters: number): boolean =>
  letterCount(text) >= letters &&
  ![outro, courtesy, openEnd].some(pattern => pattern.test(text)) &&
  !isTransitionOrDanglingCommentary(text);

interface RankedSpeech {
  /** The polished sentences, best first, no two the same. */
  sentences: string[];
  /** The cleaned cues. */
  lines: string[];
  /** The same, divided where one is hidden. */
  parts: string[][];
  transcript: string;
}

/** The sentences of a speech that could be a commentary, best first; those that repeat `headline` come last. */
export function rankCommentaryCandidates(
  cues: Speech = [],
  transcript: string | TranscriptSegment[] = '',
  headline = '',
): RankedSpeech {
  const parts = shownParts(cues);
  const lines = parts.flat();
  const fallback = textOf(transcript);
  const said = lines.length ? parts.flatMap(sentencesOf) : piecesOf(cleanSubtitleCueText(fallback));
  const headlineKey = normCompare(headline);
  const candidates = said.flatMap(sentence => polished(sentence, headlineKey));

  const scores = new Map<string, { text: string; score: number }>();
  candidates.forEach((text, index) => {
    const key = normCompare(text);
    // What is said later weighs slightly more.
    const place = (1.2 * (index + 1)) / candidates.length;
    if (key && !scores.has(key)) scores.set(key, { text, score: worthOf(text, headlineKey) + place });
  });
  const sentences = [...scores.values()].sort((a, b) => b.score - a.score).map(({ text }) => text);
  return { sentences, lines, parts, transcript: fallback };
}

/** The cleaned lines, divided where one is hidden: what stands before it doesn't go on after it. */
function shownParts(cues: Speech): string[][] {
  const parts: string[][] = [[]];
  for (const { text, hidden } of cues) {
    const line = hidden || nonSpeech.test(text) || outro.test(text) ? '' : cleanSubtitleCueText(text);
    if (hidden) parts.push([]);
    else if (line) parts.at(-1)?.push(line);
  }
  return parts;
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

/**
 * The sentences of lines that break them anywhere: lines are joined until one ends, or grows too long. None goes on over an
 * empty line.
 */
export function sentencesOf(lines: string[]): string[] {
  const sentences: string[] = [];
  let open = '';
  for (const [index, line] of lines.entries()) {
    const pieces = piecesOf(`${open} ${line}`);
    const last = pieces.pop() ?? '';
    const goesOn = openEnd.test(line) || danglingStart.test(lines[index + 1] ?? '');
    const isClosed = !line || /[.?!。！？]$/.test(line) || (isFinished(line) && !goesOn) || last.length >= 90;
    sentences.push(...pieces, ...(isClosed ? [last] : []));
    open = isClosed ? '' : last;
  }
  return open ? [...sentences, open] : sentences;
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
