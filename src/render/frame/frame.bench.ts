/*
 * Measures how long composing one frame of a short takes beside drawing its video alone. Both are
 * timed in turn on surfaces of their own, from the same playing video, and the medians are
 * reported against the time between two frames. The fonts have to be loaded and the video playing
 * before the first round.
 */
import { test } from 'vitest';
import '../../shared/fonts.css';
import { captionVisualAtTime } from '../../language/captions';
import type { Project } from '../../model/project';
import { figure } from '../../shared/bench';
import { addHiddenPlayer, removePlayer } from '../recording/source-player';
import { ensureTextFonts } from '../text/text-settings';
import { composeFrame } from './layout-renderer';

/** Milliseconds between two frames of a recording. */
const FRAME_MS = 1000 / 30;

const short: Project = {
  ...{ id: 'short', kind: 'sample', title: '쇼츠', createdAt: 0, updatedAt: 0 },
  ...{ start: 0, end: 29, style: 'layout-dark', ratio: '9:16', fit: 'cover', caption: '', clockMode: 'center' },
  ...{ autoSubtitles: true, captionEmphasis: 'spoken', showSegmentLevel: true },
  subtitleCues: [{ start: 0, end: 29, text: '면수를 한 국자 남겨 두었다가 마지막에 버터와 함께 넣어요' }],
  blurBoxes: [
    { x: 0.1, y: 0.1, w: 0.3, h: 0.15 },
    { x: 0.5, y: 0.6, w: 0.4, h: 0.2 },
  ],
};

/**
 * Sorts the given list in place. Of the 60 times it takes index 30, the upper of the two middle
 * ones; an empty list gives 0.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

test('a frame of a short, beside its video alone', async () => {
  const player = addHiddenPlayer();
  player.src = '/assets/sample.mp4';
  await player.play();
  await ensureTextFonts(short);
  const surfaceOf = () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 });
    return canvas.getContext('2d', { alpha: false }) as CanvasRenderingContext2D;
  };
  const [whole, bare] = [surfaceOf(), surfaceOf()];
  const times = { whole: [] as number[], bare: [] as number[] };
  const measure = async (list: number[], draw: () => void) => {
    // A new frame of the video each time, as in a recording.
    for (let wait = 0; wait < 2; wait++) await new Promise(requestAnimationFrame);
    // The wait for new frames lies before the clock starts, so only `draw` is counted.
    const start = performance.now();
    draw();
    list.push(performance.now() - start);
  };
  // Taking turns exposes both lists to the same conditions. The rounds wait for 240 animation
  // frames, about four seconds at 60 a second.
  for (let round = 0; round < 60; round++) {
    await measure(times.bare, () => bare.drawImage(player, 22, 435, 677, 381));
    await measure(times.whole, () => {
      // Read once, so that the captions and the frame are composed for the same moment.
      const time = player.currentTime;
      composeFrame(whole, { view: captionVisualAtTime(short, time), picture: player, time });
    });
  }
  removePlayer(player);
  const bareTime = median(times.bare);
  // The difference leaves what is drawn on top of the video.
  figure('Captions, emphasis, clock and two blur boxes of a frame', median(times.whole) - bareTime, FRAME_MS);
  figure('Its video alone', bareTime, FRAME_MS);
}, 60_000);
