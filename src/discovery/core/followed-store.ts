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

/**
 * A list under a key. Every read sees what another window has stored meanwhile; a list that could not be stored is
 * kept for this run.
 */
function storedList<Entry>(key: string, normalize: (entries: Record<string, unknown>[]) => Entry[]) {
  let seenText: string | undefined;
  let list: readonly Entry[] = [];
  return {
    read(): readonly Entry[] {
      const text = readSettingText(key);
      if (text === seenText) return list;
      const stored = parseJson(text ?? '');
      seenText = text;
      list = Array.isArray(stored) ? normalize(stored.filter(isRecord)) : [];
      return list;
    },
    /** Answers whether the list was stored. */
    write(next: readonly Entry[]): boolean {
      const isStored = writeSettingText(key, JSON.stringify(next));
      seenText = readSettingText(key);
      list = next;
      return isStored;
    },
  };
}

const channels = storedList<FollowedChannel>(CHANNELS_KEY, entries =>
  entries
    .flatMap(({ id, title }) => (isChannelId(id) ? [{ id, title: textOf(title) || id, url: channelLink(id) }] : []))
    .slice(0, MAX_FOLLOWED_CHANNELS),
);

const feeds = storedList<ChannelFeed>(FEEDS_KEY, entries =>
  // One damaged feed casts doubt on all of them, and a refresh brings them back.
  entries.every(({ id }) => isChannelId(id)) ? entries.map(normalizeChannelFeed) : [],
);

const keywords = storedList<InterestKeyword>(INTEREST_KEYWORDS_KEY, entries =>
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
);

/** The channels in the order in which they were followed. */
export const followedChannels = channels.read;
/** The keywords, the newest first. */
export const followedKeywords = keywords.read;

export const followedChannel = (id: string | undefined): FollowedChannel | undefined =>
  followedChannels().find(channel => channel.id === id);

export function followedFeeds(): ChannelFeed[] {
  const ids = new Set(followedChannels().map(({ id }) => id));
  return feeds.read().filter(({ id }) => ids.has(id));
}

export function followedVideos(filter?: FeedFilter): FeedVideo[] {
  const ids = followedChannels().map(({ id }) => id);
  return channelVideos(feeds.read(), ids, filter);
}

type Teller = Pick<RoomHost, 'toast'>;

/** Stores the channels, which fails with a sentence, and their feeds, of whose failure a toast tells. */
function persistChannels(
  { toast }: Teller,
  next: readonly FollowedChannel[],
  fresh: readonly ChannelFeed[] = [],
): void {
  const kept = feeds.read().filter(({ id }) => !fresh.some(feed => feed.id === id));
  const areChannelsStored = channels.write(next);
  const areFeedsStored = feeds.write([...kept, ...fresh].filter(({ id }) => next.some(channel => channel.id === id)));
  if (!areChannelsStored) throw new Error('채널 목록을 저장하지 못했어요.');
  if (!areFeedsStored) toast('현재 영상 목록을 기기에 보관하지 못했어요. 다음 실행 때 새로고침해주세요.');
}

export const isFollowedListFull = (): boolean => followedChannels().length >= MAX_FOLLOWED_CHANNELS;

/**
 * Follows the channel of a feed, and answers whether it is new. With a full list it fails with the given sentence. An
 * empty feed, as of a channel that couldn't be fetched, never replaces one with videos.
 */
export function followFeed(teller: Teller, feed: ChannelFeed, whenFull: string): boolean {
  const { id, title, url } = feed;
  const isNew = !followedChannel(id);
  if (isNew && isFollowedListFull()) throw new Error(whenFull);
  const hasBetter = !feed.items.length && followedFeeds().some(stored => stored.id === id && stored.items.length);
  persistChannels(teller, [...followedChannels(), ...(isNew ? [{ id, title, url }] : [])], hasBetter ? [] : [feed]);
  return isNew;
}

/** Replaces the feeds of those channels that are still followed. */
export function storeFeeds(teller: Teller, fresh: readonly ChannelFeed[]): void {
  persistChannels(teller, followedChannels(), fresh);
}

export function unfollowChannel(teller: Teller, id: string): void {
  const others = followedChannels().filter(channel => channel.id !== id);
  persistChannels(teller, others);
}

/** Removes the creator's own channels and, once on each device, the preset ones. */
export function purgeOwnFollowedChannels({ neighbours, render }: RoomHost): void {
  const workflow = neighbours.ifLoaded('workflow');
  // Where the flag can't be kept, the presets would be removed again and again.
  const dropsPresets = !readSettingText(PRESETS_PURGED_KEY) && writeSettingText(PRESETS_PURGED_KEY, '1');
  const isPreset = ({ id }: FollowedChannel) => RECOMMENDED_YOUTUBE_CHANNELS.some(preset => preset.id === id);
  const all = followedChannels();
  const kept = all.filter(channel => !workflow?.isMyChannelEntry(channel) && !(dropsPresets && isPreset(channel)));
  if (kept.length === all.length) return;
  channels.write(kept);
  feeds.write(followedFeeds());
  render();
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
export function addInterestKeyword(text: string, { videoId = '', url = '' } = {}): InterestKeyword | undefined {
  const label = cutText(text.trim(), 80);
  if (!label) return undefined;
  const existing = followedKeywords().find(keyword => keyword.label.toLocaleLowerCase() === label.toLocaleLowerCase());
  if (existing) return existing;
  const createdAt = Date.now();
  const id = `kw_${createdAt.toString(36)}_${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`;
  const keyword = { id, label, videoId, url, createdAt };
  keywords.write([keyword, ...followedKeywords()].slice(0, MAX_FOLLOWED_CHANNELS));
  return keyword;
}

export function removeInterestKeyword(id: string): void {
  const all = followedKeywords();
  const others = all.filter(keyword => keyword.id !== id);
  if (others.length < all.length) keywords.write(others);
}
