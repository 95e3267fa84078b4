import {
  countNonZeroConsonants,
  decomposeJamo,
  fixKoreanParticleAfterNoun,
  PARTICLES,
  phoneticJamoSimilarity,
  soundAlikeEnds,
  splitTrailingKoreanParticle,
  syllablesOf,
} from './korean-text';

// Recognition hears names and products as other syllables, as several words, or half in Latin letters.

/** Mishearings that need no glossary. */
const REPAIRS: [pattern: RegExp, text: string][] = [
  [/지금까지\s+([가-힣]{2,6})\s+mi(?![a-z])\s*보겠습니다/gi, '지금까지 $1였습니다'],
  [/(?:암암|알암|아람)\s*설정/g, '알림 설정'],
  [/(무기|유기|혼합)\s*[좌자]차(?:\s+nt(?![a-z]))?/gi, '$1자차'],
  [/([가-힣])\s+(이에요|예요|거든요|잖아요)(?=[.!?,\s]|$)/g, '$1$2'],
];

const PARTICLE_AT_END = `(?:(${PARTICLES})(?![가-힣]))?`;
const HALF_LATIN = new RegExp(`([a-z]{3,})\\s+([가-힣]{2,6}?)(${PARTICLES})?(?![가-힣])`, 'gi');
/** Words that a stray "nt" follows, each pattern with the least similarity that they must have to a term. */
const TRAILING_NT: [pattern: RegExp, similarity: number][] = [
  [new RegExp(`([가-힣]{1,4}\\s+[가-힣]{1,4})\\s+nt${PARTICLE_AT_END}(?![a-z])`, 'gi'), 0.85],
  [new RegExp(`([가-힣]{2,6})\\s+nt${PARTICLE_AT_END}(?![a-z])`, 'gi'), 0.88],
];
const LAST_WORD = /^([가-힣]+)([.!?~,·)]*)$/;

/** Letters with which a Latin spelling of a syllable can begin, by the syllable's first consonant. */
const LATIN_INITIALS: Record<string, string> = {
  ㄱ: 'gkcq',
  ㄲ: 'gkcq',
  ㄴ: 'nk',
  ㄷ: 'dt',
  ㄸ: 'dt',
  ㄹ: 'rl',
  ㅁ: 'm',
  ㅂ: 'bvp',
  ㅃ: 'bvp',
  ㅅ: 'sc',
  ㅆ: 'sc',
  ㅇ: 'aeiouwy',
  ㅈ: 'jzgx',
  ㅉ: 'jzg',
  ㅊ: 'ct',
  ㅋ: 'kcq',
  ㅌ: 't',
  ㅍ: 'pf',
  ㅎ: 'hfw',
};

/** The text with near misses of the terms written as the terms. */
export function snapGlossaryLoanwordOrthography(text: string, glossary: string[]): string {
  const repaired = REPAIRS.reduce((result, [pattern, replacement]) => result.replace(pattern, replacement), text);
  const terms = glossary.map(term => term.trim().split(/\s+/));
  const phrases = terms.filter(words => words.every(word => /^[가-힣]{2,8}$/.test(word)));
  const longestFirst = [3, 2].flatMap(count => phrases.filter(({ length }) => length === count));
  const words = new Set(terms.flat().filter(word => /^[가-힣]{3,12}$/.test(word) && countNonZeroConsonants(word) >= 2));
  return [...words].reduce(snapWord, longestFirst.reduce(snapPhrase, repaired));
}

/** Which words are spellings of a term. */
interface Spellings {
  /** How many syllables a spelling may have more or less than the term. */
  slack: number;
  /** The least similarity of a spelling to the term, 0 to 1. */
  least: number;
  accepts?(spelling: string, similarity: number): boolean;
}

/**
 * What was spoken, in the spelling of the term; nothing when it is none of its spellings.
 * A last syllable can be a particle or belong to the noun: the closer reading counts. Titles bring their particles into
 * the glossary, and the spoken one stays all the same.
 */
export function spelledAs(
  term: string,
  spoken: string,
  { slack, least, accepts = () => true }: Spellings,
): string | undefined {
  const [best] = readingsOf(spoken)
    .filter(({ stem }) => lengthsDiffer(stem, term) <= slack)
    .map(reading => ({ ...reading, similarity: phoneticJamoSimilarity(term, reading.stem, least) }))
    .filter(({ stem, similarity }) => similarity >= least && accepts(stem, similarity))
    .sort((a, b) => b.similarity - a.similarity);
  if (!best) return undefined;
  if (best.similarity === 1) return withParticle(term, best.particle);
  const own = splitTrailingKoreanParticle(term);
  const heard = splitTrailingKoreanParticle(spoken);
  if ((own?.stem ?? term) === (heard?.stem ?? spoken)) return undefined;
  const swapsParticles = !best.particle && own && heard && own.particle !== heard.particle;
  return swapsParticles ? withParticle(own.stem, heard.particle) : withParticle(term, best.particle);
}

const withParticle = (noun: string, particle = '') => noun + fixKoreanParticleAfterNoun(noun, particle);

function readingsOf(word: string): { stem: string; particle: string }[] {
  const split = splitTrailingKoreanParticle(word);
  return [{ stem: word, particle: '' }, ...(split ? [split] : [])];
}

const lengthsDiffer = (a: string, b: string) => Math.abs(a.length - b.length);

/**
 * Whether a part of the text may sound like the term. Most terms of a glossary don't, which saves comparing them with
 * every word.
 */
const isHeardIn = (text: string, term: string, least: number) =>
  soundAlikeEnds(syllablesOf(text), term, least).length > 0;

/** The text with near misses of a term of two or three words written as the term, also where it was heard as fewer. */
function snapPhrase(text: string, words: string[]): string {
  const term = words.join('');
  if (!isHeardIn(text, term, 0.68)) return text;
  const beginning = words.slice(0, -1);
  const windows = words.length === 3 ? [3, 2] : [2];
  return windows.reduce((current, size) => {
    // Two words of a phrase that is complete already would be taken for the whole.
    const tokens = size < words.length ? new RegExp(`${words.join('\\s+')}\\S*|\\S+`, 'g') : /\S+/g;
    return joinTokens(current.match(tokens) ?? [], [size], ({ heads, last }) => {
      if (!heads.every(head => /^[가-힣]{2,8}$/.test(head))) return undefined;
      const isMiddleHeard = size === 3 && heads[1] === words[1];
      const spelled = spelledAs(term, heads.join('') + last, {
        slack: 2,
        least: words.length === 2 ? 0.82 : isMiddleHeard ? 0.68 : 0.72,
        accepts: spelling => spelling[0] === term[0],
      });
      return spelled && [...beginning, spelled.slice(beginning.join('').length)].join(' ');
    });
  }, text);
}

/** Goes through the tokens and writes those that `join` takes together as one, trying the window sizes in their order. */
function joinTokens(
  tokens: string[],
  sizes: number[],
  join: (window: { heads: string[]; last: string }) => string | undefined,
): string {
  const written: string[] = [];
  for (let index = 0; index < tokens.length; ) {
    let taken = 1;
    let text = tokens[index] ?? '';
    for (const size of sizes) {
      const heads = tokens.slice(index, index + size - 1);
      const [, last, tail = ''] = tokens[index + size - 1]?.match(LAST_WORD) ?? [];
      const joined = last && join({ heads, last });
      if (!joined) continue;
      taken = size;
      text = joined + tail;
      break;
    }
    written.push(text);
    index += taken;
  }
  return written.join(' ');
}

function snapWord(text: string, term: string): string {
  const isLong = term.length >= 4;
  const hangul = isLong ? snapLatin(text, term) : text;
  if (!isHeardIn(hangul, term, 0.86)) return hangul;
  const whole = isLong ? mergeSplitGlossaryTokens(hangul, term) : hangul;
  return whole.replace(/[가-힣]+/g, run => {
    if (run.length < 3 || run.length > 14) return run;
    const spelled = spelledAs(term, run, {
      slack: 1,
      least: isLong ? 0.87 : 0.88,
      accepts(spelling, similarity) {
        if (spelling.length === term.length) return isLong || spelling[0] === term[0];
        return isLong && spelling.length >= 4 && similarity >= 0.88;
      },
    });
    return spelled ?? run;
  });
}

function snapLatin(text: string, term: string): string {
  const initials = LATIN_INITIALS[decomposeJamo(term).charAt(0)] ?? '';
  const spelledOut = text.replace(HALF_LATIN, (match: string, latin: string, ending: string, particle?: string) => {
    const isTerm = term.length > ending.length && term.endsWith(ending);
    return isTerm && initials.includes(latin.charAt(0).toLowerCase()) ? withParticle(term, particle) : match;
  });
  return TRAILING_NT.reduce(
    (current, [pattern, threshold]) =>
      current.replace(pattern, (match: string, spoken: string, particle?: string) => {
        const plain = spoken.replace(/\s+/g, '');
        const isTerm = [
          { spelling: plain, least: threshold },
          { spelling: `${plain}엔트`, least: 0.72 },
        ].some(
          ({ spelling, least }) =>
            lengthsDiffer(spelling, term) <= 1 && phoneticJamoSimilarity(term, spelling, least) >= least,
        );
        return isTerm ? withParticle(term, particle) : match;
      }),
    spelledOut,
  );
}

/** The text with the term in one word where it was heard as two or three. */
function mergeSplitGlossaryTokens(text: string, term: string): string {
  return joinTokens(text.split(' '), [3, 2], ({ heads, last }) => {
    const parts = [...heads.map(head => head.replace(/[.!?~,]+$/, '')), last];
    if (!parts.slice(0, -1).every(part => /^[가-힣]{1,6}$/.test(part))) return undefined;
    // A word before or after the term, such as "그", must not vanish in it.
    const isCloserWithoutOne = (similarity: number) =>
      [parts.slice(1), parts.slice(0, -1)]
        .flatMap(rest => readingsOf(rest.join('')))
        .some(({ stem }) => phoneticJamoSimilarity(term, stem, similarity) >= similarity);
    return spelledAs(term, parts.join(''), {
      slack: 1,
      least: 0.86,
      accepts: (_, similarity) => !isCloserWithoutOne(similarity),
    });
  });
}
