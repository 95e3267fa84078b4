/*
 * Checks the site's records as a whole: that growth leaves earlier videos unchanged, that names
 * are well formed and unique, and that even 500 videos offer enough variety to filter.
 */
import { expect, test } from 'vitest';
import { regions } from './records';
import { videoSite } from './site';
import { topics } from './topics';

/**
 * A fixed day, because publication times are counted back from it and the comparison of two sites
 * includes them.
 */
const today = Date.UTC(2026, 0, 1);

test('a site of any size begins with the smaller one, and no name in it is used twice', () => {
  const { videos, channels } = videoSite({ size: 100_000, today });
  expect(videos.slice(0, 500)).toEqual(videoSite({ size: 500, today }).videos);
  // Counts only well-formed names, each once, so a malformed name and a repeated one both make the
  // number too small.
  const distinct = (names: string[], form: RegExp) => new Set(names.filter(name => form.test(name))).size;
  const [videoIds, channelIds] = [videos.map(({ id }) => id), channels.map(({ id }) => id)];
  const handles = channels.map(({ handle }) => handle);
  // Ids that end in "x" belong to the studio's own examples.
  expect(distinct(videoIds, /^[\w-]{11}(?<!x)$/)).toBe(100_000);
  expect(distinct(channelIds, /^UC[\w-]{22}(?<!x)$/)).toBe(channels.length);
  expect(distinct(handles, /^@[a-z\d-]+$/)).toBe(channels.length);
});

test('a small site has something for every filter', () => {
  const { videos } = videoSite({ size: 500, today });
  expect(new Set(videos.map(({ channel }) => channel.region))).toEqual(new Set(regions));
  for (const { id } of topics) {
    const ofTopic = videos.filter(({ channel }) => channel.topic === id && channel.region === 'KR');
    // Three is the number of licence values that a video can have.
    expect(new Set(ofTopic.map(({ license }) => license)).size, `licences of topic ${id}`).toBe(3);
  }
  expect(videos.filter(({ clip }) => !clip).length).toBeGreaterThan(2);
  expect(videos.filter(({ publishedAt }) => !publishedAt).length).toBeGreaterThan(2);
});
