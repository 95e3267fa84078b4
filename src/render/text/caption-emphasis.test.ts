/*
 * Checks caption emphasis in a real page: the markup for lines and keywords, the colours painted
 * on a canvas, and the editor's controls. Markup is compared as text with brackets around the
 * emphasised parts. Painting is judged by counting pixels of each colour, which depends on the
 * font loaded beforehand.
 */
import { beforeAll, expect, test } from 'vitest';
import type { TextStyle } from '../../model/look';
import '../../shared/fonts.css';
import { setMarkup } from '../../shared/html';
import type { FrameView } from '../picture/picture';
import { captionLinesMarkup, drawCaptionLines, emphasisControls } from './caption-emphasis';

/** The lines with their emphasised parts in brackets. */
function marked(lines: string[], view: FrameView): string {
  const box = document.createElement('pre');
  setMarkup(box, captionLinesMarkup(lines, view));
  for (const word of box.querySelectorAll('span')) word.textContent = `[${word.textContent}]`;
  return box.textContent;
}

test('keywords are found as they are written, the longest first, over line breaks and never in the "…"', () => {
  // By row: repeated and empty keywords, the longer of two that begin alike, a match over two
  // lines, signs with a meaning in patterns, a full-width comma that separates nothing, and a
  // keyword that looks like a tag.
  const cases: [keywords: string, lines: string[], expected: string][] = [
    ['AI,ai,,AI', ['Ai 그리고 ai'], '[Ai] 그리고 [ai]'],
    ['핵심, 핵심 방법', ['핵심 방법이다'], '[핵심 방법]이다'],
    ['핵심 방법', ['이것이 핵심', '방법이다'], '이것이 [핵심]\n[방법]이다'],
    ['1+1\n(주)', ['1+1은 (주)와 11'], '[1+1]은 [(주)]와 11'],
    ['핵심，방법', ['핵심，그리고'], '핵심，그리고'],
    ['<b>', ['<b>굵게'], '[<b>]굵게'],
  ];
  for (const [captionKeywords, lines, expected] of cases) {
    // The lines are joined by spaces because a line break stands where the caption has a space.
    const view: FrameView = { caption: lines.join(' '), captionEmphasis: 'keywords', captionKeywords };
    expect(marked(lines, view), captionKeywords).toBe(expected);
  }
  // The keyword covers 3 to 7 of the caption, but the cut line has 4 units before its "…", so 3 to
  // 4 remains.
  const cut: FrameView = { caption: '아주 긴 문장', captionEmphasis: 'keywords', captionKeywords: '긴 문장' };
  expect(marked(['아주 긴…'], cut)).toBe('아주 [긴]…');
  // The range counts in the whole caption. The second line begins at 3, so 3 to 6 becomes its
  // first three letters.
  const spoken: FrameView = { caption: '지금 말하는 단어', captionEmphasis: 'spoken', captionActiveRange: [3, 6] };
  expect(marked(['지금', '말하는 단어'], spoken)).toBe('지금\n[말하는] 단어');
  expect(marked(['지금 말하는 단어'], { ...spoken, captionActiveRange: null })).toBe('지금 말하는 단어');
});

const FONT = '700 40px Pretendard';
// A canvas doesn't wait for a web font; without this the first drawing could use a substitute.
beforeAll(() => document.fonts.load(FONT, 'HHHH'));

/** The colours on a grey surface after two lines are drawn, most frequent first. */
function colorsOf(textStyle: TextStyle, insideBox = false): string[] {
  const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 120 });
  const surface = canvas.getContext('2d', { willReadFrequently: true });
  if (!surface) throw new Error('no surface');
  surface.fillStyle = '#808080';
  surface.fillRect(0, 0, 300, 120);
  // Set after the grey ground is painted: green stands for the text colour that a caller brings
  // along.
  Object.assign(surface, {
    font: FONT,
    textBaseline: 'top',
    textAlign: 'center',
    fillStyle: '#00ff00',
  });
  // The second line is blank and must not disturb the drawing.
  drawCaptionLines(surface, ['HHHH', ' '], 150, 20, 52, { caption: 'HHHH', textStyle }, { insideBox });
  // Drawing changes the fill and the alignment for itself and has to give both back.
  expect([surface.fillStyle, surface.textAlign]).toEqual(['#00ff00', 'center']);
  const { data } = surface.getImageData(0, 0, 300, 120);
  const counts = new Map<string, number>();
  // Four bytes make a pixel; the last, its opacity, is left out of the key.
  for (let at = 0; at < data.length; at += 4) {
    const color = data.subarray(at, at + 3).join(' ');
    counts.set(color, (counts.get(color) ?? 0) + 1);
  }
  return [...counts].sort((a, b) => b[1] - a[1]).map(([color]) => color);
}

test('a caption stands on the ground of its style, but on none inside a card', () => {
  const grey = '128 128 128';
  expect(colorsOf({}).slice(0, 2)).toEqual([grey, '0 255 0']);
  expect(colorsOf({ captionBgStyle: 'highlight-bar' }).slice(0, 3)).toEqual([grey, '37 75 244', '255 255 255']);
  // Sorted on both sides, as the order of card and ground by area doesn't matter here.
  expect(colorsOf({ captionBgStyle: 'card-light', captionBgColor: '#ff0000' }).slice(0, 3).sort()).toEqual(
    [grey, '23 32 51', '255 0 0'].sort(),
  );
  // Smoothed edges add mixed colours, so the test asks merely that these two are present.
  expect(colorsOf({ captionBgStyle: 'outline' })).toEqual(expect.arrayContaining(['9 11 16', '0 255 0']));
  // Inside a card the bar is dropped, while the chosen text colour still counts.
  expect(colorsOf({ captionBgStyle: 'highlight-bar', captionColor: '#ffff00' }, true).slice(0, 2)).toEqual([
    grey,
    '255 255 0',
  ]);
});

test("a channel's own colour is the first choice of the list", () => {
  const panel = document.createElement('div');
  // The colour is given in capitals to show that the label keeps them while the option's value is
  // in lower case. The quotes must survive being put into an attribute.
  setMarkup(panel, emphasisControls({ captionEmphasisColor: '#C8FF2F', captionKeywords: '"핵심"' }));
  const colors = panel.querySelector<HTMLSelectElement>('#edit-caption-color');
  expect(colors?.options[0]?.text).toBe('채널 색상 · #C8FF2F');
  expect(colors?.value).toBe('#c8ff2f');
  expect(panel.querySelector<HTMLInputElement>('#edit-caption-keywords')?.value).toBe('"핵심"');
});
