import { isNative } from '../../bridge/plugins';
import { applyRankingCopy, rankingCopyLanguage, rankingCopyRows } from '../model/copy-data';
import type { RankingProject } from '../model/project-data';

/** A copy of the ranking with titles and descriptions that a model has written. */
export async function withSceneCopy(project: RankingProject, signal: AbortSignal): Promise<RankingProject> {
  const language = rankingCopyLanguage(project);
  const recommend = isNative()
    ? (await import('../../planning/ondevice/ondevice-copy')).recommendRankingCopyWithOnDevice
    : (await import('../../planning/server/studio-client')).recommendRankingCopyWithServer;
  return applyRankingCopy(project, await recommend(rankingCopyRows(project), language, { signal }), language);
}
