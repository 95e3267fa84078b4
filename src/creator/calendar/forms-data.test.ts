/*
 * Checks the pure form functions by building `Forms` records step by step and comparing what they
 * would show, which keys are left, or what they hold. Most cases concern new posts, where the last
 * matching key decides which form is shown, so the order of calls is part of each case. The shown
 * values are read against a later default day, which tells a form that keeps its day from one that
 * holds nothing.
 */
import { expect, test } from 'vitest';
import {
  type Forms,
  newPostKey,
  proposedPostKey,
  readForms,
  SERIES,
  shownValues,
  withDay,
  withGiven,
  withLeft,
  without,
  withoutEmpty,
  withProposal,
  withProposedPost,
} from './forms-data';

const NONE: Forms = {};
const DEFAULTS = { title: '', day: '03-10', notes: '' };
/**
 * Writes into the new post that is on top. The fourth argument of `withGiven` pins the day with
 * the first value, so 03-10 outlasts a later default of 03-11.
 */
const give = (forms: Forms, given: Record<string, string>, defaults = DEFAULTS) =>
  withGiven(forms, newPostKey(forms), given, defaults, { day: defaults.day });
/** What the form of the new post shows on a later day. */
const laterShown = (forms: Forms) =>
  Object.values(shownValues(forms[newPostKey(forms)], { ...DEFAULTS, day: '03-11' }));

const video = (forms: Forms, id: string) => withProposedPost(forms, id, { title: id });

// An emptied title equals the default and leaves nothing given, so the plain form goes; against a
// proposed title 'a' it differs and is kept. A tapped day replaces a typed one: 03-20 in `given`
// is removed and 03-30 shows.
test.each<[string, Forms, string[]]>([
  ['nothing', NONE, ['', '03-11', '']],
  ['a chosen day alone', withDay(NONE, '03-30'), ['', '03-11', '']],
  ['a title, which keeps its day', give(NONE, { title: '쓰던' }), ['쓰던', '03-10', '']],
  ['a title that was taken back', give(give(NONE, { title: '쓰던' }), { title: '' }), ['', '03-11', '']],
  [
    'a title that moves with a tap',
    withDay(give(NONE, { title: '쓰던', day: '03-20' }), '03-30'),
    ['쓰던', '03-30', ''],
  ],
  ['a video', video(NONE, 'a'), ['a', '03-11', '']],
  ['a video on its chosen day', withDay(video(NONE, 'a'), '03-30'), ['a', '03-30', '']],
  ['a video with an emptied title', give(video(NONE, 'a'), { title: '' }), ['', '03-10', '']],
  ['a video before a title that waits', video(give(NONE, { title: '쓰던' }), 'a'), ['a', '03-11', '']],
  [
    'the title after that',
    without(video(give(NONE, { title: '쓰던' }), 'a'), proposedPostKey('a')),
    ['쓰던', '03-10', ''],
  ],
  ['the same video again', video(video(give(video(NONE, 'a'), { notes: '메모' }), 'b'), 'a'), ['a', '03-10', '메모']],
])('a new post on the next visit after %s', (_, forms, values) => {
  // The trip through JSON stands for storage and drops keys that are undefined, such as `from`.
  expect(laterShown(readForms(JSON.parse(JSON.stringify(withoutEmpty(forms)))))).toEqual(values);
});

test('a proposal lives until something else is chosen, and longer once the creator has begun with it', () => {
  const series = withProposal(video(NONE, 'a'), SERIES, { batchId: 'job' });
  expect(Object.keys(withDay(series, '03-30'))).toEqual([proposedPostKey('a')]);
  // A count of '2' differs from the default '3', so it stays in `given` and the series survives
  // the tap. Video 'a' was given nothing and makes room for 'b'.
  const begun = withGiven(series, SERIES, { count: '2' }, { count: '3' });
  expect(Object.keys(video(withDay(begun, '03-30'), 'b'))).toEqual([SERIES, proposedPostKey('b')]);
});

test('what a closed window has left joins the forms here, and takes the place of none', () => {
  const own = withGiven(give(NONE, { title: '이 창' }), SERIES, { name: '이 창' }, {});
  const left = withGiven(give(NONE, { title: '닫은 창' }), SERIES, { name: '닫은 창' }, {});
  const { forms, waiting } = withLeft(own, left);
  expect(Object.values(forms).map(({ given }) => given)).toEqual([
    { title: '닫은 창' },
    { title: '이 창' },
    { name: '이 창' },
  ]);
  // The form taken over goes in front, so this window's own new post stays last and is the one
  // shown.
  expect(laterShown(forms)[0]).toBe('이 창');
  expect(waiting).toEqual({ [SERIES]: left[SERIES] });
  // A crash between the two writes leaves a form in both places.
  expect(withLeft(forms, left)).toEqual({ forms, waiting });
  // Nothing was typed beside the video there.
  expect(withLeft(video(NONE, 'a'), video(NONE, 'a')).forms).toHaveProperty([proposedPostKey('a')]);
  // Both windows hold the same key, and a proposal without given values is neither taken nor left
  // waiting.
  expect(Object.keys(withLeft(video(NONE, 'a'), video(NONE, 'a')).forms)).toHaveLength(1);
});

test('what an earlier release has stored is dropped', () => {
  const old = { 'creator-post-form ': { title: '쓰던', 'channelId=': 'true' }, 'creator-metric-form ': null };
  expect(readForms(old)).toEqual(NONE);
  for (const damaged of [undefined, 'text', [1]]) expect(readForms(damaged)).toEqual(NONE);
});
