import type { BatchClip, BatchSession } from '../../model/batch-job';
import { rememberExportMedia } from '../../model/export-media';
import type { Project } from '../../model/project';
import type { SegmentCopyEntry } from '../../model/segment-copy';

// The clips of a job. A job comes back from here as a copy, and keeps the records of the clips that didn't change.

/** The clip of that id. Fails with a sentence for one that the job hasn't got. */
export function clipOf({ clips }: BatchSession, clipId: string): BatchClip {
  const clip = clips.find(({ id }) => id === clipId);
  if (!clip) throw new Error('원본 편집 작업을 확인해주세요.');
  return clip;
}

/** A copy of a job with one of its clips changed. */
export function withClip(batch: BatchSession, clipId: string, change: (clip: BatchClip) => BatchClip): BatchSession {
  const clip = clipOf(batch, clipId);
  return { ...batch, clips: batch.clips.map(other => (other === clip ? change(clip) : other)) };
}

/** What the job says of a clip. Who works on a copy has it as it was when the copy was made. */
const PRODUCTION_FIELDS = [
  'id',
  'status',
  'error',
  'exportRequestId',
  'outputCreatedAt',
  'savedExport',
  'savedMedia',
  'savedMessage',
  'exportMediaHistory',
  'review',
  'reviewedAt',
] as const satisfies readonly (keyof BatchClip)[];

/** An edited copy of a clip in the clip's place, so that what was removed from it is gone. */
export function editedClip(clip: BatchClip, project: Project): BatchClip {
  const production = Object.fromEntries(PRODUCTION_FIELDS.map(field => [field, clip[field]]));
  return { ...structuredClone(project), status: clip.status, ...production };
}

/** The clip without what was said of its last output. A file that was saved of it stays in its history. */
export function withoutOutput(clip: BatchClip): BatchClip {
  const forgotten = { ...clip, exportMediaHistory: clip.exportMediaHistory?.slice() };
  rememberExportMedia(forgotten);
  return { ...forgotten, savedExport: false, savedMedia: null, savedMessage: '', review: {}, reviewedAt: null };
}

/** The clip with other texts for one segment of its joined video. */
export function withSegmentCopy(clip: BatchClip, index: number, patch: Partial<SegmentCopyEntry>): BatchClip {
  const change = (entry: SegmentCopyEntry, at: number) => (at === index ? { ...entry, ...patch } : entry);
  return { ...clip, segmentCopy: clip.segmentCopy?.map(change) };
}
