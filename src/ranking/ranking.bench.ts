/*
 * Times how rankings are drawn, recorded, edited and looked up, and passes the measured figures to
 * `figure` together with what each may take. The first test draws single frames of a two-row
 * ranking, the second plays and records a longer one on the same canvas, and the third works on
 * project data and the store alone. Setup such as fonts, video and stored outputs is awaited
 * before a clock starts, so that it doesn't count.
 */
import { test } from 'vitest';
import { framesOf, recordBareCanvas } from '../render/recording/testing';
import { figure, millisecondsOf, SCREEN_FRAME_MS } from '../shared/bench';
import { drawRankCard } from './draw/card';
import { frameSurface } from './draw/frame';
import { drawRankingFrame } from './draw/scene';
import { createRankingHistory, recordRankingEdit } from './model/history-data';
import type { RankingProject } from './model/project-data';
import { outputOf, rankingOf, rowOf } from './model/testing';
import { loadSceneFonts } from './player/fonts';
import { createRankingPlayer } from './player/player';
import { loadClip, sceneOf, videoOf } from './player/testing';
import { rankingRecordOutput, rankingSavedMediaIds } from './store/ranking-store';

const canvas = document.createElement('canvas');

/** Ten rows of speech: about 70 kB. */
function largeRanking(): RankingProject {
  const spokenCues = Array.from({ length: 110 }, (_, start) => ({
    start,
    end: start + 1,
    text: 'Ten words or so that somebody says',
  }));
  // The inner clone gives each row cues of its own. The outer one alone would not, since
  // structuredClone keeps references that are shared within one value.
  return structuredClone(rankingOf(Array.from({ length: 10 }, () => ({ spokenCues: structuredClone(spokenCues) }))));
}

test('frames of a ranking', async () => {
  const video = await videoOf(await (await fetch('/assets/sample.mp4')).blob(), 3);
  const project = rankingOf([
    { label: '처음 온 손님이 십 년 단골이 된 작은 빵집', note: '반죽을 하루 더 재웠어요' },
    {},
  ]);
  const row = rowOf(project, 1);
  await loadSceneFonts(project, []);
  const measure = (name: string, allowed: number, draw: () => void) => {
    const drawn = () => {
      draw();
      // A canvas only notes what it is told, until a pixel is asked for.
      frameSurface(canvas).getImageData(0, 0, 1, 1);
    };
    figure(name, millisecondsOf(drawn), allowed);
  };
  // Lays the changed fields over a copy, so that one measurement leaves the project as it was for
  // the next.
  const scene = (more: Partial<RankingProject>) => () =>
    drawRankingFrame(canvas, { ...project, ...more }, row, video, 0.5);
  // Two boxes that don't overlap: they span 0.1 to 0.25 and 0.6 to 0.75 in height.
  const blurBoxes = [0.1, 0.6].map(y => ({ x: 0.3, y, w: 0.3, h: 0.15 }));
  measure('A rank card', SCREEN_FRAME_MS / 2, () => drawRankCard(canvas, project, row, 0.5));
  measure('A video-centred scene', SCREEN_FRAME_MS / 2, scene({}));
  measure('A scene in the card layout', SCREEN_FRAME_MS / 2, scene({ sceneLayout: 'card' }));
  measure('A scene with backdrop and two blur boxes', SCREEN_FRAME_MS, scene({ textMask: 'blur-crop', blurBoxes }));
}, 60_000);

test('a recorded ranking of ten scenes and ten cards', async () => {
  const scenes = Array.from({ length: 10 }, (_, index) => sceneOf(index % 2 ? 'red' : 'blue', index / 2, 0.7));
  const project = rankingOf(scenes, { rankCards: { enabled: true, placement: 'before', duration: 0.5 } });
  const player = createRankingPlayer(canvas, loadClip);
  const { blob, duration } = await player.play(project, { record: true });
  player.dispose();
  // In seconds, whichever of the two is longer; the figure below turns it into milliseconds.
  const missed = Math.abs((await videoOf(blob)).duration - duration);
  figure('Length of a recorded ranking beside its plan', 1000 * missed, 150);
  // The bare canvas is recorded for the same duration, and serves as the yardstick for what this
  // machine can record at all. The share is only printed and has no limit.
  const [frames = 0, bare = 0] = await Promise.all([blob, await recordBareCanvas(duration)].map(framesOf));
  console.log(
    `Frames of a recorded ranking: ${Math.round((100 * frames) / bare)}% of a bare canvas (${frames} of ${bare})`,
  );
}, 120_000);

test('history and store of large rankings', async () => {
  const project = largeRanking();
  let history = createRankingHistory(project);
  const edit = () => {
    // One more syllable makes each measured edit differ from the one before.
    project.title += '가';
    history = recordRankingEdit(history, project);
  };
  figure('An edit of a 70 kB ranking with 30 undo steps', millisecondsOf(edit), SCREEN_FRAME_MS);
  for (let id = 1; id <= 200; id++) await rankingRecordOutput(outputOf(project, String(id)));
  // The clock starts after the 200 outputs are written, so only the lookup is timed.
  const start = performance.now();
  await rankingSavedMediaIds();
  figure('The saved ids of 200 ranking videos', performance.now() - start, 1000);
}, 60_000);
