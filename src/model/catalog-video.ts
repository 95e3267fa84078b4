import { isRecord } from '../shared/text';
import { normalizeVideoLicense, type VideoLicense } from './video-license';
import { isChannelId, isSiteImage, isVideoId } from './video-site';

/**
 * What is publicly known of one video of the site; never its media. Search results, feed items and saved links are all
 * such records, and may lack everything but the id. Numbers named `…At` are milliseconds since the epoch.
 * Records are shared among screens: change a copy.
 */
export interface CatalogVideo {
  id: string;
  title?: string;
  description?: string;
  /** The watch link. */
  url?: string;
  /** The picture lies on the site's image host; the text is empty when there is none. */
  thumbnail?: string;
  tags?: string[];
  /** The length in seconds; 0 when unknown. */
  duration?: number;
  /** The length as shown: "83:20". */
  durationLabel?: string;
  /** The time of publication in ISO 8601; empty when unknown. */
  publishedAt?: string;
  /** The date as shown: "2025. 7. 24.", or a collector's own words. */
  publishedLabel?: string;
  /** The video is gone, and no search finds it. */
  unavailable?: boolean;
  isLive?: boolean;
  /** A live broadcast has "is_live" here. */
  liveStatus?: string;

  /** The title of the channel. */
  channel?: string;
  /** The id of the channel; empty when only its title is known. */
  channelId?: string;
  channelUrl?: string;

  /** The view count; null when unknown. */
  views?: number | null;
  /** The view count as shown: "조회수 6,784,425회". */
  viewsLabel?: string;
  /** The channel's subscribers; null when hidden or unknown. */
  subscribers?: number | null;
  /** Views per subscriber. */
  ratio?: number | null;
  /** Views per day since publication. */
  dailyViews?: number | null;
  /** The counts were last read at this time. */
  metadataCheckedAt?: number;
  /** The server last changed the record at this time. Where it equals `checkedAt`, only the counts changed. */
  metadataUpdatedAt?: number;
  /** The server says "unavailable" here when it could not look the counts up. */
  metadataLookupStatus?: string;

  license?: VideoLicense;
  /** The licence in the collector's words. It counts only where `license` is absent. */
  licenseRaw?: string;
  /** The licence was verified at this time; without it, it was merely collected. */
  licenseCheckedAt?: number;

  /** The site's number of the category, or "celebrity-products"; empty when unknown. */
  categoryId?: string;
  /** The search words under which the video was collected, with blanks between them. */
  collectionQuery?: string;
  /** The country of the collection, in two capitals. */
  collectionRegion?: string;
  /** Every country in which the video was collected. */
  collectionRegions?: string[];
  /** The collector, such as "phone-live-search" or "example"; on a saved link also "playlist", "channel" or "shared". */
  source?: string;
  /** A collection first met the video at this time; the order "collected" goes by it. */
  firstSeenAt?: number;
  /** A collection last met the video at this time; the order "relevance" goes by it. */
  lastSeenAt?: number;
  /** The record was last refreshed at this time. */
  checkedAt?: number;
  /** The server's change counter. A record that the phone made has a time here. */
  revision?: number;
  /** The server's change counter when it first met the video. */
  firstSeenRevision?: number;
  /** The language that a search of the site asked for. */
  language?: string;
  /** The search of the site asked for Creative Commons videos only. */
  ccOnly?: boolean;
}

/** A reader answers nothing for a value of the wrong type. */
type Reader<Value> = (value: unknown) => Value | undefined;

const text: Reader<string> = value => (typeof value === 'string' ? value : undefined);
const flag: Reader<boolean> = value => (typeof value === 'boolean' ? value : undefined);
const amount: Reader<number> = value =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined;
const amountOrNull: Reader<number | null> = value => (value === null ? null : amount(value));
const texts: Reader<string[]> = value =>
  Array.isArray(value) ? value.filter(entry => typeof entry === 'string') : undefined;

/** A text that fails the test becomes empty. */
function textThat(passes: (value: string) => boolean): Reader<string> {
  return value => {
    if (typeof value !== 'string') return undefined;
    return passes(value) ? value : '';
  };
}

const readers = Object.entries({
  title: text,
  description: text,
  url: text,
  thumbnail: textThat(isSiteImage),
  tags: texts,
  duration: amount,
  durationLabel: text,
  publishedAt: text,
  publishedLabel: text,
  unavailable: flag,
  isLive: flag,
  liveStatus: text,
  channel: text,
  channelId: textThat(isChannelId),
  channelUrl: text,
  views: amountOrNull,
  viewsLabel: text,
  subscribers: amountOrNull,
  ratio: amountOrNull,
  dailyViews: amountOrNull,
  metadataCheckedAt: amount,
  metadataUpdatedAt: amount,
  metadataLookupStatus: text,
  license: value => (text(value) ? normalizeVideoLicense(value) : undefined),
  licenseRaw: text,
  licenseCheckedAt: amount,
  categoryId: text,
  collectionQuery: text,
  collectionRegion: text,
  collectionRegions: texts,
  source: text,
  firstSeenAt: amount,
  lastSeenAt: amount,
  checkedAt: amount,
  revision: amount,
  firstSeenRevision: amount,
  language: text,
  ccOnly: flag,
} satisfies { [Field in Exclude<keyof CatalogVideo, 'id'>]: Reader<CatalogVideo[Field]> });

/**
 * A record from the server or the phone as the catalog may store it; nothing when its id is no real video's. A field
 * of the wrong type is left out, key and all, so that the result can be laid over a stored record.
 */
export function normalizeCatalogVideo(received: unknown): CatalogVideo | undefined {
  if (!isRecord(received)) return undefined;
  const { id } = received;
  if (!isVideoId(id) || isExampleId(id)) return undefined;
  const fields: [string, unknown][] = [['id', id]];
  for (const [field, read] of readers) {
    const value = read(received[field]);
    if (value !== undefined) fields.push([field, value]);
  }
  return Object.fromEntries(fields) as unknown as CatalogVideo;
}

/** The title that a card shows. The record itself stays without one, so that a later title can fill the gap. */
export function shownTitle({ title }: Pick<CatalogVideo, 'title'>): string {
  return title?.trim() || '제목 없음';
}

/** The id is that of a built-in example, video or channel. The site knows none of them, so no request may carry one. */
export function isExampleId(id: string): boolean {
  return /^(?:example\d{3}|UCexample-channel-\d{5})x$/.test(id);
}

/** What a control says that would need the real video behind an example. */
const EXAMPLE_HAS_NO_VIDEO = '예시 항목이라 실제 영상이 없어요.';

/** Fails for the id of an example's video or channel. */
export function refuseExample(id: string): void {
  if (isExampleId(id)) throw new Error(EXAMPLE_HAS_NO_VIDEO);
}

/** A view count as shown: "조회수 6,784,425회". */
export function viewsLabelOf(views: number | null | undefined): string {
  return typeof views === 'number' ? `조회수 ${views.toLocaleString('ko-KR')}회` : '조회수 미제공';
}
