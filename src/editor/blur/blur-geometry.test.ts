/*
 * Checks the arithmetic of blur boxes with pictures and windows of known size: which part is
 * shown, where new boxes land in it, and where edges stop. The numbers are fractions of the source
 * picture, with boxes rounded to thousandths.
 */
import { expect, test } from 'vitest';
import { broughtInto, dragged, partInWindow, placeAtTop, placeForNew, resized } from './blur-geometry';

const wide = { width: 1920, height: 1080 };
const tall = { width: 720, height: 1280 };
const whole = partInWindow(wide, wide, 'cover', 1);

test('a window shows the middle of the picture, less of it when enlarged', () => {
  expect(whole).toEqual({ x: { min: 0, max: 1 }, y: { min: 0, max: 1 } });
  // Height decides the scale: 1280/1080 is about 1.185, against 720/1920 = 0.375 across. The
  // window thus shows 0.375/1.185 ≈ 0.316 of the width, centred.
  expect(partInWindow(wide, tall, 'cover', 1).x).toEqual({ min: 0.341796875, max: 0.658203125 });
  expect(partInWindow(wide, tall, 'contain', 1)).toEqual(whole);
  expect(partInWindow(wide, wide, 'contain', 2).y).toEqual({ min: 0.25, max: 0.75 });
});

test('new boxes lie in what is shown, each in another place', () => {
  const places = [0, 1, 2, 3].map(count => Object.values(placeForNew(count, whole)));
  expect(places).toEqual([
    [0.3, 0.03, 0.4, 0.15],
    [0.2, 0.76, 0.6, 0.15],
    [0.08, 0.08, 0.32, 0.15],
    [0.6, 0.08, 0.32, 0.15],
  ]);
  const narrow = partInWindow(wide, tall, 'cover', 1);
  // The fifth box uses the first place again, scaled to the narrow part: 0.4 × 0.316 ≈ 0.127 wide.
  expect(placeForNew(4, narrow)).toEqual({ x: 0.437, y: 0.03, w: 0.127, h: 0.15 });
  const square = partInWindow(wide, { width: 720, height: 720 }, 'cover', 1);
  expect(placeAtTop(square)).toEqual({ x: 0.382, y: 0.02, w: 0.236, h: 0.12 });
  // The right end of the part, 0.658, less the width and a margin of 0.01 gives 0.598.
  expect(broughtInto({ x: 0.9, y: 0.5, w: 0.05, h: 0.1 }, narrow)).toEqual({ x: 0.598, y: 0.5, w: 0.05, h: 0.1 });
});

test('an edge moves alone, and neither past the other one nor out of the picture', () => {
  const box = { x: 0.4, y: 0.4, w: 0.2, h: 0.2 };
  // Two whole pictures away, so that the limits decide the outcome.
  const far = { x: 2, y: 2 };
  const back = { x: -2, y: -2 };
  expect(dragged(box, 'move', far, whole)).toEqual({ ...box, x: 0.8, y: 0.8 });
  // The right edge stays at 0.6, and the left one stops at the least width, 0.025, before it.
  expect(dragged(box, 'w', far, whole)).toEqual({ ...box, x: 0.575, w: 0.025 });
  expect(dragged(box, 'w', back, whole)).toEqual({ ...box, x: 0, w: 0.6 });
  expect(dragged(box, 'n', far, whole)).toEqual({ ...box, y: 0.58, h: 0.02 });
  expect(dragged(box, 'se', far, whole)).toEqual({ ...box, w: 0.6, h: 0.6 });
  expect(dragged(box, 'se', back, whole)).toEqual({ ...box, w: 0.025, h: 0.02 });
  // Growing by 0.03 about the middle moves the left edge by half of that.
  expect(resized(box, 'w+', whole)).toEqual({ ...box, x: 0.385, w: 0.23 });
  expect(resized({ ...box, y: 0, h: 0.02 }, 'h-', whole)).toEqual({ ...box, y: 0, h: 0.02 });
});
