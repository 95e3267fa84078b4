import type { KeptSegment } from '../model/ranges';
import { isTypedCue, type SubtitleCue } from '../model/transcript';
import type { CueMode, TranslatedCue } from '../model/translation';
import { hangul, hangulSyllable, japaneseScript } from '../shared/script-classes';

// Subtitles break where the speaker pauses. They are translated as whole sentences, and the translation is laid back
// onto the times of the subtitles, page by page.

/** Neighbouring cues that make one sentence. */
export interface TranslationCueGroup {
  /** The position of the sentence's first cue in the whole list of cues. */
  first: number;
  last: number;
  start: number;
  end: number;
  text: string;
}

interface CueGroupOptions {
  start?: number;
  end?: number;
  /** Kept segments: no sentence goes from one into the next. */
  cuts?: KeptSegment[];
  /** The most seconds of a sentence; 20 when absent. */
  maxSeconds?: number;
  /** The most characters of a sentence; 600 when absent. */
  maxCharacters?: number;
}

/** How long a sentence may become, by the way in which it was translated. */
export const sentenceLimits: Readonly<Record<CueMode, { maxSeconds: number; maxCharacters: number }>> = {
  'sentences-v1': { maxSeconds: 14, maxCharacters: 300 },
  'sentences-v2': { maxSeconds: 20, maxCharacters: 600 },
};

/** Where a cue's text stands among the translatable texts. A sentence stands at its first cue. */
export const cuePath = (index: number): string => `subtitleCues.${index}.text`;

const sentenceEnd = /[.!?。！？][”’"'」』）)]*$|(?:습니다|니다|어요|아요|해요|예요|죠|거든요|네요|세요|까요)[…\s]*$/;

export function translationCueGroups(cues: SubtitleCue[], options: CueGroupOptions = {}): TranslationCueGroup[] {
  const { start: from = -Infinity, end: until = Infinity, cuts = [] } = options;
  const { maxSeconds, maxCharacters } = { ...sentenceLimits['sentences-v2'], ...options };
  const edges = cuts.flatMap(({ start, end }) => [start, end]);
  const groups: TranslationCueGroup[] = [];
  let open: TranslationCueGroup | undefined;

  cues.forEach(({ start, end, text: untrimmed, source, hidden }, index) => {
    const text = untrimmed.trim();
    if (end <= from || start >= until || !text) {
      open = undefined;
      return;
    }
    const continues =
      open &&
      source === cues[open.last]?.source &&
      // What is hidden would show with the translation of the rest.
      Boolean(hidden) === Boolean(cues[open.last]?.hidden) &&
      start - open.end <= 1 &&
      open.end - start <= 0.05 &&
      end - open.start <= maxSeconds &&
      open.text.length + 1 + text.length <= maxCharacters &&
      !liesBetween(edges, open.end, start);
    if (open && continues) {
      open.last = index;
      open.end = end;
      open.text += ` ${text}`;
    } else {
      open = { first: index, last: index, start, end, text };
      groups.push(open);
    }
    if (sentenceEnd.test(text)) open = undefined;
  });
  return groups;
}

/** Whether an edge of a kept segment lies between two cues, which may reach 0.02 s over it. */
function liesBetween(edges: number[], end: number, start: number): boolean {
  return edges.some(edge => edge >= end - 0.02 && edge <= start + 0.02);
}

/** Pages of the translated sentences, on the edges of the cues. A hidden sentence has none. */
export function translatedDisplayCues(
  cues: SubtitleCue[],
  groups: TranslationCueGroup[],
  texts: Record<string, string>,
): TranslatedCue[] {
  return groups.flatMap(group => {
    const translation = texts[cuePath(group.first)] ?? '';
    const ends = pageEnds(translation, group.last - group.first + 1);
    let from = 0;
    let first = group.first;
    return ends.flatMap((end, page) => {
      const pagesToCome = ends.length - 1 - page;
      const aim = group.start + ((group.end - group.start) * end) / translation.length;
      const last = pagesToCome ? nearestEnd(cues, first, group.last - pagesToCome, aim) : group.last;
      const text = translation.slice(from, end).trim();
      const covered = cues.slice(first, last + 1);
      from = end;
      first = last + 1;
      return text ? pageCues(text, covered) : [];
    });
  });
}

/** A page over the cues that it covers; what the creator typed is marked as such. */
function pageCues(text: string, covered: SubtitleCue[]): TranslatedCue[] {
  const [first, last] = [covered[0], covered.at(-1)];
  if (!first || !last || first.hidden) return [];
  const page: TranslatedCue = {
    start: first.start,
    end: last.end,
    text,
    timing: 'translated-cue',
    translatedTiming: 'source-cue-estimate',
  };
  return [covered.some(isTypedCue) ? { ...page, correctionSource: 'manual-srt' } : page];
}

/** The cue, of those from `first` to `last`, that ends nearest to a moment. */
function nearestEnd(cues: SubtitleCue[], first: number, last: number, aim: number): number {
  const distances = cues.slice(first, last + 1).map(({ end }) => Math.abs(end - aim));
  return first + distances.indexOf(Math.min(...distances));
}

/** Letters that a viewer reads at one go. */
const PAGE_LETTERS = { eastAsian: 40, latin: 76 };
const pauseBefore = /[。！？、][」』）)]*$/;

/** Where the pages of a text end, at most `limit` of them. */
function pageEnds(text: string, limit: number): number[] {
  const isEastAsian = hangul.test(text) || japaneseScript.test(text);
  const locale = hangulSyllable.test(text) ? 'ko' : isEastAsian ? 'ja' : 'en';
  const letters = isEastAsian ? PAGE_LETTERS.eastAsian : PAGE_LETTERS.latin;
  const pages = Math.min(limit, Math.max(1, Math.ceil([...text].length / letters)));
  const breaks = pages > 1 ? pageBreaks(text, locale) : [];
  const ends: number[] = [];
  for (let page = 1; page < pages; page++) {
    const from = ends.at(-1) ?? 0;
    const aim = (text.length * page) / pages;
    const score = (end: number) =>
      Math.abs(end - aim) - (locale === 'ja' && pauseBefore.test(text.slice(0, end)) ? 8 : 0);
    const [best] = breaks
      .filter(end => end > from && text.slice(from, end).trim() && text.slice(end).trim())
      .sort((a, b) => score(a) - score(b));
    if (best === undefined) break;
    ends.push(best);
  }
  return [...ends, text.length];
}

const opensNothing = /^[,.;!?、。！？）」』】〉》]/;
const leftOpen = /[（(「『【〈《]$/;
const afterPause = /[。！？、,.!?;:\s][」』）)\s]*$/;
const boundToWord = /^[\p{Script=Hiragana}ー々ゝゞヽヾ]/u;
const katakanaEnd = /[\p{Script=Katakana}ー]$/u;
const katakanaStart = /^[\p{Script=Katakana}ー]/u;

/** Where a page may end: between words, with punctuation and Japanese particles kept at the word before them. */
function pageBreaks(text: string, locale: 'ko' | 'ja' | 'en'): number[] {
  const words = new Intl.Segmenter(locale, { granularity: 'word' }).segment(text);
  return Array.from(words, ({ index, segment }) => index + segment.length).filter(end => {
    const before = text.slice(0, end);
    const rest = text.slice(end);
    if (!rest || opensNothing.test(rest) || leftOpen.test(before)) return false;
    if (locale !== 'ja' || afterPause.test(before)) return true;
    return !boundToWord.test(rest) && !(katakanaEnd.test(before) && katakanaStart.test(rest));
  });
}
