import type { TimeSpan } from '../../model/ranges';

/**
 * What feeds samples to a signal kernel: write into `scratch`, call, read from `peaks` or the call's result. Lengths
 * count values of the scratch buffer, unless they say bytes.
 */
export interface DspKernel {
  readonly scratch: Float32Array<ArrayBuffer>;
  readonly peaks: Float32Array<ArrayBuffer>;
  /** The mean square of every `stride`-th of the first `length` values. */
  rms_mean_square(length: number, stride: number): number;
  /** Raises peak k to the mean square of the k-th window of `frame` values. */
  accumulate_window_rms(length: number, frame: number): void;
  /** Raises the first `bins` peaks, spread evenly over the view. Times are seconds. */
  accumulate_waveform_peaks(
    length: number,
    bins: number,
    sampleRate: number,
    chunkStart: number,
    viewStart: number,
    viewEnd: number,
  ): void;
  /**
   * Measures `length` bytes of pixels: average luma in the low 16 bits, percentage of darker pixels in the high ones.
   */
  rgba_luma_stats(length: number, darkThreshold: number): number;
}

/** The kernel in plain loops, for web views that can't run the compiled one. Both hear the same. */
export function plainKernel(): DspKernel {
  const scratch = new Float32Array(16384);
  const peaks = new Float32Array(4096);
  return {
    scratch,
    peaks,
    rms_mean_square: (length, stride) => meanSquare(scratch, 0, length, stride),
    accumulate_window_rms(length, frame) {
      for (let from = 0, window = 0; from < length; from += frame, window++) {
        const loudness = meanSquare(scratch, from, Math.min(from + frame, length));
        if (loudness > (peaks[window] ?? 0)) peaks[window] = loudness;
      }
    },
    accumulate_waveform_peaks(length, bins, sampleRate, chunkStart, start, end) {
      raisePeaks(peaks.subarray(0, bins), scratch.subarray(0, length), sampleRate, chunkStart, { start, end });
    },
    rgba_luma_stats(length, darkThreshold) {
      const bytes = new Uint8Array(scratch.buffer, 0, length);
      const pixels = length / 4;
      let sum = 0;
      let dark = 0;
      for (let at = 0; at < length; at += 4) {
        const luma = 299 * (bytes[at] ?? 0) + 587 * (bytes[at + 1] ?? 0) + 114 * (bytes[at + 2] ?? 0);
        sum += luma;
        if (luma < darkThreshold * 1000) dark++;
      }
      return Math.round(sum / pixels / 1000) + Math.floor((100 * dark) / pixels) * 0x10000;
    },
  };
}

export function meanSquare(samples: Float32Array, from: number, to: number, stride = 1): number {
  let sum = 0;
  for (let at = from; at < to; at += stride) sum += (samples[at] ?? 0) ** 2;
  return sum / Math.ceil((to - from) / stride);
}

/** Raises each bin to the largest finite magnitude that falls into it. `partStart`: time of the first sample. */
export function raisePeaks(
  peaks: Float32Array,
  samples: Float32Array,
  sampleRate: number,
  partStart: number,
  { start, end }: TimeSpan,
): void {
  for (let at = 0; at < samples.length; at++) {
    const time = partStart + at / sampleRate;
    if (time < start) continue;
    if (time >= end) return;
    const bin = Math.min(peaks.length - 1, Math.floor(((time - start) / (end - start)) * peaks.length));
    const magnitude = Math.abs(samples[at] ?? 0);
    if (magnitude > (peaks[bin] ?? 0) && magnitude < Number.POSITIVE_INFINITY) peaks[bin] = magnitude;
  }
}
