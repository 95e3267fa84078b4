/*
 * Measures how long the batch panel takes to make, repaint, store and open jobs, and reports the
 * times through `figure`. The first test runs a real batch and then repaints its finished panel;
 * the second works with stored jobs whose transcripts are long.
 */
import { expect, test, vi } from 'vitest';
import type { TranscriptSegment } from '../model/transcript';
import { figure, millisecondsOf, timeOf } from '../shared/bench';
import type { PanelState } from './core/state';
import { changeBatch } from './job/batch-store';
import { listenToPanel } from './panel/actions';
import { openPanel, panel, range, sampleVideo, storedJob } from './testing';

// The panel's record is seen only by the modules that it is handed to.
vi.mock('./panel/actions', { spy: true });

/** A line of eight timed words every four seconds. */
function talk(hours: number): TranscriptSegment[] {
  // 900 lines of four seconds make one hour.
  return Array.from({ length: 900 * hours }, (_, line) => {
    const start = 4 * line;
    // Each word lasts half a second and takes three characters and a space, so the third one has
    // offset 8.
    const words = Array.from({ length: 8 }, (_, at) => ({
      start: start + at / 2,
      end: start + (at + 1) / 2,
      text: '이야기',
      offset: 4 * at,
    }));
    return { start, end: start + 4, text: words.map(({ text }) => text).join(' '), words, timing: 'word' };
  });
}

test('ten shorts of three seconds', { timeout: 120_000 }, async () => {
  const manualClips = Array.from({ length: 10 }, (_, index) => range(2 * index, 2 * index + 3));
  const source = await sampleVideo();
  const time = await timeOf(() => openPanel({ source, manualClips, autoCreate: true }).started);
  expect(panel().textContent).toContain('10 / 10개 완성');
  figure('ten clips of 3 s, first to last saved', time, 45_000);

  // The spy keeps the real function working and records its arguments, the first of which is the
  // panel's state.
  const state: PanelState | undefined = vi.mocked(listenToPanel).mock.lastCall?.[0];
  const clip = state?.batch?.clips[9];
  if (!state || !clip) throw new Error('The panel has no job.');
  const current = { clipId: clip.id, progress: 0 };
  // Moves the progress before each paint, so that no repaint shows the same value as the one
  // before.
  const advancing = (paint: () => void) => () => {
    current.progress = (current.progress + 0.01) % 1;
    paint();
  };
  state.current = current;
  clip.status = 'rendering';
  figure('repainting ten cards', millisecondsOf(advancing(state.render)), 33);
  figure('one progress report', millisecondsOf(advancing(state.updateProgress)), 1);
});

test('long transcripts', async () => {
  const transcript = talk(1);
  const job = await storedJob([{}], { transcript });
  const longJob = { ...job, transcript: talk(6) };
  figure('storing a job with 1 h of timed words', await timeOf(() => changeBatch(job.id, () => ({ ...job }))), 50);
  figure('storing a job with 6 h of timed words', await timeOf(() => changeBatch(job.id, () => longJob)), 400);
  // Puts the one-hour transcript back, so that the last measurement has only jobs of an hour.
  await changeBatch(job.id, () => job);
  // Starts at 1 because the job above is the first of the 30.
  for (let count = 1; count < 30; count++) await storedJob([{}, {}, {}], { transcript });
  figure('opening the panel beside 30 jobs of an hour', await timeOf(() => openPanel({}).started), 600);
});
