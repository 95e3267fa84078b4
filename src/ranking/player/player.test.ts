/*
 * Runs previews, stills, card loops and failing recordings on one shared canvas, and checks how a
 * run ends and what it leaves to the next. Each test calls `open` before it uses the player, which
 * sets the shared `player` and empties `frames`; the player's callback then fills that list for
 * the assertions. `afterEach` disposes the player and restores the spies, so no run reaches into
 * the next test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { isAbort } from '../../shared/abort';
import { RANKING_MIN_MESSAGE } from '../model/summary-data';
import { rankingOf, rowOf, translate } from '../model/testing';
import { createRankingPlayer, type RankingFrame, type RankingPlayer } from './player';
import { colorOf, loadClip, sceneOf } from './testing';

const canvas = document.createElement('canvas');
const rankCards = { enabled: true, placement: 'before', duration: 0.3 } as const;
/**
 * The lowest rank plays first, so the 1.2 seconds are: blue's card to 0.3, its scene to 0.6, red's
 * card to 0.9 and its scene to the end.
 */
const ranking = () => rankingOf([sceneOf('red', 1, 0.3), sceneOf('blue', 2, 0.3)], { rankCards });
const files: Record<string, Blob> = { empty: new Blob(), damaged: new Blob(['no video']) };
let player: RankingPlayer;
let frames: RankingFrame[];

function open() {
  const load = vi.fn(async (id: string) => files[id] ?? loadClip(id));
  frames = [];
  player = createRankingPlayer(canvas, load, frame => frames.push(frame));
  return load;
}

afterEach(() => {
  player.dispose();
  vi.restoreAllMocks();
});

test('a preview begins in the middle, starts its music once, and leaves nothing behind', async () => {
  const made = vi.spyOn(URL, 'createObjectURL');
  const revoked = vi.spyOn(URL, 'revokeObjectURL');
  const closed = vi.spyOn(AudioContext.prototype, 'close');
  const started = vi.spyOn(AudioBufferSourceNode.prototype, 'start');
  const load = open();
  await player.play({ ...ranking(), bgm: { preset: 'cute-pop', mode: 'mix', volume: 0.3 } }, { startTime: 0.75 });
  expect(frames[0]).toMatchObject({ kind: 'card', row: { rank: 1 } });
  expect(frames[0]?.time).toBeGreaterThanOrEqual(0.75);
  expect(frames.at(-1)).toMatchObject({ kind: 'scene', time: expect.closeTo(1.2) });
  expect(started.mock.calls).toEqual([[0, expect.closeTo(0.75)]]);
  // Blue's scene is over at 0.6, before this preview begins, so its source is not even loaded.
  expect(load.mock.calls).toEqual([['red']]);
  player.dispose();
  expect(document.querySelector('video')).toBeNull();
  expect(closed).toHaveBeenCalledOnce();
  expect(revoked.mock.calls.flat()).toEqual(made.mock.results.map(({ value }) => value));
  await expect(player.play(ranking())).rejects.toSatisfy(isAbort);
});

test('a scene that is previewed alone looks as in the finished video', async () => {
  open();
  const project = translate(ranking());
  const fillText = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  await player.play(project, { rowId: rowOf(project, 1).id });
  expect([...new Set(frames.map(({ kind, row }) => `${kind} ${row.rank}`))]).toEqual(['scene 1']);
  // Times stay those of the finished video, where this scene runs from 0.9 to 1.2, although it
  // plays alone.
  expect([frames[0]?.time, frames.at(-1)?.time]).toEqual([expect.closeTo(0.9, 1), expect.closeTo(1.2)]);
  expect(fillText.mock.calls.map(([text]) => text)).toContain('Text of rows.0.label');
});

test('twenty stills across sources end on the last', async () => {
  open();
  const project = ranking();
  const stills = [];
  for (let index = 0; index < 20; index++) {
    stills.push(player.still(project, rowOf(project, 1 + (index % 2)), index / 4));
    // Two calls in three wait for a frame, so some stills are replaced at once and others later.
    // The last, index 19, asks for row 2 at 19 / 4 = 4.75.
    if (index % 3) await new Promise(requestAnimationFrame);
  }
  await Promise.all(stills);
  expect([colorOf(canvas), document.querySelector('video')?.currentTime]).toEqual(['blue', 4.75]);
});

test('a run that is stopped leaves its successor alone', async () => {
  open();
  const project = ranking();
  const looping = player.playCard(project, rowOf(project, 1), { startTime: 0.29, loop: true }).catch(isAbort);
  // The card's offset is 0.6 and the loop starts 0.29 into it, at 0.89, so a time below 0.8 proves
  // that it has wrapped around.
  await expect.poll(() => frames.some(({ time }) => time < 0.8)).toBe(true);
  const first = player.play(rankingOf([sceneOf('red', 0, 8)])).catch(isAbort);
  await expect.poll(() => frames.at(-1)?.total).toBe(9.5);
  await player.play(project);
  expect([await looping, await first, frames.at(-1)?.time]).toEqual([true, true, expect.closeTo(1.2)]);
});

test('every failure has its sentence, and the player works afterwards', async () => {
  open();
  // The added scene has rank 2 and plays first, so its failure comes before the red scene's turn.
  const withFirst = (scene: ReturnType<typeof sceneOf>) => rankingOf([sceneOf('red', 1, 0.3), scene], { rankCards });
  const unreadable = '원본 영상을 읽지 못했어요. 다시 연결해주세요.';
  const failures = [
    [rankingOf([sceneOf('red', 1, 1)]), RANKING_MIN_MESSAGE],
    [{ ...ranking(), outputLanguage: 'en' }, '번역한 뒤 제작해주세요.'],
    [withFirst(sceneOf('empty', 0, 1)), '2위 원본을 다시 연결해주세요.'],
    [withFirst(sceneOf('damaged', 0, 1)), unreadable],
    [withFirst({ ...sceneOf('red', 7.8, 4), duration: 12 }), unreadable],
    [
      { ...ranking(), bgm: { preset: 'custom', customId: 'gone', mode: 'mix', volume: 1 } },
      '음악 파일을 다시 선택해주세요.',
    ],
  ] as const;
  // These runs must record: a preview accepts a single scene and skips the translation check at
  // the start of `play`.
  for (const [project, sentence] of failures) {
    await expect(player.play(project, { record: true })).rejects.toThrow(sentence);
  }
  const fonts = vi.spyOn(document.fonts, 'load').mockRejectedValue(new Error('offline'));
  await expect(player.play(ranking())).rejects.toThrow('순위 화면 글꼴을 불러오지 못했어요.');
  fonts.mockRestore();

  const starts = vi.spyOn(MediaRecorder.prototype, 'start');
  const fill = () => (starts.mock.contexts[0] as MediaRecorder).dispatchEvent(new Event('error'));
  await expect(player.play(ranking(), { record: true, onProgress: fill })).rejects.toThrow(
    '영상 만들기를 다시 시도해주세요.',
  );
  // The mock serves two checks: the event ends a recording that runs, and the next `play` is
  // refused before it begins. Without the restore below, the last run would be refused too.
  const hidden = vi.spyOn(document, 'hidden', 'get');
  const hide = () => {
    hidden.mockReturnValue(true);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  await expect(player.play(ranking(), { record: true, onProgress: hide })).rejects.toThrow('앱이 화면에서 사라져');
  await expect(player.play(ranking())).rejects.toThrow('앱을 화면에 열어주세요.');
  hidden.mockRestore();

  // Second 1 lies in the red scene, so the canvas must end on red if the player still loads and
  // draws.
  await player.play(ranking(), { startTime: 1 });
  expect([colorOf(canvas), player.rendering]).toEqual(['red', false]);
});
