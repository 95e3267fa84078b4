/*
 * Checks the time texts, the test for text fields and the finding of video links by inputs and
 * expected results, and the offline badge by counting it in the document while `navigator.onLine`
 * is replaced.
 */
import { expect, test } from 'vitest';
import { formatDuration, formatUploadDurationLabel, isTextFieldElement, networkStatus } from './helpers';
import { linksIn, parseYoutube } from './video-links';

// Fractions are cut, not rounded: 75.9 becomes 75, so 1 minute and 15 seconds. Minutes don't roll
// over into hours, hence 100:00.
test.each([
  [75.9, '01:15'],
  [-3, '00:00'],
  [6000, '100:00'],
  ['no number', '00:00'],
])('the duration of %s is %s', (seconds, text) => expect(formatDuration(seconds)).toBe(text));

// Here seconds are rounded: 59.6 becomes 60, whose zero seconds drop out of the words but stay in
// the brackets. 0 is raised to 1.
test.each([
  [0, '재생 길이 1초 (00:01)'],
  [59.6, '재생 길이 1분 (01:00)'],
  [75, '재생 길이 1분 15초 (01:15)'],
])('the label of %s s is "%s"', (seconds, text) => expect(formatUploadDurationLabel(seconds)).toBe(text));

test('only fields that take text count as text fields', () => {
  const input = (type: string) => Object.assign(document.createElement('input'), { type });
  expect(['text', 'search', 'url', 'range', 'checkbox', 'color'].map(type => isTextFieldElement(input(type)))).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
  ]);
  expect(isTextFieldElement(null)).toBe(false);
});

test('going offline twice leaves one badge, going online none', () => {
  const badges = () => document.querySelectorAll('.offline-badge').length;
  const online = Object.getOwnPropertyDescriptor(Navigator.prototype, 'onLine');
  // An own property hides the prototype's getter. Unless it is configurable, defining it again
  // below would throw.
  Object.defineProperty(navigator, 'onLine', { configurable: true, value: false });
  networkStatus();
  // Each call removes the badge before it looks at the network, so this one replaces the first.
  networkStatus();
  expect(badges()).toBe(1);
  Object.defineProperty(navigator, 'onLine', { ...online, configurable: true });
  networkStatus();
  expect(badges()).toBe(0);
});

const id = 'dQw4w9-_gXc';

// The id has 11 characters; with the first cut off, ten are left and no video is found.
test.each([
  [`https://youtu.be/${id}?t=3`, id],
  [` http://m.youtube.com/watch?list=x&v=${id} `, id],
  [`https://WWW.YouTube.com/shorts/${id}`, id],
  [`https://music.youtube.com/live/${id}/`, id],
  [`https://youtu.be/${id.slice(1)}`, undefined],
  [`https://youtube.example.com/watch?v=${id}`, undefined],
  [`ftp://youtu.be/${id}`, undefined],
  [id, undefined],
])('the video of %s is %s', (text, video) => expect(parseYoutube(text)).toBe(video));

test('links end where the text goes on', () => {
  expect(linksIn('봐요 <https://a.example/x?y=1> 그리고\nhttp://b.example 끝')).toEqual([
    'https://a.example/x?y=1',
    'http://b.example',
  ]);
});
