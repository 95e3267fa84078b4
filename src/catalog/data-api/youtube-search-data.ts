// No screen calls this yet.

import type { CatalogVideo } from '../../model/catalog-video';
import { isSiteImage, isVideoId } from '../../model/video-site';
import { SHORT_SECONDS } from '../catalog-data';

// The results of the site's web search as catalog videos.

/** A video as the web search gives it. Its labels are texts, or objects that turn into texts. */
interface WebSearchVideo {
  video_id?: string;
  id?: string;
  title?: unknown;
  author?: { name?: string; id?: string };
  best_thumbnail?: { url?: string };
  thumbnails?: { url?: string }[];
  view_count?: unknown;
  short_view_count?: unknown;
  duration?: { seconds?: number | string; text?: string };
  published?: unknown;
  is_live?: boolean;
}

const units: Record<string, number> = { 억: 1e8, 億: 1e8, 만: 1e4, 万: 1e4, 천: 1e3, 千: 1e3, K: 1e3, M: 1e6, B: 1e9 };
const COUNT_WITH_UNIT = new RegExp(`(\\.?\\d[\\d.]*)\\s*([${Object.keys(units).join('')}])`, 'i');

/** The count in a label such as "조회수 1.2만회" or "3.4K views"; null when it holds none. */
export function parseViewCount(label: string): number | null {
  const text = label.replaceAll(',', '');
  const [, amount, unit = ''] = COUNT_WITH_UNIT.exec(text) ?? [];
  if (amount) return Math.round(Number.parseFloat(amount) * (units[unit.toUpperCase()] ?? 1));
  const digits = /\d+/.exec(text);
  return digits ? Number(digits[0]) : null;
}

export function normalizeSearchVideos(
  videos: readonly WebSearchVideo[],
  { ccOnly = false, longOnly = false } = {},
): CatalogVideo[] {
  return videos.flatMap((video): CatalogVideo[] => {
    const id = video.video_id || video.id;
    const duration = Number(video.duration?.seconds) || 0;
    if (!isVideoId(id) || (longOnly && duration <= SHORT_SECONDS)) return [];
    const thumbnail = video.best_thumbnail?.url || video.thumbnails?.at(-1)?.url || '';
    const viewsLabel = String(video.view_count || video.short_view_count || '');
    return [
      {
        id,
        title: String(video.title ?? '') || '제목 없음',
        channel: video.author?.name ?? '',
        channelId: video.author?.id ?? '',
        thumbnail: isSiteImage(thumbnail) ? thumbnail : '',
        views: parseViewCount(viewsLabel),
        viewsLabel,
        duration,
        durationLabel: video.duration?.text ?? '',
        publishedLabel: String(video.published ?? ''),
        isLive: Boolean(video.is_live),
        ccOnly,
        source: 'youtube-search',
      },
    ];
  });
}
