import { dubbingGenerator } from '../../audio/voice/dubbing-engines';
import { prepareKoreanDubbingClip } from '../../audio/voice/dubbing-korean';
import { withSourceSound } from '../../audio/voice/dubbing-project';
import { storeDubbing } from '../../audio/voice/dubbing-store';
import { translateHere } from '../../editor/widgets/device-translator';
import type { BatchClip } from '../../model/batch-job';
import type { DubbingEngine, TtsVoiceId } from '../../model/sound';
import { throwIfAborted } from '../../shared/abort';
import { changeClip } from '../core/current-job';
import { findClip, isClosed, jobOf, type PanelState, sourceOf } from '../core/state';
import { editedClip, withoutOutput } from '../job/job-clips';
import { saveOne } from '../making/finishing';
import { run } from '../making/run';

interface QuickDub {
  engine: DubbingEngine;
  speaker: TtsVoiceId;
  signal: AbortSignal;
  onStatus(message: string): void;
}

/** Gives a clip a Korean voice and stores it. After a stop or a failure the job is as it was. */
export async function dubClip(state: PanelState, clip: BatchClip, options: QuickDub): Promise<void> {
  const { engine, speaker, signal, onStatus } = options;
  const [{ findAiHighlights }, { dubWithServer }] = await Promise.all([
    import('../../speech/recognition/ai-highlights'),
    import('../../planning/server/studio-client'),
  ]);
  const { clip: dubbed, asset } = await prepareKoreanDubbingClip(clip, {
    source: sourceOf(state),
    sourceDuration: state.sourceDuration,
    batchTranscript: jobOf(state).transcript,
    engine,
    speaker,
    findAiHighlights,
    translate: translateHere,
    synthesize: dubbingGenerator(engine, { dubWithServer, onStatus: message => onStatus(`3/4 ${message}`) }),
    signal,
    onProgress: ({ message }) => onStatus(message),
  });
  throwIfAborted(signal, '한국어 더빙을 중지했어요.');
  onStatus('4/4 한국어 더빙 영상 제작 및 저장 중…');
  const replaced = await storeDubbing(asset);
  try {
    await takeClip(state, dubbed);
  } catch (error) {
    if (replaced) await storeDubbing(replaced).catch(() => undefined);
    throw error;
  }
}

/** Gives a dubbed clip its own sound back, makes it and saves it. Its voice stays chosen. */
export async function revertDubbing(state: PanelState, clip: BatchClip): Promise<void> {
  await takeClip(state, { ...clip, ...withSourceSound(clip) });
  await makeAndSave(state, clip.id, '원본 소리로 되돌려 저장했어요.');
}

/** Puts the changed copy of a clip into the job. It is made at once, so the production says nothing of an edit. */
async function takeClip(state: PanelState, copy: BatchClip): Promise<void> {
  await changeClip(jobOf(state).id, copy.id, clip => ({
    ...withoutOutput(editedClip(clip, copy)),
    status: 'waiting',
    error: '',
  }));
}

/** Makes one changed clip and saves it. The notice is given only when its file is on the device. */
export async function makeAndSave(state: PanelState, clipId: string, notice: string): Promise<void> {
  await state.context.onBatchChange?.();
  if (isClosed(state)) return;
  const { stopped } = await run(state, [clipId]);
  if (stopped || findClip(state, clipId)?.status !== 'done') return;
  if (await saveOne(state, clipId)) state.host.toast(notice);
}
