import type { CatalogVideo } from '../model/catalog-video';

/** What every query asks of a record, worked out once. That is sound because a record is never changed, only copied. */
export interface RecordFacts {
  video: CatalogVideo;
  /** Title, channel and collection words, in lower case. */
  searchText: string;
  /** The time of publication in milliseconds; undefined when the record has no readable date. */
  published: number | undefined;
  isKorean: boolean;
  /** The keys of the orders, as plain numbers. */
  firstSeen: number;
  lastSeen: number;
  firstRevision: number;
  views: number;
  /** One bit for each remembered test that has been run, and one for each that has passed. */
  tested: number;
  passed: number;
}

/**
 * The facts hang on their record, where neither a copy nor the database sees them. A weak map of 100,000 records stops
 * the page for several frames whenever it grows or the memory is collected.
 */
const FACTS = Symbol('facts');

export function factsOf(video: CatalogVideo & { [FACTS]?: RecordFacts }): RecordFacts {
  let facts = video[FACTS];
  if (facts) return facts;
  const { title = '', channel = '', collectionQuery = '' } = video;
  const published = Date.parse(video.publishedAt ?? '');
  facts = {
    video,
    searchText: [title, channel, collectionQuery].join(' ').toLowerCase(),
    published: Number.isNaN(published) ? undefined : published,
    isKorean: isCollectedIn(video, 'KR') || /[가-힣]/.test(title + channel),
    firstSeen: video.firstSeenAt || video.lastSeenAt || 0,
    lastSeen: video.lastSeenAt ?? 0,
    firstRevision: video.firstSeenRevision || video.revision || 0,
    views: video.views ?? -1,
    tested: 0,
    passed: 0,
  };
  Object.defineProperty(video, FACTS, { value: facts });
  return facts;
}

export function isCollectedIn({ collectionRegion, collectionRegions }: CatalogVideo, country: string): boolean {
  return collectionRegion === country || Boolean(collectionRegions?.includes(country));
}

/** All that a record says of its subject, for the word patterns. */
export function subjectText({ title, channel, collectionQuery, description }: CatalogVideo): string {
  return [title, channel, collectionQuery, description].join(' ');
}

/** The words of all texts, each once, in the order in which they first occur. */
export function joinWords(...texts: (string | undefined)[]): string {
  return [...new Set(texts.join(' ').split(/\s+/).filter(Boolean))].join(' ');
}

let rememberedTests = 0;

/** A costly test whose answer is kept with each record. There is room for 30 of them. */
export function rememberedTest(test: (video: CatalogVideo) => boolean): (video: CatalogVideo) => boolean {
  if (rememberedTests >= 30) throw new Error('A record has no bit left for another test.');
  const bit = 1 << rememberedTests++;
  return video => {
    const facts = factsOf(video);
    if (!(facts.tested & bit) && test(video)) facts.passed |= bit;
    facts.tested |= bit;
    return Boolean(facts.passed & bit);
  };
}
