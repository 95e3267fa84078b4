/*
 * Records short rankings in a browser and judges the player by what comes out: the finished file
 * is decoded again, and its colours and tones are compared with the timeline, segment by segment.
 * Spies on the audio graph and on drawing catch what the file can't tell, such as whether the
 * speaker stayed silent.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { seekPlayer } from '../../render/recording/source-player';
import { drawnFrames } from '../../render/recording/testing';
import { frameSurface } from '../draw/frame';
import { editScene, rankingOf, rowOf } from '../model/testing';
import { rankingTimeline } from '../model/timeline-data';
import { createRankingPlayer } from './player';
import { colorOf, loadClip, sceneOf, videoOf } from './testing';

/** The strength of a tone in the fifth of a second around `time`. */
function toneAt(sound: AudioBuffer, time: number, hertz: number): number {
  // `time` must be at least 0.1, since `subarray` counts a negative start from the end.
  const samples = sound.getChannelData(0).subarray((time - 0.1) * sound.sampleRate, (time + 0.1) * sound.sampleRate);
  const sum = (wave: (angle: number) => number) =>
    samples.reduce((total, level, index) => total + level * wave((2 * Math.PI * hertz * index) / sound.sampleRate), 0);
  // Joining the sine and cosine sums makes the phase irrelevant, and the factor gives an
  // amplitude: a pure tone of 0.5 yields 0.5. The window holds 60 whole waves of 300 Hz or 140 of
  // 700 Hz, so neither tone leaks into the other's reading.
  return (2 * Math.hypot(sum(Math.sin), sum(Math.cos))) / samples.length;
}

test('five scenes of two sources are in the file as the timeline says, unheard', async () => {
  const project = rankingOf(
    ['red', 'blue', 'blue', 'red', 'blue'].map((clip, index) => sceneOf(clip, index, index === 3 ? 3 : 0.8)),
    {
      rankCards: { enabled: true, placement: 'before', duration: 0.8 },
      bgm: { preset: 'midnight-ambient', mode: 'mix', volume: 0.3 },
    },
  );
  // The cuts turn three seconds into two pieces of 0.8, so five cards (4.0), four short scenes
  // (3.2) and this one (1.6) last 8.8 seconds.
  editScene(project, 4, { cuts: [3, 5].map(start => ({ start, end: start + 0.8 })) });
  const screen = document.createElement('canvas');
  const player = createRankingPlayer(screen, loadClip);
  const connect = vi.spyOn(AudioNode.prototype, 'connect');
  onTestFinished(() => {
    player.dispose();
    connect.mockRestore();
  });
  const toSpeaker = () =>
    (connect.mock.contexts as GainNode[]).filter(
      (_, call) => connect.mock.calls[call]?.[0] instanceof AudioDestinationNode,
    );
  const heard = new Set<number>();
  const { blob, duration } = await player.play(project, {
    record: true,
    onProgress() {
      for (const { gain } of toSpeaker()) heard.add(gain.value);
      // A still that is asked for meanwhile disturbs nothing.
      player.still(project, rowOf(project, 1));
    },
  });
  // One zero also proves that a connection to the speaker was found and sampled; an empty set
  // would fail.
  expect([...heard]).toEqual([0]);
  expect(duration).toBeCloseTo(8.8);

  const file = await videoOf(blob);
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await blob.arrayBuffer());
  expect([file.videoWidth, file.videoHeight]).toEqual([720, 1280]);
  expect(Math.abs(file.duration - duration)).toBeLessThan(0.4);
  for (const { kind, row, offset } of rankingTimeline(project)) {
    // Segments last at least 0.8, so the tone's window, 0.35 to 0.55 into one, stays clear of its
    // neighbours.
    const middle = offset + 0.45;
    await seekPlayer(file, middle, new AbortController().signal);
    frameSurface(screen).drawImage(file, 0, 0);
    const sourceTone = toneAt(sound, middle, row.sourceId === 'red' ? 300 : 700);
    expect([offset, colorOf(screen), sourceTone > 0.06]).toEqual([
      offset,
      kind === 'card' ? 'dark' : row.sourceId,
      kind === 'scene',
    ]);
    // Cards have no source tone, so there this tenth of a second passes only through the music.
    const samples = sound.getChannelData(0).subarray(48_000 * middle, 48_000 * middle + 4800);
    expect(Math.max(...samples)).toBeGreaterThan(0.001);
  }
});

test('no scene shows a frame from after its end', async () => {
  const scenes = Array.from({ length: 9 }, (_, index) => sceneOf('red', 0.8 * index, 0.3 + 0.017 * index));
  const player = createRankingPlayer(document.createElement('canvas'), loadClip);
  onTestFinished(() => {
    player.dispose();
    vi.restoreAllMocks();
  });
  const drawn = drawnFrames();
  await player.play(rankingOf(scenes, { rankCards: { enabled: false } }), { record: true });
  // The gaps between scenes give a late frame away: the first scene ends at 0.3 and the second
  // begins at 0.8, so a frame at 0.35 belongs to neither.
  const late = drawn.filter(time => !scenes.some(({ start = 0, end = 0 }) => time > start - 0.1 && time < end));
  expect(drawn.length).toBeGreaterThan(45);
  // On a busy machine a player may go on between the look at its time and the drawing.
  expect(late.length).toBeLessThanOrEqual(1);
});

test('without a sound output, scenes without sound are recorded, and no others', async () => {
  const film = await (await fetch(new URL('../../render/recording/test-sources/no-sound.mp4', import.meta.url))).blob();
  const load = async (id: string) => (id === 'silent' ? film : loadClip(id));
  const player = createRankingPlayer(document.createElement('canvas'), load);
  // After this error the player asks whether the scenes have sound, unless there is music. The
  // silent pair is therefore recorded, while music or a single scene with a tone lets the error
  // through.
  const resume = vi.spyOn(AudioContext.prototype, 'resume').mockRejectedValue(new Error('no output'));
  onTestFinished(() => {
    player.dispose();
    resume.mockRestore();
  });
  const scene = { ...sceneOf('silent', 0.2, 0.5), duration: 2 };
  const project = rankingOf([scene, scene]);
  const { blob } = await player.play(project, { record: true });
  expect((await videoOf(blob)).videoWidth).toBe(720);
  const withMusic = rankingOf([scene, scene], { bgm: { preset: 'cute-pop', mode: 'mix', volume: 1 } });
  await expect(player.play(withMusic, { record: true })).rejects.toThrow('no output');
  const withTone = rankingOf([scene, sceneOf('red', 1, 0.5)]);
  await expect(player.play(withTone, { record: true })).rejects.toThrow('no output');
});
