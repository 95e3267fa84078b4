import type { DBSchema, IDBPTransaction } from 'idb';
import { onDeviceDatabase, transact } from '../../shared/database';
import type { RankingHistory } from '../model/history-data';
import { isSameCountdown, rankingExportTarget, savedMediaId } from '../model/output-data';
import type { RankingOutput, RankingProject } from '../model/project-data';
import { isSoundRanking } from '../model/stored-data';

// All of a ranking that outlives a restart. Every write is one transaction; their order is the caller's to keep.

interface Rankings extends DBSchema {
  projects: { key: string; value: RankingProject };
  sources: { key: string; value: Blob };
  outputs: { key: string; value: RankingOutput };
  /** Under "active" the id of the project saved last, under "history:" and a project's id its history. */
  meta: { key: string; value: string | RankingHistory };
}

const STORES = ['projects', 'sources', 'outputs', 'meta'] as const;
type Store = (typeof STORES)[number];

const open = onDeviceDatabase<Rankings>('kovimbra-rankings', 1, database => {
  for (const store of STORES) database.createObjectStore(store);
});

async function write<Stores extends Store[]>(
  stores: [...Stores],
  work: (transaction: IDBPTransaction<Rankings, Stores, 'readwrite'>) => Promise<unknown>,
): Promise<void> {
  await transact(await open(), stores, 'readwrite', work, '초안을 저장하지 못했어요.');
}

/** A draft that is damaged stays where it is, and counts as none. */
export async function rankingLoad(projectId: string): Promise<RankingProject | undefined> {
  const project = await (await open()).get('projects', projectId);
  return isSoundRanking(project) ? project : undefined;
}

/** The id of the project that was saved last. */
export async function rankingActive(): Promise<string | undefined> {
  const id = await (await open()).get('meta', 'active');
  return typeof id === 'string' ? id : undefined;
}

export async function rankingLoadSource(sourceId: string): Promise<Blob | undefined> {
  return (await open()).get('sources', sourceId);
}

export async function rankingLoadOutput(outputId: string): Promise<RankingOutput | undefined> {
  return (await open()).get('outputs', outputId);
}

export async function rankingLoadHistory(projectId: string): Promise<RankingHistory | undefined> {
  const history = await (await open()).get('meta', `history:${projectId}`);
  return typeof history === 'string' ? undefined : history;
}

/** Stores the project as the active one, with its history. A history of another project is ignored. */
export function rankingSave(project: RankingProject, { history }: { history?: RankingHistory } = {}): Promise<void> {
  return write(['projects', 'meta'], async transaction => {
    const meta = transaction.objectStore('meta');
    await transaction.objectStore('projects').put(project, project.id);
    await meta.put(project.id, 'active');
    if (history?.projectId === project.id) await meta.put(history, `history:${project.id}`);
  });
}

export function rankingSaveSource(sourceId: string, file: Blob): Promise<void> {
  return write(['sources'], transaction => transaction.objectStore('sources').put(file, sourceId));
}

/**
 * Stores a new output together with its project, which becomes the active one. The files of outputs that no project shows
 * any more make room: the saved ones at once, the others where space runs out.
 */
export async function rankingSaveOutput(project: RankingProject, output: RankingOutput): Promise<void> {
  const store = () =>
    write(['projects', 'outputs', 'meta'], async transaction => {
      await transaction.objectStore('projects').put(project, project.id);
      await transaction.objectStore('outputs').put(output, output.id);
      await transaction.objectStore('meta').put(project.id, 'active');
    });
  await store().catch(async () => {
    await dropOldFiles(() => true);
    await store();
  });
  // The output is stored, whatever becomes of the others.
  await dropOldFiles(({ saved }) => saved).catch(() => undefined);
}

/** The record of a saved output outlives its file: it leads from the saved video back to the ranking. */
function dropOldFiles(isDue: (output: RankingOutput) => boolean | undefined): Promise<void> {
  return write(['projects', 'outputs'], async transaction => {
    const shown = (await transaction.objectStore('projects').getAll()).map(({ outputId }) => outputId);
    const outputs = transaction.objectStore('outputs');
    for (let next = await outputs.openCursor(); next; next = await next.continue()) {
      const { value: output } = next;
      if (!output.blob.size || shown.includes(output.id) || !isDue(output)) continue;
      await (output.saved ? next.update({ ...output, blob: new Blob() }) : next.delete());
    }
  });
}

/** Stores the output alone, so that a receipt that comes late brings no older draft back. */
export function rankingRecordOutput(output: RankingOutput): Promise<void> {
  return write(['outputs'], transaction => transaction.objectStore('outputs').put(output, output.id));
}

/**
 * The id that the takes of one countdown share, for a new output. A draft's first one needs none: what was typed for the
 * draft is for that.
 */
export async function rankingShortId({ id, projectId, snapshot }: RankingOutput): Promise<string | undefined> {
  const outputs = await (await open()).getAll('outputs');
  const earlier = outputs.filter(output => output.projectId === projectId).sort((a, b) => b.createdAt - a.createdAt);
  const take = earlier.find(output => isSameCountdown(output.snapshot, snapshot));
  return take ? take.shortId : earlier[0] && id;
}

/** All projects that can be opened, the one changed last first. */
export async function rankingProjects(): Promise<RankingProject[]> {
  const projects = (await (await open()).getAll('projects')).filter(isSoundRanking);
  return projects.sort((a, b) => b.updatedAt - a.updatedAt);
}

/** The output behind a saved video, if it is a ranking. */
export async function rankingSavedOutput({ id }: { id?: string | number }): Promise<RankingOutput | undefined> {
  if (!id) return undefined;
  for await (const { value } of (await open()).transaction('outputs').store) {
    if (rankingExportTarget({ id }, [value])) return value;
  }
  return undefined;
}

/** The ids of the saved videos that are rankings, each once. */
export async function rankingSavedMediaIds(): Promise<string[]> {
  const ids = new Set<string | undefined>();
  for await (const { value } of (await open()).transaction('outputs').store) ids.add(savedMediaId(value));
  return [...ids].filter(id => id !== undefined);
}
