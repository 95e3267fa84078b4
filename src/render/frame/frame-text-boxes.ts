/*
 * Draws heading and caption, each fitted into a filled box whose place comes in percent of the
 * frame. Both go the same way: box to pixels, text to rows, fill and clip, then the rows from the
 * point that `textPlace` gives. Filling comes after fitting because a template's caption box
 * shrinks to its rows. Each box is drawn in a state of its own, without which the clip of the
 * heading would cut off the caption.
 */
import type { TextBoxes } from '../../model/look';
import type { FrameView } from '../picture/picture';
import { inOwnState, isLight, rectanglePath } from '../picture/surface';
import { drawCaptionLines } from '../text/caption-emphasis';
import { fittedTextBoxes } from '../text/text-boxes';
import { balancedHeadingLines, fittedTextRows, HEADING_LINE } from '../text/text-layout';
import { textFont } from '../text/text-settings';
import { captionCeiling, captionRows, type Scene, sharesBottom } from './frame-scene';

/** Where a box stands and how its text keeps clear of its edges, in pixels. */
interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
  /**
   * Kept free on every side when the text is fitted.
   */
  padding: number;
}

interface Rows {
  rows: readonly string[];
  lineHeight: number;
}

/** Heading and caption in their boxes. Answers the lower edge of the caption's box; 0 without a caption. */
export function drawTextBoxes(scene: Scene, channel: string): number {
  const { settings, design, view } = scene;
  const boxes = fittedTextBoxes(settings.boxes, design);
  // Boxes that the project sets itself keep their height, even with labels or commentary below.
  if (sharesBottom(scene) && !view.textStyle?.boxes) {
    const room = 100 * captionCeiling(scene, channel) - boxes.captionY;
    // With a ceiling of 0.802 and a box at 60, a height of 30 becomes 20.2. At 75 only 5.2 would
    // be left, so the least height of 8 applies.
    boxes.captionHeight = Math.min(boxes.captionHeight, Math.max(8, room));
  }
  drawHeadingBox(scene, boxes);
  return view.caption?.trim() ? drawCaptionBox(scene, boxes) : 0;
}

function drawHeadingBox(scene: Scene, boxes: TextBoxes): void {
  const { surface, width, design, settings, heading } = scene;
  const box = boxOf(scene, boxes.headlineX, boxes.headlineY, boxes.headlineWidth, boxes.headlineHeight);
  const textWidth = box.width - 2 * box.padding;
  inOwnState(surface, () => {
    const fitted = fittedTextRows(surface, heading, textWidth, box.height - 2 * box.padding, {
      size: width * design.headingSize * settings.headlineScale,
      scale: settings.headlineScale,
      weight: design.headlineWeight ?? 800,
      family: textFont(settings.headlineFont),
      lineRatio: HEADING_LINE,
      maxLines: 3,
    });
    const rows = design.balancedHeading
      ? balancedHeadingLines(surface, heading, textWidth, fitted.rows.length)
      : fitted.rows;
    fillBox(scene, box, boxes.headlineBackground);
    const place = textPlace(scene, box, { ...fitted, rows });
    // Only a heading of several rows has its last one marked; a single row keeps the normal
    // colour.
    const marksLastRow = design.variant === 'white' && design.headingMark === 'accent' && rows.length > 1;
    for (const [index, row] of rows.entries()) {
      const isMarked = marksLastRow && index === rows.length - 1;
      surface.fillStyle = isMarked ? boxes.headlineAccentColor : (settings.headlineColor ?? boxes.headlineColor);
      surface.fillText(row, place.x, place.y + index * fitted.lineHeight);
    }
  });
}

function drawCaptionBox(scene: Scene, boxes: TextBoxes): number {
  const { surface, width, height, design, settings, view } = scene;
  const isWhite = design.variant === 'white';
  const hasOwnBoxes = Boolean(view.textStyle?.boxes);
  const box = boxOf(scene, boxes.captionX, boxes.captionY, boxes.captionWidth, boxes.captionHeight);
  // Variant `white` takes its size from the design, the others a fixed share. The line height
  // scales along with it, which keeps their ratio the same at any `captionScale`.
  const size = width * (isWhite ? design.captionSize : 0.045) * settings.captionScale;
  const lineHeight = width * (isWhite ? 0.0806 : 0.06075) * settings.captionScale;
  const weight = settings.captionWeight ?? design.captionWeight ?? 800;
  const room = box.height - 2 * box.padding;
  return inOwnState(surface, () => {
    const fitted = captionRows(scene, {
      width: box.width - 2 * box.padding,
      height: room,
      bilingualHeight: Math.max(lineHeight, room),
      size,
      lineHeight,
      weight,
      maxLines: 8,
    });
    if (!hasOwnBoxes) {
      // A box of the template is only as tall as its text needs.
      const needed = fitted.rows.length * fitted.lineHeight + 2.1 * box.padding;
      // Two rows of 50 with a padding of 20 need 142. In a box of 250 the drawn height is thus
      // 142, and centring moves it down by 0.45 of the spare 108, or 48.6: slightly above the true
      // middle.
      const drawn = Math.min(box.height, Math.max(0.072 * height, needed));
      if (settings.captionVAlign === 'center') box.y += 0.45 * (box.height - drawn);
      box.height = drawn;
    }
    const ground = settings.captionBgColor ?? boxes.captionBackground;
    fillBox(scene, box, ground);
    surface.fillStyle = settings.captionColor ?? boxes.captionColor;
    // The anchor counts only for the project's own boxes, as they keep their full height and can
    // have space above the text.
    const place = textPlace(scene, box, fitted, hasOwnBoxes && design.captionAnchor === 'top');
    const shown = legibleInBox(scene, ground);
    drawCaptionLines(surface, fitted.rows, place.x, place.y, fitted.lineHeight, shown, { insideBox: true });
    // The edge after shrinking and moving, so what follows below can close up to the box as drawn.
    return box.y + box.height;
  });
}

/**
 * The view with another colour for emphasised words where the template's own, which is made for its own ground, would
 * vanish in the box.
 */
function legibleInBox({ view, layout }: Scene, ground: string): FrameView {
  const colour = view.captionEmphasisColor;
  const isOnLight = isLight(ground);
  // Steps in only if the colour equals the template's and is light on light or dark on dark; any
  // other colour set by the project stays.
  if (!colour || colour !== layout.emphasisColor || isLight(colour) !== isOnLight) return view;
  return { ...view, captionEmphasisColor: isOnLight ? '#2458d3' : '#f7df58' };
}

/** The box in pixels whose place and size are given in percent of the frame. */
function boxOf(scene: Scene, x: number, y: number, w: number, h: number): Box {
  const width = (scene.width * w) / 100;
  const height = (scene.height * h) / 100;
  // The smallest of three limits, so that flat or narrow boxes keep room for text. In a frame of
  // 720 by 1280, a box of 85 by 10 percent gets 19.2, from its height.
  const padding = Math.min(0.035 * scene.width, 0.1 * width, 0.15 * height);
  return { x: (scene.width * x) / 100, y: (scene.height * y) / 100, width, height, padding };
}

/** Fills a box and clips to it: nothing drawn from now on leaves it. */
function fillBox({ surface, width }: Scene, box: Box, colour: string): void {
  rectanglePath(surface, box.x, box.y, box.width, box.height, 0.008 * width);
  surface.fillStyle = colour;
  surface.fill();
  // The clip lasts until the surrounding state ends, so callers must have opened one.
  surface.clip();
}

/** Sets the alignment and answers where the first row goes. */
function textPlace(
  { surface, design }: Scene,
  box: Box,
  { rows, lineHeight }: Rows,
  fromTop = false,
): { x: number; y: number } {
  const isCentred = design.variant === 'white';
  surface.textAlign = isCentred ? 'center' : 'left';
  const x = isCentred ? box.x + box.width / 2 : box.x + box.padding;
  if (!isCentred || fromTop) return { x, y: box.y + box.padding };
  // Centres the rows by height. Rows too tall for that start just below the upper edge, and the
  // clip cuts what runs over at the bottom.
  return { x, y: box.y + Math.max(0.85 * box.padding, (box.height - rows.length * lineHeight) / 2) };
}
