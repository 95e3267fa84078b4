/*
 * Draws the card that announces a rank: a clock with its remaining time, a label, the number and
 * an optional title. The settings and geometry of the translated project are gathered in one
 * record, which the helpers for clock, badge, label and lines read. They paint in call order, so
 * the badge must come before the number that lies on it. A label inside the ring is fitted first,
 * and the last fit is kept between frames.
 */
import { displayTextProject } from '../../language/display-projection';
import { inOwnState, type Surface } from '../../render/picture/surface';
import { sanitizeCanvasText } from '../../render/text/text-layout';
import {
  FRAME_WIDTH,
  type RankCardGeometry,
  type RankCardSettings,
  rankCardClock,
  rankCardFamily,
  rankCardGeometry,
  rankCardSettings,
} from '../model/cards-data';
import type { RankingProject, RankingRow } from '../model/project-data';
import { fillBox, frameSurface, WHOLE_FRAME } from './frame';
import { fitFont, unitsOf } from './texts';

const CENTER = FRAME_WIDTH / 2;
/**
 * Canvas angles start at three o'clock and grow clockwise, so twelve is a quarter turn back.
 */
const TWELVE_O_CLOCK = -Math.PI / 2;
/**
 * Fitting and placing a wrapped label both use this factor. If they differed, lines that were
 * found to fit could leave their space.
 */
const LINE_HEIGHT = 1.1;

interface Card {
  surface: Surface;
  settings: RankCardSettings;
  geometry: RankCardGeometry;
  /** The clock's ring goes around label and number. */
  isAround: boolean;
}

/** Draws the card of a row, so many seconds after it began. Its font must be loaded. */
export function drawRankCard(
  canvas: HTMLCanvasElement,
  project: RankingProject,
  row: Pick<RankingRow, 'id' | 'rank' | 'label'> | undefined,
  elapsed = 0,
): void {
  const shown = displayTextProject(project);
  // The row is looked up again by its id, since the one passed in may hold the untranslated label.
  // Without a match it serves itself, and without any row the card shows rank 1 and no label.
  const { rank = 1, label = '' } = shown.rows.find(({ id }) => id === row?.id) ?? row ?? {};
  const surface = frameSurface(canvas);
  const settings = rankCardSettings(shown);
  const geometry = rankCardGeometry(shown);
  const card: Card = { surface, settings, geometry, isAround: settings.clockLayout === 'around' };
  const { angle, remaining } = rankCardClock(shown, elapsed);
  inOwnState(surface, () => {
    fillBox(surface, WHOLE_FRAME, settings.background);
    if (settings.style === 'frame') {
      surface.strokeStyle = settings.numberColor;
      surface.lineWidth = 6;
      surface.strokeRect(40, 60, 640, 1160);
    }
    drawClock(card, angle);
    if (settings.clockShowTime) {
      // The time stays 12 pixels clear of the ring on either side, but a radius below 72 still
      // gets 120 pixels.
      const width = Math.max(120, 2 * geometry.radius - 24);
      drawLine(card, remaining.toFixed(1) + unitsOf(shown).seconds, geometry.timeY, 28, { weight: 600, width });
    }
    if (settings.style === 'badge') drawBadge(card);
    drawLabel(card);
    // The badge is filled with the number's colour, so on it the number takes the background's
    // colour to stay readable.
    drawLine(card, String(rank), geometry.numberY, geometry.numberSize, {
      weight: 900,
      color: settings.style === 'badge' ? settings.background : settings.numberColor,
      ...(card.isAround && { width: 1.24 * geometry.radius, onInk: true }),
    });
    if (settings.showTitle) drawLine(card, label, geometry.titleY, 36, { weight: 700 });
  });
  surface.textAlign = 'left';
  surface.textBaseline = 'top';
}

function drawClock({ surface, settings, geometry: { radius, clockY }, isAround }: Card, angle: number): void {
  const { clockDesign, clockLayout, clockThickness: thickness, clockColor } = settings;
  const pointAt = (direction: number, distance: number) =>
    [CENTER + Math.cos(direction) * distance, clockY + Math.sin(direction) * distance] as const;
  // The path is begun anew for each stroke. Otherwise the ring would be stroked again in the
  // colours of the marks and the hand.
  const stroke = (color: string, width: number, trace: () => void) => {
    surface.strokeStyle = color;
    surface.lineWidth = width;
    surface.beginPath();
    trace();
    surface.stroke();
  };
  const ray = (direction: number, from: number, to: number) => () => {
    surface.moveTo(...pointAt(direction, from));
    surface.lineTo(...pointAt(direction, to));
  };
  const ringUntil = (end: number) => () => surface.arc(CENTER, clockY, radius, TWELVE_O_CLOCK, end);

  // A full turn from twelve closes the ring. The accent arc later starts at the same point and
  // ends at the hand.
  stroke(clockColor, thickness, ringUntil(TWELVE_O_CLOCK + 2 * Math.PI));
  const markSize = Math.max(2, thickness / 2);
  surface.globalAlpha = 0.55;
  surface.fillStyle = clockColor;
  for (let hour = 0; hour < 12; hour++) {
    // Twelve steps of 30 degrees. Counting starts at three o'clock, which doesn't matter for
    // evenly spaced marks.
    const direction = (hour * Math.PI) / 6;
    if (clockDesign === 'dots') {
      // Without a new path every fill would paint the earlier dots again, and at this alpha they
      // would grow darker.
      surface.beginPath();
      surface.arc(...pointAt(direction, radius - 10), markSize, 0, 2 * Math.PI);
      surface.fill();
    } else if (clockDesign === 'ticks' && clockLayout !== 'bottom') {
      stroke(clockColor, markSize, ray(direction, radius - 12, radius - 4));
    }
  }
  // Only the marks are faint. The accent arc and the hand need full opacity again.
  surface.globalAlpha = 1;
  stroke(settings.clockAccentColor, thickness + (isAround ? 6 : 4), ringUntil(angle));
  stroke(
    settings.clockHandColor,
    thickness + 1,
    isAround ? ray(angle, radius - 10, radius + 8) : ray(angle, 0, radius - 10),
  );
}

function drawBadge({ surface, settings, geometry: { radius, numberY, numberSize }, isAround }: Card): void {
  // Around a radius of 200, a number of size 150 gets a badge of 248 by 166 with corners of 30.
  // Elsewhere the badge is 410 wide, and unless the clock is at the bottom its height grows once
  // the number exceeds 222.
  const [width, height, corner] = isAround
    ? [1.24 * radius, Math.min(numberSize + 16, 0.9 * radius), Math.min(54, 0.15 * radius)]
    : [410, settings.clockLayout === 'bottom' ? 270 : Math.max(270, numberSize + 48), 54];
  fillBox(surface, [CENTER - width / 2, numberY - height / 2, width, height], settings.numberColor, corner);
}

function drawLabel(card: Card): void {
  const { surface, settings, geometry } = card;
  const { radius, labelY, labelSize } = geometry;
  if (!card.isAround) {
    drawLine(card, settings.label, labelY, labelSize);
    return;
  }
  const width = 1.05 * radius;
  const family = rankCardFamily(settings.font);
  const { lines, size } = wrappedClockLabel(surface, settings.label, family, labelSize, width, 0.25 * radius);
  for (const [index, line] of lines.entries()) {
    // The lines are spread evenly about `labelY`: three of size 20 stand 22 pixels above it, on it
    // and 22 below.
    drawLine(card, line, labelY + (index - (lines.length - 1) / 2) * LINE_HEIGHT * size, size, { width, onInk: true });
  }
}

const fontOf = (weight: number, size: number, family: string) => `${weight} ${size}px ${family},sans-serif`;

/** A centred line. With `onInk` its visible glyphs are centred on `y`, not its em box. */
function drawLine(
  { surface, settings }: Card,
  value: string,
  y: number,
  size: number,
  { weight = 800, width = 616, color = settings.textColor, onInk = false } = {},
): void {
  const line = sanitizeCanvasText(value);
  fitFont(surface, line, width, size, 16, tried => fontOf(weight, tried, rankCardFamily(settings.font)));
  surface.fillStyle = color;
  surface.textAlign = 'center';
  surface.textBaseline = 'alphabetic';
  // Measured after the font and the alphabetic baseline are set, because ascent and descent count
  // from that baseline. With 40 above and 10 below, the baseline moves down by 15 and the glyphs
  // reach 25 to both sides of `y`.
  const ink = onInk ? surface.measureText(line) : undefined;
  const drop = ink ? (ink.actualBoundingBoxAscent - ink.actualBoundingBoxDescent) / 2 : Number.NaN;
  // The drop is NaN without `onInk`, and also where the browser reports no glyph bounds. Both
  // cases centre the em box instead.
  if (Number.isNaN(drop)) surface.textBaseline = 'middle';
  // The width is passed here too, so a line that is still too wide is squeezed rather than cut.
  surface.fillText(line, CENTER, y + (drop || 0), width);
}

interface FittedLabel {
  lines: string[];
  size: number;
}

/** Fitting a long label takes a thousand measurements, and every frame of a card asks for the same. */
let lastFitted: { key: string; label: FittedLabel } | undefined;

/** Fits the label into the ring, on up to three lines. One of twelve characters or fewer shrinks instead of wrapping. */
export function wrappedClockLabel(
  surface: Surface,
  label: string,
  family: string,
  requestedSize: number,
  width: number,
  height: number,
): FittedLabel {
  // Spreading splits by code points, so a character made of a surrogate pair is neither torn apart
  // nor counted twice.
  const characters = [...sanitizeCanvasText(label)];
  surface.font = fontOf(800, requestedSize, family);
  // The measured width tells a font that has loaded meanwhile from its stand-in.
  const key = JSON.stringify([label, family, requestedSize, width, height, surface.measureText(label).width]);
  // A known key skips the loop. Otherwise the size falls by one until the label fits, and at 10 or
  // less the result is taken as it is, so the loop ends for a label that never fits.
  for (let size = requestedSize; lastFitted?.key !== key; size--) {
    surface.font = fontOf(800, size, family);
    const lines = breakAnywhere(surface, characters, width);
    const fits = lines.length <= (characters.length > 12 ? 3 : 1) && lines.length * size * LINE_HEIGHT <= height;
    if (fits || size <= 10) lastFitted = { key, label: { lines, size } };
  }
  // Callers share this object until another label is fitted, so they must not change it.
  return lastFitted.label;
}

function breakAnywhere(surface: Surface, characters: readonly string[], width: number): string[] {
  const lines: string[] = [];
  let line = '';
  for (const character of characters) {
    // A line takes at least one character, even one wider than the line, so no empty line is
    // pushed.
    if (line && surface.measureText(line + character).width > width) {
      lines.push(line);
      line = '';
    }
    line += character;
  }
  // An empty label gives one empty line, never an empty list.
  return [...lines, line];
}
