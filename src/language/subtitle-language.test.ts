/*
 * Checks how captions in two languages are fitted into a height, and how cues gain and keep Korean
 * lines as the subtitle language changes. The layout test uses a wrapper that gives each word its
 * own row, so the number of rows is known beforehand. The other test uses a mock translator to see
 * which cues are sent out.
 */
import { expect, test, vi } from 'vitest';
import type { TimedText } from '../model/translation';
import { bilingualCaptionRows, type WrapText, withSubtitleLanguage } from './subtitle-language';
import { shortOf } from './testing';

test('both languages keep all their rows, only the size shrinks', () => {
  const surface = document.createElement('canvas').getContext('2d');
  if (!surface) throw new Error('no canvas');
  const oneWordARow: WrapText = (_, text) => text.split(' ');
  const view = { captionOriginal: 'one two', captionTranslation: '하나 둘' };
  const rowsIn = (maxHeight: number) =>
    bilingualCaptionRows(surface, view, 300, { size: 40, maxHeight, wrapText: oneWordARow });

  // Four rows of 54 need exactly 216, so the full size still fits.
  expect(rowsIn(4 * 40 * 1.35)).toEqual({ rows: ['one', 'two', '하나', '둘'], size: 40, lineHeight: 54 });
  // 210 is just too low for 216. One step down to 36.8 needs about 199.
  expect(rowsIn(210).size).toBeCloseTo(40 * 0.92);
  expect(rowsIn(1).rows).toHaveLength(4);
  // No size fits a height of 1, so shrinking ends after 23 steps, at about 5.9, with the rows
  // intact.
  expect(rowsIn(1).size).toBeCloseTo(40 * 0.92 ** 23);
  expect(surface.font).toContain('Pretendard');
});

test('older English and Korean subtitles go back to the source and keep their Korean lines', async () => {
  const english = shortOf([
    { start: 0, end: 1, text: 'Hello', translationKo: '안녕', translationKoVersion: 2 },
    { start: 1, end: 2, text: 'Bye', translationKo: '옛 번역', translationKoVersion: 1 },
  ]);
  const translate = vi.fn(async (cues: TimedText[]) => cues.map(() => '잘 가'));
  const both = await withSubtitleLanguage(english, 'en-ko', { translate });
  // Only the line with version 1 is sent again; the one with version 2 is kept.
  expect(translate.mock.calls[0]?.[0]).toEqual([{ start: 1, end: 2, text: 'Bye' }]);
  expect(both.subtitleCues?.map(cue => cue.translationKo)).toEqual(['안녕', '잘 가']);

  // Going back needs no translator, and the cues keep their Korean lines for another switch.
  const original = await withSubtitleLanguage(both, 'original');
  expect([original.subtitleLanguage, original.subtitleCues]).toEqual(['original', both.subtitleCues]);
  await expect(withSubtitleLanguage(shortOf([]), 'en-ko')).rejects.toThrow('영어 자막이 필요해요');
});
