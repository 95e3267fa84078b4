/*
 * Checks the fetch plan's seconds per original, the sentences that refuse a plan, and the file
 * names.
 */
import { expect, test } from 'vitest';
import { shortLink } from '../../bridge/video-links';
import { RANKING_MIN_MESSAGE } from '../model/summary-data';
import { rankingOf } from '../model/testing';
import { rankingFileName, rankingSourcePreparation } from './production-data';

const linked = { sourceId: '', duration: 0, end: 0, youtubeUrl: shortLink('aaaaaaaaaaa') };

test('missing originals share what is left of the budget, or keep the ranges of a fit', () => {
  // Two missing originals alone reach the cap of 10 seconds. A connected scene takes its share
  // first, which leaves each 7.7.
  expect(rankingSourcePreparation(rankingOf([linked, linked], { budget: 30 })).endLimit).toBe(10);
  expect(rankingSourcePreparation(rankingOf([{}, linked, linked], { budget: 30 })).endLimit).toBe(7.7);
  const autoFit = { applied: true, candidateCount: 2, minimum: 15, total: 40, excluded: 0 };
  const { pending } = rankingSourcePreparation(rankingOf([{}, { ...linked, start: 2, end: 20 }], { autoFit }));
  // The fitted range wins over the shared cap: 20 - 2 = 18 seconds.
  expect(pending).toMatchObject([{ rank: 2, start: 2, endLimit: 18 }]);
});

// `toThrow` matches part of a message, so the last sentence may go on after these words.
test.each([
  [[linked], RANKING_MIN_MESSAGE],
  [[{ label: '' }, linked], '1위 이름을 입력해주세요.'],
  [[{}, { ...linked, youtubeUrl: '링크 아님' }], '2위 영상 링크를 확인해주세요.'],
  [[{ end: 57 }, linked], '전체 길이 예산에 여유가 없어요.'],
])('what would stop production is said before anything is fetched: %#', (rows, sentence) => {
  expect(() => rankingSourcePreparation(rankingOf(rows))).toThrow(sentence);
});

// An old video extension goes whatever its case, the recorded type supplies the new one, and a
// blank subtitle falls back to the title.
test.each([
  ['Best: Top/10 *final*.MP4', 'video/mp4', 'Best_ Top_10 _final_.mp4'],
  [' ', 'video/webm', '첫째 줄.webm'],
])('the file of the subtitle "%s"', (subtitle, type, name) => {
  expect(rankingFileName(rankingOf([{}], { title: '첫째 줄', subtitle }), type)).toBe(name);
});
