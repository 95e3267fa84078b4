import type { BlurGrip, PictureArea, Size } from '../../model/blur-box';
import type { Project } from '../../model/project';
import { clamp, thousandth } from '../../timeline/times';

// Where blur boxes may lie and how they are moved and sized. Everything is a fraction of the whole source picture.

interface Reach {
  min: number;
  max: number;
}

export interface PicturePart {
  x: Reach;
  y: Reach;
}

/** What a window shows of a picture that stands in its middle, magnified by `zoom`. */
export function partInWindow(picture: Size, window: Size, fit: Project['fit'] | undefined, zoom: number): PicturePart {
  const across = window.width / picture.width;
  const down = window.height / picture.height;
  const scale = zoom * (fit === 'contain' ? Math.min(across, down) : Math.max(across, down));
  return { x: middle(across / scale), y: middle(down / scale) };
}

function middle(share: number): Reach {
  const length = Math.min(1, share);
  return { min: (1 - length) / 2, max: (1 + length) / 2 };
}

/** What both parts have in common. They share their middle, so it is never nothing. */
export function commonPart(one: PicturePart, other: PicturePart): PicturePart {
  const common = (a: Reach, b: Reach) => ({ min: Math.max(a.min, b.min), max: Math.min(a.max, b.max) });
  return { x: common(one.x, other.x), y: common(one.y, other.y) };
}

/** Whether more of the box than a hair lies in the part. */
export function reachesInto({ x, y, w, h }: PictureArea, part: PicturePart): boolean {
  const reaches = (start: number, length: number, { min, max }: Reach) =>
    start + length > min + 0.01 && start < max - 0.01;
  return reaches(x, w, part.x) && reaches(y, h, part.y);
}

// Placing

/** Places for one box after the other, as fractions of the part. */
const PLACES: readonly PictureArea[] = [
  { x: 0.3, y: 0.03, w: 0.4, h: 0.15 },
  { x: 0.2, y: 0.76, w: 0.6, h: 0.15 },
  { x: 0.08, y: 0.08, w: 0.32, h: 0.15 },
  { x: 0.6, y: 0.08, w: 0.32, h: 0.15 },
];

/** The place for a new box, when `count` boxes are there already. */
export function placeForNew(count: number, part: PicturePart): PictureArea {
  const place = PLACES[count % PLACES.length] ?? { x: 0, y: 0, w: 1, h: 1 };
  const across = lengthOf(part.x, 0.16);
  const down = lengthOf(part.y, 0.16);
  const w = clamp(place.w * across, 0.05, 0.9 * across);
  const h = clamp(place.h * down, 0.04, 0.5 * down);
  return rounded({
    x: clamp(part.x.min + place.x * across, part.x.min, part.x.max - w),
    y: clamp(part.y.min + place.y * down, part.y.min, part.y.max - h),
    w,
    h,
  });
}

/** A box at the top of the part, where titles are burned in most often. */
export function placeAtTop({ x, y }: PicturePart): PictureArea {
  const across = lengthOf(x, 0.2);
  const down = lengthOf(y, 0.2);
  const w = Math.min(0.36, 0.42 * across);
  const h = Math.min(0.12, 0.14 * down);
  return rounded({ x: x.min + (across - w) / 2, y: Math.min(y.max - h, y.min + 0.02 * down), w, h });
}

/** The nearest place that lies in the part, in a size that leaves most of it uncovered. */
export function broughtInto(area: PictureArea, { x, y }: PicturePart): PictureArea {
  const w = clamp(area.w || 0.3, 0.05, 0.8 * lengthOf(x, 0.16));
  const h = clamp(area.h || 0.12, 0.04, 0.4 * lengthOf(y, 0.16));
  return rounded({
    x: clamp(area.x, x.min + 0.01, x.max - w - 0.01),
    y: clamp(area.y, y.min + 0.01, y.max - h - 0.01),
    w,
    h,
  });
}

const lengthOf = ({ min, max }: Reach, least: number) => Math.max(least, max - min);

const rounded = ({ x, y, w, h }: PictureArea): PictureArea => ({
  x: thousandth(x),
  y: thousandth(y),
  w: thousandth(w),
  h: thousandth(h),
});

// Moving and sizing. Both axes follow the same rules.

interface Span {
  start: number;
  length: number;
}

type Pull = (span: Span, by: number, reach: Reach, least: number) => Span;

const body: Pull = ({ start, length }, by, { min, max }) => ({
  start: thousandth(clamp(start + by, min, max - length)),
  length,
});

/** Pulls the left or upper edge; the far one stays where it is. */
const nearEdge: Pull = ({ start, length }, by, { min }, least) => {
  const far = start + length;
  const near = thousandth(clamp(start + by, min, far - least));
  return { start: near, length: thousandth(far - near) };
};

const farEdge: Pull = ({ start, length }, by, { max }, least) => ({
  start,
  length: thousandth(clamp(length + by, least, max - start)),
});

const bothEdges: Pull = ({ start, length }, by, { min, max }, least) => {
  const size = clamp(length + by, least, max - min);
  const near = clamp(start + (length - size) / 2, min, max - size);
  return { start: thousandth(near), length: thousandth(size) };
};

const PULLS: Record<BlurGrip, { across?: Pull; down?: Pull }> = {
  move: { across: body, down: body },
  n: { down: nearEdge },
  s: { down: farEdge },
  w: { across: nearEdge },
  e: { across: farEdge },
  se: { across: farEdge, down: farEdge },
};

const LEAST_WIDTH = 0.025;
const LEAST_HEIGHT = 0.02;

/**
 * Where a dragged box is now. `from` is the box as it was when the finger came down; `x` and `y` say how far the finger
 * has gone since.
 */
export function dragged(
  from: PictureArea,
  grip: BlurGrip,
  { x, y }: { x: number; y: number },
  part: PicturePart,
): PictureArea {
  const { across, down } = PULLS[grip];
  return pulled(from, part, { across, down, x, y });
}

const STEPS: Record<string, Parameters<typeof pulled>[2] | undefined> = {
  'w-': { across: bothEdges, x: -0.03 },
  'w+': { across: bothEdges, x: 0.03 },
  'h-': { down: bothEdges, y: -0.02 },
  'h+': { down: bothEdges, y: 0.02 },
};

/** The box a little wider ("w+"), narrower ("w-"), higher ("h+") or lower ("h-") about its middle. */
export function resized(area: PictureArea, step: string, part: PicturePart): PictureArea {
  return pulled(area, part, STEPS[step] ?? {});
}

function pulled(
  area: PictureArea,
  part: PicturePart,
  { across, down, x = 0, y = 0 }: { across?: Pull; down?: Pull; x?: number; y?: number },
): PictureArea {
  const wide = { start: area.x, length: area.w };
  const high = { start: area.y, length: area.h };
  const { start: left, length: w } = across?.(wide, x, part.x, LEAST_WIDTH) ?? wide;
  const { start: top, length: h } = down?.(high, y, part.y, LEAST_HEIGHT) ?? high;
  return { x: left, y: top, w, h };
}
