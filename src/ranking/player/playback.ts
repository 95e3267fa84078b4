import { showsWhatFollows } from '../../render/picture/picture';
import { createEndHold, type EndHold } from '../../render/recording/file-recorder';
import { createFramePacer, surplusSeconds, TOLERANCE } from '../../render/recording/pacing';
import { raceAbort } from '../../shared/abort';
import { clamp } from '../../timeline/times';
import { drawRankCard } from '../draw/card';
import { frameSurface } from '../draw/frame';
import { drawScene, type ViewMode } from '../draw/scene';
import { rankCardSettings } from '../model/cards-data';
import { rankingAudioGain } from '../model/fit-data';
import type { RankingProject, RankingRow } from '../model/project-data';
import { ownScene, rankingSceneCuts } from '../model/scene-edit-data';
import { type RankingSegment, rankingTimeline, segmentAtTime, segmentSourceTime } from '../model/timeline-data';
import { type Decoder, SOURCE_UNREADABLE } from './decoder';
import { loadCardFont, loadSceneFonts } from './fonts';
import { type RankingRecording, type RankingRenderResult, startRecording } from './recording';
import type { RankingSound, RunSound } from './sound';

// The one loop over a ranking's timeline, for the preview and for the recording.

interface Playback {
  project: RankingProject;
  /** The rows that play. */
  rows: readonly RankingRow[];
  /** Seconds of the finished video. */
  total: number;
  /** Only the scene of this row plays, if it is given. */
  rowId?: string;
  record: boolean;
  /** The second of the finished video at which to begin. */
  startTime: number;
  viewMode: ViewMode;
  /** The canvas that the creator sees. */
  screen: HTMLCanvasElement;
  decoder: Decoder;
  sound: RankingSound;
  /** Hears the segment and the second of the finished video, at every paint of the screen. */
  onPaint(segment: RankingSegment, time: number): void;
}

/** A playback while its segments play. */
interface Stage {
  project: RankingProject;
  video: HTMLVideoElement;
  sound: RunSound;
  signal: AbortSignal;
  recording?: RankingRecording;
  draw(segment: RankingSegment, local: number): void;
  onPaint: Playback['onPaint'];
}

/** Plays a valid ranking in real time. What breaks it aborts the run; the caller aborts it in any case afterwards. */
export async function playTimeline(playback: Playback, run: AbortController): Promise<RankingRenderResult | undefined> {
  const { project, rows, total, rowId, record, startTime, screen, decoder } = playback;
  const { video } = decoder;
  const { signal } = run;
  const timeline = rankingTimeline(project).filter(
    ({ kind, row }) => rowId === undefined || (kind === 'scene' && row.id === rowId),
  );
  const segments = timeline.slice(segmentAtTime(timeline, startTime));
  const [first] = segments;
  if (!first) return undefined;
  const localStart = ({ offset, duration }: RankingSegment) => clamp(startTime - offset, 0, duration);
  const cue = (segment: RankingSegment) =>
    decoder.show(segment.row, segmentSourceTime(segment, localStart(segment)), signal);

  if (rankCardSettings(project).enabled) await raceAbort(signal, loadCardFont(project));
  await raceAbort(signal, loadSceneFonts(project, rows));
  await cue(first);
  video.addEventListener('error', () => run.abort(new Error(SOURCE_UNREADABLE)), { signal });
  const sound = await playback.sound.open(project, record, signal, () => decoder.isSoundless(rows));
  signal.throwIfAborted();

  // A canvas of its own, so that scrolling or hiding the preview can't stall the capture.
  const canvas = record ? document.createElement('canvas') : screen;
  const paint = createPainter(canvas, playback);
  paint(first, localStart(first));
  let position = first.offset + localStart(first);
  const recording = record
    ? startRecording({ canvas, video, sound, rows, total, position: () => position }, run)
    : undefined;
  const stage: Stage = {
    project,
    video,
    sound,
    signal,
    recording,
    draw(segment, local) {
      paint(segment, local);
      recording?.requestFrame();
      if (recording) frameSurface(screen).drawImage(canvas, 0, 0);
    },
    onPaint(segment, time) {
      position = time;
      playback.onPaint(segment, time);
    },
  };
  await recording?.start(() => stage.draw(first, localStart(first)));
  if (!record) sound.startMusic(position);
  for (const segment of segments) {
    // Loading and seeking stay out of the file.
    recording?.pause(segment.offset);
    position = segment.offset + localStart(segment);
    if (segment.kind === 'scene') await cue(segment);
    await playSegment(stage, segment, localStart(segment));
    signal.throwIfAborted();
  }
  sound.stopMusic();
  return recording?.finish();
}

/** Draws a moment of a segment. The painter keeps the last frame of a scene whose edit holds it. */
function createPainter(canvas: HTMLCanvasElement, { project, total, viewMode, decoder: { video } }: Playback) {
  let ending: { rowId: string; start: number; hold: EndHold } | undefined;
  return (segment: RankingSegment, local: number): void => {
    const { row } = segment;
    if (segment.kind === 'card') {
      drawRankCard(canvas, project, row, local);
      return;
    }
    if (ending?.rowId !== row.id) {
      const lastCut = rankingSceneCuts(row).at(-1) ?? row;
      ending = {
        rowId: row.id,
        start: lastCut.start,
        hold: createEndHold(lastCut, ownScene(row)?.endFrameHoldSeconds),
      };
    }
    const picture = ending.hold.picture(video, segment.sourceStart === ending.start);
    drawScene(canvas, project, row, video, (segment.offset + local) / total, viewMode, picture);
  };
}

/** Plays a segment from `from` seconds into it. The video of a scene stands at that moment. */
async function playSegment(stage: Stage, segment: RankingSegment, from: number): Promise<void> {
  const { project, video, sound, signal, recording } = stage;
  const { offset, duration } = segment;
  const scene = segment.kind === 'scene' ? segment : undefined;
  const surplus = recording ? surplusSeconds(recording.seconds(), offset) : 0;
  const gainAt = (local: number) =>
    scene ? rankingAudioGain(project, 'scene', scene.sceneOffset + local, scene.sceneDuration - surplus) : 0;
  signal.throwIfAborted();
  sound.setSourceGain(gainAt(from));
  stage.draw(segment, from);
  if (scene) await startVideo(video, signal);
  else if (recording) {
    recording.resume();
    sound.startMusic(offset);
  }

  const began = performance.now();
  const pacer = createFramePacer(signal);
  for (let isDone = false; !isDone; ) {
    signal.throwIfAborted();
    const byClock = from + (performance.now() - began) / 1000;
    const local = clamp(scene ? video.currentTime - scene.sourceStart : byClock, 0, duration);
    const hasEnded = scene !== undefined && video.ended;
    // A source that breaks off may jump to its stated end: only the clock knows how much there was.
    if (hasEnded && Math.min(local, byClock) < duration - TOLERANCE) throw new Error(SOURCE_UNREADABLE);
    isDone = hasEnded || local >= duration - surplus;
    sound.setSourceGain(isDone ? 0 : gainAt(local));
    if (scene && isDone) video.pause();
    // The platform can pause a video, as a headset does.
    else if (scene && video.paused) recording?.pause();
    const shown = isDone ? duration : local;
    const isOver = scene !== undefined && showsWhatFollows(video, scene.sourceStart + duration);
    if ((isDone || pacer.isNewFrame) && !isOver) stage.draw(segment, shown);
    stage.onPaint(segment, offset + shown);
    if (!isDone) await pacer.nextPaint();
  }
}

async function startVideo(video: HTMLVideoElement, signal: AbortSignal): Promise<void> {
  // A cut beyond the source's end has nothing to play: the video would begin again at 0.
  if (video.ended) return;
  const playing = video.play().catch(() => {
    throw new Error(SOURCE_UNREADABLE);
  });
  await raceAbort(signal, playing);
}
