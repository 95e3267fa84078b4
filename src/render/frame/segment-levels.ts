import { segmentIndex } from '../../language/captions';
import type { Project } from '../../model/project';
import type { TimeSpan } from '../../model/ranges';
import { partsOf } from '../../timeline/short-length';
import type { FrameView } from '../picture/picture';
import { drawPlate, inOwnState, type Plate, type Surface } from '../picture/surface';

// Pills that tell which of its segments a combined short is playing.

const LEVELS = [
  { id: 'tem', label: '템1 · 템2', name: (level: number) => `템${level}` },
  { id: 'level1', label: 'level1 · level2', name: (level: number) => `level${level}` },
  { id: 'item', label: 'item 1 · item 2', name: (level: number) => `item ${level}` },
  { id: 'item-ko', label: '아이템 1 · 아이템 2', name: (level: number) => `아이템 ${level}` },
  { id: 'step', label: '1단계 · 2단계', name: (level: number) => `${level}단계` },
  { id: 'rec-tem', label: '추천템 1 · 추천템 2', name: (level: number) => `추천템 ${level}` },
  { id: 'step-rec', label: '1단계 / 추천템 1', name: (level: number) => `${level}단계 / 추천템 ${level}` },
  { id: 'level-ko', label: '레벨1 · 레벨2', name: (level: number) => `레벨${level}` },
  { id: 'custom', label: '직접 입력', name: customName },
] as const;

export type SegmentLevelStyle = (typeof LEVELS)[number]['id'];

/** The styles of level labels, in the order of the pickers. */
export const SEGMENT_LEVEL_PRESETS: readonly { id: SegmentLevelStyle; label: string }[] = LEVELS;

type LevelChoice = Partial<Pick<Project, 'segmentLevelStyle' | 'segmentLevelCustom'>>;

const levelOf = ({ segmentLevelStyle }: LevelChoice) =>
  LEVELS.find(({ id }) => id === segmentLevelStyle?.trim()) ?? LEVELS[0];

export function resolveSegmentLevelStyle(choice: LevelChoice): SegmentLevelStyle {
  return levelOf(choice).id;
}

/** Labels of the first two levels, as a sample. */
export function segmentLevelSamplePair(choice: LevelChoice): string {
  return `${segmentLevelLabel(choice, 1)} · ${segmentLevelLabel(choice, 2)}`;
}

/** The label of a level, which counts from 1. */
export function segmentLevelLabel(choice: LevelChoice, level: number): string {
  return levelOf(choice).name(level, choice.segmentLevelCustom);
}

/** What the creator wrote, read as a pattern: "{n}", a list, or a text whose number counts on. */
function customName(level: number, pattern = ''): string {
  const text = pattern.trim();
  if (!text) return `템${level}`;
  if (text.includes('{n}')) return text.replaceAll('{n}', String(level));
  const names = text.split(/[,，]/).flatMap(name => name.trim() || []);
  const [first = ''] = names;
  if (names.length > 1) return names[level - 1] ?? `${first.replace(/\d+$/, '').trimEnd() || '템'} ${level}`;
  if (/\d[^/]*\/\s*\D*\d/.test(text)) return text.replace(/\d+/g, String(level));
  return /\d$/.test(text) ? text.replace(/\d+$/, String(level)) : `${text} ${level}`;
}

/** The segments that a short joins, in the order in which they play. */
function segmentsOf(view: FrameView): readonly TimeSpan[] {
  const { segmentCopy = [], cuts = [], start = 0, end = 0 } = view;
  if (segmentCopy.length > 1) return segmentCopy;
  const parts = partsOf({ ...view, start, end });
  return parts.length > 1 ? parts : cuts;
}

/** The font of all that is written over the picture on a label of its own. */
export const LABEL_FAMILY = '"Pretendard Variable", Pretendard, system-ui, sans-serif';

const ACTIVE = { fill: '#d9ff67', line: '#ecffc4', lineWidth: 3, text: '#111a0c' };
const WAITING = {
  fill: 'rgb(16 23 17 / 0.84)',
  line: 'rgb(217 255 103 / 0.48)',
  lineWidth: 2,
  text: 'rgb(247 250 239 / 0.78)',
};

/**
 * Draws the level labels and marks the one that plays at `time`, in seconds of the source. `middle` is the line on which
 * they stand, in pixels.
 */
export function drawSegmentLevel(
  surface: Surface,
  view: FrameView,
  width: number,
  height: number,
  time = 0,
  middle = 0.845 * height,
): void {
  if (!view.showSegmentLevel) return;
  const unit = width / 720;
  const segments = segmentsOf(view);
  const count = Math.max(2, segments.length || 2);
  const active = segmentIndex(segments, time);
  const size = Math.round(Math.max(32, 46 - 5 * (count - 2)) * unit);
  const margin = { x: Math.round(0.62 * size), y: Math.round(0.36 * size) };
  const gap = Math.round(16 * unit);
  const font = (pixels: number) => `900 ${pixels}px ${LABEL_FAMILY}`;
  inOwnState(surface, () => {
    surface.font = font(size);
    const pills = Array.from({ length: count }, (_, index) => {
      const label = segmentLevelLabel(view, index + 1);
      return { label, width: surface.measureText(label).width + 2 * margin.x };
    });
    const row = pills.reduce((sum, pill) => sum + pill.width, gap * (count - 1));
    const scale = Math.min(1, (0.92 * width) / row);
    if (scale < 1) surface.font = font(Math.round(size * scale));
    surface.textAlign = 'center';
    surface.textBaseline = 'middle';
    const pillHeight = Math.round((size + 2 * margin.y) * scale);
    let left = (width - row * scale) / 2;
    for (const [index, pill] of pills.entries()) {
      const colours = index === active ? ACTIVE : WAITING;
      const pillWidth = pill.width * scale;
      const plate: Plate = [left, middle - pillHeight / 2, pillWidth, pillHeight, pillHeight / 2];
      drawPlate(surface, plate, colours, colours.lineWidth * unit);
      surface.fillStyle = colours.text;
      surface.fillText(pill.label, left + pillWidth / 2, middle + unit);
      left += pillWidth + gap * scale;
    }
  });
}
