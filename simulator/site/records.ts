import type { ClipName } from './clips';
import type { TopicId } from './topics';

// What is true on the video site. The phone and the servers each tell a part of it, in their own form.

export const regions = ['KR', 'US', 'JP', 'GB', 'CA', 'AU', 'DE', 'FR', 'IN', 'BR'] as const;
type Region = (typeof regions)[number];

export interface SiteChannel {
  id: string;
  title: string;
  /** The channel's name in addresses, with its "@". */
  handle: string;
  topic: TopicId;
  region: Region;
  /** The count is absent when the channel hides it. */
  subscribers?: number;
}

export interface SiteVideo {
  id: string;
  title: string;
  description: string;
  tags: readonly string[];
  /** A video has the topic and the region of its channel. */
  channel: SiteChannel;
  views: number;
  /** The time in ISO 8601; empty when the site doesn't tell it. */
  publishedAt: string;
  license: 'youtube' | 'creativeCommon' | 'unknown';
  /** The file that the video plays, and with it its length. A live stream has none. */
  clip?: ClipName;
  /** The file that comes from the second download on. */
  largerClip?: ClipName;
  hasCaptions: boolean;
  /** The video was taken down: no search or feed lists it, and its page doesn't open. */
  unavailable?: boolean;
}

export interface SitePlaylist {
  id: string;
  title: string;
  /** A playlist keeps whatever was put into it, so an entry need not be a video of the site. */
  entries: { id: string; title: string; channel: string; thumbnail: string }[];
}

export const thumbnailOf = (videoId: string): string => `https://i.ytimg.com/vi/${videoId}/hqdefault.jpg`;

export const DAY = 86_400_000;
