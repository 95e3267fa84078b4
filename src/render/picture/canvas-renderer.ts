import type { BlurBox } from '../../model/blur-box';
import type { Project } from '../../model/project';
import { drawBlurBoxes } from './blur-boxes';
import { type Picture, type StillPicture, stillOf } from './picture';

let frozen: StillPicture | undefined;

/**
 * A picture that can be drawn again for its blur boxes: a player is dear to read, and may have gone on to its next frame
 * by then.
 */
export function frozenFrame(picture: Picture): Picture {
  if (!(picture instanceof HTMLVideoElement)) return picture;
  frozen = stillOf(picture, frozen);
  return frozen;
}

/** The picture with its blur boxes in the rectangle from the origin; dark while the picture has no size. */
export function drawVideo(
  surface: CanvasRenderingContext2D,
  picture: Picture | undefined,
  width: number,
  height: number,
  fit?: Project['fit'],
  blurBoxes?: readonly BlurBox[],
  videoScale?: number,
): void {
  surface.fillStyle = '#08090a';
  surface.fillRect(0, 0, width, height);
  if (!picture?.videoWidth || !picture.videoHeight) return;
  const across = width / picture.videoWidth;
  const down = height / picture.videoHeight;
  const zoom = Math.min(3, Math.max(0.5, Number(videoScale) || 1));
  const scale = zoom * (fit === 'contain' ? Math.min(across, down) : Math.max(across, down));
  const w = picture.videoWidth * scale;
  const h = picture.videoHeight * scale;
  const x = (width - w) / 2;
  const y = (height - h) / 2;
  const shown = blurBoxes?.length ? frozenFrame(picture) : picture;
  surface.drawImage(shown, x, y, w, h);
  drawBlurBoxes(surface, shown, x, y, w, h, blurBoxes);
}
