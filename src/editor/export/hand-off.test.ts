/*
 * Checks how collected ranges and ticked cards turn into the clips that are handed over when the
 * editor closes. `leaving` builds a test editor around the real `handOff` methods, and a mocked
 * `onManualBatch` catches the clips, so a test sets up state, runs one of the two methods and
 * reads `clips()`. Many cases run both the joined and the separate path, because both must give
 * the same text, voice or caption. Where the visible result matters more than the fields, the clip
 * is laid over the project and read with `captionAtTime`.
 */
import { expect, test, vi } from 'vitest';
import { dubbingKey } from '../../audio/voice/dubbing-data';
import { dubbingInput } from '../../audio/voice/dubbing-project';
import { storeDubbing } from '../../audio/voice/dubbing-store';
import { captionAtTime } from '../../language/captions';
import { translateDisplayText } from '../../language/display-translation';
import type { EditingFields, KeptSegment, ManualSelection } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import type { DubbingAsset } from '../../model/sound';
import type { Translate } from '../../model/translation';
import { manualClipSelection } from '../../timeline/manual-clips';
import type { Editable, EditorContext, ManualClipsJob } from '../core/context';
import type { EditorState } from '../core/state';
import { testEditor } from '../testing';
import { handOff } from './hand-off';

/**
 * The default text names the start second, so an expected '31초' tells which line came through
 * without comparing times.
 */
const line = (start: number, end: number, text = `${start}초`) => ({ start, end, text });
const spans = (...times: [number, number][]): KeptSegment[] => times.map(([start, end]) => ({ start, end }));
const look: Omit<EditingFields, 'start' | 'end'> = { caption: '', style: 'layout-dark', ratio: '9:16', fit: 'cover' };
/**
 * The id is the start second as text, so two ranges that start together would share one unless
 * `more` sets it. `more` is spread last and can replace any default.
 */
const range = (start: number, end: number, more: Partial<ManualSelection> = {}): ManualSelection => ({
  ...look,
  start,
  end,
  selectionId: `${start}`,
  ...more,
});
/**
 * A card has no cues unless a test gives some. Such a card has to get its lines from the project
 * or its history, which several tests rely on.
 */
const card = (start: number, end: number, more: Partial<Recommendation> = {}) =>
  ({
    start,
    end,
    label: '추천',
    headline: `${start}초 제목`,
    summary: '',
    cues: [],
    ...more,
  }) as Partial<Recommendation>;

/** An editor that can be left. What it hands over is `clips`. */
function leaving(state: Partial<EditorState>, context: Partial<EditorContext> = {}, project: Partial<Editable> = {}) {
  // Stands in for the receiver of the clips. While it is set, `handOver` gives it the clips and
  // never reaches the batch maker.
  const onManualBatch = vi.fn<(clips: EditingFields[]) => void>();
  const editor = testEditor(project, {
    duration: 600,
    context: { onManualBatch, ...context } as EditorContext,
    ...state,
  });
  // `handOver` goes on after closing only if the abort signal is set, so the mocked close has to
  // set it. Without this line no test would receive clips.
  vi.mocked(editor.close).mockImplementation(async () => editor.abort.abort());
  Object.assign(editor, handOff(editor));
  // Undefined until something is handed over, hence the `clips() ?? []` in the tests. It reads the
  // first call alone, so each hand-over to be checked needs a fresh editor.
  return { editor, clips: () => onManualBatch.mock.calls[0]?.[0] };
}

// In the first case 10–20 and 15–25 merge into 10–25, and 30–35 stays a piece of its own. In the
// second the ranges come in reverse order with 0.03 seconds between them; that counts as touching,
// so one unbroken piece is left and there are no cuts.
test.each([
  {
    name: 'overlapping',
    ranges: spans([10, 20], [15, 25], [30, 35]),
    clip: { start: 10, end: 35, cuts: spans([10, 25], [30, 35]) },
  },
  { name: 'touching', ranges: spans([20.03, 30], [10, 20]), clip: { start: 10, end: 30, cuts: undefined } },
])('$name ranges are combined without playing anything twice', async ({ ranges, clip }) => {
  // The same line is put in every range and crosses the border at 20, so two ranges play it. The
  // joined clip must hold it once.
  const shared = { ...line(19, 21), text: '두 번 담긴 줄' };
  const manualSelections = ranges.map(({ start, end }) => range(start, end, { subtitleCues: [shared] }));
  const { editor, clips } = leaving({ manualSelections });
  await editor.generateFromManualSelections({ combine: true });
  const [combined] = clips() ?? [];
  expect({ start: combined?.start, end: combined?.end, cuts: combined?.cuts }).toEqual(clip);
  expect(combined).toMatchObject({ subtitleCues: [shared], autoSubtitles: true });
});

// The ranges play 31 + 31 = 62 seconds, yet the message says 62.9: the length is measured by
// `shortSeconds` with the project's clock mode, not by adding up the ranges. Made separately, each
// is short enough. The first range's own 'center' gives way to the project's 'between', and its
// line at 40–45 is dropped because the range ends at 31.
test('ranges that are too long together become shorts of their own', async () => {
  const subtitleCues = [line(0, 5), line(40, 45)];
  const manualSelections = [range(0, 31, { clockMode: 'center', subtitleCues }), range(100, 131)];
  const { editor, clips } = leaving({ manualSelections }, {}, { clockMode: 'between' });
  await editor.generateFromManualSelections({ combine: true });
  expect(editor.toast).toHaveBeenCalledWith(expect.stringContaining('총 길이가 62.9초'));
  // The refusal must leave the editor open, since the same editor is then asked for separate
  // shorts.
  expect(editor.close).not.toHaveBeenCalled();
  await editor.generateFromManualSelections();
  expect(clips()).toMatchObject([
    { end: 31, clockMode: 'between', subtitleCues: [line(0, 5)] },
    { end: 131, clockMode: 'between' },
  ]);
});

// The cards are ticked out of order and overlap: 25–30 is in the first two, and 12–14 lies wholly
// inside the first. The second card's cuts end it at 40 instead of 45. Unlike joined ranges, the
// pieces 10–30 and 30–40 stay apart although they touch. The headline comes from the card that
// starts first, not from the one ticked first, and '둘', which both cards hold, appears once.
test('cards become one short in which each second plays once', async () => {
  const waveRecommendations = [
    card(10, 30, { cues: [line(10, 20), line(20, 31, '둘')] }),
    card(25, 45, { cues: [line(20, 31, '둘'), line(31, 45)], cuts: spans([25, 40]) }),
    card(12, 14),
  ] as Recommendation[];
  const { editor, clips } = leaving({ waveRecommendations });
  await editor.runRecommendedGeneration([1, 0, 2], { combine: true, segmentCopyMode: 'shared' });
  const [clip] = clips() ?? [];
  expect(clip).toMatchObject({ start: 10, end: 40, cuts: spans([10, 30], [30, 40]), headline: '10초 제목' });
  expect(clip?.subtitleCues?.map(({ text }) => text)).toEqual(['10초', '둘', '31초']);
});

// The second card has no cues and the project knows just the corrected line, so '31초' can come
// from nowhere but the earlier state in `history`. For the first card the corrected text must win
// over the older '11초' of that state, and the line at 51 belongs to neither card.
test('parts keep the subtitles that were made for the whole clip after a line of another part was corrected', async () => {
  const waveRecommendations = [
    card(10, 20, { cues: [line(11, 13, '고친 줄')], _cuesEdited: true }),
    card(30, 40),
  ] as Recommendation[];
  const past = [{ start: 0, end: 60, subtitleCues: [line(11, 13), line(31, 33), line(51, 53)] }];
  const history = { past, future: [] } as unknown as EditorState['history'];
  const project = { start: 10, end: 20, subtitleCues: [line(11, 13, '고친 줄')], autoSubtitles: true };
  for (const combine of [true, false]) {
    const { editor, clips } = leaving({ waveRecommendations, history }, {}, project);
    await editor.runRecommendedGeneration([0, 1], { combine });
    expect(clips()?.flatMap(clip => clip.subtitleCues?.map(({ text }) => text))).toEqual(['고친 줄', '31초']);
  }
});

// The second card holds a line marked `standIn`, while the project has a recognised one at 31–33
// within the same span. The recognised line replaces it, whether the cards are joined or not. The
// first card has no cues and takes its line from the project.
test('what was recognised since takes the place of lines that stood in for speech', async () => {
  const standIn = { ...line(30, 40, '여기서 시작해요'), standIn: true as const };
  const waveRecommendations = [card(10, 20), card(30, 40, { cues: [standIn] })] as Recommendation[];
  const project = { start: 10, end: 40, subtitleCues: [line(11, 13), line(31, 33)], autoSubtitles: true };
  for (const combine of [true, false]) {
    const { editor, clips } = leaving({ waveRecommendations }, {}, project);
    await editor.runRecommendedGeneration([0, 1], { combine });
    expect(clips()?.flatMap(clip => clip.subtitleCues?.map(({ text }) => text))).toEqual(['11초', '31초']);
  }
});

test('the main button joins cards with the labels that the project shows', async () => {
  const waveRecommendations = [card(10, 20), card(30, 40)] as Recommendation[];
  // An unset `showSegmentLevel` counts as shown when cards are joined; only an explicit false
  // turns the labels off. Separate shorts treat unset as off, so the two paths must not share one
  // default.
  const showsLabels = async (showSegmentLevel: boolean | undefined) => {
    const { editor, clips } = leaving({ waveRecommendations }, {}, { showSegmentLevel });
    await editor.runRecommendedGeneration([0, 1], { combine: true });
    return clips()?.[0]?.showSegmentLevel;
  };
  expect([await showsLabels(undefined), await showsLabels(true), await showsLabels(false)]).toEqual([
    true,
    true,
    false,
  ]);
});

// The project stands on the second range, with cuts and lines of its own, while the first range
// has neither. The cuts and lines must therefore be overwritten with undefined; merging just the
// fields that have a value would leave 20–25 behind in a scene that plays 5–9.
test('a ranking scene takes the first clip, with nothing left of the one before', async () => {
  const { editor } = leaving(
    { manualSelections: [range(5, 9), range(20, 30)], activeManualIndex: 1 },
    { applyToScene: true },
    { start: 20, end: 30, cuts: spans([20, 25]), subtitleCues: [line(20, 25)], manualSelectionId: '20' },
  );
  await editor.generateFromManualSelections();
  expect(editor.p).toMatchObject({ start: 5, end: 9, cuts: undefined, subtitleCues: undefined });
  // The scene no longer belongs to a collected range, so both the index and the id are cleared.
  expect([editor.activeManualIndex, editor.p.manualSelectionId]).toEqual([-1, undefined]);
  // A scene closes without the `spawningChild` option, as nothing opens after it.
  expect(editor.close).toHaveBeenCalledWith();
});

// The project shows its fixed caption while the cards and the first range also hold spoken lines.
// The second card is even marked as hidden, which must not hide the caption. The ranges show no
// text of their own, so the joined clip takes what the project shows.
test('a caption that was typed in place of the subtitles is what every short shows', async () => {
  const cues = [line(10, 12)];
  const waveRecommendations = [
    card(10, 20, { cues }),
    card(30, 40, { cues: [line(30, 32)], hideSubtitles: true }),
  ] as Recommendation[];
  const manualSelections = [range(10, 20, { subtitleCues: cues }), range(30, 40)];
  const project = { caption: '고정 자막', autoSubtitles: false, subtitleCues: cues };
  for (const make of [
    (editor: EditorState) => editor.runRecommendedGeneration([0, 1]),
    (editor: EditorState) => editor.runRecommendedGeneration([0, 1], { combine: true }),
    (editor: EditorState) => editor.generateFromManualSelections({ combine: true }),
  ]) {
    const { editor, clips } = leaving({ waveRecommendations, manualSelections }, {}, project);
    await make(editor);
    // The clip is laid over the project, so a field the clip sets wins and one it leaves out falls
    // back to the project. A set with one entry then proves that all clips show the same.
    const shown = clips()?.map(clip => captionAtTime({ ...editor.p, ...clip }, clip.start));
    expect(new Set(shown)).toEqual(new Set(['고정 자막']));
  }
});

// All three ranges know the same lines but show them differently: spoken lines, a written caption,
// nothing. At 39 the line of 30–32 is long over, yet the caption still stands, because it lasts as
// long as its range. At 51 a line is known but must stay hidden.
test('each of the joined ranges goes on showing what it showed alone', async () => {
  const subtitleCues = [line(10, 12), line(30, 32), line(50, 52)];
  const lines = range(10, 20, { subtitleCues, autoSubtitles: true });
  const captioned = range(30, 40, { subtitleCues, autoSubtitles: false, caption: '[2단계]\n쓴 자막' });
  const bare = range(50, 55, { subtitleCues, autoSubtitles: false });
  const shown = async (...manualSelections: ManualSelection[]) => {
    // The project takes on the settings of the last range. Running the ranges in both orders shows
    // that these settings do not leak into the others.
    const project = { ...manualSelections.at(-1), subtitleCues };
    const { editor, clips } = leaving({ manualSelections }, {}, project);
    await editor.generateFromManualSelections({ combine: true });
    const [clip] = clips() ?? [];
    return [11, 31, 39, 51].map(time => captionAtTime({ ...editor.p, ...clip }, time));
  };
  const caption = '[2단계]\n쓴 자막';
  expect(await shown(lines, captioned, bare)).toEqual(['10초', caption, caption, '']);
  expect(await shown(bare, captioned, lines)).toEqual(['10초', caption, caption, '']);
  // Ranges that share one caption keep it as a caption rather than as timed lines, so it also
  // answers at 51, where neither range plays.
  const other = range(10, 20, { subtitleCues, autoSubtitles: false, caption });
  expect(await shown(other, captioned)).toEqual([caption, caption, caption, caption]);
});

// Three lines cross a border between ranges that show different things. 18–22 must stop at 20,
// where the written caption takes over, and 28–32 may start no earlier than 30. 38–52 shows from
// 38 to 40, is hidden while the bare range plays from 40 to 50, and comes back from 50 to 52. The
// neighbours 30–35 and 35–40 both show lines, so neither trims the other.
test('a line that goes on in the next range shows only where its own does', async () => {
  const subtitleCues = [line(10, 12), line(18, 22), line(28, 32), line(38, 52)];
  const lines = { subtitleCues, autoSubtitles: true };
  const bare = { subtitleCues, autoSubtitles: false };
  const manualSelections = [
    range(10, 20, lines),
    range(20, 30, { ...bare, caption: '쓴 자막' }),
    range(30, 35, lines),
    range(35, 40, lines),
    range(40, 50, bare),
    range(50, 55, lines),
  ];
  const { editor, clips } = leaving({ manualSelections });
  await editor.generateFromManualSelections({ combine: true });
  const [clip] = clips() ?? [];
  const shown = [19, 21, 29, 31, 39, 41, 51].map(time => captionAtTime({ ...editor.p, ...clip }, time));
  expect(shown).toEqual(['18초', '쓴 자막', '쓴 자막', '28초', '38초', '', '38초']);
});

// The project names the voice of 10–20, a voice for 30–40 lies in the store, and 50–60 has none.
// The first two shorts stay as they are, since `withOwnVoice` finds the second voice by its
// content. The third changes to mode 'original' with its key left in place, and the message counts
// shorts from 1, so it names number 3.
test('a voice goes with the range that it speaks, and shorts of which none was made have none', async () => {
  const times = [10, 30, 50] as const;
  const [project, earlier] = times.map(start => {
    const subtitleCues = [line(start, start + 2)];
    return { aiLanguage: 'ko', start, end: start + 10, subtitleCues, autoSubtitles: true };
  });
  // The key is worked out from the whole project with the part laid over it, the same way the code
  // under test looks a voice up. A key built from the part alone could differ.
  const keyOf = (part = project) => dubbingKey(dubbingInput({ ...testEditor().p, ...part }));
  await storeDubbing({ key: keyOf(earlier) } as DubbingAsset);
  const dubbing = { mode: 'translated', key: keyOf() } as const;
  const cards = times.map(start => card(start, start + 10, { cues: [line(start, start + 2)] }));
  const state = { waveRecommendations: cards as Recommendation[] };
  const { editor, clips } = leaving(state, {}, { ...project, dubbing });
  await editor.runRecommendedGeneration([0, 1, 2]);
  expect(clips()?.map(clip => clip.dubbing)).toEqual([dubbing, dubbing, { ...dubbing, mode: 'original' }]);
  expect(editor.toast).toHaveBeenCalledWith(expect.stringMatching(/^3번 쇼츠는 .*더빙 없이/));
});

// Each part is translated and voiced on its own and then collected, so a range carries its own
// translation and key. The project equals the second part. Joined to it, the first card lacks the
// translation its voice was made from, so that voice is not found although it is stored.
test('ranges that were translated keep a voice each; cards have the last one, and the others are named', async () => {
  // Answers one sentence for each cue by position, so the result is the same on every run.
  const translate: Translate = async cues => cues.map((_, index) => `Sentence ${index}`);
  const voicedPart = async (start: number) => {
    const subtitleCues = [line(start, start + 2, '맛있게 끓여요')];
    const clip = { ...range(start, start + 10), aiLanguage: 'ko', outputLanguage: 'en' as const, subtitleCues };
    const project = { ...testEditor().p, ...clip, headline: '찌개', autoSubtitles: true };
    const translated = await translateDisplayText(project, 'en', { translate });
    const key = dubbingKey(dubbingInput(translated));
    await storeDubbing({ key } as DubbingAsset);
    return manualClipSelection({ ...translated, dubbing: { mode: 'translated', key } }, 600);
  };
  const parts = [await voicedPart(10), await voicedPart(30)];
  const manualSelections = parts.map((part, index) => ({ ...part, selectionId: `${index}` }));
  const waveRecommendations = parts.map(({ start, end, subtitleCues }) =>
    card(start, end, { cues: subtitleCues }),
  ) as Recommendation[];
  const { editor, clips } = leaving({ manualSelections, waveRecommendations }, {}, parts[1]);
  await editor.generateFromManualSelections();
  expect(clips()?.map(({ dubbing }) => dubbing)).toEqual(parts.map(({ dubbing }) => dubbing));
  expect(editor.toast).not.toHaveBeenCalled();

  // Starts from a second editor without collected ranges, because `clips` reads the first
  // hand-over alone and the toast of the first editor must stay unused.
  const other = leaving({ waveRecommendations }, {}, parts[1]);
  await other.editor.runRecommendedGeneration([0, 1]);
  expect(other.clips()?.map(({ dubbing }) => dubbing?.mode)).toEqual(['original', 'translated']);
  expect(other.editor.toast).toHaveBeenCalledWith(expect.stringMatching(/^1번 쇼츠는 .*더빙 없이/));
});

// Both methods have to stop before anything is closed. `makeShorts` itself returns silently here,
// so the message comes from the check for texts that are being written.
test('a text that is being written keeps the editor open', async () => {
  const { editor } = leaving({ manualSelections: [range(0, 10)], subtitleTranslating: true });
  await editor.runRecommendedGeneration([0]);
  await editor.generateFromManualSelections();
  expect(editor.close).not.toHaveBeenCalled();
  expect(editor.toast).toHaveBeenCalledWith('한글 자막 번역이 끝난 뒤 영상을 만들어주세요.');
});

// With `onManualBatch` undefined the clips go to `openShortsBatch`. The first close leaves the
// signal unset, as when the editor stays open, so no job may start. The second call falls back to
// the close that `leaving` set up and goes through.
test('the batch maker gets the source, and nothing when the editor stays open', async () => {
  const openShortsBatch = vi.fn<(job: ManualClipsJob) => Promise<void>>(async () => undefined);
  const blob = new Blob(['video']);
  const { editor } = leaving(
    { manualSelections: [range(0, 10)] },
    { onManualBatch: undefined, openShortsBatch, openSubtitleEditor: true },
  );
  vi.mocked(editor.readSource).mockResolvedValue(blob);
  vi.mocked(editor.close).mockImplementationOnce(async () => undefined);
  await editor.generateFromManualSelections();
  expect(openShortsBatch).not.toHaveBeenCalled();
  await editor.generateFromManualSelections();
  const [job] = openShortsBatch.mock.calls[0] ?? [];
  expect(job).toMatchObject({ source: blob, sourceDuration: 600, sourceProjectId: 'p1', autoCreate: true });
  // Leaving for another page must not bring the editor back; closing the panel must. The project
  // then reopens on the tab it was left on, and `openSubtitleEditor`, true at the first opening,
  // is cleared so that the subtitle editor does not open again.
  job?.onPanelClose({ navigatedAway: true });
  expect(editor.openEditor).not.toHaveBeenCalled();
  job?.onPanelClose({ navigatedAway: false });
  const place = { blob, saved: true, initialTab: 'trim', openSubtitleEditor: undefined };
  expect(editor.openEditor).toHaveBeenCalledWith(editor.p, expect.objectContaining(place));
});
