import { isVideoSaved, saveOutput } from '../../bridge/output';
import type { BatchClip, BatchOutput } from '../../model/batch-job';
import { type ExportMediaRef, exportIdOf, rememberExportMedia, type WriteFile } from '../../model/export-media';
import type { OutputRecord } from '../../model/video-hand-over';
import { type BatchSaveResult, saveBatchClip } from '../job/batch-saving';
import { loadBatch, loadBatchOutput } from '../job/batch-store';
import { withClip } from '../job/job-clips';
import { changeClip, changeJob, noteJob } from './current-job';

// The way of a finished clip to the device: from the panel, or from the step that it was handed on to.

interface ClipSave {
  batchId: string;
  clip: BatchClip;
  output: BatchOutput;
  /** The file of an earlier save is gone from the device. */
  isDeleted: boolean;
  write?: WriteFile;
}

/** Saves a clip's current output and records that with its job. It answers its failures. */
export async function saveClip({ isDeleted, clip, write = saveOutput, ...save }: ClipSave): Promise<BatchSaveResult> {
  const { batchId } = save;
  return saveBatchClip({
    ...save,
    clip: isDeleted ? await changeClip(batchId, clip.id, withoutFile) : clip,
    persist: change => changeJob(batchId, change),
    note: change => noteJob(batchId, change),
    write,
  });
}

/** The clip as one to be saved. It gets a new request, since that of the deleted file has been answered. */
const withoutFile = (clip: BatchClip): BatchClip => ({
  ...clip,
  ...{ savedExport: false, savedMedia: null, savedMessage: '', exportRequestId: crypto.randomUUID() },
});

/** Saves a clip that has left its panel, and answers its file on the device; nothing when the clip is gone. */
export async function saveStoredClip(
  { batchId, clipId, createdAt }: OutputRecord & { tool: 'batch' },
  write: WriteFile,
  file?: Pick<BatchOutput, 'blob' | 'name'>,
): Promise<ExportMediaRef | undefined> {
  const find = async () => (await loadBatch(batchId))?.clips.find(({ id }) => id === clipId);
  const [clip, output] = await Promise.all([find(), loadBatchOutput(clipId)]);
  if (!clip) return undefined;
  if (!output || clip.status !== 'done' || clip.outputCreatedAt !== createdAt) {
    if (!file) return undefined;
    // The clip was changed since. The file leads back to it all the same.
    const { media } = await write(file.blob, file.name, { details: true, requestId: crypto.randomUUID() });
    const remember = (owner: BatchClip) => {
      const exportMediaHistory = [...(owner.exportMediaHistory ?? [])];
      rememberExportMedia({ savedMedia: media, exportMediaHistory });
      return { ...owner, exportMediaHistory };
    };
    if (media) await noteJob(batchId, batch => withClip(batch, clipId, remember)).catch(() => undefined);
    return media;
  }
  const savedId = exportIdOf(clip.savedMedia);
  const isDeleted = savedId !== undefined && !(await isVideoSaved(savedId).catch(() => true));
  const { saved, error } = await saveClip({ batchId, clip, output, isDeleted, write });
  if (!saved) throw error;
  return (await find())?.savedMedia ?? undefined;
}
