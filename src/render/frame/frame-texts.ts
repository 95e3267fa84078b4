/*
 * Writes a scene's heading and caption onto its surface, sized and placed from the template's
 * design, the settings and the room left by the video and the texts below. The caption takes one
 * of three paths by the layout's kind: a speech bubble, a graphic card drawn elsewhere, or plain
 * lines. Bubble and plain lines share their measures and the rules that lower a short caption in
 * its band, while the card gets its top and limit as fractions of the height. Each path answers
 * the lower edge it reached in pixels. Heading and caption are each drawn inside `inOwnState`,
 * since they change alignment, fill, font and origin on a shared surface.
 */
import { APP_FONT } from '../../model/look';
import { AI_SAMPLE_COMMENT_BADGE } from '../../model/planning';
import type { FrameView } from '../picture/picture';
import { inOwnState, isLight, rectanglePath } from '../picture/surface';
import { drawCaptionLines } from '../text/caption-emphasis';
import { fittedHeading, fittedTextRows, HEADING_LINE, wrapText } from '../text/text-layout';
import { textFont } from '../text/text-settings';
import { captionCeiling, captionRows, channelText, type Scene, SIDE_MARGIN, sharesBottom } from './frame-scene';
import { drawGraphicCard } from './graphic-layout';

// Heading and caption where the template has them, without boxes.

export function drawHeading(scene: Scene): void {
  const { surface, width, height, design, layout, settings, video } = scene;
  const top = (height * settings.headlineY) / 100;
  const isCentred = design.headingAlign === 'center';
  // `headlineX` is a shift in percent of the width, counted from the middle for a centred heading
  // and from the side margin otherwise.
  const anchor = width * ((isCentred ? 0.5 : SIDE_MARGIN) + settings.headlineX / 100);
  const colour = settings.headlineColor ?? layout.foreground;
  inOwnState(surface, () => {
    // The room ends 3% of the height above the video's top edge; only designs with `fitHeading`
    // make use of it.
    const { rows, size, lineHeight } = headingRows(scene, video.y - 0.03 * height - top);
    surface.textAlign = design.headingAlign;
    for (const [index, row] of rows.entries()) {
      const y = top + index * lineHeight;
      // Set anew for each row, because the mark of the last row leaves another fill style behind.
      surface.fillStyle = colour;
      if (index === rows.length - 1) {
        const rowWidth = surface.measureText(row).width;
        // The mark needs a left edge, but a centred row is anchored in its middle, so half its
        // width comes off. It has to come before `fillText`: it paints behind the row and picks
        // the row's colour.
        markLastRow(scene, isCentred ? anchor - rowWidth / 2 : anchor, y, rowWidth, size);
      }
      surface.fillText(row, anchor, y);
    }
  });
}

/**
 * Breaks the heading into at most three rows within 85% of the width. With `fitHeading` the height
 * counts too, though at least one line is granted when the room is tiny or negative; otherwise the
 * height is unlimited.
 */
function headingRows({ surface, width, design, settings, heading }: Scene, room: number) {
  const size = width * design.headingSize * settings.headlineScale;
  const lineHeight = HEADING_LINE * size;
  const weight = design.headlineWeight ?? 800;
  const fit = { size, scale: settings.headlineScale, weight, family: textFont(settings.headlineFont), maxLines: 3 };
  if (design.fitHeading) return fittedHeading(surface, heading, 0.85 * width, Math.max(lineHeight, room), fit);
  const rows = { ...fit, lineRatio: HEADING_LINE, minScale: 1 };
  return fittedTextRows(surface, heading, 0.85 * width, Number.POSITIVE_INFINITY, rows);
}

/** Draws what stands behind the row and sets the colour in which it is written. */
function markLastRow(
  { surface, width, design, layout }: Scene,
  left: number,
  top: number,
  rowWidth: number,
  size: number,
): void {
  const textColour = surface.fillStyle;
  // Without a block or an underline this accent stays set, so the last row itself is written in
  // it.
  surface.fillStyle = layout.accent;
  if (design.headingMark === 'block') {
    // The block reaches 0.011 of the width past the text on both sides, hence 0.022 in its width:
    // 7.92 pixels a side in a frame 720 wide.
    surface.fillRect(left - 0.011 * width, top - 0.0055 * width, rowWidth + 0.022 * width, 1.24 * size);
    surface.fillStyle = layout.background;
  } else if (design.headingMark === 'underline') {
    surface.fillRect(left, top + 1.08 * size, rowWidth, 0.1 * size);
    surface.fillStyle = textColour;
  }
}

/** The caption in its template's form. Answers its lower edge in pixels; 0 when there is none. */
export function drawFreeCaption(scene: Scene, channel: string): number {
  const { surface, width, height, template, layout, settings, view } = scene;
  if (!view.caption?.trim()) return 0;
  return inOwnState(surface, () => {
    // Moves everything drawn below sideways, shapes included. The answered lower edge is
    // unaffected, as the shift has no vertical part.
    surface.translate((width * settings.captionX) / 100, 0);
    if (layout.kind === 'comment') return drawCommentCard(scene, channel);
    if (layout.kind !== 'graphic') return drawPlainLines(scene, channel);
    // A fraction of the height, like the `captionY / 100` passed beside it; the pixels of
    // `captionMeasures` would not fit here.
    const limit = sharesBottom(scene) ? captionCeiling(scene, channel) : 0.94;
    return drawGraphicCard(surface, template, view.caption ?? '', width, height, settings.captionY / 100, view, limit);
  });
}

/** Size, line height and the room down to what stands below the caption. */
function captionMeasures(scene: Scene, channel: string) {
  // The room can be negative when the caption is placed below its end, so both callers put a floor
  // under it. Without a redesigned layout, a frame 720 wide gives a size of 34.56 and a line
  // height of 49.68 pixels at scale 1.
  const { width, height, design, layout, settings } = scene;
  const [size, lineHeight] = layout.redesigned ? [design.captionSize, 1.3 * design.captionSize] : [0.048, 0.069];
  const end = sharesBottom(scene) ? Math.min(design.channelY, captionCeiling(scene, channel)) : design.channelY;
  return {
    size: width * size * settings.captionScale,
    lineHeight: width * lineHeight * settings.captionScale,
    top: (height * settings.captionY) / 100,
    room: height * (end - settings.captionY / 100),
  };
}

/** Whether a short caption moves down into the middle of its place; it doesn't once the creator has placed it. */
function isPlacedFreely({ view, settings, design, note }: Scene, channel: string): boolean {
  // The order matters: a note rules out moving, an explicit `center` wins over a channel, and only
  // then do `top` or a channel keep the caption at its top.
  if (note) return false;
  if (settings.captionVAlign === 'center') return true;
  if (settings.captionVAlign === 'top' || channel) return false;
  // Styles are stored whole: the design's own place among them is no choice.
  const chosen = view.textStyle?.captionY;
  // With a design at 0.675, a stored 67.5 counts as not chosen and 70 as chosen. The tolerance
  // absorbs rounding in the multiplication.
  return chosen === undefined || Math.abs(chosen - 100 * design.captionY) < 0.01;
}

/** How far a block moves down in its band, which ends above the level labels. */
function shiftInBand({ height, view, settings }: Scene, band: number, block: number, share: number): number {
  // The labels' limit is 0.802 of the height: a caption at 67.5 with a band of 0.21 keeps only
  // 0.127. A block taller than the band isn't moved, as the result stops at 0.
  const free = view.showSegmentLevel ? Math.min(band, 0.802 - settings.captionY / 100) : band;
  return Math.max(0, share * (free * height - block));
}

function drawPlainLines(scene: Scene, channel: string): number {
  const { surface, width, height, design, layout, settings, note } = scene;
  const { size, lineHeight, top, room } = captionMeasures(scene, channel);
  // Leaves a gap above what follows, smaller with a note, but grants at least 6% of the height
  // however little room there is.
  const most = Math.max(0.06 * height, room - width * (note ? 0.018 : 0.035));
  const fitted = captionRows(scene, {
    width: 0.85 * width,
    evenWidth: 0.78 * width,
    height: most,
    size,
    lineHeight,
    weight: settings.captionWeight ?? design.captionWeight ?? 700,
    maxLines: 5,
    fixedSize: !layout.redesigned,
  });
  const block = fitted.rows.length * fitted.lineHeight;
  let y = top;
  // One row of 56.16 pixels at 864 in a frame 1280 high moves by 0.45 × (268.8 − 56.16) = 95.688,
  // to 959.688.
  if (isPlacedFreely(scene, channel)) y += shiftInBand(scene, 0.21, block, 0.45);
  else if (note && settings.captionVAlign === 'center') y += Math.max(0, 0.4 * (most - block));
  surface.textAlign = design.captionAlign;
  surface.fillStyle = settings.captionColor ?? layout.foreground;
  const x = width * (design.captionAlign === 'center' ? 0.5 : SIDE_MARGIN);
  drawCaptionLines(surface, fitted.rows, x, y, fitted.lineHeight, legibleOnGround(scene));
  return y + block;
}

/**
 * The view without the template's colour for emphasised words where it could vanish: on a card or a bar, and that of a
 * light template in the dark outline.
 */
function legibleOnGround({ view, layout, settings }: Scene): FrameView {
  const { captionBgStyle } = settings;
  // An outline counts as a ground only over a light background.
  const hasGround = captionBgStyle && (captionBgStyle !== 'outline' || isLight(layout.background));
  // Only the template's own emphasis colour is dropped; a differing one is kept even on a ground.
  if (!hasGround || view.captionEmphasisColor !== layout.emphasisColor) return view;
  return { ...view, captionEmphasisColor: undefined };
}

/** A speech bubble with the name of who is commenting. */
function drawCommentCard(scene: Scene, channel: string): number {
  const { surface, width, height, layout, settings, view, note } = scene;
  const { size, lineHeight, top, room } = captionMeasures(scene, channel);
  const left = 0.065 * width;
  const cardWidth = 0.87 * width;
  const padding = 0.035 * width;
  const textWidth = cardWidth - 2 * padding;
  const author = commentAuthor(scene.view);
  const authorHeight = author ? 0.053 * width : 0;
  // The height left for the text is the room less both paddings, the author's row and a small
  // reserve, but at least one line.
  const fitted = captionRows(scene, {
    width: textWidth,
    height: Math.max(lineHeight, room - 2 * padding - authorHeight - 0.02 * width),
    bilingualHeight: (note ? 0.14 : 0.18) * height,
    size,
    lineHeight,
    weight: settings.captionWeight ?? 750,
    maxLines: layout.redesigned ? 6 : 4,
    fixedSize: !layout.redesigned,
  });
  // Kept because the author's row sets a font of its own before the caption is written.
  const captionFont = surface.font;
  const cardHeight = 2 * padding + authorHeight + fitted.rows.length * fitted.lineHeight;
  // The whole card is the block that moves, not just its text.
  const y = top + (isPlacedFreely(scene, channel) ? shiftInBand(scene, 0.22, cardHeight, 0.38) : 0);

  // Set outside the inner state so that the tail below is filled in the same colour, while the
  // shadow stays with the card.
  surface.fillStyle = settings.captionBgColor ?? '#fffdf8';
  inOwnState(surface, () => {
    surface.shadowColor = '#00000033';
    surface.shadowBlur = 0.02 * width;
    surface.shadowOffsetY = 0.012 * width;
    rectanglePath(surface, left, y, cardWidth, cardHeight, 0.025 * width);
    surface.fill();
  });
  const tail = 0.025 * width;
  surface.beginPath();
  // The tail starts one pixel inside the card, so that no seam shows between the two.
  surface.moveTo(left + 0.05 * width, y + cardHeight - 1);
  surface.lineTo(left + 0.05 * width, y + cardHeight + tail);
  surface.lineTo(left + 0.085 * width, y + cardHeight - 1);
  surface.fill();

  surface.textAlign = 'left';
  if (author) {
    surface.fillStyle = layout.accent;
    surface.beginPath();
    surface.arc(left + padding + 0.014 * width, y + padding + 0.0175 * width, 0.014 * width, 0, 2 * Math.PI);
    surface.fill();
    surface.fillStyle = '#43524a';
    surface.font = `600 ${0.025 * width}px ${APP_FONT}`;
    // At most one row, narrowed by the 0.04 of the width that the dot before the name takes up.
    const [row = ''] = wrapText(surface, author, textWidth - 0.04 * width, 1);
    surface.fillText(row, left + padding + 0.04 * width, y + padding);
  }
  surface.fillStyle = settings.captionColor ?? '#25362b';
  surface.font = captionFont;
  const firstRow = y + padding + authorHeight;
  drawCaptionLines(surface, fitted.rows, left + padding, firstRow, fitted.lineHeight, view, { insideBox: true });
  // The tail belongs to the caption's extent, so what is placed by this edge clears it as well.
  return y + cardHeight + tail;
}

/** The name over a comment; that of a sample comment says that it is one. */
function commentAuthor(view: FrameView): string {
  const { aiSampleComment: sample } = view;
  // The first non-empty text of label, badge and default is taken. A sample that isn't enabled
  // yields a falsy value, which the filter below removes along with an empty channel, so no stray
  // separator is left.
  const badge = sample?.enabled && (sample.authorLabel || sample.badge || AI_SAMPLE_COMMENT_BADGE).trim();
  return [badge, channelText(view)].filter(Boolean).join(' · ');
}
