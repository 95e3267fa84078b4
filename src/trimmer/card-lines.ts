import { buildReinterpretationNote } from '../copy/commentary';
import { cleanCue } from '../copy/cue-text';
import { buildRecommendationHeadline } from '../copy/headline';
import { resolveMusicPhraseMeta } from '../copy/music-settings';
import type { KeptSegment, TimeSpan } from '../model/ranges';
import type { CopyOptions, Recommendation, RecommendationCue, RecommendKind } from '../model/recommendation';
import type { SubtitleCue, TranscriptWord } from '../model/transcript';
import { spokenSummary } from '../recommend/recommendation-data';
import { wordsBetween } from '../speech/transcript/line-text';
import { keptSpan, totalSeconds } from '../timeline/kept-time';
import { isSameSpan, LONGEST_SECONDS, overlapSeconds, SHORTEST_SECONDS, tenth } from '../timeline/times';
import type { Side, Trimmer } from './trimmer-state';

// The cards of the recommendations: their lines and texts, and what is said just before and after them.

/** What the texts of a card are made from. */
export type CardSource = Pick<Trimmer, 'allCues' | 'recommendKind' | 'music' | 'title'>;

export const kindOf = ({ recommendKind }: CardSource, card: Recommendation): RecommendKind =>
  card.recommendKind ?? recommendKind;

const phraseOf = ({ music }: CardSource, card: Recommendation) =>
  resolveMusicPhraseMeta({
    phraseStyle: card.musicPhraseStyle ?? music.phraseStyle,
    customPhrase: card.musicCustomPhrase ?? music.customPhrase,
  });

export const isSameLine = (a: TimeSpan, b: TimeSpan): boolean => isSameSpan(a, b, 0.08);

const hasText = ({ text }: SubtitleCue) => text.trim() !== '';

const cleanPools = new WeakMap<SubtitleCue[], Partial<Record<RecommendKind, SubtitleCue[]>>>();

/** All lines of the source, cleaned once for each kind. */
function cleanPool(cues: SubtitleCue[], kind: RecommendKind): SubtitleCue[] {
  const pools = cleanPools.get(cues) ?? {};
  cleanPools.set(cues, pools);
  pools[kind] ??= cues.map(cue => cleanCue(cue, kind));
  return pools[kind];
}

/** The lines of a card, which it keeps. They follow the source until the creator changes one. */
export function cuesForRecommendation(source: CardSource, card: Recommendation): RecommendationCue[] {
  if (!card._cuesEdited) card.cues = deriveLines(source, card);
  return card.cues;
}

function deriveLines(source: CardSource, card: Recommendation): RecommendationCue[] {
  const kind = kindOf(source, card);
  const spoken = cleanPool(source.allCues, kind).filter(cue => overlapSeconds(cue, card) >= 0.12);
  const own = (card.cues ?? []).filter(cue => !cue.standIn).map(cue => cleanCue(cue, kind));
  for (const lines of [spoken, own]) {
    const filled = lines.length > 1 ? lines.filter(hasText) : [];
    if (filled.length) return filled.map(line => ({ ...line }));
  }
  const [only] = [...spoken, ...own];
  if (only && hasText(only)) return spreadLine(only, card, kind);
  return standInLines(source, card, kind);
}

/** The lines that a card's single line of speech gives: several when it holds several phrases. */
function spreadLine(line: RecommendationCue, card: Recommendation, kind: RecommendKind): RecommendationCue[] {
  const text = line.text.trim();
  const pieces = text
    .replace(/([.?!])\s+/g, '$1\n')
    .split(/\s*[,·\n]\s*/)
    .filter(Boolean);
  if (pieces.length > 1) {
    const start = line.start || card.start;
    const seconds = Math.max(1, (line.end || card.end) - start);
    const timeOf = (index: number) => tenth(start + (seconds * index) / pieces.length);
    const { hidden } = line;
    return pieces.map((piece, index) => ({
      start: timeOf(index),
      end: timeOf(index + 1),
      text: piece.trim(),
      ...(hidden && { hidden }),
    }));
  }
  const middle = tenth((card.start + card.end) / 2);
  if (kind === 'music' || card.end - card.start < 8 || line.start >= middle) return [{ ...line }];
  const rest = card.summary && card.summary !== line.text ? card.summary : '(이어서 말하는 대사)';
  return [
    { ...line, end: middle },
    { start: middle, end: card.end, text: rest, standIn: true },
  ];
}

/** Something to read on a card whose speech nobody has recognised. */
function standInLines(source: CardSource, card: Recommendation, kind: RecommendKind): RecommendationCue[] {
  const { start, end, headline, summary } = card;
  if (kind === 'music') {
    return [{ start, end, text: headline || `🎵 ${phraseOf(source, card).shortLabel}`, standIn: true }];
  }
  const middle = tenth((start + end) / 2);
  const first = headline || summary || '핵심 추천 대사';
  const second = summary && summary !== first ? summary : '추천 하이라이트 대사';
  return [
    { start, end: middle, text: first, standIn: true },
    { start: middle, end, text: second, standIn: true },
  ];
}

/**
 * Writes the headline and the commentary that a card lacks, unless the creator cleared them. `spoken` answers what is
 * said in the card.
 */
export function fillCardTexts(card: Recommendation, options: CopyOptions, spoken: () => SubtitleCue[]): void {
  card.showReinterpretation ??= true;
  const needsHeadline = !card.headlineEdited && !card.headline?.trim();
  const needsNote = !card.reinterpretationEdited && !card.reinterpretationNote?.trim();
  if (!needsHeadline && !needsNote) return;

  const cues = spoken();
  const transcript = cues.flatMap(({ text }) => text.trim() || []).join(' ') || spokenSummary(card);
  const given = { ...options, cues };
  if (needsHeadline) card.headline = buildRecommendationHeadline(cues[0]?.text ?? '', transcript, given);
  if (!needsNote) return;
  const shown = cues.filter(({ hidden }) => !hidden);
  const told = shown.length < cues.length ? shown.map(({ text }) => text).join(' ') : transcript;
  card.reinterpretationNote = buildReinterpretationNote({ ...given, transcript: told, headline: card.headline });
}

/** Fills the texts of a card that came without them. */
export function ensureRecCopyFields(source: CardSource, card: Recommendation): void {
  const { id: phraseStyle, customPhrase } = phraseOf(source, card);
  const options = { kind: kindOf(source, card), title: source.title, phraseStyle, customPhrase };
  fillCardTexts(card, options, () => linesSaidIn(source, card));
}

/** What is said in a card. Unlike the lines that it shows, they are as they were recognised, and nothing stands in. */
function linesSaidIn(source: CardSource, card: Recommendation): SubtitleCue[] {
  const own = (card.cues ?? []).filter(({ standIn }) => !standIn);
  if (card._cuesEdited) return own;
  const kind = kindOf(source, card);
  const spoken = cleanPool(source.allCues, kind).filter(cue => overlapSeconds(cue, card) >= 0.12);
  const lines = spoken.length ? spoken : own.map(cue => cleanCue(cue, kind));
  return lines.filter(cue => hasText(cue) && cue.source !== 'commentary');
}

export function formatRecSmallSummary(card: Recommendation): string {
  const { summary = '' } = card;
  const headline = card.headline?.trim();
  const note = card.showReinterpretation === false ? '하단 해설 꺼짐' : card.reinterpretationNote?.trim();
  if (headline && note) return `✏️ ${headline} · 💬 ${note}`;
  if (headline) return summary && summary !== headline ? `${headline} · ${summary}` : headline;
  return note ? `💬 ${note}` : summary || '핵심 추천 구간';
}

export interface AdjacentCue {
  cue: SubtitleCue;
  /** The offer is what the card cuts off of its own first or last line. */
  partial: boolean;
  /** Where the time begins that adding the line would bring in. */
  start: number;
  end: number;
}

const spokenLines = new WeakMap<SubtitleCue[], SubtitleCue[]>();

function neighbours(cues: SubtitleCue[]): SubtitleCue[] {
  const known = spokenLines.get(cues);
  if (known) return known;
  const lines = cleanPool(cues, 'talk')
    .filter(cue => Number.isFinite(cue.start) && cue.end > cue.start && hasText(cue))
    .sort((a, b) => a.start - b.start);
  spokenLines.set(cues, lines);
  return lines;
}

/** The line that is said just before or after a card, or the part of its own that it cuts off. */
export function adjacentCueForRec(
  { allCues }: Pick<CardSource, 'allCues'>,
  card: Recommendation,
  lines: RecommendationCue[],
  side: Side,
): AdjacentCue | undefined {
  if (!allCues.length) return undefined;
  const { start, end } = keptSpan(card);
  const isNew = (cue: SubtitleCue) => !lines.some(line => isSameLine(line, cue));
  if (side === 'next') {
    const last = lines.at(-1);
    if (last && last.end > end + 0.15) {
      return { cue: cleanCue(last, 'talk'), partial: true, start: end, end: last.end };
    }
    const floor = Math.min(end, last?.end ?? end) - 0.35;
    const cue = neighbours(allCues).find(cue => cue.end > end + 0.12 && cue.start >= floor && isNew(cue));
    return cue && { cue: { ...cue }, partial: false, start: end, end: cue.end };
  }
  const first = lines[0];
  if (first && first.start < start - 0.15) {
    return { cue: cleanCue(first, 'talk'), partial: true, start: first.start, end: start };
  }
  const ceiling = Math.max(start, first?.start ?? start) + 0.35;
  const cue = neighbours(allCues).findLast(cue => cue.start < start - 0.12 && cue.end <= ceiling && isNew(cue));
  return cue && { cue: { ...cue }, partial: false, start: cue.start, end: start };
}

/**
 * Segments that play `maxKept` seconds at most: what is too much goes at the edge opposite to `side`. None ends later than
 * before, because it may end with the source.
 */
export function trimOppositeEdgeForLimit(
  segments: readonly KeptSegment[],
  side: Side,
  maxKept = LONGEST_SECONDS - 0.1,
) {
  const cuts = segments
    .map(({ start, end }) => ({ start: tenth(start), end: Math.min(end, tenth(end)) }))
    .filter(({ start, end }) => end - start >= SHORTEST_SECONDS)
    .sort((a, b) => a.start - b.start);
  const total = totalSeconds(cuts);
  let excess = Math.ceil((total - maxKept) * 10) / 10;
  while (excess > 0.001) {
    const segment = side === 'next' ? cuts[0] : cuts.at(-1);
    if (!segment) break;
    const length = tenth(segment.end - segment.start);
    if (length <= excess + 0.1) {
      cuts.splice(cuts.indexOf(segment), 1);
      excess -= length;
      continue;
    }
    if (side === 'next') segment.start = tenth(segment.start + excess);
    else segment.end = tenth(segment.end - excess);
    excess = 0;
  }
  const trimmed = cuts.length ? Math.max(0, tenth(total - totalSeconds(cuts))) : 0;
  return { cuts, start: cuts[0]?.start ?? 0, end: cuts.at(-1)?.end ?? 0, trimmed };
}

/** The sound that goes with a deleted line: the line, with the pause beside it where nobody speaks. */
export function soundOfLine(
  line: TimeSpan,
  before: TimeSpan | undefined,
  after: TimeSpan | undefined,
  card: TimeSpan,
): TimeSpan {
  const start = startOfSound();
  const end = endOfSound();
  return { start: start < card.start + 0.25 ? card.start : start, end: end > card.end - 0.25 ? card.end : end };

  function startOfSound(): number {
    if (!before) return card.start;
    const pause = line.start - before.end;
    if (!after && pause > 0 && before.end > card.start + 0.2) return Math.min(line.start, before.end + 0.15);
    return pause >= 0 && pause <= 0.6 ? Math.max(before.end, line.start - 0.15) : line.start;
  }

  function endOfSound(): number {
    if (!after) return card.end;
    const pause = after.start - line.end;
    if (!before && pause > 0 && after.start < card.end - 0.2) return Math.max(line.end, after.start - 0.12);
    return pause >= 0 && pause <= 0.6 ? Math.min(after.start, line.end + 0.25) : line.end;
  }
}

/** Where a text is divided: at the caret, else at the blank that is nearest to its middle. */
export function splitPosition(text: string, caret: number | undefined): number {
  if (caret && caret < text.length) return caret;
  const middle = Math.floor(text.length / 2);
  const next = text.indexOf(' ', middle);
  if (next >= 0 && next - middle <= 6) return next;
  const previous = text.lastIndexOf(' ', middle);
  return previous > 0 && middle - previous <= 6 ? previous : middle;
}

/** When the second half of a divided line begins: always inside the line. */
export function splitTime({ start, end }: TimeSpan, head: string, tail: string): number {
  const share = Math.min(0.8, Math.max(0.2, head.length / (head.length + tail.length)));
  const time = tenth(start + Math.max(0.4, end - start) * share);
  return time > start && time < end ? time : start + (end - start) * share;
}

/**
 * The two lines that a line gives when its text is divided. Each keeps the words that it shows, and the second begins
 * with its first one.
 */
export function splitCue(line: RecommendationCue, position: number): [RecommendationCue, RecommendationCue] {
  const { start, end, text, words, asrWords, timing, standIn, correctionSource, spellingCorrected, hidden } = line;
  const half = (from: number, to: number) => {
    const part = text.slice(from, to);
    const first = from + part.length - part.trimStart().length;
    const shown = part.trim();
    return { text: shown, words: words && wordsBetween(words, first, first + shown.length) };
  };
  const [head, tail] = [half(0, position), half(position, text.length)];
  const next = tail.words?.[0]?.start ?? nextHeard(asrWords, head.text, tail.text);
  const time = next && next > start && next < end ? next : splitTime({ start, end }, head.text, tail.text);
  const marks = { timing, standIn, correctionSource, spellingCorrected, hidden };
  return [
    { start, end: time, ...head, ...marks, asrWords: asrWords?.filter(word => word.start < time) },
    { start: time, end, ...tail, ...marks, asrWords: asrWords?.filter(word => word.start >= time) },
  ];
}

/** When the second half of a rewritten line begins: with the heard word that is nearest to its share of the letters. */
function nextHeard(heard: readonly TranscriptWord[] = [], head: string, tail: string): number | undefined {
  const [first, ...others] = heard;
  const last = others.at(-1);
  if (!first || !last) return undefined;
  const share = splitTime({ start: first.start, end: last.end }, head, tail);
  const distance = ({ start }: TranscriptWord) => Math.abs(start - share);
  return others.sort((a, b) => distance(a) - distance(b))[0]?.start;
}
