/*
 * Covers how channel texts are parsed, how feeds are cleaned and merged, and how a channel is
 * found in a browser. The parsing and merging tests need no network, while the last two call
 * `network()` first and rely on its answers.
 */
import { expect, test } from 'vitest';
import { namesOf, network, video } from '../testing';
import { channelReference, channelVideos, normalizeChannelFeed } from './channel-data';
import { fetchChannel, publicNameOfVideo, resolveChannel, resolveChannelFromVideo } from './channel-feeds';

const KITCHEN = 'UCsimulated-channel-0001';
const UNKNOWN = 'UCsimulated-channel-9999';

// Blanks, the default port and tails such as `/shorts/` fall away, and an address without a scheme
// gets https. A handle comes back decoded, although `URL` percent-encodes it.
test.each([
  [` ${KITCHEN} `, KITCHEN],
  [`https://m.youtube.com:443/channel/${KITCHEN}/videos`, KITCHEN],
  [`youtube.com/feeds/videos.xml?channel_id=${KITCHEN}`, KITCHEN],
  ['@느린부엌', 'https://www.youtube.com/@느린부엌'],
  ['youtube.com/c/kitchen/shorts/', 'https://www.youtube.com/c/kitchen'],
])('%s is a channel', (text, input) => {
  expect(channelReference(text)).toEqual({ id: input === KITCHEN ? KITCHEN : null, input });
});

// The sentence shows which check refused the text: first the address itself, then the host, user
// and port, then the path. A single word parses as a host and so fails only at the second. The
// last row has one letter more than the 100 allowed.
test.each([
  ['감성 발라드', '채널 ID를 입력해주세요'],
  ['youtube.com/@broken%E0%A4%A', '채널 ID를 입력해주세요'],
  ['발라드', '주소만 등록할 수 있어요'],
  [`https://www.youtube.com:8080/channel/${KITCHEN}`, '주소만 등록할 수 있어요'],
  ['https://me@youtube.com/@kitchen', '주소만 등록할 수 있어요'],
  ['https://www.youtube.com/watch?v=sim1-video1', '영상 링크 대신'],
  [`@${'a'.repeat(101)}`, '영상 링크 대신'],
])('%s is none', (text, sentence) => {
  expect(() => channelReference(text)).toThrow(sentence);
});

test('feeds are cleaned, and merged with each video once', () => {
  const first = normalizeChannelFeed({
    id: KITCHEN,
    items: [
      { title: 'no id' },
      { ...video('a'), views: '', publishedAt: 'soon', thumbnail: 'https://evil.example/a.jpg' },
      { ...video('b'), views: '0', publishedAt: '2026-01-02' },
      { ...video('c'), views: 1, publishedAt: '2026-01-03' },
    ],
  });
  // The entry without an id is gone, so this is `a`. Its empty view count must become null, though
  // `Number('')` is 0.
  expect(first.items[0]).toMatchObject({
    title: '제목 없음',
    channel: '제목 없는 채널',
    views: null,
    publishedAt: '',
    thumbnail: '',
  });
  const second = normalizeChannelFeed({ id: UNKNOWN, items: [{ ...video('c'), views: 9, publishedAt: '2026-01-01' }] });
  // The type takes the parameters of `channelVideos` without the feeds, so the helper follows its
  // signature.
  const list = (...given: Parameters<typeof channelVideos> extends [unknown, ...infer Rest] ? Rest : never) =>
    namesOf(channelVideos([first, second], ...given)).join('');
  // The later feed wins for a shared video. With both channels `c` is dated January 1, behind `b`
  // of January 2, and `a` without a date comes last. By views the order is 9, 0 and unknown, which
  // counts as -1.
  expect([list([KITCHEN]), list([KITCHEN, UNKNOWN]), list([KITCHEN, UNKNOWN], { sort: 'views' })]).toEqual([
    'cba',
    'bca',
    'cba',
  ]);
  expect(list([KITCHEN, UNKNOWN], { channel: UNKNOWN })).toBe('c');
});

test("a browser reads the site's Atom feed and oEmbed answers, and knows no handles", async () => {
  network();
  const { title, items } = await resolveChannel(`youtube.com/channel/${KITCHEN}`);
  expect([title, items.length]).toEqual(['느린 부엌', 8]);
  expect(items[0]).toMatchObject({
    id: 'sim1-video1',
    title: expect.stringContaining('김치찌개'),
    views: expect.any(Number),
    publishedAt: expect.stringMatching(/Z$/),
    thumbnail: expect.stringContaining('/vi/sim1-video1/'),
  });
  await expect(fetchChannel(UNKNOWN)).rejects.toThrow('이 브라우저에서 채널 피드를 열지 못했어요.');
  await expect(resolveChannel('@slow-kitchen')).rejects.toThrow('브라우저에서는 채널 ID나 RSS 주소로');
  expect([await publicNameOfVideo('sim1-video1'), await publicNameOfVideo('sim4-gone01')]).toEqual(['느린 부엌', '']);
});

test("a video's channel is found by whatever road is left", async () => {
  const { asked } = network();
  await expect(resolveChannelFromVideo({ id: 'example001x' })).rejects.toThrow('예시 항목이라');
  // No id, link or lookup is given, so the search ends without a single request.
  await expect(resolveChannelFromVideo(video('a'))).rejects.toThrow('채널 정보를 아직 확인하지 못했어요');
  expect(asked).toEqual([]);
  expect(await resolveChannelFromVideo(video('a', { channelId: UNKNOWN, channel: '먼 채널' }))).toMatchObject({
    feed: { title: '먼 채널', items: [] },
    meta: { channelId: UNKNOWN, channel: '먼 채널' },
  });
  // The handle from the catalog can't be resolved in a browser, so the requested metadata supply
  // the id. Their empty category leaves "26" in place, and their tags are added.
  const { meta } = await resolveChannelFromVideo(video('a'), {
    lookupCatalog: () => video('a', { categoryId: '26', channelUrl: 'youtube.com/@slow-kitchen' }),
    requestMetadata: async () => ({ item: video('a', { channelId: KITCHEN, categoryId: '', tags: ['요리'] }) }),
  });
  expect(meta).toMatchObject({ channelId: KITCHEN, channel: '느린 부엌', categoryId: '26', tags: ['요리'] });
});
