import { type BatchClip, sameBatchSettings } from '../../model/batch-job';
import { editorRenderKey } from '../../model/render-key';
import { CodedError } from '../../shared/coded-error';
import { saveClip } from '../core/clip-save';
import { noteJob } from '../core/current-job';
import { whileLocked } from '../core/panel-lock';
import {
  findClip,
  isClosed,
  isFileDeleted,
  jobOf,
  locked,
  type PanelState,
  type PlanSettings,
  planSettings,
} from '../core/state';
import { batchSaveNeedsRecording } from '../job/batch-saving';
import { withFailure } from '../job/production-messages';
import { plan, wantedLook } from './planning';
import { run, unfinishedIds } from './run';
import { leftJob, selectBatch } from './source';

/** The whole road: plans unless the job has clips for these very settings, then makes and saves what is missing. */
export function generate(state: PanelState, { forcePlan = false } = {}): Promise<void> {
  return produce(state, async () => {
    const settings = planSettings(state);
    if (!state.batch && !state.context.replanning) await returnToLeftJob(state, settings);
    if (isClosed(state)) return;
    const { batch } = state;
    const isPlanned = batch?.clips.length && !batch.aiError && sameBatchSettings(batch, settings);
    const plansAnew = batch?.method !== 'manual' && (forcePlan || !isPlanned);
    if (plansAnew) await plan(state, settings);
    if (state.batch?.aiError) return;
    const { aiStatus } = state;
    if (plansAnew) state.aiStatus = `${aiStatus} 선택된 템플릿으로 자동 제작을 이어갑니다.`;
    try {
      await finishOutputs(state);
    } finally {
      state.aiStatus = aiStatus;
    }
  });
}

/** Opens the job that was left, if there is one with these very settings and this look. */
async function returnToLeftJob(state: PanelState, settings: PlanSettings): Promise<void> {
  const look = wantedLook(state.context, settings.style);
  // A clip may have been given another look since.
  const hasLook = (clip: BatchClip) => editorRenderKey({ ...clip, ...look }) === editorRenderKey(clip);
  const find = () => leftJob(state, job => sameBatchSettings(job, settings) && job.clips.some(hasLook));
  const job = await whileLocked(state, 'connecting', find);
  if (job && !isClosed(state)) await selectBatch(state, job.id);
}

/** Makes and saves what is missing of the job's plan. */
export const resumeOutputs = (state: PanelState): Promise<void> => produce(state, () => finishOutputs(state));

async function produce(state: PanelState, steps: () => Promise<void>): Promise<void> {
  if (state.generating || locked(state) || !state.source) return;
  Object.assign(state, { generating: true, pressedAt: Date.now() });
  try {
    await steps();
  } finally {
    state.generating = false;
    state.render();
  }
}

async function finishOutputs(state: PanelState): Promise<void> {
  if (!state.batch?.clips.length || isClosed(state)) return;
  const running = run(state, unfinishedIds(state));
  // The button that led here can be screens away from the progress and its stop.
  state.jump('.batch-summary');
  const { stopped } = await running;
  if (stopped || isClosed(state)) return;
  await saveAll(state);
  const unfinished = state.batch?.clips.find(({ status }) => status !== 'done');
  if (unfinished && !isClosed(state)) {
    const { status, error } = unfinished;
    const failure = status === 'error' ? error : new CodedError(error || NOT_MADE, 'unfinished');
    await noteJob(jobOf(state).id, batch => withFailure(batch, failure, { phase: 'rendering' }));
  }
  state.jump('.batch-summary');
}

const NOT_MADE = '아직 제작하지 않은 결과가 있어요. 같은 작업으로 이어서 만들 수 있어요.';

/** Saves the finished clips one after the other. A stop lets the file that is being written come to its end. */
export async function saveAll(state: PanelState): Promise<void> {
  const { batch } = state;
  const clipIds = batch?.clips.filter(({ status }) => status === 'done').map(({ id }) => id) ?? [];
  if (locked(state) || !batch || !clipIds.length) return;
  const isSaved = (clipId: string) => findClip(state, clipId)?.savedExport && !batchSaveNeedsRecording(batch.id);

  const notice = await whileLocked(state, 'saving-all', async signal => {
    for (const clipId of clipIds) if (!signal.aborted && !isSaved(clipId)) await saveOne(state, clipId);
    if (signal.aborted && state.batch?.clips.some(({ savedExport }) => !savedExport)) {
      const error = '저장을 멈췄어요. 저장한 영상은 유지됩니다.';
      await noteJob(batch.id, stored => withFailure(stored, error, { phase: 'saving', cancelled: true }));
    }
    if (clipIds.every(isSaved)) return '완성 영상을 모두 저장했어요.';
    return signal.aborted
      ? '저장을 멈췄어요. 남은 영상만 이어서 저장할 수 있어요.'
      : '저장하지 못한 영상이 있어요. 저장 상태를 확인하고 다시 시도해주세요.';
  });
  if (!isClosed(state)) state.host.toast(notice);
}

/** Saves one clip, and answers whether it is on the device and recorded. Its card tells why not. */
export async function saveOne(state: PanelState, clipId: string): Promise<boolean> {
  const clip = findClip(state, clipId);
  const output = state.outputs.get(clipId)?.output;
  if (!clip || !output || state.savingId) return false;
  const { id: batchId } = jobOf(state);
  state.savingId = clipId;
  return whileLocked(state, 'saving', async () => {
    try {
      const { saved, error } = await saveClip({ batchId, clip, output, isDeleted: isFileDeleted(state, clip) });
      if (error) console.warn('Video save error', error);
      return saved;
    } finally {
      state.savingId = undefined;
    }
  });
}
