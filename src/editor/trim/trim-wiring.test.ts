/*
 * Drives a mounted trimmer the way a user does, by clicking its data hooks and typing into its
 * fields, and checks what that leaves in the editor. One helper builds a fresh editor, adds the
 * session, card, copy and recommendation methods to it and mounts the trimmer in a host of its
 * own. A press then travels through the callbacks into the clip `editor.p`, the cards in
 * `waveRecommendations` and the undo history, which the tests compare before and after. State that
 * a test changes behind the trimmer's back has to be followed by a new mount or by `showCards`
 * where the controls depend on it.
 */
import { afterEach, expect, test } from 'vitest';
import type { SubtitleCue } from '../../model/transcript';
import { recommendFromTranscript } from '../../recommend/waveform-recommendations';
import { partOf } from '../../shared/html';
import { linesHeard } from '../../timeline/kept-time';
import { cardToClip, setCorrectedLines } from '../cards/apply-card';
import { recommendations } from '../cards/card-state';
import { linesOfSource } from '../cards/source-lines';
import type { Editable } from '../core/context';
import { clipTotals, keptTotalLabel } from '../core/main-button';
import { copyTargets } from '../headlines/copy-targets';
import { productTalk, testEditor } from '../testing';
import { manualRanges } from './manual-ranges';
import { trimSession } from './trim-session';
import { mountTrimmer } from './trim-wiring';

const transcript = productTalk(60);

afterEach(() => document.querySelector('main')?.remove());

/**
 * The default lets a clip or range without subtitles compare as an empty list.
 */
const clipTexts = (lines: SubtitleCue[] = []) => lines.map(({ text }) => text);

/** The trimmer in an editor of five minutes, with the cards that are found in them. */
function openTrimmer(project: Partial<Editable> = {}) {
  // The given project comes last in the spread, so an explicit `subtitleCues: undefined` also
  // replaces the two default lines.
  const editor = testEditor(
    { subtitleCues: transcript.slice(0, 2), autoSubtitles: true, ...project },
    { duration: 300, editorTranscript: transcript, waveRecommendations: recommendFromTranscript(transcript, 300) },
  );
  // Has to come before the mount, because many callbacks are taken from the editor at that moment.
  // `manualRanges` is left to the tests that collect ranges.
  Object.assign(editor, trimSession(editor), cardToClip(editor), copyTargets(editor), recommendations(editor));
  const host = document.body.appendChild(document.createElement('main'));
  mountTrimmer(editor, host);
  return {
    editor,
    host,
    // The hook may carry a value: `rec-preview="1"` becomes the selector `[data-rec-preview="1"]`.
    // It looks only inside this host, and a hook that matches nothing clicks nothing, so a
    // misspelt one shows up only in a later expectation.
    press: (hook: string) => host.querySelector<HTMLElement>(`[data-${hook}]`)?.click(),
    /** Types a text for a line of a card whose lines are unfolded. */
    type(line: string, text: string) {
      const field = partOf<HTMLTextAreaElement>(host, `[data-rec-cue-text="${line}"]`);
      field.value = text;
      // Setting `value` from code fires no event, so the trimmer hears of the text only by this
      // one.
      field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    },
    // Reads `editor.p` anew at each call and copies the texts out, so an earlier result does not
    // change with later edits. `lines` stays undefined where the clip has no list of subtitles.
    clip: () => ({ start: editor.p.start, end: editor.p.end, lines: editor.p.subtitleCues?.map(({ text }) => text) }),
  };
}

test('a card that is played in the trimmer becomes the clip, and one step of undo takes it back', () => {
  const { editor, press, clip } = openTrimmer();
  const before = clip();
  press('rec-preview="1"');
  const card = editor.waveRecommendations[1];
  const after = clip();
  expect(after).toMatchObject({ start: card?.start, end: card?.end });
  // Makes sure that the subtitles did change, since otherwise the undo below would prove nothing
  // about them.
  expect(after.lines?.[0]).not.toBe(before.lines?.[0]);
  expect(editor.startRangePreview).toHaveBeenCalledWith([expect.objectContaining({ index: 1, start: card?.start })]);

  press('trim="undo"');
  expect(clip()).toEqual(before);
  // Undo went through the button, redo goes straight to the method; both work on the same history.
  editor.restoreTrimEdit('redo');
  expect(clip()).toEqual(after);
});

test.each(['rec-preview="0"', 'rec-edit-subtitles="0"', 'trim="reset-range"'])(
  'what %s does to the subtitles is one step of undo, whether the range moves or not',
  hook => {
    const [card] = recommendFromTranscript(transcript, 300);
    // The first round starts from the default range. The second already has the range of the card,
    // so only the subtitles can differ and a step that depended on a moved range would not be
    // recorded.
    for (const range of [{}, { start: card?.start, end: card?.end }]) {
      const { editor, press, clip } = openTrimmer(range);
      press('rec-toggle-transcript="0"');
      // Taken after the card was unfolded. Unfolding must add no step of its own, as the history
      // is expected to hold exactly one.
      const before = clip();
      press(hook);
      expect(clip()).not.toEqual(before);
      expect(editor.history.past).toHaveLength(1);
      editor.restoreTrimEdit('undo');
      expect(clip()).toEqual(before);
    }
  },
);

test('a line that is corrected or hidden on a card leaves the clip as the creator has trimmed or joined it', () => {
  const [first, second] = recommendFromTranscript(transcript, 300);
  if (!first || !second) throw new Error('The talk gives no cards');
  const { start, end } = first;
  // `cuts` lists the parts that are kept, so these two leave out the second between start + 4 and
  // start + 5.
  const pauses = [
    { start, end: start + 4 },
    { start: start + 5, end },
  ];
  // Fifteen seconds of each card. The clip that uses them ends at second.start + 15 and has its
  // seam where the first part ends.
  const joined = [
    { start, end: start + 15 },
    { start: second.start, end: second.start + 15 },
  ];
  // Each clip differs from the plain range of its card in another way, and the edit is made on the
  // card with the given index.
  const clips: [name: string, card: number, clip: Partial<Editable>][] = [
    ['made shorter', 0, { start: start + 6, end: end - 6 }],
    ['made longer', 0, { start, end: end + 6 }],
    ['without its pauses', 0, { start, end, cuts: pauses, autoSilence: true }],
    ['joined', 1, { start, end: second.start + 15, cuts: joined, joinedAt: [start + 15] }],
  ];
  for (const [name, index, clip] of clips) {
    const { editor, host, press, type } = openTrimmer({
      ...clip,
      subtitleCues: transcript.slice(0, 20),
      headline: '내 제목',
    });
    press(`rec-toggle-transcript="${index}"`);
    // Holds the text before and after the correction, so that `others` leaves the edited line out
    // on both sides of the comparison.
    const said = [partOf<HTMLTextAreaElement>(host, `[data-rec-cue-text="${index}:1"]`).value, '고친 대사'];
    const others = () => editor.p.subtitleCues?.map(({ text }) => text).filter(text => !said.includes(text));
    const before = others();
    // The line is emptied before it is written again, and has to survive being empty for that
    // moment.
    for (const text of ['', '고친 대사']) type(`${index}:1`, text);
    press(`rec-cue-hide="${index}:1"`);
    expect(editor.p, name).toMatchObject({ ...clip, headline: '내 제목' });
    // Text and hidden mark must meet on the same cue: hiding the line may not bring its old text
    // back.
    expect(editor.p.subtitleCues, name).toContainEqual(expect.objectContaining({ text: '고친 대사', hidden: true }));
    expect(others(), name).toEqual(before);
    // `afterEach` removes a single `main`, so a loop that opens several editors clears its own.
    host.remove();
  }
});

// The collected ranges hold lines of their own: a correction on the card reaches them, a cut on
// the card does not.
test('a collected range has a line of its card as it is typed there, and keeps one that is cut out of the card', () => {
  const { editor, host, press, type } = openTrimmer();
  Object.assign(editor, manualRanges(editor));
  for (const index of [0, 1]) {
    press(`rec-preview="${index}"`);
    editor.addManualRange();
    // The list of collected ranges is handed over at the mount, so each added range needs a new
    // one.
    mountTrimmer(editor, host);
  }
  const [first = [], second] = editor.manualSelections.map(({ subtitleCues }) => clipTexts(subtitleCues));
  press('rec-toggle-transcript="0"');
  type('0:1', '고친 대사');
  press('rec-cue-del="0:2"');
  // The ranges are held both on the editor and in the project, and the two must not drift apart.
  for (const ranges of [editor.manualSelections, editor.p.manualSelections]) {
    const lines = ranges?.map(({ subtitleCues }) => clipTexts(subtitleCues));
    expect(lines).toEqual([first.with(1, '고친 대사'), second]);
  }
  // Each step belongs to the range that it was made in.
  for (const _ of editor.history.past) editor.restoreTrimEdit('undo');
  // Undoing the steps made in the first range must leave the lines of the second alone.
  expect(clipTexts(editor.manualSelections[1]?.subtitleCues)).toEqual(second);
});

test('a collected range keeps the title that was typed for it while its card is worked on', () => {
  const { editor, host, press } = openTrimmer();
  Object.assign(editor, manualRanges(editor));
  press('rec-preview="0"');
  editor.addManualRange();
  mountTrimmer(editor, host);
  // The collected range is the active target here, so the title goes to it and not to the card.
  editor.applyCopyPatchToActiveTarget({ headline: '구간 제목' });
  press('rec-toggle-transcript="0"');
  // A cut, an added line and the subtitle button each work on the card that the active range came
  // from. After each of them the range must still be active and keep its own title.
  for (const hook of ['rec-cue-del="0:2"', 'rec-add-cue="0"', 'rec-edit-subtitles="0"']) {
    press(hook);
    expect(editor).toMatchObject({ activeManualIndex: 0, p: { headline: '구간 제목' } });
  }
});

test('a collected range in which no speech was known shows the line that is typed on its card', () => {
  // The explicit undefined takes the default lines away. With the transcript and the cues of the
  // cards removed as well, no source of lines is left.
  const { editor, host, press, type } = openTrimmer({ subtitleCues: undefined, autoSubtitles: false });
  Object.assign(editor, manualRanges(editor), { editorTranscript: undefined });
  for (const card of editor.waveRecommendations) card.cues = [];
  for (const index of [0, 1]) {
    press(`rec-preview="${index}"`);
    editor.addManualRange();
    mountTrimmer(editor, host);
  }
  press('rec-toggle-transcript="0"');
  // The card has no cues, yet offers a field at index 0 to type into.
  type('0:0', '직접 쓴 대사');
  // Gives the texts for a range whose subtitles are on and its falsy flag for one where they are
  // off, hence the list and the `false` expected below.
  const shown = editor.manualSelections.map(range => range.autoSubtitles && clipTexts(range.subtitleCues));
  expect(shown).toEqual([['직접 쓴 대사'], false]);
});

test('a card that becomes the range again by one of its lines or its texts is one step of undo, also for cut-out pauses', () => {
  const [card] = recommendFromTranscript(transcript, 300);
  if (!card) throw new Error('The talk gives no card');
  const { start, end } = card;
  const pauses = [
    { start, end: start + 4 },
    { start: start + 5, end },
  ];
  // Retiming, splitting, adding a line and opening the texts: each makes the card the range again,
  // without the cuts or the shorter ends that the clip had.
  const hooks = ['rec-cue-time="0:1"', 'rec-cue-split="0:1"', 'rec-add-cue="0"', 'rec-toggle-copy="0"'];
  for (const clip of [
    { start, end, cuts: pauses, autoSilence: true },
    { start: start + 6, end: end - 6, cuts: undefined },
  ]) {
    for (const hook of hooks) {
      const { editor, host, press } = openTrimmer(clip);
      press('rec-toggle-transcript="0"');
      press(hook);
      expect(editor.p, hook).toMatchObject({ start, end, cuts: undefined });
      // A single undo has to bring back range and cuts together, so the hook may not record them
      // as separate steps.
      editor.restoreTrimEdit('undo');
      expect(editor.p, hook).toMatchObject(clip);
      host.remove();
    }
  }
});

test('a line that is corrected on a card makes it the range of a new project, but not of a planned clip', () => {
  const [card] = recommendFromTranscript(transcript, 300);
  const range = { start: 0, end: 10 };
  // With no status the correction moves the range to that of the card; with `waiting` the clip
  // stays at 0 to 10.
  for (const [status, expected] of [
    [undefined, { start: card?.start, end: card?.end }],
    ['waiting', range],
  ] as const) {
    const { editor, host, press, type } = openTrimmer({ ...range, status });
    press('rec-toggle-transcript="0"');
    type('0:1', '고친 대사');
    expect(editor.p).toMatchObject(expected);
    host.remove();
  }
});

test('the box for a clock between joined cards counts for the main button, and stays ticked', () => {
  const { editor, host, press } = openTrimmer();
  // Looked up at each call, because a new mount may have put another element in its place.
  const box = () => host.querySelector<HTMLInputElement>('[data-rec-between-clock]');
  const mountAgain = () => {
    editor.trimmer?.destroy();
    mountTrimmer(editor, host);
  };
  // Together they fit into one short.
  for (const card of editor.waveRecommendations) card.end = card.start + 10;
  // The cards were shortened after the first mount, so the trimmer is mounted again with their new
  // lengths.
  mountAgain();
  press('rec-select-all');
  // Taken before the box is ticked: three cards of 10 seconds make 30.
  const { checked } = clipTotals(editor);
  box()?.click();
  expect(checked).toMatchObject({ count: 3, seconds: 30 });
  // With the clock the total is 1.8 seconds above the 30 of the cards, for the two places between
  // three cards. The button label and the readout must show the same sum.
  expect(keptTotalLabel(clipTotals(editor))).toBe('선택 3개 · 총 31.8초');
  expect(host.querySelector('.trim-readout b')?.textContent).toBe('선택 3개 · 총 31.8초');
  mountAgain();
  // The tick has to come from the editor's state, as the element that was clicked went with the
  // former trimmer.
  expect(box()?.checked).toBe(true);
  box()?.click();
  expect(clipTotals(editor).checked).toEqual(checked);
});

test('a subtitle that was deleted at the edge of a card stays deleted when another card was chosen meanwhile', () => {
  const { editor, press, clip } = openTrimmer();
  press('rec-preview="0"');
  // Drops the first and the last line directly in the project, which tells the card nothing;
  // `keepCuesInCard` is what hands the shorter list to it.
  editor.p.subtitleCues = editor.p.subtitleCues?.slice(1, -1);
  editor.keepCuesInCard();
  const left = clip();
  press('rec-preview="1"');
  press('rec-preview="0"');
  // The lines at the edges still lie within the card's range, so filling the card up from the
  // transcript would bring them back.
  expect(clip()).toEqual(left);
});

test('a card has the subtitles that were recognised for the clip, also after a line was cut out of another card', () => {
  const [, second] = recommendFromTranscript(transcript, 300);
  // With the transcript and the cues of the cards emptied below, the subtitles of this long clip
  // are the only source of lines. Playing card 0 shortens the clip, so the lines beyond it must be
  // kept elsewhere.
  const { editor, press, clip } = openTrimmer({ end: 300, subtitleCues: transcript });
  editor.editorTranscript = undefined;
  for (const card of editor.waveRecommendations) card.cues = [];
  press('rec-preview="0"');
  press('rec-toggle-transcript="0"');
  press('rec-cue-del="0:1"');
  // Counts only lines that lie wholly inside the second card.
  const said = transcript.filter(line => second && line.start >= second.start && line.end <= second.end);
  // Other lines may stand beside these, so a line that reaches over the edge of the card does no
  // harm.
  const texts = expect.arrayContaining(said.map(({ text }) => text));
  expect(linesOfSource(editor).map(({ text }) => text)).toEqual(texts);
  press('rec-preview="1"');
  expect(clip()).toMatchObject({ start: second?.start, lines: texts });
});

test.each([
  ['one line', 1],
  ['all lines', 100],
])('%s deleted from a long clip stay deleted on the card that plays there, also after another card', (_name, count) => {
  const { editor, press } = openTrimmer({ end: 300, subtitleCues: transcript });
  editor.editorTranscript = undefined;
  for (const card of editor.waveRecommendations) card.cues = [];
  // The defaults only give `start` and `end` a number for the types; the found card overrides
  // them.
  const part = { start: 0, end: 0, ...recommendFromTranscript(transcript, 300)[1] };
  const said = linesHeard(transcript, [part]);
  // With a count above the number of lines heard there, the slice is empty: nothing may come back.
  const left = said.slice(count).map(({ text }) => text);
  const textsIn = (lines: SubtitleCue[] = []) => linesHeard(lines, [part]).map(({ text }) => text);
  setCorrectedLines(
    editor,
    transcript.filter(line => !said.slice(0, count).includes(line)),
  );
  // Another card is played and cut in between, which is when the deleted lines could be filled in
  // again from an older list.
  press('rec-preview="0"');
  press('rec-toggle-transcript="0"');
  press('rec-cue-del="0:1"');
  expect(textsIn(linesOfSource(editor))).toEqual(left);
  press('rec-preview="1"');
  expect(textsIn(editor.p.subtitleCues)).toEqual(left);
});

test('a corrected line holds wherever it is played, also beyond the card that the clip was made from', () => {
  const { editor, press } = openTrimmer();
  press('rec-preview="0"');
  // Five steps of a second carry the end past the card, so the clip has speech that does not
  // belong to it.
  for (let second = 0; second < 5; second += 1) press('trim-step="end:1"');
  const lines = editor.p.subtitleCues ?? [];
  // Changes the lines at even indexes only: index 0 becomes `고친 대사 0`, index 1 keeps its text.
  // Corrected and untouched lines must both come back, in their order.
  const corrected = lines.map((line, index) => ({ ...line, text: index % 2 ? line.text : `고친 대사 ${index}` }));
  setCorrectedLines(editor, corrected);
  const texts = corrected.map(({ text }) => text);
  press('rec-preview="1"');
  expect(linesOfSource(editor).map(({ text }) => text)).toEqual(expect.arrayContaining(texts));
  press('rec-preview="0"');
  // Playing the card again returns to its own end, so the same five steps are needed to hear the
  // same lines.
  for (let second = 0; second < 5; second += 1) press('trim-step="end:1"');
  expect(editor.p.subtitleCues?.map(({ text }) => text)).toEqual(texts);
});

test('a line that is corrected beside the clip holds on a card that was edited before', () => {
  const [card] = recommendFromTranscript(transcript, 300);
  if (!card) throw new Error('The talk gives no card');
  const { editor, press, type } = openTrimmer({ subtitleCues: linesHeard(transcript, [card]) });
  // Only the clip was listened to.
  editor.editorTranscript = undefined;
  for (const { cues } of editor.waveRecommendations) cues.length = 0;
  press('rec-preview="0"');
  press('rec-toggle-transcript="0"');
  type('0:1', '고친 대사');
  press('rec-preview="1"');
  // Card 1 plays now, but none of its lines are known. The list still holds those of card 0, which
  // lie beside the clip.
  const [first, ...others] = editor.p.subtitleCues ?? [];
  if (!first) throw new Error('The clip has forgotten its lines');
  // Corrects the first line from outside the card, while the second already has a correction that
  // was typed on it.
  setCorrectedLines(editor, [{ ...first, text: '곁에서 고친 대사' }, ...others]);
  press('rec-preview="0"');
  expect(clipTexts(editor.p.subtitleCues)).toEqual(['곁에서 고친 대사', ...clipTexts(others)]);
  // Guards the comparison above: the earlier correction has to be among the expected lines.
  expect(clipTexts(others)).toContain('고친 대사');
});

test.each(['whole', 'shortened'])(
  'a line that is added to a %s card leaves the one before it, and is played',
  state => {
    const { editor, host, press, type } = openTrimmer();
    press('rec-preview="0"');
    press('rec-toggle-transcript="0"');
    // Counts the fields of card 0 at the moment of the call, so `count() - 1` is the index of its
    // last line, also just after one was added.
    const count = () => host.querySelectorAll('[data-rec-cue-text^="0:"]').length;
    // Cutting the last line first gives a card that ends earlier, and new lines must follow that
    // end.
    if (state === 'shortened') press(`rec-cue-del="0:${count() - 1}"`);
    const before = clipTexts(editor.p.subtitleCues);
    const added = ['새로 쓴 줄', '한 줄 더'];
    for (const text of added) {
      press('rec-add-cue="0"');
      type(`0:${count() - 1}`, text);
    }
    const { subtitleCues = [], end } = editor.p;
    expect(clipTexts(subtitleCues)).toEqual([...before, ...added]);
    const [spoken, first, second] = subtitleCues.slice(-3);
    // The three last lines join without gap or overlap: the spoken one ends where the first added
    // begins, that one where the second begins, and the last ends with the clip.
    expect([spoken?.end, first?.end, second?.end]).toEqual([first?.start, second?.start, end]);
  },
);

test('where only the clip was listened to, a reset range has its subtitles again', () => {
  const { editor, press } = openTrimmer({ start: 40, end: 95, subtitleCues: transcript.slice(8, 20) });
  editor.editorTranscript = undefined;
  // Filters by the clip itself, so lines that are still listed but lie in a cut are not counted.
  const played = () => clipTexts(linesHeard(editor.p.subtitleCues ?? [], [editor.p]));
  press('trim="reset-range"');
  const before = played();
  press('rec-toggle-transcript="0"');
  press('rec-cue-del="0:1"');
  expect(played()).toHaveLength(before.length - 1);
  // The second reset has to bring back the line that was cut, though the clip was the only place
  // that knew it.
  press('trim="reset-range"');
  expect(played()).toEqual(before);
});

test('the card that becomes the range by a reset forgets its changes, and the others keep theirs', () => {
  const { editor, press, type, clip } = openTrimmer();
  // Both cards get a corrected line and a title of their own, so the reset of one can be told from
  // the other.
  for (const index of [0, 1]) {
    press(`rec-toggle-transcript="${index}"`);
    type(`${index}:1`, '고친 대사');
    editor.selectCopyTarget(`rec:${index}`);
    editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' });
  }
  press('rec-preview="0"');
  // Moves the end off the card, so that the reset also has a range to bring back.
  press('trim-step="end:1"');
  press('trim="reset-range"');
  const [first, second] = editor.waveRecommendations;
  expect(clip().lines).not.toContain('고친 대사');
  expect(first?.headline).not.toBe('직접 쓴 제목');
  expect(second?.headline).toBe('직접 쓴 제목');
  press('rec-preview="1"');
  expect(clip().lines).toContain('고친 대사');
});

test.each(['rec-cue-hide="0:0"', 'rec-cue-del="0:0"'])(
  'captions that come late show on a card on which only a text that stood in for them was changed by "%s"',
  hook => {
    const { editor, press, clip } = openTrimmer({ subtitleCues: undefined });
    editor.editorTranscript = undefined;
    for (const card of editor.waveRecommendations) card.cues = [];
    editor.showCards();
    press('rec-toggle-transcript="0"');
    press(hook);
    // A clip without a list and one with an empty list count alike here.
    expect(clip().lines ?? []).toEqual([]);
    editor.takeVideoCaptions({ videoId: 'v', language: 'korean', segments: transcript });
    // Worked out from the clip as it stands after the press, so a part that was cut is left out of
    // the expected lines too.
    const said = clipTexts(linesHeard(transcript, [editor.p]));
    expect(clip().lines).toEqual(said);
    press('rec-preview="1"');
    press('rec-preview="0"');
    expect(clip().lines).toEqual(said);
  },
);

test('a part that was cut out of a card before its captions came is brought back with them by one step of undo', () => {
  const { editor, press, clip } = openTrimmer({ subtitleCues: undefined, autoSubtitles: undefined });
  editor.editorTranscript = undefined;
  for (const card of editor.waveRecommendations) card.cues = [];
  editor.showCards();
  press('rec-preview="0"');
  // Taken before the cut, which may move the edges of the clip.
  const { start, end } = clip();
  press('rec-toggle-transcript="0"');
  press('rec-cue-del="0:0"');
  editor.takeVideoCaptions({ videoId: 'v', language: 'korean', segments: transcript });
  // This step was recorded when no captions were known. Taking it back must restore the part
  // without also returning to a clip that has no lines.
  editor.restoreTrimEdit('undo');
  const whole = { start, end, lines: clipTexts(linesHeard(transcript, [{ start, end }])) };
  expect(clip()).toEqual(whole);
  // The project began with this flag unset, so undo may not put back the value from before the
  // captions.
  expect(editor.p.autoSubtitles).toBe(true);
  press('rec-preview="1"');
  press('rec-preview="0"');
  expect(clip()).toEqual(whole);
});

test('what was typed in a part that was cut since comes back with it', () => {
  const { editor, press, type } = openTrimmer();
  press('rec-preview="0"');
  press('rec-toggle-transcript="0"');
  press('rec-cue-del="0:2"');
  // Typed after the cut, so the restore cannot simply put back the lines as they were when the
  // part was cut out.
  type('0:1', '고친 대사');
  press('rec-restore-cut="0:0"');
  expect(clipTexts(editor.p.subtitleCues)).toContain('고친 대사');
});

test('a card that is extended by a line of the card beside it has it as it was corrected there, and so has that one', () => {
  const { editor, press, type } = openTrimmer();
  const [first, second] = editor.waveRecommendations;
  Object.assign(first ?? {}, { start: 10, end: 40 });
  Object.assign(second ?? {}, { start: 40, end: 70 });
  editor.showCards();
  for (const index of [0, 1]) press(`rec-toggle-transcript="${index}"`);
  // The card runs from 10 to 40, so its lines begin at 10, 15, 20, 25, 30 and 35. Index 5 is the
  // last, the one that the second card gains when it is extended backwards.
  type('0:5', '고친 대사');
  press('rec-extend-cue="1:prev"');
  for (const card of [first, second]) expect(clipTexts(card?.cues)).toContain('고친 대사');
});

test('overlapping cards of an earlier release keep their own lines when another line is typed', () => {
  const { editor, press, type } = openTrimmer();
  // A given text replaces only the line that begins at 35, which lies in the overlap from 30 to
  // 40. The two cards so start with different texts for the same line.
  const linesOf = (start: number, end: number, text = '') =>
    linesHeard(transcript, [{ start, end }]).map(line => (line.start === 35 && text ? { ...line, text } : line));
  const [first, second] = editor.waveRecommendations;
  Object.assign(first ?? {}, { start: 10, end: 40, cues: linesOf(10, 40), _cuesEdited: true });
  Object.assign(second ?? {}, { start: 30, end: 60, cues: linesOf(30, 60, '예전에 고친 대사'), _cuesEdited: true });
  editor.showCards();
  press('rec-toggle-transcript="0"');
  // This line begins at 10, outside the overlap, so the typing gives no reason to even out the
  // texts at 35.
  type('0:0', '고친 대사');
  expect(clipTexts(first?.cues)).toContain('고친 대사');
  expect(clipTexts(second?.cues)).toContain('예전에 고친 대사');
});

test('a card that is extended has a line as it was corrected in the clip beside it, also after another card was edited', () => {
  const { editor, press } = openTrimmer();
  const [, second] = editor.waveRecommendations;
  const start = second?.start ?? 0;
  // The last line that is over when the card begins, with 0.1 seconds of tolerance.
  const before = transcript.findLast(line => line.end <= start + 0.1);
  if (!before) throw new Error('The second card begins the source.');
  Object.assign(editor.p, { start: before.start - 12, end: start, cuts: undefined });
  // The lines are copied, so the clip does not share its cues with the transcript.
  editor.p.subtitleCues = linesHeard(transcript, [editor.p]).map(line => ({ ...line }));
  const corrected = editor.p.subtitleCues.map(line =>
    line.start === before.start ? { ...line, text: '고친 대사' } : line,
  );
  setCorrectedLines(editor, corrected);
  press('rec-toggle-transcript="1"');
  // An edit of the card comes between the correction and the extension, so the corrected text must
  // outlast it.
  press('rec-add-cue="1"');
  press('rec-extend-cue="1:prev"');
  expect(clipTexts(second?.cues)).toContain('고친 대사');
});

test.each(['rec-extend-cue="0:next"', 'trim-step="end:1"'])(
  'a card that ends a moment inside the next line gains that line by "%s"',
  hook => {
    const { editor, press, clip } = openTrimmer();
    // Nobody pauses.
    editor.editorTranscript = transcript.map(line => ({ ...line, end: line.start + 5 }));
    Object.assign(editor.waveRecommendations[0] ?? {}, { start: 10, end: 40.1 });
    press('rec-toggle-transcript="0"');
    press('rec-preview="0"');
    editor.showCards();
    press(hook);
    expect(clip().lines).toEqual(clipTexts(transcript.slice(2, 9)));
  },
);

test('a part that is restored on a card brings its line back, and takes none that the card has gained since', () => {
  const { editor, press, type, clip } = openTrimmer();
  // Nobody pauses, and the card ends a moment inside the next line.
  editor.editorTranscript = transcript.map(line => ({ ...line, end: line.start + 5 }));
  Object.assign(editor.waveRecommendations[0] ?? {}, { start: 10, end: 40.1 });
  press('rec-toggle-transcript="0"');
  press('rec-preview="0"');
  editor.showCards();
  press('rec-extend-cue="0:next"');
  press('rec-cue-del="0:6"');
  type('0:1', '고친 대사');
  press('rec-restore-cut="0:0"');
  // All seven lines, with the text that was typed at index 1 after the cut.
  const whole = clipTexts(transcript.slice(2, 9)).with(1, '고친 대사');
  expect(clip().lines).toEqual(whole);

  press('rec-cue-del="0:2"');
  for (let second = 0; second < 6; second += 1) press('trim-step="end:1"');
  editor.restoreTrimEdit('undo');
  editor.showCards();
  press('rec-restore-cut="0:0"');
  expect(clip().lines).toEqual([...whole, ...clipTexts(transcript.slice(9, 10))]);
});
