/*
 * Checks the order and the limit of the finder's list, and that repeated refreshes give other
 * videos their turn on top.
 */
import { expect, test } from 'vitest';
import { shortVideo } from '../studio/testing';
import { plainFinderList, rankingFinderVideos, refreshedFinderList } from './finder-data';

const videos = (count: number) => Array.from({ length: count }, (_, index) => shortVideo(index));

test('the finder lists at most fifty videos that are known to be short, the newest first', () => {
  const others = [{ duration: 31 }, { duration: 0 }, { unavailable: true }, { id: 'no id' }];
  const records = [
    ...others.map((fields, index) => shortVideo(100 + index, { ...fields, firstSeenAt: 2e9 })),
    ...videos(60),
  ];
  expect(rankingFinderVideos(records).map(({ id }) => id)).toEqual(videos(50).map(({ id }) => id));
});

test('refreshes bring other videos to the top until all were there', () => {
  const records = videos(30);
  let list = plainFinderList(records, '');
  const tops = new Set<string>();
  // Each round reads the top before it refreshes, so the three rounds see the plain list and two
  // shuffled ones. With 30 videos the top is 10, and 3 × 10 covers them.
  for (let round = 0; round < 3; round += 1) {
    for (const { id } of list.videos.slice(0, 10)) tops.add(id);
    list = refreshedFinderList(records, list, 1000 + round);
  }
  expect(tops.size).toBe(30);
});
