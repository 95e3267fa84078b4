/*
 * Checks the rules by which the worker answers requests: which bytes a range gets, which requests
 * the cache may answer, and under which address a reply is kept.
 */
import { expect, test } from 'vitest';
import { isAppRequest, keptAddress, rangeAnswer } from './offline-data';

// `end` is exclusive, Content-Range inclusive: 900-5000 is cut to min(5001, 1000) = 1000, and the
// header says 999.
test.each([
  ['bytes=0-', 206, 0, 1000, 'bytes 0-999/1000'],
  ['bytes=0-0', 206, 0, 1, 'bytes 0-0/1000'],
  ['bytes=900-5000', 206, 900, 1000, 'bytes 900-999/1000'],
  ['bytes=1000-', 416, 0, 0, 'bytes */1000'],
  ['bytes=5-2', 416, 0, 0, 'bytes */1000'],
  ['bytes=-500', 200, 0, 1000, undefined],
  ['bytes=0-1,5-6', 200, 0, 1000, undefined],
  ['bytes= 0-5', 200, 0, 1000, undefined],
])('of 1000 bytes %s gets a %i', (header, status, start, end, contentRange) => {
  // `toEqual` takes a missing `contentRange` for undefined, as in the answers with 200.
  expect(rangeAnswer(header, 1000)).toEqual({ status, start, end, contentRange });
});

// `/accounts` passes because the excluded paths end in a slash.
test.each([
  ['GET', 'https://app/assets/a.js', true],
  ['GET', 'https://app/accounts', true],
  ['POST', 'https://app/assets/a.js', false],
  ['GET', 'https://elsewhere/assets/a.js', false],
  ['GET', 'https://app/account/status', false],
  ['GET', 'https://app/api/studio/status', false],
])('%s %s is an app request: %s', (method, url, expected) => {
  expect(isAppRequest({ method, url }, 'https://app')).toBe(expected);
});

// The fragment always goes, the query only when a page is opened.
test.each([
  ['navigate', 'https://app/?from=home#projects', 'https://app/'],
  ['cors', 'https://app/data.json?page=2#top', 'https://app/data.json?page=2'],
] as const)('a reply to a request of mode %s for %s is kept under %s', (mode, url, expected) => {
  expect(keptAddress({ mode, url })).toBe(expected);
});
