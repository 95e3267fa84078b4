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
  await page.waitForTimeout(500);
  return reported.evaluate(({ durations, observer }) => {
    observer.disconnect();
    return Math.max(...durations);
  });
}

/** The time of each of the taps, in a browser that has never seen the studio. */
async function visit(source: string, slowdown: number): Promise<number[]> {
  const visitor = await newVisitor();
  const page = await openStudio(visitor, '#projects');
  await pickVideo(page, source);
  await page.waitForSelector('.trimmer:has(.rec-card) .trim-status:empty', { state: 'attached' });
  const devtools = await visitor.newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  const times: number[] = [];
  for (const control of taps) times.push(await tapToPaint(page, devtools, control));
  await visitor.close();
  return times;
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;

test.each([
  ['', 1, 50],
  [', processor slowed four times', 4, 150],
])('taps in the editor%s', { timeout: 400_000 }, async (condition, slowdown, allowed) => {
  const nineMinutes = join(newProfile(), 'talk.mp4');
  await repeatVideo('simulator/site/clips/talk.mp4', 3, nineMinutes);
  // Three visits, so that a moment in which the machine does something else isn't laid at a control's door.
  const visits: number[][] = [];
  while (visits.length < 3) visits.push(await visit(nineMinutes, slowdown));
  const times = taps.map((_, index) => median(visits.map(times => times[index] ?? 0)));
  if (process.env.TAPS) console.log(taps.map((control, index) => `${times[index]} ${control}`).join('\n'));
  const worst = Math.max(...times);
  const details = `${taps[times.indexOf(worst)]}; median ${median(times)} ms; worst single tap ${Math.max(...visits.flat())} ms`;
  figure(`the slowest of ${taps.length} taps in the editor${condition} (${details})`, worst, allowed);
});
