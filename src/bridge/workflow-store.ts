import type { DBSchema } from 'idb';
import type { WorkflowOutput } from '../model/workflow';
import { onDeviceDatabase, transact } from '../shared/database';

interface Outputs extends DBSchema {
  outputs: { key: string; value: WorkflowOutput };
}

/** The key under which the workflow's current output stands, besides its own id. */
const LATEST = 'latest';

const openOutputs = onDeviceDatabase<Outputs>('kovimbra-workflow', 1, database => {
  database.createObjectStore('outputs');
});

type OutputDetails = Partial<Omit<WorkflowOutput, 'blob' | 'name' | 'projectId'>> & {
  /** The next start of the app goes on with the output. One that is kept for the calendar alone leaves the current one. */
  isCurrent?: boolean;
};

/** Keeps a finished video, as the current output of the workflow unless it says otherwise. */
export async function storeWorkflowOutput(
  file: Blob,
  name: string,
  projectId: string,
  details: OutputDetails = {},
): Promise<WorkflowOutput> {
  const {
    id = crypto.randomUUID(),
    createdAt = Date.now(),
    uploadSource,
    exportId,
    duration,
    record,
    isCurrent = true,
    shortId,
  } = details;
  const output: WorkflowOutput = {
    id,
    blob: file,
    name,
    projectId,
    createdAt,
    ...(uploadSource && { uploadSource }),
    ...(exportId !== undefined && { exportId }),
    ...(duration && duration > 0 && { duration }),
    ...(record && { record }),
    ...(shortId && { shortId }),
  };
  return transact(
    await openOutputs(),
    ['outputs'],
    'readwrite',
    async transaction => {
      const outputs = transaction.objectStore('outputs');
      await Promise.all([outputs.put(output, id), isCurrent && outputs.put(output, LATEST)]);
      return output;
    },
    '완성본을 연결하지 못했어요.',
  );
}

/** A stored output by its id, or the current one. */
export async function loadWorkflowOutput(id = LATEST): Promise<WorkflowOutput | undefined> {
  return transact(await openOutputs(), ['outputs'], 'readonly', transaction =>
    transaction.objectStore('outputs').get(id),
  );
}

/** Removes the outputs but for the current one and those that are still `wanted`. */
export async function dropWorkflowOutputs(wanted: (id: string) => boolean): Promise<void> {
  await transact(await openOutputs(), ['outputs'], 'readwrite', async transaction => {
    const outputs = transaction.objectStore('outputs');
    const current = await outputs.get(LATEST);
    const old = (await outputs.getAllKeys()).filter(id => id !== LATEST && id !== current?.id && !wanted(id));
    await Promise.all(old.map(id => outputs.delete(id)));
  });
}
