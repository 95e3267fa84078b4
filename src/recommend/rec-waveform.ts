/*
 * Picks clips from loudness alone. Windows of the target length slide over the envelope and are
 * scored; the best have both ends moved to quiet moments and are taken if they keep their
 * distance, first under strict limits and then under looser ones. Without usable sound, evenly
 * spread cards take their place, and the music cards fall back on these too.
 */
import type { TimeSpan } from '../model/ranges';
import type { Recommendation } from '../model/recommendation';
import { clamp, tenth } from '../timeline/times';
import { type Envelope, envelopeOf, snapBoundaryToPause, statisticsOf } from './rec-pauses';
import { keepsGap, LONGEST_WINDOW, numberedCards, sourceSeconds, targetWindowBounds } from './rec-windows';

/** Cards spread evenly over the source, for when nothing is known about it. */
export function fallbackWaveformRecommendations(duration: number, count = 3): Recommendation[] {
  const seconds = sourceSeconds(duration);
  const { targetLen, margin } = targetWindowBounds(seconds);
  const usable = Math.max(0.5, seconds - 2 * margin);
  const windows = seconds < 4 ? 1 : Math.max(1, count);
  // Each card stays narrower than its slot, so that neighbours don't touch: 90 usable seconds and
  // 3 windows make slots of 30 seconds and cards of at most 27.9.
  const half = Math.min(targetLen / 2, usable / (2.15 * windows));
  return numberedCards(
    Array.from({ length: windows }, (_, index) => {
      const center = margin + (usable * (index + 0.5)) / windows;
      const start = clamp(tenth(center - half), 0, Math.max(0, seconds - 0.5));
      const end = clamp(tenth(center + half), start + 0.5, Math.min(seconds, start + LONGEST_WINDOW));
      return { start, end, source: 'default', headline: '', summary: '추천 핵심 구간 · 눌러서 미리보기', cues: [] };
    }),
    duration,
  );
}

interface LoudWindow extends TimeSpan {
  score: number;
  /** The mean loudness of the window's first three seconds. */
  opening: number;
}

/** The stretches with the liveliest sound. Never empty. */
export function recommendFromWaveform(
  peaks: ArrayLike<number> | undefined,
  duration: number,
  { count = 3, view }: { count?: number; view?: TimeSpan } = {},
): Recommendation[] {
  const sound = envelopeOf({ peaks, view }, sourceSeconds(duration));
  const taken = sound && sound.end - sound.start >= 1.5 ? pickWindows(sound, count) : [];
  if (!taken.length) return fallbackWaveformRecommendations(duration, count);
  return numberedCards(
    taken.map(({ start, end, opening }) => ({
      start,
      end,
      source: 'waveform',
      headline: '',
      summary:
        opening >= 0.45 ? '초반 도입·발화 에너지가 높은 하이라이트 구간' : '말소리가 또렷하게 이어지는 추천 구간',
      cues: [],
    })),
    duration,
  );
}

function pickWindows(sound: Envelope, count: number): LoudWindow[] {
  const span = sound.end - sound.start;
  const { minLen, maxLen, targetLen, minGap } = targetWindowBounds(span);
  const windows = loudWindows(sound).sort((a, b) => b.score - a.score);
  const taken: LoudWindow[] = [];

  for (const window of windows) {
    if (taken.length >= count) return taken;
    const start = snapBoundaryToPause(sound, window.start, {
      role: 'start',
      radius: 3,
      min: sound.start,
      max: sound.end - minLen,
    });
    // The limits count from the moved start, so the start has to be settled first; they hold the
    // clip between `minLen` and `maxLen`.
    const end = snapBoundaryToPause(sound, window.end, {
      role: 'end',
      radius: 3.6,
      min: start + minLen,
      max: Math.min(sound.end, start + maxLen),
    });
    const isLongEnough = end - start >= Math.min(minLen, 0.2 * span);
    // The score and `opening` stay those measured before the ends were moved.
    if (isLongEnough && keepsGap({ start, end }, taken, minGap)) taken.push({ ...window, start, end });
  }
  if (span < 12) return taken;

  // Too few lie apart: closer ones will do.
  for (const window of windows) {
    if (taken.length >= count) return taken;
    const start = snapBoundaryToPause(sound, window.start, {
      role: 'start',
      radius: 2.4,
      min: sound.start,
      max: sound.end - 2,
    });
    // The end is now aimed at from the moved start instead of the window's own end, and it may
    // come as early as 1.5 seconds after that start, so a clip can fit into a smaller space.
    const end = snapBoundaryToPause(sound, Math.min(sound.end, start + targetLen), {
      role: 'end',
      radius: 2.8,
      min: start + 1.5,
      max: Math.min(sound.end, start + LONGEST_WINDOW),
    });
    if (keepsGap({ start, end }, taken, 0.4)) taken.push({ ...window, start, end });
  }
  return taken;
}

function loudWindows({ values, step, start, end }: Envelope): LoudWindow[] {
  const { targetLen, margin } = targetWindowBounds(end - start);
  const length = Math.max(2, Math.round(targetLen / step));
  // With a target of 30 seconds and a step of 0.1, a window holds 300 values and the next one
  // starts 30 values later. Neighbours share nine tenths, so a lively stretch doesn't fall between
  // two windows.
  const stride = Math.max(1, Math.round(Math.max(step, targetLen / 10) / step));
  const free = Math.floor(margin / step);
  const windows: LoudWindow[] = [];
  // The `Math.max` gives one window even when the sound is shorter than a window with its margins;
  // `last` then cuts it off where the values end.
  for (let bin = free; bin <= Math.max(free, values.length - length - free); bin += stride) {
    const last = Math.min(values.length, bin + length);
    const opening = statisticsOf(values, bin, Math.min(last, bin + Math.max(1, Math.round(3 / step)))).mean;
    const active = values.subarray(bin, last).filter(value => value >= 0.2).length / (last - bin);
    // A mean of 0.6, nine tenths of the values at 0.2 or more and an opening of 0.5 give 0.288 +
    // 0.306 + 0.09 = 0.684.
    windows.push({
      start: start + bin * step,
      end: start + last * step,
      opening,
      score: 0.48 * statisticsOf(values, bin, last).mean + 0.34 * active + 0.18 * opening,
    });
  }
  return windows;
}
