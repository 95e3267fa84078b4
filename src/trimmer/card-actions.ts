/*
 * Turns what is done to the controls of the recommendation cards into changes of the trimmer's
 * state. The listeners in `audio-trimmer.ts` look an action up by the hook of the control, in the
 * map for clicks, finished changes or typing, and run it within a batch. An action finds its card
 * from the hook's value, writes to the trimmer or the card in place, and then reports to the
 * caller through `t.options`. The order matters: the caller may answer by setting new cards at
 * once, so the state has to be settled before it is told. Actions that need the range to move do
 * so inside `edit`.
 */
import { normalizeMusicClimaxConfig, type RawMusicSettings, resolveMusicPhraseMeta } from '../copy/music-settings';
import type { TimeSpan } from '../model/ranges';
import type { RecommendKind } from '../model/recommendation';
import { resolveSegmentLevelStyle } from '../render/frame/segment-levels';
import { keptSpan } from '../timeline/kept-time';
import { clamp } from '../timeline/times';
import { adjacentCueForRec, ensureRecCopyFields, kindOf } from './card-lines';
import {
  addLine,
  deleteLine,
  extendCard,
  hideLine,
  jumpToLine,
  moveToCard,
  type Place,
  restorePart,
  splitLine,
  tickAlone,
  typeLine,
} from './line-actions';
import { afterNextPaint } from './trimmer-batch';
import { edit, seek, stopPreview } from './trimmer-edits';
import type { CombineChoices, MusicTuning, RecCopyPatch } from './trimmer-options';
import { isPlaying, MAX_SELECTED, type Side, selectedIndexes, type Trimmer } from './trimmer-state';
import { focusRangeInView, scrollTimeIntoView } from './trimmer-track';

// What the controls of the recommendations do, by their hooks: `recPreview` is `data-rec-preview`.

/** What a control does; `value` is that of its hook. */
type Action = (t: Trimmer, value: string, control: HTMLElement) => void;
/**
 * The keys must match the names in `dataset`. If a control has several hooks, the first one found
 * in the map is the one that runs.
 */
export type Actions = Record<string, Action>;

/** The place that a hook's value names: a card, "2", or a line or part of one, "2:5". */
function placeOf(t: Trimmer, value: string): Place | undefined {
  // What isn't a number becomes NaN, so "2" and "2:prev" both name card 2 and no line of it.
  const [index = Number.NaN, line = Number.NaN] = value.split(':').map(Number);
  const card = t.recommendations[index];
  // Answers undefined for a card that has gone, for example when new results came in with fewer
  // cards.
  return card && { card, index, line };
}

/**
 * Spares the actions below the check for a missing card: the press is then ignored.
 */
const onCard =
  (run: (t: Trimmer, place: Place, control: HTMLElement) => void): Action =>
  (t, value, control) => {
    const place = placeOf(t, value);
    if (place) run(t, place, control);
  };

/** The action of a control for the line before or after a card, whose hook says "2:prev" or "2:next". */
const onNeighbour =
  (run: (t: Trimmer, place: Place, side: Side) => void): Action =>
  (t, value) => {
    const place = placeOf(t, value);
    // Whatever doesn't end in "prev" counts as the line after the card.
    if (place) run(t, place, value.endsWith('prev') ? 'prev' : 'next');
  };

/**
 * Changes nothing here. The caller is asked for the text and brings it back later, as an update of
 * the card.
 */
const askForCopy = (action: Extract<RecCopyPatch, { action: string }>['action']) =>
  onCard((t, { index }) => t.options.onUpdateRecCopy?.(index, { action }));

const recommendHeadlines =
  (rerecommend: boolean, isShared: boolean): Action =>
  t => {
    // The buttons for a shared headline ask for one text in either mode; the others ask for one
    // per segment unless the mode is shared.
    const perSegment = !isShared && t.combineCopyMode !== 'shared';
    t.options.onRecommendCombinedHeadline?.(selectedIndexes(t), { rerecommend, perSegment });
  };

export const recClicks: Actions = {
  // Lines
  recCueSplit: onCard((t, place, control) => {
    // The text in the field may be ahead of the stored line, so it is what gets split, at the
    // caret. Without a field the stored text is used and no position is given.
    const field = control.parentElement?.querySelector('textarea');
    splitLine(t, place, field?.value ?? place.card.cues[place.line]?.text ?? '', field?.selectionStart);
  }),
  recCueTime: onCard(jumpToLine),
  recRestoreCut: onCard(restorePart),
  recCueDel: onCard(deleteLine),
  recCueHide: onCard(hideLine),
  recAddCue: onCard(addLine),
  recExtendCue: onNeighbour(extendCard),
  recToggleHideSubs: onCard(hideAllLines),

  // Playback
  recCuePlay: onCard(playLine),
  recAdjSeek: onNeighbour(playNeighbour),
  recPlayAdded: onCard(playAdded),
  recPreview: onCard(preview),

  // How segments are looked for
  recKind: (t, kind) => setKind(t, kind === 'music' ? 'music' : 'talk'),
  recAcceptMusic: t => setKind(t, 'music'),
  recDismissMusic(t) {
    t.musicSuggestion = undefined;
    t.options.onDismissMusicSuggestion?.();
  },
  recCount: (t, count) => setCount(t, Number(count)),
  // The field for a phrase of one's own gets the focus after the repaint, as it need not be there
  // before the style is chosen.
  recMusicPhrase(t, phraseStyle) {
    tune(t, { phraseStyle }, { reason: 'phrase' });
    if (t.music.phraseStyle === 'custom') focusField(t, '[data-rec-music-custom]');
  },
  recMusicLen: (t, seconds) => tune(t, { targetDuration: Number(seconds) }),
  // The step is signed and added to the present length; `tune` then normalizes the result.
  recMusicLenStep: (t, step) => tune(t, { targetDuration: t.music.targetDuration + Number(step) }),
  recMusicPreroll: (t, seconds) => tune(t, { preRoll: Number(seconds) }),
  // Stops at 0: with a lead of 1 second, a step of -2 gives 0 and not -1.
  recMusicPreStep: (t, step) => tune(t, { preRoll: Math.max(0, t.music.preRoll + Number(step)) }),

  // Selection and drawers
  recSelectAll(t, _, control) {
    const isAll = control.getAttribute('value') === 'all';
    // Ticks the first cards up to the limit. With any value but "all" the selection is emptied.
    const cards = isAll ? [...t.recommendations.keys()].slice(0, MAX_SELECTED) : [];
    t.selectedRecs = new Set(cards);
    t.options.onSelectAllRecommendations?.(isAll, cards);
  },
  recToggleCopy: onCard((t, { index }) => {
    toggle(t.expandedCopySet, index);
    t.options.onUpdateRecCopy?.(index, { activate: true });
  }),
  recToggleTranscript: onCard(toggleLines),
  recCollapseTranscript: onCard(toggleLines),
  recEditSubtitles: onCard((t, { card, index }) => {
    // Ticks this card alone before the editor opens, and the range moves to it first, so that the
    // caller finds both already pointing at the card.
    tickAlone(t, index);
    edit(t, () => {
      moveToCard(t, card);
      t.options.onEditSubtitles?.(index, card);
    });
  }),

  // Headline and commentary
  recRerecommendHeadline: askForCopy('rerecommend-headline'),
  recRecommendHeadline: askForCopy('recommend-headline'),
  recRecommendNote: askForCopy('recommend-note'),
  recRerecommendNote: askForCopy('rerecommend-note'),
  recJumpCopy: askForCopy('jump-caption'),

  // Combined shorts
  recCopyMode(t, mode) {
    t.combineCopyMode = mode === 'shared' ? 'shared' : 'per-segment';
    t.options.onSegmentCopyModeChange?.(t.combineCopyMode);
  },
  recPickShared(t, value) {
    const [kind, index] = value.split(':');
    // Checked before anything changes, so a card that has gone doesn't switch the mode either.
    // `onCard` won't do here, since the value has the index second, as in "note:2".
    if (!t.recommendations[Number(index)]) return;
    t.combineCopyMode = 'shared';
    const pickKind = kind === 'note' ? 'note' : 'headline';
    t.options.onSegmentCopyModeChange?.('shared', { pickKind, pickIndex: Number(index) });
  },
  recLevelStyle(t, segmentLevelStyle) {
    t.combineLevelStyle = resolveSegmentLevelStyle({ segmentLevelStyle });
    // Choosing a style says that the label is wanted, so it is switched on as well.
    t.combineSegmentLevel = true;
    reportLevel(t);
    if (t.combineLevelStyle === 'custom') focusField(t, '[data-rec-level-custom]');
  },
  recHeadlineRec: recommendHeadlines(false, false),
  recHeadlineRerec: recommendHeadlines(true, false),
  recSharedHeadlineRec: recommendHeadlines(false, true),
  recSharedHeadlineRerec: recommendHeadlines(true, true),
  recRerecommend(t) {
    // Asking for new commentary switches it on, so that what comes back is also shown.
    t.combineReinterp = true;
    t.options.onRecommendCombinedCommentary?.(selectedIndexes(t), { rerecommend: true });
  },
  recGenerate(t, value) {
    // These choices go along only when the segments are joined; separate shorts are asked for
    // without them.
    const choices: CombineChoices = {
      showSegmentLevel: t.combineSegmentLevel,
      segmentLevelStyle: t.combineLevelStyle,
      segmentLevelCustom: t.combineLevelCustom,
      showReinterpretation: t.combineReinterp,
    };
    const clockMode = t.combineBetweenClock ? 'between' : 'none';
    t.options.onGenerateRecommended?.(
      selectedIndexes(t),
      value === 'combine'
        ? { combine: true, segmentCopyMode: t.combineCopyMode, clockMode, ...choices }
        : { combine: false },
    );
  },
};

/** What happens when a check box changes, or the custom phrase is finished. */
export const recChanges: Actions = {
  recCheck(t, value, control) {
    const index = Number(value);
    if (!(control instanceof HTMLInputElement)) return;
    // The new card isn't in the set yet, so reaching the limit already means that this one is too
    // many. The box is set back by hand and nothing is reported. Setting `checked` from code fires
    // no change event, so this doesn't run again.
    if (control.checked && selectedIndexes(t).length >= MAX_SELECTED) {
      control.checked = false;
      return;
    }
    if (control.checked) t.selectedRecs.add(index);
    else t.selectedRecs.delete(index);
    t.options.onToggleRecommendation?.(index, control.checked, selectedIndexes(t));
  },
  recShowReinterp: onCard((t, { card, index }, control) => {
    card.showReinterpretation = isChecked(control);
    if (card.showReinterpretation && !card.reinterpretationNote?.trim()) {
      // An empty note can't be the creator's own work, so the mark is cleared before
      // `ensureRecCopyFields` looks at the card.
      card.reinterpretationEdited = false;
      ensureRecCopyFields(t, card);
    }
    // Read after that call, so the report carries what the card holds by then.
    const { showReinterpretation, reinterpretationNote, reinterpretationEdited } = card;
    t.options.onUpdateRecCopy?.(index, { showReinterpretation, reinterpretationNote, reinterpretationEdited });
  }),
  recBetweenClock(t, _, control) {
    t.combineBetweenClock = isChecked(control);
    const clockMode = t.combineBetweenClock ? 'between' : 'none';
    t.options.onSegmentLevelChange?.({ clockMode, showCenterClock: false });
  },
  recReinterp(t, _, control) {
    t.combineReinterp = isChecked(control);
    t.options.onSegmentLevelChange?.({ showReinterpretation: t.combineReinterp });
  },
  recSegmentLevel(t, _, control) {
    t.combineSegmentLevel = isChecked(control);
    reportLevel(t);
  },
  // Runs once when the field is left. The entry of the same name in `recInputs` runs at each
  // letter and is marked silent, so the caller can wait for this one before doing anything slow.
  recMusicCustom: (t, _, control) => typePhrase(t, textOf(control), { reason: 'phrase' }),
};

/** What happens while a text is being typed. */
export const recInputs: Actions = {
  recHeadlineInput: onCard((t, { card, index }, control) => {
    card.headline = textOf(control);
    // Marks the headline as typed by hand, and tells the caller so along with the text.
    card.headlineEdited = true;
    t.options.onUpdateRecCopy?.(index, { headline: card.headline, headlineEdited: true });
  }),
  recReinterpInput: onCard((t, { card, index }, control) => {
    const reinterpretationNote = textOf(control);
    // The text decides whether the commentary is shown: clearing the field, or leaving just
    // spaces, switches it off.
    const showReinterpretation = reinterpretationNote.trim() !== '';
    const patch = { reinterpretationNote, reinterpretationEdited: true, showReinterpretation };
    Object.assign(card, patch);
    t.options.onUpdateRecCopy?.(index, patch);
  }),
  recCueText: onCard((t, place, control) => typeLine(t, place, textOf(control))),
  recMusicCustom: (t, _, control) => typePhrase(t, textOf(control), { reason: 'phrase-input', silent: true }),
  recLevelCustom(t, _, control) {
    t.combineLevelCustom = textOf(control);
    reportLevel(t);
  },
};

/**
 * Answers an empty text for a control that can't be typed in.
 */
const textOf = (control: HTMLElement) =>
  control instanceof HTMLInputElement || control instanceof HTMLTextAreaElement ? control.value : '';
const isChecked = (control: HTMLElement) => control instanceof HTMLInputElement && control.checked;

function toggle(set: Set<number>, index: number): void {
  // `delete` says whether the index was there, so one call both tests and removes it.
  if (!set.delete(index)) set.add(index);
}

/**
 * Serves the button that opens the lines and the one that closes them. It flips the state, so what
 * it does depends on whether the card is open now.
 */
function toggleLines(t: Trimmer, { index }: Place): void {
  toggle(t.expandedRecSet, index);
  t.options.onToggleExpandRecommendation?.([...t.expandedRecSet]);
}

/** Gives the focus to a field that the next repaint brings. */
function focusField(t: Trimmer, selector: string): void {
  // Waits for a frame because the field may not exist until the repaint after this action. If it
  // still isn't there, nothing happens.
  requestAnimationFrame(() => t.parts.panel.querySelector<HTMLElement>(selector)?.focus());
}

// A search takes a while, so the button that asks for one is painted first.

function setCount(t: Trimmer, count: number): void {
  // Pressing the number that is already chosen must not start another search.
  if (count === t.recommendCount) return;
  t.recommendCount = count;
  afterNextPaint(t, () => t.options.onRecommendationCountChange?.(count));
}

function setKind(t: Trimmer, kind: RecommendKind): void {
  if (kind === t.recommendKind) return;
  t.recommendKind = kind;
  // Changing to songs answers the suggestion, so it goes.
  if (kind === 'music') t.musicSuggestion = undefined;
  afterNextPaint(t, () => t.options.onRecommendationKindChange?.(kind));
}

function tune(t: Trimmer, change: RawMusicSettings, why?: Pick<MusicTuning, 'reason'>): void {
  // The change goes over the present settings and the whole is normalized, so the caller is told
  // the values in force and not the ones asked for.
  t.music = normalizeMusicClimaxConfig({ ...t.music, ...change });
  t.options.onMusicTuningChange?.({ ...t.music, ...why });
}

/**
 * Takes the custom phrase as it is typed. Songs carry it in their texts, so their cards take it along letter by letter.
 */
function typePhrase(t: Trimmer, customPhrase: string, why: Pick<MusicTuning, 'reason' | 'silent'>): void {
  // Stores the phrase just as typed, without normalizing it, since it may be half finished.
  t.music = { ...t.music, phraseStyle: 'custom', customPhrase };
  const phrase = resolveMusicPhraseMeta(t.music);
  for (const card of t.recommendations) {
    // Cards that aren't songs keep their texts. Songs are written to directly, without waiting for
    // the caller to send new cards.
    if (kindOf(t, card) !== 'music') continue;
    card.musicPhraseStyle = 'custom';
    card.musicCustomPhrase = phrase.customPhrase;
    card.peakBadge = phrase.peakBadge;
  }
  t.options.onMusicTuningChange?.({ ...t.music, ...why });
}

function reportLevel(t: Trimmer): void {
  t.options.onSegmentLevelChange?.({
    showSegmentLevel: t.combineSegmentLevel,
    segmentLevelStyle: t.combineLevelStyle,
    segmentLevelCustom: t.combineLevelCustom,
  });
}

function hideAllLines(t: Trimmer, { card, index }: Place): void {
  // Flips what this card shows now, its own setting before the common one, and gives the result to
  // all cards. If this card is hidden and the others aren't, one press shows the lines everywhere.
  const isHidden = !(card.hideSubtitles ?? t.hideAllSubtitles);
  t.hideAllSubtitles = isHidden;
  for (const other of t.recommendations) other.hideSubtitles = isHidden;
  // A caller that handles this gives its own answer; the toast is for one that doesn't.
  if (t.options.onToggleHideSubtitles) t.options.onToggleHideSubtitles(isHidden, index);
  else {
    t.options.toast(isHidden ? '글자가 안 맞을 때 영상만 깔끔하게 보이도록 자막을 숨겼어요.' : '자막을 다시 표시해요.');
  }
}

function preview(t: Trimmer, { card, index }: Place): void {
  // The same button starts and stops, so a press on the card that plays must not move the range
  // again.
  if (isPlaying(t, index)) {
    stopPreview(t);
    return;
  }
  t.extendPlayFrom = undefined;
  // Comes before the report below, which hands over the ticked cards. A selection that already
  // exists is left as it is.
  if (!t.selectedRecs.size) t.selectedRecs.add(index);
  edit(t, () => {
    moveToCard(t, card);
    focusRangeInView(t, keptSpan(card));
    // Moving the range has ended the preview of another card. From here on it is this one that plays.
    t.playingRecIndex = index;
    if (t.options.onPreviewRecommendation) t.options.onPreviewRecommendation(index, card, selectedIndexes(t));
    else t.options.onPlay();
  });
}

/** When the playing of a line ends: after 0.4 s at least, and after 2.5 s for a line without an end. */
function lineEnd({ start, end }: TimeSpan): number {
  // 10–14 ends at 14, 10–10.2 at 10.4, and 10–10 at 12.5. An end that is NaN fails the comparison
  // too and gets the 2.5 seconds.
  return end > start ? Math.max(start + 0.4, end) : start + 2.5;
}

function playLine(t: Trimmer, { card, index, line: cIdx }: Place): void {
  const line = card.cues[cIdx];
  if (!line || !Number.isFinite(line.start)) return;
  const { duration } = t.options;
  const start = Math.max(0, line.start);
  // NaN for the last line makes the comparison below false, so the end of the source is then the
  // limit.
  const next = card.cues[cIdx + 1]?.start ?? Number.NaN;
  // A line stops where the next one starts: 100–105 with the next at 103 plays to 103. A next line
  // within 0.25 seconds is disregarded, as hardly anything would be heard; with one at 100.2 the
  // line plays to 105.
  const limit = next > start + 0.25 ? Math.min(next, duration) : duration;
  const end = Math.min(limit, lineEnd({ start, end: line.end }));
  // A line plays now and not the card, so the card's button must not offer to stop it.
  t.playingRecIndex = -1;
  scrollTimeIntoView(t, start);
  const played = { key: `rec:${index}:${cIdx}`, start, end, text: line.text, rIdx: index, cIdx };
  if (t.options.onPlayCueLine) t.options.onPlayCueLine(played);
  else seek(t, start);
}

function playNeighbour(t: Trimmer, { card, index }: Place, side: Side): void {
  // The line offered lies outside the card. The range isn't changed; it can be heard before the
  // card is extended by it.
  const offer = adjacentCueForRec(t, card, card.cues, side);
  if (!offer) return;
  const start = Math.max(0, offer.cue.start);
  const end = Math.min(t.options.duration, lineEnd({ start, end: offer.cue.end }));
  t.playingRecIndex = -1;
  scrollTimeIntoView(t, start);
  if (t.options.onPlayCueLine) {
    t.options.onPlayCueLine({ key: `adj:${index}:${side}`, start, end, text: offer.cue.text, rIdx: index });
    return;
  }
  // Without a handler for lines only the playhead can be moved, so a running preview is ended
  // first.
  stopPreview(t);
  seek(t, start);
}

function playAdded(t: Trimmer, { card, index }: Place): void {
  const span = keptSpan(card);
  const { extendPlayFrom: added } = t;
  // Starts where the card was last extended, if it was this card, and otherwise at its beginning.
  // At least 0.08 seconds are left to play: with a span of 100–126, a time of 126 becomes 125.92.
  const time = added?.rIdx === index ? clamp(added.time, span.start, span.end - 0.08) : span.start;
  // Used once: the next press starts at the beginning of the card, unless it has been extended
  // again.
  t.extendPlayFrom = undefined;
  if (t.options.onPlayFrom) t.options.onPlayFrom(index, card, time);
  else t.options.onPlay();
}
