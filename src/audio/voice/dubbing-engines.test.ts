/*
 * Checks which generator an engine choice leads to outside the phone app, and how voice
 * preferences survive partial writes and unusable stored values. The refusal comes when the
 * generator is picked, before any request exists.
 */
import { expect, test } from 'vitest';
import { dubbingGenerator, readVoicePreferences, writeVoicePreferences } from './dubbing-engines';
import { testEngine } from './testing';

test('in a browser the server speaks for the phone, and its studio voice is refused', () => {
  const dubWithServer = testEngine();
  expect(dubbingGenerator('ondevice', { dubWithServer })).toBe(dubWithServer);
  expect(() => dubbingGenerator('supertonic', { dubWithServer })).toThrow(
    'Supertonic-2 폰 AI 음성은 Android 앱에서 사용할 수 있어요.',
  );
});

test('preferences add up, and what is unknown is not read', () => {
  writeVoicePreferences({ _engine: 'ondevice' });
  writeVoicePreferences({ ja: 'Ryan' });
  expect(readVoicePreferences()).toEqual({ _engine: 'ondevice', ja: 'Ryan' });
  // Stored raw to get past the typed writer: unknown engine and voice go, the valid entry stays.
  localStorage.setItem('kovimbra-dubbing-voices-v1', '{"_engine":"other","ko":"Nobody","en":"Aiden"}');
  expect(readVoicePreferences()).toEqual({ en: 'Aiden' });
});
