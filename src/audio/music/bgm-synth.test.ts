/*
 * Checks the built-in music loops from three sides: the written recipes are well formed, the
 * finished buffer is shared and repeatable to the bit, and a band carries a long note round the
 * seam. The second test goes through the worker, while the others use the recipes and the band
 * directly.
 */
import { expect, test } from 'vitest';
import { createBand } from './bgm-instruments';
import { BGM_RECIPES } from './bgm-recipes';
import { synthesizePresetBuffer } from './bgm-synth';

const graph = new OfflineAudioContext(2, 1, 8000);

test('a recipe has four whole bars of notes that exist', () => {
  for (const [track, { chords, bass, melody }] of Object.entries(BGM_RECIPES)) {
    const [chordBars = [], bassBars = [], tune = []] = [chords, bass, melody].map(line =>
      line.split(' | ').map(bar => bar.split(' ')),
    );
    expect([chordBars.length, bassBars.length, ...tune.map(bar => bar.length)], track).toEqual([4, 4, 8, 8, 8, 8]);
    expect(`${chords} | ${bass} | ${melody}`, track).toMatch(/^((\d\d|-|\|)( |$))+$/);
  }
});

test('a track is made once, and is the same on every machine', async () => {
  const made = synthesizePresetBuffer(graph, 'sunday-cafe');
  expect(synthesizePresetBuffer(graph, 'sunday-cafe')).toBe(made);
  const buffer = await made;
  // 60 / 92 * 16 seconds at 8000 samples a second make 83,478.26, so the loop has 83478 samples.
  expect(buffer.length).toBe(Math.round((60 / 92) * 16 * 8000));
  const digest = await crypto.subtle.digest('SHA-256', buffer.getChannelData(0));
  expect(new Uint8Array(digest.slice(0, 6)).join(' ')).toBe('40 122 196 85 242 136');
});

test('a note that outlasts the loop goes on at its start', () => {
  const { left, note } = createBand(1000, 1000);
  // The note runs from sample 900 to 1400 of a loop of 1000, so its last 400 samples must land on
  // 0 to 399.
  note({ time: 0.9, seconds: 0.5, midi: 45, level: 1, timbre: 'sine' });
  const loudest = (from: number, to: number) => Math.max(...left.slice(from, to).map(Math.abs));
  expect(loudest(0, 100)).toBeGreaterThan(0.1);
  expect(loudest(400, 900)).toBe(0);
  expect(Math.abs((left[0] ?? 0) - (left[999] ?? 0))).toBeLessThan(0.5);
});
