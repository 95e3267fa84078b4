import { bilingualCaptionRows } from '../../language/subtitle-language';
import type { CaptionCardStyle, CaptionPreset } from '../../model/look';
import { html, type Markup } from '../../shared/html';
import type { FrameView } from '../picture/picture';
import { inOwnState, rectanglePath, type Surface } from '../picture/surface';
import { drawCaptionLines } from '../text/caption-emphasis';
import { balancedHeadingLines, evenLines, fittedTextRows } from '../text/text-layout';
import { textFont, textSettings } from '../text/text-settings';

/** Where a card's top stands unless another is given, as a fraction of the frame's height. */
const TOP = 0.68;
/** The lowest that a card may reach, as a fraction of the frame's height. */
const LIMIT = 0.94;

/** The left edge of a card; like its other measures across, a fraction of the frame's width. */
const LEFT = 0.065;
const WIDTH = 0.87;
const MARGIN = 0.035;
const TEXT_WIDTH = WIDTH - 2 * MARGIN;

const defaultStyle: CaptionCardStyle = {
  background: '#173c36',
  foreground: '#fffdf3',
  label: '#effa9e',
  border: '#effa9e',
  stripe: 'transparent',
  weight: 700,
};

const cardStyle = (template: CaptionPreset) => template.layout?.captionCard ?? defaultStyle;

/** The caption in the largest size at which it fits between the card's top and the limit. */
function cardText(
  surface: Surface,
  template: CaptionPreset,
  text: string,
  width: number,
  height: number,
  view: FrameView,
  top: number,
  limit: number,
) {
  const { weight } = cardStyle(template);
  const { captionFont, captionScale } = textSettings(view.textStyle, 65, template.layout?.typography);
  const family = textFont(captionFont);
  const room = height * (limit - top);
  if (view.captionTranslation) {
    const maxHeight = Math.max(0.08 * height, room - 0.18 * width);
    const fit = { size: 0.041 * width * captionScale, weight, font: family, maxHeight, wrapText: evenLines };
    return { ...bilingualCaptionRows(surface, view, TEXT_WIDTH * width, fit), family };
  }
  const size = 0.058 * width * captionScale;
  const textHeight = Math.max(1.3 * size, room - 0.09 * width);
  const fitted = fittedTextRows(surface, text, TEXT_WIDTH * width, textHeight, { size, weight, family, maxLines: 6 });
  return { ...fitted, rows: balancedHeadingLines(surface, text, TEXT_WIDTH * width, fitted.rows.length), family };
}

/** Rows of the caption on the card of a frame that is `width` wide. */
export function graphicCardRows(
  surface: Surface,
  template: CaptionPreset,
  text: string,
  width: number,
  view: FrameView,
): readonly string[] {
  return cardText(surface, template, text, width, (width * 16) / 9, view, TOP, LIMIT).rows;
}

/**
 * Draws the caption on its card and answers the lower edge in pixels; 0 when a blank text draws nothing. `top` and
 * `limit` are fractions of the height.
 */
export function drawGraphicCard(
  surface: Surface,
  template: CaptionPreset,
  text: string,
  width: number,
  height: number,
  top = TOP,
  view: FrameView = { caption: text },
  limit = LIMIT,
): number {
  if (!text.trim()) return 0;
  return inOwnState(surface, () => {
    const { rows, size, lineHeight, family } = cardText(surface, template, text, width, height, view, top, limit);
    const { captionColor, captionBgColor, captionWeight } = textSettings(view.textStyle);
    const style = cardStyle(template);
    const box = {
      x: LEFT * width,
      y: top * height,
      w: WIDTH * width,
      h: 2 * MARGIN * width + rows.length * lineHeight,
    };
    drawPanel(surface, template.id, { ...style, background: captionBgColor ?? style.background }, box, width);

    // The rows were fitted in the card's own weight; another one keeps their breaks.
    surface.font = `${captionWeight ?? style.weight} ${size}px ${family}`;
    surface.fillStyle = captionColor ?? style.foreground;
    surface.textAlign = 'left';
    surface.textBaseline = 'top';
    const margin = MARGIN * width;
    drawCaptionLines(surface, rows, box.x + margin, box.y + margin, lineHeight, view, { insideBox: true });
    return box.y + box.h;
  });
}

/** Stripes along one side of a card, as wide as a fraction of the frame. */
const stripes: Record<string, { side: 'left' | 'right'; width: number } | undefined> = {
  fieldnote: { side: 'left', width: 0.008 },
  ticket: { side: 'left', width: 0.008 },
  split: { side: 'right', width: 0.025 },
};

function drawPanel(
  surface: Surface,
  id: string,
  { background, border, stripe }: CaptionCardStyle,
  { x, y, w, h }: Record<'x' | 'y' | 'w' | 'h', number>,
  width: number,
): void {
  const panel = () => rectanglePath(surface, x, y, w, h, (id === 'ticket' ? 0.018 : 0.008) * width);
  inOwnState(surface, () => {
    panel();
    surface.clip();
    surface.fillStyle = background;
    surface.fillRect(x, y, w, h);
    const { side, width: share = 0 } = stripes[id] ?? {};
    surface.fillStyle = stripe;
    surface.fillRect(side === 'right' ? x + w - share * width : x, y, share * width, h);
  });
  surface.strokeStyle = border;
  surface.lineWidth = Math.max(1, 0.0015 * width);
  panel();
  surface.stroke();
  if (id === 'frame') drawCorners(surface, x, y, w, h, width);
}

function drawCorners(surface: Surface, x: number, y: number, w: number, h: number, width: number): void {
  const arm = 0.025 * width;
  surface.lineWidth = 0.003 * width;
  surface.beginPath();
  for (const [cornerX, across] of [
    [x, arm],
    [x + w, -arm],
  ] as const) {
    for (const [cornerY, down] of [
      [y, arm],
      [y + h, -arm],
    ] as const) {
      surface.moveTo(cornerX + across, cornerY);
      surface.lineTo(cornerX, cornerY);
      surface.lineTo(cornerX, cornerY + down);
    }
  }
  surface.stroke();
}

export function graphicCardVariables(template: CaptionPreset): Record<`--${string}`, string> {
  const { background, foreground, label, border, stripe, weight } = cardStyle(template);
  return {
    '--graphic-bg': background,
    '--graphic-fg': foreground,
    '--graphic-label': label,
    '--graphic-border': border,
    '--graphic-stripe': stripe,
    '--graphic-weight': String(weight),
  };
}

/** The card's content in a preview. */
export function graphicCardMarkup(text: string): Markup {
  return html`<div class="video-caption">${text}</div>`;
}
