import { captionVisualAtTime } from '../language/captions';
import type { Project } from '../model/project';
import type { KeptSegment } from '../model/ranges';
import { composeFrame } from '../render/layout-renderer';
import { atEnd, beforeEnd } from '../render/lifetime';
import {
  captureSurface,
  createEndHold,
  createFileRecorder,
  type FileRecorder,
  recordingSize,
  recordingType,
} from '../render/recording-recipe';
import { followAbort, pause } from '../shared/abort';
import { clamp } from '../timeline/times';
import type { ExportSound } from './export-sound';

export interface Recording {
  file: Blob;
  /** Of the file. */
  seconds: number;
  /** The source stopped before the end. */
  isCutShort: boolean;
}

/** What is recorded: the stage itself, one segment after another. */
export interface Take {
  readonly video: HTMLVideoElement;
  /** With the voice as its subtitles. */
  readonly project: Project;
  readonly segments: readonly KeptSegment[];
  /** The segment that plays, and the seconds of those before it. */
  segment: KeptSegment;
  before: number;
}

/** Seconds of the short that have played. */
export function playedSeconds({ video, segment, before }: Take): number {
  return before + Math.min(segment.end - segment.start, Math.max(0, video.currentTime - segment.start));
}

/** Moves the video and waits for its picture, at most `patience` seconds. Fails with `sentence`. */
export async function seekTo(
  video: HTMLVideoElement,
  time: number,
  life: AbortSignal,
  { patience, sentence }: { patience: number; sentence: string },
): Promise<void> {
  if (!video.seeking && Math.abs(video.currentTime - time) <= 0.02) return;
  const wait = followAbort(life);
  const arrived = new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error(sentence));
    // The event can be that of an earlier move.
    video.addEventListener('seeked', () => video.seeking || resolve(), { signal: wait.signal });
    video.addEventListener('error', fail, { signal: wait.signal });
    pause(1000 * patience, wait.signal).then(fail, () => undefined);
  });
  video.currentTime = time;
  await beforeEnd(life, arrived).finally(() => wait.abort());
}

/**
 * Records the take in real time; the video stands at its first segment. `onProgress`: 0 to 1. What breaks the recording
 * ends `life`; a source that stops playing only ends the file.
 */
export async function recordTake(
  take: Take,
  sound: ExportSound,
  life: AbortController,
  onProgress: (fraction: number) => void,
): Promise<Recording> {
  const total = secondsOf(take.segments);
  const { stream, draw } = openSurface(take, life.signal);
  for (const track of sound.tracks) stream.addTrack(track);
  const type = recordingType();
  if (!type) throw new Error('지원하는 저장 형식을 찾을 수 없어요. 최신 브라우저에서 시도해주세요.');
  const file = createFileRecorder(stream, type);
  const { recorder } = file;
  const fail = () => life.abort(new Error('영상 저장 중 문제가 발생했어요. 다시 시도해주세요.'));
  recorder.addEventListener('error', fail, { signal: life.signal });
  const stopped = new Promise(resolve => recorder.addEventListener('stop', resolve));
  atEnd(life.signal, () => recorder.stop());

  const seconds = await playTake(take, file, sound, life.signal, () => {
    sound.balance();
    draw();
    onProgress(Math.min(1, playedSeconds(take) / total));
  });
  // No sound and no frames come in any more: the file grows no longer while the encoder catches up.
  for (const track of sound.tracks) track.stop();
  take.video.pause();
  if (recorder.state !== 'inactive') {
    await caughtUp(file, life.signal);
    recorder.stop();
    await beforeEnd(life.signal, stopped);
  }
  const blob = file.file();
  if (!blob) throw new Error('영상이 정상적으로 만들어지지 않았어요. 다시 시도해주세요.');
  const isCutShort = seconds < total - TOLERANCE;
  return { file: blob, seconds: isCutShort ? seconds : total, isCutShort };
}

/** Milliseconds that an encoder may take for its first frames. */
const PATIENCE = 3000;

/** What the encoder has not taken in yet would be lost at the stop: up to a second on a busy device. */
async function caughtUp({ recorder, file }: FileRecorder, life: AbortSignal): Promise<void> {
  const deadline = performance.now() + PATIENCE;
  const isQuiet = () =>
    new Promise<boolean>(resolve => {
      recorder.addEventListener('dataavailable', () => resolve(false), { once: true });
      setTimeout(resolve, 400, true);
    });
  while (!(await beforeEnd(life, isQuiet())) || (!file() && performance.now() < deadline));
}

/** Seconds by which a source may end before its stated length. */
const TOLERANCE = 0.2;

export function secondsOf(segments: readonly KeptSegment[]): number {
  return segments.reduce((sum, { start, end }) => sum + end - start, 0);
}

function openSurface(take: Take, life: AbortSignal): { stream: MediaStream; draw(): void } {
  const { video, project, segments, segment } = take;
  const canvas = Object.assign(document.createElement('canvas'), recordingSize(project.ratio));
  const surface = canvas.getContext('2d', { alpha: false });
  if (!surface) throw new Error('영상을 내보낼 수 없어요. 다시 시도해주세요.');
  const lastSegment = segments.at(-1) ?? segment;
  const hold = createEndHold(lastSegment, project.endFrameHoldSeconds);
  const { stream, requestFrame } = captureSurface(canvas);
  atEnd(life, () => {
    for (const track of stream.getTracks()) track.stop();
  });
  return {
    stream,
    draw() {
      const time = video.currentTime;
      const picture = hold.picture(video, take.segment === lastSegment);
      composeFrame(surface, { view: captionVisualAtTime(project, time), picture, time });
      requestFrame();
    },
  };
}

/** Plays to the end, or until the source has stopped for good. Answers the seconds that were recorded. */
async function playTake(
  take: Take,
  file: FileRecorder,
  sound: ExportSound,
  life: AbortSignal,
  draw: () => void,
): Promise<number> {
  const { video, segments } = take;
  const watch = followAbort(life);
  const { signal } = watch;
  const patience = secondsOf(segments) + 3 * segments.length + 15;
  pause(1000 * patience, signal).then(
    () => watch.abort(),
    () => undefined,
  );
  video.addEventListener('error', () => watch.abort(), { signal });
  const reel = followVideo(take, file, sound, signal);
  try {
    for (const segment of segments) {
      if (segment !== take.segment) {
        take.before += take.segment.end - take.segment.start;
        take.segment = segment;
        await seekTo(video, segment.start, life, { patience: 8, sentence: '다음 구간을 불러오지 못했어요.' });
      }
      // Every stop comes a moment late. The next segment makes up for it, so that many cuts don't lengthen the file.
      const surplus = clamp(reel.seconds() - take.before, 0, 0.1);
      await beforeEnd(signal, video.play());
      await playUntil(segment.end - surplus, video, signal, draw);
      if (video.ended || segment === segments.at(-1)) break;
      reel.rest();
      video.pause();
    }
  } catch (error) {
    if (life.aborted || !signal.aborted) throw error;
  } finally {
    watch.abort();
  }
  // A source that breaks off counts as played to its end: only the reel knows how much there was.
  return reel.seconds();
}

const FRAMES_PER_SECOND = 30;

/** Draws once for every frame of the file, however often the screen shows one. */
async function playUntil(end: number, video: HTMLVideoElement, signal: AbortSignal, draw: () => void): Promise<void> {
  let drawn = -1;
  while (video.currentTime < end && !video.ended) {
    const frame = Math.floor(video.currentTime * FRAMES_PER_SECOND);
    if (frame !== drawn) draw();
    drawn = frame;
    await beforeEnd(signal, new Promise(requestAnimationFrame));
  }
}

interface Reel {
  rest(): void;
  /** That were recorded. */
  seconds(): number;
}

/** Records only while the video moves: neither a search for the next segment nor a slow source leaves still frames. */
function followVideo(take: Take, { recorder, start }: FileRecorder, sound: ExportSound, signal: AbortSignal): Reel {
  const { video } = take;
  let recorded = 0;
  let movedAt = 0;
  const seconds = () => recorded + (recorder.state === 'recording' ? (performance.now() - movedAt) / 1000 : 0);
  const rest = () => {
    if (recorder.state !== 'recording') return;
    recorded = seconds();
    recorder.pause();
    sound.stopMusic();
  };
  const move = () => {
    if (recorder.state === 'recording') return;
    if (recorder.state === 'paused') recorder.resume();
    else start();
    sound.startMusic(playedSeconds(take));
    movedAt = performance.now();
  };
  video.addEventListener('playing', move, { signal });
  video.addEventListener('waiting', rest, { signal });
  // At its end a video pauses too, and there the recorder is only stopped.
  video.addEventListener('pause', () => video.paused && !video.ended && rest(), { signal });
  return { rest, seconds };
}
