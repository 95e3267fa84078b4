/*
 * Runs `normalizeCatalogVideo` on whole, broken and partly wrong records, and checks the example
 * ids against the site's own id tests. The cases separate three outcomes: a bad id rejects the
 * record, a value of the wrong type drops its key, and a text of the right type that fails its
 * test stays as an empty text. They share one well-formed id, so that only the field under test
 * decides the result.
 */
import { expect, test } from 'vitest';
import { isExampleId, normalizeCatalogVideo, shownTitle } from './catalog-video';
import { isChannelId, isVideoId } from './video-site';

const id = 'dQw4w9-_gXc';

test.each([[null], [[id]], [{ title: '제목' }], [{ id: 12345678901 }], [{ id: `${id}x` }], [{ id: 'example001x' }]])(
  '%j is no record of the catalog',
  received => expect(normalizeCatalogVideo(received)).toBeUndefined(),
);

test('a sound record comes through whole, with its zeros, nulls and empty texts', () => {
  // Zero, null, false and the empty description must survive, because the reader drops a field
  // only for `undefined`.
  const video = {
    id,
    title: '<b>고양이</b>',
    description: '',
    channelId: `UC${id}${id}`,
    thumbnail: `https://i9.ytimg.com/vi/${id}/hq720.jpg?sqp=a&rs=b`,
    duration: 0,
    views: 0,
    subscribers: null,
    license: 'creativeCommon',
    collectionRegions: ['KR', 'US'],
    unavailable: false,
    revision: 812,
  };
  expect(normalizeCatalogVideo(video)).toStrictEqual(video);
});

test('fields of the wrong type leave no key that could overwrite a stored value', () => {
  const video = normalizeCatalogVideo({
    id,
    title: 5,
    description: null,
    thumbnail: {},
    views: '1000',
    subscribers: -1,
    duration: Number.POSITIVE_INFINITY,
    checkedAt: null,
    unavailable: 'false',
    collectionRegions: 'KR',
    license: '',
    surplus: true,
  });
  // `toStrictEqual` also fails on a key that holds `undefined`, which `toEqual` would let pass;
  // spread over a stored record, such a key would erase its value.
  expect(video).toStrictEqual({ id });
  expect(shownTitle({ ...video })).toBe('제목 없음');
});

test.each([
  ['thumbnail', 'http://i.ytimg.com/vi/a.jpg', ''],
  ['thumbnail', 'https://i.ytimg.com.example.com/a.jpg', ''],
  ['thumbnail', 'https://i.ytimg.com@example.com/a.jpg', ''],
  ['thumbnail', 'https://i12.ytimg.com/a.jpg', ''],
  ['channelId', '@slow-kitchen', ''],
  ['tags', ['고양이', 7, null], ['고양이']],
  ['license', 'Standard YouTube License', 'youtube'],
  ['license', 'CC BY-SA', 'unknown'],
])('the %s %j becomes %j', (field, received, kept) => {
  expect(normalizeCatalogVideo({ id, [field]: received })).toEqual({ id, [field]: kept });
});

test('the ids of examples are well-formed, and known as examples', () => {
  const [video, channel] = ['example183x', 'UCexample-channel-00012x'];
  expect([isVideoId(video), isChannelId(channel)]).toEqual([true, true]);
  // "example001A" has the length of an example id but lacks the closing "x", so it counts as real.
  expect([video, channel, 'example001A', id].map(isExampleId)).toEqual([true, true, false, false]);
});
