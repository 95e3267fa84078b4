/*
 * Pins down the rounding: a duration drops fractions, so 75.9 gives 75 seconds, while a label
 * rounds, so 59.6 gives a full minute without a seconds word.
 */
import { expect, test } from 'vitest';
import { formatDuration, formatUploadDurationLabel } from './durations';

test.each([
  [75.9, '01:15'],
  [-3, '00:00'],
  [6000, '100:00'],
  ['no number', '00:00'],
  [Number.POSITIVE_INFINITY, '00:00'],
])('the duration of %s is %s', (seconds, text) => expect(formatDuration(seconds)).toBe(text));

test.each([
  [0, '재생 길이 1초 (00:01)'],
  [59.6, '재생 길이 1분 (01:00)'],
  [75, '재생 길이 1분 15초 (01:15)'],
])('the label of %s s is "%s"', (seconds, text) => expect(formatUploadDurationLabel(seconds)).toBe(text));
