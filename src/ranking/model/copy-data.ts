import { koreanSlips } from '../../language/subtitle-translation-data';
import type { RankingCopyScene } from '../../model/planning';
import type { TranslationTarget } from '../../model/translation';
import { emoji } from '../../shared/emoji';
import { type RankingProject, type RankingRow, selectedRankingRows } from './project-data';

// The titles and descriptions that a language model writes for the scenes.

/** The title that a row's copy is written from. */
export function rankingSourceTitle({ sourceName, originalLabel, label }: RankingRow): string {
  return sourceName || originalLabel || label;
}

/** A key that changes when a scene is added, removed, ranked anew or swapped for another video. */
export function rankingCopyKey(project: RankingProject): string {
  const rows = selectedRankingRows(project);
  return JSON.stringify(rows.map(row => [row.rank, row.sourceId || row.youtubeUrl, rankingSourceTitle(row)]));
}

/** Whether AI copy is wanted, and is missing, out of date or spoilt. */
export function needsRankingCopy(project: RankingProject): boolean {
  if (project.aiSceneCopy === false) return false;
  if (project.sceneCopy?.sourceKey !== rankingCopyKey(project)) return true;
  return selectedRankingRows(project).some(
    ({ originalLabel, label }) => originalLabel !== undefined && (emoji.test(label) || koreanSlips.test(label)),
  );
}

/** A copy of the ranking with the written scenes in it. A note of the creator's own stays. */
export function applyRankingCopy(
  project: RankingProject,
  scenes: readonly RankingCopyScene[],
  language: TranslationTarget,
): RankingProject {
  const { displayTranslation: _, ...next } = structuredClone(project);
  for (const { rank, title, description } of scenes) {
    const row = next.rows.find(row => row.rank === rank);
    if (!row) throw new Error('추천할 순위가 바뀌었어요.');
    row.originalLabel ??= row.label;
    row.originalNote ??= row.note;
    row.label = title;
    if (!row.note || /추천\s*장면$/.test(row.note) || row.captionOrigin === 'ai-description') {
      row.note = description;
      row.captionOrigin = 'ai-description';
    } else row.captionOrigin ??= 'manual-description';
  }
  const sourceKey = rankingCopyKey(project);
  return { ...next, sceneCopy: { version: 1, sourceKey, language, kind: 'metadata-description' } };
}
