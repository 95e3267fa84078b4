import type { ClipRange, ClockMode, EditingFields, KeptSegment, TimeSpan } from '../model/ranges';
import { keptSeconds, keptSegments, segmentsInside } from './kept-time';
import { HAIR } from './times';

// How long a finished short lasts: it plays what is kept, and a clock between the parts that it joins.

/** What decides how long a finished short lasts. */
export type ShortRange = ClipRange &
  Partial<Pick<EditingFields, 'joinedAt' | 'segmentCopy' | 'clockMode' | 'showCenterClock'>>;

export function resolveClockMode({
  clockMode,
  showCenterClock,
}: Partial<Pick<EditingFields, 'clockMode' | 'showCenterClock'>>): ClockMode {
  if (clockMode === 'between' || clockMode === 'center' || clockMode === 'none') return clockMode;
  return showCenterClock ? 'center' : 'none';
}

/** Seconds for which a clock stands between two parts. */
export const CLOCK_SECONDS = 0.9;

/** The parts that a short joins, each from its first to its last kept second. What was cut out of a part divides none. */
export function partsOf(clip: ShortRange): TimeSpan[] {
  const { joinedAt, segmentCopy = [], cuts = [] } = clip;
  const borders = joinedAt ?? (segmentCopy.length > 1 ? segmentCopy : cuts).slice(0, -1).map(({ end }) => end);
  const parts: TimeSpan[] = [];
  let passed = 0;
  for (const { start, end } of keptSegments(clip)) {
    // Cutting rounds a start to tenths.
    const now = borders.filter(border => border <= start + 0.05 + HAIR).length;
    const part = parts.at(-1);
    if (part && now === passed) part.end = end;
    else parts.push({ start, end });
    passed = now;
  }
  return parts;
}

/** Seconds that the clocks between the parts of a short take. */
export function clockSeconds(clip: ShortRange): number {
  return resolveClockMode(clip) === 'between' ? CLOCK_SECONDS * (partsOf(clip).length - 1) : 0;
}

/** Seconds that a finished short lasts: every length that is told, and the limit, mean these. */
export const shortSeconds = (clip: ShortRange): number => keptSeconds(clip) + clockSeconds(clip);

/** Seconds that several shorts last together. */
export const shortsSeconds = (clips: readonly ShortRange[]): number =>
  clips.reduce((sum, clip) => sum + shortSeconds(clip), 0);

// Joining

type JoinedRange = ClipRange & Required<Pick<EditingFields, 'joinedAt'>>;

/** Collected ranges as one short. Those that touch play on without a border. */
export function joinRanges(ranges: readonly ShortRange[]): JoinedRange {
  const joined = join(ranges, 0.05);
  return { ...joined, joinedAt: [...joined.joinedAt, ...ranges.flatMap(({ joinedAt = [] }) => joinedAt)] };
}

/** Cards as one short. Each stays a part of its own, also beside one that it touches. */
export const joinCards = (cards: readonly ClipRange[]): JoinedRange => join(cards, Number.NEGATIVE_INFINITY);

/** The clips as one, in which nothing plays twice. A piece that begins `slack` seconds after another at most goes on from it. */
function join(clips: readonly ClipRange[], slack: number): JoinedRange {
  const pieces = clips
    .flatMap(clip => segmentsInside(keptSegments(clip), clip).map(piece => ({ ...piece, clip })))
    .sort((a, b) => a.start - b.start);
  const cuts: KeptSegment[] = [];
  const joinedAt: number[] = [];
  let last: (typeof pieces)[number] | undefined;
  for (const piece of pieces) {
    const start = Math.max(piece.start, last?.end ?? 0);
    if (piece.end - start <= 0.05) continue;
    const cut = cuts.at(-1);
    if (cut && start <= cut.end + slack) {
      cut.end = piece.end;
    } else {
      if (last && last.clip !== piece.clip) joinedAt.push(last.end);
      cuts.push({ start, end: piece.end });
    }
    last = piece;
  }
  const [first = { start: 0, end: 0 }] = cuts;
  return { start: first.start, end: last?.end ?? 0, cuts: cuts.length > 1 ? cuts : undefined, joinedAt };
}
