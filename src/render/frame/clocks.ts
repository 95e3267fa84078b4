import { formatDuration } from '../../shared/durations';
import { playedSeconds } from '../../timeline/kept-time';
import { resolveClockMode } from '../../timeline/short-length';
import type { FrameView } from '../picture/picture';
import { drawPlate, inOwnState, type Plate, type Surface } from '../picture/surface';
import { LABEL_FAMILY, segmentLevelLabel } from './segment-levels';

/** The measures of a clock's pill. Sizes are pixels of a frame that is 720 wide. */
interface Pill {
  /** Where the pill's middle stands, as a share of the frame's height. */
  middle: number;
  size: number;
  iconRadius: number;
  gap: number;
  margin: { x: number; y: number };
  fill: string;
  line: string;
  lineWidth: number;
  handWidth: number;
  /** How far below the middle the digits stand, so that they look centred. */
  textDrop: number;
}

const OVER_PICTURE: Pill = {
  middle: 0.5,
  size: 34,
  iconRadius: 13,
  gap: 10,
  margin: { x: 22, y: 13 },
  fill: 'rgb(12 18 13 / 0.74)',
  line: 'rgb(217 255 103 / 0.85)',
  lineWidth: 2.5,
  handWidth: 2.4,
  textDrop: 1,
};

const BETWEEN_CUTS: Pill = {
  middle: 0.46,
  size: 54,
  iconRadius: 22,
  gap: 16,
  margin: { x: 34, y: 20 },
  fill: 'rgb(24 34 25 / 0.96)',
  line: '#d9ff67',
  lineWidth: 3.5,
  handWidth: 3.2,
  textDrop: 2,
};

/** Draws the running time over the picture, where the short wants it there. `time` is in seconds of the source. */
export function drawCenterClock(surface: Surface, view: FrameView, width: number, height: number, time = 0): void {
  if (resolveClockMode(view) !== 'center') return;
  inOwnState(surface, () => drawPill(surface, formatDuration(playedSeconds(view, time)), width, height, OVER_PICTURE));
}

/** Draws the card between two cuts. `elapsedSeconds` are those of the finished file; `nextLevel` counts from 1. */
export function drawBetweenClock(
  surface: Surface,
  width: number,
  height: number,
  elapsedSeconds = 0,
  nextLevel = 2,
  totalLevels = 2,
  view: FrameView = {},
): void {
  inOwnState(surface, () => {
    surface.fillStyle = '#0c120d';
    surface.fillRect(0, 0, width, height);
    const bottom = drawPill(surface, formatDuration(elapsedSeconds), width, height, BETWEEN_CUTS);
    if (view.showSegmentLevel === false) return;
    const unit = width / 720;
    surface.font = `800 ${Math.round(32 * unit)}px ${LABEL_FAMILY}`;
    surface.textAlign = 'center';
    surface.fillStyle = '#d9ff67';
    const label = segmentLevelLabel(view, Math.max(1, nextLevel));
    surface.fillText(`${label} (${nextLevel}/${totalLevels})`, width / 2, bottom + 46 * unit);
  });
}

/** Draws a clock's pill with its text, and answers its lower edge. */
function drawPill(surface: Surface, text: string, width: number, height: number, pill: Pill): number {
  const unit = width / 720;
  const radius = pill.iconRadius * unit;
  surface.font = `800 ${Math.round(pill.size * unit)}px ${LABEL_FAMILY}`;
  surface.textAlign = 'left';
  surface.textBaseline = 'middle';
  const pillWidth = (2 * pill.margin.x + pill.gap) * unit + 2 * radius + surface.measureText(text).width;
  const pillHeight = 2 * pill.margin.y * unit + 2 * radius;
  const left = (width - pillWidth) / 2;
  const middle = pill.middle * height;
  const plate: Plate = [left, middle - pillHeight / 2, pillWidth, pillHeight, pillHeight / 2];
  drawPlate(surface, plate, pill, pill.lineWidth * unit);
  const icon = left + pill.margin.x * unit + radius;
  surface.strokeStyle = '#d9ff67';
  surface.lineWidth = pill.handWidth * unit;
  surface.beginPath();
  surface.arc(icon, middle, radius, 0, 2 * Math.PI);
  surface.moveTo(icon, middle - 0.55 * radius);
  surface.lineTo(icon, middle);
  surface.lineTo(icon + 0.45 * radius, middle + 0.2 * radius);
  surface.stroke();
  surface.fillStyle = '#f7faef';
  surface.fillText(text, icon + radius + pill.gap * unit, middle + pill.textDrop * unit);
  return middle + pillHeight / 2;
}
