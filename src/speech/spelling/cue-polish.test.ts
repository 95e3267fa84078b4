/*
 * Checks how subtitle cues are cleaned and mended, and what becomes of their word times when the
 * text changes. The helpers turn bare lines into one-second cues and keep only the resulting
 * texts.
 */
import { expect, test } from 'vitest';
import { applyPolishedCueText, polishContextualKoreanCues } from './cue-polish';

const cuesOf = (...texts: string[]) => texts.map((text, index) => ({ start: index, end: index + 1, text }));
const polish = (...texts: string[]) => polishContextualKoreanCues(cuesOf(...texts)).map(({ text }) => text);

test('notes of sounds disappear, and lines that hold nothing else', () => {
  expect(polish('[음악]', '♪ 있자 이거는 최애 예요', '')).toEqual(['이거는 최애예요']);
  expect(polish('[음악]', '♪♬')).toEqual(['', '']);
  expect(polish()).toEqual([]);
});

test('a word is mended only where its topic fits', () => {
  expect(polish('이건 발사예요')).toEqual(['이건 발사예요']);
  // "세럼" in the first cue switches on the skin-care fixes for all three lines.
  expect(polish('이 세럼과', '이건 발사예요', '접은자 콜라겐')).toEqual([
    '이 세럼과',
    '이건 괄사예요',
    '저분자 콜라겐',
  ]);
  // "냄새" in the last line enables these fixes; "양이 나요" changes only because the mended line before
  // it ends in "향기보다 은은한".
  expect(polish('꽃 키우기보다 은은한', '양이 나요', '더 좋은 양이 땀 냄새를 덮어요')).toEqual([
    '꽃향기보다 은은한',
    '향이 나요',
    '더 좋은 향이 땀 냄새를 덮어요',
  ]);
  expect(polish('이 파우치를 책상', '좋아해요')).toEqual(['이 파우치를 되게', '좋아해요']);
});

test('words keep their times as long as their number is the same', () => {
  const words = ['그', '세럼', '좋아요'].map((text, index) => ({ start: index, end: index + 1, text, offset: 0 }));
  const cue = { start: 0, end: 3, text: '그 세럼 좋아요', words, timing: 'word' as const };
  const changed = applyPolishedCueText(cue, ' 그 세럼이  좋아요 ');
  expect(changed.text).toBe('그 세럼이 좋아요');
  // Offsets are recounted in the new text: 0, then 0 + 1 + 1 = 2, then 2 + 3 + 1 = 6.
  expect(changed.words?.map(({ start, text, offset }) => [start, text, offset])).toEqual([
    [0, '그', 0],
    [1, '세럼이', 2],
    [2, '좋아요', 6],
  ]);
  expect(applyPolishedCueText(cue, '그 세럼 정말 좋아요')).toEqual({
    start: 0,
    end: 3,
    text: '그 세럼 정말 좋아요',
    timing: 'estimated',
  });
  // An unchanged text returns the same object, not a copy.
  expect(applyPolishedCueText(cue, '그 세럼 좋아요')).toBe(cue);
});
