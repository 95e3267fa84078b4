import { defaultVideoTitle, thumbnailAddress, youtubeVideoId } from '../../bridge/video-links';
import { type CatalogQueryOptions, catalogQuery } from '../../catalog/catalog-data';
import { defaultSearchSettings } from '../../catalog/search-settings';
import type { CatalogVideo } from '../../model/catalog-video';
import { clamp } from '../../timeline/times';
import { isShortRankingCandidate } from '../model/summary-data';

const RANKING_FINDER_LIMIT = 50;

const RANKING_FINDER_OPTIONS: CatalogQueryOptions = defaultSearchSettings();

export type FinderVideo = CatalogVideo & Required<Pick<CatalogVideo, 'title' | 'channel' | 'thumbnail'>>;

/** A record with all that the finder shows of it; null when its id names no video. */
function rankingFinderCandidate(record: CatalogVideo): FinderVideo | null {
  const id = youtubeVideoId(record.id);
  if (!id) return null;
  const { title, channel } = record;
  return {
    ...record,
    id,
    title: title || defaultVideoTitle(id),
    channel: channel || '채널 미확인',
    thumbnail: thumbnailAddress(id),
  };
}

/** The candidates of each list of records. A query remembers what it knows of a record, so they are made only once. */
const candidateLists = new WeakMap<readonly CatalogVideo[], FinderVideo[]>();

function candidatesOf(records: readonly CatalogVideo[]): FinderVideo[] {
  const candidates =
    candidateLists.get(records) ??
    records.filter(isShortRankingCandidate).flatMap(record => rankingFinderCandidate(record) ?? []);
  candidateLists.set(records, candidates);
  return candidates;
}

type FinderShuffle = Pick<CatalogQueryOptions, 'refreshSeed' | 'excludeTopIds'>;

/** The short videos of the catalog that match a text, each once. */
export function rankingFinderVideos(
  records: readonly CatalogVideo[],
  query = '',
  shuffle: FinderShuffle = {},
): FinderVideo[] {
  const options = { ...RANKING_FINDER_OPTIONS, ...shuffle, query: query.trim(), pageSize: 3 * RANKING_FINDER_LIMIT };
  const items = catalogQuery(candidatesOf(records), options).items as FinderVideo[];
  const firsts = items.filter((video, index) => items.findIndex(({ id }) => id === video.id) === index);
  return firsts.slice(0, RANKING_FINDER_LIMIT);
}

/** What the finder shows for a text, and what a refresh has to know of it. */
export interface FinderList {
  query: string;
  videos: FinderVideo[];
  /** The seed of the shuffled order; 0 for the plain one. */
  seed: number;
  /** The videos that have stood on top, which the next refresh moves back. */
  seenIds: string[];
}

/** The number of videos that count as the top of a list. */
const batchSize = ({ length }: readonly unknown[]) => clamp(Math.floor(length / 2), 1, 10);

const topIds = (videos: readonly FinderVideo[]) => videos.slice(0, batchSize(videos)).map(({ id }) => id);

export function plainFinderList(records: readonly CatalogVideo[], query: string): FinderList {
  const videos = rankingFinderVideos(records, query);
  return { query, videos, seed: 0, seenIds: topIds(videos) };
}

/** The list in another order. One refresh after another walks through it, and starts over when all were on top. */
export function refreshedFinderList(records: readonly CatalogVideo[], last: FinderList, now = Date.now()): FinderList {
  const { query } = last;
  const plain = rankingFinderVideos(records, query);
  const batch = batchSize(plain);
  const seen = last.seenIds.length ? last.seenIds : topIds(plain);
  const excludeTopIds = plain.length > batch && seen.length > plain.length - batch ? seen.slice(-batch) : seen;
  const seed = (now ^ Math.imul(last.seed + 1, 0x9e3779b1)) >>> 0 || 1;
  const videos = rankingFinderVideos(records, query, { refreshSeed: seed, excludeTopIds });
  const seenIds = videos.length > 1 ? [...new Set([...excludeTopIds, ...topIds(videos)])] : excludeTopIds;
  return { query, videos, seed, seenIds };
}
