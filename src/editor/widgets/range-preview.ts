import { followAbort, isAbort, pause } from '../../shared/abort';
import { messageOf } from '../../shared/text';
import type { RangePreviewStep } from '../../timeline/range-list';

export type PreviewReport =
  /** How a preview stands: at the clip `index` of the `total` that are played, or failed. */
  { state: 'loading' | 'playing' | 'paused'; index: number; total: number } | { state: 'error'; message: string };

type PreviewEnd = 'stopped' | 'complete' | 'error';

export interface RangePreviewOptions {
  /** Is called before the video moves to a step. */
  onClip?(step: RangePreviewStep, steps: RangePreviewStep[]): void;
  onState?(report: PreviewReport): void;
  /** Is called once for every start, when the video is back where it was. */
  onStop?(reason: PreviewEnd): void;
  signal?: AbortSignal;
  /** Asks for a call at the next frame; `requestAnimationFrame` when absent. */
  frame?(callback: () => void): number;
  cancelFrame?(handle: number): void;
  /** Milliseconds that a seek may take; 10,000 when absent. */
  seekTimeout?: number;
}

export interface RangePreview {
  readonly active: boolean;
  /**
   * Plays the steps. Call it in the tap that asked for it, else the platform plays no sound. Fails with a sentence for
   * an empty list.
   */
  start(steps: RangePreviewStep[]): void;
  stop(reason?: PreviewEnd): void;
  destroy(): void;
}

interface Run {
  steps: RangePreviewStep[];
  step: RangePreviewStep;
  /** The second that the video goes back to after the preview. */
  from: number;
  /** The wait for the video to reach the step; absent once it is there. */
  loading?: AbortController;
}

/** Plays stretches of a source one after the other on the video that the stage has already. */
export function createRangePreview(video: HTMLVideoElement, options: RangePreviewOptions = {}): RangePreview {
  const { onClip, onState, onStop, seekTimeout = 10_000 } = options;
  const { frame = callback => requestAnimationFrame(callback), cancelFrame = cancelAnimationFrame } = options;
  const abort = followAbort(options.signal);
  /** The preview under way. One that is no longer this one has nothing to say any more. */
  let run: Run | undefined;
  let nextFrame: number | undefined;

  const report = (state: 'loading' | 'playing' | 'paused') => {
    if (!run) return;
    onState?.({ state, index: run.step.index, total: new Set(run.steps.map(({ index }) => index)).size });
  };

  const skipFrame = () => {
    if (nextFrame !== undefined) cancelFrame(nextFrame);
    nextFrame = undefined;
  };

  const goOn = () => {
    skipFrame();
    if (!run || run.loading) return;
    if (video.ended || video.currentTime >= run.step.end - 0.015) {
      const next = run.steps[run.steps.indexOf(run.step) + 1];
      if (next) void load(run, next);
      else stop('complete');
    } else if (!video.paused) {
      nextFrame = frame(goOn);
    }
  };

  const load = async (current: Run, step: RangePreviewStep) => {
    const loading = new AbortController();
    current.step = step;
    current.loading = loading;
    video.pause();
    onClip?.(step, current.steps);
    report('loading');
    if (run !== current) return;
    try {
      // Played at once: after a wait it would no longer belong to the tap.
      const play = async () => video.play();
      await Promise.all([seek(video, step.start, seekTimeout, loading.signal), play()]);
    } catch (error) {
      // The creator paused before it could play.
      if (run === current && !isAbort(error)) fail(error);
    } finally {
      loading.abort();
    }
    if (run !== current) return;
    current.loading = undefined;
    report(video.paused ? 'paused' : 'playing');
    goOn();
  };

  const fail = (error: unknown) => {
    const isRefused = error instanceof Error && error.name === 'NotAllowedError';
    const message = isRefused ? '재생 버튼을 다시 눌러주세요.' : messageOf(error, '이 원본 구간을 재생하지 못했어요.');
    stop('error');
    onState?.({ state: 'error', message });
  };

  const stop = (reason: PreviewEnd = 'stopped') => {
    if (!run) return;
    const { from, loading } = run;
    run = undefined;
    skipFrame();
    loading?.abort();
    video.pause();
    video.currentTime = from;
    onStop?.(reason);
  };

  const on = (type: string, listener: () => void) => video.addEventListener(type, listener, { signal: abort.signal });
  on('timeupdate', goOn);
  on('ended', goOn);
  on('play', () => {
    if (!run || run.loading) return;
    report('playing');
    goOn();
  });
  on('pause', () => {
    // Events come late: the video may be playing again, or be about to play the next step.
    if (!run || run.loading || !video.paused || video.ended) return;
    skipFrame();
    report('paused');
  });
  on('error', () => {
    if (run) fail(video.error);
  });
  abort.signal.addEventListener('abort', () => stop());

  return {
    get active() {
      return run !== undefined;
    },
    start(steps) {
      const [first] = steps;
      if (abort.signal.aborted) return;
      if (!first) throw new Error('미리 볼 구간이 없어요.');
      stop();
      run = { steps, step: first, from: video.currentTime };
      void load(run, first);
    },
    stop,
    destroy: () => abort.abort(),
  };
}

/**
 * Moves the video and waits for it. `signal` ends the wait, and has to abort in any case, because that is what cleans
 * up.
 */
async function seek(video: HTMLVideoElement, time: number, timeout: number, signal: AbortSignal): Promise<void> {
  if (Math.abs(video.currentTime - time) <= 0.02) return;
  const arrival = new Promise<void>(resolve => {
    video.addEventListener('seeked', () => video.seeking || resolve(), { signal });
  });
  const delay = pause(timeout, signal).then(() => {
    throw new Error('구간을 불러오지 못했어요. 다시 재생해주세요.');
  });
  video.currentTime = time;
  await Promise.race([arrival, delay]);
}
