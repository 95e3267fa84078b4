import type { ClipRange, EditingFields, ManualSelection, TimeSpan } from '../../model/ranges';
import { messageOf } from '../../shared/text';
import { keptSegments, linesHeard, totalSeconds } from '../../timeline/kept-time';
import { addManualSelection, manualClipSelection } from '../../timeline/manual-clips';
import {
  nextRange,
  previewSteps,
  type RangePreviewStep,
  removeQueuedRange,
  restoreQueuedRange,
} from '../../timeline/range-list';
import { trimViewport } from '../../timeline/trim-range';
import { fieldsOfRange, hasSubtitles } from '../cards/clip-edits';
import { linesOfSource } from '../cards/source-lines';
import { repaint } from '../core/changed';
import type { EditorState } from '../core/state';

declare module '../core/state' {
  interface EditorCalls extends ManualRanges {}
}

interface ManualRanges {
  /** Writes `p` into the collected range that it edits. Answers the sentence that says why it can't be taken as it is. */
  syncActiveSelection(): string | undefined;
  selectManualRange(index: number): void;
  addManualRange(): void;
  removeManualRange(index: number): void;
  restoreManualRange(): void;
  /** Plays the collected range at `index`; the current range for null, and all of them without an argument. */
  previewManualRanges(index?: number | null): void;
  /** Plays the steps one after another, and shows the whole frame meanwhile. */
  startRangePreview(steps: RangePreviewStep[]): void;
}

/** Ranges of the source that are collected for shorts of their own. The working copy edits one of them, or none. */
export function manualRanges(editor: EditorState): ManualRanges {
  return {
    syncActiveSelection: () => writeBack(editor),
    selectManualRange: index => attempt(editor, () => select(editor, index)),
    addManualRange: () => attempt(editor, () => add(editor)),
    removeManualRange: index => attempt(editor, () => remove(editor, index), { needsRange: false }),
    restoreManualRange: () => attempt(editor, () => restore(editor)),
    previewManualRanges: index => attempt(editor, () => preview(editor, index)),
    startRangePreview: steps => editor.rangePreview?.start(steps),
  };
}

/**
 * Does what the creator asks for, with the present range safe in the list. Where that fails, nothing happens but a
 * notice.
 */
function attempt(editor: EditorState, action: () => void, { needsRange = true } = {}): void {
  if (!editor.ready || editor.analyzing || editor.exporting) return;
  // The trimmer may be about to go, with a finger still on the range.
  editor.finishTrimEdit();
  editor.rangePreview?.stop();
  try {
    const refusal = editor.syncActiveSelection();
    if (refusal && needsRange) throw new Error(refusal);
    action();
  } catch (error) {
    editor.toast(messageOf(error, '구간을 확인해주세요.'));
  }
}

/**
 * The present range as one to be collected. It has the lines beside it too, and those of what was cut out: it may grow
 * again. Fails with a sentence.
 */
function currentRange(editor: EditorState): EditingFields {
  const { subtitleCues } = editor.p;
  const range = manualClipSelection(editor.p, editor.duration);
  if (subtitleCues) return { ...range, subtitleCues: structuredClone(subtitleCues) };
  return range.autoSubtitles
    ? { ...range, subtitleCues: linesHeard(linesOfSource(editor), keptSegments(range)) }
    : range;
}

function writeBack(editor: EditorState): string | undefined {
  const { manualSelections, activeManualIndex: index } = editor;
  const stored = manualSelections[index];
  // A source that fails later on takes nothing of what was done before.
  if (!editor.wasReady || !stored) return undefined;
  try {
    const { selectionId } = stored;
    const range = { ...currentRange(editor), selectionId };
    if (JSON.stringify(range) !== JSON.stringify(stored)) setRanges(editor, manualSelections.with(index, range));
    return undefined;
  } catch (error) {
    return messageOf(error, '담은 구간에 이번 변경을 담지 못했어요.');
  }
}

function setRanges(editor: EditorState, ranges: ManualSelection[]): void {
  editor.manualSelections = ranges;
  editor.p.manualSelections = structuredClone(ranges);
  editor.trimmer?.setSelections(ranges, editor.activeManualIndex);
}

/** Makes a collected range the one that is edited. Fails with a sentence, and then changes nothing. */
function open(editor: EditorState, index: number): void {
  const { p, duration, manualSelections } = editor;
  const range = manualSelections[index];
  if (!range) return;
  if (index !== editor.activeManualIndex) {
    const { subtitleCues } = range;
    Object.assign(p, fieldsOfRange({ ...manualClipSelection(range, duration), subtitleCues }));
  }
  p.manualSelectionId = range.selectionId;
  p.manualRangesEmpty = undefined;
  editor.activeManualIndex = index;
  editor.waveView = viewOf(range, editor.trimmer?.getView() ?? editor.waveView, duration);
  editor.trimmer?.destroy();
  editor.trimmer = undefined;
  editor.seekStage(p.start);
  repaint(editor);
}

/**
 * The part of the waveform to show for a range: the same view while it holds the range's middle, else one around that.
 */
function viewOf({ start, end }: TimeSpan, view: TimeSpan | undefined, duration: number): TimeSpan | undefined {
  const middle = (start + end) / 2;
  if (!view || (middle >= view.start && middle <= view.end)) return view;
  return trimViewport(duration, middle, Math.min(300, view.end - view.start));
}

/**
 * Opens a collected range in place of the present one. One that isn't collected would be gone: a step of undo brings it
 * back.
 */
function openInstead(editor: EditorState, index: number): void {
  const isCollected = editor.activeManualIndex >= 0 || editor.p.manualRangesEmpty;
  if (!isCollected) {
    editor.beginTrimEdit();
    editor.looseRange = fieldsOfRange(editor.p);
  }
  try {
    open(editor, index);
  } finally {
    editor.finishTrimEdit();
  }
}

function select(editor: EditorState, index: number): void {
  if (editor.manualSelections[index]) openInstead(editor, index);
}

function add(editor: EditorState): void {
  const { manualSelections, activeManualIndex } = editor;
  const current = currentRange(editor);
  const range = manualSelections[activeManualIndex] ? followingRange(editor, current) : current;
  const ranges = addManualSelection(manualSelections, { ...range, selectionId: crypto.randomUUID() });
  setRanges(editor, ranges);
  open(editor, ranges.length - 1);
  const total = `총 ${secondsOf(ranges)}초 (${ranges.length}개)`;
  editor.toast(`${ranges.length}번 구간(${secondsOf([range])}초)을 추가했어요 · ${total}`);
}

/** The next free time, with the look of the present range. */
function followingRange(editor: EditorState, current: EditingFields): EditingFields {
  const { duration, manualSelections } = editor;
  const range = { ...current, ...nextRange(manualSelections, current, duration), cuts: undefined };
  return manualClipSelection(
    hasSubtitles(current) ? { ...range, subtitleCues: linesOfSource(editor) } : range,
    duration,
  );
}

function remove(editor: EditorState, index: number): void {
  const { p, manualSelections, activeManualIndex } = editor;
  const { items, removed } = removeQueuedRange(manualSelections, index);
  const wasActive = index === activeManualIndex;
  p.lastRemovedManualSelection = removed;
  if (wasActive) {
    editor.activeManualIndex = -1;
    p.manualSelectionId = undefined;
    p.manualRangesEmpty = items.length ? undefined : true;
  } else if (index < activeManualIndex) {
    editor.activeManualIndex -= 1;
  }
  setRanges(editor, items);
  editor.toast(
    items.length
      ? `${index + 1}번 구간을 삭제했어요 · 남은 ${items.length}개 총 ${secondsOf(items)}초`
      : `${index + 1}번 구간을 삭제했어요. 삭제 취소로 되살릴 수 있어요.`,
  );
  if (wasActive && items.length) {
    open(editor, Math.min(index, items.length - 1));
  } else {
    repaint(editor);
  }
}

function restore(editor: EditorState): void {
  const { p, manualSelections } = editor;
  const { items, index } = restoreQueuedRange(manualSelections, p.lastRemovedManualSelection);
  p.lastRemovedManualSelection = undefined;
  if (index <= editor.activeManualIndex) editor.activeManualIndex += 1;
  setRanges(editor, items);
  openInstead(editor, index);
  editor.toast(`삭제한 구간을 되살렸어요 · 총 ${secondsOf(items)}초 (${items.length}개)`);
}

const secondsOf = (ranges: readonly ClipRange[]) => totalSeconds(ranges).toFixed(1);

// Preview

/** Plays the collected range at `index`; the present range for null, and all that are collected when it is absent. */
function preview(editor: EditorState, index: number | null | undefined): void {
  const { manualSelections, duration } = editor;
  const one = typeof index === 'number' ? manualSelections[index] : undefined;
  const all = index === undefined && manualSelections.length ? manualSelections : [currentRange(editor)];
  const steps = previewSteps(one ? [one] : all, duration);
  editor.startRangePreview(one ? steps.map(step => ({ ...step, index: index ?? 0 })) : steps);
  editor.dialog.scrollTop = 0;
}
