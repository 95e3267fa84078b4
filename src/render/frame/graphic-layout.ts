import { bilingualCaptionRows } from '../../language/subtitle-language';
import { APP_FONT, type CaptionCardStyle, type CaptionPreset } from '../../model/look';
import type { FrameView } from '../picture/picture';
import { inOwnState, rectanglePath, type Surface } from '../picture/surface';
import { drawCaptionLines } from '../text/caption-emphasis';
import { balancedHeadingLines, evenLines, fittedTextRows, wrapText } from '../text/text-layout';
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

const NONE = 'transparent';

type StyleRow = [background: string, foreground: string, label: string, border: string, stripe: string, weight: number];

const FRAME_STYLE: StyleRow = ['#173c36', '#fffdf3', '#effa9e', '#effa9e', NONE, 700];

const BASE_STYLES: Record<string, StyleRow | undefined> = {
  kinetic: ['#254bf4', '#fffdf3', '#eeff89', NONE, NONE, 800],
  fieldnote: ['#fff9e9', '#29332d', '#8c614f', '#d6c8ac', '#f5835f', 700],
  editorial: ['#dbd4f0', '#302c3e', '#615b70', NONE, NONE, 800],
  ticket: ['#ffdfc7', '#29332d', '#9c4930', '#bd8f6e', '#f5835f', 700],
  split: ['#f7f3e9', '#254bf4', '#254bf4', NONE, '#254bf4', 800],
  'split-white': ['#ffffff', '#172033', '#2458d3', NONE, NONE, 750],
};

/** The template's own card style, laid over the one that goes with its id. */
function graphicCardStyle({ id, layout }: CaptionPreset): CaptionCardStyle {
  const [background, foreground, label, border, stripe, weight] = BASE_STYLES[id] ?? FRAME_STYLE;
  return { background, foreground, label, border, stripe, weight, ...layout?.captionCard };
}

/** A compact card holds only the caption. The full one has a kicker above it and a detail line below. */
const isCompact = ({ layout }: CaptionPreset) => Boolean(layout?.redesigned);

type Box = Record<'x' | 'y' | 'w' | 'h', number>;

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
  const { weight } = graphicCardStyle(template);
  const { captionFont, captionScale } = textSettings(view.textStyle, 65, template.layout?.typography);
  const family = textFont(captionFont);
  const room = height * (limit - top);
  if (view.captionTranslation) {
    const maxHeight = Math.max(0.08 * height, room - 0.18 * width);
    const fit = { size: 0.041 * width * captionScale, weight, font: family, maxHeight, wrapText: evenLines };
    return { ...bilingualCaptionRows(surface, view, TEXT_WIDTH * width, fit), family };
  }
  if (!isCompact(template)) {
    const size = 0.045 * width * captionScale;
    const lineHeight = 1.35 * size;
    const maxRows = Math.max(1, Math.min(4, Math.floor((room - 0.181 * width) / lineHeight)));
    surface.font = `${weight} ${size}px ${family}`;
    return { rows: wrapText(surface, text, TEXT_WIDTH * width, maxRows), size, lineHeight, family };
  }
  const size = 0.058 * width * captionScale;
  const textHeight = Math.max(1.3 * size, room - 0.09 * width);
  const fit = { size, scale: captionScale, weight, family, maxLines: 6 };
  const fitted = fittedTextRows(surface, text, TEXT_WIDTH * width, textHeight, fit);
  return { ...fitted, rows: balancedHeadingLines(surface, text, TEXT_WIDTH * width, fitted.rows.length), family };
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
    const style = graphicCardStyle(template);
    const foreground = captionColor ?? style.foreground;
    const compact = isCompact(template);
    const hasDetail = !compact && Boolean(template.detail?.trim());
    const rowsHeight = rows.length * lineHeight;
    const around = compact ? 2 * MARGIN : hasDetail ? 0.161 : 0.105;
    const box = { x: LEFT * width, y: top * height, w: WIDTH * width, h: around * width + rowsHeight };
    drawPanel(surface, template.id, { ...style, background: captionBgColor ?? style.background }, box, width);

    surface.textAlign = 'left';
    surface.textBaseline = 'top';
    if (!compact) drawKicker(surface, template, style.label, box, width);
    const bodyTop = box.y + (MARGIN + (compact ? 0 : 0.0432)) * width;
    // The rows were fitted in the card's own weight; another one keeps their breaks.
    surface.font = `${captionWeight ?? style.weight} ${size}px ${family}`;
    surface.fillStyle = foreground;
    drawCaptionLines(surface, rows, box.x + MARGIN * width, bodyTop, lineHeight, view, { insideBox: true });
    if (hasDetail) drawDetail(surface, template, { ...style, foreground }, bodyTop + rowsHeight + 0.024 * width, width);
    return box.y + box.h;
  });
}

function drawKicker(surface: Surface, { id, kicker }: CaptionPreset, color: string, box: Box, width: number): void {
  const margin = MARGIN * width;
  surface.font = `600 ${0.018 * width}px ${APP_FONT}`;
  surface.fillStyle = color;
  if (kicker) surface.fillText(kicker, box.x + margin, box.y + margin);
  if (id !== 'editorial') return;
  inOwnState(surface, () => {
    surface.font = `900 ${0.06 * width}px ${APP_FONT}`;
    surface.fillStyle = '#254bf4';
    surface.textAlign = 'right';
    surface.fillText('01', box.x + box.w - margin, box.y + 0.02 * width);
  });
}

/** The dashes of the rule above a detail line, as fractions of the frame's width; none for a solid rule. */
const rules: Record<string, number[] | undefined> = {
  fieldnote: [0.005, 0.007],
  ticket: [0.005, 0.007],
  editorial: [],
};

function drawDetail(
  surface: Surface,
  { id, detail = '' }: CaptionPreset,
  { label, foreground }: CaptionCardStyle,
  top: number,
  width: number,
): void {
  const left = (LEFT + MARGIN) * width;
  const right = left + TEXT_WIDTH * width;
  const dashes = rules[id];
  if (dashes) {
    surface.strokeStyle = label;
    surface.lineWidth = Math.max(1, 0.001 * width);
    surface.setLineDash(dashes.map(dash => dash * width));
    surface.beginPath();
    surface.moveTo(left, top - 0.012 * width);
    surface.lineTo(right, top - 0.012 * width);
    surface.stroke();
  }
  surface.font = `600 ${0.017 * width}px ${APP_FONT}`;
  surface.fillStyle = label;
  const [row = ''] = wrapText(surface, detail, (id === 'ticket' ? 0.55 : TEXT_WIDTH) * width, 1);
  surface.fillText(row, left, top);
  if (id !== 'ticket') return;
  surface.fillStyle = foreground;
  for (let bar = 0; bar < 22; bar++) {
    surface.fillRect(right + (0.009 * bar - 0.2) * width, top, ((bar % 3) + 1) * 0.001 * width, 0.017 * width);
  }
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
  { x, y, w, h }: Box,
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
