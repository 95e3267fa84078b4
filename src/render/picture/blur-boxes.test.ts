/*
 * Checks the life of a blur box on painted pictures: finding burned-in text, fitting and merging
 * boxes, deciding when they apply, and covering what lies below. Canvases of 960 by 540 stand in
 * for video frames, so box fractions can be worked out from the pixels at which the text was
 * drawn. Most checks use bounds instead of exact values, since sampling, blur and text rendering
 * leave some play.
 */
import { beforeAll, expect, test } from 'vitest';
import '../../shared/fonts.css';
import type { BlurBox } from '../../model/blur-box';
import {
  detectVideoBlurBoxes,
  drawBlurBoxes,
  fitBlurBoxToText,
  isBlurBoxActive,
  mergeAutoBlurBoxes,
} from './blur-boxes';
import { PATCH_HEIGHT, PATCH_WIDTH, paintBoundaryPatch } from './boundary-patch';
import { drawVideo } from './canvas-renderer';
import type { StillPicture } from './picture';

type Paint = (surface: CanvasRenderingContext2D) => void;

function surfaceOf(width: number, height: number): CanvasRenderingContext2D {
  const surface = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  if (!surface) throw new Error('No surface');
  return surface;
}

/**
 * The added videoWidth and videoHeight let a canvas pass for a video picture; the sampling code
 * finds nothing in a picture without them. The paint runs over a plain background that holds no
 * text.
 */
function still(paint: Paint, blurTime?: number): StillPicture {
  const surface = surfaceOf(960, 540);
  surface.fillStyle = '#7a8a6a';
  surface.fillRect(0, 0, 960, 540);
  paint(surface);
  return Object.assign(surface.canvas, { videoWidth: 960, videoHeight: 540, blurTime });
}

const CAPTION = '오늘의 파스타';
const CAPTION_FONT = '800 44px Pretendard';
// Canvas text does not wait for a font, so without this the captions could be drawn in a fallback
// face. The returned promise holds the tests back until the font is there.
beforeAll(() => document.fonts.load(CAPTION_FONT, CAPTION));

/** A burned-in caption: white letters with a black outline. */
const caption =
  (x: number, y: number): Paint =>
  surface => {
    // The outline goes first: the fill then covers its inner half, which leaves 6 of the 12 pixels
    // around the letters.
    surface.font = CAPTION_FONT;
    surface.lineWidth = 12;
    surface.strokeText(CAPTION, x, y);
    surface.fillStyle = '#fff';
    surface.fillText(CAPTION, x, y);
  };

const colourAt = (surface: CanvasRenderingContext2D, x: number, y: number) => [
  ...surface.getImageData(x, y, 1, 1).data,
];

test('captions are found at the top and at the bottom, and nowhere else', () => {
  const boxes = detectVideoBlurBoxes(
    still(surface => {
      caption(300, 80)(surface);
      caption(120, 500)(surface);
    }),
  );
  expect(boxes.map(({ id, auto }) => [id, auto])).toEqual([
    ['auto-blur-top', true],
    ['auto-blur-bottom', true],
  ]);
  const [top, bottom] = boxes;
  expect(top?.x).toBeLessThanOrEqual(300 / 960);
  expect(top?.y).toBeLessThan(50 / 540);
  expect((bottom?.y ?? 0) + (bottom?.h ?? 0)).toBeGreaterThan(500 / 540);
  // A baseline at 280 of 540 lies in the middle of the picture, where text is not reported.
  expect(detectVideoBlurBoxes(still(caption(300, 280)))).toEqual([]);
  expect(detectVideoBlurBoxes(still(() => undefined))).toEqual([]);
});

test('a box moves onto the text beside it, and stays where there is none', () => {
  const picture = still(caption(300, 80));
  // The box spans x 288 to 384, while the caption starts at 300 and runs on past the box, so
  // fitting has to widen it.
  const fitted = fitBlurBoxToText(picture, { x: 0.3, y: 0.1, w: 0.1, h: 0.1 });
  expect(fitted?.x).toBeLessThan(0.32);
  expect(fitted?.w).toBeGreaterThan(0.1);
  expect(fitBlurBoxToText(picture, { x: 0.3, y: 0.7, w: 0.1, h: 0.1 })).toBeUndefined();
});

test('found boxes replace automatic ones and leave those of the creator alone', () => {
  const found: BlurBox[] = [
    { id: 'auto-blur-top', x: 0.3, y: 0, w: 0.4, h: 0.1, auto: true },
    { id: 'auto-blur-bottom', x: 0, y: 0.8, w: 0.4, h: 0.1, auto: true },
  ];
  const own = (count: number) => Array.from({ length: count }, (_, i) => ({ id: `b${i}`, x: 0, y: 0, w: 0.1, h: 0.1 }));
  const ids = (boxes: BlurBox[]) => boxes.map(({ id }) => id);
  // Three own boxes leave one place under the limit of four, which the top box takes; the bottom
  // one is dropped.
  expect(ids(mergeAutoBlurBoxes(own(3), found))).toEqual(['b0', 'b1', 'b2', 'auto-blur-top']);
  expect(ids(mergeAutoBlurBoxes(own(4), found))).toEqual(ids(own(4)));
  const automatic = { id: 'auto-blur-top', x: 0.1, y: 0, w: 0.4, h: 0.1, auto: true, end: 5 };
  // The union spans x from 0.1 to 0.7, hence w 0.6. Only the area is overwritten, so the end of 5
  // survives.
  expect(mergeAutoBlurBoxes([automatic], found)[0]).toEqual({ ...automatic, w: 0.6 });
  // Without its auto flag the box counts as the creator's: it is neither widened nor joined by a
  // second one with the same id.
  const { auto: _, ...touched } = automatic;
  expect(mergeAutoBlurBoxes([touched], found.slice(0, 1))).toEqual([touched]);
  const existing = own(1);
  expect(mergeAutoBlurBoxes(existing, [])).toBe(existing);
});

test('a box applies from its start to its end', () => {
  const box = { x: 0, y: 0, w: 1, h: 1, start: 5, end: 8 };
  // The tolerance of 0.02 stretches 5 to 8 into 4.98 to 8.02. Without a time the box applies.
  expect([4.97, 4.99, 8.01, 8.03, undefined].map(time => isBlurBoxActive(box, time))).toEqual([
    ...[false, true, true, false],
    true,
  ]);
  expect(isBlurBoxActive({ ...box, start: undefined }, 0)).toBe(true);
});

test('a patch shows the colours around a spot, not the spot, and fades out', () => {
  const data = new Uint8ClampedArray(4 * PATCH_WIDTH * PATCH_HEIGHT).fill(100);
  const at = (column: number, row: number) => 4 * (row * PATCH_WIDTH + column);
  // Whitens columns 8 to 39 of rows 6 to 17 as the spot to hide; the end index of fill is
  // exclusive.
  for (let row = 6; row < 18; row++) data.fill(255, at(8, row), at(40, row));
  paintBoundaryPatch({ data }, false);
  expect(data[at(24, 12)]).toBeGreaterThan(100);
  expect(data[at(24, 12)]).toBeLessThan(115);
  // These are alpha values, from clear at the edge to opaque in the middle.
  expect([at(0, 5), at(1, 1), at(3, 12), at(24, 12)].map(index => data[index + 3])).toEqual([0, 28, 239, 255]);
});

test('a box stays on its spot of the source under any zoom, and follows the time of a still', () => {
  const half: Paint = surface => {
    surface.fillStyle = '#f00';
    surface.fillRect(240, 0, 480, 540);
  };
  const box = { x: 0.25, y: 0, w: 0.5, h: 1, end: 8 };
  const draw = (picture: StillPicture) => {
    const surface = surfaceOf(677, 381);
    drawVideo(surface, picture, 677, 381, 'cover', [box], 2);
    return surface;
  };
  // Enlarged twice, the middle half of the picture fills the frame: the box covers all of it.
  const striped = still(surface => {
    half(surface);
    surface.fillStyle = '#fff';
    for (let x = 240; x < 720; x += 4) surface.fillRect(x, 0, 2, 540);
  }, 7);
  const covered = draw(striped);
  // The picture is drawn about 1354 pixels wide, so a stripe is some 2.8 pixels wide and two
  // points 3 apart would fall on different stripes. Green tells them apart: 0 in red, 255 in
  // white.
  const [left, right] = [colourAt(covered, 300, 190), colourAt(covered, 303, 190)];
  expect(Math.abs((left[1] ?? 0) - (right[1] ?? 0))).toBeLessThan(12);
  expect(draw(Object.assign(striped, { blurTime: 8.1 })).getImageData(290, 190, 20, 1).data).toContain(255);
});

test('text under a box is illegible where the surface knows no filters', () => {
  const surface = surfaceOf(960, 540);
  // Hides "filter" from the `in` check, which sends drawBlurred down its path with the tiny copy.
  // Methods are bound to the real surface and properties are set on it, because native canvas
  // members reject a proxy as their receiver.
  const plain = new Proxy(surface, {
    has: (target, key) => key !== 'filter' && key in target,
    get: (target, key) => {
      const value = Reflect.get(target, key);
      return typeof value === 'function' ? value.bind(target) : value;
    },
    set: (target, key, value) => Reflect.set(target, key, value),
  });
  const picture = still(caption(300, 280));
  drawBlurBoxes(plain, picture, 0, 0, 960, 540, [{ x: 0.2, y: 0.4, w: 0.6, h: 0.2 }]);
  // Takes the green channel as brightness. The sample lies inside the box, across white letters
  // and black outlines that would span nearly the full range if they were still legible.
  const lumas = surface.getImageData(300, 240, 260, 40).data.filter((_, index) => index % 4 === 1);
  expect(Math.max(...lumas) - Math.min(...lumas)).toBeLessThan(60);
});
