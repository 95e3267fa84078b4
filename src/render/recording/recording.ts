import { captionVisualAtTime } from '../../language/captions';
import type { Project } from '../../model/project';
import type { KeptSegment } from '../../model/ranges';
import { pause } from '../../shared/abort';
import { atEnd, beforeEnd } from '../../shared/lifetime';
import { totalSeconds } from '../../timeline/kept-time';
import { clamp } from '../../timeline/times';
import { drawBetweenClock, resolveClockMode } from '../frame/clocks';
import { composeFrame } from '../frame/layout-renderer';
import type { RecordingMix } from './recording-mix';
import { captureSurface, createEndHold, createFileRecorder, recordingSize, recordingType } from './recording-recipe';
import { createReel, type Reel } from './reel';
import { type Patience, seekPlayer } from './source-player';

// One road for every short that is recorded, whoever brings the player and the sound.

/** A short while it is recorded: the cuts of a source play one after another. */
export interface Take {
  readonly player: HTMLVideoElement;
  /** As it is drawn: with a voice as its subtitles. */
  readonly project: Project;
  readonly cuts: readonly KeptSegment[];
  /** The one that plays. */
  cut: KeptSegment;
}

export interface Recording {
  file: Blob;
  /** Of the file. */
  seconds: number;
  /** The source stopped before its time. */
  isCutShort: boolean;
  /** Shows the last frame. */
  canvas: HTMLCanvasElement;
}

export interface RecordingWishes {
  /** What the creator reads when the device knows no format, when its recorder breaks, and when the file holds no video. */
  sentences: { format: string; recorder: string; file: string };
  /** For the way to the next cut. */
  search?: Patience;
  /** Seconds beyond those that the take may need, after which a source that stands still is given up. */
  spareTime: number;
  onStall(): void;
  /** Ends the playing before its time, and the file has what there was. The end of the recording when absent. */
  playing?: AbortSignal;
  /** 0 to 1. */
  onProgress(fraction: number): void;
}

/** Seconds for which a card shows before each cut but the first; 0 in a short without cards. */
const cardSeconds = (project: Project): number => (resolveClockMode(project) === 'between' ? 0.9 : 0);

const keptBefore = ({ cuts, cut }: Take): number => totalSeconds(cuts.slice(0, cuts.indexOf(cut)));

const cardsBefore = ({ project, cuts, cut }: Take): number => cuts.indexOf(cut) * cardSeconds(project);

/** Seconds of the finished file before the cut that plays. */
const secondsBefore = (take: Take): number => keptBefore(take) + cardsBefore(take);

/** Seconds of the source that the short has played: its cards don't count. */
export function takePosition(take: Take): number {
  const { player, cut } = take;
  return keptBefore(take) + clamp(player.currentTime - cut.start, 0, cut.end - cut.start);
}

/**
 * Records the take in real time; the player stands at its first cut. What breaks the recording ends `life`, whose end
 * lets everything go.
 */
export async function recordTake(
  take: Take,
  mix: RecordingMix,
  life: AbortController,
  wishes: RecordingWishes,
): Promise<Recording> {
  const { player, cuts } = take;
  const { sentences, playing = life.signal } = wishes;
  const type = recordingType();
  if (!type) throw new Error(sentences.format);
  const film = openFilm(take, life.signal);
  for (const track of mix.tracks) film.stream.addTrack(track);
  const file = createFileRecorder(film.stream, type);
  const { recorder } = file;
  const fail = () => life.abort(new Error(sentences.recorder));
  recorder.addEventListener('error', fail, { signal: life.signal });
  atEnd(life.signal, () => recorder.stop());

  const total = totalSeconds(cuts) + (cuts.length - 1) * cardSeconds(take.project);
  const patience = setTimeout(wishes.onStall, 1000 * (total + 3 * cuts.length + wishes.spareTime));
  atEnd(life.signal, () => clearTimeout(patience));
  const position = () => takePosition(take) + cardsBefore(take);
  const reel = createReel(player, file, mix, position, life.signal);
  let reported = 0;
  const onFrame = () => {
    mix.balance();
    film.drawFrame();
    if (position() - reported < REPORT) return;
    reported = position();
    wishes.onProgress(Math.min(1, reported / total));
  };
  try {
    await playCuts(take, film, reel, playing, wishes.search, onFrame);
  } catch (error) {
    if (life.signal.aborted || !playing.aborted) throw error;
  }
  // A source that breaks off counts as played to its end: only the reel knows how much there was.
  const isCutShort = (playing.aborted || player.ended) && reel.seconds() < total - TOLERANCE;
  const seconds = isCutShort ? reel.seconds() : total;
  const blob = await reel.finish();
  if (!blob) throw new Error(sentences.file);
  wishes.onProgress(1);
  return { file: blob, seconds, isCutShort, canvas: film.canvas };
}

/** Seconds between two reports of progress. */
const REPORT = 0.1;

/** Seconds by which a source may end before its stated length, and a busy device begin late. */
const TOLERANCE = 0.5;

/** The pictures of a take, painted on a canvas whose stream the recorder takes. */
interface Film {
  readonly canvas: HTMLCanvasElement;
  readonly stream: MediaStream;
  /** What the player shows. */
  drawFrame(): void;
  /** `seconds`: of the finished file. */
  drawCard(seconds: number): void;
}

/** Its first frame is drawn already: it takes the longest. */
function openFilm(take: Take, life: AbortSignal): Film {
  const { player, project, cuts } = take;
  const canvas = Object.assign(document.createElement('canvas'), recordingSize(project.ratio));
  const surface = canvas.getContext('2d', { alpha: false });
  if (!surface) throw new Error('This device draws nothing.');
  const { stream, requestFrame } = captureSurface(canvas);
  atEnd(life, () => {
    for (const track of stream.getTracks()) track.stop();
  });
  const lastCut = cuts.at(-1) ?? take.cut;
  const hold = createEndHold(lastCut, project.endFrameHoldSeconds);
  const film: Film = {
    canvas,
    stream,
    drawFrame() {
      const time = player.currentTime;
      const picture = hold.picture(player, take.cut === lastCut);
      composeFrame(surface, { view: captionVisualAtTime(project, time), picture, time });
      requestFrame();
    },
    drawCard(seconds) {
      const { width, height } = canvas;
      drawBetweenClock(surface, width, height, seconds, cuts.indexOf(take.cut) + 1, cuts.length, project);
      requestFrame();
    },
  };
  film.drawFrame();
  return film;
}

async function playCuts(
  take: Take,
  film: Film,
  reel: Reel,
  playing: AbortSignal,
  search: Patience | undefined,
  onFrame: () => void,
): Promise<void> {
  const { player, cuts } = take;
  for (const cut of cuts) {
    if (cut !== take.cut) {
      reel.rest();
      player.pause();
      take.cut = cut;
      await showCard(take, film, reel, playing);
      await seekPlayer(player, cut.start, playing, search);
    }
    // Every stop comes a moment late. The next cut makes up for it, so that many cuts don't lengthen the file.
    const surplus = clamp(reel.seconds() - secondsBefore(take), 0, 0.1);
    await beforeEnd(playing, player.play());
    await playUntil(cut.end - surplus, player, reel, playing, onFrame);
    if (player.ended) return;
  }
}

const FRAMES_PER_SECOND = 30;

/** One frame for every frame of the file, however often the screen shows one. */
async function playUntil(
  end: number,
  player: HTMLVideoElement,
  reel: Reel,
  playing: AbortSignal,
  onFrame: () => void,
): Promise<void> {
  let drawn = -1;
  while (player.currentTime < end && !player.ended) {
    const frame = Math.floor(player.currentTime * FRAMES_PER_SECOND);
    // The platform can pause a player, as a headset does.
    if (player.paused) reel.rest();
    else if (frame !== drawn) onFrame();
    drawn = frame;
    await beforeEnd(playing, new Promise(requestAnimationFrame));
  }
}

/** Leads to the cut that plays next, in a short that has cards. */
async function showCard(take: Take, film: Film, reel: Reel, playing: AbortSignal): Promise<void> {
  const length = cardSeconds(take.project);
  if (!length) return;
  const end = secondsBefore(take);
  const start = performance.now();
  reel.roll();
  for (let shown = 0; shown < length; shown = (performance.now() - start) / 1000) {
    film.drawCard(end - length + shown);
    await beforeEnd(playing, pause(Math.min(100, 1000 * (length - shown))));
  }
  reel.rest();
}
