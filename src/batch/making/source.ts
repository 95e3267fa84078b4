import { MAX_SOURCE_BYTES, MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import { isVideoSaved } from '../../bridge/output';
import { openOriginalPicker, storedOriginalChoices } from '../../dialogs/original-picker';
import { hasDisplayTranslation } from '../../language/display-projection';
import type { BatchClip, BatchSession } from '../../model/batch-job';
import type { ShortsBatchRequest } from '../../model/batch-maker';
import { newEditingPlanContext } from '../../model/editing-plan';
import { exportIdOf } from '../../model/export-media';
import type { EditingFields } from '../../model/ranges';
import { editorRenderKey } from '../../model/render-key';
import type { CachedTranscripts } from '../../model/transcript';
import { inspectSource } from '../../render/recording/source-player';
import { onAbort } from '../../shared/abort';
import { chooseFiles } from '../../shared/choose-files';
import { CodedError, codeOf } from '../../shared/coded-error';
import { withoutExtension } from '../../shared/text';
import { sameOriginalBytes, storedTranscriptCaches } from '../../speech/transcript/transcript-cache';
import { createManualBatch } from '../../timeline/manual-clips';
import { deleteJob, leaveJob, noteJob, openJob, startJob } from '../core/current-job';
import { perform, whileLocked } from '../core/panel-lock';
import { isClosed, locked, type PanelState, sourceOf } from '../core/state';
import { resetInterruptedBatch } from '../job/batch-plan';
import { listBatches, loadBatch, loadBatchSource } from '../job/batch-store';
import { SOURCE_MISSING, userError } from '../job/production-messages';

// What the panel works on: a video that has no job yet, or a stored job with its own copy.

/** What is known of a source that was picked inside the panel. */
type PickedSource = Pick<ShortsBatchRequest, 'sourceProjectId' | 'cachedTranscript'>;

/** Connects a video and leaves the selected job. Without `picked` it is the one that the opener has described. */
export function setSource(state: PanelState, source: Blob, name: string, picked?: PickedSource): Promise<void> {
  return whileLocked(state, 'connecting', async signal => {
    if (picked && source.size > MAX_SOURCE_BYTES) throw new CodedError('2GB 이하 원본을 선택해주세요.', 'limit');
    const known: ShortsBatchRequest = picked ?? state.context;
    const { sourceDuration = 0, sourceProjectId, cachedTranscript } = known;
    const isTold = Number.isFinite(sourceDuration) && sourceDuration > 0;
    const duration = isTold ? sourceDuration : await readDuration(source, signal);
    const youtubeId = known.youtubeId || videoIdOf(state, sourceProjectId);
    const found = await earlierTranscripts(state, { ...known, youtubeId }, source, duration);
    if (isClosed(state)) return;

    leaveJob(state);
    Object.assign(state, { source, sourceName: name, sourceDuration: duration, connectedAt: Date.now(), aiStatus: '' });
    const cachedTranscripts = { ...found, ...known.cachedTranscripts };
    Object.assign(state.context, { source, youtubeId, sourceProjectId, cachedTranscript, cachedTranscripts });
    if (picked) state.context.autoCreate = false;
  });
}

const videoIdOf = ({ originals }: PanelState, projectId: string | undefined): string =>
  (projectId && originals?.getSourceYoutubeId(projectId)) || '';

const READ_TIMEOUT_MS = 15_000;

async function readDuration(source: Blob, signal: AbortSignal): Promise<number> {
  const began = performance.now();
  try {
    return (await inspectSource(source, signal)).duration;
  } catch (cause) {
    const code = codeOf(cause);
    if (signal.aborted || code === 'picture' || code === 'start') throw cause;
    if (code === 'length') throw new CodedError('영상 길이를 확인할 수 없어요.', 'length', { cause });
    const isLate = performance.now() - began >= READ_TIMEOUT_MS;
    const sentence = isLate ? '원본 길이를 읽지 못했어요.' : 'MP4·MOV·WebM 원본을 다시 선택해주세요.';
    throw new CodedError(sentence, 'unreadable', { cause });
  }
}

async function earlierTranscripts(
  { history: batches }: PanelState,
  { sourceProjectId, youtubeId, manualClips, transcript }: ShortsBatchRequest,
  source: Blob,
  duration: number,
): Promise<CachedTranscripts> {
  if (manualClips || transcript?.length) return {};
  const query = { source, sourceProjectId, youtubeId, duration, batches, readSource: loadBatchSource };
  return storedTranscriptCaches(query).catch(error => {
    console.warn('The transcripts of earlier jobs could not be read.', error);
    return {};
  });
}

/** Finds the first of these jobs that has the connected video as its source. */
export async function jobOfSource(state: PanelState, jobs: Iterable<BatchSession>): Promise<BatchSession | undefined> {
  for (const job of jobs) {
    const isAsLong = Math.abs(job.duration - state.sourceDuration) < 0.1;
    if (isAsLong && (await sameOriginalBytes(sourceOf(state), await loadBatchSource(job.id)))) return job;
  }
  return undefined;
}

/**
 * Finds a job of the connected video whose shorts were being made when the creator or the app left. Going on with it
 * makes none of them twice.
 */
export function leftJob(
  state: PanelState,
  isWanted: (job: BatchSession) => boolean,
): Promise<BatchSession | undefined> {
  const isLeft = ({ clips, production }: BatchSession) =>
    clips.length > 0 && (production?.state === 'cancelled' || production?.state === 'running');
  return jobOfSource(
    state,
    state.history.filter(job => isLeft(job) && isWanted(job)),
  );
}

/** Asks where the source comes from: a kept original, an earlier job, or a folder of the phone. */
export function chooseOriginal(state: PanelState): void {
  const { originals, host } = state;
  const picker = openOriginalPicker({
    parent: state.dialog,
    currentName: state.sourceName,
    list: async () => storedOriginalChoices(await originals?.listOriginals(), await listBatches()),
    async load({ kind, id, title }): Promise<{ blob?: Blob; title: string; picked: PickedSource }> {
      if (kind === 'project') {
        return { blob: await originals?.readOriginal(id), title, picked: { sourceProjectId: id } };
      }
      const { sourceProjectId, cachedTranscript } = newEditingPlanContext(await loadBatch(id));
      return { blob: await loadBatchSource(id), title, picked: { sourceProjectId, cachedTranscript } };
    },
    async onSelect({ blob, title, picked }) {
      if (isClosed(state) || locked(state)) return;
      await setSource(state, blob, title, picked);
      host.toast('보관된 원본을 연결했어요.');
    },
    onFile: () => void perform(state, () => pickFile(state)),
    onError: error => void (isClosed(state) || host.toast(userError(error))),
  });
  onAbort(state.closing, picker.close);
}

async function pickFile(state: PanelState): Promise<void> {
  const [file] = await chooseFiles('video/mp4,video/webm,video/quicktime,.mp4,.mov,.webm');
  if (file && !locked(state)) await setSource(state, file, withoutExtension(file.name), {});
}

export async function useSample(state: PanelState): Promise<void> {
  const response = await fetch('assets/sample.mp4', { signal: state.closing });
  if (!response.ok) throw new Error(SOURCE_MISSING);
  const sample = await response.blob();
  if (!locked(state)) await setSource(state, sample, '예시 · 작은 장면', {});
}

/**
 * Makes a job of ranges that the creator has chosen in the connected source, or opens the one in which these very shorts
 * were being made.
 */
export async function startManualJob(state: PanelState, ranges: EditingFields[]): Promise<void> {
  const begun = await whileLocked(state, 'connecting', async () => {
    const { source, sourceName: name, sourceDuration: duration, context } = state;
    if ((source?.size ?? 0) > MAX_SOURCE_BYTES || duration > MAX_SOURCE_SECONDS) {
      throw new CodedError('6시간·2GB 이하 원본을 선택해주세요.', 'limit');
    }
    const { sourceProjectId, transcript, transcriptComplete, asrEngine, language } = context;
    const known = { sourceProjectId, transcript, transcriptComplete, asrEngine, language };
    const job = createManualBatch(ranges, { duration, name, ...known });
    const isBegun = ({ clips }: BatchSession) =>
      clips.length === job.clips.length && job.clips.every((wanted, index) => isSameShort(wanted, clips[index]));
    const earlier = await leftJob(state, isBegun);
    if (!earlier) await startJob(state, job);
    return earlier;
  });
  if (begun && !isClosed(state)) await selectBatch(state, begun.id);
}

/** Whether a clip of a job is the short that is wanted. The production gives it a translation where none fits. */
function isSameShort(wanted: BatchClip, clip: BatchClip | undefined): boolean {
  const isTranslated = wanted.displayTranslation?.target === wanted.outputLanguage && hasDisplayTranslation(wanted);
  const { displayTranslation } = (isTranslated ? clip : wanted) ?? {};
  return editorRenderKey({ ...clip, displayTranslation }) === editorRenderKey(wanted);
}

/** Makes a stored job the panel's, and mends what an end of the app has left in it. */
export function selectBatch(state: PanelState, batchId: string): Promise<void> {
  return whileLocked(state, 'connecting', async () => {
    const batch = await openJob(state, batchId);
    const source = await loadBatchSource(batchId);
    const { name: sourceName, duration: sourceDuration, sourceProjectId } = batch;
    const youtubeId = batch.sourceYoutubeId || videoIdOf(state, sourceProjectId);
    Object.assign(state, { source, sourceName, sourceDuration });
    Object.assign(state.context, { source, sourceProjectId, youtubeId, cachedTranscript: undefined });
    state.context.cachedTranscripts = {};
    const lostIds = batch.clips.map(({ id }) => id).filter(id => !state.outputs.has(id));
    await noteJob(batchId, stored => resetInterruptedBatch(stored, lostIds));
    void noticeDeletions(state);
    if (!source) throw new Error(SOURCE_MISSING);
  });
}

/** Finds out which saved files of the job are no longer on the device. Where nobody can tell, a file counts as there. */
export async function noticeDeletions(state: PanelState): Promise<void> {
  for (const { savedMedia } of state.batch?.clips ?? []) {
    const id = exportIdOf(savedMedia);
    if (id && !(await isVideoSaved(id).catch(() => true))) state.deletedFiles.add(id);
  }
  state.render();
}

/** Deletes the selected job and leaves the panel empty. */
export function deleteSelected(state: PanelState, { id }: BatchSession): Promise<void> {
  return whileLocked(state, 'connecting', async () => {
    await deleteJob(state, id);
    Object.assign(state, { source: undefined, sourceName: '', sourceDuration: 0, aiStatus: '' });
  });
}
