import { cleanFileName } from '../../bridge/file-names';
import { displayTextProject } from '../../language/display-projection';
import {
  type BatchClip,
  type BatchOutput,
  type BatchSession,
  type ProductionPhase,
  type ProductionUpdate,
  productionUpdate,
} from '../../model/batch-job';
import { rememberExportMedia } from '../../model/export-media';
import { claim } from '../../shared/window-lock';
import { forgetPendingRecord } from '../job/batch-saving';
import { createBatch, saveBatch, storeBatchOutput } from '../job/batch-store';
import { isClosed, jobOf, type PanelState, sourceOf } from './state';

// The panel's job and its finished files: the one place where they are claimed, written and let go.

/** Takes a job for this window in place of the one before. Fails with a sentence while another window has it open. */
export async function claimJob(state: PanelState, batchId: string): Promise<void> {
  if (state.claimed?.batchId === batchId) return;
  const release = await claim(`batch-${batchId}`);
  state.claimed?.release();
  state.claimed = { batchId, release };
}

export function releaseJob(state: PanelState): void {
  state.claimed?.release();
  state.claimed = undefined;
}

/** Leaves the panel without a job. */
export function leaveJob(state: PanelState): void {
  dropOutputs(state);
  releaseJob(state);
  state.batch = undefined;
}

/** Stores a new job with a copy of the connected source, and makes it the panel's. */
export async function startJob(state: PanelState, batch: BatchSession): Promise<void> {
  await createBatch(batch, sourceOf(state));
  await claimJob(state, batch.id);
  dropOutputs(state);
  state.batch = batch;
  state.history.unshift(batch);
}

/** Stores the job as it is now, and deletes the files of the clips that have to be made again. */
export async function storeJob(state: PanelState, staleClipIds: readonly string[] = []): Promise<void> {
  const batch = jobOf(state);
  dropOutputs(state, staleClipIds);
  await saveBatch(batch, staleClipIds);
  noteStored(state, batch);
}

/** Makes another record of the job the panel's, but only once it is stored. */
export async function replaceJob(
  state: PanelState,
  batch: BatchSession,
  staleClipIds: readonly string[] = [],
): Promise<void> {
  await saveBatch(batch, staleClipIds);
  state.batch = batch;
  dropOutputs(state, staleClipIds);
  noteStored(state, batch);
}

function noteStored(state: PanelState, batch: BatchSession): void {
  forgetPendingRecord(batch.id);
  state.history = state.history.map(job => (job.id === batch.id ? batch : job));
}

/** Moves the production on. The clips stay the same records. */
export function setPhase(state: PanelState, phase: ProductionPhase, update?: ProductionUpdate): void {
  state.batch = productionUpdate(jobOf(state), phase, update);
}

export function holdOutput(state: PanelState, clipId: string, output: BatchOutput): void {
  dropOutputs(state, [clipId]);
  if (!isClosed(state)) state.outputs.set(clipId, { output, address: URL.createObjectURL(output.blob) });
}

/** Lets go of the files of these clips, or of all. The stored ones stay. */
export function dropOutputs({ outputs }: PanelState, clipIds: readonly string[] = [...outputs.keys()]): void {
  for (const clipId of clipIds) {
    const held = outputs.get(clipId);
    if (held) URL.revokeObjectURL(held.address);
    outputs.delete(clipId);
  }
}

/** Takes from a clip what was said of its last output. A file that was saved of it stays in its history. */
export function forgetOutput(clip: BatchClip): void {
  rememberExportMedia(clip);
  Object.assign(clip, { savedExport: false, savedMedia: null, review: {}, reviewedAt: null });
}

/** Makes a finished file the clip's current output, and stores both together. */
export async function rememberOutput(
  state: PanelState,
  clip: BatchClip,
  file: Omit<BatchOutput, 'name' | 'createdAt' | 'exportRequestId'>,
): Promise<void> {
  const name = cleanFileName(displayTextProject(clip).title) + (file.blob.type.includes('mp4') ? '.mp4' : '.webm');
  const output = { ...file, name, createdAt: Date.now(), exportRequestId: crypto.randomUUID() };
  const { exportRequestId, createdAt: outputCreatedAt } = output;
  forgetOutput(clip);
  Object.assign(clip, { status: 'done', error: '', savedMessage: '', exportRequestId, outputCreatedAt });
  const batch = jobOf(state);
  try {
    await storeBatchOutput(batch, clip, output);
  } catch (error) {
    Object.assign(clip, { status: 'error', error: '기기 공간이 부족해 결과를 보관하지 못했어요.' });
    dropOutputs(state, [clip.id]);
    throw error;
  }
  noteStored(state, batch);
  holdOutput(state, clip.id, output);
}
