import { channelLink, thumbnailAddress } from '../../bridge/video-links';
import { matchesCatalogTopic } from '../../catalog/catalog-data';
import { factsOf } from '../../catalog/record-facts';
import { type CatalogVideo, isExampleId, shownTitle, viewsLabelOf } from '../../model/catalog-video';
import type { FollowedChannel } from '../../model/sources';
import { isChannelId } from '../../model/video-site';
import { nameKeys, type SimilarChannelProfile } from './profile-data';

// Which channels are like a profile, judged by the videos that are known of them.

/** The `source` of a candidate that a search for the profile has found. Mark copies only: records are shared. */
export const SIMILAR_LIVE_SOURCE = 'similar-live-search';

export interface SimilarChannelResult {
  key: string;
  /** The id and the link are empty when only the title is known. */
  channelId: string;
  channelUrl: string;
  title: string;
  subscribers: number | null;
  maxViews: number;
  matchedKeywords: string[];
  matchReason: string;
  /** The channel was followed when the ranking ran. */
  isFollowed: boolean;
  score: number;
  /** The two most viewed videos. */
  sampleVideos: CatalogVideo[];
}

interface RankingOptions {
  isExcludedChannel?(channel: FollowedChannel & { channelId: string }): boolean;
  followedIds?: readonly string[];
  /** The name keys of the followed channels. */
  followedNames?: readonly string[];
  limit?: number;
}

/** What the candidates of one channel add up to. */
interface ChannelGroup {
  key: string;
  nameKey: string;
  channelId: string;
  channelUrl: string;
  title: string;
  subscribers: number;
  maxViews: number;
  sameTopicCount: number;
  liveCount: number;
  keywords: Set<string>;
  videos: Map<string, CatalogVideo>;
}

const MAX_KEYWORDS = 4;
const compareTitles = new Intl.Collator('ko').compare;

/** Makes the test of which keywords a video has, in whatever case. */
function keywordFinder(keywords: readonly string[]): (video: CatalogVideo) => string[] {
  const sought = keywords.map(label => ({ label, word: label.toLowerCase() }));
  // Korean has no case, and lowering every description is most of a ranking's work.
  const hasCase = sought.some(({ word }) => word !== word.toUpperCase());
  return video => {
    const { searchText } = factsOf(video);
    const description = (hasCase ? video.description?.toLowerCase() : video.description) ?? '';
    return sought
      .filter(({ word }) => searchText.includes(word) || description.includes(word))
      .map(({ label }) => label);
  };
}

function groupByChannel(
  candidates: readonly CatalogVideo[],
  profile: SimilarChannelProfile,
  isExcludedChannel: RankingOptions['isExcludedChannel'],
): ChannelGroup[] {
  const keyOf = nameKeys();
  const keywordsOf = keywordFinder(profile.keywords);
  const byKey = new Map<string, ChannelGroup>();
  const byName = new Map<string, ChannelGroup>();
  /** The caller's test may read the key-value store, so it is asked once for each channel. */
  const verdicts = new Map<string, boolean>();

  for (const video of candidates) {
    const name = video.channel?.trim() ?? '';
    const nameKey = keyOf(name);
    const channelId = isChannelId(video.channelId) ? video.channelId : '';
    const isSeed = profile.excludeChannelIds.has(channelId) || profile.excludeChannelNames.has(nameKey);
    if (video.unavailable || !(name || channelId) || isSeed) continue;
    const keywords = keywordsOf(video);
    const isSameTopic = profile.topicId !== '' && matchesCatalogTopic(video, profile.topicId);
    const isLive = video.source === SIMILAR_LIVE_SOURCE;
    if (!keywords.length && !isSameTopic && !isLive) continue;

    const channelUrl = video.channelUrl || (channelId && channelLink(channelId));
    const key = channelId ? `id:${channelId}` : `name:${nameKey || name}`;
    if (!verdicts.has(key)) {
      verdicts.set(key, isExcludedChannel?.({ id: channelId, channelId, title: name, url: channelUrl }) ?? false);
    }
    if (verdicts.get(key)) continue;

    let group = byKey.get(key) ?? byName.get(nameKey);
    if (!group) {
      const counts = { subscribers: 0, maxViews: 0, sameTopicCount: 0, liveCount: 0 };
      const title = name || channelId;
      group = { key, nameKey, channelId, channelUrl, title, ...counts, keywords: new Set(), videos: new Map() };
      byKey.set(key, group);
      if (nameKey) byName.set(nameKey, group);
    }
    group.channelId ||= channelId;
    group.channelUrl ||= channelUrl;
    group.subscribers = Math.max(group.subscribers, video.subscribers ?? 0);
    group.maxViews = Math.max(group.maxViews, video.views ?? 0);
    group.sameTopicCount += Number(isSameTopic);
    group.liveCount += Number(isLive);
    for (const keyword of keywords) group.keywords.add(keyword);
    if (video.id && !group.videos.has(video.id)) group.videos.set(video.id, video);
  }
  return [...byKey.values()];
}

function scoreOf({ sameTopicCount, keywords, liveCount, videos, maxViews, channelId }: ChannelGroup): number {
  return (
    (sameTopicCount && 32 + Math.min(12, 4 * (sameTopicCount - 1))) +
    15 * Math.min(MAX_KEYWORDS, keywords.size) +
    (liveCount && 22 + Math.min(10, 3 * (liveCount - 1))) +
    Math.min(15, 5 * videos.size) +
    (maxViews && Math.min(14, 2 * Math.log10(Math.max(10, maxViews)))) +
    (channelId ? 6 : 0)
  );
}

function sampleOf(video: CatalogVideo, { title, channelId, channelUrl }: ChannelGroup): CatalogVideo {
  const { id, views = null, durationLabel = '' } = video;
  return {
    id,
    title: shownTitle(video),
    thumbnail: video.thumbnail || (isExampleId(id) ? '' : thumbnailAddress(id)),
    views,
    viewsLabel: video.viewsLabel || (views === null ? '' : viewsLabelOf(views)),
    durationLabel,
    channel: title,
    channelId,
    channelUrl,
  };
}

function reasonOf(keywords: readonly string[], { sameTopicCount }: ChannelGroup, topicLabel: string): string {
  if (keywords.length) return `공통 키워드: ${keywords.map(keyword => `#${keyword}`).join(' ')}`;
  return sameTopicCount && topicLabel ? `같은 분야: ${topicLabel}` : '주제 연관 채널';
}

/** The channels of the candidates that share keywords or the topic with the profile, the most alike first. */
export function rankSimilarChannels(
  candidates: readonly CatalogVideo[],
  profile: SimilarChannelProfile,
  { isExcludedChannel, followedIds = [], followedNames = [], limit = 12 }: RankingOptions = {},
): SimilarChannelResult[] {
  return groupByChannel(candidates, profile, isExcludedChannel)
    .map(group => ({ group, score: scoreOf(group) }))
    .sort(
      (a, b) => b.score - a.score || b.group.maxViews - a.group.maxViews || compareTitles(a.group.title, b.group.title),
    )
    .slice(0, Math.max(1, limit))
    .map(({ group, score }) => {
      const { key, nameKey, channelId, channelUrl, title, maxViews } = group;
      const matchedKeywords = [...group.keywords].slice(0, MAX_KEYWORDS);
      const mostViewed = [...group.videos.values()].sort((a, b) => (b.views ?? -1) - (a.views ?? -1));
      return {
        key,
        channelId,
        channelUrl,
        title,
        subscribers: group.subscribers || null,
        maxViews,
        matchedKeywords,
        matchReason: reasonOf(matchedKeywords, group, profile.topicLabel),
        isFollowed: followedIds.includes(channelId) || (nameKey !== '' && followedNames.includes(nameKey)),
        score,
        sampleVideos: mostViewed.slice(0, 2).map(video => sampleOf(video, group)),
      };
    });
}
