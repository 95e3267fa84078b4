// No screen calls this yet.

import { parseYoutube } from '../../bridge/video-links';
import { type CatalogVideo, viewsLabelOf } from '../../model/catalog-video';
import { isSiteImage, isVideoId, siteHosts } from '../../model/video-site';
import { playTime } from '../../shared/durations';
import { cutText } from '../../shared/text';
import { DAY_MS, hasLength } from '../catalog-data';
import { SEARCH_CATEGORIES } from '../words';

// The records of the site's Data API as catalog videos, and the options of a search there.

/** The fields stand in a fixed order, because their JSON text is the key of the cache. */
export interface ApiSearchOptions {
  query: string;
  country: string;
  language: string;
  order: 'views' | 'recent' | 'relevance';
  days: number;
  topic: string;
  duration: 'all' | 'short' | 'long';
  minViews: number;
  ccOnly: boolean;
}

/**
 * Each field is unknown because the values come unchecked from a caller; searchOptions turns them
 * into the strict form. The extra field longOnly has no place in that form and is read only when
 * the duration is missing or unknown.
 */
export type GivenSearchOptions = { [Field in keyof ApiSearchOptions | 'longOnly']?: unknown };

export interface ApiVideo {
  id?: string;
  snippet?: {
    title?: string;
    description?: string;
    channelId?: string;
    channelTitle?: string;
    publishedAt?: string;
    categoryId?: string;
    defaultAudioLanguage?: string;
    defaultLanguage?: string;
    liveBroadcastContent?: string;
    thumbnails?: Partial<Record<'high' | 'medium' | 'default', { url?: string }>>;
  };
  statistics?: { viewCount?: string | number };
  contentDetails?: { duration?: string };
  status?: { license?: string };
}

export interface ApiChannel {
  id?: string;
  statistics?: { subscriberCount?: string | number; hiddenSubscriberCount?: boolean };
}

/**
 * The comparison is strict and converts nothing: the text "30" would not match the number 30. That
 * is why searchOptions passes the days through Number before it asks here.
 */
const oneOf = <Value>(allowed: readonly Value[], value: unknown, usual: Value): Value =>
  allowed.find(entry => entry === value) ?? usual;

/** Options that the API takes. A query that is a link to anything but a video fails with a sentence. */
export function searchOptions(given: GivenSearchOptions = {}): ApiSearchOptions {
  const query = cutText(String(given.query ?? '').trim(), 120);
  // A link that videoId turns down, such as one to the music site, stops here with a message
  // instead of being sent on as search words.
  if (/^https?:/i.test(query) && !videoId(query)) throw new Error('올바른 유튜브 영상 주소를 입력해주세요.');
  // Everything but the query falls back silently. The country "kr" gives "KR" since only two
  // capitals pass, the days "30" give 30, and 14 gives 0, which means no window. A valid duration
  // beats longOnly. The minimum of views is held between 0 and 1e9, and text that is no number
  // counts as 0. Keep the order of the fields here too, as this literal decides the order in the
  // JSON text.
  return {
    query,
    country: /^[A-Z]{2}$/.test(String(given.country)) ? String(given.country) : 'KR',
    language: oneOf(['ko', 'en', 'ja', 'zh', 'es', 'fr', 'de'], given.language, 'ko'),
    order: oneOf(['views', 'recent', 'relevance'] as const, given.order, 'views'),
    days: oneOf([7, 30, 90, 365], Number(given.days), 0),
    topic: SEARCH_CATEGORIES.find(({ id }) => id === given.topic)?.id ?? 'all',
    duration: oneOf(['all', 'short', 'long'] as const, given.duration, given.longOnly ? 'long' : 'all'),
    minViews: Math.min(1e9, Math.max(0, Number(given.minViews) || 0)),
    ccOnly: Boolean(given.ccOnly),
  };
}

/** The video of a whole link, unless that has credentials or leads to the music site. A bare id is a search word here. */
export function videoId(text: string): string | undefined {
  const id = parseYoutube(text);
  if (!id) return undefined;
  const { username, password, hostname } = new URL(text.trim());
  return username || password || hostname === siteHosts.music ? undefined : id;
}

/** The seconds of an ISO 8601 duration such as "PT1H2M3.5S"; 0 for any other text. */
export function seconds(text = ''): number {
  // The four groups stand in the order of the units below, days first. Text that does not match
  // yields an empty list, so each part counts as 0.
  const parts = /^P(?:(\d+)D)?(?:T(?:(\d+)H)?(?:(\d+)M)?(?:(\d+(?:\.\d+)?)S)?)?$/.exec(text) ?? [];
  // "PT1H2M3.5S" gives 3600 + 120 + 3.5 = 3723.5, and "P1DT2H" gives 86,400 + 7200 = 93,600.
  return [86_400, 3600, 60, 1].reduce((sum, unit, index) => sum + unit * Number(parts[index + 1] ?? 0), 0);
}

/**
 * Null means that the count is not known, which must stay distinct from a real 0. Number('') would
 * be 0, so empty text is turned into NaN first. "1234" gives 1234, "abc" gives null and a negative
 * count gives 0.
 */
function countOf(value: string | number | null | undefined): number | null {
  const count = value === '' ? Number.NaN : Number(value ?? Number.NaN);
  return Number.isFinite(count) ? Math.max(0, count) : null;
}

export function normalizeApiVideos(
  videos: readonly ApiVideo[],
  channels: readonly ApiChannel[] = [],
  now = Date.now(),
): CatalogVideo[] {
  return videos.flatMap(({ id, snippet = {}, statistics, contentDetails, status }): CatalogVideo[] => {
    if (!isVideoId(id)) return [];
    const { thumbnails, channelId = '', publishedAt = '' } = snippet;
    // The operator || lets an empty address fall through to the next smaller picture, which ??
    // would not do.
    const thumbnail = thumbnails?.high?.url || thumbnails?.medium?.url || thumbnails?.default?.url || '';
    const audience = channels.find(channel => channel.id === channelId)?.statistics;
    // A hidden count is unknown even if the reply holds a figure for it.
    const subscribers = audience?.hiddenSubscriberCount ? null : countOf(audience?.subscriberCount);
    const views = countOf(statistics?.viewCount);
    const duration = seconds(contentDetails?.duration);
    const published = Date.parse(publishedAt);
    const isDated = !Number.isNaN(published);
    const license = oneOf(['creativeCommon', 'youtube', 'unknown'] as const, status?.license, 'unknown');
    // The ratio is null without subscribers, which also avoids a division by 0; 50,000 views with
    // 10,000 subscribers give 5. Daily views count at least one whole day: 3000 views give 3000
    // after six hours and 300 after ten days.
    return [
      {
        id,
        title: snippet.title || '제목 없음',
        description: cutText(snippet.description ?? '', 5000),
        channel: snippet.channelTitle ?? '',
        channelId,
        thumbnail: isSiteImage(thumbnail) ? thumbnail : '',
        views,
        viewsLabel: viewsLabelOf(views),
        subscribers,
        ratio: subscribers && views !== null ? views / subscribers : null,
        dailyViews: isDated && views !== null ? Math.round(views / Math.max(1, (now - published) / DAY_MS)) : null,
        duration,
        durationLabel: duration > 0 ? playTime(duration) : '길이 미확인',
        publishedAt,
        publishedLabel: isDated ? new Date(published).toLocaleDateString('ko-KR') : '게시일 미제공',
        license,
        ccOnly: license === 'creativeCommon',
        categoryId: snippet.categoryId ?? '',
        language: snippet.defaultAudioLanguage || snippet.defaultLanguage || '',
        source: 'youtube-data-api',
        isLive: snippet.liveBroadcastContent === 'live',
      },
    ];
  });
}

export function filterApiVideos(
  videos: readonly CatalogVideo[],
  { minViews, ccOnly, duration }: Pick<ApiSearchOptions, 'minViews' | 'ccOnly' | 'duration'>,
): CatalogVideo[] {
  // Unknown views count as -1 and so fail any minimum above 0, while a minimum of 0 switches the
  // test off and lets them pass.
  return videos.filter(
    video =>
      (!minViews || (video.views ?? -1) >= minViews) &&
      (!ccOnly || video.license === 'creativeCommon') &&
      hasLength(video, duration),
  );
}
