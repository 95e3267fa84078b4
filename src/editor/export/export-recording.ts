import { type Recording, recordTake, type Take } from '../../render/recording/recording';
import type { RecordingMix } from '../../render/recording/recording-mix';
import { followAbort } from '../../shared/abort';

/** Records what the stage plays. A source that breaks or stops playing only ends the file: what there is, is kept. */
export async function recordStage(
  take: Take,
  sound: RecordingMix,
  controller: AbortController,
  onProgress: (fraction: number) => void,
): Promise<Recording> {
  const playing = followAbort(controller.signal);
  const stopPlaying = () => playing.abort();
  take.player.addEventListener('error', stopPlaying, { signal: playing.signal });
  return recordTake(take, sound, controller, {
    sentences: {
      format: '지원하는 저장 형식을 찾을 수 없어요. 최신 브라우저에서 시도해주세요.',
      recorder: '영상 저장 중 문제가 발생했어요. 다시 시도해주세요.',
      file: '영상이 정상적으로 만들어지지 않았어요. 다시 시도해주세요.',
    },
    seekTimeout: { seconds: 8, sentence: '다음 구간을 불러오지 못했어요.' },
    spareTime: 15,
    onStall: stopPlaying,
    playing: playing.signal,
    onProgress,
  });
}
