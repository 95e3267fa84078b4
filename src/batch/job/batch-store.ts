import type { DBSchema, IDBPTransaction, StoreNames } from 'idb';
import type { BatchClip, BatchOutput, BatchSession, ReviewKey } from '../../model/batch-job';
import { REVIEW_KEYS } from '../../model/creator';
import { onDeviceDatabase, transact } from '../../shared/database';
import { withClip } from './job-clips';

// The jobs of this device, each with its own copy of the source and the finished file of every clip.

interface BatchSchema extends DBSchema {
  sessions: { key: string; value: BatchSession };
  /** The key is the job's id. */
  sources: { key: string; value: Blob };
  /** The key is the clip's id. */
  outputs: { key: string; value: BatchOutput };
}

const open = onDeviceDatabase<BatchSchema>('kovimbra-batches', 1, database => {
  database.createObjectStore('sessions', { keyPath: 'id' });
  database.createObjectStore('sources');
  database.createObjectStore('outputs');
});

async function write<Stores extends StoreNames<BatchSchema>[], Result>(
  stores: [...Stores],
  work: (transaction: IDBPTransaction<BatchSchema, Stores, 'readwrite'>) => Promise<Result>,
): Promise<Result> {
  return transact(await open(), stores, 'readwrite', work, '작업 저장이 중단됐어요.');
}

/** Lists every job, the newest first. */
export async function listBatches(): Promise<BatchSession[]> {
  return (await (await open()).getAll('sessions')).sort((a, b) => b.createdAt - a.createdAt);
}

export async function loadBatch(batchId: string): Promise<BatchSession | undefined> {
  return (await open()).get('sessions', batchId);
}

export async function loadBatchSource(batchId: string): Promise<Blob | undefined> {
  return (await open()).get('sources', batchId);
}

export async function loadBatchOutput(clipId: string): Promise<BatchOutput | undefined> {
  return (await open()).get('outputs', clipId);
}

/** Stores a job and its source, or neither. */
export async function createBatch(batch: BatchSession, source: Blob): Promise<void> {
  await write(['sessions', 'sources'], async transaction => {
    await transaction.objectStore('sessions').put(batch);
    await transaction.objectStore('sources').put(source, batch.id);
  });
}

/** Makes a job's next record of the one that is stored. It may change that, and a failure leaves all as it was. */
export type BatchChange = (stored: BatchSession) => BatchSession;

/**
 * Changes a job in the transaction that reads it, so that no writer undoes another's work, and answers it as written;
 * nothing when it isn't stored. No stored clip is "done" without its file: `output` is stored with the clip that names
 * its request, and a clip that isn't done any more loses its own.
 */
export async function changeBatch(
  batchId: string,
  change: BatchChange,
  output?: BatchOutput,
): Promise<BatchSession | undefined> {
  return write(['sessions', 'outputs'], async transaction => {
    const stored = await transaction.objectStore('sessions').get(batchId);
    if (!stored) return undefined;
    const done = doneClips(stored).map(({ id }) => id);
    const batch = change(stored);
    if (batch === stored) return batch;
    await transaction.objectStore('sessions').put(batch);
    const outputs = transaction.objectStore('outputs');
    const stillDone = doneClips(batch);
    for (const id of done) if (!stillDone.some(clip => clip.id === id)) await outputs.delete(id);
    const owner = output && stillDone.find(({ exportRequestId }) => exportRequestId === output.exportRequestId);
    if (owner) await outputs.put(output, owner.id);
    return batch;
  });
}

const doneClips = ({ clips }: BatchSession): BatchClip[] => clips.filter(({ status }) => status === 'done');

/** Deletes a job with its source and the outputs of its clips. */
export async function deleteBatch(batchId: string): Promise<void> {
  await write(['sessions', 'sources', 'outputs'], async transaction => {
    const batch = await transaction.objectStore('sessions').get(batchId);
    if (!batch) return;
    await Promise.all([
      transaction.objectStore('sessions').delete(batchId),
      transaction.objectStore('sources').delete(batchId),
      ...batch.clips.map(({ id }) => transaction.objectStore('outputs').delete(id)),
    ]);
  });
}

/** Sets one review mark of a clip, and answers the job as written. The clip counts as reviewed with all five. */
export async function markClipReview(
  batchId: string,
  clipId: string,
  key: ReviewKey,
  checked: boolean,
): Promise<BatchSession> {
  const mark = (clip: BatchClip): BatchClip => {
    if (key === 'playback' && checked && clip.status !== 'done')
      throw new Error('완성본을 만든 뒤 재생 검수를 체크해주세요.');
    const review = { ...clip.review, [key]: checked };
    return { ...clip, review, reviewedAt: REVIEW_KEYS.every(point => review[point]) ? Date.now() : null };
  };
  const hasClip = ({ clips }: BatchSession) => clips.some(({ id }) => id === clipId);
  const marked = await changeBatch(batchId, batch => (hasClip(batch) ? withClip(batch, clipId, mark) : batch));
  if (!marked || !hasClip(marked)) throw new Error('검수할 결과가 없어요.');
  return marked;
}
