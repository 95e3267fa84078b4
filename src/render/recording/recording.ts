import { captionVisualAtTime } from '../../language/captions';
import type { Project } from '../../model/project';
import type { KeptSegment } from '../../model/ranges';
import { onAbort, pause, raceAbort } from '../../shared/abort';
import { totalSeconds } from '../../timeline/kept-time';
import { CLOCK_SECONDS, clockSeconds, partsOf, shortSeconds } from '../../timeline/short-length';
import { clamp } from '../../timeline/times';
import { drawBetweenClock } from '../frame/clocks';
import { composeFrame } from '../frame/layout-renderer';
import { showsWhatFollows } from '../picture/picture';
import { captureSurface, createEndHold, createFileRecorder, recordingSize, recordingType } from './file-recorder';
import { createFramePacer, surplusSeconds, TOLERANCE } from './pacing';
import type { RecordingMix } from './recording-mix';
import { createRecordingWriter, type RecordingWriter } from './recording-writer';
import { seekPlayer, type Timeout } from './source-player';

// Every short of one source is recorded here, whoever brings the player and the sound.

/** A short while it is recorded: the cuts of a source play one after another. */
export interface Take {
  readonly player: HTMLVideoElement;
  /** The project as it is drawn: with a voice as its subtitles. */
  readonly project: Project;
  readonly cuts: readonly KeptSegment[];
  /** The cut that plays. */
  cut: KeptSegment;
}

export interface Recording {
  file: Blob;
  /** Seconds that the file lasts. */
  seconds: number;
  /** The source stopped before its time. */
  isCutShort: boolean;
  /** The canvas still shows the last frame. */
  canvas: HTMLCanvasElement;
}

interface RecordingOptions {
  /** What the creator reads when the device knows no format, when its recorder breaks, and when the file holds no video. */
  sentences: { format: string; recorder: string; file: string };
  /** The timeout of a seek to the next cut. */
  seekTimeout?: Timeout;
  /** Seconds beyond those that the take may need, after which a source that stands still is given up. */
  spareTime: number;
  /** Hears that the spare time is used up. */
  onStall(): void;
  /** This signal ends the playing before its time without failing the recording: the file has what there was. */
  playing?: AbortSignal;
  /** Hears how much of the take is recorded, from 0 to 1. */
  onProgress(fraction: number): void;
}

/** The short up to the cut that plays, and with it. */
const shortUntil = ({ project, cuts, cut }: Take) => ({ ...project, cuts: cuts.slice(0, cuts.indexOf(cut) + 1) });

const keptBefore = ({ cuts, cut }: Take): number => totalSeconds(cuts.slice(0, cuts.indexOf(cut)));

const clocksBefore = (take: Take): number => clockSeconds(shortUntil(take));

/** Seconds of the finished file before the cut that plays. */
const secondsBefore = (take: Take): number => keptBefore(take) + clocksBefore(take);

/** Seconds of the source that the short has played: the clocks between its cuts don't count. */
export function takePosition(take: Take): number {
  const { player, cut } = take;
  return keptBefore(take) + clamp(player.currentTime - cut.start, 0, cut.end - cut.start);
}

/**
 * Records the take in real time; the player stands at its first cut. What breaks the recording aborts the controller. The
 * caller aborts it in any case afterwards, which releases everything.
 */
export async function recordTake(
  take: Take,
  mix: RecordingMix,
  controller: AbortController,
  options: RecordingOptions,
): Promise<Recording> {
  const { player, cuts } = take;
  const { sentences, playing = controller.signal } = options;
  const type = recordingType();
  if (!type) throw new Error(sentences.format);
  const painter = createFramePainter(take, controller.signal);
  for (const track of mix.tracks) painter.stream.addTrack(track);
  const file = createFileRecorder(painter.stream, type);
  const { recorder } = file;
  const fail = () => controller.abort(new Error(sentences.recorder));
  recorder.addEventListener('error', fail, { signal: controller.signal });
  onAbort(controller.signal, () => recorder.stop());

  const total = shortSeconds({ ...take.project, cuts: [...cuts] });
  const watchdog = setTimeout(options.onStall, 1000 * (total + 3 * cuts.length + options.spareTime));
  onAbort(controller.signal, () => clearTimeout(watchdog));
  const position = () => takePosition(take) + clocksBefore(take);
  const writer = createRecordingWriter(player, file, mix, position, controller.signal);
  let reported = 0;
  const onFrame = () => {
    mix.balance();
    painter.drawFrame();
    if (position() - reported < PROGRESS_INTERVAL) return;
    reported = position();
    options.onProgress(Math.min(1, reported / total));
  };
  let hasEnded = false;
  try {
    await raceAbort(playing, writer.start(painter.drawFrame));
    hasEnded = await playCuts(take, painter, writer, playing, options.seekTimeout, onFrame);
  } catch (error) {
    if (controller.signal.aborted || !playing.aborted) throw error;
  }
  // A source that breaks off counts as played to its end: only the writer knows how much there was.
  const isCutShort = (playing.aborted || hasEnded) && writer.seconds() < total - TOLERANCE;
  const seconds = isCutShort ? writer.seconds() : total;
  await writer.stop();
  // The recording can't stall any more, however long a slow device takes to finish the file.
  clearTimeout(watchdog);
  const blob = await writer.finish(total);
  if (!blob) throw new Error(sentences.file);
  options.onProgress(1);
  return { file: blob, seconds, isCutShort, canvas: painter.canvas };
}

/** Seconds between two reports of progress. */
const PROGRESS_INTERVAL = 0.1;

/** Paints the frames of a take on a canvas whose stream is recorded. */
interface FramePainter {
  readonly canvas: HTMLCanvasElement;
  readonly stream: MediaStream;
  /** Draws the frame that the player shows. */
  drawFrame(): void;
  /** Draws the clock before the part that follows, so many seconds into the finished file. */
  drawClock(seconds: number): void;
}

/** The painter comes with its first frame drawn, since that one takes the longest. */
function createFramePainter(take: Take, signal: AbortSignal): FramePainter {
  const { player, project, cuts } = take;
  const canvas = Object.assign(document.createElement('canvas'), recordingSize(project.ratio));
  const surface = canvas.getContext('2d', { alpha: false });
  if (!surface) throw new Error('This device draws nothing.');
  const { stream, requestFrame } = captureSurface(canvas);
  onAbort(signal, () => {
    for (const track of stream.getTracks()) track.stop();
  });
  const lastCut = cuts.at(-1) ?? take.cut;
  const hold = createEndHold(lastCut, project.endFrameHoldSeconds);
  const painter: FramePainter = {
    canvas,
    stream,
    drawFrame() {
      const time = player.currentTime;
      const picture = hold.picture(player, take.cut === lastCut);
      composeFrame(surface, { view: captionVisualAtTime(project, time), picture, time });
      requestFrame();
    },
    drawClock(seconds) {
      const { width, height } = canvas;
      const parts = partsOf({ ...project, cuts: [...cuts] });
      drawBetweenClock(surface, width, height, seconds, partsOf(shortUntil(take)).length, parts.length, project);
      requestFrame();
    },
  };
  painter.drawFrame();
  return painter;
}

/** Plays one cut after another, and answers whether the source came to its end in one of them. */
async function playCuts(
  take: Take,
  painter: FramePainter,
  writer: RecordingWriter,
  playing: AbortSignal,
  seekTimeout: Timeout | undefined,
  onFrame: () => void,
): Promise<boolean> {
  const { player, cuts } = take;
  let hasEnded = false;
  for (const cut of cuts) {
    if (cut !== take.cut) {
      const clocks = clocksBefore(take);
      take.cut = cut;
      const hasClock = clocksBefore(take) > clocks;
      writer.pause(secondsBefore(take) - (hasClock ? CLOCK_SECONDS : 0));
      player.pause();
      if (hasClock) await showBetweenClock(take, painter, writer, playing);
      await seekPlayer(player, cut.start, playing, seekTimeout);
    }
    const surplus = surplusSeconds(writer.seconds(), secondsBefore(take));
    // A cut beyond the source's end has nothing to play: the player would begin again at 0.
    if (!player.ended) await raceAbort(playing, player.play());
    await playUntil(cut.end - surplus, player, writer, playing, onFrame);
    hasEnded ||= player.ended;
  }
  return hasEnded;
}

/** Calls `onFrame` once for every frame of the file. */
async function playUntil(
  end: number,
  player: HTMLVideoElement,
  writer: RecordingWriter,
  playing: AbortSignal,
  onFrame: () => void,
): Promise<void> {
  const pacer = createFramePacer(playing);
  while (player.currentTime < end && !player.ended) {
    // The platform can pause a player, as a headset does.
    if (player.paused) writer.pause();
    else if (pacer.isNewFrame && !showsWhatFollows(player, end)) onFrame();
    await pacer.nextPaint();
  }
}

/** Records the clock that leads to the next part. */
async function showBetweenClock(
  take: Take,
  painter: FramePainter,
  writer: RecordingWriter,
  playing: AbortSignal,
): Promise<void> {
  const length = CLOCK_SECONDS;
  const end = secondsBefore(take);
  const start = performance.now();
  writer.resume();
  for (let shown = 0; shown < length; shown = (performance.now() - start) / 1000) {
    painter.drawClock(end - length + shown);
    await raceAbort(playing, pause(Math.min(100, 1000 * (length - shown))));
  }
  writer.pause(end);
}
