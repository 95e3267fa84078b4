import { assertDisplayTranslation } from '../../language/display-projection';
import type { Project } from '../../model/project';
import type { KeptSegment } from '../../model/ranges';
import { captionPreset } from '../../model/templates';
import { abortError, raceAbort } from '../../shared/abort';
import { CodedError } from '../../shared/coded-error';
import { keptSegments, segmentsInside } from '../../timeline/kept-time';
import { ensureTextFonts } from '../text/text-settings';
import { canRecord, recordingPoster } from './file-recorder';
import { recordTake, type Take, takePosition } from './recording';
import { createRecordingMix, createTemporaryMixer } from './recording-mix';
import type { RecordingSound } from './recording-sound';
import { hasUnreadableSound } from './source-check';
import { openSource, seekPlayer, unreadable } from './source-player';

export interface RenderResult {
  blob: Blob;
  /** The last frame, as a JPEG data address. */
  poster: string;
  /** Seconds that the video lasts. */
  duration: number;
  /** The source has sound that could not be decoded, and the video lacks it. */
  soundUnreadable: boolean;
}

export interface RenderOptions {
  sound: RecordingSound;
  signal?: AbortSignal;
  /** Hears how much of the short is recorded, from 0 to 1. */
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
  if (!canRecord()) throw new CodedError('이 기기는 영상 만들기를 지원하지 않아요.', 'device');
  if (document.hidden) throw new CodedError('완료될 때까지 앱을 화면에 열어주세요.', 'hidden');
  const controller = new AbortController();
  const stop = () => controller.abort(abortError('만들기를 중지했어요.'));
  signal?.addEventListener('abort', stop, { signal: controller.signal });
  document.addEventListener('visibilitychange', stop, { signal: controller.signal });
  if (signal?.aborted) stop();
  try {
    const voice = await raceAbort(controller.signal, sound.loadDubbing(project));
    const take = await openTake(source, uprightProject(sound.dubbingProject(project, voice)), controller);
    const { player } = take;
    const mixSource = { player, source, sound, voice, project, position: () => takePosition(take) };
    const mixer = createTemporaryMixer(player, controller.signal);
    const mix = await raceAbort(controller.signal, createRecordingMix(mixSource, mixer, controller.signal));
    // A player that the mix has muted is meant to be silent.
    const soundUnreadable = !player.muted && (await raceAbort(controller.signal, hasUnreadableSound(player, source)));
    const { file, seconds, isCutShort, canvas } = await recordTake(take, mix, controller, {
      sentences: SENTENCES,
      spareTime: 20,
      onStall: () => controller.abort(new Error('영상 처리가 중단됐어요. 이 항목을 다시 만들어주세요.')),
      onProgress,
    });
    if (isCutShort) throw unreadable();
    return { blob: file, poster: recordingPoster(canvas), duration: seconds, soundUnreadable };
  } finally {
    controller.abort();
  }
}

const SENTENCES = {
  format: '지원하는 영상 저장 형식이 없어요.',
  recorder: '영상을 만드는 중 오류가 생겼어요.',
  file: '정상적인 영상 파일을 만들지 못했어요.',
};

/** Templates are made for upright frames. */
function uprightProject(project: Project): Project {
  return captionPreset(project.style).layout ? { ...project, ratio: '9:16' } : project;
}

async function openTake(source: Blob | string, project: Project, controller: AbortController): Promise<Take> {
  const player = await openSource(source, controller);
  const cuts = playedCuts(project, player.duration);
  const [cut] = cuts;
  if (!cut) throw new Error('만들 구간이 없어요.');
  await seekPlayer(player, cut.start, controller.signal);
  await raceAbort(controller.signal, ensureTextFonts(project));
  return { player, project, cuts, cut };
}

function playedCuts(project: Project, duration: number): KeptSegment[] {
  const { start, end } = project;
  // A player may round the length of its source.
  if (!(Number.isFinite(duration) && start >= 0 && end > start && end <= duration + 0.1)) {
    throw new Error('쇼츠 구간을 다시 확인해주세요.');
  }
  return segmentsInside(keptSegments(project), project);
}
