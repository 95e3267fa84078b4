/*
 * Runs the calls of the card list, the trimmer and the copy fields against a test editor and
 * checks what reaches the clip `p`, the cards and the collected ranges. Each editor comes from
 * `openCards`, which gives one state object to several factories, so a card that is chosen, ticked
 * or typed on changes the same `p` that the expectations read. The order of calls within a test
 * matters: ticks, the card that the clip was made from, the open range and the undo history all
 * carry over from one step to the next. Texts are compared as they are stored and, where it
 * counts, as the stage would draw them at a given second.
 */
import { expect, test, vi } from 'vitest';
import { captionVisualAtTime } from '../../language/captions';
import type { Recommendation } from '../../model/recommendation';
import { captionPreset } from '../../model/templates';
import type { TranscriptSegment } from '../../model/transcript';
import { testCard } from '../../recommend/testing';
import { setMarkup } from '../../shared/html';
import { type CardSource, cuesForRecommendation, ensureRecCopyFields } from '../../trimmer/card-lines';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { copyTargetClicks, copyTargets, showCopyTarget } from '../headlines/copy-targets';
import { testEditor } from '../testing';
import { manualRanges } from '../trim/manual-ranges';
import { trimSession } from '../trim/trim-session';
import { cardToClip, setCorrectedLines } from './apply-card';
import { cardCallbacks } from './card-callbacks';
import { buildSegmentCopyList, ensureAllWaveRecCopies, ensureWaveRecCopy, textOf } from './card-copy';
import { cardBesideClip, cardOptions, setTicks } from './card-list';
import { recommendations } from './card-state';
import { sourceTitleHint } from './source-facts';

/**
 * A spoken line with the fields that these tests need; the times are seconds of the source, not of
 * the clip.
 */
const line = (start: number, end: number, text: string): TranscriptSegment => ({ start, end, text });

/**
 * The first three lines lie in the card from 30 to 50 s and the last two in the one from 100 to
 * 110 s. Their gaps matter to the expected subtitle times: 36 to 36.3 and 105 to 105.2 get closed,
 * while the full second from 40 to 41 stays open.
 */
const transcript = [
  line(33.5, 36, '첫 번째 대사입니다'),
  line(36.3, 40, '두 번째 대사입니다'),
  line(41, 47, '세 번째 대사입니다'),
  line(101, 105, '다른 구간의 대사입니다'),
  line(105.2, 109, '다른 구간이 끝났습니다'),
];

/**
 * The id and the texts carry the start, so an expectation can tell whose text it sees: "제목 100"
 * can come from the card at 100 s alone. `more` is spread last and replaces any of them, also with
 * an empty string.
 */
const card = (start: number, end: number, more?: Partial<Recommendation>) =>
  testCard(start, end, {
    id: `rec-${start}`,
    headline: `제목 ${start}`,
    reinterpretationNote: `해설 ${start}`,
    ...more,
  });

/** Ten minutes with a card from 30 to 50 s, which is the clip, and one from 100 to 110 s. */
function openCards(state: Partial<EditorState> = {}, project: Partial<Editable> = {}): EditorState {
  // `project` and `state` are spread after the defaults, so a test can replace the range or the
  // cards. An explicit `editorTranscript: undefined` counts too and takes the default transcript
  // away.
  const editor = testEditor(
    { start: 30, end: 50, ...project },
    { duration: 600, editorTranscript: transcript, waveRecommendations: [card(30, 50), card(100, 110)], ...state },
  );
  // The factories get the very object that their calls are then assigned to, so these calls find
  // each other on `editor`. `state` is assigned once more at the end: a mock that a test passes in
  // has to win over a real call of the same name.
  return Object.assign(
    editor,
    trimSession(editor),
    cardToClip(editor),
    copyTargets(editor),
    recommendations(editor),
    state,
  );
}

/**
 * A missing list reads as an empty one, so `clipOf` doesn't tell a clip without `cuts` from one
 * whose `cuts` are empty.
 */
const timesOf = (list: { start: number; end: number }[] = []) => list.map(({ start, end }) => [start, end]);
/**
 * The times of the clip without its texts. The lists are new arrays of numbers, so a result that
 * was taken earlier stays as it was when the clip changes.
 */
const clipOf = ({ p }: EditorState) => ({
  range: [p.start, p.end],
  cuts: timesOf(p.cuts),
  cues: timesOf(p.subtitleCues),
});

// `cuts` lists the parts that are kept, not those that are taken out. The test covers parts that
// reach beyond the card, a part that is too short, a single part, and a card without speech.
test('a card becomes the clip with what it keeps of its range', () => {
  const editor = openCards({}, { autoSilence: true });
  const spans = (...list: [number, number][]) => list.map(([start, end]) => ({ start, end }));

  // The part from 28 to 35 is clipped at the card's start to 30 to 35, and the one from 45 to 52
  // at its end to 45 to 50. The one from 40 to 40.04 lasts 0.04 s and is dropped.
  editor.applyCard(card(30, 50, { cuts: spans([28, 35], [40, 40.04], [45, 52]) }));
  expect(clipOf(editor)).toMatchObject({
    range: [30, 50],
    cuts: [
      [30, 35],
      [45, 50],
    ],
  });
  // The clip had `autoSilence` set before; it must not outlast the moment when a card brings cuts
  // of its own.
  expect(editor.p.autoSilence).toBeUndefined();

  // One part that is left needs no cuts: it becomes the range itself, 33 to 48, and `cuts` is
  // empty.
  editor.applyCard(card(30, 50, { cuts: spans([33, 48]) }));
  // The subtitles are fitted to that range. The first line is spoken from 33.5 but begins with the
  // clip at 33 and lasts until the next at 36.3; the last ends at 47 but is held until 48.
  expect(clipOf(editor)).toEqual({
    range: [33, 48],
    cuts: [],
    cues: [
      [33, 36.3],
      [36.3, 40],
      [41, 48],
    ],
  });

  // Nobody speaks between 200 and 210 s. Without an edit by the creator the three subtitles of the
  // clip stay; with `_cuesEdited` the lack of lines is taken as wanted, and the list becomes
  // empty.
  editor.applyCard(card(200, 210));
  expect(editor.p.subtitleCues).toHaveLength(3);
  editor.applyCard(card(200, 210, { _cuesEdited: true }));
  expect(editor.p.subtitleCues).toEqual([]);
});

// "제목 100" is the headline of the second card in `openCards`, so the clip only borrowed it. The
// other text belongs to no card and has to survive.
test.each([
  ["goes when it is another card's", '제목 100', ''],
  ["stays when it is the clip's own", '직접 쓴 제목', '직접 쓴 제목'],
])('the headline of the clip %s, and the new card has none yet', (_, before, after) => {
  const editor = openCards({}, { headline: before });
  // The applied card has an empty headline, so whatever `p.headline` holds afterwards is decided
  // by the old text alone.
  editor.applyCard(card(200, 210, { headline: '' }));
  expect(editor.p.headline).toBe(after);
});

// A joined part without a headline falls back to that of the clip, but not when the clip's comes
// from a card: the second part would then bear the first one's title.
test('joined cards and their fields never have the headline of another card', () => {
  // Marked as edited although it is empty, the headline counts as the creator's choice.
  const silent = card(100, 110, { headline: '', headlineEdited: true });
  const editor = openCards({ waveRecommendations: [card(30, 50), silent], selectedWaveRecs: [0, 1] });
  // Reads the text of the second part in two ways, from the list for the joined clip and from the
  // fields that the creator types in. Both have to agree, or the fields would show something else
  // than the video.
  const second = () => [buildSegmentCopyList(editor)?.[1]?.headline, editor.activeCopySnapshot().headline];
  editor.p.headline = '영상 제목';
  editor.activeCopyTarget = 'rec:1';
  expect(second()).toEqual(['영상 제목', '영상 제목']);
  // Now the clip has the headline of the first card. The second part gets the sample of the
  // style's preset instead.
  editor.p.headline = '제목 30';
  const { headline: sample } = captionPreset(editor.p.style);
  expect(second()).toEqual([sample, sample]);
});

test('corrected subtitles are there again when their card is chosen again', () => {
  const editor = openCards();
  // The card has to be applied before the range is shortened: `keepCuesInCard` below needs to know
  // which card these subtitles belong to.
  editor.applyCard(card(30, 50));
  // The creator has made the range shorter than its card: what it leaves out isn't lost either.
  editor.p.end = 40.5;
  // The range now ends at 40.5, so the third line, from 41 to 47, isn't in this list. It has to
  // come back from the card along with the two that are kept here, and the hidden one has to stay
  // hidden.
  editor.p.subtitleCues = [line(30, 36, '고친 대사입니다'), { ...line(36.3, 40.5, '숨긴 대사입니다'), hidden: true }];
  // Stores the corrections in the card before another one replaces the subtitles of the clip;
  // without this step they would exist in `p` alone.
  editor.keepCuesInCard();
  editor.selectCopyTarget('rec:1');
  expect(editor.p.subtitleCues[0]?.text).toBe('다른 구간의 대사입니다');
  editor.selectCopyTarget('rec:0');
  expect(editor.p.subtitleCues).toMatchObject([
    { text: '고친 대사입니다' },
    { text: '숨긴 대사입니다', hidden: true },
    { text: '세 번째 대사입니다' },
  ]);
});

// A correction that was made in a shortened clip is merged with the lines of the whole card. A
// line must neither be lost nor come back a second time next to its corrected text.
test('a part that was made shorter and corrected has each of its lines once when it is chosen again', () => {
  const editor = openCards();
  editor.applyCard(card(30, 50));
  editor.p.end = 36.3;
  const [first, ...others] = editor.p.subtitleCues ?? [];
  // The corrected line keeps the recognised `words` of the old one, and the others stay in the
  // list though they begin at or after the new end of 36.3. So the same lines are known to both
  // the clip and the card when they are merged.
  editor.p.subtitleCues = [{ ...line(30, 36.3, '고친 대사입니다'), words: first?.words }, ...others];
  editor.keepCuesInCard();
  editor.selectCopyTarget('rec:1');
  editor.selectCopyTarget('rec:0');
  expect(editor.p.subtitleCues.map(({ text }) => text)).toEqual([
    '고친 대사입니다',
    '두 번째 대사입니다',
    '세 번째 대사입니다',
  ]);
});

/**
 * The first two lines hold the misheard word once each, so `replace`, which changes the first
 * match, is enough to correct them. The third has none and shows that unrelated lines do no harm.
 */
const misheard = [
  line(30, 34, '투부는 마지막에 넣어야 부드러워요.'),
  line(34, 39, '투부는 불을 끄고 나서 뒤집어요.'),
  line(39, 45, '파를 올려요.'),
];

// The lines are known either as the transcript of the source or just as the subtitles in `p`;
// correcting them has to work the same in both cases.
test.each([
  ['its transcript', { editorTranscript: misheard }],
  ['the subtitles alone', { editorTranscript: undefined }],
] as const)('a misheard word leaves the automatic texts when it is corrected, with %s known', (_, known) => {
  const automatic = card(30, 50, { headline: '', reinterpretationNote: '', source: 'waveform' });
  // Overlaps the automatic card and holds the same misheard word, but the creator typed it: a
  // correction of the subtitles must not reach it.
  const typed = card(30, 44, { headline: '내 투부', headlineEdited: true });
  const editor = openCards({ ...known, waveRecommendations: [automatic, typed] }, { subtitleCues: misheard });
  // Fills the empty texts of the automatic card from the misheard lines, so that there is
  // something to correct. The clip then takes this headline, as it would from a chosen card.
  ensureAllWaveRecCopies(editor);
  Object.assign(editor.p, { headline: automatic.headline, transcript: textOf(misheard) });
  const textsOf = ({ headline, reinterpretationNote }: Editable | Recommendation) => [headline, reinterpretationNote];
  expect(textsOf(automatic)).toEqual(Array(2).fill(expect.stringContaining('투부')));

  setCorrectedLines(
    editor,
    misheard.map(cue => ({ ...cue, text: cue.text.replace('투부', '두부') })),
  );
  // Four texts, the headline and the commentary of both the card and the clip, follow the
  // correction without being filled in again.
  expect([...textsOf(automatic), ...textsOf(editor.p)]).toEqual(Array(4).fill(expect.stringContaining('두부')));
  expect(typed.headline).toBe('내 투부');

  // A pause that was cut out: the commentary is about both pieces.
  editor.p.cuts = [
    { start: 30, end: 34 },
    { start: 34.5, end: 45 },
  ];
  // The kept parts are 30 to 34 and 34.5 to 45, so the second line, from 34 to 39, loses its first
  // half second. It must still count as heard.
  editor.syncAutoReinterpretation();
  expect(editor.p.reinterpretationNote).toContain('두부');
});

test('the commentary tells no line that is hidden or was added to the short, also where a pause before it was cut out', () => {
  const lines = [line(30, 34, '김치는 먼저 볶아야 진해집니다.'), line(35, 39, '투부는 마지막에 넣어 주세요.')];
  // The kept parts are exactly the two lines, so the pause from 34 to 35 is cut out and the second
  // line begins right after a cut.
  const cuts = lines.map(({ start, end }) => ({ start, end }));
  // The headline repeats neither line, so both are free for the commentary. There are no cards:
  // the texts come from the subtitles of the clip.
  const editor = openCards({ waveRecommendations: [] }, { end: 39, cuts, subtitleCues: lines, headline: '찌개' });
  editor.syncAutoReinterpretation();
  expect(editor.p.reinterpretationNote).toContain('투부');
  // Each round starts from the unmarked `lines`, so the two marks never add up. The round with
  // `hidden` comes last, and its subtitles are used again further down.
  for (const mark of [{ source: 'commentary' }, { hidden: true }] as const) {
    editor.p.subtitleCues = lines.map((cue, index) => (index === 1 ? { ...cue, ...mark } : cue));
    editor.syncAutoReinterpretation();
    expect(editor.p.reinterpretationNote).toBe('김치는 먼저 볶아야 진해집니다');
  }

  // What is left to say stands in the headline.
  const whole = openCards({ waveRecommendations: [] }, { end: 39, subtitleCues: lines, headline: lines[0]?.text });
  // With the first line as the headline the commentary moves on to the second one, as it shouldn't
  // repeat what can already be read.
  whole.syncAutoReinterpretation();
  expect(whole.p.reinterpretationNote).toContain('투부');
  // The subtitles left by the loop have the second line hidden. The first one is in the headline,
  // so nothing remains to be told, and the old commentary has to go rather than stay.
  setCorrectedLines(whole, editor.p.subtitleCues ?? []);
  whole.syncAutoReinterpretation();
  expect(whole.p.reinterpretationNote).toBe('');
});

test('a line that was added to the short gives no headline to a card that nobody speaks in', () => {
  // Two equal cards, since filling one in changes it: the first goes through the editor, the
  // second through the functions of the trimmer.
  const [silent, listed] = [card(200, 220, { headline: '' }), card(200, 220, { headline: '' })];
  // The line overlaps the card from 200 to 210 s, so its time alone would let it in; its `source`
  // is what keeps it out.
  const added = { ...line(190, 210, '바다 — 핵심 구간 요약'), source: 'commentary' as const };
  const state = { editorTranscript: [], waveRecommendations: [silent] };
  ensureAllWaveRecCopies(openCards(state, { subtitleCues: [added] }));
  const music = { targetDuration: 26, preRoll: 3, phraseStyle: 'killing', customPhrase: '' } as const;
  const source: CardSource = { allCues: [added], recommendKind: 'talk', music, title: '' };
  // The lines of the card are looked up first, as its texts are made from them.
  cuesForRecommendation(source, listed);
  ensureRecCopyFields(source, listed);
  expect([silent.headline, listed.headline]).toEqual(['', '']);
});

test('neither a card nor the clip keeps a commentary that tells a hidden line', () => {
  // The two lines meet at 39 and fill the card, so hiding one leaves exactly one to tell.
  const lines = [line(30, 39, '투부는 마지막에 넣어 주세요.'), line(39, 50, '김치는 먼저 볶아야 진해집니다.')];
  const other = card(100, 110);
  const own = card(30, 50, { headline: '찌개', reinterpretationNote: '', cues: lines, source: 'transcript' });
  const editor = openCards({ editorTranscript: lines, waveRecommendations: [own, other] }, { subtitleCues: lines });
  // Fills in the texts before it reads them, so an outdated commentary that is merely kept would
  // show up here.
  const notes = () => {
    ensureAllWaveRecCopies(editor);
    return [own.reinterpretationNote, editor.p.reinterpretationNote];
  };
  // Builds the list from `lines` every time: a call states which lines are hidden from now on, and
  // `false` shows a line again that an earlier call had hidden.
  const hide = (...hidden: boolean[]) =>
    setCorrectedLines(
      editor,
      lines.map((cue, index) => ({ ...cue, hidden: hidden[index] })),
    );
  hide(false, true);
  expect(notes()).toEqual(Array(2).fill('투부는 마지막에 넣어 주세요'));
  hide(true, false);
  expect(notes()).toEqual(Array(2).fill('김치는 먼저 볶아야 진해집니다'));
  hide(false, true);
  // Follows on the call before without a refill in between. With no line left to tell, both
  // commentaries have to be emptied, not left at the last one that was possible.
  hide(true, true);
  expect(notes()).toEqual(['', '']);
});

// The card still has the old text of the first line, while the clip has a corrected one. Taking
// over the card's whole list would undo that correction and bring back the second line, which the
// clip no longer has.
test('a line that is corrected on a card undoes no correction of the others that was made in the clip since', () => {
  const [first, second, last] = [line(30, 34, '투부는'), line(34, 39, '음'), line(39, 45, '마지막에 너어요.')];
  const editorTranscript = [first, second, last];
  const own = card(30, 50, { cues: editorTranscript, source: 'transcript' });
  const subtitleCues = [{ ...first, text: '두부는' }, last];
  // `madeFrom` ties the clip to the card although their ranges differ, 32 to 58 against 30 to 50.
  const state = { editorTranscript, waveRecommendations: [own], madeFrom: own };
  const editor = openCards(state, { start: 32, end: 58, subtitleCues });
  const corrected = [first, second, { ...last, text: '마지막에 넣어요.' }];
  const update = { _cuesEdited: true, isCorrection: true, keepsRange: true, activate: true } as const;
  // Of the three lines handed over, just the last differs from what the card had. The clip takes
  // this one change, and because of `keepsRange` its range stays at 32 to 58.
  cardCallbacks(editor).onUpdateRecCues(0, corrected, update);
  expect(editor.p.subtitleCues?.map(({ text }) => text)).toEqual(['두부는', '마지막에 넣어요.']);
  expect(clipOf(editor).range).toEqual([32, 58]);
});

test('a song whose lyrics are all hidden keeps a commentary, which tells none of them', () => {
  const cues = [line(30, 40, '바람이 불어오는 곳으로')].map(cue => ({ ...cue, hidden: true }));
  const song = card(30, 50, { reinterpretationNote: '', cues, recommendKind: 'music' });
  ensureWaveRecCopy(openCards({ waveRecommendations: [song] }), song);
  // The pattern wants the note sign at the start and, by its negative lookahead, no word of the
  // hidden lyric anywhere after it. An empty commentary would fail as well.
  expect(song.reinterpretationNote).toMatch(/^🎵 (?!.*바람)/u);
});

/**
 * The first two lines are one sentence and the third is another. Without the middle one, "저는 매일
 * 아침" would run straight into the line about coffee.
 */
const habit = [
  line(30, 34, '저는 매일 아침'),
  line(34, 39, '운동을 하고 있어요.'),
  line(39, 45, '커피를 마시면 기분이 좋아집니다.'),
];
const withoutRest = habit.filter((_, index) => index !== 1);

// Two ways to lose the middle line: its sound is cut out as well, which leaves 30 to 34 and 39 to
// 45, or just its subtitle is deleted while the range stays whole.
test.each<[string, (editor: EditorState) => void]>([
  [
    'cut out',
    editor => {
      const cuts = withoutRest.map(({ start, end }) => ({ start, end }));
      trimStep(editor, () =>
        cardCallbacks(editor).onUpdateRecCues(0, withoutRest, { cuts, _cuesEdited: true, activate: true }),
      );
    },
  ],
  [
    'deleted',
    editor => {
      // The recognised lines keep all three, so the deleted one can still be told from a line that
      // never existed.
      editor.p.asrSubtitleCues = habit;
      setCorrectedLines(editor, withoutRest);
    },
  ],
])('no automatic text joins half of a sentence with what follows the rest of it that was %s', (_, takeOut) => {
  const only = card(30, 45, { headline: '', reinterpretationNote: '', cues: habit, source: 'transcript' });
  const editor = openCards({ editorTranscript: habit, waveRecommendations: [only] }, { end: 45 });
  ensureAllWaveRecCopies(editor);
  editor.applyCard(only);
  editor.syncAutoReinterpretation();
  // Four texts in a fixed order: headline and commentary of the card, then those of the clip. The
  // expectations below rely on it.
  const texts = () =>
    [only, editor.p].flatMap(({ headline, reinterpretationNote }) => [headline, reinterpretationNote]);
  // Makes sure that the sentence was told whole before its rest is taken out; otherwise the test
  // would prove nothing about the change.
  expect(texts()).toContain('저는 매일 아침 운동을 하고 있어요');
  takeOut(editor);
  const [said, half] = ['커피를 마시면 기분이 좋아집니다', '저는 매일 아침'];
  // The complete sentence becomes the headline, and the half stands alone in the commentary
  // instead of being joined to it.
  expect(texts()).toEqual([said, half, said, half]);
  // Undo keeps the last steps only.
  editor.history = { past: [], future: [] };
  // With an empty history the earlier lines can't be looked up there, and the result has to be the
  // same.
  editor.syncAutoReinterpretation();
  expect(texts()).toEqual([said, half, said, half]);
});

// The first headline is the text of a subtitle word for word and follows its correction. The
// second merely shares the misheard word, so it is taken as the creator's own and stays.
test.each([
  ['투부는 마지막에 넣어야 부드러워요.', '두부는 마지막에 넣어야 부드러워요.'],
  ['투부 이야기', '투부 이야기'],
])('a short that has left its card behind: the headline "%s" becomes "%s"', (headline, corrected) => {
  const editor = openCards({}, { headline, subtitleCues: misheard, status: 'done' });
  // Hiding changes no text, so the headline stays. It comes before the correction on purpose: the
  // line must still be recognised as the source of the headline after it was hidden.
  setCorrectedLines(
    editor,
    misheard.map(cue => ({ ...cue, hidden: true })),
  );
  expect(editor.p.headline).toBe(headline);
  const lines = misheard.map(cue => ({ ...cue, text: cue.text.replace('투부', '두부') }));
  setCorrectedLines(editor, lines);
  expect(editor.p.headline).toBe(corrected);
});

test('the headline follows a line that is typed in the trimmer, letter by letter', () => {
  const first = card(30, 50, { headline: '투부는 마지막에 넣어야 부드러워요.', source: 'transcript', cues: misheard });
  const editor = openCards({ waveRecommendations: [first, card(100, 110)] }, { headline: first.headline });
  // Hands over the whole list with a new first line, as the trimmer does on a keystroke.
  // `keepsRange` leaves the range of the clip alone.
  const type = (text: string) =>
    cardCallbacks(editor).onUpdateRecCues(0, [line(30, 34, text), ...misheard.slice(1)], {
      _cuesEdited: true,
      isCorrection: true,
      keepsRange: true,
      activate: true,
    });
  // Only the first of these steps starts from a line that equals the headline. The link between
  // the two has to hold through the later ones, even while the line is empty.
  for (const text of ['투', '', '두부는 마지막에', '두부는 마지막에 넣어야 부드러워요.']) type(text);
  expect([first.headline, editor.p.headline]).toEqual(Array(2).fill('두부는 마지막에 넣어야 부드러워요.'));
});

// The trimmed clip, 36 to 41, lies within both cards, so its times can't tell which one it belongs
// to; what counts is that the second was chosen.
test('corrections go to the card that the clip was made from, also where another one overlaps it', () => {
  const editor = openCards({ waveRecommendations: [card(30, 60), card(34, 70)] });
  editor.selectCopyTarget('rec:1');
  Object.assign(editor.p, { start: 36, end: 41, subtitleCues: [line(36, 40, '고친 대사입니다')] });
  editor.keepCuesInCard();
  expect(editor.waveRecommendations.map(({ _cuesEdited }) => _cuesEdited)).toEqual([undefined, true]);
});

test('choosing a card can be undone, and leaves collected ranges and combined clips alone', () => {
  const editor = openCards({}, { headline: '내 제목' });
  editor.selectCopyTarget('rec:1');
  expect(clipOf(editor).range).toEqual([100, 110]);
  // The headline typed before was not marked as the creator's, so the card's may replace it; the
  // undo below brings it back.
  expect(editor.p).toMatchObject({ headline: '제목 100', reinterpretationEdited: false });
  // One step of undo restores the range, the headline and the tick together.
  editor.restoreTrimEdit('undo');
  expect(clipOf(editor).range).toEqual([30, 50]);
  expect(editor.p.headline).toBe('내 제목');
  expect(editor.selectedWaveRecs).toEqual([0]);

  // With two ticks the clip is a combined one. Choosing a card then selects the texts to write on,
  // and the parts keep theirs.
  setTicks(editor, [0, 1]);
  editor.selectCopyTarget('rec:1');
  expect(editor.p.segmentCopy?.map(({ headline }) => headline)).toEqual(['제목 30', '제목 100']);
  setTicks(editor, [0]);
  // Once a range has been collected, choosing a card must not overwrite the clip. The stage just
  // goes to the card's start at 100 s, and the range stays at 30 to 50.
  editor.manualSelections = [
    { selectionId: 'a', start: 30, end: 50, caption: '', style: '', ratio: '9:16', fit: 'cover' },
  ];
  editor.selectCopyTarget('rec:1');
  expect(clipOf(editor).range).toEqual([30, 50]);
  expect(editor.seekStage).toHaveBeenLastCalledWith(100);
});

// There is one tab for each of the two cards, and a shared one as soon as both are ticked, which
// makes 2 or 3. A target that doesn't fit falls back: "shared" with one tick to that card, "rec:7"
// to the first card, and "seg:1" to the shared texts while cards are ticked.
test.each<[wanted: EditorState['activeCopyTarget'], ticked: number[], resolved: string, tabs: number]>([
  ['shared', [1], 'rec:1', 2],
  ['shared', [0, 1], 'shared', 3],
  ['rec:0', [0, 1], 'rec:0', 3],
  ['rec:7', [], 'rec:0', 2],
  ['seg:1', [0, 1], 'shared', 3],
])('texts are written for %s with the cards %j ticked: %s', (activeCopyTarget, selectedWaveRecs, resolved, count) => {
  const editor = openCards({ activeCopyTarget, selectedWaveRecs });
  const host = document.createElement('div');
  // The markup is put into a real element so that the selected tab is read from the DOM rather
  // than from a string.
  setMarkup(host, editor.copyTargetTabsMarkup());
  const tabs = [...host.querySelectorAll<HTMLElement>('[role=tab]')];
  expect(tabs).toHaveLength(count);
  expect(tabs.find(tab => tab.ariaSelected === 'true')?.dataset.copyTarget).toBe(resolved);
});

test('the texts that are written are those that the stage shows', () => {
  const segment = (start: number, headline: string) => ({
    recIndex: 0,
    label: headline,
    start,
    end: start + 5,
    headline,
    reinterpretationNote: '',
  });
  // The parts run from 30 to 35 and from 40 to 45, both in the first card, so they match no pair
  // of ticked cards.
  const segmentCopy = [segment(30, '첫 부분'), segment(40, '둘째 부분')];
  // A clip that was combined from cards of its own, in a source for which others were found since.
  const editor = openCards({}, { segmentCopy });
  // What the stage draws at the first instant of the clip. It is read from `p` anew at each call,
  // so it shows the latest text.
  const shown = () => captionVisualAtTime(editor.p, editor.p.start).headline;
  showCopyTarget(editor);
  expect([editor.activeCopySnapshot().headline, shown()]).toEqual(['첫 부분', '첫 부분']);
  editor.applyCopyPatchToActiveTarget({ headline: '새 제목' });
  expect(shown()).toBe('새 제목');

  // Showing the texts of a part also brings the stage to it, here to 40 s.
  editor.activeCopyTarget = 'seg:1';
  showCopyTarget(editor);
  expect(editor.seekStage).toHaveBeenLastCalledWith(40);
  // In shared mode the headline of the clip wins over those of the parts, in the fields as well as
  // on the stage, though `seg:1` is still the target.
  editor.p.segmentCopyMode = 'shared';
  editor.p.headline = '함께 쓰는 제목';
  showCopyTarget(editor);
  expect([editor.activeCopySnapshot().headline, shown()]).toEqual(['함께 쓰는 제목', '함께 쓰는 제목']);

  // Ticked cards that are gone take the texts of their segments along.
  const other = openCards({ selectedWaveRecs: [0, 1] }, { segmentCopy });
  // Two ticks before the search make `takeCards` join the cards again. Just one card is asked for,
  // so there is nothing to join and the texts of the parts are removed.
  other.refreshRecommendations(1);
  expect(other.p.segmentCopy).toBeUndefined();
});

test('a text goes to its card, and to the clip when the card is the only ticked one', () => {
  // The clip still spans the first card. The text reaches it all the same, because the card that
  // is written on is the only ticked one.
  const editor = openCards({ selectedWaveRecs: [1], activeCopyTarget: 'rec:1' });
  editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' });
  expect(editor.waveRecommendations[1]).toMatchObject({ headline: '직접 쓴 제목', headlineEdited: true });
  expect(editor.p.headline).toBe('직접 쓴 제목');

  setTicks(editor, [0, 1]);
  // Only the switch was pressed: the commentary comes along, and remains one that was written by rule.
  editor.applyCopyPatchToActiveTarget({ showReinterpretation: false, reinterpretationNote: '해설 100' });
  // The patch repeats the commentary that the card already has, so this isn't an edit. With two
  // ticks the switch stays with the card and leaves the clip's alone.
  expect(editor.waveRecommendations[1]).toMatchObject({ showReinterpretation: false, reinterpretationEdited: false });
  expect(editor.p.showReinterpretation).not.toBe(false);

  // The target is still "rec:1", which is gone now. The text goes to the one remaining card and to
  // the clip, where it is marked as typed for the clip.
  editor.waveRecommendations = [card(30, 50)];
  editor.applyCopyPatchToActiveTarget({ headline: '하나뿐인 제목' });
  expect(editor.p).toMatchObject({ headline: '하나뿐인 제목', _globalHeadlineEdited: true });
  expect(editor.waveRecommendations[0]).toMatchObject({ headline: '하나뿐인 제목', headlineEdited: true });
});

test('what a card tells of itself never gets into the video; what is recognised does', () => {
  // `summary` describes the card itself and isn't speech. With the other texts empty it would be
  // the easiest thing to fall back to, and it must not be used.
  const found = (start: number) =>
    card(start, start + 20, { source: 'waveform', summary: '추천 핵심 구간', headline: '', reinterpretationNote: '' });
  const editor = openCards({ editorTranscript: undefined, waveRecommendations: [found(30), found(100)] });
  ensureAllWaveRecCopies(editor);
  expect(editor.waveRecommendations).toMatchObject([{ headline: '' }, { headline: '', reinterpretationNote: '' }]);
  // The line lies within the second card, 100 to 120, and not in the first, 30 to 50, so one
  // headline appears and the other stays empty.
  editor.p.subtitleCues = [line(101, 105, '김치찌개에는 묵은 김치를 넣어요')];
  ensureAllWaveRecCopies(editor);
  expect(editor.waveRecommendations.map(({ headline }) => headline)).toEqual([
    '',
    expect.stringContaining('묵은 김치'),
  ]);
});

test('a card that begins in the pause after a line is not named after it', () => {
  // The words end at 19 although the subtitle is held until 20.5. The card begins at 20.4 and so
  // overlaps the subtitle by 0.1 s but none of its speech.
  const words = [{ start: 16, end: 19, text: '국물은 쌀뜨물로 내면 훨씬 진해요.', offset: 0 }];
  const before = { ...line(16, 20.5, '국물은 쌀뜨물로 내면 훨씬 진해요.'), words };
  const subtitleCues = [before, line(20.5, 24, '마지막에 두부를 넣고 끓여요.')];
  const found = card(20.4, 28, { cues: [], headline: '', reinterpretationNote: '' });
  ensureWaveRecCopy(openCards({ editorTranscript: undefined }, { subtitleCues }), found);
  expect(found.headline).toContain('두부');
  expect(found.headline + found.reinterpretationNote).not.toContain('쌀뜨물');
});

test('the commentary of a clip tells no line of which it plays only the last instant', () => {
  // The last word ends at 30.04, so the clip, which starts at 30, plays 0.04 s of it. The subtitle
  // itself reaches until 31 and would seem to belong to the clip for a whole second.
  const words = [{ start: 27, end: 30.04, text: '국물은 쌀뜨물로 내면 훨씬 진해요.', offset: 0 }];
  const before = { ...line(27, 31, '국물은 쌀뜨물로 내면 훨씬 진해요.'), words };
  const subtitleCues = [before, line(31, 35, '투부는 마지막에 넣어 주세요.')];
  const editor = openCards({ waveRecommendations: [] }, { end: 35, headline: '찌개', subtitleCues });
  editor.syncAutoReinterpretation();
  expect(editor.p.reinterpretationNote).toBe('투부는 마지막에 넣어 주세요');
});

test('the commentary tells a line whose words were recognised as if they took no time', () => {
  const text = '두부는 마지막에 넣어 주세요.';
  // The words last 0.02 s, less than the remnant in the test before, yet the line lies wholly
  // within the clip. So a short time alone is no reason to leave a line out.
  const said = { ...line(31, 35, text), words: [{ start: 31, end: 31.02, text, offset: 0 }] };
  const editor = openCards({ waveRecommendations: [] }, { end: 35, headline: '찌개', subtitleCues: [said] });
  editor.syncAutoReinterpretation();
  expect(editor.p.reinterpretationNote).toBe('두부는 마지막에 넣어 주세요');
});

test('a card has the same texts whether the editor or the trimmer fills them in', () => {
  const only = line(31, 36, '선크림은 먼저 발라요, 그리고 3분을 기다려 주세요');
  const editor = openCards({ editorTranscript: [only] }, { title: '여름 피부 관리' });
  const empty = card(30, 50, { headline: '', reinterpretationNote: '' });
  const filled = structuredClone(empty);
  ensureWaveRecCopy(editor, filled);
  const music = { targetDuration: 26, preRoll: 3, phraseStyle: 'killing', customPhrase: '' } as const;
  // The title comes from `sourceTitleHint`, so that both ways start from the same facts and a
  // difference could only come from the rules themselves.
  const source: CardSource = { allCues: [only], recommendKind: 'talk', music, title: sourceTitleHint(editor) };
  cuesForRecommendation(source, empty);
  ensureRecCopyFields(source, empty);
  expect(filled).toMatchObject({ headline: empty.headline, reinterpretationNote: empty.reinterpretationNote });
  // Two empty cards would be equal as well; this makes sure that there are texts to compare.
  expect([filled.headline, filled.reinterpretationNote]).not.toContain('');
});

test('a card that is worked on is the only ticked one, so that its texts reach the clip', () => {
  const editor = openCards({ selectedWaveRecs: [0] });
  // The tick moves from the first card to the second and the clip goes along. If the first stayed
  // ticked there would be two, and the headline below would be kept from the clip.
  cardCallbacks(editor).onEditSubtitles(1, card(100, 110));
  editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' });
  expect(editor.selectedWaveRecs).toEqual([1]);
  expect(editor.p).toMatchObject({ start: 100, headline: '직접 쓴 제목' });
});

test('ticks: several cards leave the clip as it is, and the last one that remains becomes it', () => {
  const editor = openCards();
  editor.applyCard(card(30, 50));
  const before = clipOf(editor);
  // The arguments are the card's index, whether it is ticked now, and all ticks after the change.
  const { onToggleRecommendation: tick } = cardCallbacks(editor);
  tick(1, true, [0, 1]);
  expect(clipOf(editor)).toEqual(before);
  expect(editor.p.segmentCopy).toHaveLength(2);
  // Back to the first card, which the clip already is: its times stay, and the texts of the parts
  // go with the second tick.
  tick(1, false, [0]);
  expect(clipOf(editor)).toEqual(before);
  expect(editor.p.segmentCopy).toBeUndefined();

  tick(1, true, [0, 1]);
  // Now the card that remains is another one, so it becomes the clip. Its lines are fitted to 100
  // to 110: the first starts with the clip instead of at 101 and lasts until 105.2, and the second
  // is held until 110.
  tick(0, false, [1]);
  expect(clipOf(editor)).toMatchObject({
    range: [100, 110],
    cues: [
      [100, 105.2],
      [105.2, 110],
    ],
  });
  expect(editor.p.headline).toBe('제목 100');
  // The stage would go on showing the other part of the source.
  expect(editor.seekStage).toHaveBeenCalledExactlyOnceWith(100);
});

test('a typed title shows after a card took the place of joined ones, and after undo', () => {
  // Types a headline and returns what the stage then draws. Texts of parts that were left behind
  // would hide the typed one.
  const typed = (editor: EditorState) => {
    editor.applyCopyPatchToActiveTarget({ headline: '새 제목' });
    return captionVisualAtTime(editor.p, editor.p.start).headline;
  };
  const parts = { cuts: [card(30, 50), card(100, 110)], joinedAt: [50], status: 'done' };
  // Once from a plain clip, once from one that was already combined of both cards before any tick.
  for (const project of [{}, { ...parts, end: 110, segmentCopy: buildSegmentCopyList(openCards(), [0, 1]) }]) {
    const editor = openCards({}, project);
    const { onToggleRecommendation: tick, onPreviewRecommendation: preview } = cardCallbacks(editor);
    tick(1, true, [0, 1]);
    tick(0, false, [1]);
    // Takes back the step in which the second card became the clip, so the start is at 30 again
    // and the title has to show there too.
    editor.restoreTrimEdit('undo');
    expect([typed(editor), editor.p.start]).toEqual(['새 제목', 30]);
    preview(1, card(100, 110), [1]);
    expect([typed(editor), editor.p.start]).toEqual(['새 제목', 100]);
  }
});

test('the commentary of one card is off for that card alone', () => {
  const waveRecommendations = [card(30, 50, { showReinterpretation: false }), card(100, 110)];
  // Redo can leave an empty list.
  const editor = openCards({ waveRecommendations }, { showReinterpretation: false, segmentCopy: [] });
  const { onToggleRecommendation: tick, onSelectAllRecommendations: tickAll } = cardCallbacks(editor);
  // The switch of the clip and the one that the card list is given; they must not drift apart.
  const shown = () => [editor.p.showReinterpretation, cardOptions(editor).showReinterpretation];
  // The commentary was off because the first card has it off. For both cards together that no
  // longer applies, so it is on.
  tick(1, true, [0, 1]);
  expect(shown()).toEqual([true, true]);
  // The switch for all of them.
  editor.p.showReinterpretation = false;
  // Typing a headline must leave the switch alone that was turned off for all cards.
  editor.applyCopyPatchToActiveTarget({ headline: '공통 제목' });
  expect(shown()).toEqual([false, false]);
  tick(1, false, [0]);
  tickAll(true, [0, 1]);
  expect(shown()).toEqual([true, true]);
  // Without ticks the clip is the first card's again, and with it comes that card's own switch.
  tickAll(false, []);
  expect(editor.p.showReinterpretation).toBe(false);
});

test('a card that is ticked for a moment leaves the clip as it was trimmed', () => {
  const editor = openCards();
  const { onToggleRecommendation: tick } = cardCallbacks(editor);
  tick(0, true, [0]);
  // The start lies before the card's own 30. Going from one tick to two and back must not apply
  // the card afresh, which would reset it.
  editor.p.start = 25;
  tick(1, true, [0, 1]);
  tick(1, false, [0]);
  expect(clipOf(editor).range).toEqual([25, 50]);
});

test('a preview plays what the card keeps, and keeps the subtitles where nobody speaks', () => {
  // The card keeps 30 to 33, and the first line starts at 33.5, so nobody speaks in what is left.
  const silent = card(30, 50, { cuts: [{ start: 30, end: 33 }] });
  const editor = openCards({ waveRecommendations: [silent, card(100, 110)] }, { subtitleCues: transcript });
  const { onPreviewRecommendation: preview, onToggleRecommendation: tick } = cardCallbacks(editor);
  // Hearing a card moves the clip to it but leaves all five subtitles in place; ticking it below
  // is a decision and clears them.
  preview(0, silent, [0]);
  expect(editor.startRangePreview).toHaveBeenCalledWith([expect.objectContaining({ index: 0, start: 30, end: 33 })]);
  expect(editor.p.subtitleCues).toHaveLength(5);
  tick(0, true, [0]);
  expect(editor.p.subtitleCues).toEqual([]);

  // While the clip is being exported a preview must not change it, so the range is still that of
  // the first card.
  editor.exporting = true;
  preview(1, card(100, 110), [1]);
  expect(clipOf(editor).range).toEqual([30, 33]);

  // A typed caption stands in place of timed subtitles. A preview may move the range but must not
  // switch these on, whether the project has some or none.
  for (const subtitleCues of [undefined, transcript]) {
    const captioned = openCards({}, { caption: '직접 쓴 자막', subtitleCues, autoSubtitles: false });
    cardCallbacks(captioned).onPreviewRecommendation(1, card(100, 110), [1]);
    expect(captioned.p).toMatchObject({ start: 100, caption: '직접 쓴 자막', autoSubtitles: false });
  }
});

test('cards that are heard and collected one after the other are the ranges in the list', () => {
  const cards = [card(30, 50), card(100, 110), card(200, 215)];
  const editor = openCards({ waveRecommendations: cards });
  Object.assign(editor, manualRanges(editor));
  const { onPreviewRecommendation } = cardCallbacks(editor);
  // Repeats the order of the trimmer: the range moves first and the preview follows, both within
  // one edit, so that undo takes them back together. The ticks stay at the first card.
  const hear = (index: number) => {
    const { start = 0, end = 0 } = cards[index] ?? {};
    // The trimmer moves the range before it asks for the preview.
    editor.beginTrimEdit();
    editor.rangeCallbacks.onChange({ start, end }, start, null);
    onPreviewRecommendation(index, card(start, end), [0]);
    editor.finishTrimEdit();
  };
  for (const index of cards.keys()) {
    hear(index);
    editor.addManualRange();
  }
  expect(timesOf(editor.manualSelections)).toEqual(timesOf(cards));
  expect(editor.manualSelections.map(({ headline }) => headline)).toEqual(['제목 30', '제목 100', '제목 200']);

  // Heard again, a range stays as the creator has made it since.
  editor.p.headline = '고친 제목';
  // The range from 200 to 215 is in the list already, so hearing its card opens it again with the
  // changed headline instead of starting from the card's.
  hear(2);
  expect([editor.activeManualIndex, editor.manualSelections[2]?.headline]).toEqual([2, '고친 제목']);

  // Undo leads back to the range that was being edited, and redo to what was heard.
  hear(0);
  // This range is in the list as well, but another one was being edited: the first card is only
  // heard, and no range is open.
  expect([clipOf(editor).range, editor.activeManualIndex]).toEqual([[30, 50], -1]);
  editor.restoreTrimEdit('undo');
  expect([clipOf(editor).range, editor.activeManualIndex]).toEqual([[200, 215], 2]);
  editor.restoreTrimEdit('redo');
  expect([clipOf(editor).range, editor.activeManualIndex]).toEqual([[30, 50], -1]);
  expect(timesOf(editor.manualSelections)).toEqual(timesOf(cards));
});

test('a ticked card has a button of its own while the main one makes another part of the source', () => {
  // The clip, 0 to 10, lies outside the ticked first card, so the card's index is answered; -1
  // stands for no button.
  const editor = openCards({}, { start: 0, end: 10 });
  const beside = () => cardBesideClip(editor);
  expect(beside()).toBe(0);
  editor.selectCopyTarget('rec:1');
  expect(beside()).toBe(-1);
  // The creator has made the card shorter, and wants it so.
  editor.beginTrimEdit();
  // A trimmed card is still the one that the clip was made from, so there is nothing to offer
  // beside it.
  editor.rangeCallbacks.onChange({ start: 102, end: 108 }, 102);
  editor.finishTrimEdit();
  expect(beside()).toBe(-1);
  // Here the clip has left the card altogether, and the ticked second card is offered.
  Object.assign(editor.p, { start: 200, end: 210 });
  expect(beside()).toBe(1);
  setTicks(editor, [0, 1]);
  expect(beside()).toBe(-1);
  // A short that is done gets no such button, though its range is as far from the card as at the
  // start.
  expect(cardBesideClip(openCards({}, { start: 0, end: 10, status: 'done' }))).toBe(-1);
});

test('a headline that is typed on a previewed card reaches the clip, also after all ticks came and went', () => {
  const second = card(100, 110);
  const editor = openCards({ waveRecommendations: [card(30, 50), second] });
  const { onPreviewRecommendation, onSelectAllRecommendations, onUpdateRecCopy } = cardCallbacks(editor);
  // The preview makes the second card the clip while the first keeps its tick, so the ticks don't
  // tell where the clip comes from.
  onPreviewRecommendation(1, second, [0]);
  onSelectAllRecommendations(true, [0, 1]);
  onSelectAllRecommendations(false, []);
  onUpdateRecCopy(1, { headline: '직접 쓴 제목', headlineEdited: true });
  expect(editor.p).toMatchObject({ start: 100, headline: '직접 쓴 제목' });
});

// The second row marks the first card's texts as typed. These must not stick to the clip either,
// once it is the second card's.
test.each([{}, { headlineEdited: true, reinterpretationEdited: true }])(
  'a card that is played while all are ticked has its own texts once none is (those of the first: %j)',
  typed => {
    const [first, second] = [card(30, 50, typed), card(100, 110)];
    const editor = openCards({ waveRecommendations: [first, second] });
    const callbacks = cardCallbacks(editor);
    callbacks.onToggleRecommendation(0, true, [0]);
    callbacks.onSelectAllRecommendations(true, [0, 1]);
    callbacks.onPreviewRecommendation(1, second, [0, 1]);
    // While both are ticked the clip plays the second card but keeps the headline of the first,
    // which belongs to the joined clip.
    expect(editor.p).toMatchObject({ start: 100, headline: '제목 30' });
    callbacks.onSelectAllRecommendations(false, []);
    expect(editor.p).toMatchObject({ start: 100, headline: '제목 100', reinterpretationEdited: false });
    // The commentary is made from what is said between 100 and 110 s.
    expect(editor.p.reinterpretationNote).toContain('다른 구간');

    // What was written for the clip itself is nobody else's.
    Object.assign(editor.p, { headline: '내 제목', reinterpretationNote: '내 해설', reinterpretationEdited: true });
    // Texts that belong to no card survive all ticks coming and going.
    callbacks.onSelectAllRecommendations(true, [0, 1]);
    callbacks.onSelectAllRecommendations(false, []);
    expect(editor.p).toMatchObject({ headline: '내 제목', reinterpretationNote: '내 해설' });
  },
);

test('the texts of a card still reach the clip after its tick is gone', () => {
  const editor = openCards();
  const { onToggleRecommendation: tick, onUpdateRecCopy } = cardCallbacks(editor);
  tick(0, true, [0]);
  tick(1, true, [0, 1]);
  tick(0, false, [1]);
  tick(1, false, []);
  // No card is ticked any more. The clip still is the second card, and that decides where the text
  // goes.
  onUpdateRecCopy(1, { headline: '직접 쓴 제목', headlineEdited: true });
  expect(editor.p).toMatchObject({ start: 100, headline: '직접 쓴 제목' });
});

test('a headline that was typed for the clip gives way only to one that was typed for a card', () => {
  const cards = [card(30, 50), card(100, 110)];
  const editor = openCards({ waveRecommendations: cards }, { headline: '직접 쓴 제목', _globalHeadlineEdited: true });
  const { onPreviewRecommendation: preview, onToggleRecommendation: tick, onUpdateRecCopy } = cardCallbacks(editor);
  preview(1, card(100, 110), [1]);
  // The preview is also handed the typed headline, so the stage doesn't show the card's for a
  // moment.
  const heard = expect.objectContaining({ clip: expect.objectContaining({ headline: '직접 쓴 제목' }) });
  expect(editor.startRangePreview).toHaveBeenCalledWith([heard]);
  tick(0, true, [0]);
  expect(editor.p).toMatchObject({ start: 30, headline: '직접 쓴 제목' });

  // A headline that is typed on the card of the clip is newer and replaces the one typed for the
  // clip. From then on the clip's belongs to a card, so the next card may bring its own.
  onUpdateRecCopy(0, { headline: '첫 구간', headlineEdited: true });
  expect(editor.p.headline).toBe('첫 구간');
  tick(1, true, [1]);
  expect(editor.p.headline).toBe('제목 100');
});

test('typing in a line of a card keeps the commentary that the creator wrote', () => {
  const own = { reinterpretationNote: '직접 쓴 해설', reinterpretationEdited: true };
  const editor = openCards({ waveRecommendations: [card(30, 50, own), card(100, 110)] });
  const { onUpdateRecCues } = cardCallbacks(editor);
  // The summary follows the new line, but a commentary marked as edited doesn't. The clip is this
  // card already, so no step of undo is added.
  onUpdateRecCues(0, [line(31, 35, '고친 대사입니다')], { _cuesEdited: true, activate: true });
  expect(editor.waveRecommendations[0]).toMatchObject({ ...own, summary: '고친 대사입니다' });
  expect(editor.p.subtitleCues).toMatchObject([{ text: '고친 대사입니다' }]);
  expect(editor.history.past).toEqual([]);

  // Another card becomes the clip by that, which is a step of undo.
  onUpdateRecCues(1, [line(101, 104, '옮겨 간 대사입니다')], { _cuesEdited: true, activate: true });
  expect(clipOf(editor).range).toEqual([100, 110]);
  expect(editor.history.past).toHaveLength(1);
});

test('going to a line of a card leaves its texts as they are', () => {
  const lines = [line(31, 35, '선크림은 먼저 발라요'), line(36, 40, '3분을 기다려 주세요')];
  const texts = { summary: '기획의 요약', reinterpretationNote: '기획이 쓴 해설' };
  const typed = { reinterpretationNote: '직접 쓴 해설', reinterpretationEdited: true };
  const editor = openCards({ waveRecommendations: [card(30, 50, texts), card(100, 110, typed)] });
  const { onUpdateRecCues } = cardCallbacks(editor);
  // Just a visit to the line: the card takes the lines, but they are not the creator's and rewrite
  // neither the summary nor the commentary.
  onUpdateRecCues(0, lines, { _cuesEdited: false, activate: true });
  expect(editor.waveRecommendations[0]).toMatchObject({ ...texts, cues: lines, _cuesEdited: false });

  // Also once a line is the creator's.
  Object.assign(editor.waveRecommendations[0] ?? {}, { _cuesEdited: true });
  // The flag says edited, but the lines are the same as before, so there is still nothing to
  // rewrite.
  onUpdateRecCues(0, lines, { _cuesEdited: true, activate: true });
  expect(editor.waveRecommendations[0]?.reinterpretationNote).toBe('기획이 쓴 해설');

  // The clip takes the commentary along with the card.
  onUpdateRecCues(1, transcript.slice(3), { _cuesEdited: false, activate: true });
  expect(editor.p).toMatchObject({ start: 100, ...typed });
});

test('the requests of a card reach the writer with the card that they are for', () => {
  const editor = openCards({ runAiTitleRecommendation: vi.fn(), runRecommendReinterpretation: vi.fn() });
  const { onUpdateRecCopy } = cardCallbacks(editor);
  // The two actions differ in `rerecommend`, and both have to carry the index of the card, since
  // the ticked one is the first.
  onUpdateRecCopy(1, { action: 'recommend-headline' });
  onUpdateRecCopy(1, { action: 'rerecommend-note' });
  expect(editor.runAiTitleRecommendation).toHaveBeenCalledWith({ targetRecIndex: 1, rerecommend: false });
  expect(editor.runRecommendReinterpretation).toHaveBeenCalledWith({ targetRecIndex: 1, rerecommend: true });
  expect(editor.activeCopyTarget).toBe('rec:1');

  onUpdateRecCopy(1, { action: 'jump-caption' });
  expect(editor).toMatchObject({ tab: 'caption', jumpedFromTab: 'trim' });
  expect(editor.focusEditorField).toHaveBeenCalledWith('#edit-headline');
});

test('a tap on a card’s tab leaves the common headline of a joined short on the screen', () => {
  const editor = openCards({ selectedWaveRecs: [0, 1] }, { segmentCopyMode: 'shared', headline: '공통 제목' });
  // Built after the editor exists, as the list is made from its ticked cards.
  editor.p.segmentCopy = buildSegmentCopyList(editor);
  copyTargetClicks[0]?.run(editor, 'rec:1', editor.dialog);
  // At 101 s the second part would show "제목 100" if the tap had switched the clip to texts of its
  // own for each part.
  expect(captionVisualAtTime(editor.p, 101).headline).toBe('공통 제목');
});

test('the texts of an open range are typed into it, and those of a card into the card', () => {
  const editor = openCards({ activeCopyTarget: 'rec:1' });
  Object.assign(editor, manualRanges(editor));
  editor.addManualRange();
  // Both ranges are made from the same clip, and the second one is open from here on.
  editor.addManualRange();
  const { onUpdateRecCopy } = cardCallbacks(editor);
  // The ranges come first, then the cards; the expectations below read the titles in this order.
  const titles = () => [...editor.manualSelections, ...editor.waveRecommendations].map(({ headline }) => headline);
  // The open range goes before the target "rec:1", so the text lands in the range and not in the
  // second card.
  editor.applyCopyPatchToActiveTarget({ headline: '구간 제목' });
  onUpdateRecCopy(1, { headline: '카드 제목' });
  expect(titles()).toEqual([undefined, '구간 제목', '제목 30', '카드 제목']);
  expect(editor.activeCopySnapshot()).toMatchObject({ headline: '구간 제목', tagPrefix: '' });
  expect(String(editor.copyTargetTabsMarkup())).toBe('');

  // This range plays the first card, also after it was trimmed.
  editor.selectManualRange(0);
  // Trimming to 45 must not break the link to the first card: what is typed on the card below
  // still reaches this range.
  editor.p.end = 45;
  editor.syncActiveSelection();
  onUpdateRecCopy(0, { headline: '새 제목' });
  onUpdateRecCopy(0, { action: 'jump-caption' });
  expect(editor).toMatchObject({ activeManualIndex: 0, p: { end: 45 } });
  // The second card isn't what the open range plays, so jumping to its texts makes it the clip,
  // and the range is left with what it had.
  onUpdateRecCopy(1, { action: 'jump-caption' });
  editor.applyCopyPatchToActiveTarget({ headline: '둘째 카드' });
  expect([editor.p.start, ...titles()]).toEqual([100, '새 제목', '구간 제목', '새 제목', '둘째 카드']);
});

test('the card that an open range plays has the texts that are typed for the range, and no other card shows them', () => {
  const editor = openCards({
    editorTranscript: [],
    waveRecommendations: [card(30, 50), card(100, 110, { headline: '' })],
  });
  Object.assign(editor, manualRanges(editor));
  editor.addManualRange();
  editor.applyCopyPatchToActiveTarget({ headline: '구간 제목' });
  // The first part takes the title of the range that plays it. The second has no headline and no
  // speech, so it gets the sample of the style and not the range's title.
  const parts = buildSegmentCopyList(editor, [0, 1])?.map(({ headline }) => headline);
  expect([editor.p.headline, ...(parts ?? [])]).toEqual([
    '구간 제목',
    '구간 제목',
    captionPreset(editor.p.style).headline,
  ]);
});

test('texts that are typed on a card reach its trimmed range while another one is open, and leave that one', () => {
  const editor = openCards();
  Object.assign(editor, manualRanges(editor));
  const { onPreviewRecommendation, onUpdateRecCopy } = cardCallbacks(editor);
  for (const [index, card] of editor.waveRecommendations.entries()) {
    onPreviewRecommendation(index, card, [index]);
    editor.addManualRange();
    // Each range ends 2 s before its card, at 48 and at 108, so they can't be matched by equal
    // times.
    editor.p.end -= 2;
    editor.syncActiveSelection();
  }
  const texts = () => editor.manualSelections.map(range => [range.headline, range.reinterpretationNote]);
  const [, open] = texts();
  // Typed in two steps, so the range must still be found when its headline already differs from
  // what it was at first.
  for (const headline of ['카', '카드 제목']) onUpdateRecCopy(0, { headline });
  onUpdateRecCopy(0, { reinterpretationNote: '카드 해설' });
  expect(texts()).toEqual([['카드 제목', '카드 해설'], open]);
  editor.selectManualRange(0);
  expect(editor.p).toMatchObject({ headline: '카드 제목', reinterpretationNote: '카드 해설' });
});

test('two collected ranges that share a second keep the titles that are typed for each, and for the card of one', () => {
  const editor = openCards();
  Object.assign(editor, manualRanges(editor));
  const { onPreviewRecommendation, onUpdateRecCopy } = cardCallbacks(editor);
  onPreviewRecommendation(0, card(30, 50), [0]);
  editor.addManualRange();
  editor.applyCopyPatchToActiveTarget({ headline: '첫 제목' });
  editor.addManualRange();
  // The second range shrinks to 49 to 50, which the first, 30 to 50, covers too. Sharing a second
  // with the card isn't enough to take over its texts.
  editor.p.start = 49;
  editor.applyCopyPatchToActiveTarget({ headline: '둘째 제목' });
  const titles = () => [...editor.manualSelections, ...editor.waveRecommendations].map(({ headline }) => headline);
  expect(titles()).toEqual(['첫 제목', '둘째 제목', '첫 제목', '제목 100']);
  // The open range is the second one, but the card belongs to the first, so the text goes there
  // and the open range keeps its own.
  onUpdateRecCopy(0, { headline: '카드 제목' });
  expect(titles()).toEqual(['카드 제목', '둘째 제목', '카드 제목', '제목 100']);
});

test('texts that are typed on a card stay out of the range of the card before it, which was made longer', () => {
  const editor = openCards({ waveRecommendations: [card(30, 50), card(52, 60)] });
  Object.assign(editor, manualRanges(editor));
  const { onPreviewRecommendation, onUpdateRecCopy } = cardCallbacks(editor);
  editor.addManualRange();
  // The first range now reaches to 58 and covers most of the second card, 52 to 60, without having
  // been made from it.
  editor.p.end = 58;
  editor.syncActiveSelection();
  onPreviewRecommendation(1, card(52, 60), [1]);
  // A copy, because the ranges may be changed in place; the comparison below would then hold
  // whatever happened.
  const before = structuredClone(editor.manualSelections);
  onUpdateRecCopy(1, { headline: '둘째 제목' });
  onUpdateRecCopy(1, { reinterpretationNote: '둘째 해설' });
  expect(editor.manualSelections).toEqual(before);
  expect(editor.p).toMatchObject({ start: 52, headline: '둘째 제목', reinterpretationNote: '둘째 해설' });

  // Also while it is open in a project that was opened again.
  editor.selectManualRange(0);
  // Without `madeFrom` there is just the span to go by, and the range from 30 to 58 still must not
  // take the second card's title.
  editor.madeFrom = undefined;
  onUpdateRecCopy(1, { headline: '새 제목' });
  expect(editor.p.headline).toBeUndefined();
});

test('a range that was made longer shares its texts with its card also after another card was played', () => {
  const untitled = [card(30, 50, { headline: '' }), card(100, 110, { headline: '' })];
  const editor = openCards({ editorTranscript: [], waveRecommendations: untitled });
  Object.assign(editor, manualRanges(editor));
  const { onPreviewRecommendation, onUpdateRecCopy } = cardCallbacks(editor);
  const playOther = () => onPreviewRecommendation(1, card(100, 110), [1]);
  editor.addManualRange();
  // The range is 2 s longer than its card and has to be recognised as the card's again after
  // another one was played.
  editor.p.end = 52;
  editor.syncActiveSelection();
  playOther();
  editor.selectManualRange(0);
  onUpdateRecCopy(0, { headline: '카드 제목' });
  expect(editor.p.headline).toBe('카드 제목');
  editor.applyCopyPatchToActiveTarget({ headline: '구간 제목' });
  playOther();
  // The range keeps what was typed for it, while the clip, now the untitled second card, shows
  // none of it.
  expect([editor.manualSelections[0]?.headline, editor.p.headline]).toEqual(['구간 제목', '']);
});

test('two ranges of one card each have the title that was typed for them', () => {
  const editor = openCards();
  Object.assign(editor, manualRanges(editor));
  editor.addManualRange();
  editor.applyCopyPatchToActiveTarget({ headline: '긴 편' });
  editor.addManualRange();
  // The second range lies wholly within the first and within the card, so only which one is open
  // tells them apart.
  Object.assign(editor.p, { start: 35, end: 45 });
  editor.applyCopyPatchToActiveTarget({ headline: '짧은 편' });
  editor.syncActiveSelection();
  expect(editor.manualSelections.map(({ headline }) => headline)).toEqual(['긴 편', '짧은 편']);
});

test('a song’s part that is called by another name leaves what was typed for an open range', () => {
  const song = { recommendKind: 'music' } as const;
  const editor = openCards({ waveRecommendations: [card(30, 50, song), card(100, 110, song)] });
  Object.assign(editor, manualRanges(editor));
  editor.addManualRange();
  editor.addManualRange();
  editor.applyCopyPatchToActiveTarget({ headline: '직접 쓴 제목' });
  const music = { targetDuration: 26, preRoll: 3, phraseStyle: 'custom', customPhrase: '떼창' } as const;
  // The new name of the part may change the automatic texts of the cards, but the open range has a
  // headline that was typed.
  editor.analysisCallbacks.onMusicTuningChange({ ...music, reason: 'phrase' });
  expect(editor.p.headline).toBe('직접 쓴 제목');
});
