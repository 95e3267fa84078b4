/*
 * Turns one changed field of a clip card into a changed clip and writes it to the panel's job. The
 * edges of the range go through the batch plan, which may bring new commentary with them, while
 * the other fields merge a small patch. Both the card's fields and those of a joined clip's
 * segments end in `resetClipOutput`, apart from the note, which leaves the clip's status and
 * finished file alone.
 */
import { buildReinterpretationNote } from '../../copy/commentary';
import { plannedHints } from '../../copy/planned-hints';
import { typedCaption } from '../../language/display-texts';
import type { BatchClip, BatchSession } from '../../model/batch-job';
import type { TimeSpan } from '../../model/ranges';
import type { TranscriptSegment } from '../../model/transcript';
import { validateClip } from '../../timeline/clip-range';
import { playedLines } from '../../timeline/kept-time';
import { changeClip } from '../core/current-job';
import { jobOf, type PanelState } from '../core/state';
import { updateClipRange } from '../job/batch-plan';
import { edits } from '../job/edited-clips';
import { withSegmentCopy } from '../job/job-clips';
import { resetClipOutput } from './reset';

/** What a field of a card holds. */
interface Entry {
  value: string;
  checked?: boolean;
}

/** What each field changes, besides those of the range. */
const patches: Record<string, (entry: Entry, clip: BatchClip) => Partial<BatchClip>> = {
  title: ({ value }) => ({ title: value }),
  headline: ({ value }) => ({ headline: value }),
  caption: ({ value }, clip) => typedCaption(clip, value),
  // The flag makes `moved` keep this text when the range changes later.
  reinterpretationNote: ({ value }) => ({ reinterpretationNote: value, reinterpretationEdited: true }),
  note: ({ value }) => ({ note: value }),
  // An emptied field counts as 0, since `Number('')` is 0.
  endFrameHoldSeconds: ({ value }) => ({ endFrameHoldSeconds: Number(value) }),
  segmentCopyMode: ({ value }) => ({ segmentCopyMode: value === 'shared' ? 'shared' : 'per-segment' }),
  showReinterpretation: ({ checked }) => ({ showReinterpretation: checked }),
  hideSubtitles: ({ checked }) => ({ hideSubtitles: checked }),
};

/** Takes a field of a card into its clip. One that the clip can't have fails with a sentence, and changes nothing. */
export async function changeField(state: PanelState, clipId: string, field: string, entry: Entry): Promise<void> {
  const { sourceDuration: duration } = state;
  // Runs inside the write, on the clip as it is stored then, so a throw from here leaves the job
  // as it was. A field without a patch spreads nothing.
  const change = (clip: BatchClip, { transcript }: BatchSession) =>
    field === 'start' || field === 'end'
      ? moved(clip, { [field]: Number.parseFloat(entry.value) }, duration, transcript)
      : validateClip({ ...clip, ...patches[field]?.(entry, clip) }, duration);
  if (field !== 'note') await resetClipOutput(state, clipId, change, edits.field);
  else await changeClip(jobOf(state).id, clipId, clip => ({ ...clip, ...patches.note?.(entry, clip) }));
}

function moved(
  clip: BatchClip,
  range: Partial<TimeSpan>,
  duration: number,
  transcript: TranscriptSegment[],
): BatchClip {
  const changed = updateClipRange(clip, range, duration, transcript);
  // Commentary that the creator has typed outlives a new range; only the built one is replaced.
  if (changed.reinterpretationEdited) return changed;
  const { headline } = changed;
  // Taken from the changed clip, so that the new commentary rests on the lines of the new range.
  const cues = playedLines(changed);
  return {
    ...changed,
    reinterpretationNote: buildReinterpretationNote({ ...plannedHints(changed), cues, headline }),
  };
}

/** Takes the title, the commentary or the switch of one segment of a joined clip. `target` reads "1:headline". */
export async function changeSegmentCopy(
  state: PanelState,
  clipId: string,
  target: string,
  { value, checked }: Entry,
): Promise<void> {
  // "1:headline" becomes '1' and 'headline', and the patch `{ headline: value }` then goes to the
  // segment with index 1.
  const [index, field = ''] = target.split(':');
  const patch = { [field]: field === 'showReinterpretation' ? checked : value };
  await resetClipOutput(state, clipId, clip => withSegmentCopy(clip, Number(index), patch), edits.field);
}
