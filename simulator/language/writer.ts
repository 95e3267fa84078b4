import { keepsCannotKnow, keepsWarning } from '../../src/language/translation-meaning';
import { translationTermHints } from '../../src/language/translation-terms';
import type { TranslationTarget } from '../../src/model/translation';

// What the language models of the phone and of the servers would write. Nobody thinks here, yet every text is made from
// the request and is in the language that was asked for.

const vocabulary: Readonly<Record<TranslationTarget, readonly string[]>> = {
  ko: '오늘 작은 가게 아침 따뜻한 이야기 함께 만든 새로운 방법 조용한 바닷가 천천히 알려준 비밀 저녁'.split(' '),
  en: 'today small shop morning warm story together made new method quiet beach slowly told secret evening'.split(' '),
  ja: '今日 小さな お店 朝 暖かい 話 一緒に 作った 新しい 方法 静かな 海辺 ゆっくり 教えた 秘密 夕方'.split(' '),
};

const negations: Readonly<Record<TranslationTarget, { forbidden: string; unknown: string }>> = {
  ko: { forbidden: '절대 하지 마세요', unknown: '아무도 알 수 없어요' },
  en: { forbidden: 'never do this', unknown: 'it is impossible to know' },
  ja: { forbidden: 'しないでください', unknown: '誰にも分からない' },
};

/** Says in the language what the source says, as far as a checker can tell: its terms, its numbers, its negations. */
export function translate(source: string, target: TranslationTarget): string {
  const words = source.split(/\s+/).filter(Boolean).slice(0, 12);
  const terms = translationTermHints(source, target).map(({ forms }) => forms[0] ?? '');
  const parts = [...words.map(word => /\d+/.exec(word)?.[0] ?? wordFor(word, target)), ...terms];
  // A file name such as "talk.mp4" would come out as a bare number.
  if (/\p{L}/u.test(source) && !/\p{L}/u.test(parts.join(''))) parts.unshift(wordFor(source, target));
  const text = parts.join(target === 'ja' ? '' : ' ');
  const { forbidden, unknown } = negations[target];
  return [text, !keepsWarning(source, text, target) && forbidden, !keepsCannotKnow(source, text, target) && unknown]
    .filter(Boolean)
    .join(' ');
}

/** What the site's short videos are about. A search for these must find them, so they are translated truly. */
const topicWords: readonly Readonly<Record<TranslationTarget, string>>[] = [
  { ko: '강아지', en: 'puppy', ja: '子犬' },
  { ko: '고양이', en: 'cat', ja: '猫' },
  { ko: '오리', en: 'duck', ja: 'アヒル' },
  { ko: '동물', en: 'animal', ja: '動物' },
];

function wordFor(word: string, target: TranslationTarget): string {
  const topic = topicWords.find(forms => Object.values(forms).includes(word.toLowerCase()));
  if (topic) return topic[target];
  const words = vocabulary[target];
  const sum = Array.from(word, character => character.codePointAt(0) ?? 0).reduce((total, code) => total + code, 0);
  return words[sum % words.length] ?? '';
}

interface Offered {
  id: number;
  text: string;
}

/** The candidate that says most, with texts in its own words. */
export function pickClip(candidates: readonly Offered[]) {
  const [best] = [...candidates].sort((a, b) => b.text.length - a.text.length);
  if (!best) return undefined;
  const headline = beginning(best.text);
  const reason = `${headline} · 도입부터 결론까지 담긴 구간입니다.`;
  return { candidateId: best.id, headline, reason, hooks: [headline] };
}

function beginning(text: string): string {
  const words = text
    .replace(/\[[^\]]*\]/g, ' ')
    .trim()
    .split(/\s+/);
  const kept = words.filter((_, index) => words.slice(0, index + 1).join(' ').length <= 24);
  return (kept.join(' ') || text.slice(0, 24)).replace(/[.,!?。]+$/, '').trim();
}

interface Row {
  rank: number;
  sourceTitle: string;
}

const endings: Readonly<Record<TranslationTarget, string>> = { ko: '장면이에요', en: 'in one scene', ja: 'の場面です' };

export function describeScenes(rows: readonly Row[], language: TranslationTarget) {
  return rows.map(({ rank, sourceTitle }) => {
    const title = translate(sourceTitle, language);
    // A description that repeats its title isn't drawn, so it tells the words the other way round.
    const retold = translate(sourceTitle.split(/\s+/).reverse().join(' '), language);
    const told = retold.includes(title.slice(0, 60)) ? wordFor(`${rank}${sourceTitle}`, language) : retold;
    return { rank, title: title.slice(0, 60), description: `${told} ${endings[language]}`.slice(0, 180) };
  });
}

const hashtags: Readonly<Record<TranslationTarget, string>> = {
  ko: '#오늘의영상 #짧은영상 #추천영상',
  en: '#shorts #daily #story',
  ja: '#今日の動画 #短い動画 #おすすめ',
};

export function describeUpload(
  { headline, transcript }: { headline: string; transcript: string },
  language: TranslationTarget,
) {
  const told = translate(transcript || headline, language);
  const title = language === 'ko' ? headline : writeHeadline(headline, language);
  return { title, description: `${told} ${endings[language]} ${hashtags[language]}` };
}

const lineEndings: Readonly<Record<TranslationTarget, string>> = {
  ko: '핵심 정리',
  en: 'in one minute',
  ja: 'のポイント',
};

export function writeHeadline(said: string, language: TranslationTarget): string {
  return `${inBrief(said, language, 3)} ${lineEndings[language]}`;
}

const sentenceEndings: Readonly<Record<TranslationTarget, string>> = {
  ko: '순서로 차근차근 알려드려요.',
  en: 'is explained step by step.',
  ja: 'を順番に紹介します。',
};

export function writeCommentary(said: string, language: TranslationTarget): string {
  return `${inBrief(said, language, 4)} ${sentenceEndings[language]}`;
}

/** What is said, in so many words: its first ones where it is Korean already. */
function inBrief(said: string, language: TranslationTarget, count: number): string {
  const words = language === 'ko' ? said.match(/[가-힣]{2,}/g) : undefined;
  return words?.slice(0, count).join(' ') ?? translate(said.slice(0, 10 * count), language);
}
