import { SHOWN_FIELDS } from './editing-fields';
import type { OutputOwner } from './editor-output';
import type { Project } from './project';

/** What decides how a short looks and sounds. Nothing else makes a finished file stale. */
const EDITOR_RENDER_FIELDS: readonly (keyof Project)[] = [
  ...SHOWN_FIELDS,
  'kind',
  'title',
  'autoSilence',
  'silenceAnalysis',
  'endFrameHoldSeconds',
];

/** A text that is the same for two projects that render the same. Stored outputs hold it, so its form never changes. */
export function editorRenderKey(project: Partial<Project>): string {
  const { displayTranslation: stored } = project;
  // Corrections that wait for another language, or for a line that is back, don't show.
  const shown = { ...project, displayTranslation: stored && { ...stored, corrections: undefined } };
  return JSON.stringify(sorted(Object.fromEntries(EDITOR_RENDER_FIELDS.map(field => [field, shown[field]]))));
}

/** The owner as the text by which outputs are found. */
export function editorOwnerKey(owner: OutputOwner): string {
  return JSON.stringify(
    owner.kind === 'batch-clip' ? ['batch-clip', owner.batchId, owner.clipId] : ['project', owner.projectId],
  );
}

/** A copy of the value with its keys sorted by character code, at every depth. */
function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted);
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1));
  return Object.fromEntries(entries.map(([key, child]) => [key, sorted(child)]));
}
