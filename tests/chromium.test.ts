/*
 * Asks for the candidate paths of a given platform and environment, and expects a certain one
 * among them. Nothing is looked up on the machine's own platform, so each row runs anywhere.
 */
import { expect, test } from 'vitest';
import { chromiumPlaces } from '../scripts/chromium.mjs';

test.each([
  ['linux', { PATH: '/usr/bin:/opt/bin' }, '/opt/bin/google-chrome'],
  [
    'darwin',
    { PATH: '/usr/bin', HOME: '/Users/mina' },
    '/Users/mina/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  ['win32', { PATH: 'C:\\Windows;D:\\tools' }, 'D:\\tools\\chromium.exe'],
  ['win32', { ProgramFiles: 'C:\\Program Files' }, 'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe'],
])('the tests look for their browser where %s keeps it', (platform, environment, path) => {
  expect(chromiumPlaces(platform, environment)).toContain(path);
});
