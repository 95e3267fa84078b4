import { recordingSound } from '../../audio/music-and-voice';
import { translateHere } from '../../editor/widgets/device-translator';
import { translateDisplayText } from '../../language/display-translation';
import type { BatchClip } from '../../model/batch-job';
import { renderVideo } from '../../render/recording/video-renderer';
import { isAbort } from '../../shared/abort';
import { type AutomaticSilenceAnalyzer, createAutomaticSilenceAnalyzer } from '../../speech/sound/automatic-silence';
import { validateClip } from '../../timeline/clip-range';
import { rememberOutput, setPhase, storeJob } from '../core/current-job';
import { jobOf, locked, type PanelState, sourceOf } from '../core/state';
import { whileLocked } from '../core/work';
import { errorMessage } from '../job/production-messages';

/** The ids of the clips that are still to be made. */
export const unfinishedIds = ({ batch }: PanelState): string[] =>
  batch?.clips.filter(({ status }) => status !== 'done').map(({ id }) => id) ?? [];

/**
 * Makes the files of these clips, one after the other in the job's order. A clip that fails keeps its reason, and the
 * run goes on. Only the run's own signal means a stop: a page that is hidden aborts a recording too.
 */
export async function run(state: PanelState, clipIds: readonly string[]): Promise<{ stopped: boolean }> {
  const clips = state.batch?.clips.filter(({ id }) => clipIds.includes(id)) ?? [];
  if (locked(state) || !clips.length) return { stopped: false };
  const source = sourceOf(state);
  const duration = state.sourceDuration;
  for (const clip of clips) validateClip(clip, duration);

  setPhase(state, 'rendering');
  return whileLocked(state, 'rendering', async signal => {
    const analyzer = createAutomaticSilenceAnalyzer(source, { signal, duration });
    try {
      for (const clip of clips) if (!signal.aborted) await makeClip(state, clip, analyzer, signal);
    } finally {
      state.current = undefined;
      await analyzer.close().catch(() => undefined);
      if (signal.aborted) {
        setPhase(state, 'rendering', {
          error: '제작을 중지했어요. 같은 작업을 이어서 만들 수 있어요.',
          cancelled: true,
        });
      }
      await storeJob(state);
    }
    return { stopped: signal.aborted };
  });
}

/** Silence goes first and the recording last: a translation groups the sentences that the cuts have left. */
async function makeClip(
  state: PanelState,
  clip: BatchClip,
  analyzer: AutomaticSilenceAnalyzer,
  signal: AbortSignal,
): Promise<void> {
  const current: NonNullable<PanelState['current']> = { clipId: clip.id, progress: 0 };
  const report = (progress: number, message?: string) => {
    Object.assign(current, { progress, message });
    state.updateProgress();
  };
  state.current = current;
  Object.assign(clip, { status: 'rendering', error: '' });
  try {
    await storeJob(state);
    state.render();
    if (needsSilenceTrim(clip)) await trimSilence(state, clip, analyzer);
    await translate(state, clip, signal, message => report(0, message));
    const onProgress = (progress: number) => report(progress);
    await rememberOutput(
      state,
      clip,
      await renderVideo(sourceOf(state), clip, { sound: recordingSound, signal, onProgress }),
    );
  } catch (failure) {
    const cancelled = signal.aborted || isAbort(failure);
    const error = cancelled ? '중지했어요. 남은 쇼츠 만들기로 이어갈 수 있어요.' : errorMessage(failure);
    Object.assign(clip, { status: cancelled ? 'waiting' : 'error', error });
    setPhase(state, jobOf(state).production?.phase ?? 'rendering', { error, cancelled });
    await storeJob(state);
  }
  state.current = undefined;
  state.render();
}

function needsSilenceTrim({ autoSilence, dubbing, silenceAnalysis: last, start, end }: BatchClip): boolean {
  return Boolean(autoSilence) && dubbing?.mode !== 'translated' && (last?.start !== start || last.end !== end);
}

async function trimSilence(state: PanelState, clip: BatchClip, analyzer: AutomaticSilenceAnalyzer): Promise<void> {
  setPhase(state, 'silence');
  await storeJob(state);
  state.render();
  Object.assign(clip, await analyzer.analyze(clip));
  setPhase(state, 'rendering');
  await storeJob(state);
  state.render();
}

async function translate(
  state: PanelState,
  clip: BatchClip,
  signal: AbortSignal,
  onProgress: (message: string) => void,
): Promise<void> {
  const { outputLanguage: target, displayTranslation: before } = clip;
  if (!target || (target === 'original' && !before)) return;
  const options = { signal, translate: translateHere, onProgress };
  const { displayTranslation } = await translateDisplayText(clip, target, options);
  if (!displayTranslation || displayTranslation === before) return;
  clip.displayTranslation = before?.bilingual ? { ...displayTranslation, bilingual: true } : displayTranslation;
  await storeJob(state);
  state.render();
}
