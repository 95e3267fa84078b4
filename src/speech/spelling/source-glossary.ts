import { oneLine } from '../../shared/text';
import { countNonZeroConsonants, decodeHtmlEntities, hasSoundAlike, syllablesOf } from './korean-text';

// The names and products of a source, from what its maker wrote about it: recognition damages them most.

export interface SourceHints {
  sourceTitle?: string;
  sourceDescription?: string;
  sourceTags?: string[];
}

export interface SourceGlossary {
  /** The terms that were found: at most 32, of 2 to 26 characters each. */
  glossary: string[];
  cleanTitle: string;
  videoSummary: string;
}

const MAX_TERMS = 32;

/** Words of every description, which name nothing. */
const STOPWORDS = new Set(
  (
    '구독 좋아요 알림 알림설정 댓글 공유 링크 더보기 유튜브 채널 영상 쇼츠 클립 오늘 매일 들고 다니는 몽땅 보여 드립니다 ' +
    '소개 추천 리뷰 브이로그 일상 문의 비즈니스 광고 협찬 제작 촬영 편집 연출 출연 제공 무단 전재 재배포 금지 ' +
    'http https www com net org co kr youtube youtu instagram insta facebook tiktok twitter ' +
    'copyright all rights reserved official contact email business subscribe'
  ).split(' '),
);

const LIST_MARKS = /^[#@•·\-*.)\s]+/;
const NUMBERING = /^[#@•·\-*0-9.)\s]+/;
const CLOSING_MARKS = /[!?.,:;'"“”‘’~()[\]{}<>]+$/;
/** Matches a quantity, such as "30ml", "50%" or "2024". */
const QUANTITY = /^\d+[a-z%]*$/i;

const HASHTAG = /#([가-힣A-Za-z0-9_+-]{2,24})/g;
const BRACKETS = /[([（【]([^()（）【】[\]]{2,100})[)\]）】]/g;
const PRODUCT_PHRASE =
  /(?:[가-힣]{2,8}\s+){0,3}(?:넥패치|넥세럼|넥마스크|마스크팩|선크림|핸드크림|수분크림|아이크림|앰플|세럼|패치|데오드란트|바디미스트|괄사|목주름)/g;
const LABEL = /(?:^|[\s•·\-*\d.)])([가-힣A-Za-z][가-힣A-Za-z0-9+&'-]{1,20})\s*[:：]/g;
/** Lines under every video of a channel. */
const BOILERPLATE = /구독과?\s?좋아요|무단\s?전재|copyright|all rights reserved|비즈니스\s?문의|contact\s*:/i;

export function extractSourceGlossary(source: SourceHints): SourceGlossary {
  const title = decodeHtmlEntities(source.sourceTitle ?? '')
    .trim()
    .replace(/^직접\s*선택\s*·\s*/, '');
  const description = withoutAddresses(decodeHtmlEntities(source.sourceDescription ?? ''));
  const text = `${title}\n${description}`;

  const terms = new Map<string, string>();
  const add = (candidates: Iterable<string>) => {
    for (const candidate of candidates) {
      const term = termOf(candidate);
      const key = term?.toLowerCase();
      if (term && key && terms.size < MAX_TERMS && !terms.has(key)) terms.set(key, term);
    }
  };

  // What comes first stays when there are too many.
  add(source.sourceTags ?? []);
  add(groupsOf(text, HASHTAG));
  for (const inside of groupsOf(text, BRACKETS)) add(inside.split(/[,·/|+\n]+/));
  for (const [phrase] of text.matchAll(PRODUCT_PHRASE)) add(phraseTerms(phrase.split(/\s+/)));

  const summary: string[] = [];
  for (const rawLine of description.split(/[\r\n]+/)) {
    const summaryLength = summary.join(' ').length;
    if (terms.size === MAX_TERMS && summaryLength >= 200) break;
    const line = oneLine(rawLine);
    if (line.length < 3 || BOILERPLATE.test(line)) continue;
    add(groupsOf(line, LABEL));
    if (!line.startsWith('#') && summaryLength < 260) summary.push(line);
    add(line.split(/[,·/|+()[\]{}]+/).filter(isShortPhrase));
  }

  const titleWords = title.replace(/[[\]()（）【】+,·/|!?~]/g, ' ').split(/\s+/);
  add(titleWords.filter(({ length }) => length >= 2 && length <= 16));

  return {
    glossary: [...terms.values()],
    cleanTitle: title.slice(0, 140),
    videoSummary: summary.join(' / ').slice(0, 260).trim(),
  };
}

/** The text without web addresses, mail addresses and time stamps, which would be taken for names. */
function withoutAddresses(text: string): string {
  return text
    .replace(/https?:\/\/\S+/g, ' ')
    .replace(/\S+/g, token => (/.@.+\../.test(token) ? ' ' : token))
    .replace(/\b\d{1,2}:\d{2}(?::\d{2})?\b/g, ' ');
}

function groupsOf(text: string, pattern: RegExp): string[] {
  return Array.from(text.matchAll(pattern), ([, group = '']) => group);
}

/** The terms that a phrase gives: its last three words, its last two, and each of its longer words. */
function phraseTerms(words: string[]): string[] {
  const phrases = [3, 2].filter(count => words.length >= count).map(count => words.slice(-count).join(' '));
  return [...phrases, ...words.filter(({ length }) => length >= 3)];
}

function isShortPhrase(piece: string): boolean {
  const phrase = piece.trim();
  return phrase.length >= 2 && phrase.length <= 18 && /[가-힣A-Za-z]/.test(phrase) && phrase.split(' ').length <= 3;
}

function termOf(candidate: string): string | undefined {
  const text = candidate.replace(CLOSING_MARKS, '');
  const term = oneLine(text.replace(NUMBERING, ''));
  if (term.length < 2 || term.length > 26 || STOPWORDS.has(term.toLowerCase())) return undefined;
  return QUANTITY.test(text.replace(LIST_MARKS, '').trim()) ? undefined : term;
}

/** The terms that the text mentions, literally or by sound, in their order. */
export function filterRelevantGlossary(
  glossary: string[],
  referenceText: string,
  { limit = 12 }: { limit?: number } = {},
): string[] {
  const reference = compact(referenceText);
  const sounds = syllablesOf(referenceText);
  const relevant: string[] = [];
  for (const term of glossary) {
    if (relevant.length >= limit) break;
    const literal = compact(term);
    if (literal.length < 2) continue;
    if (reference.includes(literal) || soundsMentioned(syllablesOf(term), sounds)) relevant.push(term);
  }
  return relevant;
}

const compact = (text: string) => text.toLowerCase().replace(/\s+/g, '');

function soundsMentioned(term: string, sounds: string): boolean {
  if (term.length < 3 || !isDistinct(term)) return false;
  const pieces = Array.from({ length: term.length - 2 }, (_, from) => term.slice(from, from + 3));
  if (pieces.some(piece => sounds.includes(piece) && isDistinct(piece))) return true;
  return hasSoundAlike(sounds, term, { slack: 2, least: term.length >= 5 ? 0.6 : 0.64, accepts: isDistinct });
}

/** Whether syllables have consonants enough to be told apart: vowels alone sound like anything. */
const isDistinct = (syllables: string) => countNonZeroConsonants(syllables) >= 2;
