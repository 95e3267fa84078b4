import { openNativeAudio, READ_SECONDS } from '../../bridge/native-audio';
import { isNative } from '../../bridge/plugins';
import type { TimeSpan } from '../../model/ranges';
import { followAbort, throwIfAborted } from '../../shared/abort';
import { codeOf } from '../../shared/coded-error';
import { dspAddWaveformPeaks } from './dsp-kernel';
import { decodeAudio, MAX_PAGE_BYTES, MAX_PAGE_SECONDS, SPEECH_RATE } from './source-audio';

/** Reads the waveform of one view at a time, in the order of the calls. After `close` every read is an `AbortError`. */
export interface WaveformReader {
  /** The largest magnitude in each of the bins (360). The signal stops this read only. */
  read(view: TimeSpan, options?: { bins?: number; signal?: AbortSignal }): Promise<Float32Array>;
  close(): Promise<void>;
}

type Outline = (view: TimeSpan, bins: number, signal?: AbortSignal) => Float32Array | Promise<Float32Array>;

const STOPPED = '파형 읽기를 중지했어요.';

/**
 * Makes a reader that calls `getSource` once, at the first read. When the source can't be read, every read fails with
 * that reason.
 */
export function createWaveformReader(
  getSource: () => Promise<Blob>,
  { duration, signal }: { duration?: number; signal?: AbortSignal } = {},
): WaveformReader {
  const ending = followAbort(signal);
  let outline: Promise<Outline> | undefined;
  let lastRead: Promise<unknown> = Promise.resolve();

  async function prepare(): Promise<Outline> {
    const source = await getSource();
    throwIfAborted(ending.signal, STOPPED);
    return isNative() ? phoneOutline(source, duration, ending.signal) : pageOutline(source, duration);
  }

  async function read(view: TimeSpan, bins: number, request?: AbortSignal): Promise<Float32Array> {
    throwIfAborted(ending.signal, STOPPED);
    throwIfAborted(request, STOPPED);
    outline ??= prepare();
    try {
      return await (await outline)(view, bins, request);
    } finally {
      // Whatever came of it: a reader that was closed meanwhile has stopped.
      throwIfAborted(ending.signal, STOPPED);
    }
  }

  return {
    read(view, { bins = 360, signal: request } = {}) {
      const next = lastRead.then(() => read(view, bins, request));
      lastRead = next.catch(() => {});
      return next;
    },
    async close() {
      ending.abort();
      await outline?.catch(() => {});
      outline = undefined;
    },
  };
}

async function pageOutline(source: Blob, duration = 0): Promise<Outline> {
  if (duration > MAX_PAGE_SECONDS || source.size > MAX_PAGE_BYTES) {
    throw new Error('긴 원본의 음성 파형은 Android 앱에서 확인해주세요.');
  }
  if (typeof OfflineAudioContext === 'undefined') throw new Error('이 브라우저에서 음성 파형을 읽을 수 없어요.');
  const audio = await decodeAudio(source);
  const rate = audio.sampleRate;
  return (view, bins) => {
    const peaks = new Float32Array(bins);
    const first = Math.max(0, Math.floor(view.start * rate));
    for (let channel = 0; channel < audio.numberOfChannels; channel++) {
      const samples = audio.getChannelData(channel).subarray(first, Math.ceil(view.end * rate));
      dspAddWaveformPeaks(peaks, samples, rate, first / rate, view);
    }
    return peaks;
  };
}

/** Peaks to ask the phone for at once. */
const MOST_PEAKS = 2400;

/** The peaks of a source from its start to `seconds`. */
interface Waveform {
  seconds: number;
  peaks: Float32Array;
}

/**
 * An outline that the phone measures. What it says about the whole source is kept, and answers every view that is wide
 * enough.
 */
async function phoneOutline(source: Blob, duration: number | undefined, signal: AbortSignal): Promise<Outline> {
  const phone = await openNativeAudio(source, { signal });
  let whole: Waveform | undefined;

  /** The peaks of a span, from the phone; from its samples where the phone can't measure peaks itself. */
  async function measure({ start, end }: TimeSpan, bins: number, request?: AbortSignal): Promise<Float32Array> {
    const peaks = new Float32Array(bins);
    const timeOf = (bin: number) => start + ((end - start) * bin) / bins;
    try {
      for (let bin = 0; bin < bins; bin += MOST_PEAKS) {
        throwIfAborted(request, STOPPED);
        const next = Math.min(bins, bin + MOST_PEAKS);
        peaks.set(await phone.peaks(timeOf(bin), timeOf(next), next - bin), bin);
      }
      return peaks;
    } catch (error) {
      if (codeOf(error) !== 'UNIMPLEMENTED') throw error;
    }
    for (let at = start; at < end; at += READ_SECONDS) {
      throwIfAborted(request, STOPPED);
      const samples = await phone.read(at, Math.min(end, at + READ_SECONDS));
      dspAddWaveformPeaks(peaks, samples, SPEECH_RATE, at, { start, end });
    }
    return peaks;
  }

  return async (view, bins, request) => {
    const span = view.end - view.start;
    const inside = whole && view.start >= -0.01 && view.end <= whole.seconds + 0.01;
    if (whole && inside && (span / whole.seconds) * whole.peaks.length >= 0.7 * bins) return section(whole, view, bins);

    const seconds = duration || view.end;
    if (whole || seconds <= 0 || span < 0.65 * seconds) return measure(view, bins, request);
    const peaks = await measure({ start: 0, end: seconds }, Math.max(bins, 1440), request);
    whole = { seconds, peaks };
    return section(whole, view, bins);
  };
}

/** The view of a known waveform, which begins at 0: each new bin is as high as the highest that it touches. */
function section({ seconds, peaks }: Waveform, view: TimeSpan, bins: number): Float32Array {
  const binWidth = Math.max(0.01, view.end - view.start) / bins;
  const positionOf = (time: number) => (time / seconds) * peaks.length;
  return Float32Array.from({ length: bins }, (_, bin) => {
    const start = view.start + bin * binWidth;
    const first = Math.min(peaks.length - 1, Math.max(0, Math.floor(positionOf(start))));
    const last = Math.max(first + 1, Math.ceil(positionOf(start + binWidth)));
    return Math.max(0, ...peaks.subarray(first, last));
  });
}
