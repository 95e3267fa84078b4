/*
 * Renders real shorts with `renderVideo` and examines the outcome: length, size and sound of the
 * file, the frames that were drawn, and what is left on the page after success or failure.
 * Projects come from `short`, and `sound` adds neither dubbing nor music. Spies on browser
 * prototypes reach the recorder, audio context and canvas calls that the renderer makes for
 * itself, so they have to be restored after each test. Lengths of files get a tolerance, since
 * recording runs in real time.
 */
import { afterEach, expect, test, vi } from 'vitest';
import '../../shared/fonts.css';
import type { Project } from '../../model/project';
import { isAbort } from '../../shared/abort';
import type { RecordingSound } from './recording-sound';
import { drawnFrames } from './testing';
import { renderVideo } from './video-renderer';

/** The source's own sound alone. */
const sound: RecordingSound = {
  loadDubbing: async () => undefined,
  dubbingProject: project => project,
  keepsOriginalSpeech: () => false,
  createDubbingAudio: () => Promise.reject(new Error('No voice')),
  followDubbingPlayback: () => () => undefined,
  hasActiveBgm: () => false,
  isOriginalMutedByBgm: () => false,
  createBgmController: async () => undefined,
};

const SOURCE = '/assets/sample.mp4';

/**
 * Three seconds of the source, from 2 to 5, unless `more` says otherwise; its fields win because
 * they are spread last.
 */
const short = (more: Partial<Project> = {}): Project => ({
  ...{ id: 'short', kind: 'sample', title: '쇼츠', createdAt: 0, updatedAt: 0 },
  ...{ start: 2, end: 5, caption: '물방울이 떨어져요', style: 'layout-dark', ratio: '16:9', fit: 'cover' },
  ...more,
});

afterEach(() => vi.restoreAllMocks());

test('a recorded short has its size, its length and its sound, and leaves nothing behind', async () => {
  const closed = vi.spyOn(AudioContext.prototype, 'close');
  const progress: number[] = [];
  const cuts = [
    { start: 2, end: 3.5 },
    { start: 8, end: 9.5 },
  ];
  // `end` has to reach the last cut, as cuts outside the range are not made. Two cuts of 1.5
  // seconds and 0.9 for the one clock between them make 3.9.
  const project = short({ end: 10, cuts, blurBoxes: [{ x: 0.1, y: 0.1, w: 0.3, h: 0.2 }], clockMode: 'between' });
  const { blob, poster, duration } = await renderVideo(SOURCE, project, {
    sound,
    onProgress: fraction => progress.push(fraction),
  });
  // The clock between the cuts counts too.
  expect(duration).toBe(3.9);
  expect(poster).toMatch(/^data:image\/jpeg/);
  // Equal to its sorted copy means that progress never falls; repeated values are allowed.
  expect(progress).toEqual(progress.toSorted((a, b) => a - b));
  expect(progress.at(-1)).toBe(1);
  expect(closed).toHaveBeenCalledOnce();
  expect(document.querySelector('video')).toBeNull();

  const heard = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(await blob.arrayBuffer());
  expect(Math.abs(heard.duration - 3.9)).toBeLessThan(0.4);
  // At 48,000 samples a second these are the first two seconds, which hold the whole first cut. A
  // silent track would stay at 0.
  expect(Math.max(...heard.getChannelData(0).subarray(0, 96_000))).toBeGreaterThan(0.01);
  const file = document.createElement('video');
  file.src = URL.createObjectURL(blob);
  await new Promise(resolve => file.addEventListener('loadeddata', resolve));
  // The file is upright although the project's `ratio` is 16:9.
  expect([file.videoWidth, file.videoHeight]).toEqual([720, 1280]);
  expect(Math.abs(file.duration - 3.9)).toBeLessThan(0.4);
});

test('a part that lost a line is recorded without a clock inside of it', async () => {
  const cuts = [
    { start: 2, end: 2.5 },
    { start: 3, end: 3.5 },
    { start: 8, end: 8.5 },
  ];
  const labels = vi.spyOn(CanvasRenderingContext2D.prototype, 'fillText');
  // 3.5 is the end of the second cut, so the last two cuts form one part. Three half seconds and a
  // single clock of 0.9 make 2.4; a second clock would make it 3.3.
  const project = short({ end: 8.5, cuts, joinedAt: [3.5], clockMode: 'between' });
  const { blob, duration } = await renderVideo(SOURCE, project, { sound });
  expect(duration).toBeCloseTo(2.4);
  const counted = labels.mock.calls.flatMap(([text]) => (/\(\d\/\d\)$/.test(text) ? text : []));
  // The label counts parts, not cuts: with three cuts it still says two of two.
  expect(new Set(counted)).toEqual(new Set(['템2 (2/2)']));
  const heard = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await blob.arrayBuffer());
  expect(Math.abs(heard.duration - 2.4)).toBeLessThan(0.4);
});

test('no short shows a frame from after its end', async () => {
  const drawn = drawnFrames();
  // A player's picture is ahead of its clock at about every other end.
  const late: number[] = [];
  for (let round = 0; round < 15; round++) {
    // The ends run from 2.3 to about 3.8 in uneven steps, so that they fall at different places
    // within a frame.
    const end = 2.3 + 0.107 * round;
    await renderVideo(SOURCE, short({ start: end - 0.3, end }), { sound });
    // `splice(0)` empties the array that the spy goes on filling, so each round sees its own
    // frames only.
    const last = Math.max(...drawn.splice(0));
    if (last >= end) late.push(end);
    // Also fails when no frame was drawn at all, because the maximum of nothing is -Infinity.
    expect(last).toBeGreaterThan(end - 0.3);
  }
  // On a busy machine a player may go on between the look at its time and the drawing.
  expect(late.length).toBeLessThanOrEqual(2);
});

test('a slow copy is no stall, and its file serves as a source in turn', async () => {
  const timers = vi.spyOn(window, 'setTimeout');
  const cleared = vi.spyOn(window, 'clearTimeout');
  const { stream } = Blob.prototype;
  let pending: unknown[] | undefined;
  // Only the copy streams a file. Whatever long timer is still set then could fire on a slow device.
  vi.spyOn(Blob.prototype, 'stream').mockImplementation(function (this: Blob) {
    // Calls and results of a spy share their index: the delay comes from the call, the timer's id
    // from the result.
    const long = timers.mock.results.filter((_, index) => (timers.mock.calls[index]?.[1] ?? 0) > 10_000);
    // Only the first stream is looked at; later ones leave the list as it is. If nothing is
    // streamed it stays undefined, and the comparison with an empty list fails.
    pending ??= long.filter(({ value }) => !cleared.mock.calls.flat().includes(value));
    return stream.call(this);
  });
  const { blob } = await renderVideo(SOURCE, short({ end: 4 }), { sound });
  expect(pending).toEqual([]);
  // The range lies within the two seconds that the copy lasts.
  await expect(renderVideo(blob, short({ start: 0.8, end: 1.5 }), { sound })).resolves.toMatchObject({ duration: 0.7 });
});

test('a source that breaks off makes no finished video', async () => {
  const whole = await (await fetch(new URL('../../editor/export/fade-and-beep.webm', import.meta.url))).blob();
  // `slice` drops the type unless it is passed on.
  const half = whole.slice(0, 0.5 * whole.size, whole.type);
  await expect(renderVideo(half, short({ start: 1.5, end: 5.5 }), { sound })).rejects.toThrow(
    '원본 영상을 읽지 못했어요.',
  );
});

/**
 * One way for a recording to end early. `cause` runs once, at the first progress, and `isStop`
 * tells whether the failure has to count as an abort or as an error.
 */
interface Ending {
  name: string;
  cause(stop: AbortController): void;
  message: string;
  isStop: boolean;
}

const STOPPED = '만들기를 중지했어요.';

test.each<Ending>([
  { name: 'the stop button', cause: stop => stop.abort(), message: STOPPED, isStop: true },
  {
    name: 'a hidden page',
    cause() {
      vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
      document.dispatchEvent(new Event('visibilitychange'));
    },
    message: STOPPED,
    isStop: true,
  },
  {
    name: 'a source that breaks',
    // The event reaches the error listener of the hidden player, which aborts the render with this
    // sentence.
    cause: () => document.querySelector('video')?.dispatchEvent(new Event('error')),
    message: '원본 영상을 읽지 못했어요.',
    isStop: false,
  },
  {
    name: 'a full device',
    cause: () => recorder?.dispatchEvent(new Event('error')),
    message: '영상을 만드는 중 오류가 생겼어요.',
    isStop: false,
  },
  {
    name: 'a frame that cannot be drawn',
    cause() {
      vi.spyOn(CanvasRenderingContext2D.prototype, 'fillRect').mockImplementation(() => {
        throw new Error('그릴 수 없어요.');
      });
    },
    message: '그릴 수 없어요.',
    isStop: false,
  },
])('$name ends a recording at once and releases everything', async ({ cause, message, isStop }) => {
  const start = vi.spyOn(MediaRecorder.prototype, 'start');
  const closed = vi.spyOn(AudioContext.prototype, 'close');
  const stop = new AbortController();
  let isCaused = false;
  // 27 seconds are asked for, so the cause comes long before the regular end. A render that
  // succeeded would return a result without a message and fail the check below.
  const failure = await renderVideo(SOURCE, short({ end: 29 }), {
    sound,
    signal: stop.signal,
    onProgress() {
      if (isCaused) return;
      isCaused = true;
      // The `this` of the first `start` call is the recorder in use. It has to be stored before
      // `cause`, which may send it an event.
      recorder = start.mock.contexts[0] as MediaRecorder;
      cause(stop);
    },
  }).catch(error => error);
  expect(failure.message).toBe(message);
  expect(isAbort(failure)).toBe(isStop);
  expect(document.querySelector('video')).toBeNull();
  expect(closed).toHaveBeenCalledOnce();
  expect(recorder?.state).toBe('inactive');
  expect(recorder?.stream.getTracks().every(track => track.readyState === 'ended')).toBe(true);
});

/**
 * Shared by the table above and the test's callback. The table's functions run only during a test,
 * when this line has long been executed.
 */
let recorder: MediaRecorder | undefined;

test.each([
  ['a range past the end of the source', SOURCE, short({ end: 40 }), '쇼츠 구간을 다시 확인해주세요.'],
  ['cuts outside the range', SOURCE, short({ cuts: [{ start: 8, end: 9 }] }), '만들 구간이 없어요.'],
  ['a file that is no video', new Blob(['x'.repeat(5000)]), short(), '원본 영상을 읽지 못했어요.'],
])('%s is refused', async (_, source, project, message) => {
  await expect(renderVideo(source, project, { sound })).rejects.toThrow(message);
  expect(document.querySelector('video')).toBeNull();
});

test('a film without sound is recorded without a sound output, and a cut that ends with it is followed by the next', async () => {
  // A resume that never settles stands for a missing sound output: the render has to finish
  // without it.
  vi.spyOn(AudioContext.prototype, 'resume').mockReturnValue(new Promise(() => {}));
  const source = new URL('./test-sources/no-sound.mp4', import.meta.url).href;
  // The first cut ends where the film does, and the next lies before it, so the player has to go
  // back from its end. 0.6 and 1 second make 1.6.
  const cuts = [
    { start: 1.4, end: 2 },
    { start: 0, end: 1 },
  ];
  const { duration } = await renderVideo(source, short({ start: 0, end: 2, cuts }), { sound });
  expect(duration).toBeCloseTo(1.6);
});
