import type { TrimSnapshot } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import type { SubtitleCue } from '../../model/transcript';
import { isHeard, keptSegments, linesHeard } from '../../timeline/kept-time';
import { sanitizeProjectCuts } from '../../timeline/tidy-cuts';
import { isSameSpan } from '../../timeline/times';
import { changed } from '../core/changed';
import type { EditorState } from '../core/state';
import { trimStep } from '../core/trim-step';
import { cardClip, takeCommentary, takeHeadline } from './card-clip';
import { correctLines } from './card-copy';
import { clipCard } from './card-list';
import { setCardLines, setSubtitles, showsLines } from './clip-edits';
import { recTranscriptCues } from './cue-data';
import { linesLeft } from './lines-made';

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
      if (headline) takeHeadline(p, card, editor.waveRecommendations);
      if (commentary) takeCommentary(p, card);
      if (cues) takeCues(editor, card);
      if (!card._cuesEdited) bringBackLines(editor, before);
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
function takeCues({ p, editorTranscript, waveRecKind }: EditorState, card: Recommendation): void {
  const lines = recTranscriptCues(editorTranscript, card, waveRecKind);
  if (!lines.length && !card._cuesEdited) return;
  setSubtitles(p, linesHeard(lines, keptSegments(p)), waveRecKind);
  if (card._cuesEdited) p._subtitlesUserEdited = true;
}

/**
 * Gives a clip without a line those that it had here last. What was recognised for its subtitles alone is known only to
 * the steps of undo once it has become another card.
 */
function bringBackLines({ p, history }: EditorState, before: TrimSnapshot): void {
  const { subtitleCues = [] } = p;
  const kept = keptSegments(p);
  if (linesHeard(subtitleCues, kept).length) return;
  const left = linesHeard(linesLeft([...history.past, before]), kept);
  if (left.length) p.subtitleCues = [...subtitleCues, ...structuredClone(left)].sort((a, b) => a.start - b.start);
}

/**
 * Takes the lines that the creator has corrected on a card into the clip that plays it. All else of the clip stays, also
 * lines that were corrected there and never came to the card, which had those of `before`.
 */
export function takeCorrections(
  { p, editorTranscript, waveRecKind }: EditorState,
  card: Recommendation,
  before: SubtitleCue[],
): void {
  const { subtitleCues = [] } = p;
  const isNew = ({ start, text, hidden }: SubtitleCue) =>
    !subtitleCues.length ||
    !before.some(line => line.start === start && line.text === text && Boolean(line.hidden) === Boolean(hidden));
  const lines = recTranscriptCues(editorTranscript, card, waveRecKind).filter(isNew);
  const said = card.cues.filter(cue => !cue.standIn && isNew(cue));
  // The clip knows lines beside its range too, for when that grows again.
  const known = linesHeard(lines, [...keptSegments(p), ...subtitleCues]);
  setSubtitles(p, [...known, ...subtitleCues.filter(line => !isHeard(line, said))], waveRecKind);
  p._subtitlesUserEdited = true;
}

/**
 * Copies the clip's subtitles into its card. What the clip doesn't play stays as the card has it, but for the lines that
 * the clip knows as well: it can have been longer.
 */
function keepCues(editor: EditorState): void {
  const { p, editorTranscript, waveRecKind } = editor;
  const card = clipCard(editor);
  if (!card || !p.subtitleCues) return;
  const corrected = linesHeard(p.subtitleCues, [card]);
  const known = [...keptSegments(p), ...corrected];
  const withCorrections = (lines: SubtitleCue[]) =>
    structuredClone([...lines.filter(line => !isHeard(line, known)), ...corrected]).sort((a, b) => a.start - b.start);

  const lines = recTranscriptCues(editorTranscript, card, waveRecKind);
  // Cut parts that are restored later get their lines from here.
  card._origCues = withCorrections(card._origCues ?? lines);
  setCardLines(card, withCorrections(lines));
}

/** Whether the collected range that is being edited plays just what this card does. */
export function isCollectedCard({ manualSelections, activeManualIndex }: EditorState, card: Recommendation): boolean {
  const range = manualSelections[activeManualIndex];
  const clip = cardClip(card);
  return Boolean(range && isSameSpan(range, clip, 0.001) && JSON.stringify(range.cuts) === JSON.stringify(clip.cuts));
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
      Object.assign(editor.p, { subtitleCues, autoSubtitles, _subtitlesUserEdited: true });
      editor.keepCuesInCard();
    });
    changed(editor, 'lines', 'copy');
  });
}
