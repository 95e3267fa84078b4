/*
 * Pins how typed times become an import range, with refusals matched by a piece of their sentence,
 * so rewording a message can fail a test here.
 */
import { expect, test } from 'vitest';
import { applyRangeSpanPreset, formatImportTime, parseImportRange, parseImportTimestamp } from './import-range';

test('times are read and written', () => {
  expect(['1:10:00', '12:30', ' 90 ', '2:03.5', ''].map(parseImportTimestamp)).toEqual([4200, 750, 90, 123.5, null]);
  // toEqual takes NaN as equal to NaN, so this tells an unreadable time from the null of an empty
  // one.
  expect(['1:75', '-3', '1:2:3:4'].map(parseImportTimestamp)).toEqual([Number.NaN, Number.NaN, Number.NaN]);
  expect([42, 3599.9, 3600, 3909, -5].map(formatImportTime)).toEqual(['0:42', '59:59', '1:00:00', '1:05:09', '0:00']);
});

const range = (startSec: number, endSec: number, label: string) => ({
  partial: true,
  startSec,
  endSec,
  spanSec: endSec - startSec,
  label,
});

// The spans of 5 s and 6 hours are the limits and still pass. An end past the source is cut to its
// length: 20:00 becomes 600.
test.each([
  ['1:10:00', '1:15:00', undefined, range(4200, 4500, '1:10:00~1:15:00')],
  ['', '5:00', undefined, range(0, 300, '0:00~5:00')],
  ['0:00', '0:05', undefined, range(0, 5, '0:00~0:05')],
  ['0:00', '6:00:00', undefined, range(0, 21_600, '0:00~6:00:00')],
  ['9:00', '20:00', 600, range(540, 600, '9:00~10:00')],
  [' ', '', 600, { partial: false, startSec: null, endSec: null, spanSec: null, label: '' }],
])('%s to %s of %s s is brought in', (startText, endText, maxDuration, expected) => {
  expect(parseImportRange({ startText, endText, maxDuration })).toEqual(expected);
});

// 'abc' reads as NaN, which is never greater than the start, so it gets the message about order.
test.each([
  ['1:60', '5:00', undefined, '시작 시간을 확인해주세요'],
  ['10:00', '', undefined, '끝 시간을 입력해주세요'],
  ['0:00', 'abc', undefined, '끝 시간은 시작 시간보다 뒤로'],
  ['10:00', '11:00', 600, '영상 길이(10:00)보다 앞이어야'],
  ['0:00', '0:04.9', undefined, '최소 5초'],
  ['0:00', '6:00:00.1', undefined, '최대 6시간'],
])('%s to %s of %s s is refused', (startText, endText, maxDuration, message) => {
  expect(() => parseImportRange({ startText, endText, maxDuration })).toThrow(message);
});

test('a span fills the end', () => {
  expect(applyRangeSpanPreset('1:10:00')).toMatchObject({ startText: '1:10:00', endText: '1:15:00', endSec: 4500 });
  // NaN falls back to 0, so the start text is rewritten too.
  expect(applyRangeSpanPreset('1:75', 60)).toMatchObject({ startText: '0:00', endText: '1:00', label: '0:00~1:00' });
  expect(applyRangeSpanPreset('', 2).endSec).toBe(5);
});
