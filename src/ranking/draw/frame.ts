import { rectanglePath, type Surface } from '../../render/picture/surface';
import { FRAME_HEIGHT, FRAME_WIDTH } from '../model/cards-data';

export type Box = readonly [x: number, y: number, width: number, height: number];

export const WHOLE_FRAME: Box = [0, 0, FRAME_WIDTH, FRAME_HEIGHT];

/** The canvas as an opaque frame. A size is set only where it differs, since setting one wipes the canvas. */
export function frameSurface(canvas: HTMLCanvasElement): Surface {
  if (canvas.width !== FRAME_WIDTH) canvas.width = FRAME_WIDTH;
  if (canvas.height !== FRAME_HEIGHT) canvas.height = FRAME_HEIGHT;
  const surface = canvas.getContext('2d', { alpha: false });
  if (!surface) throw new Error('This device draws nothing.');
  return surface;
}

export function fillBox(surface: Surface, box: Box, color: string, radius = 0): void {
  surface.fillStyle = color;
  rectanglePath(surface, ...box, radius);
  surface.fill();
}
