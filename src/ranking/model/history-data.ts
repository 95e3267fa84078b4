import { isRecord } from '../../shared/text';
import { clamp } from '../../timeline/times';
import type { RankingProject } from './project-data';

// Undo and redo over whole projects. An entry never changes once it is made, so histories share their entries.

/** A project without what saving, recording and selecting change: none of these is an edit. */
type RankingSnapshot = Omit<RankingProject, 'revision' | 'createdAt' | 'updatedAt' | 'outputId' | 'activeRank'>;

interface RankingHistoryEntry {
  readonly value: RankingSnapshot;
  /** The rank that was selected. */
  readonly active: number;
}

export interface RankingHistory {
  version: 1;
  projectId: string;
  current: RankingHistoryEntry;
  /** The steps to undo, oldest first. */
  past: RankingHistoryEntry[];
  /** The steps to redo, the next one first. */
  future: RankingHistoryEntry[];
  /** The control that made the last edit; empty for none. */
  group: string;
  /** When the last edit was made, in milliseconds since the epoch. */
  at: number;
}

const MOST_STEPS = 30;
/** Milliseconds without an edit after which the same control begins a new step. */
const GROUP_PAUSE = 800;

function entryOf(project: RankingProject, active: number | undefined): RankingHistoryEntry {
  const { revision: _r, createdAt: _c, updatedAt: _u, outputId: _o, activeRank, ...value } = project;
  return { value: structuredClone(value), active: clamp(Number(active ?? activeRank) || 1, 1, project.count || 1) };
}

const isSame = (a: RankingHistoryEntry, b: RankingHistoryEntry) => JSON.stringify(a.value) === JSON.stringify(b.value);

/**
 * A history that ends at the project, with the steps of a stored one. Steps are stored when the edits rest: what was
 * edited after the last of them is one more.
 */
export function createRankingHistory(project: RankingProject, active?: number, stored?: unknown): RankingHistory {
  const current = entryOf(project, active);
  const fresh: RankingHistory = { version: 1, projectId: project.id, current, past: [], future: [], group: '', at: 0 };
  const isEntry = (entry: unknown): entry is RankingHistoryEntry => {
    if (!isRecord(entry) || !isRecord(entry.value)) return false;
    const { id, rows, count } = entry.value;
    return id === project.id && Array.isArray(rows) && Number.isInteger(count) && Number(count) > 0;
  };
  if (!isRecord(stored) || stored.version !== 1 || stored.projectId !== project.id) return fresh;
  if (!isEntry(stored.current)) return fresh;
  const steps = (list: unknown) => (Array.isArray(list) ? list.filter(isEntry) : []);
  const past = steps(stored.past);
  if (!isSame(stored.current, current)) return { ...fresh, past: [...past, stored.current].slice(-MOST_STEPS) };
  return { ...fresh, past: past.slice(-MOST_STEPS), future: steps(stored.future).slice(0, MOST_STEPS) };
}

/** The history after an edit. A steady run of edits of one `group` is one step. */
export function recordRankingEdit(
  history: RankingHistory,
  project: RankingProject,
  active?: number,
  { group = '', now = Date.now() } = {},
): RankingHistory {
  if (history.projectId !== project.id) return createRankingHistory(project, active);
  const current = entryOf(project, active);
  if (isSame(current, history.current)) return { ...history, current };
  const goesOn = group && group === history.group && now - history.at < GROUP_PAUSE && !history.future.length;
  const past = goesOn ? history.past : [...history.past, history.current].slice(-MOST_STEPS);
  return { ...history, current, past, future: [], group, at: now };
}

/** One step back or forward; nothing when there is none. The revision goes up either way. */
export function moveRankingHistory(
  history: RankingHistory,
  project: RankingProject,
  direction: 'undo' | 'redo',
  { now = Date.now() } = {},
): { project: RankingProject; active: number; history: RankingHistory } | undefined {
  const { past, current, future } = history;
  const entry = { undo: past.at(-1), redo: future[0] }[direction];
  if (!entry || history.projectId !== project.id) return undefined;
  const steps =
    direction === 'undo'
      ? { past: past.slice(0, -1), future: [current, ...future].slice(0, MOST_STEPS) }
      : { past: [...past, current].slice(-MOST_STEPS), future: future.slice(1) };
  const { createdAt, revision, outputId } = project;
  return {
    project: {
      ...structuredClone(entry.value),
      createdAt,
      revision: revision + 1,
      updatedAt: now,
      activeRank: entry.active,
      ...(outputId && { outputId }),
    },
    active: entry.active,
    history: { ...history, ...steps, current: entry, group: '', at: 0 },
  };
}

/** Follows the selected rank without making a step. */
export function syncRankingSelection(
  history: RankingHistory,
  project: RankingProject,
  active?: number,
): RankingHistory {
  const current = entryOf(project, active);
  return history.projectId === project.id && isSame(current, history.current) ? { ...history, current } : history;
}
