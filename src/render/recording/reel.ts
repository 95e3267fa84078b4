import { followAbort } from '../../shared/abort';
import { beforeEnd } from '../../shared/lifetime';
import type { RecordingMix } from './recording-mix';
import type { FileRecorder } from './recording-recipe';

/**
 * The file of a take while it grows. It records only while the player moves: neither a search for the next cut nor a slow
 * source leaves still frames.
 */
export interface Reel {
  /** That were recorded. */
  seconds(): number;
  /** Also records while the player stands still, until `rest`. */
  roll(): void;
  rest(): void;
  /** The file, with all that was captured; nothing when that is too little for a video. */
  finish(): Promise<Blob | undefined>;
}

/** `position`: seconds into the short, where its music goes on. */
export function createReel(
  player: HTMLVideoElement,
  file: FileRecorder,
  mix: Pick<RecordingMix, 'startMusic' | 'stopMusic' | 'tracks'>,
  position: () => number,
  life: AbortSignal,
): Reel {
  const { recorder } = file;
  const stopped = new Promise(resolve => recorder.addEventListener('stop', resolve));
  const watch = followAbort(life);
  let recorded = 0;
  let rolledAt = 0;
  const seconds = () => recorded + (recorder.state === 'recording' ? (performance.now() - rolledAt) / 1000 : 0);
  const roll = () => {
    if (recorder.state === 'recording') return;
    if (recorder.state === 'paused') recorder.resume();
    else file.start();
    rolledAt = performance.now();
  };
  const rest = () => {
    mix.stopMusic();
    if (recorder.state !== 'recording') return;
    recorded = seconds();
    recorder.pause();
  };
  const move = () => {
    roll();
    mix.startMusic(position());
  };
  player.addEventListener('playing', move, { signal: watch.signal });
  player.addEventListener('waiting', rest, { signal: watch.signal });
  return {
    seconds,
    roll,
    rest,
    async finish() {
      watch.abort();
      // No sound and no frames come in any more: the file grows no longer while the encoder catches up.
      for (const track of mix.tracks) track.stop();
      player.pause();
      // A source that never moved has started nothing.
      if (recorder.state !== 'inactive') {
        await caughtUp(file, life);
        recorder.stop();
        await beforeEnd(life, stopped);
      }
      return file.file();
    },
  };
}

/** Milliseconds without news after which an encoder has nothing left to do, and those that it has for its first frames. */
const QUIET = 400;
const PATIENCE = 3000;

/** What the encoder has not taken in yet would be lost at the stop: up to a second on a busy device. */
async function caughtUp({ recorder, file }: FileRecorder, life: AbortSignal): Promise<void> {
  const deadline = performance.now() + PATIENCE;
  const isQuiet = () =>
    new Promise<boolean>(resolve => {
      recorder.addEventListener('dataavailable', () => resolve(false), { once: true });
      setTimeout(resolve, QUIET, true);
    });
  while (!(await beforeEnd(life, isQuiet())) || (!file() && performance.now() < deadline));
}
