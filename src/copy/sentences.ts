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
import {
  countOf,
  courtesy,
  danglingStart,
  filler,
  fragmentEnd,
  insightWords,
  isFinished,
  nonSpeech,
  noSubject,
  numberWithUnit,
  openEnd,
  outro,
  productWords,
  question,
} from './vocabulary';

// Speech as finished polite sentences, the ones that say most in front.

type Speech = Pick<RecommendationCue, 'text' | 'hidden'>[];

/** Spoken endings and their polite forms, replaced at the end of a sentence in this order. */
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

/** How verbs end before "요", and before "고": "걸려요" is "걸리고". */
const VERB_ENDINGS = (
  '려 리, 져 지, 여 이, 겨 기, 쳐 치, 셔 시, 며 미, 도와 돕, 와 오, 봐 보, 줘 주, 뻐 쁘, 빠 쁘, 아파 아프, 고파 고프, 슬퍼 슬프, 커 크, ' +
  '써 쓰, 잠가 잠그, 담가 담그, 실어 싣, 깨달아 깨닫'
)
  .split(', ')
  .map(pair => pair.split(' '));

const LINKED_ENDINGS: [ending: RegExp, linked: string][] = [
  [/야죠$/, '야 하고'],
  [/거예요$/, '거고'],
  [/아니에요$/, '아니고'],
  [/(?:예요|이에요|입니다)$/, '이고'],
  [/(?:거든요|잖아요|더라고요|습니다|죠)$/, '고'],
  [/해요$/, '하고'],
  [/돼요$/, '되고'],
  [/세요$/, '시고'],
  // "맛있나요" and "좋은가요" ask, and end like the verbs "끝나요" and "나가요".
  [/(?<=(?<![가-힣])지?|[살달솟]아|나타|[어러떠끝만빛화신겁각증새장])나요$/, '나고'],
  [/(?<=(?<![가-힣])|[라려어아나져서래러])가요$/, '가고'],
  [/(?<![가-힣])고와요$/, '곱고'],
  ...VERB_ENDINGS.map(([spoken, stem]): [RegExp, string] => [new RegExp(`${spoken}요$`), `${stem}고`]),
];

/** Matches what two verbs have in common: "걸어요" is "걸고" of a picture and "걷고" of a walk. A guess as "오나 봐요" has no "고". */
const ambiguousEnd =
  /(?:[을를]\s들어|(?<![가-힣])(?:걸어|물어|세)|[나가]\s?봐)요$|(?:(?<![가-힣])[삽팝풉]|[을를]\s겁|답|(?<![자바놀])랍)니다$/;

/** Matches "압니다", which is "알고", and not "남깁니다", which is "남기고". */
const verbInL = /(?:듭|(?<![가-힣])[압깁멉놉엽웁밉붑돕빕썹넙텁덥빱늡맙])니다$/;

/** What stands before "워요" in verbs like "배우다". All others are like "춥다". */
const verbsInU = '배채키지깨때피치싸외세태비재끼메데에띄씌새틔';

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

/** The final consonant of a syllable: 0 for none. */
const finalOf = (syllable: string): number => (syllable.charCodeAt(0) - 0xac00) % 28;
const [RIEUL, BIEUP, BIEUP_SIOT, SSANG_SIOT] = [8, 17, 18, 20];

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

/** Matches a text that holds or ends with a particle or a verb. A last word behind an adverb is one: "소금 좀 넣어". */
const sentenceParts =
  /,|[가-힣](?:[은는이가을를도에고면게]|에서|으로)\s|(?:[요다죠까고며은는을를에거것봐줘]|에서|으로|부터|까지|처럼|보다|때문|정도|[좋많같]아|좋네|구나|시오|[을볼할갈살]래)$|(?:^|\s)(?:너무|진짜|정말|되게|잘|안|못|꼭|빨리|그냥|좀|벌써|아직)\s\S+$/;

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

/** What may stand for a segment beside another one: its names, else how its texts begin, in whole words. A question has none. */
export function segmentTopics(texts: string[], maxLength: number): string[] {
  const beginnings = texts.filter(text => !question.test(text)).map(text => firstWords(wordsOf(text), maxLength));
  return [...segmentNames(texts, maxLength), ...beginnings.filter(words => letterCount(words) >= 2)];
}

const wordsOf = (text: string): string => compactTopicSnippet(text.replace(filler, ''), Number.POSITIVE_INFINITY);

/** What a sentence acts on: "묵은 김치" in "먼저 묵은 김치를 볶아요". Only a word that describes it goes along. */
function objectOf(sentence: string): string {
  const [, before = '', noun = '', particle] = /(?:^|\s)(?:([가-힣]+)\s)??([가-힣]{2,})([을를])\s/.exec(sentence) ?? [];
  if (!noun || finalOf(noun.slice(-1)) > 0 !== (particle === '을') || noSubject.test(noun)) return '';
  return /^[이그저제]$|[한운된묵]은?$/.test(before) ? `${before} ${noun}` : noun;
}

/** The words at the start that fit, without a last one that needs another. */
function firstWords(text: string, maxLength: number): string {
  let words = text.length <= maxLength ? text : text.slice(0, Math.max(0, text.lastIndexOf(' ', maxLength)));
  while (words.includes(' ') && (fragmentEnd.test(words) || /\s\S$/.test(words))) words = words.replace(/\s+\S+$/, '');
  return words.replace(/[,·]+$/, '');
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
  const linked = replaceEndings(sentence, LINKED_ENDINGS);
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
  if (ending === '니다') return final === BIEUP ? withFinal(verbInL.test(sentence) ? RIEUL : 0) : '';
  if (ending === '워요') return final || verbsInU.includes(last) ? `${start}${last}우` : withFinal(BIEUP);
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
  transcript: string;
}

/** The sentences of a speech that could be a commentary, best first; those that repeat `headline` come last. */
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
  const said = lines.length ? sentencesOf(lines) : piecesOf(cleanSubtitleCueText(fallback));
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

/** The sentences of lines that break them anywhere: lines are joined until one ends, or grows too long. */
export function sentencesOf(lines: string[]): string[] {
  const sentences: string[] = [];
  let open = '';
  for (const [index, line] of lines.entries()) {
    const pieces = piecesOf(`${open} ${line}`);
    const last = pieces.pop() ?? '';
    const goesOn = openEnd.test(line) || danglingStart.test(lines[index + 1] ?? '');
    const isClosed = /[.?!。！？]$/.test(line) || (isFinished(line) && !goesOn) || last.length >= 90;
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
