/*
 * Runs `createRangePreview` against a video element whose clock, paused flag and ended flag are
 * plain values that a test sets. A test starts steps, moves the clock with `playTo`, and compares
 * one log into which the clip, state and stop callbacks all write, so the order between callbacks
 * is checked too. Frames never fire here; progress comes from the events that are sent and from
 * the end of a load. Waits with `soon` let seeks and plays settle in between.
 */
import { expect, test, vi } from 'vitest';
import type { RangePreviewStep } from '../../timeline/range-list';
import { createRangePreview, type RangePreviewOptions } from './range-preview';

const clip = { start: 0, end: 60, caption: '', style: 'clean', ratio: '9:16', fit: 'cover' } as const;
/**
 * The index names the clip, not the step: steps that share one count once in the reported total.
 */
const step = (start: number, end: number, index = 0): RangePreviewStep => ({ start, end, index, clip });

/** A video whose seeks and plays end when the test says so, and a preview that writes down what it reports. */
function stage(options: RangePreviewOptions & { play?: () => Promise<void>; seeks?: boolean } = {}) {
  const state = { currentTime: 5, paused: true, ended: false, seeking: false };
  const video = document.createElement('video');
  const send = (type: string) => video.dispatchEvent(new Event(type));
  Object.defineProperties(video, {
    currentTime: {
      get: () => state.currentTime,
      set: (time: number) => {
        state.currentTime = time;
        // The event comes a microtask later, because a real seek doesn't end within the assignment
        // either. With `seeks: false` it never comes, and the wait runs into its timeout.
        if (options.seeks !== false) queueMicrotask(() => send('seeked'));
      },
    },
    paused: { get: () => state.paused },
    ended: { get: () => state.ended },
  });
  video.play = async () => {
    state.paused = false;
    await options.play?.();
  };
  video.pause = () => {
    state.paused = true;
  };
  const log: string[] = [];
  const preview = createRangePreview(video, {
    frame: () => 1,
    cancelFrame: () => undefined,
    onClip: ({ start }) => log.push(`clip ${start}`),
    onState: report => log.push(report.state === 'error' ? report.message : `${report.state} ${report.total}`),
    // Reads the clock as the callback runs, so "at 5" proves that the video was back before the
    // stop was reported.
    onStop: reason => log.push(`${reason} at ${video.currentTime}`),
    ...options,
  });
  const playTo = (time: number) => {
    state.currentTime = time;
    send('timeupdate');
  };
  return { video, state, log, preview, playTo, send };
}

/**
 * A timer fires after the pending microtasks, so the queued `seeked` events and the promises
 * behind them are done by then.
 */
const soon = () => new Promise(resolve => setTimeout(resolve));

test('the steps play one after the other, and the video goes back to where it was', async () => {
  const { preview, playTo, log, state, send } = stage();
  // Three steps but two clips, indexes 0, 0 and 1, hence the total of 2 in the log.
  preview.start([step(10, 12), step(14, 15), step(20, 21, 1)]);
  await soon();
  expect(preview.active).toBe(true);
  playTo(11);
  state.paused = true;
  send('pause');
  state.paused = false;
  send('play');
  // A step counts as over 0.015 seconds before its end: 11.99 is past 11.985, so the step at 14
  // starts to load.
  playTo(11.99);
  // Still on its way to the next step.
  playTo(14.99);
  // The tick at 14.99 was ignored during loading. Once loaded, the preview reads the clock itself,
  // finds it past 14.985 and goes on to 20 within this wait.
  await soon();
  playTo(15);
  await soon();
  // The source ends a little earlier than its length says.
  state.ended = true;
  playTo(20.9);
  expect(log).toEqual([
    ...['clip 10', 'loading 2', 'playing 2', 'paused 2', 'playing 2'],
    ...['clip 14', 'loading 2', 'playing 2', 'clip 20', 'loading 2', 'playing 2', 'complete at 5'],
  ]);
  expect(state.paused).toBe(true);
});

test('a preview that was stopped or replaced has nothing more to say', async () => {
  const interrupted = vi.fn(async () => {
    await soon();
    throw new DOMException('interrupted', 'AbortError');
  });
  const { preview, log, video } = stage({ play: interrupted });
  preview.stop();
  preview.start([step(10, 12), step(20, 21)]);
  preview.start([step(30, 31)]);
  preview.stop();
  await soon();
  await soon();
  // The rejected plays leave no trace, since their run is no longer the current one by the time
  // they fail.
  expect(log).toEqual(['clip 10', 'loading 1', 'stopped at 5', 'clip 30', 'loading 1', 'stopped at 5']);
  expect(video.paused).toBe(true);
});

test('what fails ends the preview and says why', async () => {
  const refused = stage({ play: () => Promise.reject(new DOMException('user gesture', 'NotAllowedError')) });
  // The clock already stands at 5, so there is nothing to seek and only the refused play matters.
  refused.preview.start([step(5, 6)]);
  await soon();
  expect(refused.log.slice(2)).toEqual(['error at 5', '재생 버튼을 다시 눌러주세요.']);

  const stuck = stage({ seeks: false, seekTimeout: 5 });
  stuck.preview.start([step(10, 12)]);
  await vi.waitFor(() => expect(stuck.log.at(-1)).toContain('구간을 불러오지 못했어요'), 30_000);

  const broken = stage();
  broken.preview.start([step(10, 12)]);
  await soon();
  broken.send('error');
  expect(broken.log.slice(3)).toEqual(['error at 5', '이 원본 구간을 재생하지 못했어요.']);
  expect(() => broken.preview.start([])).toThrow('미리 볼 구간이 없어요.');
});

test('it ends with the editor', () => {
  const abort = new AbortController();
  const { preview, log } = stage({ signal: abort.signal });
  preview.start([step(10, 12)]);
  abort.abort();
  // A start after the abort does nothing, not even throw, so the log still ends with the stop.
  preview.start([step(10, 12)]);
  expect(preview.active).toBe(false);
  expect(log.at(-1)).toBe('stopped at 5');
});
