import { type TextFontId, validColor } from '../../model/look';
import { cutText } from '../../shared/text';
import { clamp } from '../../timeline/times';

// The full-frame card that announces a rank. Positions and sizes are pixels of the frame.

export const FRAME_WIDTH = 720;
export const FRAME_HEIGHT = 1280;

export const rankCardFonts = [
  { id: 'gothic', name: '고딕', family: 'Pretendard' },
  { id: 'serif', name: '명조', family: 'TrevaskSerif' },
  { id: 'hand', name: '손글씨', family: 'TrevaskHand' },
] as const;

export const rankCardStyles = [
  { id: 'bold', name: '큰 숫자' },
  { id: 'badge', name: '배지' },
  { id: 'frame', name: '테두리' },
] as const;

export const rankCardClockDesigns = [
  { id: 'ticks', name: '눈금 시계' },
  { id: 'dots', name: '점 시계' },
  { id: 'simple', name: '심플 원' },
] as const;

export const rankCardClockLayouts = [
  { id: 'above', name: '글자 위 시계' },
  { id: 'around', name: '글자 중심 시계' },
  { id: 'bottom', name: '아래 작은 시계' },
] as const;

export interface RankCardSettings {
  enabled: boolean;
  /** Whether a card comes before or after the scene of its rank. */
  placement: 'before' | 'after';
  /** Seconds that each card shows. */
  duration: number;
  /** The line above the number. */
  label: string;
  style: (typeof rankCardStyles)[number]['id'];
  background: string;
  numberColor: string;
  textColor: string;
  font: TextFontId;
  numberSize: number;
  labelSize: number;
  /** The card's middle line, in percent of the frame's height. */
  y: number;
  /** The scene's title shows under the number. */
  showTitle: boolean;
  clockLayout: (typeof rankCardClockLayouts)[number]['id'];
  clockDesign: (typeof rankCardClockDesigns)[number]['id'];
  /** The clock's size in percent. */
  clockScale: number;
  clockThickness: number;
  /** The colour of the ring and its marks. */
  clockColor: string;
  /** The colour of the arc that shows the time gone by. */
  clockAccentColor: string;
  clockHandColor: string;
  clockShowTime: boolean;
}

/** A ranking as far as its cards go: it stores only what was chosen, unchecked. */
export interface WithRankCards {
  rankCards?: { [Key in keyof RankCardSettings]?: unknown };
}

function numberOf(value: unknown, fallback: number, low: number, high: number): number {
  return value == null || value === '' || !Number.isFinite(Number(value)) ? fallback : clamp(Number(value), low, high);
}

const colorOf = (value: unknown, fallback: string): string => (validColor(value) ? value : fallback);

function idOf<Id>(table: readonly { id: Id }[], value: unknown, fallback: Id): Id {
  return table.find(({ id }) => id === value)?.id ?? fallback;
}

/** The complete settings: the one way to read `rankCards`. */
export function rankCardSettings({ rankCards }: WithRankCards): RankCardSettings {
  const stored = rankCards ?? {};
  const numberColor = colorOf(stored.numberColor, '#d9ff67');
  const textColor = colorOf(stored.textColor, '#f6f8f1');
  const clockAccentColor = colorOf(stored.clockAccentColor, numberColor);
  return {
    enabled: stored.enabled === true,
    placement: stored.placement === 'before' ? 'before' : 'after',
    duration: numberOf(stored.duration, 1.5, 0.3, 5),
    label: cutText(String(stored.label ?? 'Ranking'), 40),
    style: idOf(rankCardStyles, stored.style, 'bold'),
    background: colorOf(stored.background, '#111713'),
    numberColor,
    textColor,
    font: idOf(rankCardFonts, stored.font, 'gothic'),
    numberSize: numberOf(stored.numberSize, 220, 100, 300),
    labelSize: numberOf(stored.labelSize, 62, 24, 100),
    y: numberOf(stored.y, 48, 30, 65),
    showTitle: stored.showTitle !== false,
    clockLayout: idOf(rankCardClockLayouts, stored.clockLayout, 'bottom'),
    clockDesign: idOf(rankCardClockDesigns, stored.clockDesign, 'ticks'),
    clockScale: numberOf(stored.clockScale, 100, 80, 125),
    clockThickness: numberOf(stored.clockThickness, 3, 2, 10),
    clockColor: colorOf(stored.clockColor, textColor),
    clockAccentColor,
    clockHandColor: colorOf(stored.clockHandColor, clockAccentColor),
    clockShowTime: stored.clockShowTime !== false,
  };
}

/** The colours that go with another one until they are chosen themselves. */
const FOLLOWED = {
  clockColor: 'textColor',
  clockAccentColor: 'numberColor',
  clockHandColor: 'clockAccentColor',
} as const;

/** The complete settings after a change. A colour that is the same as the one it follows changes with it. */
export function changeRankCards(project: WithRankCards, change: WithRankCards['rankCards']): RankCardSettings {
  const settings = rankCardSettings(project);
  const following = Object.entries(FOLLOWED).filter(
    ([key, followed]) => settings[key as keyof typeof FOLLOWED] === settings[followed],
  );
  const released = Object.fromEntries(following.map(([key]) => [key, undefined]));
  return rankCardSettings({ rankCards: { ...settings, ...released, ...change } });
}

/** Seconds that its card adds to each rank; 0 in a ranking without cards. */
export function rankCardSeconds(project: WithRankCards): number {
  const { enabled, duration } = rankCardSettings(project);
  return enabled ? duration : 0;
}

export function rankCardFamily(font: TextFontId): string {
  return (rankCardFonts.find(({ id }) => id === font) ?? rankCardFonts[0]).family;
}

interface RankCardClock {
  /** The part of the card's time that is gone, from 0 to 1. */
  progress: number;
  /** Seconds left. */
  remaining: number;
  /** Where the hand points, in radians: it starts at twelve o'clock. */
  angle: number;
}

export function rankCardClock(project: WithRankCards, elapsed = 0): RankCardClock {
  const { duration } = rankCardSettings(project);
  const local = clamp(Number(elapsed) || 0, 0, duration);
  const progress = local / duration;
  return { progress, remaining: duration - local, angle: Math.PI * (2 * progress - 0.5) };
}

/** Where the middles of a card's parts are; all are centred across. */
export interface RankCardGeometry {
  radius: number;
  clockY: number;
  labelY: number;
  labelSize: number;
  numberY: number;
  numberSize: number;
  titleY: number;
  timeY: number;
}

export function rankCardGeometry(project: WithRankCards): RankCardGeometry {
  const { y, clockScale, clockLayout, showTitle, labelSize, numberSize } = rankCardSettings(project);
  const middle = (FRAME_HEIGHT * y) / 100;
  const scale = clockScale / 100;
  if (clockLayout === 'around') {
    const radius = 230 * scale;
    const clockY = clamp(middle, radius + 60, 1132 - radius);
    return {
      radius,
      clockY,
      labelY: clockY - 0.52 * radius,
      labelSize: Math.min(labelSize, 0.25 * radius),
      numberY: clockY + 0.1 * radius,
      numberSize: Math.min(numberSize, 0.84 * radius),
      titleY: clockY + radius + 70,
      timeY: clockY + 0.75 * radius,
    };
  }
  const numberY = clockLayout === 'above' ? Math.max(560, middle) : middle;
  const texts = { labelY: numberY - 220, labelSize, numberY, numberSize, titleY: numberY + 240 };
  if (clockLayout === 'above') {
    const radius = 56 * scale;
    return { ...texts, radius, clockY: texts.labelY - radius - 104, timeY: texts.labelY - 74 };
  }
  const radius = 36 * scale;
  const clockY = clamp(middle + (showTitle ? 330 : 230), 1000, 1130);
  const titleY = scale > 1 ? Math.min(texts.titleY, clockY - radius - 36) : texts.titleY;
  return { ...texts, radius, clockY, titleY, timeY: clockY + Math.min(72, radius + 36) };
}
