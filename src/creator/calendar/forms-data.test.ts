import { expect, test } from 'vitest';
import {
  type Forms,
  newPostKey,
  proposedPostKey,
  readForms,
  SERIES,
  shownValues,
  withChanges,
  withDay,
  withGiven,
  withNews,
  without,
  withProposal,
  withProposedPost,
} from './forms-data';

const NONE: Forms = {};
const DEFAULTS = { title: '', day: '03-10', notes: '' };
const give = (forms: Forms, given: Record<string, string>, defaults = DEFAULTS) =>
  withGiven(forms, newPostKey(forms), given, defaults, { day: defaults.day });
/** What the form of the new post shows on a later day. */
const laterShown = (forms: Forms) =>
  Object.values(shownValues(forms[newPostKey(forms)], { ...DEFAULTS, day: '03-11' }));

const video = (forms: Forms, id: string) => withProposedPost(forms, id, { title: id });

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
  const kept = withChanges(NONE, NONE, forms);
  expect(laterShown(readForms(JSON.parse(JSON.stringify(kept))))).toEqual(values);
});

test('a proposal lives until something else is chosen, and longer once the creator has begun with it', () => {
  const series = withProposal(video(NONE, 'a'), SERIES, { batchId: 'job' });
  expect(Object.keys(withDay(series, '03-30'))).toEqual([proposedPostKey('a')]);
  const begun = withGiven(series, SERIES, { count: '2' }, { count: '3' });
  expect(Object.keys(video(withDay(begun, '03-30'), 'b'))).toEqual([SERIES, proposedPostKey('b')]);
});

test('of two windows each keeps its own post, and what both have begun goes on and ends in both', () => {
  const [own, other] = [give(NONE, { title: 'a' }), give(NONE, { title: 'b' })];
  // A tap on a day moves nothing of the other window, and saving a post ends none there.
  expect(withChanges(other, NONE, withDay(NONE, '03-30'))).toEqual(other);
  expect(withChanges(other, own, NONE)).toEqual(other);
  expect(withChanges(own, own, NONE)).toEqual(NONE);
  // Nor does a text that is taken back.
  const emptied = give(own, { title: '' });
  expect([own, other].map(kept => withChanges(kept, own, emptied))).toEqual([NONE, other]);
  expect(withChanges(other, NONE, give(NONE, { title: '' }))).toEqual(other);

  const further = give(own, { notes: '메모' });
  expect(withNews(own, own, further)).toEqual(further);
  expect(withNews(further, further, NONE)).toEqual(NONE);
  expect(withNews(other, own, NONE)).toEqual(other);
  expect(withNews(own, own, other)).toEqual(own);
  const proposed = video(NONE, 'a');
  expect(withNews(proposed, proposed, NONE)).toEqual(proposed);
  const again = video(give(proposed, { notes: '메모' }), 'a');
  const written = give(again, { notes: '더' });
  expect(withNews(again, again, written)).toEqual(written);

  // A proposal whose text was taken back is followed too, and one that merely moves to a day replaces no text.
  const untouched = give(again, { notes: '' });
  expect(withNews(untouched, untouched, written)).toEqual(written);
  expect(withChanges(written, untouched, withDay(untouched, '03-30'))).toEqual(written);
});

test('what an earlier release has stored is dropped', () => {
  const old = { 'creator-post-form ': { title: '쓰던', 'channelId=': 'true' }, 'creator-metric-form ': null };
  expect(readForms(old)).toEqual(NONE);
  for (const damaged of [undefined, 'text', [1]]) expect(readForms(damaged)).toEqual(NONE);
});
