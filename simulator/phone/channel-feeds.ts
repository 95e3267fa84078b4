/*
 * Answers channel and playlist lookups from the simulated site. A channel is found by free text,
 * by one of its videos or by id, and these ways meet in one helper that refuses a missing channel
 * and builds the feed.
 */
import type { ChannelFeed, ChannelFeedsPlugin } from '../../src/bridge/plugins';
import { type SiteChannel, thumbnailOf } from '../site/records';
import { type Inside, type Native, PhoneError } from './plugin';
import { openVideo } from './site-pages';

/** What the channels of the video site published, and its playlists. */
export function channelFeeds({ site }: Inside): Native<ChannelFeedsPlugin> {
  function feedOf(channel: SiteChannel | undefined): ChannelFeed {
    if (!channel) throw new PhoneError('채널을 찾지 못했어요.', 'NOT_FOUND');
    const items = site
      .uploads(channel)
      .map(({ id, title, publishedAt, views }) => ({ id, title, publishedAt, views, thumbnail: thumbnailOf(id) }));
    return { id: channel.id, title: channel.title, checkedAt: Date.now(), items };
  }

  return {
    async resolveChannel({ input }) {
      const [idOrHandle = ''] = input.match(/@[^/?#]+|UC[\w-]{22}/) ?? [];
      return feedOf(site.channel(idOrHandle));
    },
    async resolveVideoChannel({ videoId }) {
      return feedOf(openVideo(site, videoId).channel);
    },
    async fetchChannel({ id }) {
      return feedOf(site.channel(id));
    },
    async fetchPlaylist({ id }) {
      // As with videos, any well-formed id leads somewhere.
      const playlist = site.playlists.find(playlist => playlist.id === id) ?? site.playlists[0];
      // The id's shape counts even when the fallback found a playlist: `abc` is too short and is
      // refused.
      if (!playlist || !/^[\w-]{10,}$/.test(id)) throw new PhoneError('재생목록을 찾지 못했어요.', 'NOT_FOUND');
      return { title: playlist.title, items: playlist.entries };
    },
  };
}
