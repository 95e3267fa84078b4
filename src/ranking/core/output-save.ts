import { saveOutput } from '../../bridge/output';
import { createReceipts, recheckSaved, type SaveOutcome, savedMedia } from '../../bridge/receipts';
import type { ExportMediaRef, WriteFile } from '../../model/export-media';
import type { RankingOutput } from '../model/project-data';
import { rankingLoadOutput, rankingRecordOutput } from '../store/ranking-store';
import { queueSave } from './autosave';
import { whileLocked } from './lock';
import { fail, isDisposed, type Studio } from './state';

// A finished ranking goes to the device once. A save outlives the screen that began it.

const receipts = createReceipts<RankingOutput>({ unrecorded: '영상은 저장됐어요. 저장 기록을 다시 저장해주세요.' });

export const { pending: pendingRankingSave, needsRecording: rankingSaveNeedsRecording } = receipts;

/** Only the output's own record is written: a late save brings back neither an older draft nor its selection. */
export function saveRankingOutput(
  output: RankingOutput,
  write: WriteFile = saveOutput,
): Promise<SaveOutcome<RankingOutput>> {
  return receipts.save({
    output,
    persist: rankingRecordOutput,
    write: (file, name, options) => write(file, name, { ...options, titleOnly: true }),
  });
}

/** Saves an output that has left the studio, and answers its file on the device; nothing when the record is gone. */
export async function saveStoredRanking(id: string, blob: Blob, write: WriteFile): Promise<ExportMediaRef | undefined> {
  const stored = await rankingLoadOutput(id);
  return stored && savedMedia(await saveRankingOutput({ ...(await recheckSaved(stored)), blob }, write));
}

/** Shows how a save has ended, if the studio is still on its output. Answers the outcome then. */
export async function followSave(
  studio: Studio,
  save: Promise<SaveOutcome<RankingOutput>>,
): Promise<SaveOutcome<RankingOutput> | undefined> {
  studio.paint();
  const outcome = await save;
  const { output } = outcome;
  if (isDisposed(studio) || studio.output?.id !== output.id) return undefined;
  studio.output = output;
  // A full store had refused the output, and has taken it with the receipt.
  if (outcome.saved && studio.project.outputId !== output.id) {
    studio.project.outputId = output.id;
    void queueSave(studio);
  }
  studio.paint();
  if (!outcome.saved) fail(studio, new Error(outcome.message));
  return outcome;
}

/**
 * Follows a save of the current output that an earlier visit or another draft has left running. What was saved earlier
 * may have been deleted since.
 */
export function observeOutputSave(studio: Studio): void {
  const save = studio.output && pendingRankingSave(studio.output.id);
  if (save) void followSave(studio, save);
  else void noticeDeletion(studio);
}

/** Offers to save the current output again when its file has been deleted. */
export async function noticeDeletion(studio: Studio): Promise<void> {
  const { output } = studio;
  const current = output && (await recheckSaved(output));
  if (current === output || isDisposed(studio) || studio.output !== output) return;
  studio.output = current;
  studio.paint();
}

/** Saves the current output, also while the draft can't be stored: on a full device the file is all there is. */
export async function saveCurrentOutput(studio: Studio): Promise<void> {
  const { output } = studio;
  if (!output) return;
  studio.error = '';
  const outcome = await whileLocked(studio, () => followSave(studio, saveRankingOutput(output)));
  if (outcome?.saved) studio.context.toast(outcome.output.savedMessage || '파일이 저장되어 있어요.');
}
