import type { BlurBox, PictureArea } from '../../model/blur-box';
import { thousandth } from '../../timeline/times';
import { PATCH_HEIGHT, PATCH_WIDTH, paintBoundaryPatch } from './boundary-patch';
import { findCaptionAreas, fitAreaToText, type Pixels } from './burned-in-text';
import { type Picture, pictureTime } from './picture';
import { inOwnState, rectanglePath, type Surface } from './surface';

// Nothing here fails: what cannot be read finds, fits or covers nothing.

/** The most boxes up to which detection adds its own: no more than a creator keeps an eye on. */
const MOST_BOXES = 4;

/** Finds text that is burned into a picture: at most one box at its top and one at its bottom. */
export function detectVideoBlurBoxes(picture: Picture): BlurBox[] {
  const pixels = samplePicture(picture, 240, 135);
  if (!pixels) return [];
  const { top, bottom } = findCaptionAreas(pixels);
  const boxes: BlurBox[] = [];
  if (top) boxes.push({ id: 'auto-blur-top', ...top, auto: true });
  if (bottom) boxes.push({ id: 'auto-blur-bottom', ...bottom, auto: true });
  return boxes;
}

/** Where the text under and around the box is; nothing when there is none. */
export function fitBlurBoxToText(picture: Picture, box: PictureArea): PictureArea | undefined {
  const pixels = samplePicture(picture, 320, 180);
  return pixels && fitAreaToText(pixels, box);
}

/**
 * Copies of the boxes with the detected ones merged in, or `existing` itself when there are none. A box that the
 * creator has touched stays as it is.
 */
export function mergeAutoBlurBoxes(existing: BlurBox[] = [], detected: BlurBox[] = []): BlurBox[] {
  if (!detected.length) return existing;
  const boxes = existing.map(box => ({ ...box }));
  for (const found of detected) {
    const same = boxes.filter(({ id }) => id === found.id);
    const automatic = same.find(({ auto }) => auto);
    if (automatic) Object.assign(automatic, union(automatic, found));
    else if (!same.length && boxes.length < MOST_BOXES) boxes.push({ ...found });
  }
  return boxes;
}

function union(one: PictureArea, other: PictureArea): PictureArea {
  const x = Math.min(one.x, other.x);
  const y = Math.min(one.y, other.y);
  return {
    x: thousandth(x),
    y: thousandth(y),
    w: thousandth(Math.max(one.x + one.w, other.x + other.w) - x),
    h: thousandth(Math.max(one.y + one.h, other.y + other.h) - y),
  };
}

/** Seconds by which a box reaches past its times, which are rounded when they are set. */
const TIME_TOLERANCE = 0.02;

/** Whether a box covers the picture at `time`; without a time every box does. */
export function isBlurBoxActive(box: BlurBox, time: number | undefined): boolean {
  if (time === undefined || !Number.isFinite(time)) return true;
  return time >= bound(box.start, -Infinity) - TIME_TOLERANCE && time <= bound(box.end, Infinity) + TIME_TOLERANCE;
}

const bound = (value: unknown, open: number): number =>
  value === '' || value == null || !Number.isFinite(Number(value)) ? open : Number(value);

/**
 * Draws the active blur boxes over a picture. The rectangle is the one that the whole picture takes on the surface,
 * even where only a part of it shows.
 */
export function drawBlurBoxes(
  surface: Surface,
  picture: Picture,
  x: number,
  y: number,
  width: number,
  height: number,
  boxes: readonly BlurBox[] | undefined,
): void {
  const time = boxes?.length ? pictureTime(picture) : undefined;
  const active = boxes?.filter(box => isBlurBoxActive(box, time)) ?? [];
  const copy = active.length ? smallCopy(picture) : undefined;
  if (!copy) return;
  for (const box of active) {
    const area = insidePicture(box);
    const left = x + area.x * width;
    const top = y + area.y * height;
    const w = Math.max(6, area.w * width);
    const h = Math.max(6, area.h * height);
    inOwnState(surface, () => {
      rectanglePath(surface, left, top, w, h, Math.min(14, Math.round(Math.min(w, h) / 2.2)));
      surface.clip();
      drawBlurred(surface, copy, x, y, width, height);
    });
    const patch = boundaryPatch(copy, area);
    // Its edges fade out past the blurred area, so that no line shows where the two meet.
    if (patch) surface.drawImage(patch, left - 2, top - 2, w + 4, h + 4);
  }
}

/** The standard deviation of the blur, in pixels of the surface. */
const BLUR = 14;

function drawBlurred(surface: Surface, copy: Copy, x: number, y: number, width: number, height: number): void {
  if ('filter' in surface) {
    surface.filter = `blur(${BLUR}px)`;
    surface.drawImage(copy, x, y, width, height);
    return;
  }
  // Older phone web views have no filters. A tiny copy, scaled up, is as illegible.
  const tiny = drawnCopy(tinySurface(), copy, Math.max(width, height) / (2 * BLUR));
  if (tiny) (surface as Surface).drawImage(tiny, x, y, width, height);
}

/** The patch that covers a box, over the whole target. */
export function renderBlurBoxPreviewCanvas(target: HTMLCanvasElement, picture: Picture, box: PictureArea): void {
  const copy = smallCopy(picture);
  const patch = copy && boundaryPatch(copy, insidePicture(box));
  const surface = target.getContext('2d');
  if (!patch || !surface) return;
  surface.clearRect(0, 0, target.width, target.height);
  surface.drawImage(patch, 0, 0, target.width, target.height);
}

/** The area of a stored box, which may lack a field or reach out of the picture; something of it stays visible. */
function insidePicture(box: Partial<PictureArea>): PictureArea {
  const x = Math.min(1, Math.max(0, Number(box.x) || 0));
  const y = Math.min(1, Math.max(0, Number(box.y) || 0));
  return {
    x,
    y,
    w: Math.max(0.02, Math.min(1 - x, Number(box.w) || 0.28)),
    h: Math.max(0.02, Math.min(1 - y, Number(box.h) || 0.1)),
  };
}

// Working surfaces are made when first needed and kept. Those that are read back live in memory.

const keptSurface = (settings?: CanvasRenderingContext2DSettings) => {
  let surface: Surface | null | undefined;
  return () => {
    surface ??= document.createElement('canvas').getContext('2d', settings);
    return surface;
  };
};

const sampleSurface = keptSurface({ willReadFrequently: true });
const patchSurface = keptSurface({ willReadFrequently: true });
const copySurface = keptSurface();
const tinySurface = keptSurface();

/**
 * Sizes a canvas only where it differs, as setting a size makes a new surface. No clearing is needed: each drawing
 * covers all of it.
 */
function resize(canvas: HTMLCanvasElement, width: number, height: number): void {
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
}

type Copy = HTMLCanvasElement;

/** The longer side of the picture's copy, in pixels. Nothing finer would survive the blur. */
const COPY_SIZE = 480;

/** The one copy from which all boxes of a frame are covered: a player's picture is dear to read. */
function smallCopy(picture: Picture): Copy | undefined {
  return drawnCopy(copySurface(), picture, COPY_SIZE);
}

/** The whole picture with a longer side of `size` pixels. */
function drawnCopy(surface: Surface | null, picture: Picture | Copy, size: number): Copy | undefined {
  const { width, height } =
    'videoWidth' in picture ? { width: picture.videoWidth, height: picture.videoHeight } : picture;
  if (!surface || !width || !height) return undefined;
  const { canvas } = surface;
  const scale = size / Math.max(width, height);
  resize(canvas, Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale)));
  surface.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

function samplePicture(picture: Picture, width: number, height: number): Pixels | undefined {
  const surface = sampleSurface();
  if (!surface || !picture.videoWidth || !picture.videoHeight) return undefined;
  resize(surface.canvas, width, height);
  surface.drawImage(picture, 0, 0, width, height);
  return readPixels(surface);
}

/** The pixels of a surface; nothing where those of the source may not be read. */
function readPixels(surface: Surface): ImageData | undefined {
  try {
    return surface.getImageData(0, 0, surface.canvas.width, surface.canvas.height);
  } catch {
    return undefined;
  }
}

/** The patch over an area of the picture. To be drawn at once: the next one takes its surface. */
function boundaryPatch(copy: Copy, area: PictureArea): HTMLCanvasElement | undefined {
  const surface = patchSurface();
  if (!surface) return undefined;
  resize(surface.canvas, PATCH_WIDTH, PATCH_HEIGHT);
  const across = sampledSpan(area.x, area.w, copy.width);
  const down = sampledSpan(area.y, area.h, copy.height);
  const { from, length } = down;
  surface.drawImage(copy, across.from, from, across.length, length, 0, 0, PATCH_WIDTH, PATCH_HEIGHT);
  const pixels = readPixels(surface);
  if (!pixels) return undefined;
  paintBoundaryPatch(pixels, from === 0);
  surface.putImageData(pixels, 0, 0);
  return surface.canvas;
}

/**
 * The pixels of the copy that are sampled along one side of an area, with a margin that holds the colours around it.
 */
function sampledSpan(start: number, share: number, size: number): { from: number; length: number } {
  const margin = Math.max(2, Math.round(size * 0.008));
  const from = Math.max(0, Math.round(start * size) - margin);
  return { from, length: Math.max(4, Math.min(size - from, Math.round(share * size) + 2 * margin)) };
}
