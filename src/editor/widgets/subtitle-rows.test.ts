/*
 * Checks the way of subtitle lines between a project's cues, the dialog's rows and plain or SRT
 * text, and the correction of single cues. Cues count seconds in the source, rows count from the
 * clip's start, so with a clip from 10 a cue at 12 is a row at 2. The cases fix what survives a
 * correction, such as word times, the recognised original and parts outside the clip, and which
 * sentence refuses a wrong input. Projects are built by `clip`, rows by `row`, and the expected
 * results are written out in full where identity matters.
 */
import { expect, test } from 'vitest';
import type { Project } from '../../model/project';
import type { SubtitleCue } from '../../model/transcript';
import { editSubtitleCue } from '../subtitles/cue-edit';
import {
  applySubtitleRows,
  parseSrt,
  rowsToDialogueText,
  rowsToSrt,
  srtTime,
  subtitleRows,
  validateSubtitleRows,
} from './subtitle-rows';

const clip = (start: number, end: number, subtitleCues: SubtitleCue[]): Project => ({
  id: 'p1',
  kind: 'file',
  title: '시험 영상',
  createdAt: 0,
  updatedAt: 0,
  start,
  end,
  caption: '',
  style: 'layout-dark',
  ratio: '9:16',
  fit: 'cover',
  autoSubtitles: true,
  subtitleCues,
});

/**
 * A cue with a time for each word. `offset` is where the word begins in the text: 날씨 stands behind
 * two letters and a space, so at 3.
 */
const weather: SubtitleCue = {
  start: 12,
  end: 14,
  text: '오늘 날씨',
  timing: 'word',
  words: [
    { start: 12, end: 12.8, text: '오늘', offset: 0 },
    { start: 13, end: 14, text: '날씨', offset: 3 },
  ],
};

test('times are written in thousandths, with as many hours as there are', () => {
  // 3723.4567 seconds are 1 hour, 2 minutes and 3.4567 seconds, rounded up to 457 thousandths.
  // Negative times become zero, and the hours grow past two digits.
  expect([3723.4567, -1, 360_000].map(srtTime)).toEqual(['01:02:03,457', '00:00:00,000', '100:00:00,000']);
});

test('rows are the part of the cues that the clip plays; unchanged they give the same cues back', () => {
  const cues = [
    { start: 8, end: 12, text: '처음' },
    // Ends where the clip begins, but for the rounding of a sum.
    { start: 9, end: 10 + 1e-9, text: '그 전' },
    { start: 19.5, end: 21, text: '끝', hidden: true },
    { start: 20, end: 22, text: '그 뒤' },
  ];
  const project = clip(10, 20, cues);
  const rows = subtitleRows(project);
  // The cue from 8 to 12 is cut to the clip and gives 0 to 2. The one that reaches only a
  // billionth of a second into it gives no row.
  expect(rows).toEqual([
    { start: 0, end: 2, text: '처음' },
    { start: 9.5, end: 10, text: '끝', hidden: true },
  ]);
  const applied = applySubtitleRows(project, rows);
  // The first cue starts at 8 again, not at the clip's 10: an untouched row must not shorten its
  // cue. Cues without a row stay as well.
  expect(applied.subtitleCues).toEqual(cues);
  expect(applied).not.toHaveProperty('asrSubtitleCues');
});

test('a corrected line keeps its words as long as there are as many of them', () => {
  const project = clip(10, 20, [weather]);
  // The row runs from 2 to 4, which is exactly the cue's 12 to 14, unless a test moves the start.
  const corrected = (text: string, start = 2) => applySubtitleRows(project, [{ start, end: 4, text }]);

  const sameWords = corrected('오늘 날씨가');
  expect(sameWords.subtitleCues).toMatchObject([
    { text: '오늘 날씨가', originalText: '오늘 날씨', correctionSource: 'manual-srt', timing: 'word' },
  ]);
  // Two words before and after, so each new word takes the time of the one in its place.
  expect(sameWords.subtitleCues?.[0]?.words).toEqual([
    weather.words?.[0],
    { start: 13, end: 14, text: '날씨가', offset: 3 },
  ]);
  expect(sameWords.asrSubtitleCues).toEqual([weather]);

  const [rewritten] = corrected('오늘은 날씨가 좋다').subtitleCues ?? [];
  // Three words can't be matched to two times. The old words move to `asrWords`, and the line
  // keeps only its own start and end.
  expect(rewritten).toMatchObject({ asrWords: weather.words, timing: 'manual-srt', originalText: '오늘 날씨' });
  expect(rewritten).not.toHaveProperty('words');

  // A start moved by a hundredth of a second is enough to drop the word times, even with the same
  // text.
  const [moved] = corrected('오늘 날씨', 2.01).subtitleCues ?? [];
  expect(moved).toMatchObject({ start: 12.01, originalText: '', timing: 'manual-srt' });
  expect(moved).not.toHaveProperty('words');
});

test('hiding a line leaves its words alone, and an older copy of the recognised cues stays', () => {
  // Even an empty list counts as a copy that is there, so it isn't overwritten with the present
  // cues.
  const project = { ...clip(10, 20, [weather]), asrSubtitleCues: [] };
  const hidden = applySubtitleRows(project, [{ start: 2, end: 4, text: weather.text, hidden: true }]);
  expect(hidden.subtitleCues).toEqual([{ ...weather, hidden: true }]);
  expect(hidden.asrSubtitleCues).toEqual([]);
  // Showing the line again removes `hidden` altogether, so the cue equals the first one.
  expect(applySubtitleRows(hidden, [{ start: 2, end: 4, text: weather.text }]).subtitleCues).toEqual([weather]);
});

test('two voices at the same time keep a line each', () => {
  const cues = [
    { start: 11, end: 12, text: '하나' },
    { start: 11, end: 12, text: '둘' },
  ];
  const project = clip(10, 20, cues);
  // Start and end are the same for both cues, so a match by time alone would mix up their texts.
  expect(applySubtitleRows(project, subtitleRows(project)).subtitleCues).toEqual(cues);
});

/**
 * Takes strings too, because the dialog passes what stands in its fields.
 */
const row = (start: number | string, end: number | string, text = '대사') => ({ start, end, text });

// The overlap and the end behind the clip are each off by only 0.002 seconds and still refused.
// Sentences count rows from 1, and an overlap is blamed on the later row.
test.each([
  ['no start', [row(' ', 1)], '1번 시작·끝 시간을 입력해주세요.'],
  ['no length', [row('1', '1')], '1번 시작·끝 시간을 구간 안에서 겹치지 않게 입력해주세요.'],
  ['an overlap', [row(0, 2), row(1.998, 3)], '2번 시작·끝 시간을 구간 안에서 겹치지 않게 입력해주세요.'],
  ['an end behind the clip', [row(0, 10.002)], '1번 시작·끝 시간을 구간 안에서 겹치지 않게 입력해주세요.'],
  ['no text', [row(0, 1, ' \r\n')], '1번 대사를 1~2,000자로 입력해주세요.'],
  ['no rows', [], '수정할 대사를 확인해주세요.'],
])('rows are refused with %s', (_, rows, message) => {
  expect(() => validateSubtitleRows(rows, 10)).toThrow(message);
});

test('recognised lines may overlap until one of them is moved', () => {
  const before = [row(0, 2.02), row(2, 4)].map(known => ({
    ...known,
    start: Number(known.start),
    end: Number(known.end),
  }));
  // Row 1 ends 0.02 seconds after row 2 begins, which passes because both still have their
  // recognised times. The text may change, and is trimmed.
  expect(validateSubtitleRows([row('0', '2.02', ' 고침 '), row('2', '4')], 4, before)).toEqual([
    row(0, 2.02, '고침'),
    row(2, 4),
  ]);
  // Moving either row ends the exception, even where the move makes the overlap no larger, as with
  // the end at 3.9.
  expect(() => validateSubtitleRows([row(0, 2.02), row(2, 3.9)], 4, before)).toThrow('2번');
  expect(() => validateSubtitleRows([row(0, 2.05), row(2, 4)], 4, before)).toThrow('2번');
});

test('lines leave as text and come back from it', () => {
  const rows = [row(0, 1.5, '안녕'), row(1.5, 3, '반가워요')].map(known => ({
    ...known,
    start: Number(known.start),
    end: Number(known.end),
  }));
  expect(rowsToDialogueText(rows)).toBe('안녕 반가워요');
  expect(rowsToDialogueText(rows, { timed: true })).toBe(
    '00:00:00.000 → 00:00:01.500\n안녕\n\n00:00:01.500 → 00:00:03.000\n반가워요',
  );
  // A byte order mark, Windows line ends and a blank line at the end must not matter. The last row
  // ends exactly at the length of 3, which is still inside.
  expect(parseSrt(`\uFEFF${rowsToSrt(rows).replaceAll('\n', '\r\n')}\r\n`, 3)).toEqual(rows);
});

// The first file has a colon where the thousandths need a comma. In the second, a line with just a
// space still separates the blocks, and block 2 begins before block 1 ends.
test.each([
  ['1\n00:00:01:000 --> 00:00:02,500\n안녕', '1번 자막의 번호와 시간 형식을 확인해주세요.'],
  [
    '1\n00:00:01,000 --> 00:00:02,000\n안녕\n \n2\n00:00:00,500 --> 00:00:03,000\n또',
    '2번 자막 시간을 선택 구간 안에서 겹치지 않게 입력해주세요.',
  ],
  ['1\n00:00:01,000 --> 00:00:02,500', '1번 대사를 1~2,000자로 입력해주세요.'],
  ['', '시간과 대사가 있는 SRT를 입력해주세요.'],
])('a wrong subtitle file is refused: %j', (srt, message) => {
  expect(() => parseSrt(srt, 5)).toThrow(message);
});

test('a corrected word keeps its time, and drops what translated the old line', () => {
  const project = clip(10, 20, [{ ...weather, text: '오늘, 날씨', translationKo: '번역', translationKoVersion: 2 }]);
  // The word is trimmed and the line is put together from the words, so the comma that only the
  // line had is gone. 오늘은 is one letter longer, which moves the next offset from 3 to 4.
  const { subtitleCues } = editSubtitleCue(project, 0, { wordIndex: 0, wordText: ' 오늘은 ' });
  expect(subtitleCues).toEqual([
    {
      ...weather,
      text: '오늘은 날씨',
      words: [
        { start: 12, end: 12.8, text: '오늘은', offset: 0 },
        { start: 13, end: 14, text: '날씨', offset: 4 },
      ],
      spellingCorrected: true,
      translationKo: '',
      translationKoVersion: 0,
    },
  ]);
  expect(project.subtitleCues?.[0]?.text).toBe('오늘, 날씨');
});

// The cue has times for its words, so a new text for the whole line is refused. An empty text gets
// the sentence about its length instead, so that check comes first.
test.each([
  [1, { text: '글' }, '수정할 자막을 찾지 못했어요.'],
  [0, { wordIndex: 2, wordText: '글' }, '수정할 단어를 찾지 못했어요.'],
  [0, { wordIndex: 0, wordText: ' ' }, '교정할 단어를 1~80자로 입력해주세요.'],
  [0, { text: '' }, '원문 자막을 1~2,000자로 입력해주세요.'],
  [0, { text: '글' }, '단어 시간표 자막은 아래 단어별 입력란에서 수정해주세요.'],
])('cue %i refuses %j', (index, correction, message) => {
  expect(() => editSubtitleCue(clip(10, 20, [weather]), index, correction)).toThrow(message);
});
