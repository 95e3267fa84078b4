import type { TextSurface } from '../../language/subtitle-language';
import { APP_FONT } from '../../model/look';
import { replaceEmoji } from '../../shared/emoji';
import { hangul, japaneseScript, kana } from '../../shared/script-classes';
import { cutText } from '../../shared/text';

// Breaks texts into rows that fit.

interface FittedText {
  /** The fitted font, as the surface reports it. */
  readonly font: string;
  readonly size: number;
  readonly lineHeight: number;
  readonly rows: readonly string[];
}

interface HeadingFit {
  /** Largest size in pixels. */
  size: number;
  /** The creator's factor in `size`. A text that was made larger shrinks as far as one of the usual size. */
  scale?: number;
  weight?: number;
  family?: string;
  maxLines?: number;
}

interface TextFit extends HeadingFit {
  /** Line height by font size. */
  lineRatio?: number;
  /** Smallest size by the largest, for a text that was not made larger. */
  minScale?: number;
}

/** Line height of a heading by its font size. */
export const HEADING_LINE = 1.284;

/** Marks that stay with the character before them when a row is broken. */
const closingMarks = /^[、。，．！？!?：:；;）)］\]｝}」』】》〉]+$/;
const openingMarks = /^[（([［{｛「『【《〈]+$/;

type Fits = (row: string) => boolean;

/** The text without emoji, and with single blanks. */
export function sanitizeCanvasText(text: string | undefined): string {
  return replaceEmoji(text ?? '')
    .replace(/[^\S\n]{2,}/g, ' ')
    .trim();
}

/** The rows of a text at a width, at least one. A text that goes on after `maxLines` ends in "…". */
export function wrapText(
  surface: TextSurface,
  text: string | undefined,
  width: number,
  maxLines = Number.POSITIVE_INFINITY,
): string[] {
  const fits: Fits = row => surface.measureText(row).width <= width;
  const paragraphs = sanitizeCanvasText(text).split('\n');
  const rowsOf = (cut: (word: string) => string[]) =>
    paragraphs.flatMap(paragraph => wrapParagraph(paragraph, fits, cut));
  const readable = rowsOf(phrases);
  if (readable.length <= maxLines) return readable;
  // Whole phrases leave more of a row empty.
  const rows = rowsOf(word => [word]);
  if (rows.length <= maxLines) return rows;
  return [...rows.slice(0, maxLines - 1), endedRow(rows[maxLines - 1] ?? '', fits)];
}

/** Breaks between words, and inside a word only where it is wider than a whole row: between its phrases if it can. */
function wrapParagraph(paragraph: string, fits: Fits, cut: (word: string) => string[]): string[] {
  const rows: string[] = [];
  let row = '';
  const finishRow = () => {
    rows.push(row.trimEnd());
    row = '';
  };
  for (const word of paragraph.split(/\s+/)) {
    const isTooWide = !fits(word);
    if (row && (isTooWide || !fits(row + word))) finishRow();
    const pieces = isTooWide ? cut(word).flatMap(phrase => (fits(phrase) ? phrase : lineUnits(phrase))) : [word];
    for (const piece of pieces) {
      if (isTooWide && row && !fits(row + piece)) finishRow();
      row += piece;
    }
    if (row) row += ' ';
  }
  finishRow();
  return rows;
}

const japaneseWords = 'Segmenter' in Intl ? new Intl.Segmenter('ja', { granularity: 'word' }) : undefined;

/**
 * The phrases of a Japanese text, which has no blanks: each is a word with the particles and endings in Hiragana behind
 * it.
 */
function phrases(text: string): string[] {
  if (!japaneseWords || !kana.test(text)) return [text];
  const found: string[] = [];
  for (const { segment } of japaneseWords.segment(text)) {
    const before = found.at(-1);
    if (before === undefined || isPhraseStart(before, segment)) found.push(segment);
    else found[found.length - 1] = before + segment;
  }
  return found;
}

function isPhraseStart(before: string, word: string): boolean {
  if (closingMarks.test(word)) return false;
  return /[、。！？]$/.test(before) || (/\p{Script=Hiragana}$/u.test(before) && !/^\p{Script=Hiragana}+$/u.test(word));
}

/** The pieces between which a word may be broken. */
function lineUnits(word: string): string[] {
  const units: string[] = [];
  let opening = '';
  for (const character of graphemes(word)) {
    if (openingMarks.test(character)) opening += character;
    else if (closingMarks.test(character) && units.length && !opening) units.push(units.pop() + character);
    else {
      units.push(opening + character);
      opening = '';
    }
  }
  return opening ? [...units, opening] : units;
}

const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter() : undefined;

/** Characters as a reader counts them; older web views know only code points. */
function graphemes(text: string): string[] {
  return segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : Array.from(text);
}

/** The row with "…" behind as much of it as still fits. */
function endedRow(row: string, fits: Fits): string {
  let kept = row;
  while (kept && !fits(`${kept}…`)) {
    const lastSpace = kept.lastIndexOf(' ');
    kept = lastSpace > 0 ? kept.slice(0, lastSpace) : graphemes(kept).slice(0, -1).join('');
  }
  return `${kept}…`;
}

/** The text in at most `length` UTF-16 code units, 64 when not given. A cut text ends in "…". */
export function shortenText(text: string | undefined, length = 64): string {
  const whole = (text ?? '').trim();
  if (whole.length <= length) return whole;
  const kept = cutText(whole, length - 1).trimEnd();
  const isSpaced = !hangul.test(kept) && !japaneseScript.test(kept);
  const lastSpace = kept.lastIndexOf(' ');
  const isCutInWord = isSpaced && lastSpace > 0 && /\S/.test(whole.charAt(length - 1));
  return `${isCutInWord ? kept.slice(0, lastSpace) : kept}…`;
}

/** The rows of a text in the largest font in which it fits. Leaves that font set on the surface. */
export function fittedTextRows(
  surface: TextSurface,
  text: string,
  width: number,
  height: number,
  fit: TextFit,
): FittedText {
  const { maxLines, ...fitted } = fitFont(surface, text, width, height, fit, /[、。！？]/g);
  return { ...fitted, rows: wrapText(surface, text, width, maxLines) };
}

/**
 * Sets the largest font in which the text fits. `marks` don't count as characters of the last row, which may not
 * hold one or two kana alone.
 */
function fitFont(
  surface: TextSurface,
  text: string,
  width: number,
  height: number,
  { size, scale = 1, weight = 700, family = APP_FONT, maxLines = 8, lineRatio = 1.3, minScale = 0.6 }: TextFit,
  marks: RegExp,
) {
  const setSize = (pixels: number) => {
    surface.font = `${weight} ${pixels}px ${family}`;
  };
  const isFitting = (pixels: number) => {
    const rows = wrapText(surface, text, width);
    if (rows.length > maxLines || rows.length * pixels * lineRatio > height) return false;
    // For this alone, a text that was made larger doesn't shrink as far.
    const isCounted = pixels > size * minScale && rows.length > 1 && kana.test(text);
    const lastRow = isCounted ? rows.at(-1) : undefined;
    return lastRow === undefined || graphemes(lastRow.replace(marks, '')).length > 2;
  };
  const usual = size / Math.max(1, scale);
  const smallest = usual * minScale;
  let fitted = size;
  setSize(fitted);
  while (fitted > smallest && !isFitting(fitted)) {
    // From the usual size on, the steps are those of a text that was not enlarged: so it is never smaller than that.
    fitted = Math.max(fitted > usual ? usual : smallest, fitted * 0.96);
    setSize(fitted);
  }
  const lineHeight = fitted * lineRatio;
  // Dividing loses a trifle, which must not cost the last row.
  const rowsInHeight = Math.max(1, Math.min(maxLines, Math.floor(height / lineHeight + 1e-6)));
  return { font: surface.font, size: fitted, lineHeight, maxLines: rowsInHeight };
}

/** The rows of a text with their widths evened out. A text with line breaks of its own keeps them. */
export function balancedHeadingLines(surface: TextSurface, text: string, width: number, maxLines = 3): string[] {
  const rows = wrapText(surface, text, width, maxLines);
  const hasWholeWords = rows.join(' ') === sanitizeCanvasText(text);
  if (rows.length < 2 || !hasWholeWords || text.includes('\n') || rows.some(row => row.endsWith('…'))) return rows;
  // The second pass lets what moved between the lower rows reach the upper ones.
  for (let pass = 0; pass < 2; pass++) {
    for (let lower = rows.length - 1; lower > 0; lower--) {
      const [upperRow = '', lowerRow = ''] = rows.slice(lower - 1);
      rows.splice(lower - 1, 2, ...balancedPair(surface, upperRow, lowerRow, width));
    }
  }
  return rows;
}

/** The rows of a text with their widths evened out, as many as it needs. */
export const evenLines = (surface: TextSurface, text: string, width: number): string[] =>
  balancedHeadingLines(surface, text, width, Number.POSITIVE_INFINITY);

/** The words split into two rows that differ least in width; among equals the present split. */
function balancedPair(surface: TextSurface, upperRow: string, lowerRow: string, width: number): [string, string] {
  const text = `${upperRow} ${lowerRow}`;
  const splitAt = (index: number) => {
    const rows: [string, string] = [text.slice(0, index), text.slice(index + 1)];
    const [upper, lower] = [surface.measureText(rows[0]).width, surface.measureText(rows[1]).width];
    return { rows, difference: Math.abs(upper - lower), isFitting: upper <= width && lower <= width };
  };
  let best = splitAt(upperRow.length);
  for (let space = text.indexOf(' '); space > 0; space = text.indexOf(' ', space + 1)) {
    const split = splitAt(space);
    if (split.isFitting && split.difference < best.difference) best = split;
  }
  return best.rows;
}

/** Fitted headings by what they were made from, the oldest first. */
const headings = new Map<string, FittedText>();

/**
 * The rows of a heading in the largest font in which it fits, remembered by the arguments. Leaves that font set on the
 * surface.
 */
export function fittedHeading(
  surface: TextSurface,
  text: string,
  width: number,
  height: number,
  { size, scale = 1, weight = 800, family = APP_FONT, maxLines = 3 }: HeadingFit,
): FittedText {
  const key = JSON.stringify([text, width, height, size, scale, weight, family, maxLines]);
  const known = headings.get(key);
  if (known) {
    surface.font = known.font;
    return known;
  }
  const fit = { size, scale, weight, family, maxLines, lineRatio: HEADING_LINE };
  const { maxLines: rowLimit, ...fitted } = fitFont(surface, text, width, height, fit, /[、。！？!?]/g);
  const heading = { ...fitted, rows: balancedHeadingLines(surface, text, width, rowLimit) };
  const [oldest] = headings.keys();
  if (oldest !== undefined && headings.size >= 64) headings.delete(oldest);
  headings.set(key, heading);
  return heading;
}

/** Forgets the fitted headings, for fonts that arrive after one was measured. */
export function clearHeadingCache(): void {
  headings.clear();
}
