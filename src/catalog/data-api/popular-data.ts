// No screen calls this yet.

import type { CatalogVideo } from '../../model/catalog-video';
import { isVideoId, siteHosts } from '../../model/video-site';
import { type ApiVideo, seconds } from './youtube-api-data';

// The site's chart of popular videos as catalog videos.

/** The seconds of an ISO 8601 duration without days; 0 for any other text. */
export const durationSeconds = (text = ''): number => (text.startsWith('PT') ? seconds(text) : 0);

export function normalizePopular(resources: readonly ApiVideo[] | undefined): CatalogVideo[] {
  if (!Array.isArray(resources)) return [];
  return resources.flatMap(({ id, snippet = {}, statistics, contentDetails, status }: ApiVideo): CatalogVideo[] => {
    if (!isVideoId(id)) return [];
    const thumbnail = snippet.thumbnails?.medium?.url || snippet.thumbnails?.default?.url || '';
    return [
      {
        id,
        title: snippet.title || '제목 없음',
        channel: snippet.channelTitle ?? '',
        thumbnail: thumbnail.startsWith(`https://${siteHosts.image}/`) ? thumbnail : '',
        views: Number(statistics?.viewCount) || 0,
        duration: durationSeconds(contentDetails?.duration),
        publishedAt: snippet.publishedAt ?? '',
        license: status?.license === 'creativeCommon' ? 'creativeCommon' : 'youtube',
      },
    ];
  });
}

/** The matching videos in the chart's order or, with the sort "views", the most viewed first. */
export function filterPopular(
  videos: readonly CatalogVideo[],
  { query = '', sort = '', ccOnly = false } = {},
): CatalogVideo[] {
  const words = query.trim().toLowerCase();
  const matches = videos.filter(
    ({ title, channel, license }) =>
      `${title} ${channel}`.toLowerCase().includes(words) && (!ccOnly || license === 'creativeCommon'),
  );
  return sort === 'views' ? matches.sort((a, b) => (b.views ?? 0) - (a.views ?? 0)) : matches;
}
