/*
 * Checks the list of spoken lines on two levels. The first tests mount the widget alone with
 * stubbed callbacks and look at pages, marks and text correction. The later ones put the list into
 * a test editor, press the tools of a line, and compare the clip's range, kept segments and
 * subtitles afterwards. These share one `speech` of six lines, whose texts carry their start times
 * because rows are found by that text. Many of them go on to restore or undo, so that a change has
 * to be reversible as well as right.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { KeptSegment } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { cardToClip } from '../cards/apply-card';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { testEditor } from '../testing';
import {
  mountTranscriptTrimmer,
  type TranscriptTrimmerOptions,
  transcriptBoundary,
} from '../widgets/transcript-trimmer';
import { transcriptLines } from './transcript-lines';
import { transcriptList } from './transcript-session';
import { trimSession } from './trim-session';

/**
 * The default text is the start time, as in "12초". Tests recognise lines by it, both in the rows
 * and among the subtitles.
 */
const line = (start: number, end: number, text = `${start}초`) => ({ start, end, text });
/**
 * Builds values for `cuts`, which holds the segments that are kept, not those that were removed:
 * [10, 14], [15, 20] leaves out 14–15.
 */
const spans = (...times: [number, number][]): KeptSegment[] => times.map(([start, end]) => ({ start, end }));

test.each([
  { from: [10, 40], at: [5, 8], key: 'start', to: [5, 40] },
  { from: [10, 40], at: [50, 53], key: 'start', to: [50, 80] },
  { from: [10, 40], at: [39.95, 42], key: 'start', to: [39.95, 69.95] },
  { from: [10, 40], at: [78, 80], key: 'end', to: [50, 80] },
  { from: [10, 40], at: [97, 103], key: 'end', to: [70, 100] },
] as const)('$from that begins or ends at $at becomes $to', ({ from, at, key, to }) => {
  const moved = transcriptBoundary({ start: from[0], end: from[1] }, line(at[0], at[1]), key, 100);
  expect([moved.start, moved.end]).toEqual([expect.closeTo(to[0]), expect.closeTo(to[1])]);
});

/**
 * Mounts the widget without an editor. The host has to be in the document, since a later test asks
 * which element has the focus.
 */
function list(options: Partial<TranscriptTrimmerOptions> = {}) {
  const host = document.createElement('div');
  document.body.append(host);
  const view = mountTranscriptTrimmer(host, { onSeek: vi.fn(), onBoundary: vi.fn(), ...options });
  // Clicks the first button whose text matches. Without a match nothing happens, so a wrong name
  // shows only in the expectations that follow.
  const press = (name: string | RegExp) => {
    const buttons = [...host.querySelectorAll('button')];
    buttons.find(({ textContent }) => textContent?.match(name))?.click();
  };
  const marked = (mark: string) => [...host.querySelectorAll<HTMLElement>(`.${mark}`)].map(row => row.dataset.line);
  return { host, view, press, marked };
}

test('long lists have pages, and begin at the selection', () => {
  const cues = Array.from({ length: 200 }, (_, index) => line(index, index + 1));
  const { host, press } = list({ cues, range: { start: 90, end: 95 } });
  expect(host.textContent).toContain('81–160 / 200구간');
  press('다음 자막');
  expect(host.textContent).toContain('161–200 / 200구간');
  press('선택 구간만');
  expect(host.querySelectorAll('.line')).toHaveLength(5);
  host.remove();
});

// How much of a line is kept decides, not the bare seconds. Of 2–2.06 the segment up to 2.05 keeps
// 0.05 seconds, nearly the whole line, and it counts as kept. Of 8–9 the segment up to 8.1 keeps
// 0.1 seconds, a tenth of it, and it counts as cut out.
test('lines say whether they are kept, cut out, spoken now or playing', () => {
  const cues = [line(0, 2), line(2, 2.06), line(3, 5), line(6, 8), line(8, 9)];
  const cuts = spans([0, 2.05], [6, 8.1]);
  const { host, view, marked } = list({ cues, cuts, range: { start: 0, end: 8.1 }, onPlayCueLine: vi.fn() });
  expect([marked('is-kept'), marked('is-cut')]).toEqual([
    ['0', '1', '3'],
    ['2', '4'],
  ]);
  // The line at 3.5 is one that was cut out: being current doesn't depend on being kept.
  view.setCurrentTime(3.5);
  view.setPlayingCueKey('tr:3');
  expect([marked('is-current'), host.querySelector('.is-playing')?.textContent]).toEqual([['2'], '■ 정지']);
  view.destroy();
  expect(host.childElementCount).toBe(0);
});

test('a text is corrected in its place, and a stored text is never markup', async () => {
  const onEditCueText = vi.fn();
  const { host, press } = list({ cues: [line(0, 2, '<b>하나</b>')], range: { start: 0, end: 9 }, onEditCueText });
  expect(host.querySelector('.line-text b')).toBeNull();
  press('✏️ 자막 수정');
  // Applying an unchanged text must not reach the callback, or a mere look into the field would
  // become an edit.
  press('✓ 수정 적용');
  expect(onEditCueText).not.toHaveBeenCalled();
  press('✏️ 자막 수정');
  const field = host.querySelector('textarea');
  expect(document.activeElement).toBe(field);
  await userEvent.fill(field ?? host, ' 둘 ');
  press('✓ 수정 적용');
  expect(onEditCueText).toHaveBeenCalledWith(expect.objectContaining({ start: 0 }), '둘', 0);
  host.remove();
});

// What the list does to the clip

const speech = [line(10, 11.6), line(12, 14), line(15, 20), line(20.2, 39), line(300, 325), line(330, 340)];

function listing(project: Partial<Editable> = {}, state: Partial<EditorState> = {}) {
  const editor = testEditor(
    { start: 10, end: 40, autoSubtitles: true, ...project },
    { duration: 600, editorTranscript: speech, ...state },
  );
  // The real trim session, card and list functions are put over the stubs of the test editor, so a
  // press runs through the same path as in the editor, with its history.
  Object.assign(editor, trimSession(editor), cardToClip(editor), transcriptList(editor));
  const host = document.createElement('div');
  // The list looks for its host by this class and quietly shows nothing without it, so the host
  // must be in place before the first `showTranscript`.
  host.className = 'trim-transcript';
  editor.find('.editor-controls')?.append(host);
  vi.mocked(editor.renderControls).mockImplementation(() => editor.showTranscript());
  editor.showTranscript();
  // Looks for the row at each press, because a change mounts the list anew and old rows are gone.
  // The first row that contains the text wins, so a corrected text has to keep its number to be
  // found again.
  const press = (start: number, tool: string) => {
    const row = [...host.querySelectorAll('.line')].find(({ textContent }) => textContent?.includes(`${start}초`));
    row?.querySelector<HTMLElement>(`[data-line-tool="${tool}"]`)?.click();
  };
  return { editor, press };
}

/**
 * The third value is undefined when the clip is one uncut piece, which is how the tests tell that
 * segments have grown together.
 */
const clipOf = ({ p: { start, end, cuts } }: EditorState) => [start, end, cuts?.map(cut => [cut.start, cut.end])];
const textsOf = ({ p }: EditorState) => p.subtitleCues?.map(({ text }) => text);

// The pause before the line is 0.4 seconds, short enough to share: 0.15 of it goes too, so the cut
// begins at 11.85, which ends up as 11.9. The pause behind lasts a whole second and stays, so the
// cut ends at 14. On the way back the remaining 0.1 seconds before the line return with it, and no
// gap is left.
test('a line is cut out with its sound, comes back whole, and both can be undone', () => {
  const { editor, press } = listing();
  press(12, 'cut');
  expect(clipOf(editor)).toEqual([
    10,
    40,
    [
      [10, 11.9],
      [14, 40],
    ],
  ]);
  expect(textsOf(editor)).toEqual(['10초', '15초', '20.2초']);
  expect(editor.toast).toHaveBeenCalledWith('대사와 해당 구간·목소리(2.1초)를 함께 잘라냈어요.');
  press(12, 'restore');
  expect(clipOf(editor)).toEqual([10, 40, undefined]);
  expect(textsOf(editor)).toEqual(['10초', '12초', '15초', '20.2초']);
  editor.restoreTrimEdit('undo');
  expect(clipOf(editor)[2]).toHaveLength(2);
  editor.restoreTrimEdit('undo');
  expect(clipOf(editor)).toEqual([10, 40, undefined]);
});

// The parts last 4 and 18.8 seconds, and the total is 0.9 more than these 22.8. Restoring the line
// closes the gap, and 29.0 is just 10–39. The next cut takes 12.1–14.2 and gives 26.9 without any
// extra: a new cut doesn't make the clip a joined one again, only undo does.
test('a joined short tells its clock in the list, and has none any more once its parts have grown together', () => {
  const cuts = spans([10, 14], [20.2, 39]);
  const editorTranscript = [line(10, 12), line(12.2, 14), line(14.4, 20), line(20.2, 39)];
  const project = { end: 39, cuts, joinedAt: [14], clockMode: 'between' as const };
  const { editor, press } = listing(project, { editorTranscript });
  const told = () => editor.find('.trim-transcript b')?.textContent;
  expect(told()).toBe('총 23.7초');
  press(14.4, 'restore');
  expect(told()).toBe('총 29.0초');
  press(12.2, 'cut');
  expect(told()).toBe('총 26.9초');
  editor.restoreTrimEdit('undo');
  editor.restoreTrimEdit('undo');
  expect(editor.p).toMatchObject({ cuts, joinedAt: [14] });
});

// Pauses around a restored line come back only up to the nearest line that stays out. For 14.6–18
// these are the lines that end at 14.5 and begin at 18.1, so exactly 14.5–18.1 returns.
test('a line comes back alone: a short one beside it stays out', () => {
  const editorTranscript = [line(10, 14), line(14.1, 14.5), line(14.6, 18), line(18.1, 18.5), line(18.6, 39)];
  const { editor, press } = listing({}, { editorTranscript });
  for (const start of [14.1, 18.1, 14.6]) press(start, 'cut');
  expect(textsOf(editor)).toEqual(['10초', '18.6초']);
  press(14.6, 'restore');
  expect(textsOf(editor)).toEqual(['10초', '14.6초', '18.6초']);
  expect(clipOf(editor)[2]).toEqual([
    [10, 14.1],
    [14.5, 18.1],
    [18.6, 40],
  ]);
  for (const start of [14.1, 18.1]) press(start, 'restore');
  expect(clipOf(editor)).toEqual([10, 40, undefined]);
});

test('pauses that were cut out stay out when a line becomes the new start', () => {
  const { editor, press } = listing({ cuts: spans([10, 14], [15, 20], [20.2, 40]), autoSilence: true });
  press(12, 'start');
  expect(clipOf(editor)).toEqual([
    12,
    40,
    [
      [12, 14],
      [15, 20],
      [20.2, 40],
    ],
  ]);
});

test('a line that goes on behind a cut is cut out on both sides of it', () => {
  const { editor, press } = listing({ cuts: spans([10, 16], [18, 40]) });
  press(15, 'cut');
  expect(clipOf(editor)).toEqual([
    10,
    40,
    [
      [10, 15],
      [20.1, 40],
    ],
  ]);
  expect(textsOf(editor)).toEqual(['10초', '12초', '20.2초']);
});

test('where only the clip was listened to, lines that were cut out are still there', () => {
  // On the picture a line stands longer than it is spoken.
  const subtitleCues = speech
    .slice(0, 4)
    .map(cue => ({ ...cue, words: [{ ...cue, end: cue.end - 1, offset: 0 }], timing: 'word' as const }));
  const { editor, press } = listing({ subtitleCues }, { editorTranscript: undefined });
  press(15, 'cut');
  expect(clipOf(editor)[2]).toHaveLength(2);
  press(15, 'restore');
  expect(clipOf(editor)).toEqual([10, 40, undefined]);

  // The subtitles of the clip now hold two lines while the list still has four. With no transcript
  // of the source, the lines that were cut out have to be remembered apart from the subtitles, or
  // they could not be restored.
  press(12, 'cut');
  press(10, 'cut');
  expect(textsOf(editor)).toEqual(['15초', '20.2초']);
  expect(transcriptLines(editor).map(({ text }) => text)).toEqual(['10초', '12초', '15초', '20.2초']);
  // Nothing is left of the pauses between them.
  expect(clipOf(editor)).toEqual([15, 40, undefined]);

  // Moving the edge by hand instead of by a line's tool has to bring the subtitles back as well.
  editor.beginTrimEdit();
  editor.rangeCallbacks.onChange({ start: 9, end: 40 }, 9);
  editor.finishTrimEdit();
  expect(textsOf(editor)).toEqual(['10초', '12초', '15초', '20.2초']);
});

/**
 * It reaches over 315 seconds but keeps only 30 + 25 = 55, and this kept time is what the limit of
 * 60 applies to.
 */
const combined = { end: 325, cuts: spans([10, 40], [300, 325]) };

test.each([
  {
    name: 'the start moves',
    press: [12, 'start'],
    clip: [
      12,
      325,
      [
        [12, 40],
        [300, 325],
      ],
    ],
  },
  { name: 'the end moves', press: [20.2, 'end'], clip: [10, 39, undefined] },
  {
    name: 'the clip would be too long',
    press: [330, 'end'],
    clip: [
      10,
      325,
      [
        [10, 40],
        [300, 325],
      ],
    ],
  },
] as const)('in a clip of two parts, $name', ({ press: [start, tool], clip }) => {
  const { editor, press } = listing(combined);
  press(start, tool);
  expect(clipOf(editor)).toEqual(clip);
});

// The clip keeps 5 + 19.8 + 35 = 59.8 seconds, and the line with the short pause behind it would
// add 5.2. The length is checked before the undo step begins, so a refusal leaves no entry in the
// history.
test('a line that would make the clip too long stays out', () => {
  const { editor, press } = listing({ end: 325, cuts: spans([10, 15], [20.2, 40], [290, 325]) });
  press(15, 'restore');
  expect(clipOf(editor)[2]).toHaveLength(3);
  expect(editor.toast).toHaveBeenCalledWith(expect.stringContaining('최대 60초'));
  expect(editor.history.past).toEqual([]);
});

test('a corrected line comes back corrected, with what stands in its brackets', () => {
  const { editor, press } = listing();
  press(12, 'correct');
  const field = editor.find<HTMLTextAreaElement>('.line-correction textarea');
  if (field) field.value = '[2단계] 12초';
  press(12, 'apply');
  press(12, 'cut');
  press(12, 'restore');
  // Moving the start to 15 and back to 10 drops the corrected line from the clip a second time,
  // now by its edge rather than by a cut.
  press(15, 'start');
  press(10, 'start');
  expect(clipOf(editor)).toEqual([10, 40, undefined]);
  expect(textsOf(editor)).toEqual(['10초', '[2단계] 12초', '15초', '20.2초']);
});

test.each(['hide', 'cut'])('a caption that was typed in place of the subtitles outlives the tool "%s"', tool => {
  const { editor, press } = listing({ caption: '고정 자막', autoSubtitles: false, subtitleCues: speech.slice(0, 4) });
  press(12, tool);
  // Cutting changes the clip within a nested trim step, which must still count as a single undo.
  expect(editor.history.past).toHaveLength(1);
  expect(editor.p.autoSubtitles).toBe(false);
});

// The third line has to join the subtitles even while they are off, so that they are complete if
// they are shown later.
test('subtitles that are turned off reach as far as the clip, and stay off', () => {
  const { editor, press } = listing({ end: 15, autoSubtitles: false, subtitleCues: speech.slice(0, 2) });
  press(15, 'end');
  expect([textsOf(editor), editor.p.autoSubtitles]).toEqual([['10초', '12초', '15초'], false]);
});

test('corrections stay when the clip changes, and in its card', () => {
  const card = {
    start: 10,
    end: 40,
    label: '추천 1',
    headline: '',
    cues: speech.slice(0, 4),
  } as Partial<Recommendation>;
  const { editor, press } = listing({}, { waveRecommendations: [card as Recommendation] });
  press(15, 'hide');
  press(10, 'correct');
  const field = editor.find<HTMLTextAreaElement>('.line-correction textarea');
  if (field) field.value = '고친 10초';
  press(10, 'apply');
  press(12, 'cut');
  expect(textsOf(editor)).toEqual(['고친 10초', '15초', '20.2초']);
  expect(editor.p.subtitleCues?.[1]?.hidden).toBe(true);
  expect(card.cues?.map(({ text }) => text)).toEqual(['고친 10초', '15초', '20.2초']);

  press(12, 'restore');
  expect(textsOf(editor)).toEqual(['고친 10초', '12초', '15초', '20.2초']);
  // Choosing the card puts its own lines into the clip. Nothing changes only if the card has
  // followed each edit, including the restored line and the hidden one.
  editor.find('[data-line-tool="card"]')?.click();
  expect(textsOf(editor)).toEqual(['고친 10초', '12초', '15초', '20.2초']);
  expect(editor.p.subtitleCues?.[2]?.hidden).toBe(true);
});

// Times come from the transcript and the text from the subtitle: the first cue lasts until 12 on
// the picture, but is listed as 10–11.6 with its own wording. The line at 15–20 is listed too,
// although the clip ends at 15.
test('subtitles that were closed over a pause are listed as they are spoken', () => {
  const subtitleCues = [
    { ...line(10, 12, '하나'), words: [] },
    { ...line(12, 15), timing: 'tts-sentence' as const },
  ];
  const { editor } = listing({ end: 15, subtitleCues });
  expect(transcriptLines(editor).slice(0, 3)).toMatchObject([
    { start: 10, end: 11.6, text: '하나' },
    { start: 12, end: 14 },
    { start: 15, end: 20 },
  ]);
});
