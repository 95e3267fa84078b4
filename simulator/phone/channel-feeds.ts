import type { ChannelFeed, ChannelFeedsPlugin } from '../../src/bridge/plugins';
import { type Native, PhoneError } from './plugin';
import { channels, siteVideo, videos } from './video-site';

/** What the channels of the video site published, and one playlist for every playlist id. */
export function channelFeeds(): Native<ChannelFeedsPlugin> {
  return {
    async resolveChannel({ input }) {
      const channel = channels.find(({ id, handle }) => input.endsWith(id) || input.endsWith(handle));
      return feedOf(channel?.id);
    },
    async resolveVideoChannel({ videoId }) {
      return feedOf(siteVideo(videoId).channelId);
    },
    async fetchChannel({ id }) {
      return feedOf(id);
    },
    async fetchPlaylist({ id }) {
      if (!/^[\w-]{10,}$/.test(id)) throw new PhoneError('재생목록을 찾지 못했어요.', 'NOT_FOUND');
      const items = videos.slice(0, 12).map(video => ({ ...video, thumbnail: '' }));
      return { title: '다시 볼 영상', items };
    },
  };
}

function feedOf(channelId: string | undefined): ChannelFeed {
  const channel = channels.find(({ id }) => id === channelId);
  if (!channel) throw new PhoneError('채널을 찾지 못했어요.', 'NOT_FOUND');
  const items = videos.filter(video => video.channelId === channel.id).map(video => ({ ...video, thumbnail: '' }));
  return { id: channel.id, title: channel.title, checkedAt: Date.now(), items };
}
