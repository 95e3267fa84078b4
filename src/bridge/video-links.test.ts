/*
 * Runs the readers and writers of video links against each other. Two readers of videos go over
 * one table, since they accept different hosts and forms, while a refused playlist is told by the
 * sentence it fails with. Links written for an id go back through a reader, so a change on one
 * side alone shows up here.
 */
import { expect, test } from 'vitest';
import { isSiteImage } from '../model/video-site';
import {
  embedAddress,
  linksIn,
  oEmbedAddress,
  parseYoutube,
  playlistId,
  shortLink,
  thumbnailAddress,
  watchLink,
  youtubeVideoId,
} from './video-links';

const id = 'dQw4w9-_gXc';
const none = undefined;

// Four groups: both readers find the id, only the one for shared links, only the one for typed
// text, neither. With `/shorts/…?v=short` the shared reader puts the query before the path and
// finds no valid id, while the typed one heeds `v` on `/watch` alone.
test.each([
  [`https://youtu.be/${id}?t=3`, id, id],
  [` http://m.youtube.com/watch?list=x&v=${id} `, id, id],
  [`HTTPS://WWW.YouTube.com/shorts/${id}`, id, id],
  [`https://youtube.com:443/embed/${id}`, id, id],

  [`https://music.youtube.com/live/${id}/`, id, none],
  [`https://www.youtube.com/watch/?v=${id}`, id, none],
  [`https://youtu.be:8443/${id}`, id, none],
  [`https://name@www.youtube.com/watch?v=${id}`, id, none],

  [` ${id}\n`, none, id],
  [`www.youtube.com/watch?v=${id}`, none, id],
  [`https://www.youtube-nocookie.com/embed/${id}`, none, id],
  [`https://www.youtube.com/shorts/${id}?v=short`, none, id],

  [`https://youtu.be/${id.slice(1)}`, none, none],
  [`https://www.youtube.com/watch?v=${id}x`, none, none],
  [`https://www.youtube.com/v/${id}`, none, none],
  [`https://youtube-nocookie.com/embed/${id}`, none, none],
  [`https://youtube.example.com/watch?v=${id}`, none, none],
  [`https://www.youtube.com@example.com/watch?v=${id}`, none, none],
  [`ftp://youtu.be/${id}`, none, none],
  ['', none, none],
])('the video of %j is %s when shared and %s when typed', (text, shared, typed) => {
  expect([parseYoutube(text), youtubeVideoId(text)]).toEqual([shared, typed]);
});

test('a stored value that is no text names no video', () => {
  expect([undefined, null, {}].map(youtubeVideoId)).toEqual([none, none, none]);
});

test('a playlist is read from any page of the site, with or without the scheme', () => {
  expect(playlistId('https://www.youtube.com/playlist?list=PLabcdefgh')).toBe('PLabcdefgh');
  expect(playlistId(`m.youtube.com/watch?v=${id}&list=PL_abc-defgh`)).toBe('PL_abc-defgh');
});

// `PLabcdefg` has 9 characters, one too few. `WL` must be caught before the length is checked, or
// it would get the general sentence.
test.each([
  ['', '유튜브 재생목록 주소를 넣어주세요.'],
  ['my list', '유튜브 재생목록 주소를 넣어주세요.'],
  [`https://youtu.be/${id}?list=PLabcdefgh`, '주소만 사용할 수 있어요.'],
  ['https://www.youtube.com:8443/playlist?list=PLabcdefgh', '주소만 사용할 수 있어요.'],
  ['https://www.youtube.com/playlist?list=WL', '나중에 볼 동영상'],
  ['https://www.youtube.com/playlist?list=PLabcdefg', '올바른 재생목록'],
  [`https://www.youtube.com/watch?v=${id}`, '올바른 재생목록'],
])('%j is refused as a playlist', (text, sentence) => expect(() => playlistId(text)).toThrow(sentence));

test('the links that the studio writes are read back, and a damaged id stays inside its place', () => {
  const asked = new URL(oEmbedAddress(id)).searchParams.get('url');
  expect([watchLink(id), shortLink(id), embedAddress(id), asked].map(youtubeVideoId)).toEqual([id, id, id, id]);
  expect(isSiteImage(thumbnailAddress(id))).toBe(true);
  // The `&` is written as `%26`, so `list=b` stays part of the value of `v`.
  expect(new URL(watchLink('a&list=b')).searchParams.has('list')).toBe(false);
  // Escaped slashes keep the `..` from climbing out of `/vi/`.
  expect(new URL(thumbnailAddress('../../a')).pathname).toMatch(/^\/vi\//);
});

test('links end where the text goes on', () => {
  expect(linksIn('봐요 <https://a.example/x?y=1> 그리고\nhttp://b.example 끝')).toEqual([
    'https://a.example/x?y=1',
    'http://b.example',
  ]);
});
