/*
 * Checks the reader that turns a view of a source into a row of peaks, on the simulated phone and
 * in a browser. Scripted phone operations answer with values that encode their own bin or time, so
 * a result shows which piece it came from, and the phone's list of calls shows how often it was
 * asked. The later tests cover refusals, failures and stops.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone, PhoneError } from '../../../simulator/phone/install';
import { wavFile } from '../../../simulator/phone/voice';
import { base64Of } from '../../shared/base64';

/**
 * Replaced before each test, so helpers such as `asked` must read the variable when called and not
 * keep the first phone.
 */
let phone: Phone = installPhone();
const { Capacitor } = await import('@capacitor/core');
const { createWaveformReader } = await import('./waveform-reader');

const stopped = { name: 'AbortError', message: '파형 읽기를 중지했어요.' };
/** Four seconds, each twice as loud as the one before: 0.1, 0.2, 0.4, 0.8. */
const sound = new Blob([wavFile(Float32Array.from({ length: 64_000 }, (_, at) => 0.1 * 2 ** Math.floor(at / 16_000)))]);
const getSource = async () => sound;
/**
 * `Array.from` yields ordinary numbers; `map` on the Float32Array would round each result back to
 * 32 bits, and 0.1 would no longer equal 0.1.
 */
const rounded = (peaks: Float32Array) => Array.from(peaks, peak => Math.round(peak * 1000) / 1000);
const asked = () => phone.calls.filter(({ operation }) => operation === 'peaks').map(({ argument }) => argument);
/**
 * Claims a size without allocating that many bytes.
 */
const sized = (size: number) => Object.defineProperty(new Blob(['x']), 'size', { value: size });
const inBrowser = () => vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(false);

beforeEach(() => {
  vi.restoreAllMocks();
  phone = installPhone();
});

test.each(['phone', 'browser'])('a view has the loudest sample of each bin: %s', async place => {
  if (place === 'browser') inBrowser();
  const reader = createWaveformReader(getSource, { duration: 4 });
  expect(rounded(await reader.read({ start: 0, end: 4 }, { bins: 4 }))).toEqual([0.1, 0.2, 0.4, 0.8]);
  // The bins cover 1.5 to 2 and 2 to 2.5, so they fall into the second and third steps of the
  // sound. A view past its end, as in the next case, gives zeros.
  expect(rounded(await reader.read({ start: 1.5, end: 2.5 }, { bins: 2 }))).toEqual([0.2, 0.4]);
  expect(rounded(await reader.read({ start: 8, end: 9 }, { bins: 2 }))).toEqual([0, 0]);
  await reader.close();
});

test('one look at the whole source answers all wide views', async () => {
  phone.script('AudioChunks', 'peaks', argument => {
    const { bins } = argument as { bins: number };
    return { peaks: base64Of(Float32Array.from({ length: bins }, (_, bin) => bin).buffer) };
  });
  const reader = createWaveformReader(getSource, { duration: 1200 });
  await reader.read({ start: 0, end: 1200 });
  const wide = await reader.read({ start: 400, end: 800 });
  // The whole source has 1440 bins for 1200 s, so 400 to 800 s is bins 480 to 960. Each of the 360
  // heights spans 1.33 of them: the first touches 480 and 481, the last 958 and 959, and the
  // larger number wins.
  expect([wide[0], wide[359]]).toEqual([481, 959]);
  await reader.read({ start: -0.005, end: 1200.005 });
  // A minute is only 72 bins of the wide look, too coarse for 360 heights, so the phone is asked
  // again.
  await reader.read({ start: 600, end: 660 });
  expect(asked()).toMatchObject([
    { start: 0, end: 1200, bins: 1440 },
    { start: 600, end: 660, bins: 360 },
  ]);
});

test('a long source is measured in pieces, and a stop leaves out the rest', async () => {
  let stop = () => {};
  phone.script('AudioChunks', 'peaks', argument => {
    const { start, bins } = argument as { start: number; bins: number };
    if (start >= 3600) stop();
    // At 0.1 s per bin each peak equals its own time in seconds, which shows a piece put in the
    // wrong place.
    return { peaks: base64Of(Float32Array.from({ length: bins }, (_, bin) => start + bin / 10).buffer) };
  });
  const reader = createWaveformReader(getSource, { duration: 7200 });
  const view = { start: 0, end: 7200 };
  const peaks = await reader.read(view, { bins: 72_000 });
  expect([peaks[1], peaks[35_999], peaks[71_999]].map(peak => peak?.toFixed(1))).toEqual(['0.1', '3599.9', '7199.9']);
  expect(asked()).toHaveLength(30);

  const request = new AbortController();
  stop = () => request.abort();
  const other = createWaveformReader(getSource, { duration: 7200 });
  await expect(other.read(view, { bins: 72_000, signal: request.signal })).rejects.toMatchObject(stopped);
  // Thirty calls for 7200 s are 240 s each. Fifteen end by 3600, the sixteenth starts there and
  // triggers the stop, and no further one follows.
  expect(asked()).toHaveLength(30 + 16);
});

test('a phone that only has samples is read in pieces', async () => {
  phone.script('AudioChunks', 'peaks', () => {
    throw new PhoneError('no such operation', 'UNIMPLEMENTED');
  });
  phone.script('AudioChunks', 'read', argument => {
    const { start, end } = argument as { start: number; end: number };
    // A piece has the magnitude start / 100 and is negative, so peaks must use absolute values.
    // With pieces from 10, 35 and 60 s, the bins 10 to 30, 30 to 50 and 50 to 70 hold at most 0.1,
    // 0.35 and 0.6.
    const pcm = new Int16Array((end - start) * 16_000).fill(-327.68 * start);
    return { sampleRate: 16_000, pcm: base64Of(pcm.buffer) };
  });
  const reader = createWaveformReader(getSource, { duration: 1000 });
  const peaks = await reader.read({ start: 10, end: 70 }, { bins: 3 });
  expect(peaks.map(peak => Math.round(peak * 100))).toEqual(new Float32Array([10, 35, 60]));
});

test('long and large sources need the phone', async () => {
  inBrowser();
  const refused = '긴 원본의 음성 파형은 Android 앱에서 확인해주세요.';
  const read = (source: Blob, duration?: number) =>
    createWaveformReader(async () => source, { duration }).read({ start: 0, end: 4 });
  await expect(read(sound, 601)).rejects.toThrow(refused);
  await expect(read(sized(100 * 1024 ** 2 + 1))).rejects.toThrow(refused);
  // Exactly 600 s is still read; the limit excludes only what is above it.
  await read(sound, 600);
});

test('reads wait for each other, and a failed source stays failed', async () => {
  const source = vi.fn(() => Promise.reject(new Error('원본이 없어요.')));
  const reader = createWaveformReader(source);
  const reads = [reader.read({ start: 0, end: 1 }), reader.read({ start: 0, end: 1 })];
  expect((await Promise.allSettled(reads)).map(read => 'reason' in read && read.reason.message)).toEqual([
    '원본이 없어요.',
    '원본이 없어요.',
  ]);
  // Both reads fail with the same error from one request for the source, so a failure is not
  // retried.
  expect(source).toHaveBeenCalledOnce();
});

test('a stopped read touches nothing, and a closed reader leaves the phone', async () => {
  const source = vi.fn(getSource);
  const reader = createWaveformReader(source);
  const view = { start: 0, end: 1 };
  await expect(reader.read(view, { signal: AbortSignal.abort() })).rejects.toMatchObject(stopped);
  expect(source).not.toHaveBeenCalled();

  // Closes the reader while the source is still being handed to the phone, the moment at which an
  // open phone reader could be left behind.
  phone.script('AudioChunks', 'append', () => {
    void reader.close();
  });
  await expect(reader.read(view)).rejects.toMatchObject(stopped);
  expect(phone.calls.at(-1)?.operation).toBe('close');
  await expect(reader.read(view)).rejects.toMatchObject(stopped);

  phone = installPhone();
  const owner = new AbortController();
  const owned = createWaveformReader(getSource, { signal: owner.signal });
  // This read finishes first, so the owner's abort meets an idle reader and must close the phone's
  // side without a call to `close`.
  await owned.read(view);
  owner.abort();
  await expect(owned.read(view)).rejects.toMatchObject(stopped);
  expect(phone.calls.at(-1)?.operation).toBe('close');
});
