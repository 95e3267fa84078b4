import {
  captureSurface,
  createFileRecorder,
  recordingPoster,
  recordingType,
} from '../../render/recording/file-recorder';
import { createRecordingWriter, type RecordingWriter } from '../../render/recording/recording-writer';
import type { RenderResult } from '../../render/recording/video-renderer';
import { onAbort } from '../../shared/abort';
import type { RankingRow } from '../model/project-data';
import type { RunSound } from './sound';

/** The recorded file. Its `duration` is the planned one. */
export type RankingRenderResult = Pick<RenderResult, 'blob' | 'duration' | 'poster'>;

/** What a recording adds to a run. The writer takes in a scene by itself, from the moment that its video plays. */
export interface RankingRecording extends Pick<RecordingWriter, 'seconds' | 'start' | 'resume' | 'pause'> {
  /** Puts what the canvas shows into the file. */
  requestFrame(): void;
  finish(): Promise<RankingRenderResult>;
}

interface RecordingParts {
  canvas: HTMLCanvasElement;
  video: HTMLVideoElement;
  sound: RunSound;
  rows: readonly RankingRow[];
  /** Seconds that the finished video is to last. */
  total: number;
  /** Answers the second of the finished video that the run has reached. */
  position(): number;
}

/** A recorder that breaks or stands still aborts the run with a sentence. The run's end releases everything. */
export function startRecording(
  { canvas, video, sound, rows, total, position }: RecordingParts,
  run: AbortController,
): RankingRecording {
  const { signal } = run;
  const type = recordingType();
  if (!type) throw new Error('지원하는 저장 형식이 없어요.');
  const { stream, requestFrame } = captureSurface(canvas);
  onAbort(signal, () => {
    for (const track of stream.getTracks()) track.stop();
  });
  for (const track of sound.tracks) stream.addTrack(track);
  const file = createFileRecorder(stream, type);
  const fail = () => run.abort(new Error('영상 만들기를 다시 시도해주세요.'));
  file.recorder.addEventListener('error', fail, { signal });
  onAbort(signal, () => file.recorder.stop());
  const watchdog = setTimeout(fail, 1000 * (total + 15 * rows.length + 30));
  onAbort(signal, () => clearTimeout(watchdog));
  const writer = createRecordingWriter(video, file, sound, position, signal);
  return {
    ...writer,
    requestFrame,
    async finish() {
      await writer.stop();
      // The recording can't stall any more, however long a slow device takes to finish the file.
      clearTimeout(watchdog);
      signal.throwIfAborted();
      const blob = await writer.finish(total);
      if (!blob) throw new Error('영상 파일을 만들지 못했어요.');
      return { blob, duration: total, poster: recordingPoster(canvas) };
    },
  };
}
