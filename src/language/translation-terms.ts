import type { TranslationTarget } from '../model/translation';

// Terms that models like to translate wrongly, with the forms that are right.

export interface TermHint {
  label: string;
  /** The ways to write the term; any of them will do. */
  forms: readonly string[];
}

interface TermRule {
  label: string;
  /** Finds the term in a text of any of the languages. */
  source: RegExp;
  /** What must also be in the text, for a term that has another meaning too. */
  context?: RegExp;
  forms: Readonly<Record<TranslationTarget, readonly string[]>>;
}

/** Matches "PC방", an internet cafe, but not "PC 방송" or "PC 방화벽". */
const pcRoom = /\bpc\s*방들?(?:이나|이랑|으로|에서?|까지|부터|처럼|보다|마다|하고|[은이을의과])?[은는도만]?(?![가-힣])/;

/** Terms that a translation must keep. */
const terms: readonly TermRule[] = [
  {
    label: 'Earth atmosphere',
    source: /\bearth(?:'s)?\s+atmosphere\b|지구의?\s*대기|地球の大気/i,
    forms: {
      ko: ['지구 대기', '지구의 대기'],
      en: ["Earth's atmosphere", 'Earth atmosphere'],
      ja: ['地球の大気', '地球大気'],
    },
  },
  {
    label: 'telescope',
    source: /\btelescopes?\b|망원경|望遠鏡/i,
    forms: { ko: ['망원경'], en: ['telescope'], ja: ['望遠鏡'] },
  },
  {
    label: 'astronaut',
    source: /\b(?:astro|cosmo)nauts?\b|우주비행사|宇宙飛行士/i,
    forms: { ko: ['우주비행사', '우주 비행사'], en: ['astronaut', 'cosmonaut'], ja: ['宇宙飛行士'] },
  },
  {
    label: 'space orbit',
    source: /\borbit(?:s|ing|al)?\b|궤도|공전|軌道|公転/i,
    context:
      /earth|space|telescope|satellite|planet|hubble|지구|우주|망원경|행성|태양|허블|地球|宇宙|望遠鏡|惑星|太陽|ハッブル/i,
    forms: { ko: ['궤도', '공전'], en: ['orbit'], ja: ['軌道', '周回', '公転'] },
  },
  {
    label: 'Hubble',
    source: /\bhubble\b|허블|ハッブル/i,
    forms: { ko: ['허블', 'Hubble'], en: ['Hubble'], ja: ['ハッブル'] },
  },
  {
    label: 'SpaceX',
    source: /\bspacex\b|스페이스엑스|스페이스X|スペースX|スペースエックス/i,
    forms: {
      ko: ['스페이스엑스', '스페이스X', 'SpaceX'],
      en: ['SpaceX'],
      ja: ['スペースX', 'スペースエックス', 'SpaceX'],
    },
  },
  {
    label: 'quantum mechanics',
    source: /양자역학|quantum mechanics|量子力学/i,
    forms: { ko: ['양자역학'], en: ['quantum mechanics'], ja: ['量子力学'] },
  },
  {
    label: 'classical mechanics',
    source: /고전역학|classical mechanics|古典力学/i,
    forms: { ko: ['고전역학'], en: ['classical mechanics'], ja: ['古典力学'] },
  },
  {
    label: 'internet cafe',
    source: new RegExp(`${pcRoom.source}|\\binternet cafe\\b|\\bcybercafe\\b|ネットカフェ`, 'i'),
    forms: {
      ko: ['PC방', '피시방', '인터넷 카페'],
      en: ['internet cafe', 'PC cafe', 'cybercafe'],
      ja: ['ネットカフェ', 'インターネットカフェ'],
    },
  },
  {
    label: 'music',
    source: /\bmusic\b|음악|音楽|ミュージック/i,
    forms: { ko: ['음악'], en: ['music'], ja: ['音楽', 'ミュージック'] },
  },
  {
    label: 'sunscreen',
    source: /\bsunscreen\b|선크림|자외선\s*차단제|日焼け止め/i,
    forms: { ko: ['선크림', '자외선 차단제'], en: ['sunscreen'], ja: ['日焼け止め'] },
  },
  {
    label: 'recording sound',
    source: /\brecord(?:ing)?\b[^.!?]{0,30}\b(?:sound|audio)\b|녹음|録音/i,
    forms: { ko: ['녹음'], en: ['record'], ja: ['録音', '収録'] },
  },
];

export function translationTermHints(source: string, target: TranslationTarget): TermHint[] {
  return terms
    .filter(term => term.source.test(source) && (term.context?.test(source) ?? true))
    .map(({ label, forms }) => ({ label, forms: forms[target] }));
}

/** The first term of the source that the translation lacks. */
export function missingTranslationTerm(
  source: string,
  translation: string,
  target: TranslationTarget,
): TermHint | undefined {
  const text = compact(translation);
  return translationTermHints(source, target).find(({ forms }) => !forms.some(form => text.includes(compact(form))));
}

const compact = (text: string): string => text.toLowerCase().replace(/\s+/g, '');
