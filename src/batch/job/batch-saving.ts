import type { SavedOutput } from '../../bridge/output';
import { assertDisplayTranslation } from '../../language/display-projection';
import {
  type BatchClip,
  type BatchOutput,
  type BatchSession,
  completeProduction,
  productionUpdate,
} from '../../model/batch-job';
import { withClip } from './batch-plan';
import { RECORD_AGAIN, rawMessage } from './production-messages';

// A clip reaches the device once: the id of its request is stored before the write, the receipt after it.

export interface BatchSave {
  /** The job as it is now. */
  batch: BatchSession;
  clipId: string;
  output: BatchOutput | undefined;
  persist(batch: BatchSession): Promise<unknown>;
  write(file: Blob, name: string, options: { details: true; requestId?: string }): Promise<SavedOutput>;
  /** Gets every new record of the job. */
  onUpdate?(batch: BatchSession): void;
  /** Hears that the save has begun or ended. */
  onState?(): void;
}

export interface BatchSaveResult {
  batch: BatchSession;
  /** The clip's current output is on the device, and the stored job says so. */
  saved: boolean;
  error?: unknown;
}

/** The save that is under way, by job. It may outlive the panel that began it. */
const pending = new Map<string, { clipId: string; result: Promise<BatchSaveResult> }>();

/** The jobs whose file is on the device while their stored record doesn't know of it yet. */
const unrecorded = new Map<string, BatchSession>();

export const hasPendingBatchSaves = (): boolean => pending.size > 0;

export const batchSaveNeedsRecording = (batchId: string): boolean => unrecorded.has(batchId);

export const pendingBatchSaveRecord = (batchId: string): BatchSession | undefined => unrecorded.get(batchId);

/** Forgets the record that waited for a job, which has been stored since, or deleted. */
export function forgetPendingRecord(batchId: string): void {
  unrecorded.delete(batchId);
}

/** Saves a clip's output to the device. It answers its failures; only a second clip of a job at work is refused. */
export async function saveBatchClip(save: BatchSave): Promise<BatchSaveResult> {
  const { batch, clipId, output, onState } = save;
  const running = pending.get(batch.id);
  if (running?.clipId === clipId) return running.result;
  if (running) throw new Error('영상 저장 중이에요. 완료 후 다시 시도해주세요.');
  const clip = batch.clips.find(({ id }) => id === clipId);
  if (!output || clip?.status !== 'done') return { batch, saved: false };
  if (clip.savedExport && !unrecorded.has(batch.id)) return { batch, saved: true };

  const result = Promise.resolve()
    .then(() => writeAndRecord(save, clip, output))
    .finally(() => {
      pending.delete(batch.id);
      onState?.();
    });
  pending.set(batch.id, { clipId, result });
  onState?.();
  return result;
}

async function writeAndRecord(save: BatchSave, given: BatchClip, output: BatchOutput): Promise<BatchSaveResult> {
  const { persist, write, onUpdate } = save;
  const clip = { ...given };
  let batch = withClip(save.batch, clip);
  async function record(next: BatchSession): Promise<void> {
    batch = next;
    onUpdate?.(batch);
    if (clip.savedExport) unrecorded.set(batch.id, batch);
    await persist(batch);
    unrecorded.delete(batch.id);
  }

  try {
    if (!clip.savedExport) {
      assertDisplayTranslation(clip);
      clip.exportRequestId ||= output.exportRequestId || crypto.randomUUID();
    }
    await record(productionUpdate(batch, 'saving'));
    if (!clip.savedExport) {
      const receipt = await write(output.blob, output.name, { details: true, requestId: clip.exportRequestId });
      if (!receipt.persisted) throw new Error(`${receipt.message} 완료 분량에는 기록하지 않았어요.`);
      Object.assign(clip, { savedExport: true, savedMedia: receipt.media, savedMessage: receipt.message });
      if (batch.production) batch.production.firstSavedAt ??= Date.now();
    }
    await record(withoutRetryNotes(completeProduction(batch)));
    return { batch, saved: true };
  } catch (error) {
    const message = clip.savedExport ? RECORD_AGAIN : rawMessage(error) || '저장 공간을 확인하고 다시 시도해주세요.';
    clip.savedMessage = message;
    await record(productionUpdate(withClip(batch, clip), 'saving', { error: message })).catch(() => undefined);
    // The notice asks for another try, so the button for it has to stay.
    if (clip.savedExport) unrecorded.set(batch.id, batch);
    return { batch, saved: false, error };
  }
}

/** A record that is being stored no longer asks for that. */
function withoutRetryNotes(batch: BatchSession): BatchSession {
  const settle = (clip: BatchClip) =>
    clip.savedMessage === RECORD_AGAIN ? { ...clip, savedMessage: '기기에 저장했어요.' } : clip;
  return { ...batch, clips: batch.clips.map(settle) };
}
