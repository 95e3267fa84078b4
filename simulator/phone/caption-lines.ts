/*
 * Makes up captions for a video of any length from a fixed script per language. Time is cut into
 * steps of 3.5 seconds, and the sentences are dealt out in order, starting over when they run out.
 */
import type { TimedText } from '../../src/model/translation';
import { PhoneError } from './plugin';

/**
 * The keys are the languages that have captions. Lists may differ in length, as each wraps at its
 * own end.
 */
const lines: Record<string, string[]> = {
  ko: [
    '안녕하세요, 오늘은 조금 다른 이야기를 해 볼게요.',
    '처음에는 저도 이게 될 거라고 생각하지 않았어요.',
    '그런데 딱 하나를 바꿨더니 결과가 완전히 달라졌습니다.',
    '여기서 많은 분들이 같은 실수를 해요.',
    '급하게 시작하지 말고 먼저 준비부터 하세요.',
    '자, 이제 제일 중요한 순간입니다.',
    '보이시죠? 이 차이가 전부예요.',
    '한 번 더 천천히 보여 드릴게요.',
    '생각보다 훨씬 간단하죠.',
    '오늘 꼭 한 번 따라 해 보세요.',
  ],
  en: [
    'Hello, today I want to tell you a different story.',
    "At first I didn't think this would work either.",
    'Then I changed one single thing, and everything was different.',
    'This is where most people make the same mistake.',
    "Don't rush into it, prepare everything first.",
    'Now comes the most important moment.',
    'Can you see it? That is the whole difference.',
    'Let me show you once more, slowly.',
    'It is much simpler than you think.',
    'Please try it yourself today.',
  ],
  ja: [
    'こんにちは、今日は少し違う話をします。',
    '最初は私もうまくいくとは思いませんでした。',
    'でも一つだけ変えたら、結果がまったく違いました。',
    'ここで多くの人が同じ失敗をします。',
    '急がずに、まず準備をしてください。',
    'さあ、いちばん大事な瞬間です。',
    '見えますか。この違いがすべてです。',
    'もう一度ゆっくりお見せします。',
    '思ったよりずっと簡単ですよね。',
    '今日ぜひ試してみてください。',
  ],
};

/** Timed lines over the whole video: three seconds of talk, half a second of breath. */
export function captionLines(language: string, seconds: number): TimedText[] {
  // An unknown language is an error, not an empty list, which stands for a video that is too
  // short.
  const spoken = lines[language];
  if (!spoken) throw new PhoneError('이 언어의 자막이 없어요.', 'NO_CAPTIONS');
  // Only whole steps count: 10 seconds give two lines, 0 to 3 and 3.5 to 6.5, and less than 3.5
  // seconds give none. The eleventh line, at 35 seconds, is the first sentence again.
  return Array.from({ length: Math.floor(seconds / 3.5) }, (_, index) => ({
    start: index * 3.5,
    end: index * 3.5 + 3,
    text: spoken[index % spoken.length] ?? '',
  }));
}
