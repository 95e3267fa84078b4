// Korean by its letters: how alike two words sound, and the particle that follows a noun.

/** The code of ㄱ, the first of the letters up to ㅣ. A letter is known by its place among them. */
const FIRST_LETTER = 0x3131;
const LETTERS = 51;
const placesOf = (letters: string) => Array.from(letters, letter => letter.charCodeAt(0) - FIRST_LETTER);

/** Letters of a syllable in their code order. A syllable without a final consonant has the final 0. */
const INITIALS = placesOf('ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ');
const VOWELS = placesOf('ㅏㅐㅑㅒㅓㅔㅕㅖㅗㅘㅙㅚㅛㅜㅝㅞㅟㅠㅡㅢㅣ');
const FINALS = placesOf('ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ');
const FIRST_SYLLABLE = 0xac00;
const SYLLABLES = 11_172;
const FINAL_RIEUL = 8;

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

/** The entities that are decoded, with "&amp;" last: what it escaped stays as it was written. */
const ENTITIES: [pattern: RegExp, text: string][] = [
  [/&nbsp;/gi, ' '],
  [/&apos;|&#39;|&#x27;/gi, "'"],
  [/&quot;|&#34;/gi, '"'],
  [/&lt;/gi, '<'],
  [/&gt;/gi, '>'],
  [/&amp;/gi, '&'],
];

/** The two forms of each particle: after a final consonant, and after a vowel. */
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

/** The text for comparisons: the Latin letters and digits that recognition writes for Korean syllables become these. */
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
  return lettersOf(text)
    .map(letter => String.fromCharCode(FIRST_LETTER + letter))
    .join('');
}

function lettersOf(text: string): number[] {
  const letters: number[] = [];
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index) - FIRST_SYLLABLE;
    if (code < 0 || code >= SYLLABLES) continue;
    letters.push(INITIALS[Math.floor(code / 588)] ?? 0, VOWELS[Math.floor((code % 588) / 28)] ?? 0);
    const final = FINALS[(code % 28) - 1];
    if (final !== undefined) letters.push(final);
  }
  return letters;
}

/** Counts the consonants that are heard: all but ㅇ. */
export function countNonZeroConsonants(text: string): number {
  return decomposeJamo(text).match(/[ㄱ-ㅆㅈ-ㅎ]/g)?.length ?? 0;
}

/** How much alike two texts sound, 0 to 1. Below `least` the answer may be 0, and comes sooner. */
export function phoneticJamoSimilarity(a: string, b: string, least = 0): number {
  const from = lettersOf(a);
  const to = lettersOf(b);
  if (!from.length || !to.length) return 0;
  const similarityAt = (cost: number) => Math.max(0, 1 - cost / Math.max(from.length, to.length));
  // The edit distances from the letters so far to the first 0, 1, 2 … letters of the other text.
  const costs = [0, ...to.map((_, index) => index + 1)];
  for (const [row, letter] of from.entries()) {
    let diagonal = row;
    let left = row + 1;
    let lowest = left;
    costs[0] = left;
    for (let column = 1; column <= to.length; column++) {
      const above = costs[column] ?? 0;
      left = Math.min(left + 1, above + 1, diagonal + substitutionCost(letter, to[column - 1]));
      costs[column] = left;
      diagonal = above;
      if (left < lowest) lowest = left;
    }
    if (similarityAt(lowest) < least) return 0;
  }
  return similarityAt(costs[to.length] ?? 0);
}

const substitutionCost = (a = 0, b = 0) => SUBSTITUTION_COSTS[a * LETTERS + b] ?? 1;

/**
 * Whether some part of the text sounds like the word: at least `least` alike, with at most `slack` syllables more or
 * less. The text consists of syllables only.
 */
export function hasSoundAlike(
  text: string,
  word: string,
  { slack, least, accepts = () => true }: { slack: number; least: number; accepts?(part: string): boolean },
): boolean {
  const shortest = Math.max(2, word.length - slack);
  return soundAlikeEnds(text, word, least).some(end => {
    for (let length = shortest; length <= Math.min(end, word.length + slack); length++) {
      const part = text.slice(end - length, end);
      if (phoneticJamoSimilarity(word, part, least) >= least && accepts(part)) return true;
    }
    return false;
  });
}

/**
 * Where parts of the text may end that are at least so much like the word, found in one pass: nothing that sounds like it
 * ends anywhere else. The letters of such a pair cost 1 − `least` each on average. So each is given that much, and what
 * ends in debt is out. The text consists of syllables only.
 */
export function soundAlikeEnds(text: string, word: string, least: number): number[] {
  const letters = lettersOf(word);
  const allowance = 1 - least;
  const debts = [0, ...letters.map((_, index) => (index + 1) * least)];
  const ends: number[] = [];
  for (let index = 0; index < text.length; index++) {
    for (const letter of lettersOf(text.charAt(index))) {
      // A part may begin anywhere, free of debt.
      let diagonal = 0;
      let left = 0;
      for (let column = 1; column <= letters.length; column++) {
        const above = debts[column] ?? 0;
        const substitution = substitutionCost(letter, letters[column - 1]) - allowance;
        left = Math.min(left + least, above + least, diagonal + substitution);
        debts[column] = left;
        diagonal = above;
      }
    }
    // Sums of fractions are never quite 0.
    if ((debts[letters.length] ?? 0) < 1e-9) ends.push(index + 1);
  }
  return ends;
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

/** A word as its stem and its particle. A noun that ends like a particle is split as well: "아이" is "아" and "이". */
export function splitTrailingKoreanParticle(word: string): { stem: string; particle: string } | undefined {
  const [, stem, particle] = word.match(NOUN_WITH_PARTICLE) ?? [];
  return stem && particle ? { stem, particle } : undefined;
}
