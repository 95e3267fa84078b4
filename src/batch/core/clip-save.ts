import { isVideoSaved, saveOutput } from '../../bridge/output';
import type { BatchClip, BatchOutput } from '../../model/batch-job';
import { type ExportMediaRef, exportIdOf, type WriteFile } from '../../model/export-media';
import type { ClipRecord } from '../../model/video-hand-over';
import { type BatchSaveResult, saveBatchClip, withEarlierFile } from '../job/batch-saving';
import { loadBatch, loadBatchOutput } from '../job/batch-store';
import { withClip } from '../job/job-clips';
import { changeClip, changeJob, noteJob } from './current-job';
import type { BatchHost } from './state';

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

/** Saves a clip that has left its panel, and answers its file on the device; nothing when it was made anew since. */
export async function saveStoredClip(
  { batchId, clipId, createdAt }: ClipRecord,
  write: WriteFile,
): Promise<ExportMediaRef | undefined> {
  const find = async () => (await loadBatch(batchId))?.clips.find(({ id }) => id === clipId);
  const [clip, output] = await Promise.all([find(), loadBatchOutput(clipId)]);
  if (!clip || !output || clip.status !== 'done' || clip.outputCreatedAt !== createdAt) return undefined;
  const savedId = exportIdOf(clip.savedMedia);
  const isDeleted = savedId !== undefined && !(await isVideoSaved(savedId).catch(() => true));
  const { saved, error } = await saveClip({ batchId, clip, output, isDeleted, write });
  if (!saved) throw error;
  return (await find())?.savedMedia ?? undefined;
}

/** Notes a file of an output that its clip no longer has, because it was changed since. */
export async function noteClipFile(host: BatchHost, record: ClipRecord, file: ExportMediaRef): Promise<void> {
  const { batchId, clipId } = record;
  await tellPosts(host, record, file);
  const clips = (await loadBatch(batchId))?.clips;
  if (!clips?.some(({ id }) => id === clipId)) return;
  await noteJob(batchId, batch => withClip(batch, clipId, clip => withEarlierFile(clip, file)));
}

/** Tells the posts that were planned with an output of a clip of its file. That is saved, whatever becomes of them. */
export async function tellPosts({ neighbours }: BatchHost, record: ClipRecord, file: ExportMediaRef): Promise<void> {
  const link = async () => (await neighbours.load('creator')).linkClipFile(record, file);
  await link().catch(console.warn);
}
