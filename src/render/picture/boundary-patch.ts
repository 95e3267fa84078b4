import { luma, type Pixels } from './burned-in-text';

/** The width of every patch in pixels. It is scaled up with interpolation, so so few are enough. */
export const PATCH_WIDTH = 48;
export const PATCH_HEIGHT = 24;

const RIGHT = PATCH_WIDTH - 1;
const BOTTOM = PATCH_HEIGHT - 1;

/**
 * Turns a sample of a covered spot into the patch that covers it, in place: what is inside gives way to the colours
 * around it, and the edges fade out. `atPictureTop`: there is nothing above the spot to take colours from.
 */
export function paintBoundaryPatch({ data }: Pick<Pixels, 'data'>, atPictureTop: boolean): void {
  fillFromEdges(data, atPictureTop);
  const once = new Uint8ClampedArray(data.length);
  blur(data, once);
  blur(once, data);
  fadeEdges(data);
}

const at = (column: number, row: number, channel = 0): number => 4 * (row * PATCH_WIDTH + column) + channel;

function fillFromEdges(data: Uint8ClampedArray, atPictureTop: boolean): void {
  const edges = data.slice();
  const pixel = (column: number, row: number, channel: number) => edges[at(column, row, channel)] ?? 0;
  const lumaOf = (column: number, row: number) =>
    luma(pixel(column, row, 0), pixel(column, row, 1), pixel(column, row, 2));
  for (let column = 1; column < RIGHT; column++) {
    // A much darker upper edge is the outline of the text, not the scene above it.
    const borrowed = atPictureTop || lumaOf(column, 1) < lumaOf(column, BOTTOM - 1) - 35;
    for (let channel = 0; channel < 3; channel++) {
      const bottom = pixel(column, BOTTOM - 1, channel);
      const top = borrowed ? 0.7 * bottom + 0.3 * pixel(column, 1, channel) : pixel(column, 1, channel);
      for (let row = 1; row < BOTTOM; row++) {
        const down = mix(top, bottom, row / BOTTOM);
        const across = mix(pixel(1, row, channel), pixel(RIGHT - 1, row, channel), column / RIGHT);
        const scene = 0.68 * down + 0.32 * across;
        data[at(column, row, channel)] = Math.floor(0.92 * scene + 0.08 * pixel(column, row, channel) + 0.5);
      }
    }
  }
}

const mix = (from: number, to: number, share: number): number => from * (1 - share) + to * share;

/** Writes each pixel as the mean of the 7 × 5 around it; past an edge the edge's own pixels go on. */
function blur(from: Uint8ClampedArray, to: Uint8ClampedArray): void {
  const clamp = (value: number, last: number) => Math.min(last, Math.max(0, value));
  const columnSums = new Float32Array(PATCH_WIDTH);
  for (let channel = 0; channel < 3; channel++) {
    for (let row = 0; row <= BOTTOM; row++) {
      for (let column = 0; column <= RIGHT; column++) {
        let sum = 0;
        for (let y = row - 2; y <= row + 2; y++) sum += from[at(column, clamp(y, BOTTOM), channel)] ?? 0;
        columnSums[column] = sum;
      }
      for (let column = 0; column <= RIGHT; column++) {
        let sum = 0;
        for (let x = column - 3; x <= column + 3; x++) sum += columnSums[clamp(x, RIGHT)] ?? 0;
        to[at(column, row, channel)] = Math.round(sum / 35);
      }
    }
  }
}

function fadeEdges(data: Uint8ClampedArray): void {
  for (let row = 0; row <= BOTTOM; row++) {
    for (let column = 0; column <= RIGHT; column++) {
      const across = Math.min(1, column / 3.2, (RIGHT - column) / 3.2);
      const down = Math.min(1, row / 2.8, (BOTTOM - row) / 2.8);
      data[at(column, row, 3)] = Math.round(255 * across * down);
    }
  }
}
