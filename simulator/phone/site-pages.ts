import { featured } from '../site/featured';
import type { SiteVideo } from '../site/records';
import type { VideoSite } from '../site/site';
import { PhoneError } from './plugin';

/** The video behind an id. Any well-formed id is a video, so that a link from the real world leads somewhere too. */
export function openVideo(site: VideoSite, id: string): SiteVideo {
  const video = site.video(id) ?? stranger(site, id);
  if (!video) throw new PhoneError('영상을 찾지 못했어요.', 'NOT_FOUND');
  if (video.unavailable) throw new PhoneError('더 이상 볼 수 없는 영상이에요.', 'UNAVAILABLE');
  return video;
}

function stranger(site: VideoSite, id: string): SiteVideo | undefined {
  const talk = site.video(featured.talk);
  return talk && /^[\w-]{11}$/.test(id) ? { ...talk, id, title: `모의 원본 ${id}` } : undefined;
}
