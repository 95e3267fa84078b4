/*
 * Checks where a joined short is divided into parts and what the clocks between them add to its
 * length. Ranges go through the joining functions or are built by hand, then partsOf and
 * shortSeconds are compared with worked totals.
 */
import { expect, test } from 'vitest';
import type { SegmentCopyEntry } from '../model/segment-copy';
import { validateClip } from './clip-range';
import { joinCards, joinRanges, partsOf, type ShortRange, shortSeconds } from './short-length';
import { cutOutTrimRange } from './trim-range';

const span = (start: number, end: number) => ({ start, end });
const withCuts = (...cuts: { start: number; end: number }[]): ShortRange => ({
  start: cuts[0]?.start ?? 0,
  end: cuts.at(-1)?.end ?? 0,
  cuts,
});
const between = (clip: ShortRange): ShortRange => ({ ...clip, clockMode: 'between' });
/**
 * Forces the clock on, as joining doesn't carry a clock mode over; toFixed drops floating-point
 * noise.
 */
const partsAndSeconds = (clip: ShortRange) => [partsOf(clip).length, Number(shortSeconds(between(clip)).toFixed(3))];

const first = withCuts(span(10, 14), span(16, 20));

// The first row keeps 4 + 4 + 10 s and adds one clock of 0.9 s, so 18.9. Overlapping time plays
// once: 10 to 20 and 15 to 25 keep 15 s.
test.each<[string, ShortRange, number, number]>([
  ['cards, the first without one of its lines', joinCards([first, span(40, 50)]), 2, 18.9],
  ['cards that touch', joinCards([first, span(20, 30)]), 2, 18.9],
  ['cards that overlap', joinCards([span(10, 20), span(15, 25)]), 2, 15.9],
  ['collected ranges', joinRanges([span(40, 50), first, span(60, 61)]), 3, 20.8],
  ['collected ranges that touch', joinRanges([first, span(20, 30)]), 1, 18],
  ['a joined short beside another range', joinRanges([joinRanges([first, span(40, 50)]), span(60, 61)]), 3, 20.8],
  ['one clip without some of its lines', { ...first, joinedAt: [] }, 1, 8],
  ['a clip of an earlier version', withCuts(span(0, 1), span(2, 3), span(4, 5)), 3, 4.8],
  [
    'joined cards of an earlier version',
    {
      ...joinCards([first, span(40, 50)]),
      joinedAt: undefined,
      segmentCopy: [first, span(40, 50)] as SegmentCopyEntry[],
    },
    2,
    18.9,
  ],
])('a clock stands only between the parts of %s', (_, clip, parts, seconds) => {
  expect(partsAndSeconds(clip)).toEqual([parts, seconds]);
  // Without a clock mode the same clip lasts 0.9 s less for each border.
  expect(shortSeconds(clip)).toBeCloseTo(seconds - 0.9 * (parts - 1));
});

// The border stays at 20 in joinedAt, so a hole from 44 to 45 starts no new part.
test('a border stays where it is while lines around it are cut out', () => {
  const { joinedAt, cuts } = joinCards([span(10, 20), span(40, 50)]);
  const without = (line: { start: number; end: number }) =>
    partsAndSeconds({ ...cutOutTrimRange(line, 100, cuts), joinedAt });
  expect([without(span(40, 43)), without(span(18, 20)), without(span(44, 45))]).toEqual([
    [2, 17.9],
    [2, 18.9],
    [2, 19.9],
  ]);
  // With the whole second card gone, nothing follows the border and no clock is left.
  expect(without(span(40, 50))).toEqual([1, 10]);
});

// The short keeps 59.5 s, which passes; one clock makes it 60.4 s, which is refused.
test('the clocks count for the limit', () => {
  const short = joinCards([span(0, 30), span(100, 129.5)]);
  expect(validateClip(short, 600)).toEqual(short);
  expect(() => validateClip(between(short), 600)).toThrow('(현재 60.4초)');
});
