import { raceAbort } from '../../shared/abort';
import { clamp } from '../../timeline/times';

// How whatever is recorded in real time keeps its frame rate and its planned length.

const FRAMES_PER_SECOND = 30;

interface FramePacer {
  /** Whether this paint of the screen is the first in a frame of the file. */
  readonly isNewFrame: boolean;
  /** Waits for the screen's next paint. Fails with the signal's reason. */
  nextPaint(): Promise<void>;
}

/**
 * Counts the frames of a file, however often the screen shows one. The clock sets the pace: in Firefox a player's time
 * moves only 25 times a second.
 */
export function createFramePacer(signal: AbortSignal): FramePacer {
  const start = Number(document.timeline.currentTime);
  let frame = 0;
  const pacer = {
    isNewFrame: true,
    async nextPaint() {
      const now = await raceAbort(signal, new Promise(requestAnimationFrame));
      // The quarter keeps the paints of a 60 Hz screen off the borders between frames, where they would flicker across.
      const next = Math.floor(((now - start) * FRAMES_PER_SECOND) / 1000 + 0.25);
      pacer.isNewFrame = next !== frame;
      frame = next;
    },
  };
  return pacer;
}

/** Seconds by which a part may last too long and stay whole: the next one ends sooner. A slow device needs more. */
export const LARGEST_SURPLUS = 0.1;

/** Every stop comes a moment late. These are the seconds by which the next part ends sooner, so that many parts don't lengthen the file. */
export function surplusSeconds(recorded: number, planned: number): number {
  return clamp(recorded - planned, 0, LARGEST_SURPLUS);
}

/** Seconds by which a source may end before its stated length, and a busy device begin late. */
export const TOLERANCE = 0.5;
