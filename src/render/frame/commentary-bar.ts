/*
 * Draws the commentary on a tinted plate with an accent stripe, between the caption and whatever
 * stands at the frame's foot. The place is settled in two steps: `placeOf` gives the resting top
 * and the lowest edge for this kind of frame, then the fitted text decides how far the bar moves
 * up from there. A caption above takes precedence over both.
 */
import { drawPlate, inOwnState, isLight, rectanglePath } from '../picture/surface';
import { balancedHeadingLines, fittedTextRows } from '../text/text-layout';
import { textFont } from '../text/text-settings';
import type { Scene } from './frame-scene';

const ON_LIGHT = { fill: 'rgb(23 32 43 / 0.065)', line: 'rgb(23 32 43 / 0.14)' };
const ON_DARK = { fill: 'rgb(255 255 255 / 0.085)', line: 'rgb(255 255 255 / 0.16)' };

/**
 * The creator's commentary, under the caption that ends at `captionBottom` (0 without one) and above the channel line.
 * Answers its own lower edge; 0 without commentary.
 */
export function drawCommentaryBar(scene: Scene, channel: string, captionBottom: number): number {
  const { surface, width, height, layout, settings, note } = scene;
  if (!note) return 0;
  const { usual, lowestBottom } = placeOf(scene, channel);
  // Stays 0 without a caption, so that the gap is not added and nothing holds the bar down.
  const highestTop = captionBottom && captionBottom + 0.012 * height;
  const barWidth = 0.87 * width;
  const margin = { x: 0.036 * width, y: 0.011 * height };
  const stripe = Math.max(3, 0.008 * width);
  const textWidth = barWidth - 2 * margin.x - stripe - 0.014 * width;
  // Some height is granted even when a low caption has used up the space, so that the text still
  // has something to be fitted into.
  const room = Math.max(0.045 * height, lowestBottom - Math.max(usual, highestTop) - 2 * margin.y);
  return inOwnState(surface, () => {
    const fit = { size: 0.035 * width, weight: 700, family: textFont(settings.captionFont), lineRatio: 1.34 };
    const fitted = fittedTextRows(surface, note, textWidth, room, { ...fit, maxLines: 2 });
    // Evens out the rows within the count that fitted, at the line height found for it.
    const rows = balancedHeadingLines(surface, note, textWidth, fitted.rows.length);
    const textHeight = rows.length * fitted.lineHeight;
    const barHeight = textHeight + 2 * margin.y;
    const left = (width - barWidth) / 2;
    // For a height of 1000 with neither labels nor channel, a bar 140 tall rises from 838 to 825
    // to end at 965. Under a caption ending at 830 it starts at 842 and ends at 982: keeping clear
    // of the caption outranks the lower limit.
    const top = Math.max(highestTop, Math.min(lowestBottom - barHeight, Math.max(usual, highestTop)));

    const colours = isLight(layout.background) ? ON_LIGHT : ON_DARK;
    drawPlate(surface, [left, top, barWidth, barHeight, 0.018 * width], colours, Math.max(1, 0.0015 * width));

    const stripeLeft = left + 0.55 * margin.x;
    const stripeHeight = Math.max(8, barHeight - 1.5 * margin.y);
    rectanglePath(surface, stripeLeft, top + 0.75 * margin.y, stripe, stripeHeight, stripe / 2);
    surface.fillStyle = layout.accent;
    surface.fill();

    surface.fillStyle = layout.foreground;
    surface.globalAlpha = 0.94;
    surface.textAlign = 'left';
    for (const [index, row] of rows.entries()) {
      surface.fillText(row, stripeLeft + stripe + 0.016 * width, top + margin.y + index * fitted.lineHeight);
    }
    return top + barHeight;
  });
}

/** The top at which the bar rests unless a caption pushes it down, and how far down it may reach. */
function placeOf({ height, view, design }: Scene, channel: string): { usual: number; lowestBottom: number } {
  // Level labels decide before the channel does. With a `channelY` of 0.9 and no labels, the bar
  // rests at 0.818 and ends by 0.892.
  const [usual, lowestBottom] = view.showSegmentLevel
    ? [0.888, 0.965]
    : channel
      ? [Math.min(0.832, design.channelY - 0.082), design.channelY - 0.008]
      : [0.838, 0.965];
  return { usual: usual * height, lowestBottom: lowestBottom * height };
}
