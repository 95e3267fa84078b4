import { followAbort, raceAbort } from '../../shared/abort';
import { fitsOneShort, LONGEST_SECONDS } from '../../timeline/times';
import { finishFile } from './finished-file';
import type { RecordingMix } from './recording-mix';
import { type FileRecorder, isFrameRequester } from './recording-recipe';

/**
 * Writes the file of a recording. It records only while the player moves: neither a seek to the next cut nor a slow source
 * leaves still frames.
 */
export interface RecordingWriter {
  /** Seconds recorded so far. */
  seconds(): number;
  /** Records until `pause`, even while the player stands still. It starts no music. */
  resume(): void;
  /** Pauses recorder and music until `resume`, or until the player starts to play. */
  pause(): void;
  /** Ends the capture, and settles when the recorder has handed over all that it took in. */
  stop(): Promise<void>;
  /**
   * Stops, and answers the file with its length and index; nothing when too little was captured for a video. Copying the
   * file takes its time: a watchdog over the recording ends after `stop`, before this is called.
   *
   * On a busy device more is written than the clock tells. A file that was planned to fit one short does so all the same.
   */
  finish(plannedSeconds: number): Promise<Blob | undefined>;
}

/** A writer that follows the player. `position` answers the seconds into the short at which its music goes on. */
export function createRecordingWriter(
  player: HTMLVideoElement,
  file: FileRecorder,
  mix: Pick<RecordingMix, 'startMusic' | 'stopMusic' | 'tracks'>,
  position: () => number,
  signal: AbortSignal,
): RecordingWriter {
  const { recorder } = file;
  const stopped = new Promise(resolve => recorder.addEventListener('stop', resolve));
  const listening = followAbort(signal);
  let recorded = 0;
  let resumedAt = 0;
  const seconds = () => recorded + (recorder.state === 'recording' ? (performance.now() - resumedAt) / 1000 : 0);
  const resume = () => {
    if (recorder.state === 'recording') return;
    if (recorder.state === 'paused') recorder.resume();
    else file.start();
    resumedAt = performance.now();
  };
  const pause = () => {
    mix.stopMusic();
    if (recorder.state !== 'recording') return;
    recorded = seconds();
    recorder.pause();
  };
  const onPlaying = () => {
    resume();
    mix.startMusic(position());
  };
  player.addEventListener('playing', onPlaying, { signal: listening.signal });
  player.addEventListener('waiting', pause, { signal: listening.signal });
  const stop = async () => {
    listening.abort();
    // No sound and no frames come in any more: the file grows no longer while the encoder catches up.
    for (const track of mix.tracks) track.stop();
    player.pause();
    // A source that never moved has started nothing.
    if (recorder.state === 'inactive') return;
    // Firefox repeats the last picture for as long as its track lives, and encodes all that it has before it stops.
    if (isFrameRequester(recorder.stream)) for (const track of recorder.stream.getTracks()) track.stop();
    else await drainEncoder(file, signal);
    recorder.stop();
    await raceAbort(signal, stopped);
  };
  const finish = async (plannedSeconds: number) => {
    await stop();
    const recording = file.file();
    const longest = fitsOneShort(plannedSeconds) ? LONGEST_SECONDS : Number.POSITIVE_INFINITY;
    return recording && finishFile(recording, longest, signal);
  };
  return { seconds, resume, pause, stop, finish };
}

/** Milliseconds without new data after which an encoder has nothing left to do. */
const QUIET = 400;
/** Milliseconds that an encoder has for its first frames. */
const FIRST_FRAMES_TIMEOUT = 3000;

/** Waits for the encoder, since a stop loses what it has not taken in yet: up to a second on a busy device. */
async function drainEncoder({ recorder, file }: FileRecorder, signal: AbortSignal): Promise<void> {
  const deadline = performance.now() + FIRST_FRAMES_TIMEOUT;
  const isQuiet = () =>
    new Promise<boolean>(resolve => {
      recorder.addEventListener('dataavailable', () => resolve(false), { once: true });
      setTimeout(resolve, QUIET, true);
    });
  while (!(await raceAbort(signal, isQuiet())) || (!file() && performance.now() < deadline));
}
