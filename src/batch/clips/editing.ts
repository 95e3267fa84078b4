import type { EditorContext } from '../../editor/core/context';
import { mergeEditorExport } from '../../editor/export/output-data';
import type { EditorOutput } from '../../model/editor-output';
import type { EditingFields } from '../../model/ranges';
import { editorRenderKey } from '../../model/render-key';
import { formatDuration } from '../../shared/durations';
import { icon } from '../../shared/icons';
import { shortSeconds } from '../../timeline/short-length';
import { tellPosts } from '../core/clip-save';
import { changeJob, noteJob, rememberOutput } from '../core/current-job';
import {
  type BatchHost,
  findClip,
  inheritedContext,
  isClosed,
  jobOf,
  locked,
  type PanelState,
  sourceMetaOf,
  sourceOf,
} from '../core/state';
import { loadBatch } from '../job/batch-store';
import { rendersAnew, withEditedClip, withoutDraft } from '../job/edited-clips';
import { clipOf } from '../job/job-clips';

// A clip in the editor. The editor works on a copy, and each of its calls finds the clip in the job as it is then.

export interface EditOptions {
  /** The dialog with which the editor opens: the lines of the clip, all lines, or the translation. */
  dialog?: 'captions' | 'full' | 'translation';
  /** The panel was opened only for this edit, and closes with an editor that has changed nothing. */
  directOnly?: boolean;
}

/** Opens the editor over the panel, and settles when it is open. */
export async function edit(state: PanelState, clipId: string, options: EditOptions = {}): Promise<void> {
  if (!findClip(state, clipId) || locked(state)) return;
  const { openEditor } = await import('../../editor/session');
  const clip = findClip(state, clipId);
  if (!clip || locked(state) || isClosed(state) || state.borrowedId) return;
  const project = { ...clip, createdAt: jobOf(state).createdAt, updatedAt: Date.now() };
  const context = editorContext(state, clipId, options);
  for (const player of state.dialog.querySelectorAll('video')) player.pause();
  state.borrowedId = clipId;
  let isOpen = false;
  try {
    isOpen = (await openEditor(project, context)) !== undefined;
  } finally {
    if (!isOpen) state.borrowedId = undefined;
  }
}

function editorContext(state: PanelState, clipId: string, { dialog, directOnly }: EditOptions): EditorContext {
  const { id: batchId, transcript } = jobOf(state);
  const { onSavedVideos, onCalendar } = state.context;
  const isForLines = dialog === 'captions' || dialog === 'full';
  let isChanged = false;
  let hasDraft = false;
  // What was changed back is no edit, and closes without a save.
  const forgetDraft = () => hasDraft && noteJob(batchId, withoutDraft).catch(() => undefined);
  return {
    icon,
    formatDuration,
    toast: state.host.toast,
    exportOwner: { kind: 'batch-clip', batchId, clipId },
    blob: sourceOf(state),
    transcript,
    sourceMeta: () => sourceMetaOf(state),
    saved: true,
    initialTab: dialog ? 'caption' : 'trim',
    openTextTranslation: dialog === 'translation',
    openSubtitleEditor: isForLines,
    closeAfterSubtitleEditor: isForLines,
    subtitleEditorMode: dialog === 'full' ? 'full' : 'dialogue',

    async keep(project) {
      hasDraft = true;
      await changeJob(batchId, batch => ({ ...batch, draft: structuredClone(project) }));
    },
    async save(project) {
      await changeJob(batchId, batch => {
        isChanged ||= rendersAnew(clipOf(batch, clipId), project);
        return withEditedClip(batch, clipId, project);
      });
      await state.context.onBatchChange?.();
      state.jump(`[id="batch-clip-${clipId}"]`);
    },
    recordEditorBatchOutput: file => recordEditorBatchOutput(state.host, file),
    onExportSaved: () => isClosed(state) || state.context.onBatchChange?.(),
    onOutput: file => takeExport(state, clipId, file),
    onManualBatch(ranges) {
      forgetDraft();
      return handOverRanges(state, ranges);
    },
    onSavedVideos: onSavedVideos && (() => openSavedFiles(state)),
    onCalendar:
      onCalendar &&
      ((file, name, project) => {
        state.close({ navigatedAway: true });
        return onCalendar(file, name, { ...project, fromBatchId: batchId });
      }),
    onClose({ userBack }) {
      state.borrowedId = undefined;
      forgetDraft();
      if (directOnly && !isChanged && (userBack || isForLines)) state.close({ navigatedAway: false });
    },
  };
}

/** Links a file that the editor has saved to its clip. The panel that shows the job by then shows the file too. */
async function recordEditorBatchOutput(host: BatchHost, file: EditorOutput): Promise<void> {
  const { owner, blob, name, duration, createdAt, exportRequestId, media, renderKey } = file;
  if (owner.kind !== 'batch-clip') return;
  const { batchId, clipId } = owner;
  const clip = (await loadBatch(batchId))?.clips.find(({ id }) => id === clipId);
  if (!clip) return;
  const output = { blob, name, duration, createdAt, exportRequestId, poster: '' };
  await changeJob(batchId, batch => mergeEditorExport(batch, file)?.batch ?? batch, output);
  // The very short that the clip had already, and that posts may have been planned with.
  const isSame = clip.status === 'done' && editorRenderKey(clip) === renderKey;
  const record = { tool: 'batch', batchId, clipId, createdAt: clip.outputCreatedAt } as const;
  if (isSame && media) await tellPosts(host, record, media);
}

/** Makes a file of the editor the clip's result. One that its save has linked already stays saved. */
async function takeExport(state: PanelState, clipId: string, blob: Blob): Promise<void> {
  const clip = findClip(state, clipId);
  if (!clip) return;
  // The editor offers only a file of the clip as it is now, and the job's copy of a file is another object.
  const isLinked = clip.status === 'done' && state.outputs.get(clipId)?.output.blob.size === blob.size;
  try {
    if (!isLinked) await rememberOutput(jobOf(state).id, clip, { blob, poster: '', duration: shortSeconds(clip) });
    await state.context.onBatchChange?.();
  } finally {
    state.render();
  }
  state.host.toast('이 쇼츠의 완성 영상을 결과 목록에 반영했어요.');
}

/** Makes a job of its own of the ranges that were collected in a clip's editor. */
function handOverRanges(state: PanelState, manualClips: EditingFields[]): Promise<void> {
  const { name, duration, sourceProjectId, transcript, transcriptComplete, asrEngine, aiLanguage } = jobOf(state);
  return state.replaceWith({
    ...inheritedContext(state),
    source: state.source,
    sourceName: name,
    sourceDuration: duration,
    sourceProjectId,
    youtubeId: state.context.youtubeId,
    transcript,
    transcriptComplete,
    asrEngine,
    language: aiLanguage,
    manualClips,
    autoCreate: true,
  });
}

/** Leaves the panel for the list of finished videos, from which a step back leads to this job. */
export async function openSavedFiles(state: PanelState): Promise<void> {
  state.close({ navigatedAway: true });
  await state.context.onSavedVideos?.({ fromBatchId: state.batch?.id });
}
