import type { KeptSegment } from '../../model/ranges';
import { followAbort, raceAbort, pause as wait } from '../../shared/abort';
import { playedSeconds } from '../../timeline/kept-time';
import { fitsOneShort, LONGEST_SECONDS } from '../../timeline/times';
import { type FileRecorder, isFrameRequester } from './file-recorder';
import { canCopy, finishFile } from './finished-file';
import { LARGEST_SURPLUS } from './pacing';
import type { RecordingMix } from './recording-mix';

/**
 * Writes the file of a recording. It records only while the player moves: neither a seek to the next cut nor a slow source
 * leaves still frames.
 */
export interface RecordingWriter {
  /** Seconds that the file lasts so far. */
  seconds(): number;
  /**
   * Starts the recorder, and settles when it has encoded the first picture, which `draw` hands it. A slow device takes a
   * second for that and loses what else comes meanwhile. That time is left out of the file; where no copy can be made
   * without it, `resume` starts the recorder.
   */
  start(draw: () => void): Promise<void>;
  /** Records until `pause`, even while the player stands still. It starts no music. */
  resume(): void;
  /**
   * Pauses recorder and music until `resume`, or until the player starts to play. At the end of a part of the short,
   * `planned` are the seconds that the file is to last up to there: what a slow device has recorded beyond it is left out.
   */
  pause(planned?: number): void;
  /** Ends the capture, and settles when the recorder has handed over all that it took in. */
  stop(): Promise<void>;
  /**
   * Stops, and answers the file with its length and index; nothing when too little was captured for a video. Copying the
   * file takes its time: a watchdog over the recording ends after `stop`, before this is called.
   *
   * The file ends where it was planned to. One that was planned to fit one short does so to the last frame.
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
  /** The segments of the recording that make up the file; the one that is being recorded has no end yet. */
  const kept: KeptSegment[] = [];
  let current: KeptSegment | undefined;
  /** Seconds of the recording, and since when it goes on. */
  let recorded = 0;
  let resumedAt: number | undefined;
  const now = () => recorded + (resumedAt === undefined ? 0 : (performance.now() - resumedAt) / 1000);
  const stopClock = () => {
    recorded = now();
    resumedAt = undefined;
  };
  const seconds = () => (kept.length ? playedSeconds({ cuts: kept }, now()) : 0);
  const start = async (draw: () => void) => {
    if (!(await canCopy(signal))) return;
    let hasBegun = false;
    recorder.addEventListener('start', () => (hasBegun = true), { once: true });
    resumedAt = performance.now();
    file.start();
    while (!hasBegun && now() < LONGEST_START) {
      draw();
      await raceAbort(signal, wait(100));
    }
  };
  const resume = () => {
    if (current) return;
    // The recorder may not have paused yet.
    resumedAt ??= performance.now();
    current = { start: now(), end: Number.POSITIVE_INFINITY };
    kept.push(current);
    if (recorder.state === 'inactive') file.start();
    if (recorder.state === 'paused') recorder.resume();
  };
  /** In Chrome, a pause that comes before the first picture is encoded counts as recorded: the recorder goes on until then. */
  const pauseRecorder = () => {
    if (current || recorder.state !== 'recording' || !file.file()) return;
    stopClock();
    recorder.pause();
  };
  recorder.addEventListener('dataavailable', pauseRecorder, { signal: listening.signal });
  const leaveOutSurplus = (planned: number, allowed: number) => {
    const last = kept.at(-1);
    const surplus = seconds() - planned;
    if (last && surplus > allowed) last.end = Math.max(last.start, Math.min(last.end, now()) - surplus);
  };
  const pause = (planned?: number) => {
    mix.stopMusic();
    if (current) current.end = now();
    current = undefined;
    if (planned !== undefined) leaveOutSurplus(planned, LARGEST_SURPLUS);
    pauseRecorder();
  };
  const onPlaying = () => {
    resume();
    mix.startMusic(position());
  };
  player.addEventListener('playing', onPlaying, { signal: listening.signal });
  player.addEventListener('waiting', () => pause(), { signal: listening.signal });
  const stop = async () => {
    listening.abort();
    stopClock();
    // No sound and no frames come in any more: the file grows no longer while the encoder catches up.
    for (const track of mix.tracks) track.stop();
    player.pause();
    // It may be stopped already, or not have been started.
    if (recorder.state === 'inactive') return;
    // Firefox repeats the last picture for as long as its track lives, and encodes all that it has before it stops.
    if (isFrameRequester(recorder.stream)) for (const track of recorder.stream.getTracks()) track.stop();
    else await drainEncoder(file, signal);
    recorder.stop();
    await raceAbort(signal, stopped);
  };
  const finish = async (plannedSeconds: number) => {
    await stop();
    // What the start alone has recorded is no video.
    const recording = kept.length ? file.file() : undefined;
    leaveOutSurplus(plannedSeconds, 0);
    const longest = fitsOneShort(plannedSeconds) ? LONGEST_SECONDS : Number.POSITIVE_INFINITY;
    return recording && finishFile(recording, kept, longest, signal);
  };
  return { seconds, start, resume, pause, stop, finish };
}

/** Seconds after which a recording begins in any case: while no sound comes, a recorder hands over nothing. */
const LONGEST_START = 1.5;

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
