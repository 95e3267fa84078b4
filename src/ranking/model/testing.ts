import { displayTextEntries, displayTranslationKey, type Translatable } from '../../language/display-texts';
import { newRanking, type RankingOutput, type RankingProject, type RankingRow, type SceneEdit } from './project-data';
import { rankingSceneProject } from './scene-edit-data';

/** A ranking of these ranks. Unless it says otherwise, each plays the first 10 s of a source of 100 s. */
export function rankingOf(ranks: Partial<RankingRow>[], more: Partial<RankingProject> = {}): RankingProject {
  const project = { ...newRanking(), count: ranks.length, ...more };
  for (const [index, fields] of ranks.entries()) {
    const rank = index + 1;
    const scene = { label: `장면 ${rank}`, sourceId: `source-${rank}`, duration: 100, end: 10 };
    Object.assign(rowOf(project, rank), scene, fields);
  }
  return project;
}

export function rowOf(project: RankingProject, rank: number): RankingRow {
  const row = project.rows[rank - 1];
  if (!row) throw new Error(`There is no rank ${rank}.`);
  return row;
}

/** Gives a rank a scene edit with these fields. */
export function editScene(project: RankingProject, rank: number, fields: Partial<SceneEdit>): SceneEdit {
  const row = rowOf(project, rank);
  row.sceneEdit = { ...rankingSceneProject(project, row), ...fields };
  return row.sceneEdit;
}

/** Translates into "English": every text becomes "Text of" and its path. */
export function translate<Texts extends Translatable>(project: Texts): Texts {
  const texts = Object.fromEntries(displayTextEntries(project).map(({ path }) => [path, `Text of ${path}`]));
  const displayTranslation = { version: 1, target: 'en', sourceKey: displayTranslationKey(project), texts };
  return Object.assign(project, { outputLanguage: 'en', displayTranslation });
}

/** A video of the ranking, saved on the device when it has a `mediaId`. */
export function outputOf(snapshot: RankingProject, mediaId?: string): RankingOutput {
  return {
    ...{ id: crypto.randomUUID(), projectId: snapshot.id, revision: snapshot.revision, snapshot, createdAt: 0 },
    ...{ name: '랭킹.webm', blob: new Blob(['video']), duration: 23, poster: '' },
    ...(mediaId && { media: { kind: 'export', id: mediaId, name: '랭킹.webm' } }),
  };
}
