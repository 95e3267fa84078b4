import { removeSetting, writeSetting, writeSettingText } from '../../shared/settings';
import type { RankingHistory } from '../model/history-data';
import { type RankingProject, selectedRankingRows } from '../model/project-data';
import { rankingSequence } from '../model/timeline-data';
import { rankingProjects, rankingSave } from '../store/ranking-store';
import { ACTIVE_RANK_KEY, PENDING_HISTORY_KEY, PENDING_PROJECT_KEY } from './recovery';
import { type DraftEntry, fail, type Studio } from './state';

export const SAVING = '초안 저장 중…';
const NOT_SAVED = '초안을 저장하지 못했어요. 기기 저장 공간을 확인해주세요.';

/** Milliseconds without an edit after which the history is stored. It can be megabytes, too much for every letter. */
const HISTORY_REST = 600;

/** Saves the project as it is now, after all earlier saves. Its history follows when the edits rest. */
export function queueSave(studio: Studio): Promise<void> {
  clearTimeout(studio.historyTimer);
  studio.historyTimer = setTimeout(() => saveWithHistory(studio), HISTORY_REST);
  // A pending history is that of an earlier revision now, and may hold the room that the project needs.
  removeSetting(PENDING_HISTORY_KEY);
  studio.saveStatus = SAVING;
  return save(studio, undefined);
}

export function saveWithHistory(studio: Studio): Promise<void> {
  clearTimeout(studio.historyTimer);
  studio.historyTimer = undefined;
  return save(studio, studio.history);
}

/** Stores a history that still waits for the edits to rest. It settles when every save has ended. */
export function flushSaves(studio: Studio): Promise<void> {
  return studio.historyTimer === undefined ? studio.persist : saveWithHistory(studio);
}

/** Waits for the saves under way, and fails with the sentence of the last one if that failed. */
export async function untilSaved(studio: Studio): Promise<void> {
  await studio.persist;
  if (studio.saveError) throw new Error(studio.saveError);
}

/** A history is never changed once it is made, so it needs no copy. */
function save(studio: Studio, history: RankingHistory | undefined): Promise<void> {
  studio.project.activeRank = studio.active;
  writeSettingText(ACTIVE_RANK_KEY, String(studio.active));
  const snapshot = structuredClone(studio.project);
  const { id, revision } = snapshot;
  const token = crypto.randomUUID();
  if (writeSetting(PENDING_PROJECT_KEY, snapshot) && history) {
    writeSetting(PENDING_HISTORY_KEY, { projectId: id, revision, history, token });
  }
  studio.lastSaveToken = token;
  studio.persist = studio.persist
    .then(() => rankingSave(snapshot, { history }))
    .then(
      () => {
        studio.saveError = '';
        studio.drafts.set(id, draftEntry(snapshot));
        // A newer save has written pending copies of its own.
        if (studio.lastSaveToken !== token) return;
        removeSetting(PENDING_PROJECT_KEY);
        removeSetting(PENDING_HISTORY_KEY);
        studio.saveStatus = '✓ 이 기기에 저장됨';
        if (studio.error === NOT_SAVED) studio.error = '';
        studio.paint();
      },
      () => {
        studio.saveError = NOT_SAVED;
        studio.saveStatus = NOT_SAVED;
        fail(studio, new Error(NOT_SAVED));
      },
    )
    .catch(console.error);
  return studio.persist;
}

const koreanTime = new Intl.DateTimeFormat('ko-KR', { dateStyle: 'medium', timeStyle: 'short' });

function draftEntry(project: RankingProject): DraftEntry {
  const { id, count, title, subtitle, updatedAt } = project;
  return {
    id,
    count,
    title: `${title} ${subtitle}`.trim() || '제목 없는 쇼츠 베스트 컷',
    ranks: selectedRankingRows(project)
      .map(({ rank, label, sourceName }) => `${rank}위 ${label || sourceName}`)
      .join(' · '),
    line: `${rankingSequence(project).length}개 장면 · ${koreanTime.format(updatedAt)}`,
    updatedAt,
  };
}

/** Reads the list of drafts, once a visit: every save keeps it up to date from then on. */
export async function readDrafts(studio: Studio): Promise<void> {
  for (const project of await rankingProjects()) {
    if (!studio.drafts.has(project.id)) studio.drafts.set(project.id, draftEntry(project));
  }
  studio.paint();
}
