/*
 * Checks the sizes, media types, file threshold, error report and end hold that recordings share,
 * without recording anything. The recorder is never started: blob events are dispatched on it by
 * hand, and the player's time is set directly. '1:1' has no entry of its own and gets the square
 * fallback.
 */
import { expect, test, vi } from 'vitest';
import { captureSurface, createEndHold, createFileRecorder, recordingSize, recordingType } from './file-recorder';

test('sizes and formats', () => {
  expect(['9:16', '16:9', '1:1'].map(recordingSize)).toEqual([
    { width: 720, height: 1280 },
    { width: 1280, height: 720 },
    { width: 720, height: 720 },
  ]);
  const supports = vi.spyOn(MediaRecorder, 'isTypeSupported');
  supports.mockReturnValue(true);
  expect(recordingType()).toBe('video/mp4;codecs=avc1.42E01E,mp4a.40.2');
  supports.mockReturnValue(false);
  expect(recordingType()).toBeUndefined();
  supports.mockRestore();
});

function newRecorder() {
  const canvas = document.createElement('canvas');
  // Firefox refuses to capture a canvas that has no context yet.
  canvas.getContext('2d');
  return createFileRecorder(captureSurface(canvas).stream, 'video/webm');
}

test('a file counts from a thousand bytes', () => {
  const file = newRecorder();
  const receive = (bytes: number) =>
    file.recorder.dispatchEvent(new BlobEvent('dataavailable', { data: new Blob([new Uint8Array(bytes)]) }));
  // Pieces add up: 999 bytes stay under the limit of 1000, and one more byte reaches it.
  receive(999);
  expect(file.file()).toBeUndefined();
  receive(1);
  expect(file.file()).toMatchObject({ size: 1000, type: 'video/webm' });
});

test('a device without room left ends the recording', async () => {
  const { recorder } = newRecorder();
  const failed = new Promise(resolve => recorder.addEventListener('error', resolve));
  const lost = new Blob(['x']);
  // The recorder reads the last byte of each piece that isn't empty, so a failing read there has
  // to surface as its error event.
  lost.slice = () => Object.assign(new Blob(), { arrayBuffer: () => Promise.reject(new Error('NotReadableError')) });
  recorder.dispatchEvent(new BlobEvent('dataavailable', { data: lost }));
  await failed;
});

test('the last frame of the last cut holds, and so do its blur boxes', () => {
  const player = document.createElement('video');
  const at = (time: number) => Object.defineProperty(player, 'currentTime', { value: time, configurable: true });
  // Five seconds are capped at two, so the hold starts at 30 - 2 = 28.
  const hold = createEndHold({ start: 20, end: 30 }, 5);
  at(27.9);
  expect(hold.picture(player, true)).toBe(player);
  at(28.1);
  expect(hold.picture(player, false)).toBe(player);
  const still = hold.picture(player, true);
  expect(still).toMatchObject({ blurTime: 28.1 });
  at(29.5);
  // The still is taken once; later times get the same object.
  expect(hold.picture(player, true)).toBe(still);
  expect(createEndHold({ start: 20, end: 30 }, undefined).picture(player, true)).toBe(player);
});
