/*
 * Pins down how pasted text and exported files become a list of videos. A table of small inputs
 * checks titles, repeats and ignored rows together, and two further tests cover the limits and the
 * file encodings.
 */
import { expect, test } from 'vitest';
import { defaultVideoTitle, shortLink, watchLink } from '../../bridge/video-links';
import { videoId } from '../testing';
import { parseSourceText, readLinkFile } from './link-list';

const [a, b, c] = [videoId(1), videoId(2), videoId(3)];

// Each row gives a name, the input, the expected title by video id, and the counts of repeats and
// ignored rows, which are 0 when left out. An empty title stands for the default one.
test.each<[string, string, Record<string, string>, duplicates?: number, ignored?: number]>([
  ['an export without titles', `\uFEFFVideo ID,Time\r\n${a},2025\r\n\r\n${b},2026\r\n`, { [a]: '', [b]: '' }],
  ['semicolons', `제목;Video_URL\n 바다 ;${watchLink(a)}\n산`, { [a]: '바다' }, 0, 1],
  ['a tab before all else', `${a}\t하나, 둘; 셋`, { [a]: '하나, 둘; 셋' }],
  ['quotes', `${a},"한,\n""줄"""끝\n${b},12" 화면`, { [a]: '한,\n"줄"끝', [b]: '12" 화면' }],
  ['two lists in a row', `url,title\n${a},하나\nname,link\n둘,${b}`, { [a]: '하나', [b]: '둘' }],
  ['links in a text', `보세요 (${shortLink(a)}) ${watchLink(b)}\n${watchLink(a)}`, { [a]: '', [b]: '' }, 1],
  ['a long row without a link', `${a},1,2,3`, {}, 0, 1],
  [
    'a video titled like a header',
    `Video ID,Title\n${a},Link\n${b},URL\n${c},끝`,
    { [a]: 'Link', [b]: 'URL', [c]: '끝' },
  ],
  ['the same without a header', `${a},Link\n${b},끝`, { [a]: 'Link', [b]: '끝' }],
  ['a header that begins like an id', `video_title,url\n바다,${watchLink(a)}`, { [a]: '바다' }],
])('reads %s', (_, text, titles, duplicates = 0, ignored = 0) => {
  const items = Object.entries(titles).map(([id, title]) => ({ id, title: title || defaultVideoTitle(id) }));
  expect(parseSourceText(text)).toEqual({ items, duplicates, ignored });
});

test('a list is read whole or not at all', () => {
  // Video a is videoId(1) and so already among these 10,000. Adding it again is a repeat and stays
  // within the limit, while videoId(10_000) is a new 10,001st video and fails.
  const ids = Array.from({ length: 10_000 }, (_, index) => videoId(index)).join('\n');
  expect(parseSourceText(`${ids}\n${a}`).items).toHaveLength(10_000);
  expect(() => parseSourceText(`${ids}\n${videoId(10_000)}`)).toThrow('한 번에 최대 10,000개');
  expect(() => parseSourceText(`${a},"열린`)).toThrow('CSV 따옴표가 닫히지 않았어요.');
});

test('a file is read in its encoding, or refused', async () => {
  // Builds UTF-16 content, one 16-bit unit for each letter.
  const wide = (text: string) => Uint16Array.from(text, letter => letter.charCodeAt(0));
  const read = (content: BlobPart, name = 'LIST.CSV') => readLinkFile(new File([content], name));
  expect((await read(wide(`\uFEFF${a},바다`))).items).toEqual([{ id: a, title: '바다' }]);
  // The decomposed letters of the title must come out composed.
  expect((await read(`\uFEFF${a},바다`.normalize('NFD'))).items).toEqual([{ id: a, title: '바다' }]);
  // Without the mark at its start the same UTF-16 content is decoded as UTF-8. Zero bytes then
  // stand between the letters, and no id is found.
  await expect(read(wide(a))).rejects.toThrow('찾지 못했어요');
  await expect(read(a, 'list.zip')).rejects.toThrow('압축을 푼');
  // One byte over the limit.
  await expect(read(new Uint8Array(5 * 1024 ** 2 + 1))).rejects.toThrow('5MB 이하');
});
