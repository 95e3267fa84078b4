import { afterEach, expect, test, vi } from 'vitest';
import { recommendFromTranscript } from '../../recommend/waveform-recommendations';
import { partOf } from '../../shared/html';
import { keptSegments } from '../../timeline/kept-time';
import { cardToClip } from '../cards/apply-card';
import { recommendations } from '../cards/card-state';
import { trimmerCues } from '../cards/lines-made';
import type { Editable } from '../core/context';
import { clipTotals, keptTotalLabel } from '../core/main-button';
import { copyTargets } from '../headlines/copy-targets';
import { productTalk, testEditor } from '../testing';
import { trimSession } from './trim-session';
import { mountTrimmer } from './trim-wiring';

const transcript = productTalk(60);

afterEach(() => document.querySelector('main')?.remove());

/** The trimmer in an editor of five minutes, with the cards that are found in them. */
function openTrimmer(project: Partial<Editable> = {}) {
  const editor = testEditor(
    { subtitleCues: transcript.slice(0, 2), autoSubtitles: true, ...project },
    { duration: 300, editorTranscript: transcript, waveRecommendations: recommendFromTranscript(transcript, 300) },
  );
  Object.assign(editor, trimSession(editor), cardToClip(editor), copyTargets(editor), recommendations(editor));
  const host = document.body.appendChild(document.createElement('main'));
  mountTrimmer(editor, host);
  return {
    editor,
    host,
    press: (hook: string) => host.querySelector<HTMLElement>(`[data-${hook}]`)?.click(),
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
  expect(after.lines?.[0]).not.toBe(before.lines?.[0]);
  expect(editor.startRangePreview).toHaveBeenCalledWith([expect.objectContaining({ index: 1, start: card?.start })]);

  press('trim="undo"');
  expect(clip()).toEqual(before);
  editor.restoreTrimEdit('redo');
  expect(clip()).toEqual(after);
});

test.each(['rec-preview="0"', 'rec-edit-subtitles="0"', 'trim="reset-range"'])(
  'what %s does to the subtitles is one step of undo, whether the range moves or not',
  hook => {
    const [card] = recommendFromTranscript(transcript, 300);
    for (const range of [{}, { start: card?.start, end: card?.end }]) {
      const { editor, press, clip } = openTrimmer(range);
      press('rec-toggle-transcript="0"');
      const before = clip();
      press(hook);
      expect(clip()).not.toEqual(before);
      expect(editor.history.past).toHaveLength(1);
      editor.restoreTrimEdit('undo');
      expect(clip()).toEqual(before);
    }
  },
);

test('a line that is corrected, hidden, gone to or divided on a card leaves the clip as the creator has trimmed or joined it', () => {
  const [first, second] = recommendFromTranscript(transcript, 300);
  if (!first || !second) throw new Error('The talk gives no cards');
  const { start, end } = first;
  const pauses = [
    { start, end: start + 4 },
    { start: start + 5, end },
  ];
  const joined = [
    { start, end: start + 15 },
    { start: second.start, end: second.start + 15 },
  ];
  const clips: [name: string, card: number, clip: Partial<Editable>][] = [
    ['made shorter', 0, { start: start + 6, end: end - 6 }],
    ['made longer', 0, { start, end: end + 6 }],
    ['without its pauses', 0, { start, end, cuts: pauses, autoSilence: true }],
    ['joined', 1, { start, end: second.start + 15, cuts: joined, joinedAt: [start + 15] }],
  ];
  for (const [name, index, clip] of clips) {
    const { editor, host, press } = openTrimmer({
      ...clip,
      subtitleCues: transcript.slice(0, 20),
      headline: '내 제목',
    });
    press(`rec-toggle-transcript="${index}"`);
    const field = partOf<HTMLTextAreaElement>(host, `[data-rec-cue-text="${index}:1"]`);
    const said = [field.value, '고친 대사', '고친', '대사'];
    const others = () => editor.p.subtitleCues?.map(({ text }) => text).filter(text => !said.includes(text));
    const before = others();
    for (const text of ['', '고친 대사']) {
      field.value = text;
      field.dispatchEvent(new InputEvent('input', { bubbles: true }));
    }
    press(`rec-cue-hide="${index}:1"`);
    expect(editor.p, name).toMatchObject({ ...clip, headline: '내 제목' });
    expect(editor.p.subtitleCues, name).toContainEqual(expect.objectContaining({ text: '고친 대사', hidden: true }));
    expect(others(), name).toEqual(before);

    press(`rec-cue-time="${index}:1"`);
    const [time = 0] = vi.mocked(editor.seekStage).mock.lastCall ?? [];
    expect(keptSegments(editor.p).some(part => time >= part.start && time < part.end)).toBe(true);
    press(`rec-cue-split="${index}:1"`);
    expect(editor.p, name).toMatchObject(clip);
    expect(editor.p.subtitleCues, name).toContainEqual(expect.objectContaining({ text: '대사', hidden: true }));
    expect(others(), name).toEqual(before);
    host.remove();
  }
});

test('a line that is deleted or added on a card that was made shorter brings nothing back at its other end', () => {
  const [card] = recommendFromTranscript(transcript, 300);
  if (!card) throw new Error('The talk gives no card');
  const range = { start: card.start + 6, end: card.end - 6 };
  const { editor, press } = openTrimmer(range);
  press('rec-toggle-transcript="0"');
  press('rec-cue-del="0:3"');
  expect(editor.p).toMatchObject(range);
  expect(editor.p.cuts).toHaveLength(2);
  press('rec-extend-cue="0:next"');
  expect(editor.p.start).toBe(range.start);
  expect(editor.p.end).toBeGreaterThan(range.end);
  editor.restoreTrimEdit('undo');
  editor.restoreTrimEdit('undo');
  expect(editor.p).toMatchObject({ ...range, cuts: undefined });
});

test('the box for a clock between joined cards counts for the main button, and stays ticked', () => {
  const { editor, host, press } = openTrimmer();
  const box = () => host.querySelector<HTMLInputElement>('[data-rec-between-clock]');
  const mountAgain = () => {
    editor.trimmer?.destroy();
    mountTrimmer(editor, host);
  };
  // Together they fit into one short.
  for (const card of editor.waveRecommendations) card.end = card.start + 10;
  mountAgain();
  press('rec-select-all');
  const { checked } = clipTotals(editor);
  box()?.click();
  expect(checked).toMatchObject({ count: 3, seconds: 30 });
  expect(keptTotalLabel(clipTotals(editor))).toBe('선택 3개 · 총 31.8초');
  expect(host.querySelector('.trim-readout b')?.textContent).toBe('선택 3개 · 총 31.8초');
  mountAgain();
  expect(box()?.checked).toBe(true);
  box()?.click();
  expect(clipTotals(editor).checked).toEqual(checked);
});

test('a subtitle that was deleted at the edge of a card stays deleted when another card was chosen meanwhile', () => {
  const { editor, press, clip } = openTrimmer();
  press('rec-preview="0"');
  editor.p.subtitleCues = editor.p.subtitleCues?.slice(1, -1);
  editor.keepCuesInCard();
  const left = clip();
  press('rec-preview="1"');
  press('rec-preview="0"');
  expect(clip()).toEqual(left);
});

test('a card has the subtitles that were recognised for the clip, also after a line was cut out of another card', () => {
  const [, second] = recommendFromTranscript(transcript, 300);
  const { editor, press, clip } = openTrimmer({ end: 300, subtitleCues: transcript });
  editor.editorTranscript = undefined;
  for (const card of editor.waveRecommendations) card.cues = [];
  press('rec-preview="0"');
  press('rec-toggle-transcript="0"');
  press('rec-cue-del="0:1"');
  const said = transcript.filter(line => second && line.start >= second.start && line.end <= second.end);
  const texts = expect.arrayContaining(said.map(({ text }) => text));
  expect(trimmerCues(editor).map(({ text }) => text)).toEqual(texts);
  press('rec-preview="1"');
  expect(clip()).toMatchObject({ start: second?.start, lines: texts });
});
