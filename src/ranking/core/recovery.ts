import { readSetting, readSettingText } from '../../shared/settings';
import { isRecord } from '../../shared/text';
import { clamp } from '../../timeline/times';
import { createRankingHistory, type RankingHistory } from '../model/history-data';
import { newRanking, type RankingProject } from '../model/project-data';
import { isSoundRanking } from '../model/stored-data';
import { rankingActive, rankingLoad, rankingLoadHistory, rankingProjects, rankingSave } from '../store/ranking-store';
import type { RankingContext } from './state';

// Every edit is first written to the key-value store, at once, and then to the database. What a crash left between the
// two is picked up here.

export const PENDING_PROJECT_KEY = 'kovimbra-ranking-pending-v1';
export const PENDING_HISTORY_KEY = 'kovimbra-ranking-history-pending-v1';
export const ACTIVE_RANK_KEY = 'kovimbra-ranking-active-rank';

export interface OpenedProject {
  project: RankingProject;
  active: number;
  history: RankingHistory;
  /** The sentence is empty unless the database could not be read. */
  saveError: string;
  /** The draft that should have been opened is damaged. */
  isReplacement: boolean;
}

/** Chooses the project with which the studio opens. Its history is read here, because the first save writes over it. */
export async function openProject({ initialProject }: RankingContext): Promise<OpenedProject> {
  const { project, isPending, hasFailed, isReplacement } = await lastProject();
  // The first save of a handed-over draft would take the place of the only copy of the last edits.
  const isSafe = !isPending || !initialProject || (await storePending(project));
  const handedOver = initialProject && isSafe ? await initialProject() : undefined;
  const opened = isSoundRanking(handedOver) ? handedOver : project;
  const active = rankWithin(opened, opened.activeRank ?? Number(readSettingText(ACTIVE_RANK_KEY)));
  return {
    project: opened,
    active,
    history: await readEditHistory(opened, active).catch(() => createRankingHistory(opened, active)),
    saveError: hasFailed ? '초안을 불러오지 못했어요. 저장 공간을 확인해주세요.' : '',
    isReplacement: handedOver ? opened !== handedOver : isReplacement,
  };
}

export const rankWithin = ({ count }: RankingProject, rank: number | undefined): number =>
  clamp(Math.trunc(rank || 1), 1, count || 1);

/** The project that was edited last: the pending copy unless the stored one is newer, else a new ranking. */
async function lastProject() {
  const copy = readSetting(PENDING_PROJECT_KEY);
  const pending = isSoundRanking(copy) ? copy : undefined;
  let stored: RankingProject | undefined;
  let hasFailed = false;
  let isReplacement = false;
  try {
    const id = pending?.id ?? (await rankingActive());
    if (id) stored = await rankingLoad(id);
    isReplacement = id !== undefined && !stored && !pending;
    if (isReplacement) [stored] = await rankingProjects();
  } catch {
    hasFailed = true;
  }
  const isPending = pending !== undefined && (!stored || pending.updatedAt >= stored.updatedAt);
  return { project: (isPending ? pending : stored) ?? newRanking(), isPending, hasFailed, isReplacement };
}

async function storePending(project: RankingProject): Promise<boolean> {
  try {
    await rankingSave(project, { history: await readEditHistory(project, project.activeRank ?? 1) });
    return true;
  } catch {
    return false;
  }
}

/** The undo steps of a project. Edits that were stored without them are one more step. */
export async function readEditHistory(project: RankingProject, active: number): Promise<RankingHistory> {
  const pending = readSetting(PENDING_HISTORY_KEY);
  const isPending = isRecord(pending) && pending.projectId === project.id && pending.revision === project.revision;
  const saved = isPending ? (pending.history as RankingHistory) : await rankingLoadHistory(project.id);
  return createRankingHistory(project, active, saved);
}
