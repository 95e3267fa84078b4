import type { DBSchema } from 'idb';
import type { SavedOutput } from '../../bridge/output';
import type { EditorOutput, OutputOwner } from '../../model/editor-output';
import { editorOwnerKey } from '../../model/render-key';
import { onDeviceDatabase, transact } from '../../shared/database';
import { messageOf } from '../../shared/text';

// Finished exports. They stay on the device, file and all, until the creator has saved them and made newer ones.

interface OutputsSchema extends DBSchema {
  outputs: { key: string; value: EditorOutput; indexes: { ownerCreated: [ownerKey: string, createdAt: number] } };
}

const openOutputs = onDeviceDatabase<OutputsSchema>('kovimbra-editor-outputs', 1, database => {
  database.createObjectStore('outputs', { keyPath: 'id' }).createIndex('ownerCreated', ['ownerKey', 'createdAt']);
});

const NO_ROOM = '완성본 보관 공간을 확인해주세요.';

/**
 * Stores a finished file. Older outputs of the owner make room: the saved ones at once, the others where space runs
 * out.
 */
export async function storeEditorOutput(output: EditorOutput): Promise<void> {
  await put(output).catch(async () => {
    await dropOutdated(() => true);
    await put(output);
  });
  // The output is stored, whatever becomes of the others.
  await dropOutdated(({ saved, linked }) => Boolean(saved && linked)).catch(() => undefined);
}

async function put(output: EditorOutput): Promise<void> {
  const database = await openOutputs();
  await transact(
    database,
    ['outputs'],
    'readwrite',
    transaction => transaction.objectStore('outputs').put(output),
    NO_ROOM,
  );
}

/** Deletes the dispensable outputs that aren't their owner's newest: only the newest can be opened. */
async function dropOutdated(isDispensable: (output: EditorOutput) => boolean): Promise<void> {
  const database = await openOutputs();
  await transact(database, ['outputs'], 'readwrite', async transaction => {
    const outputs = transaction.objectStore('outputs');
    let owner = '';
    let next = await outputs.index('ownerCreated').openCursor(null, 'prev');
    while (next) {
      if (next.value.ownerKey === owner && isDispensable(next.value)) await next.delete();
      owner = next.value.ownerKey;
      next = await next.continue();
    }
  });
}

/** The newest finished file of an owner, if there is one. */
export async function latestEditorOutput(owner: OutputOwner): Promise<EditorOutput | undefined> {
  const key = editorOwnerKey(owner);
  const range = IDBKeyRange.bound([key, 0], [key, Number.MAX_SAFE_INTEGER]);
  const newest = await (await openOutputs())
    .transaction('outputs')
    .store.index('ownerCreated')
    .openCursor(range, 'prev');
  return newest?.value;
}

export type EditorSave =
  { output: EditorOutput; saved: true } | { output: EditorOutput; saved: false; error: unknown; message: string };

export interface EditorSaveSteps {
  output: EditorOutput;
  persist(output: EditorOutput): Promise<void>;
  write(file: Blob, name: string, options: { details: true; requestId: string }): Promise<SavedOutput>;
  /** Records the save with the owner. */
  link?(output: EditorOutput): Promise<void>;
}

// By the id of the output. They live as long as the app, not the editor.
const pending = new Map<string, Promise<EditorSave>>();
/** Outputs whose file is on the device and must not be written again, but whose record isn't complete; by id. */
const unrecorded = new Map<string, EditorOutput>();

export function pendingEditorSave(id: string): Promise<EditorSave> | undefined {
  return pending.get(id);
}

export function editorSaveNeedsRecording(id: string): boolean {
  return unrecorded.has(id);
}

/**
 * Saves an output to the device, and never fails. An output has one save at a time, which outlives the editor and
 * writes the file only once.
 */
export function saveEditorOutput(steps: EditorSaveSteps): Promise<EditorSave> {
  const { id, saved, linked } = steps.output;
  const running = pending.get(id);
  if (running) return running;
  const known = unrecorded.get(id);
  if (!known && saved && linked) return Promise.resolve({ output: steps.output, saved: true });
  const save = Promise.resolve()
    .then(() => saveDurably({ ...steps, output: known ?? steps.output }))
    .finally(() => pending.delete(id));
  pending.set(id, save);
  return save;
}

/** Runs the steps of a save. Each is stored before the next one begins, so that a save can go on after a restart. */
async function saveDurably({ output, persist, write, link }: EditorSaveSteps): Promise<EditorSave> {
  let record = output;
  try {
    if (!record.saved) {
      // With the same id the device doesn't write a second file.
      record = { ...record, exportRequestId: record.exportRequestId || crypto.randomUUID() };
      // A full device can still give the file away.
      await persist(record).catch(() => undefined);
      const { blob, name, exportRequestId: requestId } = record;
      const { persisted, media, message } = await write(blob, name, { details: true, requestId });
      if (!persisted) throw new Error(message);
      record = { ...record, saved: true, media, savedMessage: message };
    }
    unrecorded.set(record.id, record);
    await persist(record);
    await link?.(record);
    record = { ...record, linked: true };
    await persist(record);
    unrecorded.delete(record.id);
    return { output: record, saved: true };
  } catch (error) {
    const message = record.saved
      ? '파일은 저장됐어요. 저장 기록을 다시 저장해주세요.'
      : messageOf(error, '저장 공간을 확인하고 다시 시도해주세요.');
    return { output: record, saved: false, error, message };
  }
}
