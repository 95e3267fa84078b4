/*
 * Checks that decoded sound keeps its loudness and its time on the way to one channel at 16 kHz.
 * Loudness is compared by mean square, timing by where `audibleSegments` hears the tones.
 */
import { expect, test } from 'vitest';
import { audibleSegments } from './silence-rules';
import { decodeAudio, SPEECH_RATE, speechSamples } from './source-audio';

test('the stereo sound of a film becomes one channel at 16 kHz', async () => {
  const film = await (await fetch('/assets/sample.mp4')).blob();
  // Decoding at 48 kHz makes `speechSamples` both resample and mix down.
  const audio = await decodeAudio(film, 48_000);
  const samples = await speechSamples(audio);
  expect(audio.numberOfChannels).toBe(2);
  expect(samples.length).toBe(Math.ceil(audio.duration * 16_000));

  const [left, right] = [audio.getChannelData(0), audio.getChannelData(1)];
  const energy = (level: (at: number) => number, length: number) =>
    Array.from({ length }, (_, at) => level(at) ** 2).reduce((sum, value) => sum + value, 0) / length;
  // Mixing stereo to mono averages left and right, so the reference does the same.
  const expected = energy(at => ((left[at] ?? 0) + (right[at] ?? 0)) / 2, left.length);
  expect(expected).toBeGreaterThan(0);
  expect(energy(at => samples[at] ?? 0, samples.length) / expected).toBeCloseTo(1, 1);
});

test.each([
  { film: 'late-sound.webm', tones: [1] },
  { film: 'gaps.webm', tones: [1, 5, 8] },
  { film: 'gaps.mp4', tones: [1, 5, 8] },
])('a sound track that begins late or has gaps keeps its time: $film', async ({ film, tones }) => {
  const source = await (await fetch(new URL(`./${film}`, import.meta.url))).blob();
  const samples = await speechSamples(await decodeAudio(source));
  // Without padding a segment starts at the tone itself, not 0.12 s earlier, which would exceed
  // the tolerance of 0.05 s.
  const heard = audibleSegments([samples], SPEECH_RATE, { padding: 0 });
  expect(heard).toHaveLength(tones.length);
  tones.forEach((tone, index) => {
    expect(Math.abs((heard[index]?.start ?? 0) - tone)).toBeLessThan(0.05);
  });
});
