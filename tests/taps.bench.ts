import { join } from 'node:path';
import type { CDPSession, Page } from 'playwright';
import { test } from 'vitest';
import { figure } from '../src/shared/bench';
import { newProfile, newVisitor, openStudio, pickVideo } from './app';
import { repeatVideo } from './long-source';

// How long the editor takes from a tap to the next paint with a source of nine minutes, by the browser's own Event Timing.

const card = (index: number, control: string) => `.rec-card:nth-of-type(${index}) ${control}`;
const tab = (id: string) => `.editor-tabs [data-tab="${id}"]`;

const taps = [
  card(2, '.rec-play'),
  card(3, '.rec-play'),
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

/** Milliseconds for which a finger rests on the screen. */
const PRESS_MS = 60;

/**
 * Milliseconds from a tap on the control to the paint that follows. The browser reports nothing below 16. The touches are
 * sent bare: Playwright's own tap checks its target inside the page, and so takes 24 to 32 ms on an empty one.
 */
async function tapToPaint(page: Page, devtools: CDPSession, control: string): Promise<number> {
  const target = page.locator(`#editor ${control}`).first();
  await target.scrollIntoViewIfNeeded();
  const finger = await target.evaluate(element => {
    const middle = () => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return { x: x + width / 2, y: y + height / 2 };
    };
    const isFree = () => element.contains(document.elementFromPoint(middle().x, middle().y));
    if (!isFree()) element.scrollIntoView({ block: 'center' });
    return isFree() && !element.matches(':disabled') && middle();
  });
  if (!finger) throw new Error(`No finger reaches ${control}.`);
  await page.waitForTimeout(100);
  const reported = await page.evaluateHandle(() => {
    const durations = [16];
    const observer = new PerformanceObserver(list => durations.push(...list.getEntries().map(entry => entry.duration)));
    observer.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
    return { durations, observer };
  });
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] });
  await page.waitForTimeout(PRESS_MS);
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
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
  const nineMinutes = join(newProfile(), 'talk.mp4');
  await repeatVideo('simulator/site/clips/talk.mp4', 3, nineMinutes);
  await pickVideo(page, nineMinutes);
  await page.waitForSelector('.trimmer:has(.rec-card) .trim-status:empty', { state: 'attached' });
  const devtools = await visitor.newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate });
  const times: [milliseconds: number, control: string][] = [];
  for (const control of taps) times.push([await tapToPaint(page, devtools, control), control]);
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
