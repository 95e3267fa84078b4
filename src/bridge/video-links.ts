import { isVideoId, siteHosts } from '../model/video-site';

// Links of the video site: the one place where they are read and written.

const { main, bare, mobile, music, embed, image } = siteHosts;

/** The hosts whose pages each reader takes. Both readers of videos also take the short link. */
const pageHosts: Record<'shared' | 'typed' | 'playlist', string[]> = {
  shared: [main, bare, mobile, music],
  typed: [main, bare, mobile, embed],
  playlist: [main, bare, mobile],
};

const playerPaths = new Set(['shorts', 'embed', 'live']);

/** The site's lists "watch later" and "history", which only their owner can see. */
const privateLists = new Set(['WL', 'HL']);

/** Every web address in a text, in its order. */
export function linksIn(text: string): string[] {
  return text.match(/https?:\/\/[^\s<>]+/g) ?? [];
}

/** The video of a link that another app has shared. The link needs its scheme, and may be one of the music site. */
export function parseYoutube(text: string): string | undefined {
  const link = webAddress(text.trim());
  return link && videoOf(link, pageHosts.shared, link.searchParams.get('v'));
}

/**
 * The video that a typed, imported or stored text names: a bare id, or a link with or without its scheme. A link of
 * the music site, or one with credentials or a port, names none.
 */
export function youtubeVideoId(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined;
  const text = value.trim();
  if (isVideoId(text)) return text;
  const link = typedAddress(text);
  if (!link || hasCredentialsOrPort(link)) return undefined;
  return videoOf(link, pageHosts.typed, link.pathname === '/watch' ? link.searchParams.get('v') : null);
}

/** The public playlist that a link names, whatever page it leads to. Fails with a sentence when there is none. */
export function playlistId(text: string): string {
  const link = typedAddress(text);
  if (!link) throw new Error('유튜브 재생목록 주소를 넣어주세요.');
  if (!pageHosts.playlist.includes(link.hostname) || hasCredentialsOrPort(link)) {
    throw new Error('유튜브 재생목록 주소만 사용할 수 있어요.');
  }
  const id = link.searchParams.get('list') ?? '';
  if (privateLists.has(id)) {
    throw new Error(
      '나중에 볼 동영상·시청 기록은 공개 피드로 가져올 수 없어요. 내보낸 목록 파일이나 개별 영상 링크를 사용해주세요.',
    );
  }
  if (!/^[\w-]{10,150}$/.test(id)) throw new Error('올바른 재생목록 주소를 넣어주세요.');
  return id;
}

function webAddress(text: string): URL | undefined {
  if (!URL.canParse(text)) return undefined;
  const link = new URL(text);
  // Some browsers take a phrase with a blank for a host, and escape the blank.
  return /^https?:$/.test(link.protocol) && !link.hostname.includes('%') ? link : undefined;
}

const typedAddress = (text: string) => webAddress(/^https?:\/\//i.test(text) ? text : `https://${text}`);

const hasCredentialsOrPort = ({ username, password, port }: URL) => Boolean(username || password || port);

/** On a page of `hosts`, the id in the query goes before the one in a player's path. */
function videoOf({ hostname, pathname }: URL, hosts: string[], idInQuery: string | null): string | undefined {
  const [, first = '', second] = pathname.split('/');
  if (hostname === siteHosts.shortLink) return isVideoId(first) ? first : undefined;
  const id = idInQuery ?? (playerPaths.has(first) ? second : undefined);
  return hosts.includes(hostname) && isVideoId(id) ? id : undefined;
}

export const SITE_ORIGIN = `https://${main}`;

export const watchLink = (videoId: string) => `${SITE_ORIGIN}/watch?v=${encodeURIComponent(videoId)}`;

export const shortLink = (videoId: string) => `https://${siteHosts.shortLink}/${encodeURIComponent(videoId)}`;

export const channelLink = (channelId: string) => `${SITE_ORIGIN}/channel/${encodeURIComponent(channelId)}`;

export const thumbnailAddress = (videoId: string) => `https://${image}/vi/${encodeURIComponent(videoId)}/hqdefault.jpg`;

/** The site's player for a frame inside the page. */
export const embedAddress = (videoId: string) => `https://${embed}/embed/${encodeURIComponent(videoId)}?playsinline=1`;

/** The address that tells anybody a video's `title` and `author_name`, as JSON. */
export const oEmbedAddress = (videoId: string) =>
  `${SITE_ORIGIN}/oembed?${new URLSearchParams({ url: watchLink(videoId), format: 'json' })}`;

/** The title of a video of which only the id is known. */
export const defaultVideoTitle = (videoId: string) => `유튜브 영상 · ${videoId}`;
