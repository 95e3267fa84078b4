import type { PictureArea } from '../../model/blur-box';
import { thousandth } from '../../timeline/times';

// Captions burned into a picture are bright strokes with a dark outline. This finds them in small samples of it.

/** RGBA pixels. */
export type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>;

interface Point {
  x: number;
  y: number;
}

/** First and last column and row, both included. */
interface Bounds {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** What sets letters apart from their ground, in lumas and saturations from 0 to 255. */
interface Contrast {
  bright: number;
  /** The luma that is enough for coloured letters, which are as vivid as `saturation`. */
  vivid: number;
  saturation: number;
  outline: number;
}

const ANYWHERE: Contrast = { bright: 185, vivid: 140, saturation: 75, outline: 68 };
const UNDER_A_BOX: Contrast = { bright: 175, vivid: 130, saturation: 60, outline: 85 };

/** Pixels between a letter and its outline. */
const STROKE = [1, 2, 3];

/** Text in the upper and in the lower part of a sample; what stands between them is part of the scene. */
export function findCaptionAreas(sample: Pixels): { top?: PictureArea; bottom?: PictureArea } {
  const { width, height } = sample;
  const points = textPoints(sample, { left: 3, right: width - 4, top: 2, bottom: height - 3 }, ANYWHERE);
  return {
    top: captionArea(
      sample,
      points.filter(({ y }) => y < 0.32 * height),
    ),
    bottom: captionArea(
      sample,
      points.filter(({ y }) => y >= 0.65 * height),
    ),
  };
}

function captionArea({ width, height }: Pixels, points: Point[]): PictureArea | undefined {
  if (points.length < 10) return undefined;
  const core = clustered(points, { x: 12, y: 8 }, 4);
  if (core.length < 8) return undefined;
  const area = areaAround(boundsOf(core), width, height, { x: 0.022, y: 0.018, w: 0.08, h: 0.05 });
  return area.w > 0.92 || area.h > 0.32 ? undefined : area;
}

/** The text under and close around `box`, outline included; nothing where there is too little. */
export function fitAreaToText(sample: Pixels, box: Partial<PictureArea>): PictureArea | undefined {
  const { width, height } = sample;
  const { x = 0, y = 0 } = box;
  const w = box.w || 0.3;
  const h = box.h || 0.14;
  const around: Bounds = {
    left: Math.max(3, Math.floor((x - 0.08) * width)),
    right: Math.min(width - 4, Math.ceil((x + w + 0.08) * width)),
    top: Math.max(2, Math.floor((y - 0.06) * height)),
    bottom: Math.min(height - 3, Math.ceil((y + h + 0.06) * height)),
  };
  const core = clustered(textPoints(sample, around, UNDER_A_BOX), { x: 10, y: 7 }, 3);
  if (core.length < 5) return undefined;
  const letters = boundsOf(core);
  const outline = pointsWhere(
    {
      left: Math.max(1, letters.left - 4),
      right: Math.min(width - 2, letters.right + 4),
      top: Math.max(1, letters.top - 4),
      bottom: Math.min(height - 2, letters.bottom + 4),
    },
    point => lumaAt(sample, point.x, point.y) < 78,
  );
  return areaAround(boundsOf([...core, ...outline]), width, height, { x: 0.02, y: 0.018, w: 0.06, h: 0.045 });
}

function textPoints(sample: Pixels, bounds: Bounds, contrast: Contrast): Point[] {
  const isOutlined = ({ x, y }: Point, dx: number, dy: number) =>
    STROKE.some(step => lumaAt(sample, x + dx * step, y + dy * step) < contrast.outline);
  return pointsWhere(bounds, point => {
    const luma = lumaAt(sample, point.x, point.y);
    if (luma <= contrast.vivid) return false;
    if (luma <= contrast.bright && saturationAt(sample, point) <= contrast.saturation) return false;
    return (
      (isOutlined(point, -1, 0) && isOutlined(point, 1, 0)) || (isOutlined(point, 0, -1) && isOutlined(point, 0, 1))
    );
  });
}

function pointsWhere({ left, right, top, bottom }: Bounds, test: (point: Point) => boolean): Point[] {
  const points: Point[] = [];
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) if (test({ x, y })) points.push({ x, y });
  }
  return points;
}

/** Points with at least `least` points in reach, themselves included: single sparkles drop out. */
function clustered(points: Point[], reach: Point, least: number): Point[] {
  // Rows lie so far apart that a reach past the end of one never meets the next.
  const key = (x: number, y: number) => y * 4096 + x;
  const marked = new Set(points.map(({ x, y }) => key(x, y)));
  return points.filter(({ x, y }) => {
    let near = 0;
    for (let dy = -reach.y; dy <= reach.y; dy++) {
      for (let dx = -reach.x; dx <= reach.x; dx++) {
        if (marked.has(key(x + dx, y + dy)) && ++near === least) return true;
      }
    }
    return false;
  });
}

function boundsOf(points: Point[]): Bounds {
  const bounds = { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity };
  for (const { x, y } of points) {
    bounds.left = Math.min(bounds.left, x);
    bounds.right = Math.max(bounds.right, x);
    bounds.top = Math.min(bounds.top, y);
    bounds.bottom = Math.max(bounds.bottom, y);
  }
  return bounds;
}

/**
 * The area around bounds in pixels. The `x` and `y` of `margin` are left free on each side, its `w` and `h` are the
 * smallest size; all are fractions.
 */
function areaAround(bounds: Bounds, width: number, height: number, margin: PictureArea): PictureArea {
  const x = Math.max(0, thousandth(bounds.left / width - margin.x));
  const y = Math.max(0, thousandth(bounds.top / height - margin.y));
  const w = (bounds.right - bounds.left) / width + 2 * margin.x;
  const h = (bounds.bottom - bounds.top) / height + 2 * margin.y;
  return {
    x,
    y,
    w: Math.min(1 - x, thousandth(Math.max(margin.w, w))),
    h: Math.min(1 - y, thousandth(Math.max(margin.h, h))),
  };
}

/** The luma of a pixel; Infinity outside the sample, where nothing is dark. */
function lumaAt({ data, width, height }: Pixels, x: number, y: number): number {
  if (x < 0 || y < 0 || x >= width || y >= height) return Infinity;
  const at = 4 * (y * width + x);
  return luma(data[at], data[at + 1], data[at + 2]);
}

export const luma = (red = 0, green = 0, blue = 0): number => 0.299 * red + 0.587 * green + 0.114 * blue;

function saturationAt({ data, width }: Pixels, { x, y }: Point): number {
  const colour = data.subarray(4 * (y * width + x)).subarray(0, 3);
  return Math.max(...colour) - Math.min(...colour);
}
