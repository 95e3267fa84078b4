import type { TranslationTarget } from '../model/translation';

// Two meanings that models turn into their opposite: "don't do it", and "nobody can know".

/** Words after which "don't" and "never" forbid nothing: "Don't you love it?", "Never seen before", "Never again". */
const noCommand = [
  'i|you|he|she|it|we|they|this|that|these|those|everyone|everybody|anyone|anybody|people',
  'a|an|the|my|your|his|her|its|our|their|again|before|ever|once|more|in|on|at|to|too|so|as|than',
  'have|has|had|is|are|was|were|will|would|can|could|did|does|shall|should|might',
  'been|seen|done|gone|known|shown|thrown|grown|flown|worn|torn|born|sworn|drawn|made|felt|met|left|lost|won|kept',
  'found|told|sold|held|heard|built|sent|spent|meant|slept|taught|caught|bought|brought|thought|fought|understood',
  'broken|spoken|stolen|frozen|chosen|written|hidden|given|driven|taken|fallen|eaten|beaten|forgotten|[a-z]*[^e\\W]ed',
].join('|');

const forbids = new RegExp(
  [
    // "끝까지 마라톤" and "밥까지 말아 먹기" only look like it.
    '지\\s*(?:마세요|마십시오|(?:마라고?|마요)(?![가-힣]))',
    '(?:^|[^까])지\\s*말[아라]',
    `^(?:please\\s+)?(?:do\\s+not|don't|never)(?!\\w)(?!\\s+(?:${noCommand})(?!\\w))`,
    'ないでください|ないで下さい|てはいけません',
  ].join('|'),
  'i',
);

const prohibitions: Readonly<Record<TranslationTarget, RegExp>> = {
  ko: /지\s*[마말]|금지|면\s*안|안\s*됩니다|(?:^|\s)마(?:세요|십시오)/,
  en: /do\s+not|don't|must\s+not|never|forbidden|prohibited|no worries|no need/i,
  ja: /ないで|てはいけ|禁止|するな|与えるな|やるな|しないこと|(?:忘れ|心配)なく/,
};

/** Whether a translation of "don't" still forbids. */
export function keepsProhibition(source: string, text: string, target: TranslationTarget): boolean {
  return !forbids.test(source) || prohibitions[target].test(text);
}

/** The short forms, at a word's end: "만지지 마", "넘치지 않도록", "触らないで", but not "끝까지 마라톤" or "少ないです". */
const warns = /(?:^|[^까])지\s*마(?![가-힣])|않도록|ないで(?![すしあ])/;

const negatives: Readonly<Record<TranslationTarget, RegExp>> = {
  ko: /지\s*[마말않]|않도록|(?:^|\s)안\s|안[됩돼]|피하|금지/,
  en: /\b(?:not|no|never|without|avoid\w*|prevent\w*)\b|n['’]t\b/i,
  ja: /ない|ず|避け|禁止|防|[るうくすむ]な(?![ぁ-ん])/,
};

/** Whether a translation of a casual "don't" or of "so that it doesn't" still says no, in whatever words. */
export function keepsWarning(source: string, text: string, target: TranslationTarget): boolean {
  return !warns.test(source) || negatives[target].test(text);
}

const cannotKnow = /알\s*수가?\s*없|cannot\s+(?:know|tell|determine|predict)/i;

const negations: Readonly<Record<TranslationTarget, RegExp>> = {
  ko: /알\s*수가?\s*없|모르|불가/,
  en: /can\s*not|impossible|unable|no one knows|never know/i,
  ja: /分から|わからない|知ることはでき|特定でき|不明|見当もつかない/,
};

const certainties: Readonly<Partial<Record<TranslationTarget, RegExp>>> = {
  en: /\b(?:definitely|certainly)\s+know\b/i,
  ja: /必ず\s*(?:分かる|わかる|知ることができる|判明する)/,
};

/** Whether a translation of "nobody can know" keeps from saying that somebody does. */
export function keepsCannotKnow(source: string, text: string, target: TranslationTarget): boolean {
  return !cannotKnow.test(source) || (negations[target].test(text) && !certainties[target]?.test(text));
}
