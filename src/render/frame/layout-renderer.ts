import { APP_FONT } from '../../model/look';
import { captionPreset } from '../../model/templates';
import { drawVideo } from '../picture/canvas-renderer';
import type { FrameView, Picture } from '../picture/picture';
import { inOwnState, rectanglePath, type Surface } from '../picture/surface';
import { textBoxMode } from '../text/text-boxes';
import { wrapText } from '../text/text-layout';
import { drawCaption } from './caption-card';
import { drawCenterClock } from './clocks';
import { drawCommentaryBar } from './commentary-bar';
import { drawDecorations } from './frame-decorations';
import { channelText, frameScene, type Scene, SIDE_MARGIN } from './frame-scene';
import { drawTextBoxes } from './frame-text-boxes';
import { drawFreeCaption, drawHeading } from './frame-texts';
import { drawSegmentLevel } from './segment-levels';

interface Frame {
  /** What the frame shows, with the blur boxes that apply. */
  view: FrameView;
  /** The picture of the source; without one the place of the video stays dark. */
  picture?: Picture;
  /** The surface lies over the playing video: it is cleared first, and the video shows through its place. */
  overPlayer?: boolean;
  /** The second of the source that clock and level labels show; without it neither is drawn. */
  time?: number;
}

/** One whole frame of a short over the whole surface. Every preview and every recording draws with it. */
export function composeFrame(surface: Surface, { view, picture, overPlayer, time }: Frame): void {
  const { width, height } = surface.canvas;
  const drawPicture = (w: number, h: number) => {
    if (overPlayer) surface.clearRect(0, 0, w, h);
    else drawVideo(surface, picture, w, h, view.fit, view.blurBoxes, view.videoScale);
  };
  inOwnState(surface, () => {
    if (overPlayer) surface.clearRect(0, 0, width, height);
    const template = captionPreset(view.style);
    if (template.layout) drawLayout(frameScene(surface, view, template, template.layout), drawPicture);
    else {
      drawPicture(width, height);
      drawCaption(surface, view, width, height);
    }
  });
  if (time === undefined) return;
  drawCenterClock(surface, view, width, height, time);
  drawSegmentLevel(surface, view, width, height, time);
}

function drawLayout(scene: Scene, drawPicture: (width: number, height: number) => void): void {
  const { surface, width, height, view, template, layout, design, settings, video } = scene;
  surface.fillStyle = layout.background;
  surface.fillRect(0, 0, width, height);
  surface.textBaseline = 'top';
  drawDecorations(scene);
  inOwnState(surface, () => {
    rectanglePath(surface, video.x, video.y, video.w, video.h, video.r);
    surface.clip();
    surface.translate(video.x, video.y);
    drawPicture(video.w, video.h);
  });
  if (design.videoBorder !== 'transparent') {
    rectanglePath(surface, video.x, video.y, video.w, video.h, video.r);
    surface.strokeStyle = design.videoBorder;
    surface.lineWidth = Math.max(1, 0.0015 * width);
    surface.stroke();
  }
  const channel = channelText(view);
  if (textBoxMode(template, settings)) {
    const isWhite = design.variant === 'white';
    const barBottom = drawCommentaryBar(scene, channel, drawTextBoxes(scene, channel));
    drawChannelLine(scene, channel, barBottom, isWhite, isWhite ? 'center' : 'left');
    return;
  }
  drawHeading(scene);
  const barBottom = drawCommentaryBar(scene, channel, drawFreeCaption(scene, channel));
  drawChannelLine(scene, channel, barBottom, Boolean(layout.redesigned), design.captionAlign);
}

/** Draws the channel's name, which gives way to commentary that level labels push down. */
function drawChannelLine(
  { surface, width, height, layout, design }: Scene,
  channel: string,
  barBottom: number,
  isQuiet: boolean,
  align: 'left' | 'center',
): void {
  if (!channel) return;
  surface.font = `${isQuiet ? 600 : 700} ${(isQuiet ? 0.024 : 0.028) * width}px ${APP_FONT}`;
  surface.fillStyle = layout.foreground;
  surface.globalAlpha = isQuiet ? 0.65 : 0.78;
  surface.textAlign = align;
  const [row = ''] = wrapText(surface, channel, 0.85 * width, 1);
  const top = Math.max(height * design.channelY, barBottom && barBottom + 0.006 * height);
  surface.fillText(row, width * (align === 'center' ? 0.5 : SIDE_MARGIN), top);
}
