/** Korean by its letters: how alike two words sound, and the particle that follows a noun. */

/** Letters of a syllable in their code order. A syllable without a final consonant has the final 0. */
const INITIALS = 'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ';
const VOWELS = 'ㅏㅐㅑㅒㅓㅔㅕㅖㅗㅘㅙㅚㅛㅜㅝㅞㅟㅠㅡㅢㅣ';
const FINALS = 'ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ';
const FIRST_SYLLABLE = 0xac00;
const SYLLABLES = 11_172;
const FINAL_RIEUL = 8;

/** ㄱ to ㅣ. */
const FIRST_LETTER = 0x3131;
const LETTERS = 51;

/** Letters that speech recognition confuses. */
const SIMILAR =
  'ㅔㅣ ㅐㅔ ㅏㅔ ㅡㅣ ㅗㅜ ㅚㅔ ㅕㅔ ㅏㅘ ㅓㅝ ㅓㅑ ㅏㅑ ㄷㄹ ㄷㅌ ㄱㅋ ㄱㄲ ㅂㅍ ㅅㅆ ㅈㅊ ㄴㄹ ㅁㅂ ㅁㅇ ㄴㅇ ㅎㅇ';
/** What it costs to hear one letter as another: a row for each letter. */
const SUBSTITUTION_COSTS = Float64Array.from({ length: LETTERS ** 2 }, (_, index) => {
  const a = String.fromCharCode(FIRST_LETTER + Math.floor(index / LETTERS));
  const b = String.fromCharCode(FIRST_LETTER + (index % LETTERS));
  if (a === b) return 0;
  return SIMILAR.includes(a + b) || SIMILAR.includes(b + a) ? 0.38 : 1;
});

/** "&amp;" is last: what it escaped stays as it was written. */
const ENTITIES: [pattern: RegExp, text: string][] = [
  [/&nbsp;/gi, ' '],
  [/&apos;|&#39;|&#x27;/gi, "'"],
  [/&quot;|&#34;/gi, '"'],
  [/&lt;/gi, '<'],
  [/&gt;/gi, '>'],
  [/&amp;/gi, '&'],
];

/** By particle: the form after a final consonant, and the form after a vowel. */
const PARTICLE_FORMS: Record<string, [afterConsonant: string, afterVowel: string]> = {
  를: ['을', '를'],
  을: ['을', '를'],
  가: ['이', '가'],
  이: ['이', '가'],
  는: ['은', '는'],
  은: ['은', '는'],
  와: ['과', '와'],
  과: ['과', '와'],
  로: ['으로', '로'],
  으로: ['으로', '로'],
};

/** The particles that follow a noun, as alternatives of a pattern. */
export const PARTICLES = '으로|로|에서|에게|부터|까지|처럼|보다|를|을|가|이|는|은|와|과|도|만|의|에';
const NOUN_WITH_PARTICLE = new RegExp(`^([가-힣]+?)(${PARTICLES})$`);

export function decodeHtmlEntities(text: string): string {
  return ENTITIES.reduce((decoded, [pattern, character]) => decoded.replace(pattern, character), text);
}

/** For comparisons: the Latin letters and digits that recognition writes for Korean syllables, as these syllables. */
export function normalizePhoneticKo(text: string): string {
  return text
    .replace(/\bnt\b/gi, '엔트')
    .replace(/\bmi\b/gi, '마이')
    .replaceAll('5일', '오일');
}

/** What is heard of a text, in one run of syllables. */
export function syllablesOf(text: string): string {
  return normalizePhoneticKo(text).replace(/[^가-힣]/g, '');
}

/** The letters of the syllables; everything else is left out. */
export function decomposeJamo(text: string): string {
  let letters = '';
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index) - FIRST_SYLLABLE;
    if (code < 0 || code >= SYLLABLES) continue;
    letters += INITIALS.charAt(code / 588) + VOWELS.charAt((code % 588) / 28) + FINALS.charAt((code % 28) - 1);
  }
  return letters;
}

/** Consonants that are heard: all but ㅇ. */
export function countNonZeroConsonants(text: string): number {
  return decomposeJamo(text).match(/[ㄱ-ㅆㅈ-ㅎ]/g)?.length ?? 0;
}

/** 0 to 1: how much alike the two sound. */
export function phoneticJamoSimilarity(a: string, b: string): number {
  const from = decomposeJamo(a);
  const to = decomposeJamo(b);
  return from && to ? similarityAt(hearingCosts(from, to), from.length, to.length) : 0;
}

/**
 * Whether some part of the text sounds like the word: at least `least` alike, with at most `slack` syllables more or
 * less. The text consists of syllables only.
 */
export function hasSoundAlike(
  text: string,
  word: string,
  { slack, least, accepts }: { slack: number; least: number; accepts?(part: string): boolean },
): boolean {
  const letters = decomposeJamo(word);
  const syllables = Array.from(text, decomposeJamo);
  const shortest = Math.max(2, word.length - slack);
  for (let from = 0; from + shortest <= text.length; from++) {
    const part = syllables.slice(from, from + word.length + slack);
    // One comparison tells the costs of every beginning of the part.
    const costs = hearingCosts(letters, part.join(''));
    let length = 0;
    for (const [index, syllable] of part.entries()) {
      length += syllable.length;
      if (index + 1 < shortest || similarityAt(costs, letters.length, length) < least) continue;
      if (!accepts || accepts(text.slice(from, from + index + 1))) return true;
    }
  }
  return false;
}

const similarityAt = (costs: Float64Array, from: number, to: number) =>
  Math.max(0, 1 - (costs[to] ?? 0) / Math.max(from, to));

/** Edit distances from the letters `from` to the first 0, 1, 2 … letters of `to`. */
function hearingCosts(from: string, to: string): Float64Array {
  const costs = new Float64Array(to.length + 1).map((_, index) => index);
  for (let row = 0; row < from.length; row++) {
    const letter = (from.charCodeAt(row) - FIRST_LETTER) * LETTERS - FIRST_LETTER;
    let diagonal = row;
    let left = row + 1;
    costs[0] = left;
    for (let column = 1; column <= to.length; column++) {
      const above = costs[column] ?? 0;
      const substitution = SUBSTITUTION_COSTS[letter + to.charCodeAt(column - 1)] ?? 1;
      left = Math.min(left + 1, above + 1, diagonal + substitution);
      costs[column] = left;
      diagonal = above;
    }
  }
  return costs;
}

/** Number of the last syllable's final consonant: 0 without one, −1 when the word doesn't end in a syllable. */
function finalConsonant(word: string): number {
  const code = word.charCodeAt(word.length - 1) - FIRST_SYLLABLE;
  return code >= 0 && code < SYLLABLES ? code % 28 : -1;
}

/** The form of the particle that fits the noun, "을" for "를" after "세럼". Unchanged after Latin letters and digits. */
export function fixKoreanParticleAfterNoun(noun: string, particle: string): string {
  const final = finalConsonant(noun);
  const forms = PARTICLE_FORMS[particle];
  if (!forms || final === -1) return particle;
  const [afterConsonant, afterVowel] = forms;
  return final === 0 || (final === FINAL_RIEUL && afterVowel === '로') ? afterVowel : afterConsonant;
}

/** A noun that ends like a particle is split as well: "아이" is "아" and "이". */
export function splitTrailingKoreanParticle(word: string): { stem: string; particle: string } | undefined {
  const [, stem, particle] = word.match(NOUN_WITH_PARTICLE) ?? [];
  return stem && particle ? { stem, particle } : undefined;
}
