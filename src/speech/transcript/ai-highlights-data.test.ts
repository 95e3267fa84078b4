/*
 * Follows recognised speech through its stages: chunks become timed segments, and segments become
 * subtitle lines, sentences or candidate windows. At the end a model's reply is turned back into
 * candidates by their numbers. Expected times are in seconds of the source, so the offset of the
 * audio is already added.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { TranscriptSegment } from '../../model/transcript';
import {
  buildHighlightCandidates,
  normalizeTranscript,
  normalizeWordTranscript,
  parseHighlightSelection,
  type RecognitionChunk,
  sourceSentences,
  spreadEvenly,
  subtitleCues,
} from './ai-highlights-data';

// Without this the empty Intl of the sentence test would stay in place for the tests after it.
afterEach(() => vi.unstubAllGlobals());

const textsOf = (list: { text: string }[]) => list.map(({ text }) => text);

test('recognised words become groups in source time', () => {
  // The audio starts at 100 and the source ends at 125. The chunk at 25 therefore begins right at
  // the end and is dropped, as are the lone arrows and the start that is no number.
  const chunks: RecognitionChunk[] = [
    { timestamp: [2, 2], text: ' 오늘은' },
    { timestamp: [0, 1], text: '>> 정말?' },
    { timestamp: [1, 2], text: ' >> ' },
    { timestamp: [3, null], text: '여기까지' },
    { timestamp: [25, 26], text: '밖' },
    { timestamp: [Number.NaN, 4], text: '깨진' },
  ];
  // A word without length gets 0.02 seconds, and an open end becomes 125. The last word stands
  // alone because 125 − 102 exceeds the 6 seconds of a group.
  expect(normalizeWordTranscript(chunks, 125, 100)).toEqual([
    {
      start: 100,
      end: 101,
      text: '정말?',
      words: [{ start: 100, end: 101, text: '정말?', offset: 0 }],
      timing: 'word',
    },
    {
      start: 102,
      end: 102.02,
      text: '오늘은',
      words: [{ start: 102, end: 102.02, text: '오늘은', offset: 0 }],
      timing: 'word',
    },
    {
      start: 103,
      end: 125,
      text: '여기까지',
      words: [{ start: 103, end: 125, text: '여기까지', offset: 0 }],
      timing: 'word',
    },
  ]);
  expect(normalizeWordTranscript(undefined, 10)).toEqual([]);
});

test('a subtitle line holds 36 characters and 4 seconds, and its words know their place', () => {
  // The offsets of 0 are placeholders: grouping works them out again, giving 라마 the offset 4
  // behind "가나다 ".
  const words = ['>>가나다', '라마', '>>', 'x'.repeat(40), '끝', '늦은'].map((text, index) => ({
    start: index,
    end: index + 0.5,
    text,
    offset: 0,
  }));
  const cues = subtitleCues([{ start: 0, end: 6, text: '', words, timing: 'word' }]);
  expect(textsOf(cues)).toEqual(['가나다 라마', 'x'.repeat(40), '끝 늦은']);
  for (const cue of cues) {
    for (const { text, offset } of cue.words ?? []) expect(cue.text.startsWith(text, offset)).toBe(true);
  }
  // The third word ends 5 seconds after the first begins, so it opens a new line.
  const slow = [0, 2, 4].map(start => ({ start, end: start + 1, text: '말', offset: 0 }));
  expect(textsOf(subtitleCues([{ start: 0, end: 5, text: '말 말 말', words: slow }]))).toEqual(['말 말', '말']);
  const arrows = [{ start: 0, end: 1, text: '>>', offset: 0 }];
  // A segment with word times never falls back to its own text, even when stripping leaves no
  // words.
  expect(subtitleCues([{ start: 0, end: 1, text: '있던 글', words: arrows }])).toEqual([]);
});

test('lines without word times share the time of their segment', () => {
  const plain = (text: string): TranscriptSegment[] => [{ start: 10, end: 16, text }];
  // Six words with their spaces take 35 characters and a seventh would pass 36. The three lines
  // then share 6 seconds equally, however few words the last one has.
  const cues = subtitleCues(plain(Array(14).fill('abcde').join(' ')));
  expect(cues.map(({ start, end, text }) => [start, end, text.split(' ').length])).toEqual([
    [10, 12, 6],
    [12, 14, 6],
    [14, 16, 2],
  ]);
  expect(subtitleCues(plain('가'.repeat(80))).map(({ text }) => text.length)).toEqual([36, 36, 8]);
  // Each emoji takes two UTF-16 units but counts as one character, so none is cut in half.
  expect(textsOf(subtitleCues(plain('😀'.repeat(37))))).toEqual(['😀'.repeat(36), '😀']);
});

test('sentences are distinct, neither too short nor too long, with and without the segmenter of the browser', () => {
  // Holds a sentence that is too short, a repeated one, one of 301 characters with its full stop,
  // and a last one without an end mark.
  const text = `이 방법은 정말 간단해요. 짧아요. >> 그런데 왜 아무도 모를까요? 이 방법은 정말 간단해요. ${'아'.repeat(300)}. 마지막 문장에는 끝이 없어요`;
  const sentences = ['이 방법은 정말 간단해요.', '그런데 왜 아무도 모를까요?', '마지막 문장에는 끝이 없어요'];
  expect(sourceSentences(text)).toEqual(sentences);
  // An object without Segmenter forces the split by pattern.
  vi.stubGlobal('Intl', {});
  expect(sourceSentences(text)).toEqual(sentences);
  expect(sourceSentences('')).toEqual([]);
});

test('candidates cover a source from end to end, 24 at most', () => {
  const segments = Array.from({ length: 30 }, (_, index) => ({
    start: index * 30,
    end: index * 30 + 20,
    text: `${index}번째 이야기를 시작합니다`,
  }));
  const candidates = buildHighlightCandidates(segments, 900);
  expect(candidates.map(({ id }) => id)).toEqual(Array.from({ length: 24 }, (_, index) => index + 1));
  // The step is 29 / 23, about 1.26, so the third pick rounds 2.52 to 3 and skips entry 2.
  const indices = [0, 1, 3, 4, 5, 6, 8, 9, 10, 11, 13, 14, 15, 16, 18, 19, 20, 21, 23, 24, 25, 26, 28, 29];
  expect(candidates.map(({ text }) => Number.parseInt(text, 10))).toEqual(indices);
  // Fewer than 12 characters make no window.
  expect(buildHighlightCandidates([{ start: 0, end: 5, text: '짧은 말' }], 10)).toEqual([]);
});

test('a window ends with a segment, and takes no part of one that goes on', () => {
  const segments = [
    { start: 1, end: 6, text: '첫 번째 이야기입니다' },
    { start: 6, end: 11, text: '두 번째 이야기입니다' },
    { start: 10, end: 40, text: '긴 이야기입니다' },
  ];
  // The window opens 0.15 seconds before the first segment and may reach 12.85. The last segment
  // to end by then ends at 11, which becomes the end; the third starts at 10 but runs on to 40, so
  // it is left out.
  const [first] = buildHighlightCandidates(segments, 60, 12);
  expect(first).toEqual({
    id: 1,
    start: 0.85,
    end: 11,
    text: '첫 번째 이야기입니다 두 번째 이야기입니다',
    cues: segments.slice(0, 2),
  });
});

test('entries are taken at even distances', () => {
  const numbers = Array.from({ length: 25 }, (_, index) => index);
  // The step is 24 / 9, so the first and last entries are both kept.
  expect(spreadEvenly(numbers, 10)).toEqual([0, 3, 5, 8, 11, 13, 16, 19, 21, 24]);
  expect(spreadEvenly(numbers, 25)).toEqual(numbers);
});

test('phrases with times of their own become segments', () => {
  // With an offset of 2 the first phrase would start at −1 and is clamped to 0. Unlike a single
  // word, a phrase without length is dropped, not extended.
  const chunks: RecognitionChunk[] = [
    { timestamp: [4, null], text: '>> 셋' },
    { timestamp: [-3, 1], text: '하나' },
    { timestamp: [2, 2], text: '둘' },
  ];
  expect(normalizeTranscript(chunks, 9, 2)).toEqual([
    { start: 0, end: 3, text: '하나' },
    { start: 6, end: 9, text: '셋' },
  ]);
});

test('a reply names candidates by number, and only the last list counts', () => {
  const spans = [
    [0, 30],
    [10, 40],
    [50, 80],
    [90, 120],
  ];
  const candidates = spans.map(([start = 0, end = 0], index) => ({ id: index + 1, start, end, text: '', cues: [] }));
  const picked = (reply: string, count = 3) =>
    parseHighlightSelection(reply, candidates, count).map(({ start }) => start);
  // The list inside the think block is removed and the one with text is no list of integers. Of
  // the remaining one, 9 names nobody, the second 3 is a repeat, and 1 shares 20 of its 30 seconds
  // with 2, which was named earlier.
  expect(picked('<think>[4]</think> 먼저 [1, 2] 아니, [3, 9, 3, 2, 1, 4] ["끝"]')).toEqual([10, 50, 90]);
  // The model's order decides who gets the places; sorting by start comes afterwards.
  expect(picked('[4, 3]', 1)).toEqual([90]);
  // An empty list is still a readable answer, so it fails differently from a reply without any
  // list of integers.
  expect(() => picked('없어요 []')).toThrow('원본 대본과 일치하는');
  expect(() => picked('[1.5] <think>[1]</think>')).toThrow('AI 추천을 해석하지');
});
