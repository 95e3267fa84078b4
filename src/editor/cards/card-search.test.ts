/*
 * These tests put one editor state together from the trimming, copy and card parts, then drive it
 * through card searches, late captions and waveform reports. What they check is mostly which cards
 * are in the list afterwards and whether the clip moved to the best one or stayed where it was.
 * Cards are often compared as objects, because a card that outlives a search is expected to be the
 * same record. Waveform reads finish later, so those tests poll the editor before they look at its
 * cards.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ManualSelection } from '../../model/ranges';
import { editorRenderKey } from '../../model/render-key';
import { abortError } from '../../shared/abort';
import { base64Of } from '../../shared/base64';
import { createWaveformReader } from '../../speech/sound/waveform-reader';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { copyTargets } from '../headlines/copy-targets';
import { productTalk, testEditor } from '../testing';
import { trimSession } from '../trim/trim-session';
import { cardToClip } from './apply-card';
import { recommendations } from './card-state';

/**
 * Hoisting runs this before the static imports above are evaluated, so modules that look for the
 * phone while they load already find it. The installer needs a dynamic import for the same reason.
 */
const phone = await vi.hoisted(async () => (await import('../../../simulator/phone/install')).installPhone());

beforeEach(() => localStorage.clear());

const segments = productTalk(120);

const captions = { videoId: 'v', language: 'korean', segments };

/** A source of ten minutes of which nothing is known yet, with a range that nobody has chosen. */
function openSource(state: Partial<EditorState> = {}, project: Partial<Editable> = {}): EditorState {
  const editor = testEditor(project, { duration: 600, ...state });
  // All parts are made from the same editor before any of them is assigned, so none can call
  // another's methods while it is being made. The state comes last again, so that a test's own
  // values win over what the parts set.
  Object.assign(editor, trimSession(editor), cardToClip(editor), copyTargets(editor), recommendations(editor), state);
  editor.refreshRecommendations();
  return editor;
}

const rangeOf = ({ p }: EditorState) => [p.start, p.end];
/**
 * The length is checked first because every() is true for an empty list.
 */
const isFilled = ({ waveRecommendations: cards }: EditorState) =>
  cards.length > 0 &&
  cards.every(({ headline, reinterpretationNote, label }) => headline && reinterpretationNote && label);

test('as many cards as are wanted, with all their texts, and the clip stays', () => {
  const editor = openSource({ editorTranscript: segments });
  // Seven is cut down to five and zero falls back to three. The checks below see the list of the
  // last call, with two cards.
  expect([7, 0, 2].map(count => editor.refreshRecommendations(count).length)).toEqual([5, 3, 2]);
  expect(isFilled(editor)).toBe(true);
  expect(rangeOf(editor)).toEqual([0, 10]);
  expect(editor.waveRecStatus).toBe('자막·핵심 구간 2개를 찾았어요 · 눌러서 미리보기');
  expect(editor.p).toMatchObject({ recommendCount: 2, recommendKind: 'talk', selectedRecommendations: [0] });

  editor.waveMusicPreRoll = 0;
  editor.refreshRecommendations(3, 'music');
  expect(editor.waveRecStatus).toMatch(/^🎵 바로 후렴\+후렴 약 26초 \S+ 3개를 찾았어요/);
});

test('with more cards around it, a ticked card stays ticked and keeps what was written on it', () => {
  const praise = segments.map((line, index) => ({
    ...line,
    text: index > 60 && index < 70 ? '이 제품 1위! 진짜 추천해요.' : '그냥 평범한 이야기입니다.',
  }));
  const editor = openSource({ editorTranscript: praise });
  const [card] = editor.refreshRecommendations(1);
  editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' });
  editor.refreshRecommendations(5);
  // The card is looked up by its start, since its place shifts once earlier cards join the list. A
  // place above 0 proves that the tick moved with it and didn't just stay on the first card.
  const place = editor.waveRecommendations.findIndex(({ start }) => start === card?.start);
  expect(place).toBeGreaterThan(0);
  expect(editor.selectedWaveRecs).toEqual([place]);
  // Labels count from one: a card at place 2 is called 추천 3.
  expect(editor.waveRecommendations[place]).toMatchObject({ headline: '직접 쓴 제목', label: `추천 ${place + 1}` });
  expect(editor.resolveActiveCopyTarget().index).toBe(place);

  // Nor does a card lose it that is left out for a while.
  const [first] = editor.waveRecommendations;
  Object.assign(first ?? {}, { headline: '첫 카드의 제목', headlineEdited: true });
  expect(editor.refreshRecommendations(1)).not.toContain(first);
  expect(editor.refreshRecommendations(5)[0]?.headline).toBe('첫 카드의 제목');
});

// The first object goes into the editor and the second into its project. In the last row the range
// is still 0 to 10 like that of a new project, so only the cuts show that somebody has worked on
// it.
test.each<[what: string, state: Partial<EditorState>, project: Partial<Editable>, moves: boolean]>([
  ['nobody has touched', {}, {}, true],
  ['is being recorded', { exporting: true }, {}, false],
  ['is being listened to', { analyzing: true }, {}, false],
  ['has corrected subtitles', {}, { _subtitlesUserEdited: true, subtitleCues: segments.slice(0, 2) }, false],
  [
    'has cuts',
    {},
    {
      cuts: [
        { start: 0, end: 4 },
        { start: 6, end: 10 },
      ],
    },
    false,
  ],
])('captions that come late, for a clip that %s', (_, state, project, moves) => {
  const editor = openSource(state, project);
  const { waveRecommendations: cards } = editor;
  const headline = editor.p.headline;
  editor.takeVideoCaptions(captions);
  // The transcript is kept in every case; only the cards and the clip depend on whether the clip
  // may move.
  expect(editor.p.sourceTranscript).toHaveLength(segments.length);
  // A new search puts another array in place, so comparing the arrays themselves tells whether one
  // took place.
  expect(editor.waveRecommendations !== cards).toBe(moves);
  const [best] = editor.waveRecommendations;
  expect(rangeOf(editor)).toEqual(moves ? [best?.start, best?.end] : [0, 10]);
  if (moves) expect(editor.p).toMatchObject({ headline: best?.headline, autoSubtitles: true });
  else expect(editor.p.headline).toBe(headline);
});

test.each<[what: string, own: Partial<Editable>, moves: boolean]>([
  ['headline', { _globalHeadlineEdited: true, headline: '직접 쓴 제목' }, true],
  ['caption', { autoSubtitles: false, caption: '직접 쓴 자막' }, false],
])('a %s that was typed before the source was heard stays, and keeps no better card away', (_, own, moves) => {
  const editor = openSource({}, own);
  editor.takeVideoCaptions(captions);
  const [best] = editor.waveRecommendations;
  expect(best?.source).not.toBe('default');
  expect(rangeOf(editor)).toEqual(moves ? [best?.start, best?.end] : [0, 10]);
  expect(editor.p).toMatchObject(own);
});

test('captions that come late are no edit, hide none, and show nowhere in a planned clip', () => {
  const arrive = (project: Partial<Editable>, edit: Partial<Editable> = {}) => {
    const editor = openSource({}, project);
    editor.lastSaved = JSON.stringify(editor.p);
    // The edit comes after the saved copy but before the key. It therefore counts as unsaved,
    // while a different key can only come from the captions.
    const key = editorRenderKey(Object.assign(editor.p, edit));
    editor.takeVideoCaptions(captions);
    return { isStored: JSON.stringify(editor.p) === editor.lastSaved, rendersSame: editorRenderKey(editor.p) === key };
  };
  expect(arrive({})).toEqual({ isStored: true, rendersSame: false });
  // Captions must not pass off a title as stored that was changed before they came.
  expect(arrive({}, { title: '새 이름' }).isStored).toBe(false);
  expect(arrive({ status: 'done' })).toEqual({ isStored: true, rendersSame: true });
});

test('the whole source is read once, and again when its reader was closed meanwhile', async () => {
  const read = vi.fn(async () => new Float32Array(2400).fill(0.5));
  // The first read fails as if its reader had been closed, and later ones use the implementation
  // above.
  read.mockRejectedValueOnce(abortError('파형 읽기를 중지했어요.'));
  const editor = openSource({ waveform: { read, close: vi.fn() } });
  const { onWaveformReady } = editor.analysisCallbacks;
  // Only 0 to 90 of 600 seconds are shown, so the report doesn't cover the whole source.
  const report = () => onWaveformReady(new Float32Array(), { start: 0, end: 90 });
  report();
  await vi.waitFor(() => expect(editor.fullPeaksScanned).toBe(false), 30_000);
  // Two reports in a row may start only one read. With the aborted one that makes the two calls
  // expected below.
  report();
  report();
  await vi.waitFor(() => expect(editor.fullWaveformPeaks).toHaveLength(2400), 30_000);
  expect(read).toHaveBeenCalledTimes(2);
  expect(rangeOf(editor)).toEqual([editor.waveRecommendations[0]?.start, editor.waveRecommendations[0]?.end]);
});

test('cards that were asked for before the source was read give way to real ones, unless they are worked on', async () => {
  // 6000 bins over 600 seconds are 10 a second, so 50 loud bins and 5 silent ones make 5 s of
  // speech and a pause of 0.5 s.
  const peaks = Float32Array.from({ length: 6000 }, (_, bin) => (bin % 55 >= 50 ? 0 : 0.5));
  const sourcesAfter = async (work: (editor: EditorState) => unknown = () => undefined) => {
    const read = vi.fn(async () => peaks);
    const editor = openSource(
      { hadPriorEdits: true, waveform: { read, close: vi.fn() } },
      { start: 40, end: 55, headline: '내 제목' },
    );
    editor.refreshRecommendations(5);
    work(editor);
    // Taken after the work, because applying a card may itself change the range and the texts.
    // Only the arrival of the peaks must leave them alone.
    const { start, headline } = editor.p;
    editor.analysisCallbacks.onWaveformReady(new Float32Array(), { start: 0, end: 90 });
    await expect.poll(() => editor.fullWaveformPeaks).toBe(peaks);
    expect(editor.p).toMatchObject({ start, headline });
    expect(editor.waveRecommendations).toHaveLength(5);
    // A single source in the set means that the list was replaced or kept as a whole, never mixed.
    return new Set(editor.waveRecommendations.map(({ source }) => source));
  };
  expect(await sourcesAfter()).toEqual(new Set(['waveform']));
  // Applying a card, writing on one, ticking two and recording each have to hold the list.
  for (const work of [
    (editor: EditorState) => editor.waveRecommendations[1] && editor.applyCard(editor.waveRecommendations[1]),
    (editor: EditorState) => editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' }),
    (editor: EditorState) => Object.assign(editor, { selectedWaveRecs: [0, 1] }),
    (editor: EditorState) => Object.assign(editor, { exporting: true }),
  ]) {
    expect(await sourcesAfter(work)).toEqual(new Set(['default']));
  }
});

test.each([
  [1300, 90],
  [425, 425],
])('cards of a talk of %i s on the phone, shown %i s wide, end in its pauses', async (duration, end) => {
  /** Five seconds of speech, and half a second without. */
  const rhythm = 5.5;
  // 10.7 s leaves 5.2 and is in a pause; 12 s leaves 1 and is speech.
  const isPause = (time: number) => time % rhythm >= 5;
  phone.script('AudioChunks', 'peaks', argument => {
    const { start, end, bins } = argument as { start: number; end: number; bins: number };
    const step = (end - start) / bins;
    // A bin is silent only if it lies wholly within a pause. With bins of 0.2 s, one from 5.2 is
    // silent, but one from 5.4 reaches 5.6 and hears speech again.
    const isQuiet = (from: number) => isPause(from) && (from % rhythm) + step <= rhythm;
    const peaks = Float32Array.from({ length: bins }, (_, bin) => (isQuiet(start + bin * step) ? 0 : 0.5));
    return { peaks: base64Of(peaks.buffer) };
  });
  const waveform = createWaveformReader(async () => new Blob(['film']), { duration });
  const editor = openSource({ duration, waveform });
  const shown = { start: 0, end };
  editor.analysisCallbacks.onWaveformReady(await waveform.read(shown, { bins: 1800 }), shown);
  await expect.poll(() => editor.waveRecommendations[0]?.source).toBe('waveform');
  const edges = editor.waveRecommendations.flatMap(({ start, end }) => [start, end]);
  // Filtering makes a failure list the offending times. Time 0 counts as speech too, so no card
  // may begin there.
  expect(edges.filter(edge => !isPause(edge))).toEqual([]);
});

test('looking for a song makes its best part the clip, and keeps what the creator wrote', () => {
  const editor = openSource({ editorTranscript: segments });
  editor.activeCopyTarget = 'rec:0';
  editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' });
  const { onRecommendationKindChange, onMusicTuningChange } = editor.analysisCallbacks;
  onRecommendationKindChange('music');
  const peak = editor.waveRecommendations.find(card => card.isPeakClimax);
  expect(rangeOf(editor)).toEqual([peak?.start, peak?.end]);
  expect(editor.p).toMatchObject({ recommendKind: 'music', headline: '직접 쓴 제목' });

  const tuning = { targetDuration: 26, preRoll: 3, phraseStyle: 'custom', customPhrase: '떼창' } as const;
  // A new phrase rewrites the summaries but keeps the card records, and leaves no step of undo:
  // the one in the history is from the change of kind.
  onMusicTuningChange({ ...tuning, reason: 'phrase' });
  expect(editor.waveRecommendations.every(({ summary }) => summary.includes('떼창'))).toBe(true);
  expect(editor.waveRecommendations).toContain(peak);
  expect(editor.history.past).toHaveLength(1);

  // Without that reason the new length calls for a new search, which drops the old peak. This is
  // the second step, so two undos lead back to 0 to 10.
  onMusicTuningChange({ ...tuning, targetDuration: 40 });
  expect(editor.waveRecommendations).not.toContain(peak);
  expect(editor.p).toMatchObject({ musicTargetDuration: 40, headline: '직접 쓴 제목' });
  editor.restoreTrimEdit('undo');
  editor.restoreTrimEdit('undo');
  expect(rangeOf(editor)).toEqual([0, 10]);
});

test('the best part of a song has the commentary that its card shows', () => {
  const editor = openSource({});
  editor.analysisCallbacks.onRecommendationKindChange('music');
  const peak = editor.waveRecommendations.find(card => card.isPeakClimax);
  // This also keeps the comparison below from passing with two missing notes.
  expect(peak?.reinterpretationNote).toContain('최고');
  expect(editor.p.reinterpretationNote).toBe(peak?.reinterpretationNote);
});

test('a collected range keeps its cuts while other cards are looked for', () => {
  const cuts = [
    { start: 10, end: 30 },
    { start: 300, end: 320 },
  ];
  const range: ManualSelection = {
    selectionId: 'a',
    start: 10,
    end: 320,
    cuts,
    caption: '',
    style: '',
    ratio: '9:16',
    fit: 'cover',
  };
  // The collected range and the clip have the same times and cuts. Looking for music would
  // otherwise move the clip to the peak, as in the tests above.
  const editor = openSource({ editorTranscript: segments, manualSelections: [range] }, { start: 10, end: 320, cuts });
  editor.analysisCallbacks.onRecommendationKindChange('music');
  expect(editor.p).toMatchObject({ start: 10, end: 320, cuts });
});
