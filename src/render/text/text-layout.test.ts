/*
 * Checks how texts are broken into rows, shortened, shrunk to fit and evened out. The tests
 * measure on a fake surface whose widths follow from counting characters, so each expected row can
 * be worked out by hand: at 10 pixels, a width of 50 holds five characters. The cache of fitted
 * headings outlives a single call and is therefore emptied before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TextSurface } from '../../language/subtitle-language';
import {
  balancedHeadingLines,
  clearHeadingCache,
  fittedHeading,
  fittedTextRows,
  sanitizeCanvasText,
  shortenText,
  wrapText,
} from './text-layout';

/** A surface on which every character is as wide as the font is high; 10 pixels before a font is set. */
function surface(): TextSurface & { measured: number } {
  const fake = {
    font: '700 10px sans',
    measured: 0,
    // Counts its calls, which is how the cache test sees whether a heading was measured again.
    measureText(text: string) {
      fake.measured += 1;
      // The size is read from the font at each call, so setting a smaller font narrows the text as
      // on a real canvas. `Array.from` counts an emoji made of two code units once.
      return { width: Array.from(text).length * Number.parseFloat(fake.font.split(' ')[1] ?? '') } as TextMetrics;
    },
  };
  return fake;
}

// Headings are remembered by text and measures, not by surface, so one test could otherwise get
// the rows of another.
beforeEach(clearHeadingCache);

test('rows break between words, and inside a word only where it is wider than a row', () => {
  // In the second case the last row would be five characters plus "…", 60 pixels in 50, so it
  // gives up one character. In the last case not even one character fits, and "…" stands alone.
  const rows: [text: string, width: number, maxLines: number | undefined, expected: string][] = [
    ['가나다 라마바사아자차카 타', 50, undefined, '가나다/라마바사아/자차카 타'],
    ['가나다 라마바사아자차카 타', 50, 2, '가나다/라마바사…'],
    ['가나다。「라마」', 30, undefined, '가나/다。/「라/마」'],
    ['one two three', 70, 1, 'one…'],
    ['첫 줄\n\n셋째 줄', 90, undefined, '첫 줄//셋째 줄'],
    ['  와 🎉🎉  진짜 👍🏽 ', 90, undefined, '와 진짜'],
    ['🎉', 90, undefined, ''],
    ['가나', 5, 1, '…'],
  ];
  for (const [text, width, maxLines, expected] of rows) {
    expect(wrapText(surface(), text, width, maxLines).join('/'), text).toBe(expected);
  }
  // The blank before the line break stays: runs of blanks shrink to one, but trimming touches just
  // the two ends of the text.
  expect(sanitizeCanvasText('a\u00a0 b ™♥\nc')).toBe('a b \nc');
});

test('Japanese breaks between its phrases where the rows allow it', () => {
  const rows = (text: string, width: number, maxLines?: number) => wrapText(surface(), text, width, maxLines).join('/');
  const heading = '初めてのお客さんが常連になったパン屋の秘密';
  expect(rows(heading, 100)).toBe('初めてのお客さんが/常連になったパン屋の/秘密');
  // Two more characters would fit in the first row, yet the second phrase moves down whole.
  expect(rows('駅前のパン屋さんが毎朝やること', 110)).toBe('駅前のパン屋さんが/毎朝やること');
  expect(rows('「味が変わったね」と並び始めました。', 90)).toBe('「味が/変わったね」と並び/始めました。');
  // Three rows hold these characters only when they are full.
  expect(rows('東京のテレビ局の裏側', 40, 3)).toBe('東京のテ/レビ局の/裏側');
});

test('a shortened text ends at a word, and never in half an emoji', () => {
  expect(shortenText('aaa bbb ccc', 9)).toBe('aaa…');
  expect(shortenText('가나다라마바사', 4)).toBe('가나다…');
  expect(shortenText('가'.repeat(64))).toHaveLength(64);
  // A cut after four code units would fall inside the emoji, so all of it goes.
  expect(shortenText('가나다😱라마', 5)).toBe('가나다…');
});

test('a font shrinks until the text fits, and no further than to its smallest size', () => {
  const text = '가나다라 마바사아 자차카타';
  // Fourteen characters at 30 pixels take 420 of 500, and the line height is 30 × 1.3.
  const whole = fittedTextRows(surface(), text, 500, 100, { size: 30 });
  expect(whole).toMatchObject({ size: 30, lineHeight: 39, rows: [text] });

  const canvas = surface();
  const shrunk = fittedTextRows(canvas, text, 200, 60, { size: 30 });
  expect(shrunk.size).toBeLessThan(30);
  expect(shrunk.rows.length * shrunk.lineHeight).toBeLessThanOrEqual(60);
  expect(canvas.font).toBe(shrunk.font);

  // The smallest size is 30 × 0.6 = 18. One row is kept although its 23.4 pixels exceed the
  // height.
  const cut = fittedTextRows(surface(), text, 100, 20, { size: 30 });
  expect(cut.size).toBe(18);
  expect(cut.rows).toEqual(['가나다라…']);

  // Three rows of this size fill the height, though it divides to a trifle less than three.
  const filled = fittedTextRows(surface(), '가나다 라마바 사아자', 80, 3 * 22.95 * 1.3, { size: 22.95 });
  expect(filled).toMatchObject({ size: 22.95, rows: ['가나다', '라마바', '사아자'] });

  // Eleven characters are one more than a row holds; alone below, the last one would look lost.
  const japanese = fittedTextRows(surface(), 'あいうえおかきくけこさ', 300, 900, { size: 30 });
  // At 30 pixels the text takes 330. Three steps of 0.96 lead to about 26.5, where it takes 292
  // and fits.
  expect(japanese.rows).toHaveLength(1);
  // Here it is alone at every size, for which an enlarged text mustn't become smaller than usual ones.
  const broken = fittedTextRows(surface(), 'あいう\nえ', 300, 900, { size: 48, scale: 1.6 });
  // Below 48 × 0.6 = 28.8 the lone character no longer counts against a size, so shrinking ends
  // well above the usual minimum of 18.
  expect(broken.size).toBeGreaterThan(27);
});

test('rows of a heading are evened out without losing or moving a word', () => {
  const even = (text: string, width: number, maxLines?: number) =>
    balancedHeadingLines(surface(), text, width, maxLines).join('/');
  // Plain wrapping gives rows of eight and two characters; moving one word makes both five.
  expect(even('하나 둘셋 넷다 여섯', 90)).toBe('하나 둘셋/넷다 여섯');
  expect(even('하나 둘셋 넷다 여섯 😱', 90)).toBe('하나 둘셋/넷다 여섯');
  expect(even('하나 둘셋 넷다\n여섯', 90)).toBe('하나 둘셋 넷다/여섯');
  expect(even('하나 둘셋 넷다 여섯 일곱 여덟', 90, 1)).toBe('하나 둘셋 넷다…');
});

test('a heading is measured once, and again when fonts have arrived', () => {
  const canvas = surface();
  const heading = () => fittedHeading(canvas, '오늘의 핵심 장면', 100, 100, { size: 20 });
  const first = heading();
  const { measured } = canvas;
  // Stands for other drawing in between: a remembered heading must set its own font again.
  canvas.font = '400 5px serif';
  expect(heading()).toBe(first);
  expect(canvas).toMatchObject({ measured, font: first.font });
  clearHeadingCache();
  expect(heading()).toEqual(first);
  expect(canvas.measured).toBeGreaterThan(measured);
});
