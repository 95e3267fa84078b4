/*
 * Pins the gains for each combination of source, voice and music, and the margins around a
 * sentence.
 */
import { expect, test } from 'vitest';
import { isVoiceSpeaking, mixLevels } from './mix-levels';

const mix = { voice: false, keepsSpeech: false, music: true, musicReplaces: false, volume: 0.3, isSong: false };
/**
 * Products such as 0.42 * 0.3 aren't exact in floating point.
 */
const close = (value: number) => expect.closeTo(value, 5);

test.each([
  ['no music', { ...mix, music: false }, undefined, 0.42, 0.126],
  ['music beside the source', mix, undefined, 0.35, 0.105],
  ['music in place of it', { ...mix, musicReplaces: true }, undefined, 0, 0.3],
  ['a song', { ...mix, music: false, isSong: true }, undefined, 1, 0.3],
  ['a voice', { ...mix, voice: true }, undefined, 0, 0.0198],
  ['a voice over speech', { ...mix, voice: true, keepsSpeech: true }, true, 0.02, 0.0198],
  ['its pauses', { ...mix, voice: true, keepsSpeech: true }, false, 0.22, 0.066],
  ['loud music', { ...mix, volume: 1 }, undefined, 0.35, 0.35],
  ['loud music under a voice', { ...mix, voice: true, volume: 1 }, undefined, 0, 0.066],
])('levels with %s', (_, sound, speaking, original, music) => {
  // An undefined `speaking` counts as true. In the pauses the source rises to 0.22, and music
  // follows at 0.22 * 0.3 = 0.066.
  expect(mixLevels(sound, speaking)).toEqual({ voice: 0.78, original: close(original), music: close(music) });
});

test('the source steps back a moment before the voice begins', () => {
  const cues = [{ text: '', start: 5, end: 6 }];
  // The sentence from 5 to 6 counts from 4.95 to 6.12.
  expect([4.9, 4.96, 6.1, 6.2].map(time => isVoiceSpeaking(cues, time))).toEqual([false, true, true, false]);
});
