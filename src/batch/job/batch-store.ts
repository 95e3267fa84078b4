import type { DBSchema, IDBPTransaction, StoreNames } from 'idb';
import type { BatchClip, BatchOutput, BatchSession, ReviewKey } from '../../model/batch-job';
import { REVIEW_KEYS } from '../../model/creator';
import type { EditorOutput } from '../../model/editor-output';
import { onDeviceDatabase, transact } from '../../shared/database';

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

/** Stores a job. The outputs of `staleClipIds` go in the same transaction: no stored clip is "done" without its file. */
export async function saveBatch(batch: BatchSession, staleClipIds: readonly string[] = []): Promise<void> {
  await write(['sessions', 'outputs'], async transaction => {
    await transaction.objectStore('sessions').put(batch);
    for (const id of staleClipIds) await transaction.objectStore('outputs').delete(id);
  });
}

/** Stores a job and the finished file of one of its clips, or neither. */
export async function storeBatchOutput(
  batch: BatchSession,
  clip: Pick<BatchClip, 'id'>,
  output: BatchOutput,
): Promise<void> {
  await write(['sessions', 'outputs'], async transaction => {
    await transaction.objectStore('sessions').put(batch);
    await transaction.objectStore('outputs').put(output, clip.id);
  });
}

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

/** Links a file that the editor has saved to its clip, in the job as it is stored at that moment. */
export async function recordEditorBatchOutput(output: EditorOutput): Promise<void> {
  const { owner, blob, name, duration, createdAt, exportRequestId } = output;
  if (owner.kind !== 'batch-clip') return;
  const { mergeEditorExport } = await import('../../editor/export/output-data');
  await transact(
    await open(),
    ['sessions', 'outputs'],
    'readwrite',
    async transaction => {
      const sessions = transaction.objectStore('sessions');
      const merged = mergeEditorExport(await sessions.get(owner.batchId), output);
      if (!merged) return;
      await sessions.put(merged.batch);
      if (!merged.current) return;
      const file = { blob, name, duration, createdAt, exportRequestId, poster: '' };
      await transaction.objectStore('outputs').put(file, owner.clipId);
    },
    '저장한 영상의 작업 기록을 확인해주세요.',
  );
}

/** Sets one review mark of a clip, and answers the job as written. The clip counts as reviewed with all five. */
export async function markClipReview(
  batchId: string,
  clipId: string,
  key: ReviewKey,
  checked: boolean,
): Promise<BatchSession> {
  return write(['sessions'], async transaction => {
    const store = transaction.objectStore('sessions');
    const batch = await store.get(batchId);
    const clip = batch?.clips.find(({ id }) => id === clipId);
    if (!batch || !clip) throw new Error('검수할 결과가 없어요.');
    if (key === 'playback' && checked && clip.status !== 'done')
      throw new Error('완성본을 만든 뒤 재생 검수를 체크해주세요.');
    const review = { ...clip.review, [key]: checked };
    clip.review = review;
    clip.reviewedAt = REVIEW_KEYS.every(point => review[point]) ? Date.now() : null;
    await store.put(batch);
    return batch;
  });
}
