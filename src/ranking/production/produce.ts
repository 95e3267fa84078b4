/*
 * Each press plans first and changes the draft afterwards, so a refused press leaves the draft
 * untouched. The long steps then share one job, whose `check` sits behind the waits and turns a
 * cancel into an abort between steps. They hand over through `studio.project`, which is read
 * afresh because the text step replaces that object. Recording works on a copy of it, and the
 * result is stored with the draft before it goes to the device, so a failure in storing does not
 * keep the file from being saved.
 */
import { isNative } from '../../bridge/plugins';
import type { SaveOutcome } from '../../bridge/receipts';
import { isAbort } from '../../shared/abort';
import { partOf } from '../../shared/html';
import { messageOf } from '../../shared/text';
import { flushSaves } from '../core/autosave';
import { fittedRanking, needsFit, openFitted } from '../core/fit';
import { type Job, runJob } from '../core/lock';
import { followSave, saveRankingOutput } from '../core/output-save';
import { closeViewers, leavePreviewFocus, releasePlayer, showHeading, showPosition, stop } from '../core/stage';
import { activeRow, bringIntoView, fail, isDisposed, isOnProject, type Studio, showProduction } from '../core/state';
import { rankingOutputProject } from '../model/output-data';
import type { RankingOutput } from '../model/project-data';
import { RANKING_MIN_MESSAGE } from '../model/summary-data';
import { rankingSequence } from '../model/timeline-data';
import { connectSiteOriginal, type FetchProgress, percentOf } from '../sources/site-originals';
import { rankingSaveOutput, rankingShortId } from '../store/ranking-store';
import { reachModel } from './model-help';
import {
  rankingFileName,
  rankingProductionState,
  rankingSourcePreparation,
  type SourcePreparation,
} from './production-data';
import { prepareTextForProduction } from './texts';

// From one press to a saved file: fit, originals, texts, recording, saving.

const STOPPED = '영상 제작을 취소했어요.';

/** Fails with a sentence, and leads the creator to the panel where it can be put right. */
function refuse(studio: Studio, sentence: string): never {
  showProduction(studio);
  throw new Error(sentence);
}

export async function produceVideo(studio: Studio): Promise<void> {
  const { selected } = rankingProductionState(studio.project);
  // `rankingSourcePreparation` rejects counts of one and zero too, but with a plain throw that
  // does not lead to the production panel.
  if (selected === 1) refuse(studio, RANKING_MIN_MESSAGE);
  if (!selected) {
    refuse(studio, '제작할 영상이 아직 순위에 추가되지 않았어요. 검색 결과에서 ‘N위에 추가’를 누른 뒤 제작해주세요.');
  }
  // The draft stays as it was until nothing known stands in the way.
  const fitted = needsFit(studio) ? fittedRanking(studio) : undefined;
  const project = fitted?.draft ?? studio.project;
  // Planned from the fitted copy while that is not yet open. A bad link or a spent budget throws
  // here, before viewers are closed or a draft is replaced.
  const plan = rankingSourcePreparation(project);
  const importing = plan.pending.length > 0;
  if (importing && !isNative()) {
    refuse(studio, '먼저 선택한 원본 파일을 연결해주세요. 유튜브 원본 자동 연결은 Android 앱에서 사용할 수 있어요.');
  }

  closeViewers(studio);
  releasePlayer(studio);
  studio.error = '';
  try {
    const hasModel = await reachModel(studio, project);
    if (fitted) await openFitted(studio, fitted);
    // The waits above leave time to open another draft, to which this plan would not belong. With
    // a fit, the id compared is that of the fitted draft.
    if (!isOnProject(studio, project.id)) return;
    await runJob(studio, { label: '영상 만들기 0%', cancelLabel: '제작 취소', importing }, async job => {
      // The order matters: speech recognition reads the originals, and the recording copies the
      // draft with its finished texts.
      await prepareRankingProduction(studio, plan, job);
      await prepareTextForProduction(studio, job, hasModel);
      studio.importing = false;
      studio.paint();
      await renderVideo(studio, job, hasModel ? '영상 만들기' : 'AI 추천 없이 영상 만들기');
    });
  } catch (error) {
    // A cancel gets its toast here and is still rethrown, so the caller sees a rejection and the
    // result panel below is not focused.
    if (isAbort(error) && !isDisposed(studio)) studio.context.toast('제작을 취소했어요. 연결한 원본은 유지돼요.');
    throw error;
  }
  if (isDisposed(studio)) return;
  leavePreviewFocus();
  bringIntoView(studio, '.rank-result', 'center');
  partOf(studio.host, '.rank-result h3').focus({ preventScroll: true });
}

/** Fetches and attaches the missing originals, one after another. */
async function prepareRankingProduction(studio: Studio, plan: SourcePreparation, job: Job): Promise<void> {
  const total = plan.pending.length;
  // The default fills in only for `undefined`: a row with a fitted range keeps its own limit, the
  // others take the shared one.
  for (const [index, { rank, endLimit = plan.endLimit, ...target }] of plan.pending.entries()) {
    const report = (status: FetchProgress) => {
      const percent = percentOf(status);
      const label = `원본 ${index + 1}/${total} · ${rank}위 · ${status.message || '연결 중…'} ${Math.round(percent)}%`;
      // With four originals, the second at 50% gives (1 + 0.5) / 4 = 0.375 of the whole.
      job.report(label, (index + percent / 100) / total);
    };
    report({ message: '선택한 원본을 확인하는 중…' });
    await connectSiteOriginal(studio, { ...target, endLimit }, job, report).catch(cause => {
      // Checked first, so that a fetch which fails because of a cancel is not reported as a broken
      // original. An abort passes unwrapped, since `produceVideo` must still recognise it.
      job.check(STOPPED);
      if (isAbort(cause)) throw cause;
      throw new Error(`${rank}위 원본 연결 실패: ${messageOf(cause, '다시 시도해주세요.')}`, { cause });
    });
    job.check(STOPPED);
  }
}

async function renderVideo(studio: Studio, job: Job, label: string): Promise<void> {
  job.check(STOPPED);
  // Asked again because fetching and texts have changed the rows since the press.
  const { canRender, message } = rankingProductionState(studio.project);
  if (!canRender) refuse(studio, message);
  const output = await record(studio, job, label);
  // Failure comes back as `false` instead of a throw: the recording is still shown and can still
  // be saved to the device.
  const isStored = await storeOutput(studio, output);
  if (isDisposed(studio)) return;
  studio.output = output;
  showBeginning(studio);
  if (!isStored) fail(studio, new Error('완성본 보관을 마치지 못했어요. 파일 저장을 누르면 다시 시도해요.'));

  let outcome: SaveOutcome<RankingOutput> | undefined;
  // A cancel this late skips only the saving. The recording is finished, so it stays on screen as
  // the output.
  if (!job.signal.aborted) {
    job.report('완성된 영상을 저장 목록에 등록하는 중…', 1);
    outcome = await followSave(studio, saveRankingOutput(output));
  }
  const finished = outcome?.output ?? output;
  if (outcome?.saved && !isStored) studio.error = '';
  // The download step can fetch the video later by itself.
  await studio.context
    .onRendered?.(finished.blob, finished.name, rankingOutputProject(finished))
    .catch(() => undefined);
  if (isDisposed(studio)) return;
  studio.context.toast(
    finished.saved
      ? finished.savedMessage || '쇼츠 베스트 컷 영상을 저장 목록에 자동 저장했어요.'
      : '쇼츠 베스트 컷 영상이 완성됐어요. 기기에 파일 저장을 눌러주세요.',
  );
}

async function record(studio: Studio, job: Job, label: string): Promise<RankingOutput> {
  stop(studio);
  // Id, revision and file name below all come from this copy, so they describe what was recorded
  // even if the draft changes meanwhile.
  const snapshot = structuredClone(studio.project);
  const onProgress = (fraction: number) => job.report(`${label} ${Math.round(100 * fraction)}%`, fraction);
  onProgress(0);
  const result = await studio.player.play(snapshot, { record: true, onProgress });
  // `play` is given no signal here, so a recording that resolves after a cancel is dropped at this
  // point.
  job.check(STOPPED);
  const output: RankingOutput = {
    ...result,
    id: crypto.randomUUID(),
    projectId: snapshot.id,
    revision: snapshot.revision,
    name: rankingFileName(snapshot, result.blob.type),
    createdAt: Date.now(),
    snapshot,
  };
  // If the lookup fails, the output's own id is used. An empty answer leaves `shortId` off, as the
  // test expects for a retitled take of unchanged scenes.
  const shortId = await rankingShortId(output).catch(() => output.id);
  return { ...output, ...(shortId && { shortId }) };
}

/** Stores the output with its draft, in turn with the draft's own saves. The draft names it only once it is there. */
function storeOutput(studio: Studio, output: RankingOutput): Promise<boolean> {
  const stored = flushSaves(studio)
    .then(async () => {
      const link = { outputId: output.id, updatedAt: Date.now() };
      // The link goes into a copy first. If the store rejects, the open draft gets no `outputId`
      // that points to nothing.
      await rankingSaveOutput({ ...studio.project, ...link }, output);
      Object.assign(studio.project, link);
    })
    .then(
      () => true,
      () => false,
    );
  // Whoever waits for the draft's saves now waits for this one too, and it cannot reject.
  studio.persist = stored.then(() => undefined);
  return stored;
}

function showBeginning(studio: Studio): void {
  const [first = activeRow(studio)] = rankingSequence(studio.project);
  studio.previewKind = 'scene';
  studio.paint();
  showPosition(studio, 0);
  showHeading(studio, 'scene', first.rank);
  // Not awaited, and a failure is ignored: a missing still picture must not turn a finished video
  // into an error.
  studio.player.still(studio.project, first, first.start).catch(() => undefined);
}
