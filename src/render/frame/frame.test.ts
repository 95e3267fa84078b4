/*
 * Checks composed frames mainly through the texts they write: a spy on `fillText` records each
 * row's position, size and colour in drawing order. Most tests compose a whole frame from a small
 * view, while a few call the clocks, the level labels or their resolvers directly. One reads
 * pixels instead, to see what is transparent. All rely on a surface of 720 × 1280, from which the
 * expected numbers follow, and on fonts loaded beforehand.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import '../../shared/fonts.css';
import { EMPHASIS_COLOR } from '../../model/look';
import { addCarriedTemplate } from '../../model/templates';
import { resolveClockMode } from '../../timeline/short-length';
import type { FrameView } from '../picture/picture';
import { textBoxes } from '../text/text-boxes';
import { ensureTextFonts } from '../text/text-settings';
import { drawBetweenClock, drawCenterClock } from './clocks';
import { composeFrame } from './layout-renderer';
import { drawSegmentLevel, resolveSegmentLevelStyle, segmentLevelLabel } from './segment-levels';

function newSurface(): CanvasRenderingContext2D {
  const surface = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 }).getContext('2d');
  if (!surface) throw new Error('No surface');
  return surface;
}

interface Written {
  /**
   * The string of a single `fillText` call, which is less than a line where emphasised words are
   * written apart.
   */
  text: string;
  y: number;
  /** The size of the font in pixels. */
  size: number;
  colour: unknown;
}

/** What `draw` writes, row by row. */
function written(draw: (surface: CanvasRenderingContext2D) => void): Written[] {
  // The replaced `fillText` paints nothing, but measuring still works, so rows break as they would
  // in a real frame.
  const surface = newSurface();
  const rows: Written[] = [];
  vi.spyOn(surface, 'fillText').mockImplementation((text, _x, y) => {
    // Takes the second word of the font, so `600 18px …` gives 18. It needs a weight in front: the
    // canvas leaves out a normal weight of 400, and the size would then be NaN.
    rows.push({ text, y, size: Number.parseFloat(surface.font.split(' ')[1] ?? ''), colour: surface.fillStyle });
  });
  draw(surface);
  return rows;
}

const frame = (view: FrameView, time?: number) => written(surface => composeFrame(surface, { view, time }));

const LONG = '면수를 한 국자 남겨 두었다가 마지막에 버터와 함께 넣고 세게 흔들면 소스가 면에 딱 붙어요';

// Row breaks and sizes depend on measured widths, which would differ with a fallback font.
beforeAll(() => ensureTextFonts({}));

test('heading and caption stand where the design has them', () => {
  const rows = frame({ style: 'layout-dark', headline: '핵심', caption: '짧은 자막' });
  expect(rows).toHaveLength(2);
  // 14% of 1280 is 179.2, and 0.086 of 720 is 61.92.
  expect(rows[0]).toMatchObject({ text: '핵심', y: expect.closeTo(179.2), size: expect.closeTo(61.92) });
  // The caption's top is 864. Its single row of 1.3 × 43.2 = 56.16 pixels then moves down by 45%
  // of what is left in a band of 268.8.
  expect(rows[1]).toMatchObject({ text: '짧은 자막', y: expect.closeTo(959.688), size: expect.closeTo(43.2) });
});

test.each(['layout-dark', 'layout-comment', 'split-white', 'kinetic', 'custom-enlarged'])(
  'enlarged texts keep their end in %s, and are not smaller for it',
  style => {
    const layout = { kind: 'plain', background: '#101010', foreground: '#ffffff', accent: '#ffcc00' };
    // Registered first, because `custom-enlarged` in the list above is found only as a carried
    // template.
    addCarriedTemplate({ template: { id: 'custom-enlarged', name: '내 템플릿', layout } });
    const headline = '3,900원 "무한리필" 실화? 사장님께 직접 물어봤다';
    const drawn = (scale: number) =>
      frame({ style, headline, caption: LONG, textStyle: { headlineScale: scale, captionScale: scale } });
    const usual = drawn(1);
    for (const enlarged of [1.18, 1.35, 1.6].map(drawn)) {
      // Comparing the joined rows with the full texts catches a dropped word as well as an
      // ellipsis.
      expect(enlarged.map(({ text }) => text).join(' ')).toBe(`${headline} ${LONG}`);
      // The first row belongs to the heading and the last to the caption. Enlarging may be held
      // back by the room, but mustn't end below the usual size; the 0.001 allows for rounding.
      for (const place of [0, -1]) {
        expect(enlarged.at(place)?.size).toBeGreaterThan((usual.at(place)?.size ?? 0) - 0.001);
      }
    }
  },
);

test('an outlined text is light inside, and so are its emphasised words', () => {
  const textStyle = { captionBgStyle: 'outline' } as const;
  const words = { captionEmphasis: 'keywords', captionKeywords: '자막' } as const;
  const outlined = frame({ style: 'layout-white', caption: '짧은 자막', textStyle, ...words });
  // The emphasised word is written by a call of its own, so the one caption line gives two
  // entries.
  expect(outlined.slice(-2).map(({ colour }) => colour)).toEqual(['#ffffff', EMPHASIS_COLOR]);
});

test('choosing a colour does not move a caption, choosing a place does', () => {
  const yOf = (textStyle: FrameView['textStyle']) =>
    frame({ style: 'layout-dark', caption: '짧은 자막', textStyle }).at(-1)?.y;
  // 67.5 is the design's own place, so storing it with a colour doesn't count as a choice and the
  // caption still moves down.
  expect(yOf({ captionY: 67.5, captionColor: '#ffffff' })).toBeCloseTo(959.688);
  expect(yOf({ captionY: 67.5, captionVAlign: 'auto' })).toBeCloseTo(959.688);
  // `top` switches the move off: 67.5% of 1280 is 864.
  expect(yOf({ captionY: 67.5, captionVAlign: 'top' })).toBeCloseTo(864);
  // Another place is a choice, so the caption stays exactly there, at 70% of 1280.
  expect(yOf({ captionY: 70 })).toBeCloseTo(896);
});

test.each(['layout-dark', 'layout-comment', 'split-white', 'kinetic'])(
  'no words are lost and nothing overlaps in %s',
  style => {
    const view: FrameView = { style, caption: LONG, channelName: '자취생의 저녁', showSegmentLevel: true };
    const rows = frame(view, 0);
    const caption = rows.filter(({ text }) => LONG.includes(text));
    expect(caption.map(({ text }) => text).join(' ')).toBe(LONG);
    // The upper bound for captions is 1041.6 pixels, the height at which the level labels are
    // taken to begin.
    const levelTop = 0.845 * 1280 - 40;
    for (const { y, size } of caption) expect(y + size).toBeLessThan(levelTop);

    const note = '면수의 전분이 유화제 역할을 해요';
    const noted = frame({ ...view, caption: '짧은 자막', reinterpretationNote: note }, 0);
    const bar = noted.find(({ text }) => text === note);
    // The last match is taken since a comment card also writes the channel's name over the
    // caption.
    const channel = noted.filter(({ text }) => text === '자취생의 저녁').at(-1);
    // A missing bar falls back to 1280, the frame's lower edge, so the check fails instead of
    // passing by accident.
    expect(channel?.y).toBeGreaterThan((bar?.y ?? 1280) + (bar?.size ?? 0));
  },
);

test('a caption that fits two rows keeps its words when even rows would need three', () => {
  // Fits two rows at 85% of the width, but not at 78%.
  const caption = '가나다라마바사아자차 카타파하거 너더러머버서어저처커 터퍼허고노';
  // The ellipsis is removed only for the filter. A shortened row is thus still found and then
  // fails the comparison below.
  const rows = frame({ style: 'layout-dark', caption }).filter(({ text }) => caption.includes(text.replace('…', '')));
  expect(rows.map(({ text }) => text).join(' ')).toBe(caption);
});

test('emphasised words stay legible on a ground that the template did not choose', () => {
  const emphasis = { caption: '말하는 단어', captionEmphasis: 'keywords', captionKeywords: '단어' } as const;
  const colourOn = (captionBgStyle?: 'card-light', captionEmphasisColor?: string) =>
    frame({ style: 'layout-highlight', ...emphasis, captionEmphasisColor, textStyle: { captionBgStyle } }).at(-1)
      ?.colour;
  // In turn: the template's colour on its own ground, its replacement on a light card, and a
  // chosen colour that is kept on that card.
  expect([colourOn(), colourOn('card-light'), colourOn('card-light', '#2458d3')]).toEqual([
    ...['#ffe08a', '#ff785e', '#2458d3'],
  ]);

  const coloursIn = (captionBackground: string, captionEmphasisColor?: string) =>
    ['layout-highlight', 'split-white'].map(style => {
      const textStyle = { boxes: textBoxes({ captionBackground }) };
      return frame({ style, ...emphasis, captionEmphasisColor, textStyle }).at(-1)?.colour;
    });
  // On white both templates give up their own colour for the same blue; on the dark box each keeps
  // its own. A chosen colour stays even where it is pale on white.
  expect(coloursIn('#ffffff')).toEqual(['#2458d3', '#2458d3']);
  expect(coloursIn('#111b34')).toEqual(['#ffe08a', '#f7df58']);
  expect(coloursIn('#ffffff', '#53d9e9')).toEqual(['#53d9e9', '#53d9e9']);
});

test('a channel without a name of its own is in no frame', () => {
  const layout = { kind: 'plain', background: '#101010', foreground: '#ffffff', accent: '#ffcc00' };
  addCarriedTemplate({ template: { id: 'custom-channel', name: '내 템플릿', layout } });
  const textStyle = { boxes: textBoxes(undefined) };
  for (const view of [{ style: 'custom-channel' }, { style: 'layout-dark', textStyle }]) {
    // The short heading takes one row, so any further row must be the channel's name.
    const shows = (channelName?: string) => frame({ ...view, headline: '제목', channelName }).length > 1;
    // `내 채널` counts as no name, just like an empty or absent one.
    expect([undefined, '', '내 채널', '느린 부엌'].map(shows)).toEqual([false, false, false, true]);
  }
});

test('commentary can be switched off, and a blank one is none', () => {
  const notes = (view: FrameView) => frame({ style: 'layout-dark', ...view }).filter(({ text }) => text === '해설');
  // The filter compares exactly, so a match also shows that the blanks around the note were
  // trimmed.
  expect(notes({ reinterpretationNote: ' 해설 ' })).toHaveLength(1);
  expect(notes({ reinterpretationNote: '해설', showReinterpretation: false })).toHaveLength(0);
});

test('the player shows through a frame that lies over it, and the surface is left as it was', () => {
  const surface = newSurface();
  // Filling the surface first makes the later alpha of 0 meaningful: the frame has to clear that
  // area, not merely leave it undrawn.
  surface.fillStyle = '#123456';
  surface.fillRect(0, 0, 720, 1280);
  composeFrame(surface, { view: { style: 'layout-dark', caption: '자막' }, overPlayer: true, time: 1 });
  const alphaAt = (x: number, y: number) => surface.getImageData(x, y, 1, 1).data[3];
  // The first point lies in the video's area and the second above it.
  expect([alphaAt(360, 620), alphaAt(360, 20)]).toEqual([0, 255]);
  expect([surface.fillStyle, surface.globalAlpha, surface.textBaseline]).toEqual(['#123456', 1, 'alphabetic']);
  // Without `overPlayer` the same point is opaque, even though no picture is given.
  composeFrame(surface, { view: { style: 'layout-dark' } });
  expect([...surface.getImageData(360, 620, 1, 1).data]).toEqual([8, 9, 10, 255]);
});

test('the clock counts what has played', () => {
  const view: FrameView = {
    showCenterClock: true,
    cuts: [
      { start: 0, end: 5 },
      { start: 10, end: 15 },
    ],
  };
  const clock = (shown: FrameView, time: number) =>
    written(surface => drawCenterClock(surface, shown, 720, 1280, time))[0]?.text;
  // 7 lies in the gap, so the clock stands at the 5 seconds of the first cut; 12 adds two of the
  // second.
  expect([7, 12].map(time => clock(view, time))).toEqual(['00:05', '00:07']);
  // 6010 − 5 = 6005 seconds, shown as 100:05 since minutes don't roll over into hours. A time
  // before the start shows zero, not a negative value.
  expect([clock({ clockMode: 'center', start: 5 }, 6010), clock({ clockMode: 'center', start: 5 }, 0)]).toEqual([
    '100:05',
    '00:00',
  ]);
  // An explicit `clockMode` wins over `showCenterClock`.
  expect(resolveClockMode({ clockMode: 'none', showCenterClock: true })).toBe('none');
  // Fractions of a second are cut off, not rounded: 20.9 shows 00:20.
  const card = written(surface => drawBetweenClock(surface, 720, 1280, 20.9, 3, 3, {}));
  expect(card.map(({ text }) => text)).toEqual(['00:20', '템3 (3/3)']);
});

// Each row holds the custom text and the label expected for level 3. An empty text uses the
// default, `{n}` and written numbers are replaced without their leading zero, a text without a
// number gets one appended, and of a comma list without numbers the first entry is used.
test.each([
  ['', '템3'],
  ['Top{n}', 'Top3'],
  ['레벨 01', '레벨 3'],
  ['보너스', '보너스 3'],
  ['가방, 파우치', '가방 3'],
  ['1단계 / 추천템 1', '3단계 / 추천템 3'],
])('the third level of "%s" is "%s"', (segmentLevelCustom, label) => {
  expect(segmentLevelLabel({ segmentLevelStyle: 'custom', segmentLevelCustom }, 3)).toBe(label);
});

test('the level of a gap is the coming one, and many levels fit the frame', () => {
  // Cuts run from 0 to 5, 10 to 15 and so on up to 75, with gaps of five seconds between them.
  const cuts = Array.from({ length: 8 }, (_, index) => ({ start: 10 * index, end: 10 * index + 5 }));
  const pills = (time: number) =>
    written(surface => drawSegmentLevel(surface, { showSegmentLevel: true, cuts }, 720, 1280, time));
  // The active pill is told apart by its text colour alone; -1 would mean that none is active.
  const active = (time: number) => pills(time).findIndex(({ colour }) => colour === '#111a0c');
  // 3 is inside the first cut, 7 in the gap before the second, and 99 after the end, where the
  // last level stays active.
  expect([3, 7, 99].map(active)).toEqual([0, 1, 7]);
  expect(pills(0)).toHaveLength(8);
  expect(resolveSegmentLevelStyle({ segmentLevelStyle: 'gone' })).toBe('tem');
});
