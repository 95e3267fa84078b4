/*
 * Runs entry, removal and refresh through the followed store with a simulated network and a host
 * reduced to a few members. Storage and the module-wide `feed` carry state from step to step
 * within a test, and `beforeEach` prepares them anew. Some tests write to `localStorage` directly,
 * to act as another window or to plant damaged data.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { deviceWith, network, video } from '../../catalog/testing';
import type { FollowedChannel } from '../../model/sources';
import { isAside } from '../../shared/durable-setting';
import type { RoomHost } from '../../shared/room';
import {
  addInterestKeyword,
  CHANNELS_KEY,
  FEEDS_KEY,
  findFollowedChannelForRecord,
  followedChannels,
  followedFeeds,
  followedKeywords,
  INTEREST_KEYWORDS_KEY,
  purgeOwnFollowedChannels,
  unfollowChannel,
} from '../core/followed-store';
import { addInterestEntry, feed, followChannelFromVideoRecord, newFeedState, refreshChannels } from './following';

/**
 * Padding keeps the ids used here at 24 characters, as 1 becomes `UCsimulated-channel-0001`; a
 * malformed one such as `UCshort` drops out of the list.
 */
const channelId = (number: number) => `UCsimulated-channel-${String(number).padStart(4, '0')}`;
const OWN = channelId(3);

const services = {
  isMyChannelEntry: ({ id }: Partial<FollowedChannel>) => id === OWN,
  findKnownVideoRecord: (id: string) =>
    ({ 'sim2-video1': { id, channelId: channelId(2) }, 'sim3-video1': { id, channelId: OWN } })[id],
  updateSourceBookmarkMeta: async () => false,
};
const toast = vi.fn();
const neighbours = { load: async () => services, ifLoaded: () => services };
const host = { toast, neighbours, render() {}, route: () => 'home' } as unknown as RoomHost;

const storeChannels = (channels: object[]) => localStorage.setItem(CHANNELS_KEY, JSON.stringify(channels));
const titles = () => followedChannels().map(({ title }) => title);

beforeEach(async () => {
  await deviceWith();
  // Assigned in place because importers hold this very object; `newFeedState` also brings a fresh
  // `entry`.
  Object.assign(feed, newFeedState());
});

test('what is typed becomes a channel where it leads to one, else a keyword', async () => {
  network();
  const added = [];
  for (const text of [
    channelId(1),
    'youtu.be/sim2-video1',
    'youtu.be/sim3-video1',
    'hello-world',
    ' 감성 발라드 ',
    'other.example/a',
  ]) {
    // The own channel reached through a video link is not refused but becomes a keyword with the
    // video's title, whereas its id typed directly is refused below.
    const { kind, title } = await addInterestEntry(host, text);
    added.push(`${kind} ${title}`);
  }
  expect(added).toEqual([
    'channel 느린 부엌',
    'channel 골목 산책자',
    'keyword 밤의 작업실',
    'keyword hello-world',
    'keyword 감성 발라드',
    'keyword other.example/a',
  ]);
  await expect(addInterestEntry(host, OWN)).rejects.toThrow('내 로그인·연동 채널은');
  await expect(addInterestEntry(host, ' ')).rejects.toThrow('키워드를 입력해주세요.');
  expect(JSON.parse(localStorage.getItem(FEEDS_KEY) ?? '')).toHaveLength(2);
});

test('two follows at once stop at the limit, and so does a video link', async () => {
  network();
  // With 49 stored, both follows pass the early check for a full list before either has written,
  // so the limit has to hold again at the write.
  storeChannels(Array.from({ length: 49 }, (_, index) => ({ id: channelId(100 + index), title: `채널 ${index}` })));
  const follow = (number: number) => followChannelFromVideoRecord(host, video('a', { channelId: channelId(number) }));
  const outcomes = await Promise.allSettled([follow(1), follow(4)]);
  expect(outcomes.filter(({ status }) => status === 'rejected')).toMatchObject([
    { reason: { message: expect.stringContaining('최대 50개') } },
  ]);
  await expect(addInterestEntry(host, 'youtu.be/sim2-video1')).rejects.toThrow('최대 50개');
  expect(followedChannels()).toHaveLength(50);
});

test('a write keeps what another window has stored, and a full store confirms nothing', async () => {
  network();
  await addInterestEntry(host, channelId(1));
  // Written past the store, as another window would do; the next add must keep this entry instead
  // of overwriting the list.
  storeChannels([...followedChannels(), { id: channelId(9), title: '다른 창' }, { id: 'UCshort' }]);
  await addInterestEntry(host, channelId(2));
  expect(titles()).toEqual(['느린 부엌', '다른 창', '골목 산책자']);
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  onTestFinished(() => full.mockRestore());
  // Kept as functions, so that each change starts only after the one before has failed.
  for (const change of [
    () => unfollowChannel(host, channelId(9)),
    () => addInterestEntry(host, channelId(4)),
    () => addInterestEntry(host, '발라드'),
  ]) {
    await expect(change()).rejects.toThrow('기기 저장 공간이 부족');
  }
  expect([titles(), followedKeywords()]).toEqual([['느린 부엌', '다른 창', '골목 산책자'], []]);
});

test('a damaged list lies aside before the next entry takes its place', async () => {
  localStorage.setItem(INTEREST_KEYWORDS_KEY, '[{"id":"a","label":"재즈"');
  await addInterestKeyword('발라드');
  expect(followedKeywords().map(({ label }) => label)).toEqual(['발라드']);
  expect(await isAside(INTEREST_KEYWORDS_KEY)).toBe(true);
});

test('a feed that fails is kept and named, and a channel removed meanwhile stays away', async () => {
  network();
  const lost = { id: channelId(99), title: '먼 채널' };
  storeChannels([lost, { id: channelId(1) }, { id: channelId(2) }]);
  localStorage.setItem(FEEDS_KEY, JSON.stringify([{ ...lost, items: [video('old')] }]));
  const refreshing = refreshChannels(host);
  // The refresh has already begun with the old list, so channel 2 is still fetched and has to be
  // dropped when the feeds are stored.
  await unfollowChannel(host, channelId(2));
  await refreshing;
  expect(feed.errors).toEqual(['먼 채널 확인 실패']);
  // One old video is kept for the failed channel, eight fresh ones come for channel 1, and channel
  // 2 has no feed.
  expect(followedFeeds().map(({ items }) => items.length)).toEqual([1, 8]);
  expect(findFollowedChannelForRecord(video('old'))?.id).toBe(lost.id);
});

test('a name without letters matches no record', () => {
  storeChannels([
    { id: channelId(1), title: '🎬' },
    { id: channelId(2), title: '골목 산책자' },
  ]);
  // Spaces and punctuation don't count in a name, as the next check shows. An emoji title leaves
  // nothing to compare, and that must not pass for a match.
  expect(findFollowedChannelForRecord(video('a'))).toBeUndefined();
  expect(findFollowedChannelForRecord(video('a', { channel: '골목산책자!' }))?.id).toBe(channelId(2));
});

test('keywords differ by more than case, and the oldest gives way', async () => {
  const first = await addInterestKeyword('Jazz');
  expect(await addInterestKeyword('JAZZ')).toEqual(first);
  for (let count = 0; count < 50; count++) await addInterestKeyword(`말 ${count}`);
  // `Jazz` and 50 more make 51, so the first one falls out; the newest stands in front and `말 0`
  // is last.
  expect([followedKeywords().length, followedKeywords().at(-1)?.label]).toEqual([50, '말 0']);
});

test('own channels are always purged, the preset ones once', () => {
  const all = [{ id: 'UCexample-channel-00001x', title: 'preset' }, { id: OWN }, { id: channelId(1), title: 'other' }];
  // Both passes start from the same stored list: the preset channel goes in the first and stays in
  // the second, while the own one goes both times.
  for (const left of [['other'], ['preset', 'other']]) {
    storeChannels(all);
    purgeOwnFollowedChannels(host);
    expect(titles()).toEqual(left);
  }
});
