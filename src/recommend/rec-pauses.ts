import type { TimeSpan } from '../model/ranges';
import { clamp, tenth } from '../timeline/times';

/** Loudness in equal steps over `view`; over the whole source without one. */
export interface Loudness {
  peaks?: ArrayLike<number>;
  view?: TimeSpan;
}

/** Loudness from 0 to 1.25, where 1 is a loud moment of this sound, whatever its volume. */
export interface Envelope extends TimeSpan {
  values: Float32Array;
  /** Seconds of one value. */
  step: number;
}

/** The stretch that the loudness covers. */
export function viewOf({ view }: Loudness, duration: number): TimeSpan {
  const start = view?.start || 0;
  return { start, end: Math.max(start + 0.5, view?.end || duration) };
}

/** The envelope of a loudness; nothing when there is no sound to judge by. */
export function envelopeOf(loudness: Loudness, duration: number): Envelope | undefined {
  const { peaks } = loudness;
  if (!peaks?.length) return undefined;
  const { start, end } = viewOf(loudness, duration);
  return { start, end, values: normalizePeaks(peaks), step: Math.max(0.01, (end - start) / peaks.length) };
}

function normalizePeaks(peaks: ArrayLike<number>): Float32Array {
  const values = Float32Array.from(peaks, peak => Math.max(0, peak || 0));
  const sorted = values.toSorted();
  const loud = sorted[Math.min(sorted.length - 1, Math.floor(0.92 * sorted.length))] || sorted.at(-1) || 0;
  const scale = Math.max(0.001, loud);
  return values.map(value => Math.min(1.25, value / scale));
}

export interface SnapOptions {
  role: 'start' | 'end';
  /** Seconds to look around. */
  radius: number;
  min: number;
  max: number;
}

/** The quietest moment near `time` at which a clip can start or end without cutting a word. */
export function snapBoundaryToPause(
  sound: Envelope | undefined,
  time: number,
  { role, radius, min, max }: SnapOptions,
): number {
  let best = clamp(tenth(time), min, max);
  if (!sound) return best;
  const { values, step, start } = sound;
  const bins = (seconds: number) => Math.max(1, Math.round(seconds / step));
  const last = values.length - 1;
  const center = clamp(Math.round((time - start) / step), 0, last);
  const valley = bins(0.28);
  const context = bins(1.3);
  const walk = bins(role === 'end' ? 0.38 : 0.35);

  let bestScore = Number.POSITIVE_INFINITY;
  for (let bin = Math.max(0, center - bins(radius)); bin <= Math.min(last, center + bins(radius)); bin++) {
    const { max: loudest, mean } = statisticsOf(values, bin, bin + valley);
    let quiet = bin;
    while (quiet < Math.min(last, bin + walk) && at(values, quiet + 1) <= Math.max(0.26, loudest + 0.08)) quiet++;

    const rises = quiet < last && at(values, quiet + 1) > Math.max(0.32, loudest + 0.14);
    const candidate =
      role === 'end'
        ? start + Math.min((quiet + (rises ? 0.35 : 0.65)) * step, bin * step + 0.34)
        : start + Math.max(bin * step, (quiet + 0.35) * step - 0.12);
    if (candidate < min || candidate > max) continue;

    const speech = Math.min(last, bin + valley);
    const nearby =
      role === 'end' ? statisticsOf(values, bin - context, bin) : statisticsOf(values, speech, speech + context + 1);
    const score = 0.62 * loudest + 0.38 * mean + 0.032 * Math.abs(candidate - time) - (nearby.max >= 0.35 ? 0.14 : 0);
    if (score < bestScore) {
      bestScore = score;
      best = clamp(tenth(candidate), min, max);
    }
  }
  return best;
}

const at = (values: Float32Array, index: number) => values[index] ?? 0;

/** The largest and the mean of the values from one index up to, but without, the other. */
export function statisticsOf(values: Float32Array, from: number, to: number): { max: number; mean: number } {
  const first = Math.max(0, from);
  const end = Math.min(values.length, to);
  let max = 0;
  let sum = 0;
  for (let index = first; index < end; index++) {
    const value = at(values, index);
    if (value > max) max = value;
    sum += value;
  }
  return { max, mean: end > first ? sum / (end - first) : 0 };
}
