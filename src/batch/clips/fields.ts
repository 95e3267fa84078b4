import { buildReinterpretationNote } from '../../copy/commentary';
import type { BatchClip } from '../../model/batch-job';
import { validateClip } from '../../timeline/clip-range';
import { storeJob } from '../core/current-job';
import { jobOf, type PanelState } from '../core/state';
import { updateClipRange, withClip } from '../job/batch-plan';
import { edits, resetClipOutput } from './reset';

/** What a field of a card holds. */
export interface Entry {
  value: string;
  checked?: boolean;
}

/** What each field changes, besides those of the range. */
const patches: Record<string, (entry: Entry) => Partial<BatchClip>> = {
  title: ({ value }) => ({ title: value }),
  headline: ({ value }) => ({ headline: value }),
  caption: ({ value }) => ({ caption: value, autoSubtitles: false }),
  reinterpretationNote: ({ value }) => ({ reinterpretationNote: value, reinterpretationEdited: true }),
  note: ({ value }) => ({ note: value }),
  endFrameHoldSeconds: ({ value }) => ({ endFrameHoldSeconds: Number(value) }),
  segmentCopyMode: ({ value }) => ({ segmentCopyMode: value === 'shared' ? 'shared' : 'per-segment' }),
  showReinterpretation: ({ checked }) => ({ showReinterpretation: checked }),
  hideSubtitles: ({ checked }) => ({ hideSubtitles: checked }),
};

/** Takes a field of a card into its clip. One that the clip can't have fails with a sentence, and changes nothing. */
export async function changeField(state: PanelState, clip: BatchClip, field: string, entry: Entry): Promise<void> {
  const changed =
    field === 'start' || field === 'end'
      ? moved(state, clip, { [field]: Number.parseFloat(entry.value) })
      : validateClip({ ...clip, ...patches[field]?.(entry) }, state.sourceDuration);
  state.batch = withClip(jobOf(state), changed);
  if (field !== 'note') return resetClipOutput(state, changed, edits.field);
  await storeJob(state);
  state.render();
}

function moved(state: PanelState, clip: BatchClip, range: { start?: number; end?: number }): BatchClip {
  const changed = updateClipRange(clip, range, state.sourceDuration, jobOf(state).transcript);
  if (changed.reinterpretationEdited) return changed;
  const { subtitleCues: cues, transcript, headline, note } = changed;
  return { ...changed, reinterpretationNote: buildReinterpretationNote({ cues, transcript, headline, note }) };
}

/** Takes the title, the commentary or the switch of one segment of a joined clip. `target` reads "1:headline". */
export async function changeSegmentCopy(
  state: PanelState,
  clip: BatchClip,
  target: string,
  entry: Entry,
): Promise<void> {
  const [index, field] = target.split(':');
  const segment = clip.segmentCopy?.[Number(index)];
  if (!segment) return;
  if (field === 'showReinterpretation') segment[field] = entry.checked;
  else if (field === 'headline' || field === 'reinterpretationNote') segment[field] = entry.value;
  await resetClipOutput(state, clip, edits.field);
}
