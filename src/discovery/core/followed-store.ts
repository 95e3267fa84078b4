import { channelLink } from '../../bridge/video-links';
import {
  type ChannelFeed,
  channelVideos,
  type FeedFilter,
  type FeedVideo,
  normalizeChannelFeed,
  normalizeChannelNameKey,
} from '../../catalog/channels/channel-data';
import { RECOMMENDED_YOUTUBE_CHANNELS } from '../../catalog/seeds/recommended-channels';
import type { CatalogVideo } from '../../model/catalog-video';
import type { FollowedChannel } from '../../model/sources';
import { isChannelId } from '../../model/video-site';
import { durableSetting } from '../../shared/durable-setting';
import type { RoomHost } from '../../shared/room';
import { parseJson, readSettingText, writeSettingText } from '../../shared/settings';
import { cutText, isRecord, textOf } from '../../shared/text';
import { enrichRecordWithCatalog } from './known-videos';

// The followed channels, their feeds and the keywords of interest, in the key-value store.

export const CHANNELS_KEY = 'kovimbra-channels-v1';
export const FEEDS_KEY = 'kovimbra-channel-feeds-v1';
export const INTEREST_KEYWORDS_KEY = 'kovimbra-interest-keywords-v1';
const PRESETS_PURGED_KEY = 'kovimbra-celeb-seed-purged-v1';

/** The limit of channels, and that of keywords. */
const MAX_FOLLOWED_CHANNELS = 50;

export interface InterestKeyword {
  id: string;
  label: string;
  /** The video whose link the keyword came from; else empty, as is `url`. */
  videoId: string;
  url: string;
  createdAt: number;
}

/** Makes the reader of a stored list. A text that is no list is damaged; the entries that make no sense are left out. */
const listIn =
  <Entry>(normalize: (entries: Record<string, unknown>[]) => Entry[]) =>
  (stored: unknown): readonly Entry[] | undefined =>
    Array.isArray(stored) ? normalize(stored.filter(isRecord)) : undefined;

const channels = durableSetting<readonly FollowedChannel[]>(CHANNELS_KEY, {
  empty: [],
  read: listIn(entries =>
    entries
      .flatMap(({ id, title }) => (isChannelId(id) ? [{ id, title: textOf(title) || id, url: channelLink(id) }] : []))
      .slice(0, MAX_FOLLOWED_CHANNELS),
  ),
});

const keywords = durableSetting<readonly InterestKeyword[]>(INTEREST_KEYWORDS_KEY, {
  empty: [],
  read: listIn(entries =>
    entries
      .filter(({ label }) => textOf(label).trim())
      .slice(0, MAX_FOLLOWED_CHANNELS)
      .map(({ id, label, videoId, url, createdAt }) => ({
        id: textOf(id) || textOf(label),
        label: textOf(label),
        videoId: textOf(videoId),
        url: textOf(url),
        createdAt: Number(createdAt) || 0,
      })),
  ),
});

const feedsIn = listIn(entries =>
  // One damaged feed casts doubt on all of them, and a refresh brings them back.
  entries.every(({ id }) => isChannelId(id)) ? entries.map(normalizeChannelFeed) : [],
);

/** The feeds under the text that they were read from. Those that could not be stored are kept for this run. */
let feeds: { text: string | undefined; list: readonly ChannelFeed[] } = { text: undefined, list: [] };

function storedFeeds(): readonly ChannelFeed[] {
  const text = readSettingText(FEEDS_KEY);
  if (text !== feeds.text) feeds = { text, list: feedsIn(parseJson(text ?? '')) ?? [] };
  return feeds.list;
}

/** The channels in the order in which they were followed. */
export const followedChannels = channels.read;
/** The keywords, the newest first. */
export const followedKeywords = keywords.read;

export const followedChannel = (id: string | undefined): FollowedChannel | undefined =>
  followedChannels().find(channel => channel.id === id);

export function followedFeeds(): ChannelFeed[] {
  const ids = new Set(followedChannels().map(({ id }) => id));
  return storedFeeds().filter(({ id }) => ids.has(id));
}

export function followedVideos(filter?: FeedFilter): FeedVideo[] {
  const ids = followedChannels().map(({ id }) => id);
  return channelVideos(storedFeeds(), ids, filter);
}

export const isFollowedListFull = (): boolean => followedChannels().length >= MAX_FOLLOWED_CHANNELS;

type Teller = Pick<RoomHost, 'toast'>;

/** Replaces the feeds of those channels that are still followed, and drops those of all others. A toast tells of a failure. */
export function storeFeeds({ toast }: Teller, fresh: readonly ChannelFeed[] = []): void {
  const kept = storedFeeds().filter(({ id }) => !fresh.some(feed => feed.id === id));
  const list = [...kept, ...fresh].filter(({ id }) => followedChannel(id));
  const isStored = writeSettingText(FEEDS_KEY, JSON.stringify(list));
  feeds = { text: readSettingText(FEEDS_KEY), list };
  if (!isStored) toast('현재 영상 목록을 기기에 보관하지 못했어요. 다음 실행 때 새로고침해주세요.');
}

/**
 * Follows the channel of a feed, and answers whether it is new. With a full list it fails with the given sentence. An
 * empty feed, as of a channel that couldn't be fetched, never replaces one with videos.
 */
export async function followFeed(teller: Teller, feed: ChannelFeed, whenFull: string): Promise<boolean> {
  const { id, title, url } = feed;
  let isNew = false;
  await channels.change(stored => {
    isNew = !stored.some(channel => channel.id === id);
    if (isNew && stored.length >= MAX_FOLLOWED_CHANNELS) throw new Error(whenFull);
    return isNew ? [...stored, { id, title, url }] : stored;
  });
  const hasBetter = !feed.items.length && followedFeeds().some(stored => stored.id === id && stored.items.length);
  storeFeeds(teller, hasBetter ? [] : [feed]);
  return isNew;
}

export async function unfollowChannel(teller: Teller, id: string): Promise<void> {
  await channels.change(stored => stored.filter(channel => channel.id !== id));
  storeFeeds(teller);
}

/** Removes the creator's own channels and, once on each device, the preset ones. */
export function purgeOwnFollowedChannels(host: RoomHost): void {
  const workflow = host.neighbours.ifLoaded('workflow');
  // Where the flag can't be kept, the presets would be removed again and again.
  const dropsPresets = !readSettingText(PRESETS_PURGED_KEY) && writeSettingText(PRESETS_PURGED_KEY, '1');
  const isPreset = ({ id }: FollowedChannel) => RECOMMENDED_YOUTUBE_CHANNELS.some(preset => preset.id === id);
  const stays = (channel: FollowedChannel) =>
    !workflow?.isMyChannelEntry(channel) && !(dropsPresets && isPreset(channel));
  if (followedChannels().every(stays)) return;
  // Nobody has asked for this, so nobody is told of a failure. The next drawing of the tab tries again.
  void channels.change(stored => stored.filter(stays)).catch(() => undefined);
  if (!followedChannels().every(stays)) return;
  storeFeeds(host);
  host.render();
}

/** The followed channel of this name. A name without letters or digits names none. */
export function followedChannelNamed(name: string | undefined): FollowedChannel | undefined {
  const key = normalizeChannelNameKey(name);
  return key ? followedChannels().find(({ title }) => normalizeChannelNameKey(title) === key) : undefined;
}

export function findFollowedChannelForRecord(record: CatalogVideo): FollowedChannel | undefined {
  if (!followedChannels().length) return undefined;
  const { id, channelId, channel } = enrichRecordWithCatalog(record);
  const listsVideo = ({ items }: ChannelFeed) => items.some(video => video.id === id);
  return (
    followedChannel(channelId) ?? followedChannel(followedFeeds().find(listsVideo)?.id) ?? followedChannelNamed(channel)
  );
}

/** Answers the new keyword, or the one that differs only in case; nothing for a blank text. A full list drops its oldest. */
export async function addInterestKeyword(
  text: string,
  { videoId = '', url = '' } = {},
): Promise<InterestKeyword | undefined> {
  const label = cutText(text.trim(), 80);
  if (!label) return undefined;
  const createdAt = Date.now();
  const id = `kw_${createdAt.toString(36)}_${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`;
  const fresh: InterestKeyword = { id, label, videoId, url, createdAt };
  let keyword = fresh;
  await keywords.change(stored => {
    keyword = stored.find(known => known.label.toLocaleLowerCase() === label.toLocaleLowerCase()) ?? fresh;
    return keyword === fresh ? [fresh, ...stored].slice(0, MAX_FOLLOWED_CHANNELS) : stored;
  });
  return keyword;
}

export const removeInterestKeyword = (id: string): Promise<void> =>
  keywords.change(stored => stored.filter(keyword => keyword.id !== id));
