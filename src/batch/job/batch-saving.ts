import { saves } from '../../bridge/receipts';
import { assertDisplayTranslation } from '../../language/display-projection';
import { type BatchClip, type BatchOutput, type BatchSession, productionUpdate } from '../../model/batch-job';
import { type ExportMediaRef, rememberExportMedia, type SavedOutput, type WriteFile } from '../../model/export-media';
import type { BatchChange } from './batch-store';
import { withClip } from './job-clips';
import { errorMessage, withFailure } from './production-messages';

// A clip reaches the device once: the id of its request is stored before the write, the receipt after it.

interface BatchSave {
  batchId: string;
  /** The clip as it is now. */
  clip: BatchClip;
  output: BatchOutput | undefined;
  /** Stores a change of the job. */
  persist(change: BatchChange): Promise<BatchSession>;
  /** Stores what has happened. Where that fails, the next write of the job takes it along. */
  note(change: BatchChange): Promise<BatchSession>;
  write: WriteFile;
}

export interface BatchSaveResult {
  /** The clip's current output is on the device, and the stored job says so. */
  saved: boolean;
  error?: unknown;
}

/** The save that is under way, by job. It may outlive the panel that began it. */
const pending = new Map<string, { clipId: string; result: Promise<BatchSaveResult> }>();

/** The jobs with a file on the device that their stored record doesn't know of yet. */
const unrecorded = new Set<string>();

export const hasPendingBatchSaves = (): boolean => pending.size > 0;

export const batchSaveNeedsRecording = (batchId: string): boolean => unrecorded.has(batchId);

/** Hears that the record of a job has been stored with all that was noted, or deleted. */
export function forgetPendingRecord(batchId: string): void {
  unrecorded.delete(batchId);
}

/** Saves a clip's output to the device. It answers its failures; only a second clip of a job at work is refused. */
export async function saveBatchClip(save: BatchSave): Promise<BatchSaveResult> {
  const { batchId, clip, output } = save;
  const running = pending.get(batchId);
  if (running?.clipId === clip.id) return running.result;
  if (running) throw new Error('영상 저장 중이에요. 완료 후 다시 시도해주세요.');
  if (!output || clip.status !== 'done') return { saved: false };
  if (clip.savedExport && !unrecorded.has(batchId)) return { saved: true };

  const result = Promise.resolve()
    .then(() => writeAndRecord(save, output))
    .finally(() => {
      pending.delete(batchId);
      saves.dispatchEvent(new Event('end'));
    });
  pending.set(batchId, { clipId: clip.id, result });
  return result;
}

async function writeAndRecord(save: BatchSave, output: BatchOutput): Promise<BatchSaveResult> {
  const { batchId, clip, persist, note } = save;
  try {
    if (!clip.savedExport) await writeFile(save, output);
    // A receipt that was refused once may find room now. It goes with any write.
    if (unrecorded.has(batchId)) await persist(batch => ({ ...batch }));
    return { saved: true };
  } catch (error) {
    const savedMessage = errorMessage(error);
    const failed = (batch: BatchSession) =>
      withFailure(
        withClip(batch, clip.id, stored => ({ ...stored, savedMessage })),
        error,
        { phase: 'saving' },
      );
    if (!unrecorded.has(batchId)) await note(failed).catch(() => undefined);
    return { saved: false, error };
  }
}

async function writeFile({ batchId, clip, persist, note, write }: BatchSave, output: BatchOutput): Promise<void> {
  assertDisplayTranslation(clip);
  const requestId = clip.exportRequestId || output.exportRequestId || crypto.randomUUID();
  const identify = (stored: BatchClip) => ({ ...stored, exportRequestId: requestId });
  await persist(batch => productionUpdate(withClip(batch, clip.id, identify), 'saving'));
  const receipt = await write(output.blob, output.name, { details: true, requestId });
  if (!receipt.persisted) throw new Error(`${receipt.message} 완료 분량에는 기록하지 않았어요.`);
  unrecorded.add(batchId);
  await note(batch => {
    const { production } = batch;
    const saved = withClip(batch, clip.id, stored => withReceipt(stored, requestId, receipt));
    return production
      ? { ...saved, production: { ...production, firstSavedAt: production.firstSavedAt ?? Date.now() } }
      : saved;
  }).catch(() => undefined);
}

/** The clip with its file on the device. One of an output that it no longer has goes into its history. */
function withReceipt(clip: BatchClip, requestId: string, { media, message }: SavedOutput): BatchClip {
  if (clip.exportRequestId === requestId) {
    return { ...clip, savedExport: true, savedMedia: media, savedMessage: message };
  }
  return withEarlierFile(clip, media);
}

/** The clip with a file of an output that it no longer has. */
export function withEarlierFile(clip: BatchClip, savedMedia: ExportMediaRef | undefined): BatchClip {
  const exportMediaHistory = [...(clip.exportMediaHistory ?? [])];
  rememberExportMedia({ savedMedia, exportMediaHistory });
  return { ...clip, exportMediaHistory };
}
