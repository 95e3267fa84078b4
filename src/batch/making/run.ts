import { recordingSound } from '../../audio/music-and-voice';
import { translateHere } from '../../editor/widgets/device-translator';
import { translateDisplayText } from '../../language/display-translation';
import { type BatchClip, productionUpdate } from '../../model/batch-job';
import { type RenderOptions, type RenderResult, renderVideo } from '../../render/recording/video-renderer';
import { isAbort, raceAbort } from '../../shared/abort';
import { type AutomaticSilenceAnalyzer, createAutomaticSilenceAnalyzer } from '../../speech/sound/clip-silences';
import { validateClip } from '../../timeline/clip-range';
import { changeClip, changeJob, noteJob, rememberOutput } from '../core/current-job';
import { whileLocked } from '../core/panel-lock';
import { findClip, jobOf, locked, type PanelState, sourceOf } from '../core/state';
import { clipOf, withClip } from '../job/job-clips';
import { errorMessage, withFailure } from '../job/production-messages';

/** The ids of the clips that are still to be made. */
export const unfinishedIds = ({ batch }: PanelState): string[] =>
  batch?.clips.filter(({ status }) => status !== 'done').map(({ id }) => id) ?? [];

/**
 * Makes the files of these clips, one after the other in the job's order. A clip that fails keeps its reason, and the
 * run goes on; while the page is hidden, it waits.
 */
export async function run(state: PanelState, clipIds: readonly string[]): Promise<{ stopped: boolean }> {
  const clips = state.batch?.clips.filter(({ id }) => clipIds.includes(id)) ?? [];
  const [first] = clips;
  if (locked(state) || !first) return { stopped: false };
  const source = sourceOf(state);
  const duration = state.sourceDuration;
  for (const clip of clips) validateClip(clip, duration);

  return whileLocked(state, 'rendering', async signal => {
    const { id: batchId } = jobOf(state);
    const analyzer = createAutomaticSilenceAnalyzer(source, { signal, duration });
    const all: Run = { batchId, firstId: first.id, source, analyzer, signal };
    try {
      for (const { id } of clips) if (!signal.aborted && !isDone(state, id)) await makeClip(state, id, all);
    } finally {
      state.current = undefined;
      await analyzer.close().catch(() => undefined);
      const end = { phase: 'rendering', cancelled: true } as const;
      if (signal.aborted) await noteJob(batchId, batch => withFailure(batch, ALL_STOPPED, end));
    }
    return { stopped: signal.aborted };
  });
}

/** A save of the editor can finish a clip before its turn, or while it is being recorded. */
const isDone = (state: PanelState, clipId: string) => findClip(state, clipId)?.status === 'done';

const STOPPED = '중지했어요. 이어서 만들 수 있어요.';
/** Said of a production that ends before it is done, also when its panel is closed. */
export const ALL_STOPPED = '제작을 중지했어요. 같은 작업을 이어서 만들 수 있어요.';

interface Run {
  batchId: string;
  /** The clip with which the run begins. */
  firstId: string;
  source: Blob;
  analyzer: AutomaticSilenceAnalyzer;
  signal: AbortSignal;
}

/** Silence goes first and the recording last: a translation groups the sentences that the cuts have left. */
async function makeClip(state: PanelState, clipId: string, run: Run): Promise<void> {
  const { batchId, firstId, source, signal } = run;
  const current: NonNullable<PanelState['current']> = { clipId, progress: 0 };
  const report = (progress: number, message?: string) => {
    Object.assign(current, { progress, message });
    state.updateProgress();
  };
  state.current = current;
  try {
    const begun = await changeJob(batchId, batch => {
      const rendering = withClip(batch, clipId, waiting => ({ ...waiting, status: 'rendering', error: '' }));
      // What an earlier clip of the run has failed with stays.
      return clipId === firstId ? productionUpdate(rendering, 'rendering') : rendering;
    });
    let clip = clipOf(begun, clipId);
    if (needsSilenceTrim(clip)) clip = await trimSilence(clip, run);
    clip = await translate(clip, run, message => report(0, message));
    const onProgress = (progress: number) => report(progress);
    const file = await renderWhileVisible(source, clip, { sound: recordingSound, signal, onProgress });
    if (!isDone(state, clipId)) await rememberOutput(batchId, clip, file);
  } catch (failure) {
    const cancelled = signal.aborted || isAbort(failure);
    const reason = cancelled ? STOPPED : failure;
    const left = { status: cancelled ? 'waiting' : 'error', error: errorMessage(reason) } as const;
    const leave = (clip: BatchClip) => (clip.status === 'done' ? clip : { ...clip, ...left });
    await noteJob(batchId, batch => withFailure(withClip(batch, clipId, leave), reason, { cancelled }));
  } finally {
    state.current = undefined;
    state.render();
  }
}

/** Records a clip. A glance at another app ends a recording, which begins anew when the page is back. */
async function renderWhileVisible(
  source: Blob,
  clip: BatchClip,
  options: RenderOptions & { signal: AbortSignal },
): Promise<RenderResult> {
  const { signal } = options;
  let wasHidden = false;
  const watching = new AbortController();
  const watch = () => {
    wasHidden = true;
  };
  while (document.hidden) await raceAbort(signal, nextVisibilityChange());
  document.addEventListener('visibilitychange', watch, { signal: watching.signal });
  try {
    return await renderVideo(source, clip, options);
  } catch (failure) {
    if (signal.aborted || !wasHidden || !isAbort(failure)) throw failure;
  } finally {
    watching.abort();
  }
  return renderWhileVisible(source, clip, options);
}

const nextVisibilityChange = () =>
  new Promise(resolve => document.addEventListener('visibilitychange', resolve, { once: true }));

function needsSilenceTrim({ autoSilence, dubbing, silenceAnalysis: last, start, end }: BatchClip): boolean {
  return Boolean(autoSilence) && dubbing?.mode !== 'translated' && (last?.start !== start || last.end !== end);
}

async function trimSilence(clip: BatchClip, { batchId, analyzer }: Run): Promise<BatchClip> {
  await changeJob(batchId, batch => productionUpdate(batch, 'silence'));
  const trimmed = await analyzer.analyze(clip);
  const trim = (stored: BatchClip) => ({ ...stored, ...trimmed });
  return clipOf(
    await changeJob(batchId, batch => productionUpdate(withClip(batch, clip.id, trim), 'rendering')),
    clip.id,
  );
}

async function translate(
  clip: BatchClip,
  { batchId, signal }: Run,
  onProgress: (message: string) => void,
): Promise<BatchClip> {
  const { outputLanguage: target, displayTranslation: before } = clip;
  if (!target || (target === 'original' && !before)) return clip;
  const options = { signal, translate: translateHere, onProgress };
  const { displayTranslation } = await translateDisplayText(clip, target, options);
  if (!displayTranslation || displayTranslation === before) return clip;
  return changeClip(batchId, clip.id, stored => ({ ...stored, displayTranslation }));
}
