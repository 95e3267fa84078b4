import { LONGEST_SECONDS, type TimeSpan } from '../model/ranges';

export { LONGEST_SECONDS };

/** The allowance for rounding errors: sums and differences of tenths miss their exact value by less. */
export const HAIR = 1e-6;

/** The nearest tenth, a half going up: 0.35 becomes 0.4, where `toFixed` says 0.3. */
export const tenth = (seconds: number): number => Math.round(10 * seconds + HAIR) / 10;

/** The last tenth that isn't later than `seconds`. */
export const tenthBelow = (seconds: number): number => Math.floor(10 * seconds + HAIR) / 10;

/** The first tenth that isn't earlier than `seconds`. */
export const tenthAbove = (seconds: number): number => Math.ceil(10 * seconds - HAIR) / 10;

export const thousandth = (seconds: number): number => Math.round(1000 * seconds) / 1000;

/** Holds a value between two bounds. The lower one wins where the two cross. */
export const clamp = (value: number, low: number, high: number): number => Math.max(low, Math.min(high, value));

/** Seconds that two spans share; below 0 the time between them. */
export const overlapSeconds = (a: TimeSpan, b: TimeSpan): number => Math.min(a.end, b.end) - Math.max(a.start, b.start);

/** Seconds by which cards, ranges and lines may miss each other: they are rounded, and drawn to pauses. */
const SLACK = 0.25;

export const isSameSpan = (a: TimeSpan, b: TimeSpan, slack = SLACK): boolean =>
  Math.abs(a.start - b.start) <= slack && Math.abs(a.end - b.end) <= slack;

export const holdsSpan = (outer: TimeSpan, inner: TimeSpan): boolean =>
  inner.start >= outer.start - SLACK && inner.end <= outer.end + SLACK;

/** A tenth of a second, the least that a short keeps. */
export const SHORTEST_SECONDS = 0.1 - HAIR;

/**
 * Whether a short may be this long. A hundredth over the limit is allowed, for times that were rounded on their way.
 */
export const fitsOneShort = (seconds: number): boolean => seconds <= LONGEST_SECONDS + 0.01 + HAIR;
