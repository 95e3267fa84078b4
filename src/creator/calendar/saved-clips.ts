import type { BatchSession } from '../../model/batch-job';
import type { ExportMediaRef } from '../../model/export-media';
import type { ClipRecord } from '../../model/video-hand-over';
import { creatorMediaKey, type MediaLink, withSavedFile } from './creator-media';
import { createCreatorStore } from './creator-store';

// A post that was planned before its short was saved leads to the clip's output, which goes when the clip is made anew or
// its job deleted. So it learns of the file as soon as there is one.

/** Tells posts of the files that their jobs know. */
export const linkSavedClips = (batches: readonly BatchSession[]): void =>
  createCreatorStore().relink(media => withSavedFile(media, batches));

/** Tells posts of the file of one output, which its job may no longer have. */
export function linkClipFile({ batchId, clipId, createdAt }: ClipRecord, { id: exportId }: ExportMediaRef): void {
  const output = creatorMediaKey({ kind: 'batch', id: clipId, batchId, revision: createdAt });
  const isPlanned = (media: MediaLink) => !media.exportId && creatorMediaKey(media) === output;
  createCreatorStore().relink(media => (media && isPlanned(media) ? { ...media, exportId } : media));
}
