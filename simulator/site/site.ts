import { hashOf } from './dice';
import { featuredPlaylists, featuredVideos } from './featured';
import { generatedVideos } from './generated';
import { DAY, type SiteChannel, type SitePlaylist, type SiteVideo } from './records';

interface SiteOptions {
  /** The number of videos. The featured ones are there however small it is. */
  size?: number;
  /** The time from which dates count back, in milliseconds; the start of this day in UTC when absent. */
  today?: number;
}

export interface VideoSite {
  /** All videos, also those that were taken down. The featured ones come first. */
  readonly videos: readonly SiteVideo[];
  readonly channels: readonly SiteChannel[];
  readonly playlists: readonly SitePlaylist[];
  video(id: string): SiteVideo | undefined;
  channel(idOrHandle: string): SiteChannel | undefined;
  /** What a channel's feed lists: newest first, undated videos last. */
  uploads(channel: SiteChannel): SiteVideo[];
  /**
   * Every query finds something, always in the same order: first the videos with most of its words, among equals those
   * of the region. The list ends after `SEARCH_RESULTS`.
   */
  search(query: string, region?: string): SiteVideo[];
}

export const SEARCH_RESULTS = 200;

/** The invented video site. The same options give the same site, in a page and in Node: that is how it is shared. */
export function videoSite({ size = 2000, today = Date.now() - (Date.now() % DAY) }: SiteOptions = {}): VideoSite {
  const written = featuredVideos(today);
  const videos = [...written, ...generatedVideos(Math.max(0, size - written.length), today)];
  const channels = [...new Set(videos.map(({ channel }) => channel))];
  const listed = videos.filter(({ unavailable }) => !unavailable);
  const byId = new Map(videos.map(video => [video.id, video]));
  return {
    videos,
    channels,
    playlists: featuredPlaylists(written),
    video: id => byId.get(id),
    channel: name => channels.find(({ id, handle }) => id === name || handle === name.toLowerCase()),
    uploads: ({ id }) =>
      listed.filter(({ channel }) => channel.id === id).sort((a, b) => b.publishedAt.localeCompare(a.publishedAt)),
    search: (query, region) => search(listed, query, region),
  };
}

function search(videos: readonly SiteVideo[], query: string, region: string | undefined): SiteVideo[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  const seed = words.join(' ');
  return videos
    .map(video => {
      const { id, title, channel, tags } = video;
      const text = `${id} ${title} ${channel.title} ${tags.join(' ')}`.toLowerCase();
      const hits = words.filter(word => text.includes(word)).length;
      return { video, score: 2 * hits + Number(channel.region === region), luck: hashOf(seed + id) };
    })
    .sort((a, b) => b.score - a.score || a.luck - b.luck)
    .slice(0, SEARCH_RESULTS)
    .map(({ video }) => video);
}
