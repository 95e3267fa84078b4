import { oneLine } from '../../shared/text';
import { snapGlossaryLoanwordOrthography, spelledAs } from './glossary-spelling';
import { fixKoreanParticleAfterNoun, hasSoundAlike, syllablesOf } from './korean-text';

// A small model that corrects subtitles also invents: each of its lines keeps what the original line supports.

/** What a corrected line is held against. */
interface Original {
  text: string;
  /** The text with the terms as the glossary writes them. */
  snapped: string;
  /** The glossary's terms of one word and 4 to 12 syllables. */
  terms: string[];
}

/**
 * The pattern for the beginning of a word. Web views of older phones can't look behind, so the character before it is
 * caught as $1.
 */
const ALONE = '(^|[^가-힣])';
const WORD_END = '(?=[\\s.!?~,]|$)';
const PARTICLE = '([을를이가은는도만])(?![가-힣])';
const STANDS = '받침대|거치대|지지대';

const HOURS = ['한', '두', '세', '네', '다섯', '여섯', '일곱', '여덟', '아홉', '열', '열한', '열두'];
const MEASURE = '(?:한|두|세|네|반|\\d+)\\s*(?:스쿱|스푼|방울|알|잔|컵|조각|장|포|캡슐)';

const LAST_VERB = /([가-힣]+(?:어요|아요|해요|워요|여요|네요|거든요|잖아요|시죠|니다|세요))[.!?]?$/;
const CLOSED = /(?:요|다|시죠)[.!?]?$/;
/** Matches the ending "a place where …", which models take for the beginning of a product. */
const PLACE_ENDING = /(?:^|[^가-힣])(?:[가-힣]{1,6}\s+데(?:거든요|잖아요|예요|네요|요|죠)|데(?:거든요|잖아요))[.!?]?$/;
const WORD_ENDING =
  /(?:이에요|예요|거든요|잖아요|입니다|네요|으로|로|에서|에게|부터|까지|을|를|이|가|은|는|에|의|도|만|와|과)$/;
/** Parts of verbs and of the nouns that may be joined: no invention, whatever the original says. */
const COMMON_PARTS = new RegExp(
  '어요|아요|해요|워요|여요|네요|거든요|잖아요|시죠|니다|세요|겠어요|주시고|해주시|보겠습|드리겠|알려드|마무리|생각합|느껴집|유지됩|달라집|' +
    '촉촉해|깔끔합|부드러|자연스러|시원하|따뜻하|중요하|필요하|좋아하|유명하|간단하|비슷하|잡아주|내려주|올려주|발라주|넣어주|섞어주|' +
    `${STANDS}|서포트`,
);

/** As much of the model's correction as the original line supports. */
export function reconcilePolishedCueWithOriginal(original: string, polished: string, glossary: string[] = []): string {
  const text = oneLine(original);
  const corrected = oneLine(polished);
  if (!text || !corrected) return corrected;
  const terms = glossary.map(term => term.trim()).filter(term => /^[가-힣]{4,12}$/.test(term));
  const source: Original = { text, snapped: snapGlossaryLoanwordOrthography(text, terms), terms };
  const withTerms = terms.reduce((line, term) => restoreTerm(line, term, source), corrected);
  const line = REPAIRS.reduce((current, repair) => repair(current, source), withTerms);
  if (!inventsPlace(line, source) && !inventsWord(line, source)) return line;
  return /[.!?]$/.test(line) && !/[.!?]$/.test(source.snapped) ? `${source.snapped}.` : source.snapped;
}

function restoreTerm(line: string, term: string, source: Original): string {
  const shortened = undoExpansion(line, term, source);
  if (!source.snapped.includes(term)) return shortened;
  return restoreMeasure(restoreSpelling(shortened, term, source), term, source);
}

/** Takes back a term that the model made of its first syllables, as when "수분을" became "수분크림을". */
function undoExpansion(line: string, term: string, { text, snapped }: Original): string {
  const beginning = term.slice(0, 2);
  const [, , particle] = text.match(new RegExp(ALONE + beginning + PARTICLE)) ?? [];
  if (!particle || text.includes(term.slice(2)) || snapped.includes(term)) return line;
  return line.replace(new RegExp(ALONE + term + PARTICLE, 'g'), `$1${beginning}${particle}`);
}

/** Mends a term that is in the original and that the model has damaged. */
function restoreSpelling(line: string, term: string, { snapped }: Original): string {
  if (line.includes(term)) return line;
  const truncated = new RegExp(`${ALONE}${term.slice(0, -1)}(으로|로|를|을|가|이|는|은|와|과)?${WORD_END}`, 'g');
  const completed = line.replace(
    truncated,
    (_, before: string, particle = '') => before + term + fixKoreanParticleAfterNoun(term, particle),
  );
  if (completed.includes(term)) return completed;
  const sharesAnEnd = (spelling: string) => spelling.startsWith(term.slice(0, 2)) || spelling.endsWith(term.slice(-2));
  const candidates = new RegExp(`${ALONE}(?:[a-z]{2,}\\s*([가-힣]{2,6})|([가-힣]{3,12}))${WORD_END}`, 'gi');
  const respelled = line.replace(candidates, (match: string, before: string, ending?: string, word?: string) => {
    if (ending) return term.endsWith(ending) ? before + term : match;
    const spelled = word && spelledAs(term, word, { slack: 2, least: 0.68, accepts: sharesAnEnd });
    return spelled ? before + spelled : match;
  });
  return respelled.includes(term) ? respelled : snapped;
}

/** Brings back a measure after a term, as when "콜라겐파우더 한 스푼을" became "콜라겐파우더를". */
function restoreMeasure(line: string, term: string, { snapped }: Original): string {
  const [, measure, spoken] = snapped.match(new RegExp(`${term}\\s+(${MEASURE})(?:${PARTICLE})?`)) ?? [];
  if (!measure || line.includes(measure)) return line;
  return line.replace(new RegExp(`${term}(?:${PARTICLE})?`), (_, written = '') => {
    return `${term} ${measure}${fixKoreanParticleAfterNoun(measure, spoken ?? written)}`;
  });
}

const COMPOUNDS = [
  new RegExp(`${ALONE}(발|손목|노트북|모니터|독서|책)\\s+(${STANDS})`, 'g'),
  new RegExp(`${ALONE}(럼버|헤드|암|풋|백|넥)\\s+(서포트|레스트)`, 'g'),
];

/** What a correction gets wrong whatever the source is about, in the order of their repair. */
const REPAIRS: ((line: string, source: Original) => string)[] = [
  line => COMPOUNDS.reduce((current, compound) => current.replace(compound, '$1$2$3'), line),
  restoreModifier,
  restoreHours,
  restoreSpaces,
  restoreComparison,
  restoreEnding,
];

/** Brings back a word that gave way to an ending, as when "잡아야 균형 밸런스를" became "잡아야 합니다. 밸런스를". */
function restoreModifier(line: string, { text }: Original): string {
  const spoken =
    /([가-힣]+(?:어야|아야|해야|둬야))\s+(?!합니다)([가-힣]{2,4})\s+((?:서포트|받침대|거치대|지지대|밸런스|루틴|케어)[가-힣]{0,3})/;
  const [, verb, modifier, noun] = text.match(spoken) ?? [];
  if (!verb) return line;
  return line.replace(new RegExp(`${verb}\\s*합니다\\s*[.!?]?\\s*${noun}`, 'g'), `${verb} ${modifier}${noun}`);
}

/** Writes hours in words again, as when "세 시" became "3시". */
function restoreHours(line: string, { text }: Original): string {
  const spoken = new RegExp(`${ALONE}(${HOURS.toReversed().join('|')})\\s+(시[가-힣]{0,3})`, 'g');
  return Array.from(text.matchAll(spoken)).reduce((current, [, , hour = '', rest]) => {
    const digits = new RegExp(`(^|\\D)${HOURS.indexOf(hour) + 1}\\s*${rest}`, 'g');
    return current.replace(digits, `$1${hour} ${rest}`);
  }, line);
}

/** Parts words that the model joined, as when "천연 화장품" became "천연화장품". */
function restoreSpaces(line: string, { text, snapped, terms }: Original): string {
  const spoken = new RegExp(`${ALONE}([가-힣]{2})\\s+([가-힣]{4,6})(?=[\\s.!?,]|$)`, 'g');
  const compound = new RegExp(
    `(?:${STANDS}|서포트|요거트|아마이드|데오드란트)(?:으로|로|을|를|이|가|은|는|에|의|도|만|와|과)?$`,
  );
  return Array.from(text.matchAll(spoken)).reduce((current, [, , first = '', second = '']) => {
    const isOneWord = terms.includes(first + second) || compound.test(second);
    if (isOneWord || !snapped.includes(`${first} ${second}`)) return current;
    return current.replace(new RegExp(`${ALONE}${first}${second}(?=[\\s.!?,]|$)`, 'g'), `$1${first} ${second}`);
  }, line);
}

/** Brings back the words of a comparison, as when "손 씻기보다" became "손씻기보다" or "손받침대보다". */
function restoreComparison(line: string, { text }: Original): string {
  const [, , object, verb] = text.match(new RegExp(`${ALONE}([가-힣]{1,3})\\s+([가-힣]{1,3}기)\\s*보다`)) ?? [];
  if (!object || object === '꽃' || object === '향') return line;
  return line.replace(new RegExp(`${ALONE}${object}(?:받침대|거치대|${verb})보다`, 'g'), `$1${object} ${verb}보다`);
}

/** Gives the line the original's last verb when it no longer ends like a sentence. */
function restoreEnding(line: string, { text }: Original): string {
  const [, verb] = text.match(LAST_VERB) ?? [];
  return verb && !CLOSED.test(line) ? line.replace(/[가-힣A-Za-z0-9]+[.!?]?$/, `${verb}.`) : line;
}

function inventsPlace(line: string, { text, terms }: Original): boolean {
  if (!PLACE_ENDING.test(text) || !/데[가-힣]{2,}[.!?]?$/.test(line)) return false;
  return !terms.some(term => term.startsWith('데') && line.includes(term));
}

function inventsWord(line: string, { snapped, terms }: Original): boolean {
  const heard = syllablesOf(snapped);
  if (heard.length < 2) return false;
  return (line.match(/[가-힣]+/g) ?? [])
    .filter(({ length }) => length >= 4 && length <= 12)
    .map(word => word.replace(WORD_ENDING, ''))
    .some(stem => {
      if (stem.length < 4 || heard.includes(stem) || COMMON_PARTS.test(stem)) return false;
      if (terms.some(term => term.includes(stem) || stem.includes(term))) return false;
      return !hasSoundAlike(heard, stem, { slack: 1, least: 0.68 });
    });
}
