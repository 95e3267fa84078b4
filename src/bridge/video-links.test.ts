import { expect, test } from 'vitest';
import { linksIn, parseYoutube } from './video-links';

const id = 'dQw4w9-_gXc';

test.each([
  [`https://youtu.be/${id}?t=3`, id],
  [` http://m.youtube.com/watch?list=x&v=${id} `, id],
  [`https://WWW.YouTube.com/shorts/${id}`, id],
  [`https://music.youtube.com/live/${id}/`, id],
  [`https://youtu.be/${id.slice(1)}`, undefined],
  [`https://youtube.example.com/watch?v=${id}`, undefined],
  [`ftp://youtu.be/${id}`, undefined],
  [id, undefined],
])('the video of %s is %s', (text, video) => expect(parseYoutube(text)).toBe(video));

test('links end where the text goes on', () => {
  expect(linksIn('봐요 <https://a.example/x?y=1> 그리고\nhttp://b.example 끝')).toEqual([
    'https://a.example/x?y=1',
    'http://b.example',
  ]);
});
