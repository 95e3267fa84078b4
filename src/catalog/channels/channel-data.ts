import { channelLink, SITE_ORIGIN } from '../../bridge/video-links';
import type { CatalogVideo } from '../../model/catalog-video';
import { isChannelId, isSiteImage, isVideoId, siteHosts } from '../../model/video-site';
import { cutText, isRecord, textOf } from '../../shared/text';

// What names a channel, and what a channel's feed holds.

export interface FeedVideo extends CatalogVideo {
  title: string;
  channel: string;
  channelId: string;
  thumbnail: string;
  views: number | null;
  publishedAt: string;
}

/** The newest public videos of a channel. */
export interface ChannelFeed {
  id: string;
  title: string;
  url: string;
  items: FeedVideo[];
  /** The feed was fetched at this time. */
  checkedAt: number;
}

interface ChannelReference {
  /** The id is null for a handle or a name, which only the phone can resolve. */
  id: string | null;
  /** The text for a resolver. */
  input: string;
}

const NO_ADDRESS = '유튜브 채널 주소 또는 채널 ID를 입력해주세요.';
const channelHosts: string[] = [siteHosts.main, siteHosts.bare, siteHosts.mobile];
const NAMED_PATH = /^(\/(?:@|c\/|user\/)[^/]{1,100})(?:\/(?:videos|shorts|featured|about|streams))?\/?$/;

/** The key by which channel names are compared. An empty key, as of a name of emoji alone, stands for no channel. */
export function normalizeChannelNameKey(name: string | undefined): string {
  return (name ?? '').toLowerCase().replace(/[^\p{L}\p{N}@_-]/gu, '');
}

function addressOf(text: string): URL {
  const withScheme = /^https?:\/\//i.test(text) ? text : `https://${text}`;
  const address = text.startsWith('@') ? `${SITE_ORIGIN}/${text}` : withScheme;
  // Some browsers take a phrase with a blank for a host.
  if (!URL.canParse(address) || /^https?:\/\/[^/]*\s/i.test(address)) throw new Error(NO_ADDRESS);
  return new URL(address);
}

function decodedPath({ pathname }: URL): string {
  try {
    return decodeURIComponent(pathname);
  } catch (cause) {
    throw new Error(NO_ADDRESS, { cause });
  }
}

/** The channel that an id, a handle, a channel link or a feed link names. Anything else fails with a sentence. */
export function channelReference(typed: string): ChannelReference {
  const text = typed.trim();
  if (isChannelId(text)) return { id: text, input: text };
  const address = addressOf(typed.trim());
  const { hostname, username, password, port, searchParams } = address;
  if (!channelHosts.includes(hostname) || username || password || (port && port !== '443')) {
    throw new Error('유튜브 채널 주소만 등록할 수 있어요.');
  }
  const path = decodedPath(address);
  const isFeed = /^(?:\/xml)?\/feeds\/videos\.xml$/.test(path);
  const id = isFeed ? searchParams.get('channel_id') : /^\/channel\/([^/]+)/.exec(path)?.[1];
  if (isChannelId(id)) return { id, input: id };
  const name = NAMED_PATH.exec(path)?.[1];
  if (!name) throw new Error('영상 링크 대신 채널 주소를 넣어주세요.');
  return { id: null, input: SITE_ORIGIN + name };
}

export function isChannelReference(text: string): boolean {
  try {
    return Boolean(channelReference(text));
  } catch {
    return false;
  }
}

function viewsOf(value: unknown): number | null {
  const views = typeof value === 'number' || textOf(value).trim() ? Number(value) : Number.NaN;
  return Number.isFinite(views) ? Math.max(0, views) : null;
}

/** A feed as the site, the phone or the store gave it. It fails when the feed names no channel. */
export function normalizeChannelFeed(raw: unknown): ChannelFeed {
  if (!isRecord(raw) || !isChannelId(raw.id)) throw new Error('채널 정보를 확인할 수 없어요.');
  const channelId = raw.id;
  const channel = cutText(textOf(raw.title), 200) || '제목 없는 채널';
  const checkedAt = Number(raw.checkedAt) || Date.now();
  const entries = Array.isArray(raw.items) ? raw.items.filter(isRecord) : [];
  const items = entries.flatMap(({ id, title, thumbnail, views, publishedAt }): FeedVideo[] => {
    if (!isVideoId(id)) return [];
    return [
      {
        id,
        title: cutText(textOf(title), 500) || '제목 없음',
        channelId,
        channel,
        thumbnail: isSiteImage(textOf(thumbnail)) ? textOf(thumbnail) : '',
        views: viewsOf(views),
        publishedAt: Number.isNaN(Date.parse(textOf(publishedAt))) ? '' : textOf(publishedAt),
        checkedAt,
      },
    ];
  });
  return { id: channelId, title: channel, url: channelLink(channelId), items: items.slice(0, 30), checkedAt };
}

export interface FeedFilter {
  query?: string;
  sort?: 'new' | 'views';
  /** A channel's id, or "all". */
  channel?: string;
}

/** The videos of the allowed channels' feeds as one list, each video once. */
export function channelVideos(
  feeds: readonly ChannelFeed[],
  allowedIds: readonly string[],
  { query = '', sort = 'new', channel = 'all' }: FeedFilter = {},
): FeedVideo[] {
  const words = query.trim().toLowerCase();
  const videos = feeds
    .filter(({ id }) => allowedIds.includes(id) && (channel === 'all' || channel === id))
    .flatMap(({ items }) => items)
    .filter(video => `${video.title} ${video.channel}`.toLowerCase().includes(words));
  const time = ({ publishedAt }: FeedVideo) => (publishedAt ? Date.parse(publishedAt) : Number.MIN_SAFE_INTEGER);
  const views = (video: FeedVideo) => (sort === 'views' ? (video.views ?? -1) : 0);
  return [...new Map(videos.map(video => [video.id, video])).values()].sort(
    (a, b) => views(b) - views(a) || time(b) - time(a),
  );
}
