import { isRecord } from '../../shared/text';
import type { RankingProject } from './project-data';

type Types = Record<string, 'string' | 'number' | 'list'>;

/** What every screen of a ranking reads without a second look. */
const projectTypes: Types = {
  ...{ id: 'string', title: 'string', subtitle: 'string', count: 'number', budget: 'number' },
  ...{ rows: 'list', sequence: 'list' },
};
const rowTypes: Types = {
  ...{ id: 'string', rank: 'number', label: 'string', sourceId: 'string', sourceName: 'string' },
  ...{ duration: 'number', start: 'number', end: 'number' },
};

function hasTypes(value: unknown, types: Types): boolean {
  if (!isRecord(value)) return false;
  return Object.entries(types).every(([key, type]) =>
    type === 'list' ? Array.isArray(value[key]) : typeof value[key] === type,
  );
}

/** Whether a stored record is a draft that can be opened. One damaged draft must not lock the others away. */
export function isSoundRanking(stored: unknown): stored is RankingProject {
  if (!hasTypes(stored, projectTypes)) return false;
  const { rows, count } = stored as RankingProject;
  return (
    count >= 1 && rows.length > 0 && rows.every(row => hasTypes(row, rowTypes) && Array.isArray(row.spokenCues ?? []))
  );
}
