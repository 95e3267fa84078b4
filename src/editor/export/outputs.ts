import type { DBSchema, IDBPCursorWithValue } from 'idb';
import { createReceipts, recheckSaved, type SaveOutcome, type SaveSteps, savedMedia } from '../../bridge/receipts';
import type { EditorOutput, OutputOwner } from '../../model/editor-output';
import { type ExportMediaRef, exportIdOf, type WriteFile } from '../../model/export-media';
import type { Project } from '../../model/project';
import { editorOwnerKey, editorRenderKey } from '../../model/render-key';
import { onDeviceDatabase, transact } from '../../shared/database';
import { isSameShort, keptSeconds } from '../../timeline/kept-time';

// Finished exports. They stay on the device, file and all, until the creator has saved them and made newer ones. The
// record of a saved one outlives its file: it leads from the video in the library back to the project.

interface OutputsSchema extends DBSchema {
  outputs: { key: string; value: EditorOutput; indexes: { ownerCreated: [ownerKey: string, createdAt: number] } };
}

const openOutputs = onDeviceDatabase<OutputsSchema>('kovimbra-editor-outputs', 1, database => {
  database.createObjectStore('outputs', { keyPath: 'id' }).createIndex('ownerCreated', ['ownerKey', 'createdAt']);
});

const NO_ROOM = '완성본 보관 공간을 확인해주세요.';

/** Outputs that a full device has refused, without their files. It may have room by the time that those are saved. */
const refused = new Map<string, EditorOutput>();

/**
 * Stores a finished file. Older outputs of the owner make room: the saved ones at once, the others where space runs
 * out.
 */
export async function storeEditorOutput(output: EditorOutput): Promise<void> {
  refused.set(output.id, { ...output, blob: new Blob() });
  await put(output).catch(async () => {
    // Where nothing fits, a record could not be written without its file either.
    await makeRoom(outdated => outdated.delete());
    await put(output);
  });
  refused.delete(output.id);
  // The output is stored, whatever becomes of the others.
  await makeRoom(dropSavedFile).catch(() => undefined);
}

async function put(output: EditorOutput): Promise<void> {
  const database = await openOutputs();
  // Saved again, it has another file.
  exportIds.delete(output.id);
  await transact(
    database,
    ['outputs'],
    'readwrite',
    transaction => transaction.objectStore('outputs').put(output),
    NO_ROOM,
  );
}

type OutputCursor = IDBPCursorWithValue<OutputsSchema, ['outputs'], 'outputs', 'ownerCreated', 'readwrite'>;

/** Runs `drop` on each output that still has its file and isn't its owner's newest. */
async function makeRoom(drop: (outdated: OutputCursor) => unknown): Promise<void> {
  const database = await openOutputs();
  await transact(database, ['outputs'], 'readwrite', async transaction => {
    let owner = '';
    let next = await transaction.objectStore('outputs').index('ownerCreated').openCursor(null, 'prev');
    while (next) {
      const { ownerKey, blob } = next.value;
      if (ownerKey === owner && blob.size) await drop(next);
      owner = ownerKey;
      next = await next.continue();
    }
  });
}

async function dropSavedFile(outdated: OutputCursor): Promise<void> {
  const { saved, linked, snapshot, ...output } = outdated.value;
  if (!saved || !linked) return;
  await outdated.update({ ...output, saved, linked, snapshot: withoutSource(snapshot), blob: new Blob() });
}

/** The short alone. What was found in the whole source is large, and its project has it. */
const withoutSource = ({ poster, recommendations, sourceTranscript, trimHistory, ...short }: Project): Project => short;

/** Removes the finished files of one project, or of all. Those of batch clips stay with their jobs. */
export async function removeProjectOutputs(projectId?: string): Promise<void> {
  const isMeant = ({ owner }: EditorOutput) =>
    owner.kind === 'project' && (projectId ?? owner.projectId) === owner.projectId;
  for (const output of refused.values()) if (isMeant(output)) refused.delete(output.id);
  await transact(await openOutputs(), ['outputs'], 'readwrite', async transaction => {
    for (let next = await transaction.objectStore('outputs').openCursor(); next; next = await next.continue()) {
      if (isMeant(next.value)) await next.delete();
    }
  });
}

function rangeOf(owner: OutputOwner): IDBKeyRange {
  const key = editorOwnerKey(owner);
  return IDBKeyRange.bound([key, 0], [key, Number.MAX_SAFE_INTEGER]);
}

/** The first of an owner's outputs, from the newest on. */
const newestOf = async (owner: OutputOwner) =>
  (await openOutputs()).transaction('outputs').store.index('ownerCreated').openCursor(rangeOf(owner), 'prev');

/**
 * The id that the takes of one short share, for a new output. Of a project that has made none yet it is the project's own,
 * and absent: what was typed for the project belongs to its first short.
 */
export async function shortIdOf({ id, owner, snapshot }: EditorOutput): Promise<string | undefined> {
  const newest = await newestOf(owner);
  for (let earlier = newest; earlier; earlier = await earlier.continue()) {
    if (isSameShort(earlier.value.snapshot, snapshot)) return earlier.value.shortId;
  }
  return newest ? id : undefined;
}

/**
 * The newest finished file of a short, else of its owner, if there is one. It counts as saved only while the device has it.
 */
export async function latestEditorOutput(owner: OutputOwner, short?: Project): Promise<EditorOutput | undefined> {
  const cursor = await newestOf(owner);
  const newest = cursor?.value;
  for (let made = cursor; short && made; made = await made.continue()) {
    if (made.value.blob.size && isSameShort(made.value.snapshot, short)) return asOfNow(made.value);
  }
  return newest && asOfNow(newest);
}

async function asOfNow(stored: EditorOutput): Promise<EditorOutput> {
  const output = await recheckSaved(stored);
  return { ...output, linked: output.saved && output.linked };
}

/** What the key of a record ends with that has edits and no file. */
const EDITED = ':edited';

/** The ids of saved files by those of their outputs. A list of videos asks for each of them, and a record is large. */
const exportIds = new Map<string, string>();

/** The record behind a finished file that was saved under this id, if it was made from a project. */
export async function outputOfExport(id: string): Promise<EditorOutput | undefined> {
  const database = await openOutputs();
  for (const key of await database.getAllKeys('outputs')) {
    if (key.endsWith(EDITED) || (exportIds.has(key) && exportIds.get(key) !== id)) continue;
    const output = await database.get('outputs', key);
    const exportId = exportIdOf(output?.media);
    if (exportId) exportIds.set(key, exportId);
    if (exportId === id && output?.owner.kind === 'project') return output;
  }
  return undefined;
}

/** The project behind a finished file that was saved under this id, as it was when the file was made. */
export const projectOfExport = async (id: string): Promise<Project | undefined> => (await outputOfExport(id))?.snapshot;

export type EditorSave = SaveOutcome<EditorOutput>;

interface EditorSaveSteps extends Omit<SaveSteps<EditorOutput>, 'finish'> {
  /** Records the save with the owner. */
  link?(output: EditorOutput): Promise<void>;
}

const receipts = createReceipts<EditorOutput>({
  unrecorded: '파일은 저장됐어요. 저장 기록을 다시 저장해주세요.',
  isComplete: ({ saved, linked }) => saved && linked,
});

export const { pending: pendingEditorSave, needsRecording: editorSaveNeedsRecording } = receipts;

/** Saves an output to the device and records that with its owner. It never fails, and outlives the editor. */
export function saveEditorOutput({ link, ...steps }: EditorSaveSteps): Promise<EditorSave> {
  return receipts.save({
    ...steps,
    async finish(output) {
      await link?.(output);
      const linked = { ...output, linked: true };
      await steps.persist(linked);
      return linked;
    },
  });
}

const editsOf = ({ id }: { id: string }) => id + EDITED;

/**
 * Stores the short of a finished file as it is edited, or drops what was stored. `linked` says that its project has the
 * same. It is an output without a film, so that every edit is a small write, and without an owner who would find it.
 */
export async function storeEdits(
  { owner, ...film }: Pick<EditorOutput, 'id' | 'owner'>,
  edited: Project | undefined,
  linked: boolean,
  since?: number,
): Promise<void> {
  const id = editsOf(film);
  const file = { blob: new Blob(), name: '', duration: 0, renderKey: '', exportRequestId: '', saved: false };
  if (edited) await put({ ...file, id, owner, ownerKey: id, snapshot: edited, linked, since, createdAt: Date.now() });
  else await (await openOutputs()).delete('outputs', id);
}

/**
 * Stores a project as its editor leaves it, for its finished files. The next short may be given another template and texts
 * before the editor opens: those are no edits of the last one.
 */
export async function storeWork(project: Project): Promise<void> {
  const owner: OutputOwner = { kind: 'project', projectId: project.id };
  const database = await openOutputs();
  if (!(await database.countFromIndex('outputs', 'ownerCreated', rangeOf(owner)))) return;
  const before = await database.get('outputs', editsOf(project));
  const stays = !before || isCorrected(project, before.snapshot);
  await storeEdits({ id: project.id, owner }, withoutSource(project), true, stays ? before?.since : Date.now());
}

/** Whether a project still is the short that was made of it: the next one may be a small part of a long one. */
function isCorrected(project: Project, made: Project): boolean {
  const [shorter = 0, longer = 0] = [keptSeconds(project), keptSeconds(made)].sort((a, b) => a - b);
  return shorter > longer / 2 && isSameShort(project, made);
}

/**
 * The short of a finished file as it was edited last: in its project while that still was this short, or with the file. What
 * a newer file on the device has belongs to that one.
 */
export async function shortOfOutput(output: EditorOutput): Promise<Project> {
  const database = await openOutputs();
  const edits = await database.get('outputs', editsOf(output));
  const work = await database.get('outputs', editsOf(output.snapshot));
  const newer: EditorOutput[] = [];
  for (let made = await newestOf(output.owner); made && made.value.id !== output.id; made = await made.continue()) {
    newer.push(made.value);
  }
  const isOnDevice = async (isMeant: (made: EditorOutput) => boolean) => {
    for (const made of newer.filter(isMeant)) if ((await asOfNow(made)).saved) return true;
    return false;
  };
  const last = edits ?? output;
  // A project that comes back from a part of which it has made a film has the look of that one.
  const wasAway = newer.some(
    ({ snapshot, createdAt }) =>
      createdAt > last.createdAt && createdAt <= (work?.since ?? 0) && !isCorrected(snapshot, output.snapshot),
  );
  // Edits that were made apart from the project stay with their file.
  const goesOn =
    work !== undefined &&
    !wasAway &&
    (!edits || edits.linked) &&
    work.createdAt > last.createdAt &&
    isCorrected(work.snapshot, output.snapshot);
  if (goesOn && !(await isOnDevice(({ snapshot }) => isCorrected(work.snapshot, snapshot)))) return work.snapshot;
  // Its editor can have gone on to another part: that is the film's which was made of it.
  const isOfNewer = ({ snapshot }: EditorOutput) => edits !== undefined && isCorrected(edits.snapshot, snapshot);
  if (edits && !isSameShort(edits.snapshot, output.snapshot) && newer.some(isOfNewer)) return output.snapshot;
  const key = edits && editorRenderKey(edits.snapshot);
  return edits && !(await isOnDevice(({ renderKey }) => renderKey === key)) ? edits.snapshot : output.snapshot;
}

/** Saves a stored output that has left its editor, and answers its file on the device; nothing when the record is gone. */
export async function saveStoredOutput(id: string, blob: Blob, write: WriteFile): Promise<ExportMediaRef | undefined> {
  const late = refused.get(id);
  if (late) await storeEditorOutput({ ...late, blob }).catch(() => undefined);
  const stored = await (await openOutputs()).get('outputs', id);
  if (!stored) return undefined;
  const output = { ...(await asOfNow(stored)), blob };
  return savedMedia(await saveEditorOutput({ output, persist: storeEditorOutput, write }));
}
