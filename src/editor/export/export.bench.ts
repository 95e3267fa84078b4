/*
 * Measures how many frames an export keeps, as a percentage of a bare canvas recorded for the same
 * three seconds. It logs the figure and sets no limit, so a low one fails nothing.
 */
import { test, vi } from 'vitest';
import { framesOf, recordBareCanvas } from '../../render/recording/testing';
import { testEditor } from '../testing';
import { exporting } from './export';

const SECONDS = 3;

test('frames of an exported short', async () => {
  const video = Object.assign(document.createElement('video'), { src: '/assets/sample.mp4' });
  const editor = testEditor({ start: 1, end: 1 + SECONDS, headline: '종이배의 여행' }, { video });
  // The real export replaces the test editor's own calls; showExportResult stays a mock, from
  // which the blob is read.
  Object.assign(editor, exporting(editor));
  editor.dialog.append(video);
  editor.dialog.showModal();
  await new Promise(resolve => video.addEventListener('loadeddata', resolve));
  await editor.exportVideo();
  const exported = await framesOf(vi.mocked(editor.showExportResult).mock.lastCall?.[0].blob);
  const bare = await framesOf(await recordBareCanvas(SECONDS));
  console.log(
    `Frames of an exported short: ${Math.round((100 * exported) / bare)}% of a bare canvas (${exported} of ${bare})`,
  );
}, 60_000);
