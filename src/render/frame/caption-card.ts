/*
 * Draws a caption as rows on a card, and the commentary as a bar below it, straight onto the
 * frame's canvas. The card's rows are wrapped and placed first, growing upwards from a lower limit
 * that rises when a commentary shares the frame. The resulting geometry travels as one `Card` to
 * the painter that the preset's id selects, which draws only the ground and its ornaments. Kicker,
 * caption rows and detail follow on top, so a painter must leave the surface as it found it;
 * `inOwnState` around it sees to that.
 */
import { bilingualCaptionRows } from '../../language/subtitle-language';
import { APP_FONT, type TextSettings } from '../../model/look';
import { captionPreset } from '../../model/templates';
import type { FrameView } from '../picture/picture';
import { inOwnState, rectanglePath, type Surface } from '../picture/surface';
import { drawCaptionLines } from '../text/caption-emphasis';
import { wrapText } from '../text/text-layout';
import { textFont, textSettings } from '../text/text-settings';
import { shownNote } from './frame-scene';

// Captions of templates without a layout: a card over the picture, in a style of its own for some of them.

interface Card {
  readonly surface: Surface;
  readonly settings: TextSettings;
  /** The width of the frame; lengths in the styles are shares of it. */
  readonly width: number;
  /** The left edge of the texts. */
  readonly x: number;
  /** The upper edge of the caption's rows. */
  readonly y: number;
  readonly rows: readonly string[];
  readonly lineHeight: number;
  /**
   * The upper edge of the kicker's line. Without a kicker it still counts, as the point from which
   * the card's top is measured.
   */
  readonly labelTop: number;
  /** The left edge of the card's own rectangle. */
  readonly left: number;
  readonly top: number;
  readonly across: number;
  /**
   * Counted from `top`, so it spans the label, the rows and the space for the detail.
   */
  readonly down: number;
  readonly hasKicker: boolean;
  readonly hasDetail: boolean;
}

interface CardStyle {
  /** Font size of the caption by the frame's width. */
  size: number;
  /**
   * Gives way to `captionWeight` of the settings, as `text` does to `captionColor`; the colours of
   * kicker and detail have no such setting.
   */
  weight: number;
  text: string;
  kicker: string;
  detail: string;
  /** The gap between the caption and the detail, as a share of the frame's width. */
  detailGap?: number;
  /**
   * Put directly before the kicker's text, so it brings its own spaces.
   */
  kickerMark?: string;
  /** Draws the card; the surface has the caption's font. */
  draw(card: Card): void;
}

/**
 * The lower edge of the last row. Details, rules and ticket bars are placed from here, so they
 * move along when the caption gets more rows.
 */
const captionBottom = ({ y, rows, lineHeight }: Card): number => y + rows.length * lineHeight;

function fillCard({ surface, settings, left, top, across, down }: Card, colour: string, radius = 0): void {
  // A colour chosen in the settings wins over the one of the style, whichever painter calls.
  surface.fillStyle = settings.captionBgColor ?? colour;
  rectanglePath(surface, left, top, across, down, radius);
  surface.fill();
}

/**
 * The ground that `fieldnote` and `ticket` have in common. `radius` is in pixels of a frame 720
 * wide and is scaled here, whereas `fillCard` takes real pixels.
 */
function drawNote(card: Card, colour: string, radius: number): void {
  const { surface, width, x, left, top, across, down } = card;
  const unit = width / 720;
  fillCard(card, colour, radius * unit);
  surface.fillStyle = '#f5835f';
  surface.fillRect(left, top, 0.015 * width, down);
  if (!card.hasDetail) return;
  // Halfway to the detail, which stands 0.05 of the width below the caption in both styles that
  // use this.
  const y = captionBottom(card) + 0.025 * width;
  surface.strokeStyle = '#ad9c87';
  // The dashes stay set after this method; the state that `drawCard` opens around the painter
  // keeps them from later strokes.
  surface.setLineDash([5 * unit, 7 * unit]);
  surface.beginPath();
  surface.moveTo(x, y);
  surface.lineTo(left + across - (x - left), y);
  surface.stroke();
}

/**
 * The style for every preset whose id has no entry in `STYLES`.
 */
const FRAME: CardStyle = {
  size: 0.065,
  weight: 750,
  text: '#fffdf3',
  kicker: '#effa9e',
  kickerMark: '●  ',
  detail: '#effa9e',
  draw(card) {
    const { surface, width, left, top, across, down } = card;
    fillCard(card, '#173c36bf');
    const arm = 0.045 * width;
    surface.strokeStyle = '#effa9e';
    surface.lineWidth = (3 * width) / 720;
    surface.beginPath();
    // Each edge is paired with the direction that leads into the card, so the two loops draw all
    // four corner brackets as one path: at the right edge the arm is negative and points left.
    for (const [x, inwards] of [[left, arm] as const, [left + across, -arm] as const]) {
      for (const [y, downwards] of [[top, arm] as const, [top + down, -arm] as const]) {
        surface.moveTo(x + inwards, y);
        surface.lineTo(x, y);
        surface.lineTo(x, y + downwards);
      }
    }
    surface.stroke();
  },
};

const STYLES: Record<string, CardStyle> = {
  kinetic: {
    size: 0.073,
    weight: 850,
    text: '#fffdf3',
    kicker: '#f3f8ad',
    detail: '#fffdf3',
    detailGap: 0.025,
    draw({ surface, settings, width, x, y, rows, lineHeight, left, across }) {
      const unit = width / 720;
      surface.fillStyle = settings.captionBgColor ?? '#254bf4';
      for (const [index, row] of rows.entries()) {
        // Each row gets a band as long as its own text plus the inset on both sides, at most the
        // card's width. Measuring is right only because `drawCard` has set the caption's font
        // before.
        const length = Math.min(across, surface.measureText(row).width + 2 * (x - left));
        // A band starts 6 units above its row and ends 4 above the next one, whose band starts 6
        // above: the 2 units of overlap leave no gap between them.
        surface.fillRect(left, y + index * lineHeight - 6 * unit, length, lineHeight + 2 * unit);
      }
    },
  },
  fieldnote: {
    size: 0.06,
    weight: 750,
    text: '#272d32',
    kicker: '#777460',
    detail: '#807263',
    draw: card => drawNote(card, '#fff9e9', 2),
  },
  ticket: {
    size: 0.061,
    weight: 750,
    text: '#272d32',
    kicker: '#9c4930',
    detail: '#807263',
    draw(card) {
      const { surface, width, x } = card;
      const unit = width / 720;
      drawNote(card, '#ffdfc7', 14);
      if (!card.hasDetail) return;
      surface.fillStyle = '#272d32';
      const top = captionBottom(card) + 0.097 * width;
      // Bars of 1, 2 and 3 units in turn, under the detail. In a frame 720 wide they start 9.36
      // pixels apart, so even the widest leaves space before the next.
      for (let bar = 0; bar < 25; bar++) {
        surface.fillRect(x + bar * 0.013 * width, top, ((bar % 3) + 1) * unit, 12 * unit);
      }
    },
  },
  editorial: {
    size: 0.067,
    weight: 800,
    text: '#272532',
    kicker: '#393442',
    detail: '#615b70',
    draw(card) {
      const { surface, settings, width, x, y, left, across } = card;
      // With a detail this card is 0.02 of the width taller than the others, as `drawCard` reckons
      // 0.23 below the rows' height and this 0.25.
      const down = card.hasDetail ? captionBottom(card) - y + 0.25 * width : card.down;
      fillCard({ ...card, down }, '#dbd4f0');
      if (card.hasDetail) {
        surface.fillStyle = settings.captionColor ?? '#272532';
        const length = across - 2 * (x - left);
        surface.fillRect(x, captionBottom(card) + 0.025 * width, length, (1.5 * width) / 720);
      }
      if (!card.hasKicker) return;
      surface.fillStyle = '#254bf4';
      // Replaces the caption's font, which `drawCard` still needs afterwards and gets back when
      // the painter's state ends.
      surface.font = `900 ${0.14 * width}px ${APP_FONT}`;
      surface.fillText('01', left + across - 0.2 * width, card.labelTop - 0.06 * width);
    },
  },
  split: {
    size: 0.07,
    weight: 900,
    text: '#254bf4',
    kicker: '#254bf4',
    detail: '#272d32',
    draw(card) {
      const { surface, width, left, top, across, down } = card;
      fillCard(card, '#f7f3e9');
      surface.fillStyle = '#254bf4';
      surface.fillRect(left + across - 0.075 * width, top, 0.075 * width, down);
    },
  },
};

/** Caption card and commentary for a template without a layout. */
export function drawCaption(surface: Surface, view: FrameView, width: number, height: number): void {
  // Needed before the card is drawn, because the card stands higher when a commentary follows.
  const note = shownNote(view);
  const settings = textSettings(view.textStyle);
  inOwnState(surface, () => {
    // Every y in the methods below is therefore the upper edge of a text, not its baseline.
    surface.textBaseline = 'top';
    surface.textAlign = 'left';
    if (view.caption?.trim()) drawCard(surface, view, settings, width, height, Boolean(note));
    if (note) drawNoteBar(surface, note, settings, width, height);
  });
}

function drawCard(
  surface: Surface,
  view: FrameView,
  settings: TextSettings,
  width: number,
  height: number,
  hasNote: boolean,
): void {
  const { id, kicker = '', detail = '' } = captionPreset(view.style);
  const style = STYLES[id] ?? FRAME;
  const family = textFont(settings.captionFont);
  const weight = settings.captionWeight ?? style.weight;
  // The card is 0.89 of the width and insets its text by 0.045 on either side, which leaves 0.80;
  // rows of 0.76 keep a reserve at the right.
  const { rows, size, lineHeight } = cardRows(surface, view, 0.76 * width, {
    size: Math.round(width * style.size * settings.captionScale),
    weight,
    font: family,
    maxHeight: 0.25 * height,
    wrapText,
  });
  const hasKicker = Boolean(kicker.trim());
  const hasDetail = Boolean(detail.trim());
  const margin = 0.045 * width;
  const left = 0.055 * width;
  const textHeight = rows.length * lineHeight;
  // The lowest edge the rows may reach. In a frame of 720 by 1280 that is 966.4, or 891.2 with a
  // commentary below.
  const lowest = hasNote ? 0.73 * height - 0.06 * width : 0.8 * height - 0.08 * width;
  // More rows push the caption upwards until it starts at 0.08 of the height; from there on it
  // grows downwards, past `lowest`.
  const y = Math.max(0.08 * height, lowest - textHeight);
  const labelTop = y - (hasKicker ? 0.073 : 0.025) * width;
  const card: Card = {
    surface,
    settings,
    width,
    x: left + margin,
    y,
    rows,
    lineHeight,
    labelTop,
    left,
    top: labelTop - margin,
    across: 0.89 * width,
    down: textHeight + (hasDetail ? 0.23 : hasKicker ? 0.13 : 0.085) * width,
    hasKicker,
    hasDetail,
  };
  surface.font = `${weight} ${size}px ${family}`;
  // The font is set first because painters may measure with it, and it has to survive them for the
  // rows drawn next.
  inOwnState(surface, () => style.draw(card));
  surface.fillStyle = settings.captionColor ?? style.text;
  drawCaptionLines(surface, rows, card.x, y, lineHeight, view, { insideBox: true });
  surface.font = `600 ${0.023 * width}px ${APP_FONT}`;
  if (hasKicker) {
    surface.fillStyle = style.kicker;
    surface.fillText(`${style.kickerMark ?? ''}${kicker}`, card.x, labelTop);
  }
  if (hasDetail) {
    surface.fillStyle = style.detail;
    surface.fillText(detail, card.x, captionBottom(card) + (style.detailGap ?? 0.05) * width);
  }
}

type CardFit = Parameters<typeof bilingualCaptionRows>[3];

/**
 * Picks rows and size, and only a caption with a translation is held to `fit.maxHeight`. One in a
 * single language keeps the size asked for.
 */
function cardRows(surface: Surface, view: FrameView, width: number, fit: CardFit) {
  if (view.captionTranslation) return bilingualCaptionRows(surface, view, width, fit);
  surface.font = `${fit.weight} ${fit.size}px ${fit.font}`;
  return { rows: wrapText(surface, view.caption, width), size: fit.size, lineHeight: 1.35 * fit.size };
}

function drawNoteBar(surface: Surface, note: string, settings: TextSettings, width: number, height: number): void {
  const size = Math.round(0.034 * width);
  const lineHeight = 1.32 * size;
  const barWidth = 0.88 * width;
  const margin = { x: 0.035 * width, y: 0.01 * height };
  surface.font = `700 ${size}px ${textFont(settings.captionFont)}`;
  const rows = wrapText(surface, note, barWidth - 2 * margin.x, 2);
  const barHeight = 2 * margin.y + rows.length * lineHeight;
  const left = (width - barWidth) / 2;
  // The bar rests at 0.855 of the height and rises only if its end would pass 0.955. In a frame of
  // 1280 by 720 two rows make it 130.56 tall, so it starts at 557.04 instead of 615.6.
  const top = Math.min(0.955 * height - barHeight, 0.855 * height);
  rectanglePath(surface, left, top, barWidth, barHeight, (12 * width) / 720);
  surface.fillStyle = 'rgb(12 18 13 / 0.78)';
  surface.fill();
  surface.fillStyle = '#f7faef';
  for (const [index, row] of rows.entries()) {
    surface.fillText(row, left + margin.x, top + margin.y + index * lineHeight);
  }
}
