import { drawBlurBoxes } from '../../render/picture/blur-boxes';
import { frozenFrame } from '../../render/picture/canvas-renderer';
import type { Picture } from '../../render/picture/picture';
import { inOwnState, rectanglePath, type Surface } from '../../render/picture/surface';
import { clamp } from '../../timeline/times';
import { FRAME_HEIGHT, FRAME_WIDTH } from '../model/cards-data';
import type { RankingTheme } from '../model/project-data';
import { type Box, fillBox, WHOLE_FRAME } from './frame';
import type { PictureSettings, SceneView } from './scene-view';

// The painters that the layouts share.

export function hasPicture(decoder: HTMLVideoElement | undefined): decoder is HTMLVideoElement {
  return Boolean(decoder?.videoWidth && decoder.videoHeight && decoder.readyState >= decoder.HAVE_CURRENT_DATA);
}

/** The rows of a picture that are shown, in its own pixels. */
interface Band {
  top: number;
  height: number;
}

/** Draws the picture, or a band of it, centred in a rounded box. Blur boxes lie where they do on the whole picture. */
export function drawPictureIn(
  surface: Surface,
  picture: Picture,
  box: Box,
  radius: number,
  { fit, zoom, blurBoxes }: Required<PictureSettings>,
  band: Band = { top: 0, height: picture.videoHeight },
): void {
  const shown = blurBoxes.length ? frozenFrame(picture) : picture;
  const { videoWidth, videoHeight } = shown;
  const [x, y, width, height] = box;
  const scale = zoom * (fit === 'cover' ? Math.max : Math.min)(width / videoWidth, height / band.height);
  const left = x + (width - videoWidth * scale) / 2;
  const top = y + (height - band.height * scale) / 2;
  inOwnState(surface, () => {
    rectanglePath(surface, ...box, radius);
    surface.clip();
    surface.drawImage(shown, 0, band.top, videoWidth, band.height, left, top, videoWidth * scale, band.height * scale);
    drawBlurBoxes(surface, shown, left, top - band.top * scale, videoWidth * scale, videoHeight * scale, blurBoxes);
  });
}

/** What is done about texts in the picture of the scene. */
export const textMaskOf = ({ project, row }: SceneView) => row.textMask ?? project.textMask ?? 'none';

/** The ground of texts over the picture. */
export function drawPanel(surface: Surface, view: SceneView, box: Box): void {
  surface.globalAlpha = textMaskOf(view).includes('blur') ? 0.95 : 0.84;
  fillBox(surface, box, view.theme.surface, 16);
  surface.globalAlpha = 1;
}

/** The standard deviation of the backdrop's blur, in pixels of the frame. */
const BLUR = 22;
let smallSurface: Surface | null | undefined;

/** Covers the frame with the picture, blurred and dimmed. Blurring a small copy looks the same and takes a tenth of the time. */
export function drawBackdrop(surface: Surface, picture: Picture): void {
  smallSurface ??= document.createElement('canvas').getContext('2d');
  const small = smallSurface;
  if (!small) return;
  // Older phone web views have no filters. A tiny copy, scaled up, is as illegible.
  const shrink = 'filter' in small ? 8 : 40;
  const [width, height] = [FRAME_WIDTH / shrink, FRAME_HEIGHT / shrink];
  if (small.canvas.width !== width) Object.assign(small.canvas, { width, height });
  const scale = Math.max(width / picture.videoWidth, height / picture.videoHeight);
  const [w, h] = [picture.videoWidth * scale, picture.videoHeight * scale];
  small.clearRect(0, 0, width, height);
  inOwnState(small, () => {
    if ('filter' in small) small.filter = `blur(${BLUR / shrink}px)`;
    small.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
  });
  inOwnState(small, () => {
    small.globalCompositeOperation = 'source-atop';
    fillBox(small, [0, 0, width, height], 'rgba(0,0,0,0.45)');
  });
  surface.drawImage(small.canvas, ...WHOLE_FRAME);
}

/** `progress` is the part of the whole video that has played. */
export function drawProgressBar(surface: Surface, strip: Box, theme: RankingTheme, progress: number): void {
  const [x, y, width, height] = strip;
  fillBox(surface, strip, theme.surface);
  fillBox(surface, [x, y, width * clamp(progress || 0, 0, 1), height], theme.accent);
}
