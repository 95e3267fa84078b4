// The loops that touch every sample of a source's sound. The caller writes samples into the scratch buffer, calls once,
// and reads the answer from the peaks buffer or the call's result. After a change: `node scripts/kernel.mjs`.

/** Samples in the scratch buffer: 64 KB, which stay in a processor's fast cache between the copy and the call. */
const SCRATCH: i32 = 16384;
/** Values in the peaks buffer: more than the widest waveform has bins. */
const PEAKS: i32 = 4096;

const scratch = memory.data(SCRATCH * 4, 16);
const peaks = memory.data(PEAKS * 4, 16);

export function scratch_f32_ptr(): usize {
  return scratch;
}

export function scratch_f32_capacity(): i32 {
  return SCRATCH;
}

export function peaks_f32_ptr(): usize {
  return peaks;
}

export function peaks_f32_capacity(): i32 {
  return PEAKS;
}

/** The mean square of every `stride`-th of the first `length` samples. */
export function rms_mean_square(length: i32, stride: i32): f64 {
  if (stride === 1) return energy(0, length) / length;
  let sum: f64 = 0;
  let count = 0;
  for (let at = 0; at < length; at += stride, count++) {
    const value = <f64>sample(at);
    sum += value * value;
  }
  return sum / count;
}

/** Raises the peak of each window to the window's mean square: over several channels, the loudest one counts. */
export function accumulate_window_rms(length: i32, frame: i32): void {
  for (let from = 0, window = 0; from < length; from += frame, window++) {
    const to = min(from + frame, length);
    raise(window, <f32>(energy(from, to) / (to - from)));
  }
}

export function accumulate_waveform_peaks(
  length: i32,
  bins: i32,
  sampleRate: f64,
  chunkStart: f64,
  viewStart: f64,
  viewEnd: f64,
): void {
  const span = viewEnd - viewStart;
  let from = 0;
  while (from < length) {
    const bin = binAt(chunkStart + from / sampleRate, bins, viewStart, viewEnd);
    if (bin === bins) return;
    // The bin's last sample is calculated, and then looked for: rounding may put it one to the side.
    const next = (viewStart + (span * (bin + 1)) / bins - chunkStart) * sampleRate;
    let to = <i32>min(max(next, from + 1), length);
    while (to > from + 1 && binAt(chunkStart + (to - 1) / sampleRate, bins, viewStart, viewEnd) > bin) to--;
    while (to < length && binAt(chunkStart + to / sampleRate, bins, viewStart, viewEnd) === bin) to++;
    if (bin >= 0) raise(bin, loudest(from, to));
    from = to;
  }
}

/** Measures `length` bytes of pixels: average luma in the low 16 bits, percentage of darker pixels in the high ones. */
export function rgba_luma_stats(length: i32, darkThreshold: u32): u32 {
  const pixels: u32 = length >> 2;
  if (!pixels) return 0;
  let sum: u64 = 0;
  let dark: u32 = 0;
  for (let at = scratch, end = scratch + (pixels << 2); at < end; at += 4) {
    const luma: u64 = 299 * <u64>load<u8>(at) + 587 * <u64>load<u8>(at, 1) + 114 * <u64>load<u8>(at, 2);
    sum += luma;
    if (luma < <u64>darkThreshold * 1000) dark++;
  }
  const average = <u32>((sum / pixels + 500) / 1000);
  return average | ((<u32>((<u64>dark * 100) / pixels)) << 16);
}

/** The bin that a time falls into: −1 before the view, `bins` after it. */
function binAt(time: f64, bins: i32, viewStart: f64, viewEnd: f64): i32 {
  if (time < viewStart) return -1;
  if (time >= viewEnd) return bins;
  return min(bins - 1, <i32>(((time - viewStart) / (viewEnd - viewStart)) * bins));
}

function sample(at: i32): f32 {
  return load<f32>(scratch + ((<usize>at) << 2));
}

function raise(index: i32, value: f32): void {
  const peak = peaks + ((<usize>index) << 2);
  if (value > load<f32>(peak)) store<f32>(peak, value);
}

/** The sum of the squares. Squares of 32-bit reals are exact in 64 bits, so only their sum is ever rounded. */
function energy(from: i32, to: i32): f64 {
  let even = f64x2.splat(0);
  let odd = f64x2.splat(0);
  let at = from;
  for (; at + 4 <= to; at += 4) {
    const address = scratch + ((<usize>at) << 2);
    const first = f64x2.promote_low_f32x4(v128.load64_zero(address));
    const second = f64x2.promote_low_f32x4(v128.load64_zero(address, 8));
    even = f64x2.add(even, f64x2.mul(first, first));
    odd = f64x2.add(odd, f64x2.mul(second, second));
  }
  const both = f64x2.add(even, odd);
  let sum = f64x2.extract_lane(both, 0) + f64x2.extract_lane(both, 1);
  for (; at < to; at++) {
    const value = <f64>sample(at);
    sum += value * value;
  }
  return sum;
}

/** The largest magnitude; samples that are no finite number don't count. */
function loudest(from: i32, to: i32): f32 {
  const endless = f32x4.splat(Infinity);
  let four = f32x4.splat(0);
  let at = from;
  for (; at + 4 <= to; at += 4) {
    const values = f32x4.abs(v128.load(scratch + ((<usize>at) << 2)));
    // One instruction, unlike `max`, which would also look for what is no number.
    four = f32x4.pmax(four, v128.and(values, f32x4.lt(values, endless)));
  }
  let peak = max(
    max(f32x4.extract_lane(four, 0), f32x4.extract_lane(four, 1)),
    max(f32x4.extract_lane(four, 2), f32x4.extract_lane(four, 3)),
  );
  for (; at < to; at++) {
    const value = abs(sample(at));
    if (value > peak && value < Infinity) peak = value;
  }
  return peak;
}
