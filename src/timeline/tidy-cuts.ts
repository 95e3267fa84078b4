import type { Project } from '../model/project';
import type { KeptSegment, TimeSpan } from '../model/ranges';
import { clamp, isSameSpan, thousandth } from './times';

/** Holds the cuts of the project inside its range, in place, and drops splinters. They go when the range alone says the same. */
export function sanitizeProjectCuts(
  project: Pick<Project, 'start' | 'end' | 'cuts' | 'autoSilence' | 'silenceAnalysis'>,
): void {
  if (!project.cuts) return;
  const range = { start: project.start || 0, end: project.end || 0 };
  const inRange = (time: number) => clamp(thousandth(time), range.start, range.end);
  const cuts = project.cuts
    .map(({ start, end }) => ({ start: inRange(start), end: inRange(end) }))
    .filter(({ start, end }) => end - start >= 0.08);
  const [first, second] = cuts;
  if (first && (second || first.start - range.start > 0.08 || range.end - first.end > 0.08)) {
    project.cuts = cuts;
    return;
  }
  project.cuts = undefined;
  project.autoSilence = undefined;
  project.silenceAnalysis = undefined;
}

/** The kept segments, or undefined when they cut nothing out: there are none, or a single one fills `bounds`. */
export function normalizeBoundedCuts(cuts: KeptSegment[] | undefined, bounds?: TimeSpan): KeptSegment[] | undefined {
  const [only, second] = cuts ?? [];
  if (!only || (!second && bounds && isSameSpan(only, bounds, 0.08))) return undefined;
  return cuts;
}
