import type { Project, ProjectKind } from '../../model/project';
import type { TimeSpan } from '../../model/ranges';
import { addCarriedTemplate } from '../../model/templates';
import { parseJson } from '../../shared/settings';
import { isRecord } from '../../shared/text';

// What a stored list of projects holds, damaged or written by an older studio as it may be.

const kinds: readonly unknown[] = ['file', 'sample', 'youtube'] satisfies ProjectKind[];

/** The projects in a stored text, without the entries that are none; nothing for a text that is damaged. */
export function projectsIn(text: string | null | undefined): Project[] | undefined {
  const parsed = parseJson(text ?? '[]');
  if (parsed === undefined) return undefined;
  const entries: unknown[] = Array.isArray(parsed) ? parsed : [];
  return entries
    .filter((entry): entry is Project => isRecord(entry) && typeof entry.id === 'string' && kinds.includes(entry.kind))
    .map(completed);
}

const isTime = (value: unknown): value is number =>
  typeof value === 'number' && !Number.isNaN(new Date(value).getTime());

const isSpan = (span: Partial<TimeSpan> | null) => Number.isFinite(span?.start) && Number.isFinite(span?.end);

/** The list without the entries that have no times; nothing where no list is stored. */
const timed = <Span extends TimeSpan>(spans: Span[] | undefined) =>
  Array.isArray(spans) ? spans.filter(isSpan) : undefined;

/** What cards and editor rely on, where the record lacks it. */
const defaults = {
  title: '제목 없는 쇼츠',
  caption: '',
  style: 'kinetic',
  ratio: '9:16',
  fit: 'cover',
  start: 0,
  end: 10,
};

/** The record as the studio would have saved it. JSON has no NaN and stores it as null, so such a field counts as not set. */
function completed(stored: Project): Project {
  const fields = Object.entries(stored).filter(([field, value]) => {
    const usual = defaults[field as keyof typeof defaults];
    return value !== null && (usual === undefined || typeof value === typeof usual);
  });
  const project = { ...defaults, ...Object.fromEntries(fields) } as Project;
  const { createdAt, updatedAt, cuts, subtitleCues } = project;
  addCarriedTemplate(project);
  return {
    ...project,
    ...(cuts && { cuts: timed(cuts) }),
    ...(subtitleCues && { subtitleCues: timed(subtitleCues) }),
    updatedAt: [updatedAt, createdAt].find(isTime) ?? 0,
  };
}

/** What has become of a project. Without one it was deleted. */
export interface ProjectChange {
  id: string;
  project?: Project;
}

/** The list with what has become of its projects, the one that was saved last first. Of several changes, the last is the latest. */
export function withChanges(list: readonly Project[], changes: readonly ProjectChange[]): Project[] {
  const changed = new Set(changes.map(({ id }) => id));
  const saved = changes.flatMap(({ project }) => project ?? []).reverse();
  const others = list.filter(({ id }) => !changed.has(id));
  return [...saved, ...others].sort((a, b) => b.updatedAt - a.updatedAt);
}
