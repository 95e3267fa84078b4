import { watchLink } from '../../bridge/video-links';
import { type CatalogVideo, viewsLabelOf } from '../../model/catalog-video';
import { playTime } from '../../shared/durations';
import { DAY_MS } from '../catalog-data';
import type { ExampleChannel } from './recommended-channels';

// The built-in rows are examples, and say so: no video of the site stands behind them.

/** A row of a seed list. Real videos may be put into the lists in the same form. */
interface SeedVideo extends CatalogVideo {
  title: string;
  description: string;
}

/** What makes a row its own: the title, the seconds, the views in thousands, and whatever differs from its group. */
type ExampleRow = [title: string, seconds: number, thousands: number, own?: Partial<CatalogVideo>];

interface ExampleGroup {
  categoryId: string;
  query: string;
  /** The rows take these channels in turn. */
  channels: readonly ExampleChannel[];
  /** Fields that all rows of the group have. */
  shared?: Partial<CatalogVideo>;
  rows: ExampleRow[];
}

interface ExampleList {
  /** The number in the first row's id. */
  firstNumber: number;
  /** The first row was collected at this time, and each further one a second earlier. */
  firstSeenAt: number;
  /** The figures were read at this time. */
  checkedAt: number;
  groups: ExampleGroup[];
}

/** Builds a seed list from its short form. */
export function exampleRows({ firstNumber, firstSeenAt, checkedAt, groups }: ExampleList): readonly SeedVideo[] {
  const rows = groups.flatMap(group =>
    group.rows.map((row, place) => ({ group, row, channel: group.channels[place % group.channels.length] })),
  );
  return Object.freeze(
    rows.map(({ group, channel, row: [title, duration, thousands, own] }, index): SeedVideo => {
      const number = firstNumber + index;
      const id = `example${String(number).padStart(3, '0')}x`;
      const views = thousands * 1000;
      const subscribers = 40_000 * (Number(channel?.id.slice(-6, -1)) || 1);
      const published = new Date((Math.floor(checkedAt / DAY_MS) - 1 - ((number * 37) % 500)) * DAY_MS);
      return {
        id,
        title: `[예시] ${title}`,
        description: `${title} (예시 영상)`,
        url: watchLink(id),
        channel: channel?.title,
        channelId: channel?.id,
        duration,
        durationLabel: playTime(duration),
        views,
        viewsLabel: viewsLabelOf(views),
        thumbnail: '',
        subscribers,
        ratio: Number((views / subscribers).toFixed(4)),
        dailyViews: null,
        publishedAt: published.toISOString().replace('.000', ''),
        publishedLabel: `${published.getUTCFullYear()}. ${published.getUTCMonth() + 1}. ${published.getUTCDate()}.`,
        license: 'unknown',
        licenseRaw: '',
        categoryId: group.categoryId,
        collectionQuery: group.query,
        collectionRegion: 'KR',
        collectionRegions: ['KR'],
        source: 'example',
        metadataCheckedAt: checkedAt,
        firstSeenAt: firstSeenAt - index * 1000,
        lastSeenAt: firstSeenAt - index * 1000,
        checkedAt,
        ...group.shared,
        ...own,
      };
    }),
  );
}
