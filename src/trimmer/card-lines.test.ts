/*
 * Pins down how cards get their lines and how those lines are offered, trimmed, cut and divided,
 * using small hand-made spans. Lines are derived from the source's cues and written back onto the
 * card, so a second derivation reads what the first one left. The span tests mostly sit close to a
 * threshold, where a small change in a tolerance flips the result. The last test chains its steps:
 * each retyped line is the input of the next.
 */
import { expect, test } from 'vitest';
import type { Recommendation } from '../model/recommendation';
import { testCard as card } from '../recommend/testing';
import { withTypedText } from '../speech/transcript/line-text';
import {
  adjacentCueForRec,
  type CardSource,
  cuesForRecommendation,
  formatRecSmallSummary,
  soundOfLine,
  splitCue,
  splitPosition,
  splitTime,
  trimOppositeEdgeForLimit,
} from './card-lines';

/**
 * Cleaned lines are cached by the identity of the `allCues` array, so a fresh array per case
 * starts uncached, and changing one in place after its first use would go unnoticed.
 */
const source = (allCues: CardSource['allCues'], more?: Partial<CardSource>): CardSource => ({
  allCues,
  recommendKind: 'talk',
  music: { targetDuration: 26, preRoll: 3, phraseStyle: 'killing', customPhrase: '' },
  ...more,
});

test('a card reads what is said in it, and says so when a text only stands in', () => {
  const short = { start: 11, end: 14, text: '양치를 먼저 해요' };
  const long = { start: 10, end: 14, text: '먼저 세수를 하고, 로션을 바르고, 3분을 기다려요' };
  const cases: [name: string, given: CardSource, card: Recommendation, lines: [number, number, string, true?][]][] = [
    [
      'one short line',
      source([short]),
      card(10, 20),
      [
        [11, 15, short.text],
        [15, 20, '(이어서 말하는 대사)', true],
      ],
    ],
    ['one short line in a short card', source([short]), card(10, 17.9), [[11, 14, short.text]]],
    [
      'one line of several phrases',
      source([long]),
      card(10, 20),
      [
        [10, 11.3, '먼저 세수를 하고'],
        [11.3, 12.7, '로션을 바르고'],
        [12.7, 14, '3분을 기다려요'],
      ],
    ],
    ['a song without lyrics', source([], { recommendKind: 'music' }), card(0, 20), [[0, 20, '🎵 킬링파트', true]]],
    [
      'nothing recognised',
      source([]),
      card(0, 20, { summary: '요약' }),
      [
        [0, 10, '요약', true],
        [10, 20, '추천 하이라이트 대사', true],
      ],
    ],
  ];
  for (const [name, given, subject, lines] of cases) {
    cuesForRecommendation(given, subject);
    // What was derived once doesn't count as speech the next time.
    const cues = cuesForRecommendation(given, subject);
    expect(
      cues.map(({ start, end, text, standIn }) => [start, end, text, ...(standIn ? [true] : [])]),
      name,
    ).toEqual(lines);
  }

  const edited = card(10, 20, { _cuesEdited: true, cues: [{ start: 10, end: 20, text: '내가 쓴 줄' }] });
  // `toBe` demands the very same array: an edited card is never derived again, even when the
  // source has matching speech.
  expect(cuesForRecommendation(source([short, long]), edited)).toBe(edited.cues);
  expect(formatRecSmallSummary(card(0, 9, { headline: '제목', showReinterpretation: false }))).toBe(
    '✏️ 제목 · 💬 하단 해설 꺼짐',
  );
});

test('the next line counts from where the card ends', () => {
  const subject = card(0, 20, { _cuesEdited: true, cues: [{ start: 15, end: 20, text: '끝줄' }] });
  const offer = (start: number, end: number) =>
    adjacentCueForRec(source([{ start, end, text: '다음 줄' }]), subject, subject.cues, 'next');
  // A following line may be far away, as there is no upper limit. The offer still starts at the
  // card's end, 20, so the silence up to 60 comes with it.
  expect(offer(60, 62)).toMatchObject({ partial: false, start: 20, end: 62 });
  expect(offer(19.7, 24)).toMatchObject({ start: 20, end: 24 });
  // The earliest start allowed is 0.35 before the card's end, 19.65, so 19.7 passes and 19.6
  // doesn't.
  expect(offer(19.6, 24)).toBeUndefined();

  // The kept part now ends at 18 while the card's last line runs to 20, so the cut-off rest is
  // offered before any new line.
  const cutOff = { ...subject, cuts: [{ start: 0, end: 18 }] };
  expect(adjacentCueForRec(source(subject.cues), cutOff, subject.cues, 'next')).toMatchObject({
    partial: true,
    start: 18,
    end: 20,
  });
});

test('a card that is too long gives way at the other end', () => {
  const segments = [
    { start: 0, end: 30 },
    { start: 40, end: 72 },
  ];
  // Adding at the end takes from the start: 62 seconds lose 2.2 off the first segment, and the
  // last one is untouched.
  expect(trimOppositeEdgeForLimit(segments, 'next')).toEqual({
    cuts: [{ start: 2.2, end: 30 }, segments[1]],
    start: 2.2,
    end: 72,
    trimmed: 2.2,
  });
  const tail = [
    { start: 0, end: 60 },
    { start: 70, end: 71 },
  ];
  expect(trimOppositeEdgeForLimit(tail, 'prev')).toMatchObject({ cuts: [{ start: 0, end: 59.8 }] });
  // A source that ends between two tenths.
  expect(trimOppositeEdgeForLimit([{ start: 5, end: 68.97 }], 'next')).toMatchObject({ start: 9.1, end: 68.97 });
});

test('with a line goes the pause beside it, never the voice of the next one', () => {
  const lines = [
    { start: 100, end: 105 },
    { start: 106, end: 112 },
    { start: 113, end: 119 },
  ] as const;
  const span = { start: 100, end: 120 };
  // With no line before it, the deleted line takes everything from the card's start, and its end
  // reaches to 0.12 before the next line, 106 - 0.12.
  expect(soundOfLine(lines[0], undefined, lines[1], span)).toEqual({ start: 100, end: 105.88 });
  // Between two neighbours, a pause longer than 0.6 seconds stays, so only the line itself goes.
  expect(soundOfLine(lines[1], lines[0], lines[2], span)).toEqual({ start: 106, end: 112 });
  expect(soundOfLine(lines[2], lines[1], undefined, span)).toEqual({ start: 112.15, end: 120 });
  // A start less than 0.25 from the card's edge snaps to it, so no sliver of 0.2 seconds is left.
  expect(soundOfLine({ start: 100.2, end: 104 }, { start: 100, end: 100.2 }, lines[1], span).start).toBe(100);
});

test('a line is divided between two words, at a time inside it', () => {
  // A caret at the very end would leave an empty half, so it's ignored. The middle is 5, no blank
  // follows it, and the one before it is at 4.
  expect(splitPosition('선크림을 발라주세요', 10)).toBe(4);
  expect(splitPosition('선크림을 발라주세요', 2)).toBe(2);
  // One letter of nine would be a share of 0.11, but shares are held between 0.2 and 0.8, hence
  // 12.
  expect(splitTime({ start: 10, end: 20 }, '아', '이렇게하면안돼요')).toBe(12);
  // Rounding to tenths would land on the line's end here, so the unrounded time is used instead.
  const time = splitTime({ start: 10, end: 10.2 }, '네', '네');
  expect([time > 10, time < 10.2]).toEqual([true, true]);
});

test('the halves of a line keep the times of their words, also of those that were rewritten', () => {
  const said = (start: number, text: string, offset: number) => ({ start, end: start + 0.5, text, offset });
  const words = [said(10, '김치를', 0), said(10.5, '먼저', 4), said(13, '볶아요', 7)];
  const line = { start: 10, end: 16, text: '김치를 먼저 볶아요', words, timing: 'word' } as const;
  // The tail's text begins at offset 7, after the blank, and its word offsets are counted anew
  // from there.
  const [head, tail] = splitCue(line, 6);
  expect(head).toMatchObject({ start: 10, end: 13, text: '김치를 먼저', words: words.slice(0, 2) });
  expect(tail).toMatchObject({ start: 13, end: 16, text: '볶아요', words: [said(13, '볶아요', 0)] });
  // Dividing inside a word shares out its time by letters: one of three stays in the head, so the
  // tail starts a third into the word.
  expect(splitCue(line, 8)[1]).toMatchObject({ text: '아요', words: [{ text: '아요', offset: 0, end: 13.5 }] });
  expect(splitCue(line, 8)[1].start).toBeCloseTo(13 + 0.5 / 3);

  const corrected = withTypedText(line, '감치를 먼저 볶아요');
  expect(corrected.words).toEqual([said(10, '감치를', 0), ...words.slice(1)]);
  const rewritten = withTypedText(corrected, '감자 김치를 먼저 볶아요');
  expect(rewritten).toMatchObject({ timing: 'manual-srt', asrWords: corrected.words });
  // The letters put the division at about 12.6. Of the heard words after the first, the one
  // starting at 13 is nearest, and the heard words are parted at that time too.
  expect(splitCue(rewritten, 9)).toMatchObject([{ end: 13 }, { start: 13, asrWords: words.slice(2) }]);
  expect(withTypedText(rewritten, line.text)).toMatchObject({ timing: 'word', words });
});
