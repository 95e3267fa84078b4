/*
 * Turns a query, a topic and the creator's interests into a plan, and picks the records that suit
 * it. The interests are kept in the module: a plan reads them when it is made, unless the caller
 * passes its own, so later changes do not touch it. The plan says which of the two domains are
 * wanted and holds keywords and ready queries for live search. The pool takes the same plan and
 * ranks the given records of those domains by the keywords.
 */
import type { CatalogVideo } from '../../model/catalog-video';
import { cutText } from '../../shared/text';
import { compareIds, matchesCatalogTopic } from '../catalog-data';
import { factsOf, rememberedTest, subjectText } from '../record-facts';
import {
  CELEBRITY_CONTINUATION_QUERIES,
  CELEBRITY_DOMAIN_RE,
  CELEBRITY_PRODUCT_CATEGORY,
  GENERIC_SEED_WORD_RE,
  MUSIC_CATEGORY,
  MUSIC_CONTINUATION_QUERIES,
  MUSIC_DOMAIN_RE,
} from '../words';

// How a search goes on when its matches run out: with music or celebrity products, by query, topic and interests.

const SEED_FIELDS = ['id', 'title', 'channel', 'channelId', 'categoryId', 'collectionQuery', 'description'] as const;

/** What a saved link or a followed channel says about the creator's interests. */
type InterestSeed = Record<(typeof SEED_FIELDS)[number], string>;

export interface SearchContinuationPlan {
  normQuery: string;
  hasSavedInterest: boolean;
  wantsMusic: boolean;
  wantsCelebrityProducts: boolean;
  includeCelebrityProducts: boolean;
  seedKeywords: string[];
  /** The queries that live search takes in turn. */
  continuationQueries: string[];
}

let currentSeeds: InterestSeed[] = [];

/** Replaces the interests that steer the next searches by the first 40 of these records. */
export function setSearchInterestSeeds(records: readonly (Partial<InterestSeed> | undefined)[]): InterestSeed[] {
  // Records without id, title and channel go first, so they take none of the 40 places.
  currentSeeds = records
    .filter(record => record?.id || record?.title || record?.channel)
    .slice(0, 40)
    .map(record => {
      // Copies the known fields only and fills gaps with empty text, so every kept seed has all
      // fields.
      const seed = Object.fromEntries(SEED_FIELDS.map(field => [field, record?.[field] ?? ''])) as InterestSeed;
      return { ...seed, description: cutText(seed.description, 240) };
    });
  return getSearchInterestSeeds();
}

/**
 * The list is a copy, so a caller can reorder it freely, but the seeds in it are the shared
 * objects.
 */
const getSearchInterestSeeds = (): InterestSeed[] => [...currentSeeds];

const normalizeSearchQuerySynonyms = (text = ''): string => text.replaceAll('연애인', '연예인').trim();

/**
 * Takes one ending off the end of a word: "무대에서" becomes "무대".
 */
const WORD_ENDING = /(?:에서|으로|부터|까지|이랑|하고|입니다|습니다|[은는이가을를의에도만])$/;

/** Up to eight telling words of the seeds' titles and channels. */
export function extractSeedKeywords(seeds: readonly Partial<InterestSeed>[]): string[] {
  const keywords = new Map<string, string>();
  // Links go before the split, which would otherwise break them into false words. The length is
  // tested after the ending is cut, so a word left with one letter drops out.
  const words = seeds
    .map(({ title, channel }) => [title, channel].join(' '))
    .join(' ')
    .replace(/https?:\/\/\S+/g, ' ')
    .split(/[\s[\]()（）【】"'|·•/\\,:;!?~+#=-]+/)
    .map(word => word.replace(/^[.…]+|[.…]+$/g, '').replace(WORD_ENDING, ''))
    .filter(word => word.length >= 2 && word.length <= 14 && !/^\d+$/.test(word) && !GENERIC_SEED_WORD_RE.test(word));
  // The first spelling wins: "Live" followed by "LIVE" keeps "Live" alone.
  for (const word of words) if (!keywords.has(word.toLowerCase())) keywords.set(word.toLowerCase(), word);
  return [...keywords.values()].slice(0, 8);
}

interface PlanRequest {
  query?: string;
  topic?: string;
  interestSeeds?: readonly Partial<InterestSeed>[];
}

export function extractSearchContinuationPlan({
  query = '',
  topic = 'all',
  interestSeeds: seeds = currentSeeds,
}: PlanRequest = {}): SearchContinuationPlan {
  const normQuery = normalizeSearchQuerySynonyms(query);
  const seedText = seeds
    .flatMap(seed => [seed.title, seed.channel, seed.categoryId, seed.collectionQuery, seed.description])
    .join(' ');
  // Keeps the evidence of the search apart from that of the seeds, because they weigh differently
  // below. A pattern given here must not have the flag g, or test would remember its position
  // between calls.
  const about = (category: string, pattern: RegExp) => ({
    query: topic === category || pattern.test(normQuery),
    seeds: seeds.some(({ categoryId }) => categoryId === category) || pattern.test(seedText),
  });
  const music = about(MUSIC_CATEGORY, MUSIC_DOMAIN_RE);
  const celebrity = about(CELEBRITY_PRODUCT_CATEGORY, CELEBRITY_DOMAIN_RE);
  // Interests alone start nothing: without a query or a topic of either domain, both wishes stay
  // false and the queries stay empty.
  const isActive = normQuery !== '' || music.query || celebrity.query;
  const followsSeeds = isActive && seeds.length > 0;
  // The search itself decides first. Seeds add a domain that they speak of, or both domains when
  // the query names neither. A query about celebrities with seeds that never mention music
  // therefore leaves music out, and a neutral query without seeds wants neither.
  const wantsMusic = music.query || (followsSeeds && (music.seeds || !celebrity.query));
  const wantsCelebrityProducts = celebrity.query || (followsSeeds && (celebrity.seeds || !music.query));
  const seedKeywords = isActive ? extractSeedKeywords(seeds) : [];

  const wanted = (forMusic = '', forCelebrity = '') => [
    wantsMusic ? forMusic : '',
    wantsCelebrityProducts ? forCelebrity : '',
  ];
  // The order is the order of use: up to four keywords of the seeds, then the query, then the
  // fixed texts in pairs. Unwanted places are empty texts, which the filter below removes along
  // with repeats.
  const queries = [
    seedKeywords.slice(0, 4).flatMap(word => wanted(`${word} 노래 라이브 무대`, `${word} 연예인 추천템 인마이백`)),
    normQuery ? wanted(`${normQuery} 라이브 클라이막스 노래`, `${normQuery} 추천템 인마이백`) : [],
    MUSIC_CONTINUATION_QUERIES.flatMap((text, index) => wanted(text, CELEBRITY_CONTINUATION_QUERIES[index])),
  ];
  return {
    normQuery,
    hasSavedInterest: seeds.length > 0,
    wantsMusic,
    wantsCelebrityProducts,
    includeCelebrityProducts: wantsCelebrityProducts,
    seedKeywords,
    continuationQueries: [...new Set(queries.flat().filter(Boolean))],
  };
}

/**
 * Called once per domain when the module loads, since each remembered test uses up one of a
 * limited number of bits. The answer stays with the record, so the test may depend on nothing but
 * the record.
 */
const belongsTo = (category: string, pattern: RegExp) =>
  rememberedTest(video => matchesCatalogTopic(video, category) || pattern.test(subjectText(video)));
const isMusic = belongsTo(MUSIC_CATEGORY, MUSIC_DOMAIN_RE);
const isCelebrity = belongsTo(CELEBRITY_PRODUCT_CATEGORY, CELEBRITY_DOMAIN_RE);

/** The records of the domains that a plan wants, those nearest to the creator's interests first. */
export function buildRelatedDomainPool(videos: readonly CatalogVideo[], plan: SearchContinuationPlan): CatalogVideo[] {
  const { wantsMusic, wantsCelebrityProducts } = plan;
  if (!wantsMusic && !wantsCelebrityProducts) return [];
  const keywords = plan.seedKeywords.map(keyword => keyword.toLowerCase());
  const pool: { video: CatalogVideo; bonus: number; firstSeen: number }[] = [];
  for (const video of videos) {
    // The wish is asked first, so the patterns run only for a wanted domain. The sum is 0, 1 or 2.
    const domains = Number(wantsMusic && isMusic(video)) + Number(wantsCelebrityProducts && isCelebrity(video));
    if (!domains || video.unavailable) continue;
    const text = keywords.length ? subjectText(video).toLowerCase() : '';
    // A keyword outweighs a second domain: one domain with one keyword gives 2 + 4 = 6, two
    // domains without a keyword give 4.
    const bonus = 2 * domains + 4 * keywords.filter(keyword => text.includes(keyword)).length;
    pool.push({ video, bonus, firstSeen: factsOf(video).firstSeen });
  }
  // Equal scores put the latest find first, and the id settles what is still equal, so the order
  // does not depend on that of the input.
  return pool
    .sort((a, b) => b.bonus - a.bonus || b.firstSeen - a.firstSeen || compareIds(a.video.id, b.video.id))
    .map(({ video }) => video);
}
