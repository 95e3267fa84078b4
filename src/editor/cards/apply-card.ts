import type { Project } from '../../model/project';
import type { ManualSelection, TrimSnapshot } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import { isHeard, keptSegments, linesHeard, withOlderLines } from '../../timeline/kept-time';
import { sanitizeProjectCuts } from '../../timeline/tidy-cuts';
import { isSameSpan } from '../../timeline/times';
import { changed } from '../core/changed';
import type { CopyPatch, EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { cardClip, hasOwnHeadline, takeCommentary, takeHeadline } from './card-clip';
import { correctLines } from './card-copy';
import { clipCard, isTakeOf, loneCard, playsCard, showCards } from './card-list';
import { setCardLines, setSubtitles, showsLines } from './clip-edits';
import { hasOwnLines, linesInCard, linesOfSource, type Part, spokenOf } from './source-lines';

declare module '../core/state' {
  interface EditorCalls extends CardToClip {}
}

interface CardToClip {
  /** The card becomes the clip: range and cuts, and what `take` doesn't exclude. The caller brackets the trim edit. */
  applyCard(card: Recommendation, take?: { headline?: boolean; commentary?: boolean; cues?: boolean }): void;
  /** Copies corrected subtitles into the card of this range, so that choosing it again loses nothing. */
  keepCuesInCard(): void;
}

/** Between a card and the clip: a chosen card becomes the clip, and corrected subtitles go back into their card. */
export function cardToClip(editor: EditorState): CardToClip {
  return {
    applyCard(card, { headline = true, commentary = true, cues = true } = {}) {
      const { p } = editor;
      const before = editor.trimBefore ?? { ...p };
      editor.madeFrom = card;
      // What they tell of the cuts no longer holds: a later change of the range would drop the card's own.
      const whole = { cuts: undefined, joinedAt: [], autoSilence: undefined, silenceAnalysis: undefined };
      Object.assign(p, whole, cardClip(card));
      // The texts of parts that were joined earlier stay behind with them.
      if (loneCard(editor) >= 0) p.segmentCopy = undefined;
      if (headline) takeHeadline(p, card, editor.waveRecommendations);
      if (commentary) takeCommentary(p, card);
      if (cues) takeCues(editor, card, before);
      sanitizeProjectCuts(p);
      editor.trimmer?.setRange(p.start, p.end, p.cuts ?? null);
    },
    keepCuesInCard: () => keepCues(editor),
  };
}

/**
 * Makes the card's lines the subtitles. A card of which no speech is known leaves the clip those it has, unless the
 * creator has emptied it.
 */
function takeCues(editor: EditorState, card: Recommendation, before: TrimSnapshot): void {
  const { p, waveRecKind } = editor;
  const lines = linesInCard(editor, card, before);
  if (!lines.length && !card._cuesEdited) return;
  // Undo would take a clip that never had lines back to an empty list, without those that have come since.
  if (lines.length || p.subtitleCues) setSubtitles(p, linesHeard(lines, keptSegments(p)), waveRecKind);
  if (card._cuesEdited) p._subtitlesUserEdited = true;
}

/**
 * Takes the lines that the creator has changed on a card into the clip or a collected range that plays it, of which all
 * else stays. `before`: the lines that the card had.
 */
export function takeCorrections(
  { waveRecKind }: EditorState,
  card: Recommendation,
  before: SubtitleCue[],
  p: Project | ManualSelection,
): void {
  const { subtitleCues = [] } = p;
  const own = spokenOf(card.cues);
  const changed = without(own, before);
  const gone = without(before, own).filter(line => isHeard(line, changed) || !isHeard(line, own));
  const replaced = linesHeard(subtitleCues, gone);
  const left = subtitleCues.filter(line => !replaced.includes(line));
  // The clip can have its lines divided in another way than the card.
  const known = own.filter(line => changed.includes(line) || (isHeard(line, replaced) && !isHeard(line, left)));
  const lines = linesHeard(subtitleCues.length ? known : own, [...keptSegments(p), ...replaced]);
  setSubtitles(p, [...left, ...lines], waveRecKind);
}

const without = (lines: readonly SubtitleCue[], others: readonly SubtitleCue[]): SubtitleCue[] =>
  lines.filter(
    ({ start, text, hidden }) =>
      !others.some(line => line.start === start && line.text === text && Boolean(line.hidden) === Boolean(hidden)),
  );

/** Copies the clip's subtitles into the cards that it plays, and into those that know the same lines. */
function keepCues(editor: EditorState): void {
  const { p } = editor;
  // One that was made longer is no card's by its times, and a joined one plays several.
  const own = clipCard(editor);
  if (p.subtitleCues) tellCards(editor, p, card => card === own || playsCard(editor, card));
}

/**
 * Takes a line that was typed or hidden on a card into the collected ranges that play it: they are made into shorts of
 * their own. `before`: the lines that the card had.
 */
export function tellRanges(editor: EditorState, card: Recommendation, before: SubtitleCue[]): void {
  const changed = without(spokenOf(card.cues), before);
  for (const range of [...editor.manualSelections, ...(editor.p.manualSelections ?? [])]) {
    if (linesHeard(changed, keptSegments(range)).length) takeCorrections(editor, card, before, range);
  }
}

/**
 * Tells a card's lines to the others that play one which has changed, and to those that can be extended by one. `before`:
 * the lines that the card had. What an earlier release stored can differ from card to card, and stays so.
 */
export function tellOthers(editor: EditorState, card: Recommendation, before: SubtitleCue[]): void {
  const own = spokenOf(card.cues);
  const part = { ...cardClip(card), subtitleCues: own };
  const changed = [...without(own, before), ...without(before, own)];
  const isNear = (other: Recommendation) => other !== card && isHeard(other, changed);
  const hasNear = [...editor.waveRecommendations, ...(editor.cardsAside ?? [])].some(isNear);
  if (hasNear) {
    const { cues, _origCues } = card;
    tellCards(editor, part);
    Object.assign(card, { cues, _origCues });
  }
  const { trimmer } = editor;
  trimmer?.batch(() => {
    // The clip may not know of the change yet.
    trimmer.setCues(linesOfSource(editor, part, editor.p));
    if (hasNear) showCards(editor);
  });
}

/** Gives the cards the lines of a part that has changed: those that `takes` chooses, and all that have lines of it. */
function tellCards(editor: EditorState, part: Part, takes = (_: Recommendation) => false): void {
  const { waveRecommendations, cardsAside = [] } = editor;
  const lines = linesOfSource(editor, part, editor.p);
  const kept = keptSegments(part);
  const knowsThem = (card: Recommendation) => hasOwnLines(card) && isHeard(card, kept);
  const cards = [
    ...waveRecommendations.filter(card => takes(card) || knowsThem(card)),
    ...cardsAside.filter(knowsThem),
  ];
  for (const card of cards) {
    const inside = linesHeard(lines, [card]);
    // Cut parts that are restored later get their lines from here.
    card._origCues = structuredClone(withOlderLines(inside, card._origCues)).sort((a, b) => a.start - b.start);
    setCardLines(card, linesHeard(inside, keptSegments(cardClip(card))));
  }
}

/** Whether the collected range that is being edited plays just what this card does. */
export function isCollectedCard({ manualSelections, activeManualIndex }: EditorState, card: Recommendation): boolean {
  const range = manualSelections[activeManualIndex];
  const clip = cardClip(card);
  return Boolean(range && isSameSpan(range, clip, 0.001) && JSON.stringify(range.cuts) === JSON.stringify(clip.cuts));
}

/**
 * Takes texts that are about to be written for a card into its collected range as well, also where that was trimmed: it is
 * made into a short of its own. What was written for the range itself stays.
 */
export function tellTextsToRanges(editor: EditorState, card: Recommendation, texts: CopyPatch): void {
  const { manualSelections, p } = editor;
  const { headline, headlineEdited: _, ...commentary } = texts;
  for (const range of [...manualSelections, ...(p.manualSelections ?? [])]) {
    if (range.joinedAt?.length || !isTakeOf(editor, range, card)) continue;
    if (headline !== undefined && !hasOwnHeadline(range, [card])) range.headline = headline;
    const hasOwnNote = range.reinterpretationEdited && range.reinterpretationNote !== card.reinterpretationNote;
    if (!hasOwnNote) Object.assign(range, commentary);
  }
}

/** Leaves the collected range that is being edited for another card: the clip is a loose range then. */
export function leaveCollectedRange(editor: EditorState, card: Recommendation): void {
  const { p, manualSelections, activeManualIndex } = editor;
  if (!manualSelections[activeManualIndex] || isCollectedCard(editor, card)) return;
  editor.activeManualIndex = -1;
  p.manualSelectionId = undefined;
  editor.trimmer?.setSelections(manualSelections, -1);
}

/**
 * Makes lines that the creator has corrected the subtitles of the clip, and of its card, as one step of undo. One line
 * that is corrected doesn't turn them on: `autoSubtitles` is for what does.
 */
export function setCorrectedLines(
  editor: EditorState,
  subtitleCues: SubtitleCue[],
  { autoSubtitles = showsLines(editor.p) } = {},
): void {
  trimStep(editor, () => {
    correctLines(editor, () => {
      const { p } = editor;
      const beside = without(subtitleCues, p.subtitleCues ?? []).filter(line => !isHeard(line, keptSegments(p)));
      Object.assign(p, { subtitleCues, autoSubtitles, _subtitlesUserEdited: true });
      editor.keepCuesInCard();
      // The clip knows lines that only other cards play.
      if (beside.length) tellCards(editor, { ...p, cuts: beside, subtitleCues: beside });
    });
    changed(editor, 'lines', 'copy');
  });
}
