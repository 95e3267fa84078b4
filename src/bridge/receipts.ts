import { type ExportMediaRef, exportIdOf, type WriteFile } from '../model/export-media';
import { messageOf } from '../shared/text';
import { isVideoSaved } from './output';

// A finished file is saved to the device once: its request id is stored before the write, its receipt after it.

/**
 * Tells by an "end" that a save is over and its record stored, perhaps long after the creator has left the tool that
 * began it.
 */
export const saves = new EventTarget();

/** A finished file, with what is known of its save. */
interface Receipted {
  id: string;
  blob: Blob;
  name: string;
  /** Identifies the save: one that is tried again with the same id writes no second file. */
  exportRequestId?: string;
  /** The file is on the device. */
  saved?: boolean;
  media?: ExportMediaRef;
  /** What the creator was told about the save. */
  savedMessage?: string;
}

/**
 * The output as it is by now: one whose file has been deleted can be saved again. Where nobody can tell, it counts as
 * saved.
 */
export async function recheckSaved<Output extends Receipted>(output: Output): Promise<Output> {
  const id = output.saved && exportIdOf(output.media);
  if (!id || (await isVideoSaved(id).catch(() => true))) return output;
  // A new request, since that of the deleted file has been answered.
  return { ...output, saved: false, media: undefined, savedMessage: undefined, exportRequestId: '' };
}

export type SaveOutcome<Output> =
  { output: Output; saved: true } | { output: Output; saved: false; error: unknown; message: string };

/** The file that a save has left on the device. It fails with the sentence of a save that has left none. */
export function savedMedia(outcome: SaveOutcome<Receipted>): ExportMediaRef | undefined {
  if (!outcome.saved) throw new Error(outcome.message, { cause: outcome.error });
  return outcome.output.media;
}

export interface SaveSteps<Output> {
  output: Output;
  persist(output: Output): Promise<void>;
  write: WriteFile;
  /** What the owner still has to record once the receipt is stored. It answers the record as it is then. */
  finish?(output: Output): Promise<Output>;
}

interface ReceiptOptions<Output> {
  /** The sentence for a file that was written, but whose record could not be stored. */
  unrecorded: string;
  /** Nothing is left to do for this output; by default, when it is saved. */
  isComplete?(output: Output): boolean | undefined;
}

/** The saves of one kind of output, by the output's id. They live as long as the app, not as a screen. */
interface Receipts<Output> {
  /** Saves an output to the device, and never fails. An output has one save at a time, and its file is written once. */
  save(steps: SaveSteps<Output>): Promise<SaveOutcome<Output>>;
  /** Answers the save that is under way. */
  pending(id: string): Promise<SaveOutcome<Output>> | undefined;
  /** Tells whether the file is on the device and must not be written again, but its record isn't complete. */
  needsRecording(id: string): boolean;
}

export function createReceipts<Output extends Receipted>(options: ReceiptOptions<Output>): Receipts<Output> {
  const { isComplete = output => output.saved } = options;
  const pending = new Map<string, Promise<SaveOutcome<Output>>>();
  const unrecorded = new Map<string, Output>();

  /** Each step is stored before the next one begins, so that a save can go on after a restart. */
  async function saveDurably({ output, persist, write, finish }: SaveSteps<Output>): Promise<SaveOutcome<Output>> {
    let record = output;
    try {
      if (!record.saved) {
        const requestId = record.exportRequestId || crypto.randomUUID();
        record = { ...record, exportRequestId: requestId };
        // A full device can still give the file away.
        await persist(record).catch(() => undefined);
        const { persisted, media, message } = await write(record.blob, record.name, { details: true, requestId });
        if (!persisted) throw new Error(message);
        record = { ...record, saved: true, media, savedMessage: message };
      }
      unrecorded.set(record.id, record);
      await persist(record);
      if (finish) record = await finish(record);
      unrecorded.delete(record.id);
      return { output: record, saved: true };
    } catch (error) {
      const message = record.saved ? options.unrecorded : messageOf(error, '저장 공간을 확인하고 다시 시도해주세요.');
      return { output: record, saved: false, error, message };
    }
  }

  return {
    save(steps) {
      const { output } = steps;
      const running = pending.get(output.id);
      if (running) return running;
      const known = unrecorded.get(output.id);
      if (!known && isComplete(output)) return Promise.resolve({ output, saved: true });
      const save = Promise.resolve()
        .then(() => saveDurably({ ...steps, output: known ?? output }))
        .finally(() => {
          pending.delete(output.id);
          saves.dispatchEvent(new Event('end'));
        });
      pending.set(output.id, save);
      return save;
    },
    pending: id => pending.get(id),
    needsRecording: id => unrecorded.has(id),
  };
}
