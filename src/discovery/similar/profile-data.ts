import { defaultVideoTitle } from '../../bridge/video-links';
import { matchesCatalogTopic } from '../../catalog/catalog-data';
import { type ChannelFeed, normalizeChannelNameKey } from '../../catalog/channels/channel-data';
import {
  CELEBRITY_PRODUCT_CATEGORY,
  CELEBRITY_SEED_RE,
  KEYWORD_STOPWORDS,
  MUSIC_CATEGORY,
  MUSIC_SEED_RE,
} from '../../catalog/words';
import type { CatalogVideo } from '../../model/catalog-video';
import { isChannelId, isVideoId } from '../../model/video-site';

// What some videos or channels are about: a topic and keywords, from the words of the videos around them.

export interface SimilarChannelProfile {
  /** The name under which the sheet shows the seeds. */
  seedLabel: string;
  /** The topic's id and label are empty when no video has one. */
  topicId: string;
  topicLabel: string;
  /** At most six keywords, the strongest first. */
  keywords: string[];
  searchQuery: string;
  /** The seeds' own channels, by id and by name key. They are never suggested. */
  excludeChannelIds: Set<string>;
  excludeChannelNames: Set<string>;
}

const TOPIC_LABELS: Record<string, string> = {
  24: '엔터테인먼트·예능',
  15: '동물·반려동물',
  26: '생활·스타일·꿀팁',
  27: '교육·지식·재테크',
  28: '과학·기술·IT',
  10: '음악·라이브',
  20: '게임',
  19: '여행·맛집',
  25: '뉴스·시사',
  17: '운동·스포츠',
  [CELEBRITY_PRODUCT_CATEGORY]: '추천템·라이프스타일',
};

const TOPIC_SCAN_ORDER = ['15', '24', '26', '27', '28', '19', '17', '10', '20', '25'];
const MAX_RELATED_VIDEOS = 30;

/** The record's category, else the first topic whose words it has; empty when there is none. */
function inferVideoTopicId(video: CatalogVideo): string {
  const { categoryId = '' } = video;
  if (Object.hasOwn(TOPIC_LABELS, categoryId)) return categoryId;
  return TOPIC_SCAN_ORDER.find(topic => matchesCatalogTopic(video, topic)) ?? '';
}

/** Makes a name key that is worked out once for each name: a catalog has a dozen videos of every channel. */
export function nameKeys(): (name: string | undefined) => string {
  const keys = new Map<string | undefined, string>();
  return name => {
    let key = keys.get(name);
    if (key === undefined) {
      key = normalizeChannelNameKey(name);
      keys.set(name, key);
    }
    return key;
  };
}

function tokenizeTopicWords(text: string): { hashtags: string[]; words: string[] } {
  const plain = text.replace(/https?:\/\/\S+|&[a-z]+;/gi, ' ');
  return {
    hashtags: [...plain.matchAll(/#([\p{L}\p{N}_]{2,18})/gu)].map(([, tag = '']) => tag),
    words: plain
      .replace(/#[\p{L}\p{N}_]+/gu, ' ')
      .split(/[\s[\]()（）【】「」『』"'|·•/\\,:;!?~+=-]+/)
      .filter(Boolean),
  };
}

const EPISODE_MARKER = /^(?:제?\d+[화편회탄부장위]|(?:ep|part)\.?\d+)$/i;
const WORD_ENDING = /(?:에서|으로|부터|까지|처럼|보다|이랑|하고|이?라서|인데요?|거든요?|잖아요?|입니다|습니다)$/;
const PARTICLE = /[은는이가을를의에도만와과로]$/;

/** A word without its Korean ending; nothing for one that says nothing of a subject. */
function cleanKeywordToken(token: string): string | undefined {
  let word = token.replace(/^[\s.…]+|[\s.…]+$/g, '');
  if (EPISODE_MARKER.test(word)) return undefined;
  if (/^[가-힣]{3,}$/.test(word)) {
    word = word.replace(WORD_ENDING, '');
    if (word.length >= 3) word = word.replace(PARTICLE, '');
  }
  const isTelling = word.length >= 2 && word.length <= 16 && !/^\d+[a-z가-힣%]*$/i.test(word);
  return isTelling && !KEYWORD_STOPWORDS.has(word.toLowerCase()) ? word : undefined;
}

interface ProfileSources {
  catalogItems?: readonly CatalogVideo[];
  followedFeeds?: readonly ChannelFeed[];
  /** Words that the creator has chosen. They outweigh those of the videos. */
  customQuery?: string;
}

/** A seed is a video or a followed channel, whose `id` is a channel's. */
const channelIdOf = ({ channelId, id }: CatalogVideo) => [channelId, id].find(isChannelId);
const channelNameOf = (seed: CatalogVideo) => (seed.channel || (channelIdOf(seed) && seed.title) || '').trim();

/** The seeds' channels, and the videos whose words stand for them. */
function surroundingsOf(seeds: readonly CatalogVideo[], { catalogItems = [], followedFeeds = [] }: ProfileSources) {
  const ids = new Set<string>();
  const names = new Set<string>();
  const related: CatalogVideo[] = [];
  const keyOf = nameKeys();
  const exclude = (id: string | undefined, name: string | undefined) => {
    if (isChannelId(id)) ids.add(id);
    if (keyOf(name)) names.add(keyOf(name));
  };
  const isExcluded = (id = '', name = '') => ids.has(id) || names.has(keyOf(name));

  for (const seed of seeds) {
    const channelId = channelIdOf(seed);
    exclude(channelId, channelNameOf(seed));
    if (channelId) continue;
    const twin = isVideoId(seed.id) && catalogItems.find(({ id }) => id === seed.id);
    if (twin) {
      exclude(twin.channelId, twin.channel);
      related.push(twin);
    }
    if (!seed.title?.startsWith(defaultVideoTitle(''))) related.push(seed);
  }
  for (const { id, title, items } of followedFeeds) if (isExcluded(id, title)) related.push(...items.slice(0, 12));
  for (const video of catalogItems) {
    if (isExcluded(video.channelId, video.channel) && related.push(video) >= MAX_RELATED_VIDEOS) break;
  }
  return { ids, names, related };
}

export function extractSimilarChannelProfile(
  seeds: readonly CatalogVideo[],
  sources: ProfileSources = {},
): SimilarChannelProfile {
  const { ids, names, related } = surroundingsOf(seeds, sources);
  const topics = new Map<string, number>();
  const weights = new Map<string, { label: string; weight: number }>();

  function countTopic(video: CatalogVideo, count: number): void {
    const topic = inferVideoTopicId(video);
    if (topic) topics.set(topic, (topics.get(topic) ?? 0) + count);
  }
  function weigh(tokens: readonly string[], weight: number): void {
    for (const label of tokens.flatMap(token => cleanKeywordToken(token) ?? [])) {
      const known = weights.get(label.toLowerCase()) ?? { label, weight: 0 };
      weights.set(label.toLowerCase(), { ...known, weight: known.weight + weight });
    }
  }
  function weighText(text: string, ofHashtag: number, ofWord: number, maxWords?: number): void {
    const { hashtags, words } = tokenizeTopicWords(text);
    weigh(hashtags, ofHashtag);
    weigh(words.slice(0, maxWords), ofWord);
  }

  for (const video of related) {
    countTopic(video, 1);
    weighText([video.title, video.collectionQuery].join(' '), 4, 2);
    weigh(video.tags?.slice(0, 12) ?? [], 3);
    weighText(video.description?.slice(0, 300) ?? '', 3, 1, 20);
  }
  // A channel's own name says nothing about others.
  const seedNames = seeds.map(channelNameOf).filter(Boolean);
  const nameParts = seedNames.filter(name => name.length <= 12).flatMap(name => name.split(/\s+/));
  for (const key of [...names, ...nameParts.flatMap(part => cleanKeywordToken(part) ?? [])]) {
    weights.delete(key.toLowerCase());
  }
  const customQuery = sources.customQuery?.trim() ?? '';
  if (customQuery) {
    weighText(customQuery, 12, 10);
    countTopic({ id: '', title: customQuery }, 5);
  }

  const topicId = [...topics].sort((a, b) => b[1] - a[1])[0]?.[0] ?? '';
  const topicLabel = TOPIC_LABELS[topicId] ?? '';
  const keywords = [...weights.values()]
    .sort((a, b) => b.weight - a.weight || b.label.length - a.label.length)
    .slice(0, 6)
    .map(({ label }) => label);
  return {
    seedLabel: seedNames[0] || related[0]?.channel || seeds[0]?.title || '선택한 영상',
    topicId,
    topicLabel,
    keywords,
    searchQuery: customQuery || keywords.slice(0, 3).join(' ') || topicLabel.replaceAll('·', ' ') || '인기 쇼츠 추천',
    excludeChannelIds: ids,
    excludeChannelNames: names,
  };
}

/** So many of the newest saved links make a profile. */
const MAX_SAVED_SEEDS = 15;

/** The words by which more videos like the saved links are sought. */
export function savedLinksQuery(links: readonly CatalogVideo[], sources: ProfileSources): string {
  const areAbout = (category: string, pattern: RegExp) =>
    links.some(({ categoryId, title, channel }) => categoryId === category || pattern.test([title, channel].join(' ')));
  const words = [
    areAbout(MUSIC_CATEGORY, MUSIC_SEED_RE) && '노래 라이브',
    areAbout(CELEBRITY_PRODUCT_CATEGORY, CELEBRITY_SEED_RE) && '연예인 추천템',
  ];
  return (
    words.filter(Boolean).join(' ') ||
    extractSimilarChannelProfile(links.slice(0, MAX_SAVED_SEEDS), sources).searchQuery
  );
}
