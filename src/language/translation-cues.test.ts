/*
 * Checks the way from cues to sentences and back to timed pages. `translationCueGroups` joins
 * neighbouring cues, a translation is stored under the path of a sentence's first cue, and
 * `translatedDisplayCues` spreads it over the times of the cues. The table covers the joining
 * through `spans`; the tests after it cover the pages, mostly through `pagesOf`.
 */
import { expect, test } from 'vitest';
import type { SubtitleCue } from '../model/transcript';
import { cuePath, translatedDisplayCues, translationCueGroups } from './translation-cues';

/**
 * The default text has no sentence ending, so cues that use it are parted by something other than
 * their words.
 */
const cue = (start: number, end: number, text = 'and then', hidden?: boolean): SubtitleCue => ({
  start,
  end,
  text,
  ...(hidden && { hidden }),
});
const spans = (cues: SubtitleCue[], options = {}) =>
  translationCueGroups(cues, options).map(({ first, last }) => [first, last]);

// The numbers sit close to the limits. A gap of 1 s still joins cues and 1.2 s parts them; an
// overlap of 0.1 s is more than the 0.05 s allowed. Around the blank cue the gap is 1 s, so the
// blank itself does the parting. At the cut the gap is 0.8 s, but the edges at 4 and 4.5 lie in
// it.
test.each<[string, SubtitleCue[], number[][], object?]>([
  ['cues of one clause belong together', [cue(0, 1), cue(1.3, 2), cue(3, 4)], [[0, 2]]],
  [
    'a sentence ends at its full stop',
    [cue(0, 1, 'We left.”'), cue(1.3, 2)],
    [
      [0, 0],
      [1, 1],
    ],
  ],
  [
    'or at a Korean ending',
    [cue(0, 1, '좋았어요…'), cue(1.3, 2)],
    [
      [0, 0],
      [1, 1],
    ],
  ],
  [
    'a pause parts them',
    [cue(0, 1), cue(2.2, 3)],
    [
      [0, 0],
      [1, 1],
    ],
  ],
  [
    'and so does an overlap',
    [cue(0, 1), cue(0.9, 3)],
    [
      [0, 0],
      [1, 1],
    ],
  ],
  [
    'or another speaker',
    [{ ...cue(0, 1), source: 'commentary' }, cue(1, 2), cue(2, 3)],
    [
      [0, 0],
      [1, 2],
    ],
  ],
  [
    'or a blank cue',
    [cue(0, 1), cue(1, 2, ' '), cue(2, 3)],
    [
      [0, 0],
      [2, 2],
    ],
  ],
  ['what lies outside the range is left out', [cue(0, 1), cue(1, 2), cue(2, 3)], [[1, 1]], { start: 1, end: 2 }],
  [
    'no sentence gets longer than its limit',
    [cue(0, 6), cue(6, 12), cue(12, 18)],
    [
      [0, 1],
      [2, 2],
    ],
    { maxSeconds: 14 },
  ],
  [
    'no sentence goes on behind a cut',
    [cue(3, 3.85, 'we went to'), cue(4.65, 6, 'the market.')],
    [
      [0, 0],
      [1, 1],
    ],
    {
      cuts: [
        { start: 0, end: 4 },
        { start: 4.5, end: 10 },
      ],
    },
  ],
])('%s', (_, cues, expected, options) => {
  expect(spans(cues, options)).toEqual(expected);
});

/**
 * Stores the translation at cue 0 alone, so the cues passed in must form one sentence that starts
 * there.
 */
const pagesOf = (cues: SubtitleCue[], translation: string) =>
  translatedDisplayCues(cues, translationCueGroups(cues), { [cuePath(0)]: translation }).map(
    ({ start, end, text }) => [start, end, text] as const,
  );

test('a short translation stands over all cues of its sentence, a long one on pages that end where cues end', () => {
  const cues = [cue(0, 2), cue(2, 3), cue(3, 6)];
  expect(pagesOf(cues, '그리고 우리는 시장에 갔어요')).toEqual([[0, 6, '그리고 우리는 시장에 갔어요']]);

  // These 124 characters exceed the 76 of one Latin page, which makes two. The first ends at
  // character 62, halfway, so its aim is 3 s, exactly where the second cue ends.
  const long = `${'many words to read '.repeat(6)}and an end`;
  const [first, second, ...rest] = pagesOf(cues, long);
  expect(rest).toEqual([]);
  expect([first?.slice(0, 2), second?.slice(0, 2)]).toEqual([
    [0, 3],
    [3, 6],
  ]);
  expect(`${first?.[2]} ${second?.[2]}`).toBe(long);
});

test('a page never ends inside a Japanese word or before its particle', () => {
  // With 45 characters against 40 a page, this takes two pages. It has no punctuation, so a break
  // before hiragana is ruled out and the second page must open with kanji or katakana.
  const text = '東京のスーパーマーケットで新しいチョコレートを買いましたそして友達と一緒に公園で食べました';
  const pages = pagesOf([cue(0, 3), cue(3, 6)], text).map(([, , page]) => page);
  expect(pages.join('')).toBe(text);
  expect(pages).toHaveLength(2);
  expect(pages[1]).toMatch(/^[\p{Script=Han}\p{Script=Katakana}]/u);
});

test('what is hidden is a sentence of its own, and has no page', () => {
  const cues = [cue(0, 2), cue(2, 4, 'in between', true), cue(4.2, 6), cue(6, 7)];
  const groups = translationCueGroups(cues);
  // The hidden sentence gets a translation too, so its missing page is due to the hidden flag and
  // not to a missing text.
  const texts = Object.fromEntries(groups.map(({ first }) => [cuePath(first), `번역 ${first}`]));
  const pages = translatedDisplayCues(cues, groups, texts).map(({ start, end, text }) => [start, end, text]);
  expect(pages).toEqual([
    [0, 2, '번역 0'],
    [4.2, 7, '번역 2'],
  ]);
});
