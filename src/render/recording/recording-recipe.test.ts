/*
 * Checks the rules that recordings share: gains, sizes, formats, the least size of a file and the
 * held last frame. The gain, cue and size tests compare plain return values. The recorder tests
 * never start a recorder: they dispatch its events by hand, so no encoder decides the outcome.
 */
import { expect, test, vi } from 'vitest';
import {
  captureSurface,
  createEndHold,
  createFileRecorder,
  isVoiceSpeaking,
  mixLevels,
  recordingSize,
  recordingType,
} from './recording-recipe';

/**
 * At volume 0.3 the base for music is 0.3 * 0.3 = 0.09. The rows follow from it: 0.09 * 0.3 =
 * 0.027 alone, * 0.22 = 0.0198 under a voice, * 0.28 = 0.0252 in its pauses.
 */
const mix = { voice: false, keepsSpeech: false, music: true, musicReplaces: false, volume: 0.3, isSong: false };
const close = (value: number) => expect.closeTo(value, 5);

// Columns: the mix, whether the voice speaks, the source's gain, the music's gain. Music gets a
// level even where the mix has none. At volume 1 the base stops at 0.22, hence 0.066.
test.each([
  ['no music', { ...mix, music: false }, undefined, 0.42, 0.027],
  ['music under the source', mix, undefined, 0.35, 0.027],
  ['music in place of it', { ...mix, musicReplaces: true }, undefined, 0, 0.3],
  ['a song', { ...mix, music: false, isSong: true }, undefined, 1, 0.027],
  ['a voice', { ...mix, voice: true }, undefined, 0, 0.0198],
  ['a voice over speech', { ...mix, voice: true, keepsSpeech: true }, true, 0.02, 0.0198],
  ['its pauses', { ...mix, voice: true, keepsSpeech: true }, false, 0.22, 0.0252],
  ['loud music', { ...mix, volume: 1 }, undefined, 0.35, 0.066],
])('levels with %s', (_, sound, speaking, original, music) => {
  expect(mixLevels(sound, speaking)).toEqual({ voice: 0.78, original: close(original), music: close(music) });
});

// The margins are 0.05 s before and 0.12 s after, so this cue counts from 4.95 to 6.12.
test('the source steps back a moment before the voice begins', () => {
  const cues = [{ text: '', start: 5, end: 6 }];
  expect([4.9, 4.96, 6.1, 6.2].map(time => isVoiceSpeaking(cues, time))).toEqual([false, true, true, false]);
});

test('sizes and formats', () => {
  // A ratio without an entry of its own, here 1:1, falls back to the square.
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
  // Firefox refuses to capture a canvas that has no context yet.
  const canvas = document.createElement('canvas');
  canvas.getContext('2d');
  return createFileRecorder(captureSurface(canvas).stream, 'video/webm');
}

test('a file counts from a thousand bytes', () => {
  const file = newRecorder();
  const receive = (bytes: number) =>
    file.recorder.dispatchEvent(new BlobEvent('dataavailable', { data: new Blob([new Uint8Array(bytes)]) }));
  // The limit applies to the sum of the pieces: 999 bytes are too few, and one more reaches 1000.
  receive(999);
  expect(file.file()).toBeUndefined();
  receive(1);
  expect(file.file()).toMatchObject({ size: 1000, type: 'video/webm' });
});

test('a device without room left ends the recording', async () => {
  const { recorder } = newRecorder();
  const failed = new Promise(resolve => recorder.addEventListener('error', resolve));
  const lost = new Blob(['x']);
  // The blob has a size, so it isn't skipped as empty; only reading its last byte fails.
  lost.slice = () => Object.assign(new Blob(), { arrayBuffer: () => Promise.reject(new Error('NotReadableError')) });
  recorder.dispatchEvent(new BlobEvent('dataavailable', { data: lost }));
  await failed;
});

test('the last frame of the last cut holds, and so do its blur boxes', () => {
  const player = document.createElement('video');
  const at = (time: number) => Object.defineProperty(player, 'currentTime', { value: time, configurable: true });
  // Five seconds are cut to the longest hold of 2, so it begins at 28.
  const hold = createEndHold({ start: 20, end: 30 }, 5);
  at(27.9);
  expect(hold.picture(player, true)).toBe(player);
  at(28.1);
  expect(hold.picture(player, false)).toBe(player);
  const still = hold.picture(player, true);
  expect(still).toMatchObject({ blurTime: 28.1 });
  // The still is taken once and stays the same object, with its blur time at 28.1.
  at(29.5);
  expect(hold.picture(player, true)).toBe(still);
  expect(createEndHold({ start: 20, end: 30 }, undefined).picture(player, true)).toBe(player);
});
