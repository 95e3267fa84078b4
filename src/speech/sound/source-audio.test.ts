import { expect, test } from 'vitest';
import { decodeAudio, SPEECH_RATE, speechSamples } from './source-audio';

test('the stereo sound of a film becomes one channel at 16 kHz', async () => {
  const film = await (await fetch('/assets/sample.mp4')).blob();
  const audio = await decodeAudio(film, 48_000);
  const samples = await speechSamples(audio);
  expect(audio.numberOfChannels).toBe(2);
  expect(samples.length).toBe(Math.ceil(audio.duration * 16_000));

  const [left, right] = [audio.getChannelData(0), audio.getChannelData(1)];
  const energy = (level: (at: number) => number, length: number) =>
    Array.from({ length }, (_, at) => level(at) ** 2).reduce((sum, value) => sum + value, 0) / length;
  const expected = energy(at => ((left[at] ?? 0) + (right[at] ?? 0)) / 2, left.length);
  expect(expected).toBeGreaterThan(0);
  expect(energy(at => samples[at] ?? 0, samples.length) / expected).toBeCloseTo(1, 1);
});

test('a sound track that begins late keeps its time', async () => {
  // A tone from the first second on.
  const film = await (await fetch(new URL('late-sound.webm', import.meta.url))).blob();
  const samples = await speechSamples(await decodeAudio(film));
  const onset = samples.findIndex(level => Math.abs(level) > 0.1) / SPEECH_RATE;
  expect(onset).toBeGreaterThan(0.95);
  expect(onset).toBeLessThan(1.05);
});
