/*
 * Checks which caption the stage draws at a moment, and where playing resumes among kept segments.
 * The caption cases share one transcript and one pair of cuts, and override project or editor
 * state to show when a spoken line may stand in.
 */
import { expect, test } from 'vitest';
import { clipTexts } from '../../timeline/trim-history';
import { testEditor } from '../testing';
import { stageView, startOfPlayback } from './stage-data';
import type { EditorState } from './state';

test('where a short has no subtitles, the stage shows what is said', () => {
  const editorTranscript = [
    { start: 2, end: 4, text: '>> 첫 줄' },
    { start: 6, end: 8, text: '둘째 줄' },
  ];
  const cuts = [
    { start: 0, end: 5 },
    { start: 7, end: 10 },
  ];
  const caption = (time: number, project: Partial<EditorState['p']> = {}, state: Partial<EditorState> = {}) =>
    stageView(testEditor({ cuts, ...project }, { editorTranscript, ...state }), time).caption;

  expect(caption(3)).toBe('첫 줄');
  // The second line covers 6.5, but that moment falls between the cuts ending at 5 and starting at
  // 7.
  expect(caption(6.5), 'cut out').toBe('');
  expect(caption(3, {}, { tab: 'caption' })).toBe('');
  expect(caption(3, { hideSubtitles: true })).toBe('');
  expect(caption(3, { autoSubtitles: true, subtitleCues: [{ start: 2, end: 4, text: '가림', hidden: true }] })).toBe(
    '',
  );
  expect(caption(3, { autoSubtitles: true, subtitleCues: [{ start: 2, end: 4, text: '자막' }] })).toBe('자막');
  expect(caption(3, { caption: '쓴 자막' })).toBe('쓴 자막');
  const lines = [{ start: 0, end: 1, text: '자막' }];
  expect(caption(3, { autoSubtitles: false, subtitleCues: lines }), 'turned off').toBe('');
  // Without cues, `false` doesn't count as turned off, so the transcript still fills in.
  expect(caption(3, { autoSubtitles: false }), 'none to turn off').toBe('첫 줄');
  expect(caption(3, { autoSubtitles: true, subtitleCues: lines }), 'taken out').toBe('');
  const later = { start: 5, cuts: undefined, autoSubtitles: true, subtitleCues: lines };
  expect(caption(3, later), 'outside').toBe('첫 줄');
  const trimBefore = { start: 5, end: 10, texts: clipTexts(testEditor().p) };
  // 3 now lies inside the range, yet `trimBefore` still starts at 5 and decides, so the transcript
  // line stays.
  expect(caption(3, { ...later, start: 2 }, { trimBefore }), 'just gained').toBe('첫 줄');
  const singleCuePlay = { key: 'a', start: 6, end: 7, text: '듣는 줄' };
  expect(caption(6.5, {}, { singleCuePlay, tab: 'caption' })).toBe('듣는 줄');
});

test('playing goes on in the kept time', () => {
  const cuts = [
    { start: 5, end: 8 },
    { start: 12, end: 15 },
  ];
  // 14.9 is past 15 − 0.15 = 14.85, so playing starts over at 5; 9 lies in the gap and jumps to
  // 12.
  for (const [time, start] of [
    [0, 5],
    [4.97, 5],
    [6, 6],
    [9, 12],
    [14.9, 5],
  ] as const) {
    expect(startOfPlayback(cuts, time), String(time)).toBe(start);
  }
});
