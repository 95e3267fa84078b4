import type { TimeSpan } from '../../model/ranges';
import { bytesOf } from '../../shared/base64';
import { kernelCode } from './dsp-kernel-code';
import { type DspKernel, plainKernel, raisePeaks } from './dsp-plain';

// Measures of sound that look at every sample. Each thread has a kernel of its own; nothing stays in it between calls.

type Samples = Float32Array | readonly number[];

const floats = (samples: Samples) => (samples instanceof Float32Array ? samples : Float32Array.from(samples));

export function signalMeasures(kernel: DspKernel) {
  const { scratch, peaks } = kernel;

  /** Loudness of the samples `from` to `to`, the latter excluded, measured on every `stride`-th. */
  function dspRmsSlice(channel: Samples, from: number, to: number, stride = 1): number {
    const step = Math.max(1, Math.trunc(stride) || 1);
    const samples = floats(channel);
    let sum = 0;
    let count = 0;
    for (let at = from; at < to; at += scratch.length) {
      const part = samples.subarray(at, Math.min(to, at + scratch.length));
      const measured = Math.ceil(part.length / step);
      scratch.set(part);
      sum += kernel.rms_mean_square(part.length, step) * measured;
      count += measured;
    }
    return count ? Math.sqrt(sum / count) : 0;
  }

  /** Mean square of each window of `frame` samples, on the channel that is the loudest there. */
  function dspAudibleRmsWindows(
    channels: readonly (Samples | undefined)[],
    from: number,
    to: number,
    frame: number,
  ): Float32Array<ArrayBuffer> {
    const loudness = new Float32Array(Math.max(0, Math.ceil((to - from) / frame)));
    const perPart = Math.max(1, Math.min(peaks.length, Math.floor(scratch.length / frame)));
    const sound = channels.map(channel => floats(channel ?? []));
    for (let done = 0; done < loudness.length; done += perPart) {
      const start = from + done * frame;
      const windows = peaks.subarray(0, Math.min(perPart, loudness.length - done)).fill(0);
      for (const channel of sound) {
        const part = channel.subarray(start, Math.min(to, start + perPart * frame));
        scratch.set(part);
        kernel.accumulate_window_rms(part.length, frame);
      }
      loudness.set(windows, done);
    }
    return loudness;
  }

  /**
   * Raises `heights`, spread evenly over the view, to the largest magnitudes in the samples. `partStart`: time of the
   * first sample.
   */
  function dspAddWaveformPeaks(
    heights: Float32Array,
    samples: Samples,
    sampleRate: number,
    partStart: number,
    view: TimeSpan,
  ): Float32Array {
    const bins = heights.length;
    if (!(view.end > view.start && sampleRate > 0 && bins)) return heights;
    const sound = floats(samples);
    if (bins > peaks.length) {
      raisePeaks(heights, sound, sampleRate, partStart, view);
      return heights;
    }
    peaks.set(heights);
    for (let at = 0; at < sound.length; at += scratch.length) {
      const part = sound.subarray(at, at + scratch.length);
      const start = partStart + at / sampleRate;
      if (start >= view.end) break;
      if (start + part.length / sampleRate < view.start) continue;
      scratch.set(part);
      kernel.accumulate_waveform_peaks(part.length, bins, sampleRate, start, view.start, view.end);
    }
    heights.set(peaks.subarray(0, bins));
    return heights;
  }

  /** Brightness of the first pixels, as many as the kernel takes: the average, and the percentage of darker ones. */
  function dspRgbaLumaStats(
    rgba: Uint8Array | Uint8ClampedArray,
    darkThreshold = 25,
  ): { avgLuma: number; darkPct: number } {
    const pixels = Math.min(scratch.length, Math.floor(rgba.length / 4));
    if (!pixels) return { avgLuma: 0, darkPct: 0 };
    new Uint8Array(scratch.buffer, scratch.byteOffset).set(rgba.subarray(0, pixels * 4));
    const stats = kernel.rgba_luma_stats(pixels * 4, darkThreshold);
    return { avgLuma: stats & 0xffff, darkPct: stats >>> 16 };
  }

  return { dspRmsSlice, dspAudibleRmsWindows, dspAddWaveformPeaks, dspRgbaLumaStats };
}

interface KernelExports extends Omit<DspKernel, 'scratch' | 'peaks'> {
  memory: WebAssembly.Memory;
  /** The byte address of the scratch buffer. Capacities count values, not bytes. */
  scratch_f32_ptr(): number;
  scratch_f32_capacity(): number;
  peaks_f32_ptr(): number;
  peaks_f32_capacity(): number;
}

/** The kernel in WebAssembly; nothing where that, or its instructions for four samples at once, are missing. */
export function compiledKernel(): DspKernel | undefined {
  try {
    const { exports } = new WebAssembly.Instance(new WebAssembly.Module(bytesOf(kernelCode)));
    const kernel = exports as unknown as KernelExports;
    const { buffer } = kernel.memory;
    return {
      ...kernel,
      scratch: new Float32Array(buffer, kernel.scratch_f32_ptr(), kernel.scratch_f32_capacity()),
      peaks: new Float32Array(buffer, kernel.peaks_f32_ptr(), kernel.peaks_f32_capacity()),
    };
  } catch {
    return undefined;
  }
}

export const { dspRmsSlice, dspAudibleRmsWindows, dspAddWaveformPeaks, dspRgbaLumaStats } = signalMeasures(
  compiledKernel() ?? plainKernel(),
);
