import type { SubtitleCue } from '../../model/transcript';
import { normalizePhoneticKo } from './korean-text';

// Whether a headline says what the clip says, and a headline in the clip's own words.

/** Words that fit every clip. */
const GENERIC_WORDS = new Set(
  (
    '핵심 꿀팁 비결 방법 이유 추천 정리 소개 실전 필수 일상 모음 비법 선택 루틴 사용법 활용법 관리법 예방법 보관법 해결법 ' +
    '만들기 고르기 바르기 쓰는 하는 되는 보는 줄이는 잡는 지키는 만드는 살리는 높이는 막는 없애는 바꾸는 챙기는 해결하는 ' +
    '방지하는 매일 오늘 여름 겨울 아침 저녁 진짜 정말 가장 제일 나름 가지 순서 포인트 노하우 아이템 관리 습관 효과 비교 ' +
    '차이 장점 단점 특징 보관 해결'
  ).split(' '),
);

const NOUN_ENDING =
  /(?:으로부터|에서부터|으로만|로만|에서는|에서도|에게는|처럼만|보다도|까지도|만으로|으로|에서|에게|부터|까지|처럼|보다|만의|에는|에도|이라|이란|이고|이며|이나|이랑|하고|같은|하는|되는|있는|없는|이|가|을|를|은|는|의|와|과|도|만|로)$/;

/** Lines that ask for something instead of telling it. */
const REQUEST = /구독|좋아요|알림\s?설정|댓글도?\s?많이|지금까지\s*[가-힣]+였습니다/;
const OPENING = /^(?:마지막\s?(?:이에요|예요)|있자|자|그리고|근데|그래서|이거는|이건|요거는|제가|저는)\s+/;
const EMPHASIS = /^(?:제가|저는|약간|정말|진짜)\s+/;
const NAMED_ITEM = /(?:제|좋아하는)\s+([가-힣]{2,10}?(?:\s*[가-힣]{2,10}?)??)\s*(?:이고|이에요|예요|입니다)/g;
const DESCRIPTION = /^(.{4,16}[는은ㄴ])\s*거(?:예요|에요|거든요|랍니다)$/;
const PREDICATE = /\s*(?:거예요|거에요|거든요|는데요|랍니다|입니다|이에요|예요)$/;
const MAX_HEADLINE = 24;

/** Stems of the headline that neither the text nor the glossary knows. */
export function ungroundedHeadlineWords(headline: string, referenceText: string, glossary: string[] = []): string[] {
  const reference = normalizePhoneticKo([referenceText, ...glossary].join(' ')).replace(/[^가-힣a-z0-9]/gi, '');
  if (!reference) return [];
  return (headline.match(/[가-힣]{2,}/g) ?? [])
    .filter(word => !GENERIC_WORDS.has(word))
    .map(stripKoreanParticle)
    .filter(stem => stem.length >= 2 && !GENERIC_WORDS.has(stem))
    .filter(stem => !reference.includes(stem.slice(0, 2)));
}

/** The word without its longest ending, even when nothing is left: "하는" is an ending as a whole. */
export function stripKoreanParticle(word: string): string {
  return word.replace(NOUN_ENDING, '');
}

/** A headline of at most 24 characters from what the cues say; empty when they say nothing of their own. */
export function buildGroundedHeadlineFromCues(cues: SubtitleCue[]): string {
  const text = cues
    .map(cue => cue.text.replace(/\[[^\]]*\]/g, '').trim())
    .filter(line => line && !REQUEST.test(line))
    .join(' ')
    .replace(/\s+/g, ' ');
  const sentences = text
    .split(/[.!?]+/)
    .map(sentence => sentence.trim())
    .filter(({ length }) => length >= 6);
  const item = namedItem(text);
  for (const sentence of sentences) {
    const headline = headlineOf(sentence.replace(OPENING, '').replace(EMPHASIS, ''), item);
    if (headline) return headline;
  }
  return (sentences[0] ?? text).slice(0, 22).trim();
}

/** What the speaker calls their own. */
function namedItem(text: string): string {
  const items = Array.from(text.matchAll(NAMED_ITEM), ([, item = '']) =>
    item.replace(/^(?:개인적으로|정말|진짜|가장)\s/, ''),
  );
  return items.find(({ length }) => length >= 2) ?? '애착 아이템';
}

function headlineOf(sentence: string, item: string): string | undefined {
  if (sentence.length < 6) return undefined;
  const [, description] = sentence.match(DESCRIPTION) ?? [];
  const described = description ? [item, item.split(' ').at(-1)].map(name => `${description} ${name}`) : [];
  return [...described, sentence.replace(PREDICATE, '')].find(({ length }) => length >= 6 && length <= MAX_HEADLINE);
}
