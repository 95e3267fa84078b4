/*
 * Records shorts with the real renderer, decodes the results and compares their loudness in
 * decibels with that of the source film or the synthesized music. It covers a short without music,
 * music that replaces the source, music mixed with it at several volumes, and a film that has no
 * sound. The comparisons allow two or three decibels, as encoding and decoding do not return
 * identical samples.
 */
import { expect, test } from 'vitest';
import '../shared/fonts.css';
import { shortOf } from '../language/testing';
import type { Project } from '../model/project';
import { renderVideo } from '../render/recording/video-renderer';
import { synthesizePresetBuffer } from './music/bgm-synth';
import { recordingSound } from './music-and-voice';

/** Decibels of the part of a sound that lies between these seconds. */
function level(sound: AudioBuffer, from: number, to: number): number {
  // Only the first channel is measured. At 48,000 samples a second, 0.5 to 1.9 seconds are the
  // samples from 24,000 up to 91,200.
  const samples = sound.getChannelData(0).subarray(from * sound.sampleRate, to * sound.sampleRate);
  return 10 * Math.log10(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);
}

test('a short is as loud as the stage', async () => {
  const source = await (await fetch('/assets/sample.mp4')).blob();
  // This context is never rendered; it decodes the files, resampling them to 48 kHz, and is handed
  // to the synthesizer.
  const graph = new OfflineAudioContext(2, 1, 48_000);
  const listen = async (file: Blob) => graph.decodeAudioData(await file.arrayBuffer());
  const record = async (more: Partial<Project>, film = source) => {
    const { blob } = await renderVideo(film, shortOf([], { start: 2, end: 5, ...more }), { sound: recordingSound });
    return level(await listen(blob), 0.5, 1.9);
  };
  // The recording starts at second 2 of the source, so its 0.5 to 1.9 seconds are 2.5 to 3.9 here.
  const heard = level(await listen(source), 2.5, 3.9);
  for (const recommendKind of ['music', 'talk'] as const) {
    expect(Math.abs((await record({ recommendKind })) - heard)).toBeLessThan(2);
  }

  const music = level(await synthesizePresetBuffer(graph, 'cute-pop'), 0.5, 1.9);
  const replaced = await record({ bgm: { preset: 'cute-pop', mode: 'replace', volume: 0.5 } });
  // Volume scales the amplitude, hence the factor 20: at 0.5 the music should lie about 6 dB below
  // the synthesized track.
  expect(Math.abs(replaced - (music + 20 * Math.log10(0.5)))).toBeLessThan(2);

  // Half a second of this film passes before its first tone, so that the music beside it can be heard alone.
  const film = await (await fetch(new URL('../editor/export/fade-and-beep.webm', import.meta.url))).blob();
  const opening = level(await synthesizePresetBuffer(graph, 'cute-pop'), 0.1, 0.45);
  // The expected distances from the full track are -20, about -6 and 0 dB.
  for (const volume of [0.1, 0.5, 1]) {
    const bgm = { preset: 'cute-pop', mode: 'mix', volume } as const;
    const { blob } = await renderVideo(film, shortOf([], { start: 1, end: 2.2, bgm }), { sound: recordingSound });
    const together = level(await listen(blob), 0.1, 0.45);
    expect(Math.abs(together - (opening + 20 * Math.log10(volume)))).toBeLessThan(3);
  }

  const address = new URL('../render/recording/test-sources/no-sound.mp4', import.meta.url);
  const soundless = await (await fetch(address)).blob();
  // The later `start` and `end` override the defaults in `record`. With nothing to mix in, the
  // result should be as loud as the replacing music.
  const mixed = await record({ bgm: { preset: 'cute-pop', mode: 'mix', volume: 0.5 }, start: 0, end: 2 }, soundless);
  expect(Math.abs(mixed - replaced)).toBeLessThan(2);
});
