/*
 * Checks how topic words filter, rank and deduplicate candidates, and how the winners land in the
 * empty ranks of a copied draft.
 */
import { expect, test } from 'vitest';
import { shortVideo } from '../studio/testing';
import { autoPopulateRanking, createTopicRanking, type RankingCandidate } from './populate-data';
import { newRanking, rankingRows } from './project-data';
import { rankingOf, rowOf } from './testing';

// Stop words such as 베스트 count only when nothing else is left, so ten million views don't save a
// title without 강아지. A title match scores 15 and a channel match 5, which puts "x" last.
test.each<[string, Partial<RankingCandidate>[], string[]]>([
  ['강아지 베스트 모음', [{ title: '베스트 모음', views: 1e7 }, { title: '강아지' }], ['강아지']],
  ['베스트 모음', [{ title: '베스트 모음' }, { title: '강아지' }], ['베스트 모음']],
  ['a 犬', [{ title: 'a cat' }, { title: '犬の散歩' }], ['犬の散歩']],
  ['puppy', [{ title: 'Puppy' }, { title: 'PUPPY', views: 99 }, { title: 'puppy, long', duration: 31 }], ['Puppy']],
  [
    'puppy',
    [{ title: 'x', channel: 'puppy' }, { title: 'puppy 1' }, { title: 'puppy 2', views: 9 }],
    ['puppy 2', 'puppy 1', 'x'],
  ],
])('the topic "%s" picks its videos', (topic, candidates, labels) => {
  const records = candidates.map((fields, index) => ({ ...shortVideo(index), ...fields }));
  const { draft, added } = createTopicRanking(newRanking(), records, topic);
  // Unfilled ranks keep an empty label here, because a topic draft gets no fallback titles.
  expect(draft.rows.map(({ label }) => label).filter(Boolean)).toEqual(labels);
  expect(added).toBe(labels.length);
});

test('a topic draft keeps the custom order by rank, and plays a stored source whole', () => {
  const project = rankingOf([{}, {}, {}], { order: 'custom' });
  // The new draft's rows have new ids, so the order must be carried over through the ranks.
  project.sequence = [3, 1, 2].map(rank => rowOf(project, rank).id);
  const { draft, empty } = createTopicRanking(project, [{ sourceId: 'kept', title: '강아지', duration: 25 }], '강아지');
  expect(draft.sequence).toEqual([3, 1, 2].map(rank => rowOf(draft, rank).id));
  // The end is set before filling; otherwise the rank's share of the budget could cut it.
  expect(rowOf(draft, 1)).toMatchObject({ sourceId: 'kept', start: 0, end: 25 });
  // Filling works on a clone, which leaves `empty` blank under the same id.
  expect([empty.id, rowOf(empty, 1).sourceId]).toEqual([draft.id, '']);
});

test('filling leaves chosen ranks alone, and gives a title to those for which nothing is left', () => {
  const filled = autoPopulateRanking(rankingOf([{}], { count: 3 }), [shortVideo(1)], '강아지');
  expect(rankingRows(filled).map(({ label }) => label)).toEqual([
    '장면 1',
    '강아지 1',
    '강아지 시선을 끄는 최고의 장면',
  ]);
});
