import type { CreatorPost } from '../../model/creator';
import { clampText } from './creator-data';
import type { MediaLink } from './creator-media';
import { addDays, validDay } from './days';

export const MAX_EPISODES = 20;
export const MAX_INTERVAL_DAYS = 90;

/** The time of day that a new post proposes. */
export const DEFAULT_TIME = '18:00';

/** One proposed post of a series. */
export interface SeriesDraftEntry
  extends Pick<CreatorPost, 'title' | 'day' | 'time' | 'channelId' | 'series' | 'order'> {
  media: MediaLink | null;
  stage: '기획';
}

interface SeriesOptions {
  name?: unknown;
  startDay?: unknown;
  /** The days from one episode to the next. */
  interval?: unknown;
  count?: unknown;
  /** What the episodes without a title are named after; the series, unless it is given. */
  subject?: string;
  /** The titles of the first episodes. */
  titles?: readonly string[];
  media?: readonly (MediaLink | null)[];
  channelId?: string;
  time?: string;
}

const isWholeUpTo = (greatest: number, value: number) => Number.isInteger(value) && value >= 1 && value <= greatest;

/** Proposes the posts of a series. Nothing is stored; time and channel are checked when it is. */
export function seriesDraft(options: SeriesOptions): SeriesDraftEntry[] {
  const {
    name,
    subject = name,
    startDay,
    interval = 2,
    count = 3,
    titles = [],
    media = [],
    channelId = '',
    time = DEFAULT_TIME,
  } = options;
  const series = clampText(name, 120);
  if (!series) throw new Error('시리즈 주제를 입력해주세요.');
  const [days, length] = [Number(interval), Number(count)];
  if (!validDay(startDay) || !isWholeUpTo(MAX_INTERVAL_DAYS, days) || !isWholeUpTo(MAX_EPISODES, length)) {
    throw new Error('시작일·간격(1~90일)·편수(1~20)를 확인해주세요.');
  }
  const named = clampText(subject, 100);
  return Array.from({ length }, (_, index) => ({
    title: clampText(titles[index], 160) || `${named && `${named} · `}${index + 1}편`,
    day: addDays(startDay, index * days),
    time,
    channelId,
    series,
    order: index + 1,
    media: media[index] ?? null,
    stage: '기획',
  }));
}
