import { cleanFileName } from '../../bridge/file-names';
import { displayTextProject } from '../../language/display-projection';
import { type BatchSession, completeProduction, productionUpdate } from '../../model/batch-job';
import type { EditorOutput, OutputOwner } from '../../model/editor-output';
import { exportIdOf, rememberExportMedia } from '../../model/export-media';
import type { Project } from '../../model/project';
import { editorOwnerKey, editorRenderKey } from '../../model/render-key';
import type { OutputProject } from '../../model/video-hand-over';
import { cutText } from '../../shared/text';

/** The name of a project's file: its title as it is shown, with the ending of the format. */
export function exportFilename(project: Project, mediaType: string): string {
  const name = cutText(cleanFileName(displayTextProject(project).title), 70) || 'kovimbra';
  return name + (mediaType.includes('mp4') ? '.mp4' : '.webm');
}

/**
 * The record of a file that was just made. `project` is copied, because it goes on being edited; `duration` is the
 * seconds that were recorded.
 */
export function newEditorOutput(
  project: Project,
  owner: OutputOwner,
  file: Blob,
  name: string,
  duration: number,
): EditorOutput {
  const id = crypto.randomUUID();
  return {
    id,
    exportRequestId: id,
    owner: structuredClone(owner),
    ownerKey: editorOwnerKey(owner),
    snapshot: structuredClone(project),
    renderKey: editorRenderKey(project),
    blob: file,
    name,
    duration,
    createdAt: Date.now(),
    saved: false,
  };
}

/** What goes along with a finished file: the project as it was recorded, and the way back to this record. */
export const outputProject = ({ id, media, snapshot, shortId }: EditorOutput): OutputProject => ({
  ...snapshot,
  exportId: exportIdOf(media),
  record: { tool: 'editor', id },
  ...(shortId && { shortId }),
});

/**
 * The job with a saved export in it, and whether that is the clip's `current` output; undefined when the export isn't
 * the job's. `batch` is the job as it is stored at this moment: the editor's own copy may be old.
 */
export function mergeEditorExport(
  batch: BatchSession | undefined,
  output: EditorOutput,
): { batch: BatchSession; current: boolean } | undefined {
  const { owner, media, renderKey, createdAt, exportRequestId } = output;
  if (!batch || owner.kind !== 'batch-clip' || owner.batchId !== batch.id) return undefined;
  if (media?.kind !== 'export' || media.id === undefined) return undefined;
  const merged = structuredClone(batch);
  const clip = merged.clips.find(({ id }) => id === owner.clipId);
  if (!clip) return undefined;

  const isSaved = String(clip.savedMedia?.id) === String(media.id);
  if (editorRenderKey(clip) !== renderKey || (clip.outputCreatedAt ?? 0) > createdAt) {
    clip.exportMediaHistory ??= [];
    if (!isSaved) rememberExportMedia({ savedMedia: media, exportMediaHistory: clip.exportMediaHistory });
    return { batch: merged, current: false };
  }
  if (isSaved && clip.savedExport && clip.exportRequestId === exportRequestId) return { batch, current: false };

  rememberExportMedia(clip);
  Object.assign(clip, {
    status: 'done',
    error: '',
    savedExport: true,
    savedMedia: { ...media },
    savedMessage: '기기에 저장했어요.',
    exportRequestId,
    outputCreatedAt: createdAt,
    review: {},
    reviewedAt: null,
  } satisfies Partial<typeof clip>);
  const { production = productionUpdate(merged, 'saving').production } = merged;
  if (production) merged.production = { ...production, firstSavedAt: production.firstSavedAt ?? Date.now() };
  return { batch: completeProduction(merged), current: true };
}
