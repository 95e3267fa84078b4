/*
 * Measures the cost of the sound kernel in time and in memory. The first test runs the same hour
 * of samples through the kernel's functions and through the plain loops, and hands both times to
 * `figure`. The second feeds six hours of sound piece by piece into one set of peaks and compares
 * the page's memory near the start with that at the end. Neither asserts a limit; they report
 * numbers.
 */
import { test } from 'vitest';
import { cdp } from 'vitest/browser';
import { installPhone } from '../../../simulator/phone/install';
import { base64Of } from '../../shared/base64';
import { figure, millisecondsOf } from '../../shared/bench';
import { dspAddWaveformPeaks, dspAudibleRmsWindows } from './dsp-kernel';
import { meanSquare, raisePeaks } from './dsp-plain';

const RATE = 16_000;
const HOUR = 3600;

test('an hour of sound, by the compiled kernel and by plain loops', () => {
  // 57.6 million samples, with a slow second sine so that loudness changes along the hour.
  const samples = Float32Array.from({ length: HOUR * RATE }, (_, at) => Math.sin(at / 7) * Math.sin(at / 100_000));
  const frame = RATE / 50;
  const loudness = new Float32Array(samples.length / frame);
  const plainLoudness = millisecondsOf(() => {
    // These windows are measured in place, whereas the kernel's time includes copying the samples
    // into its scratch buffer.
    for (let window = 0; window < loudness.length; window++) {
      loudness[window] = meanSquare(samples, window * frame, (window + 1) * frame);
    }
  }, 5);
  const kernelLoudness = millisecondsOf(() => dspAudibleRmsWindows([samples], 0, samples.length, frame), 5);
  figure('Loudness of an hour of sound, by the time of plain loops', kernelLoudness, plainLoudness);

  const view = { start: 0, end: HOUR };
  const peaks = new Float32Array(2400);
  // Peaks are only ever raised, so each run starts from zero; heights left by the run before would
  // spare it most writes.
  const plainPeaks = millisecondsOf(() => raisePeaks(peaks.fill(0), samples, RATE, 0, view), 5);
  const kernelPeaks = millisecondsOf(() => dspAddWaveformPeaks(peaks.fill(0), samples, RATE, 0, view), 5);
  figure('Waveform of an hour of sound, by the time of plain loops', kernelPeaks, plainPeaks);
});

/** Bytes that the page holds, once what nobody needs is gone. */
async function pageBytes(): Promise<number> {
  const session = cdp() as unknown as { send(method: string): Promise<Record<string, number>> };
  // Without a collection first, garbage from earlier pieces would count as memory in use.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize = 0, backingStorageSize = 0 } = await session.send('Runtime.getHeapUsage');
  return usedSize + backingStorageSize;
}

test('a source of six hours, read piece by piece', { timeout: 300_000 }, async () => {
  const phone = installPhone({ keepCalls: 0 });
  const { openNativeAudio, READ_SECONDS } = await import('../../bridge/native-audio');
  // One piece is encoded once and answers every read, so making sound adds nothing to what is
  // measured.
  const pcm = base64Of(new Int16Array(READ_SECONDS * RATE).fill(1000).buffer);
  // The phone's own memory is not the page's.
  phone.script('AudioChunks', 'append', () => undefined);
  phone.script('AudioChunks', 'read', () => ({ sampleRate: RATE, pcm }));

  const minute = new Blob([new Uint8Array(480_000)]);
  const reader = await openNativeAudio(new Blob(Array<Blob>(6 * 60).fill(minute)));
  const peaks = new Float32Array(3600);
  const view = { start: 0, end: 6 * HOUR };
  let early = 0;
  for (let at = 0; at < view.end; at += READ_SECONDS) {
    // The baseline needs `READ_SECONDS` to divide 600; otherwise `at` skips this moment, `early`
    // stays 0 and the share is not a finite number.
    if (at === 600) early = await pageBytes();
    dspAddWaveformPeaks(peaks, await reader.read(at, at + READ_SECONDS), RATE, at, view);
  }
  // Taken before the reader closes, so whatever it still holds is counted.
  const late = await pageBytes();
  await reader.close();
  const share = Math.round((100 * late) / early);
  console.log(
    `Memory after six hours of a source, by that after ten minutes: ${share}% (${Math.round(late / 1e6)} MB)`,
  );
});
