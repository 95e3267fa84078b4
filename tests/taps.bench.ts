import type { Page } from 'playwright';
import { test } from 'vitest';
import { figure } from '../src/shared/bench';
import { newVisitor, openStudio, pickVideo } from './app';

// How long the editor takes from a tap to the next paint, by the browser's own Event Timing.

const card = (index: number, control: string) => `.rec-card:nth-of-type(${index}) ${control}`;
const tab = (id: string) => `.editor-tabs [data-tab="${id}"]`;

const taps = [
  card(2, '.rec-play'),
  '[data-edit="stop-trim-preview"]',
  card(1, '[data-rec-check]'),
  card(1, '[data-rec-check]'),
  card(2, '[data-rec-toggle-copy]'),
  card(2, '[data-rec-toggle-transcript]'),
  card(2, '[data-rec-toggle-transcript]'),
  '[data-rec-kind="music"]',
  '[data-rec-kind="talk"]',
  '[data-rec-count="5"]',
  '[data-rec-count="3"]',
  '[data-trim-step="end:1"]',
  '[data-trim-step="start:1"]',
  '[data-trim="undo"]',
  '[data-trim="redo"]',
  '[data-trim="add-range"]',
  '[data-trim="remove-range"]',
  '[data-trim="restore-range"]',
  '.playback-row [data-edit="play"]',
  '.playback-row [data-edit="play"]',
  '.playback-row [data-seek-step="1"]',
  '[data-edit="toggle-trim-template"]',
  '[data-edit="toggle-trim-template"]',
  '.stage-buttons [data-edit="add-blur-box"]',
  '.video-blur-dock [data-blur-step="w+"]',
  '.video-blur-dock [data-remove-blur]',
  tab('caption'),
  '[data-edit="recommend-headline"]',
  tab('style'),
  '.style-choice:nth-child(2)',
  '.style-choice:nth-child(5)',
  tab('ratio'),
  '[data-video-scale="1.15"]',
  tab('text'),
  '[data-caption-scale-chip="1.18"]',
  '[data-caption-color="#ffe45e"]',
  '.editor-save',
  tab('trim'),
];

/** Milliseconds from a tap on the control to the paint that follows. The browser reports nothing below 16. */
async function tapToPaint(page: Page, control: string): Promise<number> {
  const target = page.locator(`#editor ${control}`).first();
  await target.scrollIntoViewIfNeeded();
  const reported = await page.evaluateHandle(() => {
    const durations = [16];
    const observer = new PerformanceObserver(list => durations.push(...list.getEntries().map(entry => entry.duration)));
    observer.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
    return { durations, observer };
  });
  await target.tap();
  // Long enough for the report, and for the save that follows an edit.
  await page.waitForTimeout(600);
  return reported.evaluate(({ durations, observer }) => {
    observer.disconnect();
    return Math.max(...durations);
  });
}

test.each([
  ['', 1, 50],
  [', processor slowed four times', 4, 150],
])('taps in the editor%s', { timeout: 240_000 }, async (condition, rate, allowed) => {
  const visitor = await newVisitor();
  const page = await openStudio(visitor, '#projects');
  await pickVideo(page, 'simulator/site/clips/talk.mp4');
  await page.waitForSelector('.trimmer:has(.rec-card) .trim-status:empty', { state: 'attached' });
  await (await visitor.newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate });
  const times: [milliseconds: number, control: string][] = [];
  for (const control of taps) times.push([await tapToPaint(page, control), control]);
  await visitor.close();
  times.sort(([a], [b]) => b - a);
  if (process.env.TAPS) console.log(times.map(time => time.join(' ')).join('\n'));
  const [[worst, control] = [0, ''], [median] = [0]] = [times[0], times[times.length >> 1]];
  figure(
    `the slowest of ${taps.length} taps in the editor${condition} (${control}; median ${median} ms)`,
    worst,
    allowed,
  );
});
