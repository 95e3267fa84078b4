import { anyOf } from '../../copy/vocabulary';
import type { PlanCandidate } from '../../model/planning';
import { oneLine } from '../../shared/text';

// How speech begins and ends, and whether a passage gives a complete answer. Knows Korean, and some of the others.

const MARKS = '.!?。！？';
const CLOSING = `["'”’\\])]*\\s*$`;
const WON = '\\d+\\s*만?\\s*원';

const containing = (...patterns: string[]) => new RegExp(patterns.join('|'), 'i');
const beginning = (...patterns: string[]) => new RegExp(`^\\s*(?:${patterns.join('|')})`, 'i');
const ending = (...patterns: string[]) => new RegExp(`(?:${patterns.join('|')})[${MARKS}\\s]*$`, 'i');
/** A pattern for any of the entries, not as a part of longer words. */
const words = (entries: string) => `\\b(?:${entries.trim().split(/,\s*/).join('|')})\\b`;
/** A pattern for at most `length` characters of the same sentence. */
const upTo = (length: number) => `[^${MARKS}]{0,${length}}`;

export const punctuation = new RegExp(`[${MARKS}]${CLOSING}`);
export const question = new RegExp(`[?？]${CLOSING}`);

export const example = beginning(
  anyOf('예를 들어, 예를 들면, 가령, 例えば, たとえば'),
  words('for example, for instance'),
);

/** Matches a sentence that needs what was said before it. */
export const dependent = beginning(
  `(?:자\\s+)?(?:${anyOf('그리고, 그런데, 그러면, 이어서')}|또\\s+한\\s*가지)`,
  `(?:지금\\s+)?[요이]\\s*두\\s*(?:개|가지)`,
  anyOf('하셔야 돼요, 하셔야 합니다'),
  `(?:뭐\\s+)?(?:이를\\s|${anyOf(
    `요겁니다, 이겁니다, 요건데요, 이건데요, 이러한, 이런, 그런, 그것, 이것, 그렇게, 이렇게, 그래서, 따라서, 하지만, 그는, 그녀는, 그들은,
    그때, 그러나, それ, これ, その, この, 彼女, 彼, そして, だから`,
  )})`,
  words('it, this, that, these, those, he, she, they, and, but, so, therefore'),
);

/** Matches a sentence that greets, thanks or asks to subscribe. */
export const routine = beginning(
  anyOf(
    '안녕하세요, 여러분 안녕, 구독 좋아요, 구독과 좋아요, 감사합니다, こんにちは, ご視聴ありがとう, チャンネル登録',
  ),
  words('hello everyone, welcome back, thanks for watching, thank you, please like and subscribe'),
);

export const unfinished = ending(
  anyOf(
    `데요, 텐데, 잖아요, 는데, 다면, 하면, 으며, 면서, 지만, 으니, 느라, 므로, 그래서, 때문에, 통해서, 최대, 예를 들어, 예를 들면,
    다음과 같이, 例えば`,
  ),
  'and|but|because|such as|for example',
);

export const payoff = containing(
  anyOf('해결, 정해져, 추천드, 방법, 결과, 하도록, 하면 됩니다, そのため, 結果, 解決'),
  words('therefore, result, solution, finally, instead, can, should'),
);

/** Matches a sentence that promises an answer. */
export const teaser = containing(
  anyOf(
    `알고 계신가요, 알고 있나요, 아시나요, 알려 드릴, 알려 드리, 알아 보겠, 소개 하겠, 설명 드리겠, 준비 한 게, 준비를 한 게, 요렇게 돼 있,
    모를 수도 있, 생각하실 수도 있, 심각한 겁니다, 봅시다, 보시죠`,
  ),
  '정보를?\\s*(?:좀\\s*)?드리',
  '공유\\s*를?\\s*(?:해\\s*)?드[리릴]',
  '고민\\s*(?:많이\\s*)?(?:했습니다|했어요|했는데)',
  words(
    `did you know, do you know, we will discuss, you will learn, i will explain, we will explain, let us suppose,
    let's suppose, imagine that`,
  ),
);

/** Matches a sentence that gives an answer. */
export const resolution = containing(
  anyOf(
    `확인하, 확인해, 비교하, 비교해, 선택하, 선택해, 따라서, 그래서, 때문, 해결, 배상, 보상, 줄일, 줄이, 막을, 피할, 차단, 없애, 하면 됩니다,
    하시면 됩니다, 비용, 공임, 금액, 원리, 차이, 사실은, 이유는`,
  ),
  WON,
  words('to fix, to avoid, instead, therefore, because, solution, you should'),
);

const dependentPhrase = beginning(
  `(?:${anyOf('그렇다고, 그렇지만, 그러니까, 당연하죠, 이걸 왜 알려, 어떤 부분에 사진을')}|` +
    '사실은\\s*이\\s+기본|아\\s*이제\\s*\\d+만\\s*원\\s*받으시는)(?:\\s|$)',
);

/** Matches a sentence that opens the next subject. */
const handOff = containing(
  `(?:우선|이제)\\s+${upTo(65)}` +
    anyOf('알기 위해, 부터 시작, 살펴보, 알아보, 설명 보, 설명해 보, 설명드리, 말씀 드리, 말씀을 드리'),
  anyOf('다음 주제, 다음 질문, 다음 단계, 다음 시간, 다음 영상, 次の話題, 次の質問'),
  `next,?\\s+(?:topic|question|let's|let us)`,
);
const HAND_OFF_LENGTH = 140;

const priceTeaser = containing(anyOf('지금부터 제가 알려 드릴, 얼마 받는지 대충 다 나오겠죠'));
const price = containing(WON);

const termIntroduction = ending(`(?:^|\\s)일단\\s+${upTo(50)}이?라고\\s*(?:얘기|부르기)(?:도\\s*)?해요`);

const openStory = ending(
  anyOf(
    `보면은, 가면은, 오면은, 하면은, 욕 많이 먹었어요, 실랑이를 한 거죠, 게임이 안 되거든요, 갖고 왔습니다, 가져 왔습니다,
    어려운 부분이 있어요`,
  ),
);

const pointsAtReason = ending(`(?:이유|비밀)${upTo(16)}(?:여기|다음)${upTo(20)}`);

const comparison = /비유해\s*보겠/;
const comparisonResult = containing(anyOf('고전역학, 양자역학, 원리, 법칙, 이게 바로, 그렇기 때문에, 설명입니다'));

const limitOfComparison = ending(`물론\\s+${upTo(40)}${anyOf('상상력, 발상, 귀찮을 거예요')}${upTo(30)}`);

const channelTalk = containing(
  `영상[을를은는]?\\s*(?:${anyOf('꾸준히 올려, 안 올려주세요, 만들고 싶었는데')}|` +
    `(?:결국\\s*)?(?:언젠가는?\\s*)?만들\\s*겁니다)`,
  anyOf('오늘 영상 여기서 마무리, 하지만 준비하고 있습니다'),
  `구분[을를]?\\s*지어서\\s*여기는\\s*얼마입니다[${MARKS}\\s]*$`,
);

interface Passage {
  text: string;
  /** What the passage's last cue says. */
  last: string;
  /** What the passage's last two cues say. */
  tail: string;
}

/** Why a passage may not stand on its own; the first that applies gives the reason. */
const closureIssues: [reason: string, applies: (passage: Passage) => boolean][] = [
  ['앞 문맥에 의존하는 시작', ({ text }) => dependent.test(text) || dependentPhrase.test(text)],
  [
    '하나의 결론 뒤 다음 설명을 시작한 구간',
    ({ text }) => handOff.test(text.slice(Math.max(1, text.length - HAND_OFF_LENGTH + 1))),
  ],
  ['답이 끝나지 않은 마지막 문장', ({ last }) => question.test(last) || unfinished.test(last) || teaser.test(last)],
  ['비용을 예고만 하고 실제 금액 설명에 도달하지 못한 구간', ({ text }) => priceTeaser.test(text) && !price.test(text)],
  ['용어 소개만 시작하고 설명이 끝나지 않은 마지막 문장', ({ tail }) => termIntroduction.test(tail)],
  ['답이 끝나지 않은 마지막 문장', ({ last }) => openStory.test(last)],
  ['이유를 가리키기만 하고 설명을 남겨 둔 끝', ({ text }) => pointsAtReason.test(text)],
  [
    '비유를 시작하고 결론에 도달하지 못한 구간',
    ({ text }) => comparison.test(text) && !comparisonResult.test(text.slice(text.indexOf('비유해'))),
  ],
  ['비유나 상상의 한계를 언급하고 설명이 끝나지 않은 끝', ({ text }) => limitOfComparison.test(text)],
  ['채널 운영 예고나 마무리 인사로 본론 답이 없는 구간', ({ text }) => channelTalk.test(text)],
];

/** Why the candidate doesn't stand on its own, in Korean; empty when it does. */
export function contentClosureIssue({ text, cues }: Pick<PlanCandidate, 'text' | 'cues'>): string {
  const lines = cues.length ? cues.map(cue => cue.text) : [text];
  const passage = { text: text.trim(), last: lines.at(-1) ?? '', tail: lines.slice(-2).join(' ') };
  return closureIssues.find(([, applies]) => applies(passage))?.[0] ?? '';
}

/** Whether the quote is in the candidate and says something: no question, no teaser, no greeting, no half sentence. */
export function validAnswerEvidence({ text }: Pick<PlanCandidate, 'text'>, quote: unknown): quote is string {
  if (typeof quote !== 'string' || quote.trim().length < 8 || quote.length > 300) return false;
  const said = oneLine(quote);
  return oneLine(text).includes(said) && ![question, teaser, unfinished, routine].some(test => test.test(said));
}

/** Whether the candidate ends with this answer. */
export function validClosingEvidence(candidate: Pick<PlanCandidate, 'text'>, quote: unknown): boolean {
  return validAnswerEvidence(candidate, quote) && oneLine(candidate.text).endsWith(oneLine(quote));
}
