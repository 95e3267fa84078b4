/*
 * Tests `openNativeAudio` against a simulated phone that records its calls and lets a test script
 * its answers. The tests follow a source through upload, reading and closing, and check the pieces
 * sent, the size limits, stops and a wrong sample rate.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone } from '../../simulator/phone/install';
import { wavFile } from '../../simulator/phone/voice';

/**
 * Has to run before the import below, because `native-audio` registers its plugin while it loads.
 * A static import would be evaluated first.
 */
let phone: Phone = installPhone();
const { openNativeAudio } = await import('./native-audio');

// A new phone for each test, so that the counts of calls start from zero.
beforeEach(() => {
  phone = installPhone();
});

const MiB = 1024 ** 2;
const stopped = { name: 'AbortError', message: '음성 분석을 중지했어요.' };
const calls = (name: string) => phone.calls.filter(({ operation }) => operation === name);
/** A blob that only says how large it is. */
const sized = (size: number) => Object.defineProperty(new Blob(['x']), 'size', { value: size });

test('a source arrives whole, and its sound comes back as samples and peaks', async () => {
  // 82 s of sound are 2.5 MiB: the second piece begins in the middle of it.
  const wave = new Float32Array(16_000 * 82).fill(0.25).fill(-0.5, 16_000 * 70);
  // The sound changes from 0.25 to -0.5 at 70 s, while the second piece begins at about 65.5 s.
  const reader = await openNativeAudio(new Blob([wavFile(wave)]));

  // One second around the change: the first 8,000 samples are 0.25 and the rest -0.5, so index
  // 15,000 lies in the loud half.
  const samples = await reader.read(69.5, 70.5);
  expect(samples).toHaveLength(16_000);
  expect(samples[0]).toBeCloseTo(0.25, 3);
  expect(samples[15_000]).toBeCloseTo(-0.5, 3);
  // Two slices, 68 to 70 s and 70 to 72 s. Peaks are magnitudes, so -0.5 comes back as 0.5.
  const [quiet, loud] = await reader.peaks(68, 72, 2);
  expect(quiet).toBeCloseTo(0.25, 3);
  expect(loud).toBeCloseTo(0.5, 3);

  await reader.close();
  // The second call gets the promise of the first, and the phone is asked only once.
  await reader.close();
  expect(calls('close')).toHaveLength(1);
  await expect(reader.read(0, 1)).rejects.toMatchObject(stopped);
  // Still the one read from above: after a close, the reader refuses before it calls the phone.
  expect(calls('read')).toHaveLength(1);
});

test('five MiB go over in three pieces', async () => {
  const onProgress = vi.fn();
  await openNativeAudio(new Blob([new Uint8Array(5 * MiB)]), { onProgress });
  expect(calls('append').map(({ argument }) => (argument as { offset: number }).offset)).toEqual([0, 2 * MiB, 4 * MiB]);
  // The last piece is only 1 MiB, and its fraction of 6/5 is capped at 1.
  expect(onProgress.mock.calls.map(([{ message }]) => message.split(' · ')[1])).toEqual(['40%', '80%', '100%']);
});

test('only sources from one byte to 2 GiB are taken', async () => {
  // An error from `create` shows that the size was accepted, and it ends the attempt before any
  // upload.
  phone.script('AudioChunks', 'create', () => {
    throw new Error('taken');
  });
  for (const [size, message] of [
    [0, '2GB 이하 원본을 선택해주세요.'],
    [2048 * MiB, 'taken'],
    [2048 * MiB + 1, '2GB 이하 원본을 선택해주세요.'],
  ] as const) {
    await expect(openNativeAudio(sized(size))).rejects.toThrow(message);
  }
});

test('a stop leaves no job behind, during the upload and after it', async () => {
  const file = new Blob([wavFile(new Float32Array(16_000))]);
  const early = new AbortController();
  // The stop comes in the middle of a call to the phone, so the check after that call has to
  // notice it.
  const release = phone.script('AudioChunks', 'append', () => early.abort());
  await expect(openNativeAudio(file, { signal: early.signal })).rejects.toMatchObject(stopped);
  expect(calls('close')).toHaveLength(1);
  // Takes the script away, so that the next upload can finish.
  release();

  const late = new AbortController();
  const reader = await openNativeAudio(file, { signal: late.signal });
  // The phone refuses the read, because its job is gone by then. What the user hears of is the stop.
  const read = expect(reader.read(0, 1)).rejects.toMatchObject(stopped);
  late.abort();
  await read;
  // One close from each half of the test.
  expect(calls('close')).toHaveLength(2);
});

test('samples at another rate are refused', async () => {
  // These bytes are no sound file. Opening only uploads them, and the scripted answer below stands
  // in for the decoding.
  const reader = await openNativeAudio(new Blob(['sound']));
  phone.script('AudioChunks', 'read', () => ({ sampleRate: 44_100, pcm: '' }));
  await expect(reader.read(0, 1)).rejects.toThrow('폰의 음성 샘플 형식을 확인하지 못했어요.');
});
