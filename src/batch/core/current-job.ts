import { cleanFileName } from '../../bridge/file-names';
import { displayTextProject } from '../../language/display-projection';
import { type BatchClip, type BatchOutput, type BatchSession, completeProduction } from '../../model/batch-job';
import { claim } from '../../shared/window-lock';
import { forgetPendingRecord } from '../job/batch-saving';
import {
  type BatchChange,
  changeBatch,
  createBatch,
  deleteBatch,
  loadBatch,
  loadBatchOutput,
} from '../job/batch-store';
import { clipOf, withClip, withoutOutput } from '../job/job-clips';
import { SOURCE_MISSING } from '../job/production-messages';
import { isClosed, type PanelState, sourceOf } from './state';

// The one place that writes jobs. A change is a function of the job as it is stored at that moment, because a save, an
// editor or another window may have written it since the panel read it. The panel follows every write of its job.

/** The panel of each job that one shows. Saves and editors outlive their panel, and know a job by its id. */
const panels = new Map<string, PanelState>();

/** What has happened to a job and could not be stored yet. The next write takes it along. */
const notes = new Map<string, BatchChange[]>();

const withNotes = (batch: BatchSession): BatchSession =>
  (notes.get(batch.id) ?? []).reduce((job, note) => note(job), batch);

/**
 * Changes a job, and answers it as it was written. When the change fails or can't be stored, the job stays as it was.
 * `output` is the finished file of the clip that takes its request id.
 */
export async function changeJob(batchId: string, change: BatchChange, output?: BatchOutput): Promise<BatchSession> {
  let noted: BatchChange[] = [];
  const changeStored = (stored: BatchSession) => {
    noted = notes.get(batchId) ?? [];
    return settled(change(withNotes(stored)));
  };
  const batch = await changeBatch(batchId, changeStored, output);
  if (!batch) throw new Error(SOURCE_MISSING);
  const left = notes.get(batchId)?.filter(note => !noted.includes(note));
  if (left?.length) notes.set(batchId, left);
  else forgetNotes(batchId);
  follow(batch, output);
  return batch;
}

/** Changes one clip of a job, as `changeJob` does, and answers the clip. */
export async function changeClip(
  batchId: string,
  clipId: string,
  change: (clip: BatchClip) => BatchClip,
  output?: BatchOutput,
): Promise<BatchClip> {
  const changed = await changeJob(batchId, batch => withClip(batch, clipId, change), output);
  return clipOf(changed, clipId);
}

/**
 * Notes what has happened to a job. This fails too when the note can't be stored, but then the panel shows it all the
 * same, and the next write takes it along. A note itself never fails.
 */
export async function noteJob(batchId: string, note: BatchChange): Promise<BatchSession> {
  try {
    return await changeJob(batchId, note);
  } catch (error) {
    notes.set(batchId, [...(notes.get(batchId) ?? []), note]);
    const batch = panels.get(batchId)?.batch;
    if (batch) follow(note(batch));
    throw error;
  }
}

function forgetNotes(batchId: string): void {
  notes.delete(batchId);
  forgetPendingRecord(batchId);
}

/** With its last clip saved a production is done, whatever else was noted of it on the way. */
function settled(batch: BatchSession): BatchSession {
  const { state = 'done' } = batch.production ?? {};
  return state === 'done' ? batch : completeProduction(batch);
}

function follow(batch: BatchSession, output?: BatchOutput): void {
  const state = panels.get(batch.id);
  if (state?.batch?.id !== batch.id) return;
  state.batch = batch;
  state.history = state.history.map(job => (job.id === batch.id ? batch : job));
  const done = batch.clips.filter(({ status }) => status === 'done');
  dropOutputs(
    state,
    [...state.outputs.keys()].filter(clipId => !done.some(({ id }) => id === clipId)),
  );
  const owner = output && done.find(({ exportRequestId }) => exportRequestId === output.exportRequestId);
  if (owner) holdOutput(state, owner.id, output);
  state.render();
}

/** Takes a job for this window in place of the one before. Fails with a sentence while another window has it open. */
async function claimJob(state: PanelState, batchId: string): Promise<void> {
  if (state.claimed?.batchId === batchId) return;
  const release = await claim(`batch-${batchId}`);
  releaseJob(state);
  state.claimed = { batchId, release };
  panels.set(batchId, state);
}

export function releaseJob(state: PanelState): void {
  if (!state.claimed) return;
  const { batchId, release } = state.claimed;
  if (panels.get(batchId) === state) panels.delete(batchId);
  state.claimed = undefined;
  release();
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

/** Changes a stored job of the connected source, and makes it the panel's. */
export async function resumeJob(state: PanelState, batchId: string, change: BatchChange): Promise<void> {
  await claimJob(state, batchId);
  const batch = await changeJob(batchId, change);
  dropOutputs(state);
  state.batch = batch;
}

/** Makes a stored job and its finished files the panel's, in place of what it shows. */
export async function openJob(state: PanelState, batchId: string): Promise<BatchSession> {
  await claimJob(state, batchId);
  dropOutputs(state);
  Object.assign(state, { batch: undefined, source: undefined, sourceName: '', choices: {}, aiStatus: '' });
  const stored = await loadBatch(batchId);
  if (!stored) throw new Error(SOURCE_MISSING);
  const batch = withNotes(stored);
  for (const { id, status } of batch.clips) {
    const output = status === 'done' ? await loadBatchOutput(id) : undefined;
    if (output?.blob) holdOutput(state, id, output);
  }
  state.batch = batch;
  return batch;
}

/** Deletes the panel's job with its source and its results. The files on the device stay. */
export async function deleteJob(state: PanelState, batchId: string): Promise<void> {
  await deleteBatch(batchId);
  forgetNotes(batchId);
  leaveJob(state);
  state.history = state.history.filter(({ id }) => id !== batchId);
}

function holdOutput(state: PanelState, clipId: string, output: BatchOutput): void {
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

/** Makes a finished file the current output of a clip, and stores both together. */
export async function rememberOutput(
  batchId: string,
  clip: BatchClip,
  file: Omit<BatchOutput, 'name' | 'createdAt' | 'exportRequestId'>,
): Promise<void> {
  const name = cleanFileName(displayTextProject(clip).title) + (file.blob.type.includes('mp4') ? '.mp4' : '.webm');
  const output = { ...file, name, createdAt: Date.now(), exportRequestId: crypto.randomUUID() };
  const { exportRequestId, createdAt: outputCreatedAt } = output;
  const finished = (unfinished: BatchClip): BatchClip => ({
    ...withoutOutput(unfinished),
    status: 'done',
    error: '',
    exportRequestId,
    outputCreatedAt,
  });
  try {
    await changeClip(batchId, clip.id, finished, output);
  } catch (cause) {
    throw new Error('기기 공간이 부족해 결과를 보관하지 못했어요.', { cause });
  }
}
