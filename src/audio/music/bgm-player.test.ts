/*
 * Checks the preview player, the looping controller and the store of imported tracks against real
 * Web Audio nodes. Two spies on the audio prototypes keep a page-wide record of which sources
 * sound, so a test can see overlaps that the player itself doesn't report. The controller is
 * checked by its samples: a second of music is rendered offline and compared with the loop it came
 * from. The spies and counters are set anew for each test, because the tests share one page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BgmSettings, BgmTrackId } from '../../model/sound';
import type { BgmController } from '../../render/recording/recording-sound';
import { createBgmController, createBgmPreviewPlayer } from './bgm-player';
import { decodeMusic, deleteCustomBgm, listCustomBgm, saveCustomBgm } from './bgm-store';
import { synthesizePresetBuffer } from './bgm-synth';

const track = (preset: BgmTrackId, volume = 0.5): BgmSettings => ({ preset, mode: 'replace', volume });
const custom = (customId: string): BgmSettings => ({ preset: 'custom', customId, mode: 'mix', volume: 0.5 });

/** What sounds at this moment, in the whole page. */
const sounding = new Set<AudioScheduledSourceNode>();
/**
 * The most sources that sounded at once. The size of the set at the end would miss two tracks that
 * overlapped only for a moment.
 */
let most = 0;

beforeEach(() => {
  most = 0;
  sounding.clear();
  // The real methods are taken before the spies replace them; otherwise the replacements would
  // call themselves without end. `start` is patched on the buffer source, which has its own
  // version with an offset, and `stop` on the parent class that declares it.
  const { start } = AudioBufferSourceNode.prototype;
  const { stop } = AudioScheduledSourceNode.prototype;
  vi.spyOn(AudioBufferSourceNode.prototype, 'start').mockImplementation(function (this: AudioBufferSourceNode, ...at) {
    start.apply(this, at);
    sounding.add(this);
    most = Math.max(most, sounding.size);
  });
  vi.spyOn(AudioScheduledSourceNode.prototype, 'stop').mockImplementation(function (this: AudioScheduledSourceNode) {
    stop.call(this);
    sounding.delete(this);
  });
});

afterEach(() => {
  vi.restoreAllMocks();
});

test('twenty quick taps leave one track, and closing leaves none', async () => {
  const states: boolean[] = [];
  const player = createBgmPreviewPlayer({ onStateChange: playing => states.push(playing) });
  const tracks = [track('cute-pop'), track('rank-beat'), track('warm-lofi')];
  const taps: Promise<boolean>[] = [];
  for (let tap = 0; tap < 20; tap++) {
    // The tracks take turns by three, the stops by five and play or toggle by two, so the taps
    // meet in many different combinations.
    const settings = tracks[tap % 3];
    if (tap % 5 === 4) player.stop();
    taps.push(tap % 2 ? player.toggle(settings) : player.play(settings));
    // Some taps come while a track is being made, others while one plays.
    if (tap % 7 === 6) await taps.at(-1);
  }
  const answers = await Promise.all(taps);
  // The last tap, 19, follows a stop (19 % 5 is 4) and is a toggle. Nothing plays by then, so the
  // toggle starts its track and answers true.
  expect([most, sounding.size, answers.at(-1), player.isPlaying]).toEqual([1, 1, true, true]);
  // The told states must alternate and begin with true: no start or stop is told twice in a row.
  expect(states.every((playing, index) => playing === (index % 2 === 0))).toBe(true);

  // `dispose` comes before the play is awaited, so this play is outdated and answers false instead
  // of failing.
  const late = player.play(track('hype-trap'));
  player.dispose();
  expect([await late, await player.play(tracks[0]), sounding.size, player.isPlaying]).toEqual([false, false, 0, false]);
});

test('a stop ends a track that is still loading, and its failure is no longer told', async () => {
  const player = createBgmPreviewPlayer();
  // The plays take wishes 1 and 2, and the stop makes it 3. Neither number is the latest any more,
  // so both answer false.
  const plays = [player.play(track('epic-rise')), player.play(custom('bgm-gone'))];
  player.stop();
  expect(await Promise.all(plays)).toEqual([false, false]);
  expect([most, player.isPlaying]).toEqual([0, false]);
  player.dispose();
});

const RATE = 8000;

/** The first second that `use` makes of the music, and the loop that it is made from. */
async function recordSecond(use: (controller: BgmController) => void, toMonitor = false) {
  // Two channels of 8000 frames at 8000 Hz make exactly one second.
  const graph = new OfflineAudioContext(2, RATE, RATE);
  const outputs = toMonitor ? { monitorDest: graph.destination, record: true } : { captureDest: graph.destination };
  const controller = await createBgmController(graph, track('cute-pop'), outputs);
  if (!controller) throw new Error('There is music.');
  use(controller);
  // Made on the same graph and so at the same rate; otherwise the two could not be compared sample
  // by sample.
  const loop = (await synthesizePresetBuffer(graph, 'cute-pop')).getChannelData(0);
  return { loop, heard: (await graph.startRendering()).getChannelData(0) };
}

// Each row gives a name, the second of the loop where the sound should begin, the calls, and the
// expected gain. The loop lasts 8 seconds (16 beats at 120 a minute), so an offset of 10 wraps to
// 2 and −1 wraps to 7.
test.each([
  ['from the start', 0, (music: BgmController) => music.start(), 0.5],
  ['past the end', 2, (music: BgmController) => music.start(10), 0.5],
  ['before the start', 7, (music: BgmController) => music.start(-1), 0.5],
  ['from nowhere', 0, (music: BgmController) => music.start(Number.NaN), 0.5],
  ['started anew', 3, (music: BgmController) => [music.start(1), music.start(3)], 0.5],
  ['too quiet', 0, (music: BgmController) => [music.setVolume(0), music.start()], 0.02],
  ['too loud', 0, (music: BgmController) => [music.setVolume(7), music.start()], 1],
  ['at no level', 0, (music: BgmController) => [music.setVolume(Number.NaN), music.start()], 0.5],
  ['muted while recorded', 0, (music: BgmController) => [music.setMuted(true), music.start()], 0.5],
  ['stopped', 0, (music: BgmController) => [music.start(), music.stop()], 0],
])('music %s', async (_name, second, use, level) => {
  const { loop, heard } = await recordSecond(use);
  for (const at of [100, 1000, 5000]) expect(heard[at]).toBeCloseTo((loop[second * RATE + at] ?? 0) * level, 4);
});

test('a recording is not heard while it is made', async () => {
  // Even an explicit unmute must leave the monitor at zero while `record` is set.
  const { heard } = await recordSecond(music => [music.setMuted(false), music.start()], true);
  expect(heard.every(sample => sample === 0)).toBe(true);
});

test('an imported track plays until it is deleted, and what is no music gets its sentence', async () => {
  const mp3 = await (await fetch(new URL('./bgm-tone.mp3', import.meta.url))).blob();
  const { id, name } = await saveCustomBgm(mp3, '노래.final.mp3');
  expect(name).toBe('노래.final');
  const nameless = await saveCustomBgm(mp3, '.mp3');
  expect((await listCustomBgm()).map(track => track.name)).toEqual(expect.arrayContaining(['노래.final', '내 음악']));
  expect(await listCustomBgm(1)).toHaveLength(1);

  const player = createBgmPreviewPlayer();
  expect(await player.play(custom(id))).toBe(true);
  // Only the next decoding fails. The track that was playing is silenced before the new one loads,
  // so nothing sounds after the failure.
  vi.spyOn(BaseAudioContext.prototype, 'decodeAudioData').mockRejectedValueOnce(new Error('EncodingError'));
  await expect(player.play(custom(nameless.id))).rejects.toThrow('이 음악 파일 형식을 읽지 못했어요.');
  expect([player.isPlaying, sounding.size]).toEqual([false, 0]);
  expect([await deleteCustomBgm(id), await deleteCustomBgm(nameless.id), await deleteCustomBgm('')]).toEqual([
    true,
    true,
    false,
  ]);
  await expect(player.play(custom(id))).rejects.toThrow('선택한 내 음악 파일을 찾지 못했어요.');
  player.dispose();

  await expect(saveCustomBgm(new Blob(['no music']), 'broken.mp3')).rejects.toThrow(
    '이 음악 파일 형식을 읽지 못했어요.',
  );
  // Both imports are deleted by now, so an empty list also shows that the refused file was not
  // kept.
  expect(await listCustomBgm()).toEqual([]);
  await expect(saveCustomBgm(new Blob([]))).rejects.toThrow('음악 파일을 선택해주세요.');
  // One byte more than 50 × 1024² is already too much.
  await expect(saveCustomBgm(new Blob([new Uint8Array(50 * 1024 ** 2 + 1)]))).rejects.toThrow('50MB 이하');
});

test('of a long track only the part is decoded that a short can play', async () => {
  const rate = 8000;
  const secondsOf = async (seconds: number) => {
    // Builds a silent WAV file by hand: 44 bytes of header, then 16-bit mono samples, which take 2
    // bytes each.
    const header = new DataView(new ArrayBuffer(44));
    const words = { 0: 'RIFF', 8: 'WAVE', 12: 'fmt ', 36: 'data' };
    for (const [at, word] of Object.entries(words)) {
      for (const [index, letter] of [...word].entries()) header.setUint8(Number(at) + index, letter.charCodeAt(0));
    }
    const bytes = 2 * rate * seconds;
    for (const [at, value] of [
      [4, 36 + bytes],
      [16, 16],
      [24, rate],
      [28, 2 * rate],
      [40, bytes],
    ] as const) {
      // WAV numbers are little-endian, while a DataView writes big-endian unless told otherwise.
      header.setUint32(at, value, true);
    }
    for (const [at, value] of [
      [20, 1],
      [22, 1],
      [32, 2],
      [34, 16],
    ] as const)
      header.setUint16(at, value, true);
    const music = new Blob([header, new Uint8Array(bytes)], { type: 'audio/wav' });
    return (await decodeMusic(new OfflineAudioContext(1, 1, rate), music)).duration;
  };
  // 280 seconds pass whole, while 900 are cut to within half a second of 300.
  expect([await secondsOf(280), await secondsOf(900)]).toEqual([280, expect.closeTo(300, 0)]);
});
