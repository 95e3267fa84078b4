import { captionVisualAtTime } from '../language/captions';
import { assertDisplayTranslation } from '../language/display-projection';
import { captionPreset } from '../model/caption-presets';
import type { Project } from '../model/project';
import type { KeptSegment } from '../model/ranges';
import { abortError, pause } from '../shared/abort';
import { keptSegments, segmentsInside } from '../timeline/kept-time';
import { clamp } from '../timeline/times';
import { drawBetweenClock, resolveClockMode } from './clocks';
import { composeFrame } from './layout-renderer';
import { atEnd, beforeEnd } from './lifetime';
import { createRecordingMix, type RecordingMix } from './recording-mix';
import {
  canRecord,
  captureSurface,
  createEndHold,
  createFileRecorder,
  recordingPoster,
  recordingSize,
  recordingType,
} from './recording-recipe';
import type { RecordingSound } from './recording-sound';
import { createReel, type Reel } from './reel';
import { openSource, seekSource } from './source-player';
import { ensureTextFonts } from './text-settings';

export interface RenderResult {
  blob: Blob;
  /** A JPEG data address. */
  poster: string;
  /** Seconds. */
  duration: number;
}

export interface RenderOptions {
  sound: RecordingSound;
  signal?: AbortSignal;
  /** 0 to 1. */
  onProgress?(fraction: number): void;
}

/**
 * Records a short in real time from a file or an address. A stop by the signal, or by a page that is hidden
 * meanwhile, is an `AbortError`; every other failure carries its sentence.
 */
export async function renderVideo(
  source: Blob | string,
  project: Project,
  { sound, signal, onProgress = () => undefined }: RenderOptions,
): Promise<RenderResult> {
  assertDisplayTranslation(project);
  if (!canRecord()) throw unsupported();
  if (document.hidden) throw new Error('완료될 때까지 앱을 화면에 열어주세요.');
  const life = new AbortController();
  const stop = () => life.abort(abortError('만들기를 중지했어요.'));
  signal?.addEventListener('abort', stop, { signal: life.signal });
  document.addEventListener('visibilitychange', stop, { signal: life.signal });
  if (signal?.aborted) stop();
  try {
    const voice = await beforeEnd(life.signal, sound.loadDubbing(project));
    const take = await prepare(source, uprightProject(sound.dubbingProject(project, voice)), life);
    const { player } = take;
    const mix = await beforeEnd(
      life.signal,
      createRecordingMix({ player, sound, voice, project, position: () => keptTime(take) }, life.signal),
    );
    return await record(take, mix, life, onProgress);
  } finally {
    life.abort();
  }
}

const unsupported = () => new Error('이 기기는 영상 만들기를 지원하지 않아요.');

/** Templates are made for upright frames. */
function uprightProject(project: Project): Project {
  return captionPreset(project.style).layout ? { ...project, ratio: '9:16' } : project;
}

/** A short that is being recorded. */
interface Take {
  readonly project: Project;
  readonly player: HTMLVideoElement;
  readonly cuts: readonly KeptSegment[];
  readonly canvas: HTMLCanvasElement;
  readonly stream: MediaStream;
  /** Draws and captures the frame at `time`, in seconds of the source. */
  drawFrame(time: number): void;
  /** `seconds`: of the finished file. `next`: the coming cut, counted from 1. */
  drawCard(seconds: number, next: number): void;
  /** The cut that plays, and the seconds of the cuts and of the cards before it. */
  cut: KeptSegment;
  before: number;
  cards: number;
}

/** Seconds of the short that have played, without cards. */
const keptTime = ({ player, cut, before }: Take): number => before + Math.max(0, player.currentTime - cut.start);

async function prepare(source: Blob | string, project: Project, life: AbortController): Promise<Take> {
  const player = await openSource(source, life);
  const cuts = playedCuts(project, player.duration);
  const [firstCut] = cuts;
  const lastCut = cuts.at(-1);
  if (!firstCut || !lastCut) throw new Error('만들 구간이 없어요.');
  await seekSource(player, firstCut.start, life.signal);
  await beforeEnd(life.signal, ensureTextFonts(project));

  const canvas = Object.assign(document.createElement('canvas'), recordingSize(project.ratio));
  const surface = canvas.getContext('2d', { alpha: false });
  if (!surface) throw unsupported();
  const { stream, requestFrame } = captureSurface(canvas);
  atEnd(life.signal, () => {
    for (const track of stream.getTracks()) track.stop();
  });
  const hold = createEndHold(lastCut, project.endFrameHoldSeconds);
  const take: Take = {
    project,
    player,
    cuts,
    canvas,
    stream,
    drawFrame(time) {
      const picture = hold.picture(player, take.cut === lastCut);
      composeFrame(surface, { view: captionVisualAtTime(project, time), picture, time });
      requestFrame();
    },
    drawCard(seconds, next) {
      drawBetweenClock(surface, canvas.width, canvas.height, seconds, next, cuts.length, project);
      requestFrame();
    },
    cut: firstCut,
    before: 0,
    cards: 0,
  };
  take.drawFrame(firstCut.start);
  return take;
}

function playedCuts(project: Project, duration: number): KeptSegment[] {
  const { start, end } = project;
  // A player may round the length of its source.
  if (!(Number.isFinite(duration) && start >= 0 && end > start && end <= duration + 0.1)) {
    throw new Error('쇼츠 구간을 다시 확인해주세요.');
  }
  return segmentsInside(keptSegments(project), project);
}

/** Seconds for which the card between two cuts shows. */
const CARD = 0.9;

async function record(
  take: Take,
  mix: RecordingMix,
  life: AbortController,
  onProgress: (fraction: number) => void,
): Promise<RenderResult> {
  const { project, player, cuts, canvas, stream } = take;
  const showsCards = cuts.length > 1 && resolveClockMode(project) === 'between';
  const cutSeconds = cuts.reduce((sum, { start, end }) => sum + end - start, 0);
  const duration = cutSeconds + (showsCards ? CARD * (cuts.length - 1) : 0);

  const type = recordingType();
  if (!type) throw new Error('지원하는 영상 저장 형식이 없어요.');
  for (const track of mix.tracks) stream.addTrack(track);
  const file = createFileRecorder(stream, type);
  const { recorder } = file;
  const fail = (message: string) => life.abort(new Error(message));
  recorder.addEventListener('error', () => fail('영상을 만드는 중 오류가 생겼어요.'), { signal: life.signal });
  atEnd(life.signal, () => recorder.stop());
  const patience = 1000 * (duration + 3 * cuts.length + 20);
  const watchdog = setTimeout(fail, patience, '영상 처리가 중단됐어요. 이 항목을 다시 만들어주세요.');
  atEnd(life.signal, () => clearTimeout(watchdog));

  const position = () => keptTime(take) + take.cards;
  let reported = 0;
  const reel = createReel(player, file, mix, position, life.signal);
  for (const [index, cut] of cuts.entries()) {
    if (index > 0) {
      reel.rest();
      player.pause();
      take.before += take.cut.end - take.cut.start;
      if (showsCards) await showCard(take, reel, index + 1, life.signal);
      take.cut = cut;
      await seekSource(player, cut.start, life.signal);
    }
    // Every stop comes a moment late. The next cut makes up for it, so that many cuts don't lengthen the file.
    const surplus = clamp(reel.seconds() - take.before - take.cards, 0, 0.1);
    await beforeEnd(life.signal, player.play());
    await playCut(take, cut.end - surplus, life.signal, () => {
      mix.balance();
      if (position() - reported < REPORT) return;
      reported = position();
      onProgress(Math.min(1, reported / duration));
    });
  }
  const blob = await reel.finish();
  if (!blob) throw new Error('정상적인 영상 파일을 만들지 못했어요.');
  onProgress(1);
  return { blob, poster: recordingPoster(canvas), duration };
}

/** Seconds between two drawings. A little less than a thirtieth: the times of a screen's frames waver. */
const FRAME = 1 / 30 - 0.004;

/** Seconds between two reports of progress. */
const REPORT = 0.1;

async function playCut(take: Take, end: number, life: AbortSignal, onDraw: () => void): Promise<void> {
  const { player } = take;
  let drawn = Number.NEGATIVE_INFINITY;
  for (let time = player.currentTime; time < end && !player.ended; time = player.currentTime) {
    if (time - drawn >= FRAME) {
      take.drawFrame(time);
      drawn = time;
      onDraw();
    }
    await beforeEnd(life, new Promise(requestAnimationFrame));
  }
}

async function showCard(take: Take, reel: Reel, next: number, life: AbortSignal): Promise<void> {
  const start = performance.now();
  const played = take.before + take.cards;
  reel.roll();
  for (let shown = 0; shown < CARD; shown = (performance.now() - start) / 1000) {
    take.drawCard(played + shown, next);
    await beforeEnd(life, pause(Math.min(100, 1000 * (CARD - shown))));
  }
  reel.rest();
  take.cards += CARD;
}
