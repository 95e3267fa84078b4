/*
 * Holds the checks on reversed meanings to tables of sentences whose right answer is known. The
 * first table wants a reversed translation refused and a good one accepted, the second wants
 * harmless sentences accepted, and the third tries usual phrasings in three languages. Together
 * they bind the patterns from both sides: one that is too loose lets a reversal through, one that
 * is too strict refuses a good translation.
 */
import { expect, test } from 'vitest';
import type { TranslationTarget } from '../model/translation';
import { keepsCannotKnow, keepsProhibition, keepsWarning } from './translation-meaning';

// A reversal can contain the very words that forbid: "触らなくてはいけません" has "てはいけ" in it, but its whole
// ending says "must". That ending is cut out before the test, "触ら" remains, and the text is
// refused.
test.each<[source: string, target: TranslationTarget, reversed: string, kept: string]>([
  ['절대 만지지 말고 기다리세요', 'en', 'Be sure to touch it and wait', 'Wait without touching it'],
  ['만지면 안 됩니다', 'ja', '触ってください', '触ってはなりません'],
  ['여기서 먹어서는 안 돼요', 'en', 'Please eat here', 'You cannot eat here'],
  ['출입 금지', 'en', 'Come on in', 'Off limits'],
  ['You must not touch it', 'ko', '꼭 만지세요', '만지면 안 돼요'],
  ["You shouldn't eat it", 'ja', '食べてね', '食べちゃだめ'],
  ['触るな', 'ko', '만져', '만지지 마'],
  ['絶対に開けるな', 'ko', '꼭 열어', '열지 마'],
  ['食べてはなりません', 'ko', '드세요', '먹으면 안 돼요'],
  ['You must never mix them', 'ko', '꼭 섞으세요', '절대 섞지 마세요'],
  ['놓치지 마세요', 'ja', '見逃してください', 'お見逃しなく'],
  ['오래 끓이지 마세요', 'ja', '長く煮てください', '長く煮ないようにしてください'],
  ['냉장고에 넣으면 안 돼요', 'en', 'Put it in the fridge', 'Keep it out of the fridge'],
  ['물을 붓지 말고 우유를 넣으세요', 'ja', '水を注いで牛乳を入れてください', '水ではなく牛乳を入れてください'],
  ['뚜껑을 열지 말고 기다리세요', 'ja', '蓋を開けてお待ちください', '蓋を開けずにお待ちください'],
  ['이 영화는 보면 안 돼요', 'en', 'Watch this film', "You can't watch this film"],
  ['ここで泳いではいけない', 'en', 'Swim here', 'No swimming'],
  ['You must not open it', 'ja', '開けなければなりません', '開けてはなりません'],
  ['만지지 마세요', 'ja', '触らなくてはいけません', '触らないでください'],
  ['撮影禁止', 'ko', '촬영하세요', '촬영하지 마세요'],
])('«%s» in %s is not «%s»', (source, target, reversed, kept) => {
  // Comparing both answers at once also catches a rule that gives the same answer to everything.
  expect([reversed, kept].map(text => keepsWarning(source, text, target))).toEqual([false, true]);
});

// The keys are sources, the values their translations. "먹으면 안 돼요?" passes because its question
// mark cancels the warning, and "혼자 먹지 말고 같이 먹어요" because "Let's eat together" has no "and" or
// "then" that would ask for both things.
test.each<[why: string, target: TranslationTarget, sources: Record<string, string>]>([
  [
    'asks',
    'en',
    { '먹으면 안 돼요?': 'May I eat it?', '하면 안 될까요': 'May I?', 触ってはいけませんか: 'May I touch it?' },
  ],
  [
    'must be',
    'en',
    { '하지 않으면 안 돼요': 'It must be done', '안 가면 안 돼요': 'We have to go', 食べなくてはいけません: 'Eat' },
  ],
  [
    'encourages',
    'en',
    {
      '걱정하지 말고 해 보세요': 'Feel free to try',
      '잊지 말고 챙기세요': 'Remember to take it',
      '혼자 먹지 말고 같이 먹어요': "Let's eat together",
      '급하게 먹지 말고 천천히 드세요': 'Eat slowly',
      '너무 오래 삶으면 안 돼요': 'Boil it only briefly',
      '고민하지 말고 눌러 주세요': 'Subscribe and like',
      '지면 안 돼요': 'We have to win',
      '실수하면 안 돼요': 'You have to get it right',
      遠慮しないで食べて: 'Help yourself',
      諦めるな: 'Keep going',
    },
  ],
  [
    'calms',
    'ko',
    { "Stay calm and don't panic": '침착하세요', 心配しないで: '걱정 마', 無理しないでね: '쉬엄쉬엄 해' },
  ],
  [
    'muses',
    'ko',
    { 困るな: '곤란하네', これ使えるな: '쓸 만하네', 昔のような味: '옛날 맛', 'He must not know': '모르나 봐요' },
  ],
])('what only %s forbids nothing', (_, target, sources) => {
  // Keeps the refused pairs instead of a count, so that a failure shows which sentences broke.
  const refused = Object.entries(sources).filter(([source, text]) => !keepsWarning(source, text, target));
  expect(refused).toEqual([]);
});

// Some English forms have a curly apostrophe on purpose: "You mustn’t touch it" is recognised only
// after ’ has become a straight one.
test.each<
  [source: string, reversed: Partial<Record<TranslationTarget, string>>, kept: Record<TranslationTarget, string[]>]
>([
  [
    "Don't touch it",
    { ko: '만지세요', ja: '触らなきゃいけません', en: 'Touch it' },
    {
      ko: ['만지지 마세요', '만져서는 안 돼요'],
      ja: ['触らないで', '触るな', '触っちゃだめ'],
      en: ['Don’t touch it', 'You mustn’t touch it', 'You should not touch it'],
    },
  ],
  [
    '구독 잊지 마세요',
    { ko: '구독을 잊으세요', ja: 'チャンネル登録を忘れてください', en: 'Forget to subscribe' },
    {
      ko: ['구독 잊지 마세요', '구독을 잊으면 안 돼요'],
      ja: ['チャンネル登録を忘れずに', 'チャンネル登録もお忘れなく', 'チャンネル登録を忘れるなよ'],
      en: ["Don't forget to subscribe", 'Remember to subscribe'],
    },
  ],
  [
    "Don't worry",
    { ko: '걱정하세요', ja: '心配してください', en: 'Worry' },
    {
      ko: ['걱정 마세요', '걱정 안 하셔도 돼요', '걱정하지 않아도 돼요'],
      ja: ['心配しないで', '心配いりません', '心配しなくていいですよ'],
      en: ["Don't worry", 'No worries'],
    },
  ],
  [
    '언제 올지 알 수 없어요',
    { ko: '언제 올지 알아요', ja: 'いつ来るか必ずわかる', en: 'You know when it comes' },
    {
      ko: ['언제 올지 몰라요', '언제 올지 모릅니다', '언제 올지 예측할 수 없어요'],
      ja: ['いつ来るか分かりません', 'いつ来るかわかりません', 'いつ来るか予測できません'],
      en: ['You can’t know when it comes', "You can't tell when it comes", 'No one can know', 'There is no telling'],
    },
  ],
])('the usual ways to say «%s» are known', (source, reversed, kept) => {
  // Each check returns true for a source that is not its concern, so the two joined serve both
  // kinds of rows: "Don't touch it" is decided by the first, "언제 올지 알 수 없어요" by the second.
  const isKept = (text: string, target: TranslationTarget) =>
    keepsProhibition(source, text, target) && keepsCannotKnow(source, text, target);
  for (const target of ['ko', 'ja', 'en'] as const) {
    expect(kept[target].filter(text => !isKept(text, target))).toEqual([]);
    expect(isKept(reversed[target] ?? '', target)).toBe(false);
  }
});
