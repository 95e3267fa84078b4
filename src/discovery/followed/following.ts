import { watchLink, youtubeVideoId } from '../../bridge/video-links';
import { type ChannelFeed, isChannelReference } from '../../catalog/channels/channel-data';
import {
  fetchChannel,
  publicNameOfVideo,
  resolveChannel,
  resolveChannelFromVideo,
} from '../../catalog/channels/channel-feeds';
import { requestVideoMetadata } from '../../catalog/search/video-metadata';
import { type CatalogVideo, isExampleId, refuseExample } from '../../model/catalog-video';
import type { FollowedChannel } from '../../model/sources';
import { type RoomHost, whileBusy } from '../../shared/room';
import { renderFindPage } from '../core/discovery-host';
import {
  addInterestKeyword,
  findFollowedChannelForRecord,
  followedChannel,
  followedChannels,
  followedFeeds,
  followFeed,
  isFollowedListFull,
  storeFeeds,
} from '../core/followed-store';
import { enrichRecordWithCatalog, knownVideo, loadKnownVideos } from '../core/known-videos';

// The roads by which a channel comes to be followed, and the refresh of the feeds.

export const FEED_PAGE_SIZE = 20;

export const newFeedState = () => ({
  sort: 'new' as 'new' | 'views',
  /** The id that the filter was set to; `shownChannel` says whether it still counts. */
  channel: 'all',
  /** So many videos are shown. */
  limit: FEED_PAGE_SIZE,
  showsExcluded: false,
  busy: false,
  /** Feeds have been fetched in this run, so that the tab doesn't refresh by itself. */
  hasTried: false,
  /** The channels that failed in the last refresh. */
  errors: [] as string[],
  /** What stands in the quick form: its text, its failure, and whether it is being added. */
  entry: { text: '', error: '', busy: false },
});

/** The channels tab's state. It lasts as long as the app runs, and none of it is stored. */
export const feed = newFeedState();

/** The one channel whose videos the tab shows; nothing when it shows those of all. */
export const shownChannel = (): FollowedChannel | undefined => followedChannel(feed.channel);

const ENTRY_MISSING = '채널 주소, @채널명, 영상 링크 또는 키워드를 입력해주세요.';
export const FOLLOW_FAILED = '채널을 등록하지 못했어요.';
const OWN_CHANNEL = '내 로그인·연동 채널은 관심 채널에 추가하지 않아요. [5. 채널 연동]에서 관리하세요.';
const TOO_MANY_TO_ADD = '관심 채널은 최대 50개까지 추가할 수 있어요.';
const TOO_MANY_TO_FOLLOW = '관심 채널은 최대 50개까지 등록할 수 있어요. 관심 채널 관리에서 정리해주세요.';

const FETCHES_AT_ONCE = 3;
const FRESH_MS = 300_000;

export function openFollowedChannelsView(host: RoomHost, channelId = 'all'): void {
  feed.channel = followedChannel(channelId)?.id ?? 'all';
  host.navigate('discover', { tabs: { findTab: 'channels' } });
  window.scrollTo(0, 0);
}

export function openFollowedChannel(host: RoomHost, { id, title }: FollowedChannel): void {
  openFollowedChannelsView(host, id);
  host.toast(`‘${title}’ 관심 채널 영상 목록을 열었어요.`);
}

export interface AddedInterest {
  kind: 'channel' | 'keyword';
  title: string;
}

/** Follows the channel that a typed address or video link leads to; any other text becomes a keyword. */
export async function addInterestEntry(host: RoomHost, typed: string): Promise<AddedInterest> {
  const text = typed.trim();
  if (!text) throw new Error(ENTRY_MISSING);
  const videoId = youtubeVideoId(text);
  if (videoId) return addByVideo(host, videoId);
  if (!isChannelReference(text)) return addKeyword(text);

  const { isMyChannelEntry } = await host.neighbours.load('workflow');
  if (isMyChannelEntry({ url: text, handle: text, title: text })) throw new Error(OWN_CHANNEL);
  if (isFollowedListFull()) throw new Error(TOO_MANY_TO_ADD);
  const found = await resolveChannel(text);
  if (isMyChannelEntry(found)) throw new Error(OWN_CHANNEL);
  return addChannel(host, found);
}

async function addByVideo(host: RoomHost, videoId: string): Promise<AddedInterest> {
  const [workflow, library] = await Promise.all([host.neighbours.load('workflow'), host.neighbours.load('library')]);
  const url = watchLink(videoId);
  const known = library.findKnownVideoRecord(videoId);
  const found = await resolveChannelFromVideo(known ?? { id: videoId, url }).catch(() => undefined);
  if (found && !workflow.isMyChannelEntry(found.feed)) return addChannel(host, found.feed);
  const label = known?.title || (!isExampleId(videoId) && (await publicNameOfVideo(videoId))) || videoId;
  return addKeyword(label, { videoId, url });
}

async function addChannel(host: RoomHost, found: ChannelFeed): Promise<AddedInterest> {
  await followFeed(host, found, TOO_MANY_TO_ADD);
  feed.hasTried = true;
  feed.channel = 'all';
  return { kind: 'channel', title: found.title };
}

async function addKeyword(...given: Parameters<typeof addInterestKeyword>): Promise<AddedInterest> {
  const keyword = await addInterestKeyword(...given);
  if (!keyword) throw new Error('키워드를 확인해주세요.');
  return { kind: 'keyword', title: keyword.label };
}

/** Follows the channel of a video and says so. It fails with a sentence. */
export async function followChannelFromVideoRecord(
  host: RoomHost,
  record: CatalogVideo,
  { allowNavigateIfFollowed = false } = {},
): Promise<FollowedChannel> {
  refuseExample(record.id);
  const video = enrichRecordWithCatalog(record);
  const followed = findFollowedChannelForRecord(video);
  if (followed) {
    if (allowNavigateIfFollowed) openFollowedChannel(host, followed);
    else host.toast(`‘${followed.title}’ 채널은 이미 관심채널에 등록되어 있어요.`);
    return followed;
  }
  if (isFollowedListFull()) throw new Error(TOO_MANY_TO_FOLLOW);

  const [workflow] = await Promise.all([host.neighbours.load('workflow'), loadKnownVideos()]);
  const lookups = { lookupCatalog: knownVideo, requestMetadata: requestVideoMetadata };
  const { feed: found, meta } = await resolveChannelFromVideo(video, lookups);
  if (workflow.isMyChannelEntry(found)) throw new Error(OWN_CHANNEL);
  if (video.id) {
    await host.neighbours
      .load('library')
      .then(library => library.updateSourceBookmarkMeta(video.id, meta))
      .catch(() => undefined);
  }

  const { id, title, url } = found;
  const isNew = await followFeed(host, found, TOO_MANY_TO_FOLLOW);
  feed.hasTried = true;
  host.render();
  host.toast(isNew ? `‘${title}’ 채널을 관심채널로 등록했어요!` : `‘${title}’ 채널 정보를 업데이트했어요.`);
  return { id, title, url };
}

/** What a card's follow button does: it follows the channel, or opens it when it is followed already. */
export function followFromButton(host: RoomHost, video: CatalogVideo, button: HTMLElement) {
  return whileBusy(button, { toast: host.toast, failure: FOLLOW_FAILED }, () =>
    followChannelFromVideoRecord(host, video, { allowNavigateIfFollowed: true }),
  );
}

/** Fetches every feed anew. A channel that fails keeps its older one, and is named on the tab. */
export async function refreshChannels(host: RoomHost): Promise<void> {
  const channels = followedChannels();
  if (feed.busy || !channels.length) return;
  Object.assign(feed, { busy: true, hasTried: true, errors: [] });
  renderFindPage(host);

  const fetched: (ChannelFeed | undefined)[] = [];
  for (let start = 0; start < channels.length; start += FETCHES_AT_ONCE) {
    const group = channels.slice(start, start + FETCHES_AT_ONCE);
    fetched.push(...(await Promise.all(group.map(({ id }) => fetchChannel(id).catch(() => undefined)))));
  }
  feed.errors = channels
    .filter(({ id }, index) => !fetched[index] && followedChannel(id))
    .map(({ title }) => `${title} 확인 실패`);
  storeFeeds(
    host,
    fetched.filter(fresh => fresh !== undefined),
  );
  feed.busy = false;
  renderFindPage(host);
}

/** Refreshes by itself, once in a run, when some channel has no recent feed. */
export function refreshStaleChannels(host: RoomHost): void {
  if (feed.hasTried) return;
  const recent = followedFeeds().filter(({ checkedAt }) => Date.now() - checkedAt < FRESH_MS);
  if (recent.length < followedChannels().length) void refreshChannels(host);
}
