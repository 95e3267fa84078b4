import type { PlanCandidate } from '../model/planning';

type Window = Pick<PlanCandidate, 'start' | 'end'>;

/** They share more than half of the shorter one: two clips of them would show the same moment. */
export function candidatesOverlap(a: Window, b: Window): boolean {
  const shared = Math.min(a.end, b.end) - Math.max(a.start, b.start);
  return shared > Math.min(a.end - a.start, b.end - b.start) / 2;
}
