import { test, vi } from 'vitest';
import {
  captureSurface,
  createFileRecorder,
  recordingSize,
  recordingType,
} from '../../render/recording/recording-recipe';
import { testEditor } from '../testing';
import { exporting } from './export';

const SECONDS = 3;

async function framesOf(file: Blob | undefined): Promise<number> {
  if (!file) return 0;
  const player = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(file) });
  await player.play();
  await new Promise(resolve => player.addEventListener('ended', resolve));
  return player.getVideoPlaybackQuality().totalVideoFrames;
}

/** A surface that only changes its colour: as many frames as this machine can record. */
async function recordBareCanvas(): Promise<Blob | undefined> {
  const canvas = Object.assign(document.createElement('canvas'), recordingSize('9:16'));
  const surface = canvas.getContext('2d', { alpha: false });
  const { stream, requestFrame } = captureSurface(canvas);
  const { recorder, start, file } = createFileRecorder(stream, recordingType() ?? '');
  const stopped = new Promise(resolve => recorder.addEventListener('stop', resolve));
  start();
  const begin = performance.now();
  for (let drawn = -1, now = 0; now < SECONDS; now = (performance.now() - begin) / 1000) {
    const frame = Math.floor(30 * now);
    if (surface && frame !== drawn) {
      surface.fillStyle = `hsl(${12 * frame} 50% 50%)`;
      surface.fillRect(0, 0, canvas.width, canvas.height);
      requestFrame();
    }
    drawn = frame;
    await new Promise(requestAnimationFrame);
  }
  recorder.stop();
  await stopped;
  return file();
}

test('frames of an exported short', async () => {
  const video = Object.assign(document.createElement('video'), { src: '/assets/sample.mp4' });
  const editor = testEditor({ start: 1, end: 1 + SECONDS, headline: '종이배의 여행' }, { video });
  Object.assign(editor, exporting(editor));
  editor.dialog.append(video);
  editor.dialog.showModal();
  await new Promise(resolve => video.addEventListener('loadeddata', resolve));
  await editor.exportVideo();
  const exported = await framesOf(vi.mocked(editor.showExportResult).mock.lastCall?.[0].blob);
  const bare = await framesOf(await recordBareCanvas());
  console.log(
    `Frames of an exported short: ${Math.round((100 * exported) / bare)}% of a bare canvas (${exported} of ${bare})`,
  );
}, 60_000);
