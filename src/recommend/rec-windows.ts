import type { TimeSpan } from '../model/ranges';
import type { Recommendation } from '../model/recommendation';
import { clamp, LONGEST_SECONDS, tenth } from '../timeline/times';

// What all recommenders share: how long their windows are, how far apart, and how they become cards.

/** The lengths and distances of the windows in a source or a view, in seconds. */
export interface WindowBounds {
  minLen: number;
  targetLen: number;
  maxLen: number;
  /** The least distance between two picked windows. */
  minGap: number;
  /** The time left free at both ends. */
  margin: number;
}

/** Seconds of the longest card. */
export const LONGEST_WINDOW = LONGEST_SECONDS - 2;

/** The length of a source; 10 s while it isn't known. */
export const sourceSeconds = (duration: number): number => Math.max(1, duration || 10);

export function targetWindowBounds(duration: number): WindowBounds {
  const seconds = sourceSeconds(duration);
  if (seconds < 15) {
    const targetLen = clamp(tenth(0.28 * seconds), 1.5, Math.max(1.5, 0.32 * seconds));
    return {
      targetLen,
      minLen: Math.max(1.2, tenth(0.7 * targetLen)),
      maxLen: tenth(1.35 * targetLen),
      minGap: Math.max(0.3, tenth(0.05 * seconds)),
      margin: 0,
    };
  }
  if (seconds < 60) {
    const targetLen = clamp(tenth(0.25 * seconds), 5, 16);
    return {
      targetLen,
      minLen: Math.max(4, tenth(0.7 * targetLen)),
      maxLen: Math.min(24, tenth(1.35 * targetLen)),
      minGap: Math.max(1.5, tenth(0.06 * seconds)),
      margin: tenth(Math.min(2, 0.03 * seconds)),
    };
  }
  return {
    targetLen: seconds >= 300 ? 21 : 19,
    minLen: 13,
    maxLen: 36,
    minGap: clamp(tenth(0.035 * seconds), 5, 24),
    margin: clamp(tenth(0.025 * seconds), 2.5, 12),
  };
}

/** Whether a window lies at least `gap` seconds from all that were taken. */
export const keepsGap = (window: TimeSpan, taken: TimeSpan[], gap: number): boolean =>
  taken.every(other => window.end + gap <= other.start || window.start - gap >= other.end);

/** The cards by start, numbered, with their times in tenths; none ends after the source. */
export function numberedCards(
  cards: Omit<Recommendation, 'id' | 'index' | 'label' | 'duration'>[],
  duration: number,
): Recommendation[] {
  return cards
    .toSorted((a, b) => a.start - b.start)
    .map((card, index) => {
      const start = tenth(card.start);
      const end = Math.min(tenth(card.end), duration || Number.POSITIVE_INFINITY);
      return {
        ...card,
        id: `rec-${index + 1}`,
        index,
        label: `추천 ${index + 1}`,
        start,
        end,
        duration: tenth(end - start),
      };
    });
}
