/*
 * Runs the same measurements through the compiled kernel and the plain one and expects them to
 * agree: exactly for peaks and brightness, within rounding for loudness. Both read one seeded
 * noise signal that is built as the file loads. The later tests pin small worked cases for range
 * ends, partial windows, broken samples and leftover bytes.
 */
import { expect, test } from 'vitest';
import { compiledKernel, dspAddWaveformPeaks, dspRgbaLumaStats, dspRmsSlice, signalMeasures } from './dsp-kernel';
import { plainKernel } from './dsp-plain';

const compiled = compiledKernel();
if (!compiled) throw new Error('The compiled kernel does not run here.');
const fast = signalMeasures(compiled);
const plain = signalMeasures(plainKernel());

/** Noise that is the same in every run, longer than the kernel takes at once, with a few broken samples. */
let seed = 1;
/**
 * The products stay far below 2^53, so the sequence is exact, and the samples lie between -1 and
 * 1.
 */
const noise = Float32Array.from({ length: 50_003 }, () => {
  seed = (seed * 48_271) % 2_147_483_647;
  return (seed / 2_147_483_647) * 2 - 1;
});
/**
 * Index 0 becomes NaN, 997 Infinity, 1994 NaN again, and so on.
 */
const broken = noise.map((value, at) => (at % 997 ? value : ([Number.NaN, Number.POSITIVE_INFINITY][at % 2] ?? 0)));

test('the compiled kernel hears what the plain loops hear', () => {
  for (const [from, to, stride] of [
    [0, 50_003, 1],
    [3, 16_390, 1],
    [0, 50_003, 16],
    [7, 8, 3],
  ] as const) {
    expect(fast.dspRmsSlice(noise, from, to, stride)).toBeCloseTo(plain.dspRmsSlice(noise, from, to, stride), 12);
  }
  for (const frame of [1, 320, 882, 16_384]) {
    const loudness = fast.dspAudibleRmsWindows([noise, undefined, noise.toReversed()], 5, 50_003, frame);
    const expected = plain.dspAudibleRmsWindows([noise, undefined, noise.toReversed()], 5, 50_003, frame);
    expect(loudness).toHaveLength(Math.ceil(49_998 / frame));
    // The tolerance scales with the value, so a silent window must match exactly and a NaN fails.
    expect(loudness.every((value, at) => Math.abs(value - (expected[at] ?? 0)) <= value * 2 ** -23)).toBe(true);
  }
  for (const [bins, rate, partStart, start, end] of [
    [360, 16_000, 0, 0, 3.2],
    [1440, 44_100, 17.3, 17.31, 18.1],
    [7, 48_000, 0.1, 0.7, 0.9],
    [4096, 16_000, 2.9, 0, 3],
    [333, 16_000, 1 / 3, 1 / 3, 0.35],
  ] as const) {
    const view = { start, end };
    const heights = fast.dspAddWaveformPeaks(new Float32Array(bins), broken, rate, partStart, view);
    expect(heights).toEqual(plain.dspAddWaveformPeaks(new Float32Array(bins), broken, rate, partStart, view));
    // Equality alone would also pass if both kernels returned only zeros or NaN.
    expect(Math.max(...heights)).toBeGreaterThan(0);
  }
  const pixels = new Uint8Array(noise.buffer, 0, 40_000);
  expect(fast.dspRgbaLumaStats(pixels, 100)).toEqual(plain.dspRgbaLumaStats(pixels, 100));
});

test('loudness is measured over the samples that are asked for', () => {
  expect(dspRmsSlice([9, 3, -3, 3, 9], 1, 4)).toBe(3);
  // Neither 9 may be read: a stride rounded up to 3 would land on index 3.
  expect(dspRmsSlice([1, 9, 1, 9, 1], 0, 5, 2.7)).toBe(1);
  expect(dspRmsSlice([1], 1, 0)).toBe(0);
  // A kernel call for the last sample alone must not weigh as much as the one before.
  expect(dspRmsSlice(new Float32Array(16_385).fill(1, 16_384), 0, 16_385)).toBeCloseTo(Math.sqrt(1 / 16_385), 12);
  // The fourth window holds only samples 960 to 999. Their mean square is 0.25; divided by a full
  // 320 it would be 0.03125.
  const [, , , last] = fast.dspAudibleRmsWindows([new Float32Array(1000).fill(0.5, 960)], 0, 1000, 320);
  expect(last).toBe(0.25);
});

test('peaks rise in the bins of their view, however many there are', () => {
  const view = { start: 1, end: 3 };
  const raised = (partStart: number, bins = 4) =>
    dspAddWaveformPeaks(new Float32Array(bins).fill(0.1), [-0.5, 0.05, Number.NaN, 0.3], 2, partStart, view);
  const rounded = (heights: Float32Array) => Array.from(heights, height => Math.round(height * 100) / 100);
  expect(rounded(raised(1))).toEqual([0.5, 0.1, 0.1, 0.3]);
  // Bins last half a second, so the sample at 2.5 s lands in the last one and those from 3 s on
  // fall outside.
  expect(rounded(raised(2.5))).toEqual([0.1, 0.1, 0.1, 0.5]);
  expect(rounded(raised(3))).toEqual([0.1, 0.1, 0.1, 0.1]);
  expect(rounded(raised(-1))).toEqual([0.1, 0.1, 0.1, 0.1]);
  // With 4000 bins a second, the sample at 2.5 s raises bin 1.5 × 4000 = 6000, and bin 1 between
  // samples keeps its 0.1.
  const many = rounded(raised(1, 8000));
  expect([many[0], many[1], many[6000]]).toEqual([0.5, 0.1, 0.3]);
});

test('brightness counts whole pixels only', () => {
  expect(dspRgbaLumaStats(new Uint8Array(3))).toEqual({ avgLuma: 0, darkPct: 0 });
  expect(dspRgbaLumaStats(new Uint8Array(7).fill(200))).toEqual({ avgLuma: 200, darkPct: 0 });
  // White and black average 127.5, which is rounded up.
  expect(dspRgbaLumaStats(new Uint8Array([255, 255, 255, 255, 0, 0, 0, 255]))).toEqual({ avgLuma: 128, darkPct: 50 });
});
