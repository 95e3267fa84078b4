/*
 * Checks on short made-up lines, in seconds, how speech is cleaned, when a card shows the
 * transcript or its own lines, and when subtitles can replace a transcript.
 */
import { expect, test } from 'vitest';
import type { Recommendation } from '../../model/recommendation';
import { cleanTranscriptCues, fullSpanTranscript, recTranscriptCues } from './cue-data';

const line = (start: number, end: number, text = `${start}초`) => ({ start, end, text });

test('lines are cleaned for what is looked for, and stay hidden', () => {
  const words = [
    { start: 4, end: 5, text: '안녕', offset: 0 },
    { start: 5, end: 6, text: '하세요', offset: 3 },
  ];
  const worded = { ...line(4, 6, '안녕 하세요'), words, hidden: true };
  const typed = { ...line(7, 8, '[1단계]'), timing: 'manual-srt' as const };
  // Out of order on purpose, as the result must come by start. The line at 2 is only noise and the
  // one at 3 has no length, so three of five remain.
  const lines = [typed, worded, line(0, 2, '[박수] 하나 (간주)'), line(2, 3, '[음악]'), line(3, 3)];
  expect(cleanTranscriptCues(lines, 'talk')).toMatchObject([
    { text: '하나 (간주)' },
    { text: '안녕 하세요', hidden: true },
    { text: '[1단계]' },
  ]);
});

test('a card says what was recognised in it, or what the creator made of it', () => {
  const transcript = [line(0, 5), line(5, 10), line(10, 15)];
  const card = { start: 0, end: 10, cues: [line(0, 10, '카드')] } as Partial<Recommendation> as Recommendation;
  const texts = (changes: Partial<Recommendation>, speech = transcript) =>
    recTranscriptCues(speech, { ...card, ...changes }, 'talk').map(({ text }) => text);
  expect(texts({})).toEqual(['0초', '5초']);
  // Only the line from 0 to 5 overlaps now, and a single spoken line doesn't displace the card's
  // own.
  expect(texts({ end: 5 })).toEqual(['카드']);
  expect(texts({ _cuesEdited: true })).toEqual(['카드']);
  // An edited card that was emptied stays empty instead of falling back to the transcript.
  expect(texts({ _cuesEdited: true, cues: [] })).toEqual([]);
  expect(texts({ cues: [{ ...line(0, 10), standIn: true }] }, [])).toEqual([]);
});

// From 90 s on, the span must reach 35% of the source or 180 s, whichever is less: 35 for 100, 180
// for 1000.
test.each([
  [100, 34, false],
  [100, 35, true],
  [1000, 180, true],
  [80, 2, true],
])('subtitles for a source of %s s that span %s s stand in for its transcript: %s', (duration, span, stands) => {
  const cues = [line(0, 1), line(1, span)];
  expect(fullSpanTranscript(cues, duration)).toBe(stands ? cues : undefined);
  // One cue is too few, whatever the duration.
  expect(fullSpanTranscript(cues.slice(1), duration)).toBeUndefined();
});
