import { APP_FONT } from '../../model/look';
import type { DisplayProjection, OutputLanguage } from '../../model/translation';
import type { Surface } from '../../render/picture/surface';
import { sanitizeCanvasText, wrapText } from '../../render/text/text-layout';
import type { RankingProject } from '../model/project-data';

/** Phrases as a pattern in which any white space, or none, stands between the words. */
const anyOf = (...phrases: string[]): string => `(?:${phrases.join('|').replaceAll(' ', '\\s*')})`;

const RIVETING = '끝까지 눈을? 뗄 수 없는';
const promotion = new RegExp(`^${anyOf('끝까지 보고 고른', RIVETING, '심쿵 주의 !? 절대 못 지나치는')}\\s*[·:-]?\\s*`);
const generic = new RegExp(
  anyOf(
    '추천 (?:장면|후보)',
    '명장면$',
    RIVETING,
    '目が離せない',
    "Can't-miss # \\d+ highlight",
    '주제로 한 장면입니다',
    '의 영상입니다',
  ),
);

/** The title without a promotional phrase at its start. */
export function cleanTitle(title: string | undefined): string {
  return (title ?? '').replace(promotion, '').trim();
}

/** The note, or nothing when it repeats the label or could stand under any scene. */
export function cleanNote(note: string | undefined, label: string | undefined): string {
  const line = note?.trim() ?? '';
  const repeated = label?.trim();
  return (repeated && line.includes(repeated)) || generic.test(line) ? '' : line;
}

/** The words that the painters add to a number, in the language of the video; Korean in that of its texts. */
const units: Partial<Record<OutputLanguage, { rank(rank: number): string; seconds: string }>> = {
  en: { rank: rank => `#${rank}`, seconds: 's' },
  ja: { rank: rank => `${rank}位`, seconds: '秒' },
};
const koreanUnits = { rank: (rank: number) => `${rank}위`, seconds: '초' };

export const unitsOf = ({ displayLanguage, outputLanguage }: RankingProject & DisplayProjection) =>
  units[displayLanguage ?? outputLanguage ?? 'original'] ?? koreanUnits;

/** Sets the font at the largest size, down to `smallest`, at which the line fits the width. */
export function fitFont(
  surface: Surface,
  line: string,
  width: number,
  size: number,
  smallest: number,
  fontAt: (size: number) => string,
): void {
  for (let tried = size; ; tried--) {
    surface.font = fontAt(tried);
    if (tried <= smallest || surface.measureText(line).width <= width) return;
  }
}

function setInk(surface: Surface, color: string): void {
  surface.fillStyle = color;
  surface.textAlign = 'left';
  surface.textBaseline = 'top';
}

/** One line from its top left corner. It shrinks to fit the width, and is squeezed when that isn't enough. */
export function text(
  surface: Surface,
  value: string,
  x: number,
  y: number,
  width: number,
  size: number,
  color: string,
  weight = 800,
  family = APP_FONT,
): void {
  const line = sanitizeCanvasText(value);
  if (!line) return;
  fitFont(surface, line, width, size, 17, tried => `${weight} ${tried}px ${family}`);
  setInk(surface, color);
  surface.fillText(line, x, y, width);
}

interface OverlayText {
  /** Its top left corner. */
  x: number;
  y: number;
  width: number;
  maxLines: number;
  lineHeight: number;
  size: number;
  /** The creator's factor in `size`. A text that was made larger shrinks as far as one of the usual size. */
  scale?: number;
  color: string;
  family?: string;
}

/** A wrapped text. It shrinks a little to fit its lines, and then ends in "…". */
export function drawOverlayLines(
  surface: Surface,
  value: string,
  { x, y, width, maxLines, lineHeight, size, scale = 1, color, family = APP_FONT }: OverlayText,
): void {
  const usual = size / Math.max(1, scale);
  for (let tried = size; tried > usual - 12; tried -= tried > usual ? Math.min(1, tried - usual) : 1) {
    surface.font = `800 ${tried}px ${family}`;
    if (tried <= 20 || wrapText(surface, value, width).length <= maxLines) break;
  }
  setInk(surface, color);
  for (const [index, line] of wrapText(surface, value, width, maxLines).entries()) {
    surface.fillText(line, x, y + index * lineHeight, width);
  }
}
