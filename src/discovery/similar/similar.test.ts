/*
 * Pins how seeds become a profile, how a profile ranks catalog videos into channels, and how saved
 * links become a search query. The profile tests feed the extraction a followed channel or a
 * single link and check its words and topic; the ranking test uses such a profile as input, so a
 * change in extraction can break it too.
 */
import { expect, test } from 'vitest';
import { normalizeChannelFeed } from '../../catalog/channels/channel-data';
import { video } from '../../catalog/testing';
import { extractSimilarChannelProfile, savedLinksQuery } from './profile-data';
import { rankSimilarChannels, SIMILAR_LIVE_SOURCE } from './ranking-data';

/**
 * Pads to 24 characters, the length of a YouTube channel id: `yard` gets 18 underscores after it.
 */
const channelId = (name: string) => `UC${name.padEnd(22, '_')}`;

test("a followed channel is about its feed's words, without its own name, endings and filler", () => {
  const seed = { id: channelId('yard'), title: '마당 친구' };
  // 강아지 stands in both titles with different endings and comes first. The hashtag 산책 ranks before
  // 공원, though it stands later in the title. The episode number, 브이로그, the count and the link
  // leave no keyword.
  const titles = ['마당 강아지가 공원에서. #산책 12화', '강아지의 첫눈 브이로그 100만 https://a.example/주소'];
  const feed = normalizeChannelFeed({ ...seed, items: titles.map((title, index) => video(`v${index}`, { title })) });
  const profile = extractSimilarChannelProfile([seed], { followedFeeds: [feed] });
  expect(profile).toMatchObject({
    seedLabel: '마당 친구',
    topicId: '15',
    keywords: ['강아지', '산책', '공원', '첫눈'],
    searchQuery: '강아지 산책 공원',
  });
  // The typed query is trimmed and replaces the extracted words, and the topic follows it instead
  // of the feed.
  expect(extractSimilarChannelProfile([seed], { followedFeeds: [feed], customQuery: ' 피아노 ' })).toMatchObject({
    topicId: '10',
    searchQuery: '피아노',
  });
});

test('a link that has only its placeholder title says nothing, unless the catalog knows it', () => {
  const link = video('link', { title: '유튜브 영상 · link_______' });
  expect(extractSimilarChannelProfile([link]).searchQuery).toBe('인기 쇼츠 추천');
  // Shares the link's id, which is how the catalog entry is found. Its channel gives the label and
  // is itself kept out of the results.
  const twin = video('link', { channel: '등대', channelId: channelId('light'), categoryId: '19' });
  expect(extractSimilarChannelProfile([link], { catalogItems: [twin] })).toMatchObject({
    seedLabel: '등대',
    searchQuery: '여행 맛집',
    excludeChannelIds: new Set([twin.channelId]),
  });
});

test('channels are grouped by id or name, scored, and never the seed or the creator', () => {
  const profile = extractSimilarChannelProfile([
    video('seed', { title: 'Otter', channel: '나의 강', categoryId: '15' }),
  ]);
  // `a1` and `a2` become one channel, since their names differ just in case, space and
  // punctuation; the group takes the id that `a2` has. `unlike` shares neither word nor category,
  // `gone` is unavailable, `same` is the seed's channel written without its space, and `own` is
  // turned away by the callback.
  const results = rankSimilarChannels(
    [
      video('a1', { channel: 'River Life', description: 'an OTTER', views: 100 }),
      video('a2', { channel: 'riverlife!', channelId: channelId('river'), categoryId: '15', views: 1000 }),
      video('b', { channel: '🎬', source: SIMILAR_LIVE_SOURCE }),
      video('c', { channel: '🐾', categoryId: '15' }),
      video('unlike', { channel: '뉴스', categoryId: '25' }),
      video('gone', { channel: '없어진 곳', categoryId: '15', unavailable: true }),
      video('same', { channel: '나의강', categoryId: '15' }),
      video('own', { channel: '내 채널', categoryId: '15' }),
    ],
    profile,
    { isExcludedChannel: ({ title }) => title === '내 채널', followedNames: ['riverlife', ''] },
  );
  // An array must match in length too, so these three are the whole outcome, by falling score: 69,
  // 37, 27. The empty followed name must not match 🐾, a name without letters.
  expect(results).toMatchObject([
    {
      channelId: channelId('river'),
      score: 32 + 15 + 10 + 6 + 6,
      matchReason: '공통 키워드: #Otter',
      isFollowed: true,
      sampleVideos: [{ viewsLabel: '조회수 1,000회' }, { views: 100 }],
    },
    { title: '🐾', score: 37, matchReason: '같은 분야: 동물·반려동물', isFollowed: false },
    { title: '🎬', score: 27, matchReason: '주제 연관 채널' },
  ]);
});

test('saved links are searched on by their kind, else by their words', () => {
  const [song, haul, walk] = [{ categoryId: '10' }, { title: '내돈내산' }, { title: '골목 산책' }].map(fields =>
    video('a', fields),
  );
  const queryOf = (...links: (typeof song)[]) =>
    savedLinksQuery(
      links.filter(link => link !== undefined),
      {},
    );
  // Two kinds are joined in the order of the links. 골목 산책 matches no kind, so its own words are
  // the query.
  expect([queryOf(song), queryOf(song, haul), queryOf(walk)]).toEqual([
    '노래 라이브',
    '노래 라이브 연예인 추천템',
    '골목 산책',
  ]);
});
