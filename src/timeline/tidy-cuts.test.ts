/*
 * Checks that tidying trims cuts to the project's range in place, drops tiny pieces, and clears
 * both cuts and autoSilence when no cutting remains.
 */
import { expect, test } from 'vitest';
import type { KeptSegment } from '../model/ranges';
import { sanitizeProjectCuts } from './tidy-cuts';

test.each<{ cuts: [number, number][]; kept?: [number, number][] }>([
  { cuts: [[10.05, 39.95]] },
  {
    cuts: [
      [0, 5],
      [50, 60],
    ],
  },
  {
    cuts: [
      [5, 20],
      [20.5, 20.57],
      [30, 45],
    ],
    kept: [
      [10, 20],
      [30, 40],
    ],
  },
  { cuts: [[10, 20]], kept: [[10, 20]] },
])('cuts $cuts of the range from 10 to 40', ({ cuts, kept }) => {
  const toSegments = (times: [number, number][]): KeptSegment[] => times.map(([start, end]) => ({ start, end }));
  const project = { start: 10, end: 40, cuts: toSegments(cuts), autoSilence: true };
  sanitizeProjectCuts(project);
  // Without `kept` both fields are expected as undefined, which toEqual treats like absent ones.
  expect(project).toEqual({ start: 10, end: 40, cuts: kept && toSegments(kept), autoSilence: kept && true });
});
