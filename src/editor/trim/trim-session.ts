import type { KeptSegment, TimeSpan, TrimSnapshot } from '../../model/ranges';
import type { Recommendation } from '../../model/recommendation';
import { keptSegments, linesHeard, segmentsInside, withOlderLines } from '../../timeline/kept-time';
import { sanitizeProjectCuts } from '../../timeline/tidy-cuts';
import {
  clipTexts,
  isSameTrim,
  recordTrim,
  redoTrim,
  replacedTexts,
  textsWhere,
  trimSnapshot,
  undoTrim,
} from '../../timeline/trim-history';
import type { CutOutResult } from '../../timeline/trim-range';
import type { RangeCallbacks } from '../../trimmer/audio-trimmer';
import { chooseCard, clipCard, loneCard } from '../cards/card-list';
import { addLinesAtEdges, fieldsOfRange, fitCards, keptAfterMove, setSubtitles, textsOf } from '../cards/clip-edits';
import { recTranscriptCues } from '../cards/cue-data';
import { linesInCard, linesOfSource } from '../cards/source-lines';
import { changed, changedInPlace } from '../core/changed';
import type { EditorState } from '../core/state';

declare module '../core/state' {
  interface EditorCalls extends TrimSession {}
}

interface TrimSession {
  /** Begins a change of range, cuts or lines that can be undone. While one is under way, it begins no other. */
  beginTrimEdit(): void;
  /** Ends the change that `beginTrimEdit` began, and records it as one step of undo. */
  finishTrimEdit(): void;
  restoreTrimEdit(direction: 'undo' | 'redo'): void;
  readonly rangeCallbacks: Required<Pick<RangeCallbacks, 'onChange' | 'onCutOut' | 'onResetRange'>>;
}

/** Changes of the range and its cuts, each of which can be undone, and what the trimmer tells of them. */
export function trimSession(editor: EditorState): TrimSession {
  return {
    beginTrimEdit: () => begin(editor),
    finishTrimEdit: () => finish(editor),
    restoreTrimEdit: direction => restore(editor, direction),
    rangeCallbacks: {
      onChange: (range, seekTime, cuts) => changeRange(editor, range, seekTime, cuts),
      onCutOut: result => noteCutOut(editor, result),
      onResetRange: range => resetRange(editor, range),
    },
  };
}

function begin(editor: EditorState): void {
  editor.rangePreview?.stop();
  if (editor.trimBefore) return;
  setHistory(editor, historyNow(editor));
  editor.trimBefore = { ...trimSnapshot(editor.p), texts: clipTexts(editor.p) };
  editor.edgesMoved = false;
}

/**
 * The history with the edit that is under way. Lines that were typed between two edits are a step too: undo takes them
 * back alone.
 */
function historyNow({ history, trimBefore, trimAfter, p }: EditorState): EditorState['history'] {
  const now = trimSnapshot(p);
  if (trimBefore) {
    const { texts, ...before } = trimBefore;
    // Another collected range has its own.
    const isSameRange = before.manualSelectionId === now.manualSelectionId;
    return recordTrim(history, isSameRange ? { ...before, texts: replacedTexts(texts, clipTexts(p)) } : before, now);
  }
  const hasTyped = trimAfter?.subtitleCues && isSameTrim({ ...trimAfter, subtitleCues: now.subtitleCues }, now);
  return hasTyped ? recordTrim(history, trimAfter, now) : history;
}

function finish(editor: EditorState): void {
  const { trimBefore: before, p, trimmer } = editor;
  if (!before) return;
  // A card or a collected range that was chosen has the lines that the creator left it.
  if (editor.edgesMoved) addLinesAtEdges(p, before, linesOfSource(editor));
  // Parts that have grown together are one, also when a line is cut out where they met.
  if (p.joinedAt?.length && !p.cuts?.length) p.joinedAt = [];
  const history = historyNow(editor);
  // A tap on the range begins an edit too, and only moves the playhead.
  const hasChanged = history !== editor.history;
  setHistory(editor, history);
  editor.trimBefore = undefined;
  editor.trimAfter = trimSnapshot(p);
  // While a range is dragged, the trimmer takes its cuts as unchanged.
  if (before.cuts && !isSame(segmentsInside(before.cuts, p), p.cuts ?? [])) {
    trimmer?.setRange(p.start, p.end, p.cuts ?? null);
  }
  if (hasChanged) changedInPlace(editor, 'range');
  else changedInPlace(editor);
  showHistory(editor, editor.history);
}

function showHistory({ trimmer }: EditorState, { past, future }: EditorState['history']): void {
  trimmer?.setHistoryState(past.length > 0, future.length > 0);
}

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

function setHistory(editor: EditorState, history: EditorState['history']): void {
  if (history === editor.history) return;
  editor.history = history;
  editor.p.trimHistory = structuredClone(history);
}

// Undo and redo

/** Seconds by which the rounded times of older steps can lie after the end of the source. */
const OVERSHOOT = 0.1;

function restore(editor: EditorState, direction: 'undo' | 'redo'): void {
  const { p, duration } = editor;
  if (!editor.ready || editor.analyzing || editor.exporting) return;
  editor.rangePreview?.stop();
  // A finger may still hold the range: what it has done is a step of its own.
  const history = historyNow(editor);
  const target = direction === 'redo' ? history.future[0] : history.past.at(-1);
  if (!target) {
    showHistory(editor, history);
    return;
  }
  if (target.end > duration + OVERSHOOT) {
    editor.toast('이 원본에서 이전 구간을 복원할 수 없어요.');
    return;
  }
  const left = trimSnapshot(p);
  if (!activateRangeOf(editor, target)) return;
  const { texts, manualSelectionId: id } = target;
  // A step between a collected range and a loose one leads back to the other. Any other belongs to the range that it
  // changed, and so does what redo brings back.
  const isBetween = id !== left.manualSelectionId && !(id && left.manualSelectionId);
  const current = {
    ...(isBetween ? left : trimSnapshot(p)),
    ...(texts && { texts: textsWhere(clipTexts(p), field => field in texts) }),
  };
  const step = (direction === 'redo' ? redoTrim : undoTrim)(history, current);
  if (!step) return;
  editor.trimBefore = undefined;
  setHistory(editor, step.history);
  applySnapshot(editor, step.value);
  editor.trimAfter = trimSnapshot(p);
  const card = clipCard(editor);
  // The parts of a short that was joined earlier have texts of their own.
  const isJoined = p.joinedAt?.length && p.segmentCopy?.length;
  if (isJoined && loneCard(editor) >= 0) editor.activeCopyTarget = 'shared';
  else if (card && loneCard(editor) >= 0 && !editor.manualSelections.length) {
    chooseCard(editor, editor.waveRecommendations.indexOf(card));
  }
  editor.seekStage(p.start);
  changed(editor, 'range', 'lines');
  editor.toast(direction === 'redo' ? '자르기를 다시 적용했어요.' : '이전 자르기로 되돌렸어요.');
}

/** Goes to the collected range of a step, with all that was set for it. False when the present one can't be stored. */
function activateRangeOf(editor: EditorState, { manualSelectionId }: TrimSnapshot): boolean {
  const { p, manualSelections } = editor;
  const index = manualSelections.findIndex(({ selectionId }) => selectionId === manualSelectionId);
  if (index === editor.activeManualIndex) return true;
  const refusal = editor.syncActiveSelection();
  if (refusal) {
    editor.toast(refusal);
    return false;
  }
  const range = manualSelections[index] ?? editor.looseRange;
  if (editor.activeManualIndex < 0) editor.looseRange = fieldsOfRange(p);
  if (range) Object.assign(p, fieldsOfRange(range));
  p.manualSelectionId = manualSelections[index]?.selectionId;
  editor.activeManualIndex = index;
  return true;
}

function applySnapshot(editor: EditorState, snapshot: TrimSnapshot): void {
  const { p, duration, waveRecommendations: cards, waveRecKind } = editor;
  const inSource = ({ start, end }: TimeSpan) => ({ start, end: Math.min(duration, end) });
  const { autoSilence, silenceAnalysis, cuts, joinedAt = p.joinedAt, subtitleCues, texts } = structuredClone(snapshot);
  const before = { start: p.start, end: p.end, cuts: p.cuts, subtitleCues: p.subtitleCues };
  Object.assign(p, inSource(snapshot), { autoSilence, silenceAnalysis, cuts: cuts?.map(inSource), joinedAt }, texts);
  if (subtitleCues) {
    p.subtitleCues = subtitleCues;
    // What was brought back is never taken for raw speech again.
    p._subtitlesUserEdited = true;
  } else {
    // Subtitles that came after the step don't reach over all of its range.
    addLinesAtEdges(p, before, linesOfSource(editor, before));
  }

  const edited = cards.filter(({ _origCues }) => _origCues);
  fitCards(edited, clipCard(editor), p);
  const lines = linesHeard(
    edited.flatMap(card => card.cues),
    keptSegments(p),
  );
  if (!subtitleCues && !p._subtitlesUserEdited && lines.length) setSubtitles(p, lines, waveRecKind);
}

// What the trimmer tells

/** Takes a range from the trimmer. `cuts` is absent when only the range has moved, and null when they are cleared. */
function changeRange(editor: EditorState, range: TimeSpan, seekTime: number, cuts?: KeptSegment[] | null): void {
  const { p, duration, video } = editor;
  if (editor.exporting || editor.analyzing) return;
  const before = editor.trimBefore ?? { ...p };
  p.start = range.start;
  p.end = Math.min(duration, range.end);
  if (cuts === undefined) moveCuts(editor, before);
  else {
    p.cuts = cuts?.length ? structuredClone(cuts) : undefined;
    p.autoSilence = undefined;
    sanitizeProjectCuts(p);
  }
  editor.rangePreview?.stop();
  video?.pause();
  if (video) video.currentTime = seekTime;
  changedInPlace(editor, 'range');
}

/** Fits the cuts to a range that has moved since `before`. One that stands where it stood has them as they were. */
function moveCuts(editor: EditorState, before: TrimSnapshot): void {
  const { p } = editor;
  if (p.start === before.start && p.end === before.end) {
    const { cuts, autoSilence, silenceAnalysis } = before;
    Object.assign(p, { cuts, autoSilence, silenceAnalysis });
    return;
  }
  editor.edgesMoved = true;
  p.cuts = keptAfterMove(before, p);
  sanitizeProjectCuts(p);
}

function noteCutOut(editor: EditorState, result: CutOutResult & { silentToast?: boolean }): void {
  const { p } = editor;
  if (p.subtitleCues?.length) p.subtitleCues = linesHeard(p.subtitleCues, keptSegments(result));
  editor.trimAfter = trimSnapshot(p);
  changedInPlace(editor, 'lines');
  if (result.silentToast) return;
  const { removedSeconds, keptSeconds } = result;
  editor.toast(`선택 구간(${removedSeconds}초)을 잘라냈어요. 남은 길이 ${keptSeconds}초`);
}

/** The first card becomes the range again, with the lines as they were recognised. */
function resetRange(editor: EditorState, usual: TimeSpan): void {
  const { p, waveRecKind } = editor;
  p._subtitlesUserEdited = undefined;
  p.recommendations = undefined;
  const [card] = editor.refreshRecommendations(editor.waveRecCount);
  const { start, end } = card ?? usual;
  Object.assign(p, { start, end, cuts: undefined, joinedAt: [] });
  editor.trimmer?.setRange(start, end, null);
  if (card) forgetChanges(editor, card);
  const lines = recTranscriptCues(editor.editorTranscript, card, waveRecKind);
  if (lines.length) setSubtitles(p, lines, waveRecKind);
  else if (p.subtitleCues) {
    // Where only the clip was listened to, its steps know what is said in the parts that play again.
    p.subtitleCues = withOlderLines(p.subtitleCues, linesHeard(linesOfSource(editor), keptSegments(p))).sort(
      (a, b) => a.start - b.start,
    );
    editor.keepCuesInCard();
  }
  changedInPlace(editor, 'range', 'lines');
}

/** What was recognised in a card holds again from now on: the steps of undo would tell what was typed there before. */
function forgetChanges(editor: EditorState, card: Recommendation): void {
  const lines = recTranscriptCues(editor.editorTranscript, card, editor.waveRecKind);
  if (!lines.length || textsOf(lines) === textsOf(linesInCard(editor, card))) return;
  Object.assign(card, { cues: lines, _origCues: structuredClone(lines) });
}
