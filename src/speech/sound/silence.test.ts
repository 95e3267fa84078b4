/*
 * Checks which parts of a sound count as audible and which cuts a short keeps, first on bare
 * sample arrays, then through whole files, addresses and the analyzer. Sounds are built with a
 * constant level in chosen seconds, so each expected edge follows from the 0.12 s padding, the
 * 0.15 s word margin and the gap limits. The simulated phone is put in place before the modules
 * load and again before each test; a spy on the platform check turns a run into a browser's.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone } from '../../../simulator/phone/install';
import { wavFile } from '../../../simulator/phone/voice';
import type { KeptSegment } from '../../model/ranges';

// Static imports are evaluated before any statement here, so the modules below are imported
// dynamically to load after the phone is installed.
installPhone();
const { Capacitor } = await import('@capacitor/core');
const { createAutomaticSilenceAnalyzer } = await import('./clip-silences');
const { analyzeSilence, audibleSegments, speechSafeCuts } = await import('./silence-rules');

const RATE = 16_000;
/**
 * The spy lasts until `restoreAllMocks` runs before the next test, so it has to be set in each
 * test or case that wants the browser.
 */
const inBrowser = () => vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(false);

/** Sound of the given length that is heard in the parts only. */
function sound(seconds: number, ...parts: [start: number, end: number][]): Float32Array {
  const samples = new Float32Array(seconds * RATE);
  // The level 0.2 has a mean square of 0.04, far above the threshold. Rounding matters because
  // `fill` truncates its indices: a product a hair below a whole number would start one sample
  // early.
  for (const [start, end] of parts) samples.fill(0.2, Math.round(start * RATE), Math.round(end * RATE));
  return samples;
}
const file = (samples: Float32Array) => new Blob([wavFile(samples)]);
/**
 * Whole milliseconds keep floating-point remains of the padding sums out of the exact comparisons.
 */
const times = (parts: KeptSegment[]) =>
  parts.map(({ start, end }) => [start, end].map(time => Math.round(time * 1000)));

beforeEach(() => {
  vi.restoreAllMocks();
  installPhone();
});

test('only pauses of half a second and more part the speech', () => {
  // The pause of 0.54 s is below `MIN_SILENCE` of 0.55 and is bridged; 0.56 s in the next case is
  // not. Padding then moves the outer edges by 0.12: 1 becomes 0.88 and 3 becomes 3.12.
  expect(times(audibleSegments([sound(4, [1, 2], [2.54, 3])], RATE))).toEqual([[880, 3120]]);
  expect(times(audibleSegments([sound(4, [1, 2], [2.56, 3])], RATE))).toEqual([
    [880, 2120],
    [2440, 3120],
  ]);
  // Speech on the second channel alone, up to the very end.
  expect(times(audibleSegments([sound(2), sound(2, [1, 2])], RATE, { start: 0.95 }))).toEqual([[950, 2000]]);
  // The threshold of -42 dB is a mean square of 10^-4.2, about 0.0000631. A level of 0.008 squares
  // to 0.000064 and is heard, 0.0079 squares to 0.0000624 and is not.
  const loud = (level: number) => audibleSegments([new Float32Array(RATE).fill(level)], RATE).length;
  expect([loud(0.008), loud(0.0079)]).toEqual([1, 0]);
  expect(audibleSegments([], RATE)).toEqual([]);
});

test('words stay whole, cues without known words too, and short gaps are closed', () => {
  const range = { start: 10, end: 20 };
  const word = (start: number, end: number) => ({ start, end, text: '말', offset: 0 });
  const cue = { start: 9, end: 14, text: '말 말' };
  // Known words replace the span of their cue: 9 to 11 and 13 to 14 grow by 0.15 on each side, and
  // the range cuts the first start to 10. The pause between them stays out although the cue covers
  // it.
  expect(times(speechSafeCuts([], range, [{ ...cue, words: [word(9, 11), word(13, 14)] }]))).toEqual([
    [10_000, 11_150],
    [12_850, 14_150],
  ]);
  // The cue without words reaches 14.15. Sound from 14.4 leaves a gap of 0.25, less than `MIN_GAP`
  // of 0.35, and is joined; sound from 14.6 leaves 0.45 and stays apart.
  expect(times(speechSafeCuts([{ start: 14.4, end: 15 }], range, [cue]))).toEqual([[10_000, 15_000]]);
  expect(times(speechSafeCuts([{ start: 14.6, end: 30 }], range, [cue]))).toEqual([
    [10_000, 14_150],
    [14_600, 20_000],
  ]);
  // A NaN end survives `Math.min`, and the filter drops the part because no comparison with NaN is
  // true.
  expect(speechSafeCuts([], range, [{ ...cue, end: Number.NaN }])).toEqual([]);
});

test.each(['phone', 'browser'])('a range of a file is heard in the time of the file: %s', async place => {
  if (place === 'browser') inBrowser();
  // The range from 5 to 35 leaves out the first sound and cuts the last one at 35. The phone reads
  // only the range and adds its start back, while the browser decodes everything and measures a
  // part, so both must agree on file time.
  const source = file(sound(40, [0, 2], [6, 7], [33, 40]));
  const expected = [
    [5880, 7120],
    [32_880, 35_000],
  ];
  expect(times(await analyzeSilence(source, { start: 5, end: 35 }))).toEqual(expected);
  expect(await analyzeSilence(source, { start: 10, end: 20 })).toEqual([]);

  const analyzer = createAutomaticSilenceAnalyzer(source, { duration: 40 });
  const { cuts, silenceAnalysis } = await analyzer.analyze({ start: 5, end: 35 });
  expect(times(cuts)).toEqual(expected);
  expect(silenceAnalysis).toMatchObject({ version: 1, start: 5, end: 35, segments: 2, padding: 0.15 });
  expect(silenceAnalysis.removedSeconds).toBeCloseTo(30 - 1.24 - 2.12, 6);
  // Where `analyzeSilence` answers an empty list for a silent range, the analyzer rejects.
  await expect(analyzer.analyze({ start: 10, end: 20 })).rejects.toThrow('말소리 구간을 찾지 못했어요.');
  await analyzer.close();
  await expect(analyzer.analyze({ start: 5, end: 35 })).rejects.toMatchObject({ name: 'AbortError' });
});

test('an address is heard like a file, and what cannot be heard says why', async () => {
  const address = URL.createObjectURL(file(sound(2, [1, 2])));
  const range = { start: 0, end: 2 };
  expect(times(await analyzeSilence(address, range))).toEqual([[880, 2000]]);
  await expect(analyzeSilence('/no/such/file', range)).rejects.toThrow('원본 영상을 읽을 수 없어요.');
  // One byte over the limit is refused by the size passed in, before anything is downloaded.
  await expect(analyzeSilence(address, range, 60 * 1024 ** 2 + 1)).rejects.toThrow('60MB 이하');
  // On the phone a Blob would go to the native reader; only the page's own decoding turns the
  // platform's error into this message.
  inBrowser();
  await expect(analyzeSilence(new Blob(['no sound']), range)).rejects.toThrow('오디오를 분석할 수 없어요.');
  // The file lasts one second, so the refusal comes from the stated duration of 601.
  const analyzer = createAutomaticSilenceAnalyzer(file(sound(1)), { duration: 601 });
  await expect(analyzer.analyze(range)).rejects.toThrow('긴 원본의 자동 무음 정리는 Android 앱에서 사용해주세요.');
});

test('clips of up to a minute inside the source are analysed, with one reader for all', async () => {
  const readerFactory = vi.fn(async () => ({
    sampleRate: 100,
    // More than was asked for.
    read: async (start: number, end: number) => new Float32Array((end - start) * 100 + 9).fill(0.5),
    close: vi.fn(),
  }));
  const analyzer = createAutomaticSilenceAnalyzer(new Blob(), { duration: 100, readerFactory });
  // A clip may last 60 s and end slightly past the source: 0.01 s over is accepted, 0.03 s is not.
  // Sixty seconds and a hundredth, a negative start, an empty range and NaN are refused.
  for (const [start, end, fits] of [
    [40, 100, true],
    [39.99, 100, false],
    [90, 100.01, true],
    [90, 100.03, false],
    [-1, 5, false],
    [5, 5, false],
    [Number.NaN, 5, false],
  ] as const) {
    const cuts = analyzer.analyze({ start, end }).then(
      result => result.cuts,
      error => error.message,
    );
    expect(await cuts, `${start} to ${end}`).toEqual(fits ? [{ start, end }] : '무음 분석 구간을 확인해주세요.');
  }
  expect(readerFactory).toHaveBeenCalledOnce();
});

test('a stop during a read ends the analysis as a stop', async () => {
  const run = new AbortController();
  const close = vi.fn();
  const read = async () => {
    // The abort comes before the failure, so the caller must see the stop and not the reader's
    // "gone".
    run.abort();
    throw new Error('gone');
  };
  const analyzer = createAutomaticSilenceAnalyzer(new Blob(), {
    signal: run.signal,
    readerFactory: async () => ({ read, close }),
  });
  const stopped = { name: 'AbortError', message: '무음 분석을 중지했어요.' };
  await expect(analyzer.analyze({ start: 0, end: 5 })).rejects.toMatchObject(stopped);
  await analyzer.close();
  expect(close).toHaveBeenCalledOnce();
});
