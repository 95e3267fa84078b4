import type { BatchClip, BatchSession } from '../../model/batch-job';
import { changeJob } from '../core/current-job';
import { jobOf, type PanelState } from '../core/state';
import { type EditTexts, withStaleClip } from '../job/edited-clips';

/** Changes what the video of a clip shows, and sends the clip back to be made again. */
export async function resetClipOutput(
  state: PanelState,
  clipId: string,
  change: (clip: BatchClip, batch: BatchSession) => BatchClip,
  texts: EditTexts,
): Promise<void> {
  await changeJob(jobOf(state).id, batch => withStaleClip(batch, clipId, clip => change(clip, batch), texts));
  if (!texts.quiet) await state.context.onBatchChange?.();
}
