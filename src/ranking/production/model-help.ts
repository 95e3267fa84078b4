import { isNative } from '../../bridge/plugins';
import { assertDisplayTranslation } from '../../language/display-projection';
import type { ModelDownloadProgress } from '../../model/planning';
import { isAbort } from '../../shared/abort';
import { codeOf } from '../../shared/coded-error';
import { storedServerAddress } from '../../shared/server-address';
import { messageOf } from '../../shared/text';
import { type Job, runJob } from '../core/lock';
import { type Studio, showProduction } from '../core/state';
import { applyRankingCopy, needsRankingCopy, rankingCopyLanguage, rankingCopyRows } from '../model/copy-data';
import type { RankingProject } from '../model/project-data';

// What a ranking needs a language model for: the phone's own, or in a browser that of the studio server.

/** Each use of the model, with the setting that does without it. */
const uses: { isNeeded(project: RankingProject): boolean; setting: keyof RankingProject; wayOut: string }[] = [
  {
    isNeeded: needsRankingCopy,
    setting: 'aiSceneCopy',
    wayOut: '‘AI 제목·설명 자동 추천’을 끄면 지금 제목·설명으로 만들 수 있어요.',
  },
  {
    isNeeded: lacksTranslation,
    setting: 'outputLanguage',
    wayOut: '‘영상에 표시할 언어’를 원문으로 바꾸면 번역 없이 만들 수 있어요.',
  },
];

function lacksTranslation(project: RankingProject): boolean {
  if ((project.outputLanguage ?? 'original') === 'original') return false;
  try {
    assertDisplayTranslation(project);
    return false;
  } catch {
    return true;
  }
}

/**
 * Makes sure that there is a model before anything is changed for a production. Without one it fails with the way out,
 * and leads to the setting that takes it. In a browser that never had a server, recommended titles are no reason to fail
 * every first time: it answers false, and the video keeps the titles that there are.
 */
export async function reachModel(studio: Studio, project: RankingProject): Promise<boolean> {
  const needed = uses.filter(({ isNeeded }) => isNeeded(project));
  if (!needed.length) return true;
  const options = { label: 'AI 연결을 확인하는 중…', cancelLabel: '제작 취소', importing: false };
  try {
    await runJob(studio, options, connect);
    return true;
  } catch (cause) {
    if (isAbort(cause)) throw cause;
    const use = needed.find(({ setting }) => setting !== 'aiSceneCopy' || !isWithoutServer(cause));
    if (!use) return false;
    showProduction(studio, `[data-rank-field="${use.setting}"]`);
    throw new Error(`${messageOf(cause, 'AI를 사용할 수 없어요.')} ${use.wayOut}`, { cause });
  }
}

/** Nothing answered at the usual addresses, and the creator has entered no other. */
const isWithoutServer = (cause: unknown) =>
  !isNative() && !storedServerAddress() && ['NETWORK_ERROR', 'TIMEOUT'].includes(String(codeOf(cause)));

/** The phone's model may have to be downloaded first, which takes minutes. */
async function connect(job: Job): Promise<void> {
  const { signal } = job;
  if (isNative()) {
    const { ensureOnDeviceModel } = await import('../../planning/ondevice/model-download');
    await ensureOnDeviceModel({ signal, onProgress: progress => reportModel(job, progress) });
    return;
  }
  const { serverAiStatus } = await import('../../planning/server/studio-connection');
  const { available } = await serverAiStatus({ signal });
  if (available === false) throw new Error('AI 서버에 사용할 모델이 없어요.');
}

function reportModel(job: Job, progress: Partial<ModelDownloadProgress>): void {
  if (progress.message) job.report(progress.message, (progress.download ?? 0) / 100);
}

/** A copy of the ranking with titles and descriptions that a model has written. */
export async function withSceneCopy(project: RankingProject, signal: AbortSignal): Promise<RankingProject> {
  const language = rankingCopyLanguage(project);
  const recommend = isNative()
    ? (await import('../../planning/ondevice/ondevice-copy')).recommendRankingCopyWithOnDevice
    : (await import('../../planning/server/studio-client')).recommendRankingCopyWithServer;
  return applyRankingCopy(project, await recommend(rankingCopyRows(project), language, { signal }), language);
}
