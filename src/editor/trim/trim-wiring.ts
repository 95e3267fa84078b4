/*
 * Connects the editor's state to the waveform trimmer of the trim tab. A mount gathers the clip,
 * the cards and the callbacks into one options object and keeps the resulting trimmer on the
 * editor. The plain values are read once, at the mount, while actions flow back through editor
 * methods that change the project, its history and the playback.
 */
import type { TimeSpan } from '../../model/ranges';
import { resolveSegmentLevelStyle } from '../../render/frame/segment-levels';
import { readSettingText } from '../../shared/settings';
import { createWaveformReader } from '../../speech/sound/waveform-reader';
import { resolveClockMode } from '../../timeline/short-length';
import { type AudioTrimmerOptions, mountAudioTrimmer, type RangeCallbacks } from '../../trimmer/audio-trimmer';
import { cardCallbacks } from '../cards/card-callbacks';
import { cardOptions } from '../cards/card-list';
import { sourceTitleHint } from '../cards/source-facts';
import { linesOfSource } from '../cards/source-lines';
import { videoSeconds } from '../core/main-button';
import type { EditorState } from '../core/state';
import { hiddenLineNotice } from '../sound/voice-dialog';

/**
 * Only the stored text `on` selects the transcript view; any other value leaves the waveform.
 */
export const TRANSCRIPT_VIEW_KEY = 'kovimbra-trim-transcript-view';

/** Whether the trim tab shows the lines of the source in place of its waveform. */
export const showsTranscript = (): boolean => readSettingText(TRANSCRIPT_VIEW_KEY) === 'on';

/** Mounts the waveform trimmer of the trim tab in `host`, and keeps it as `editor.trimmer`. */
export function mountTrimmer(editor: EditorState, host: HTMLElement): void {
  // Where two groups give the same option, the later spread wins.
  editor.trimmer = mountAudioTrimmer(host, {
    ...clipOptions(editor),
    ...recommendationOptions(editor),
    ...rangeCallbacks(editor),
    ...cardCallbacks(editor),
    readWaveform: (view, options) => readWaveform(editor, view, options),
    toast: editor.toast,
    hiddenLineNotice: () => hiddenLineNotice(editor),
  });
}

/**
 * A duration of 0, as before the length is known, counts as 10. Without a video the playhead
 * stands at the start of the clip.
 */
function clipOptions(editor: EditorState) {
  const { p, history, manualSelections, ready, analyzing, isYoutube } = editor;
  return {
    duration: editor.duration || 10,
    start: p.start,
    end: p.end,
    cuts: p.cuts,
    // Reads `editor.p` when it is called, so it sees the joins of that moment. A clip that brings
    // its own `joinedAt` overrides them.
    secondsOf: clip => videoSeconds(editor, { joinedAt: editor.p.joinedAt, ...clip }),
    currentTime: editor.video?.currentTime ?? p.start,
    initialView: editor.waveView,
    canUndo: history.past.length > 0,
    canRedo: history.future.length > 0,
    selections: manualSelections,
    activeSelection: editor.activeManualIndex,
    emptySelection: Boolean(p.manualRangesEmpty) && !manualSelections.length,
    canRestoreSelection: Boolean(p.lastRemovedManualSelection),
    playbackScope: editor.playbackScope,
    transcriptMode: showsTranscript(),
    disabled: !ready || analyzing || isYoutube,
  } satisfies Partial<AudioTrimmerOptions>;
}

/**
 * The unfolded cards are copied into a new array, so the trimmer does not see later changes of the
 * editor's collection through this option.
 */
function recommendationOptions(editor: EditorState) {
  const { p } = editor;
  return {
    ...cardOptions(editor),
    title: sourceTitleHint(editor),
    cues: linesOfSource(editor),
    recommendations: editor.waveRecommendations,
    selectedRecommendations: editor.selectedWaveRecs,
    expandedRecommendations: [...editor.expandedWaveRecs],
    recommendStatus: editor.waveRecStatus,
    recommendCount: editor.waveRecCount,
    recommendKind: editor.waveRecKind,
    hideSubtitles: Boolean(p.hideSubtitles),
    hasBetweenClock: !editor.context.applyToScene,
    clockMode: resolveClockMode(p),
    showSegmentLevel: p.showSegmentLevel,
    segmentLevelStyle: resolveSegmentLevelStyle(p),
    segmentLevelCustom: p.segmentLevelCustom,
  } satisfies Partial<AudioTrimmerOptions>;
}

/**
 * Methods that are passed by name are fixed at the mount. Those inside arrow functions are looked
 * up at each call, so one that is replaced on the editor later takes effect there without a new
 * mount.
 */
function rangeCallbacks(editor: EditorState): RangeCallbacks {
  return {
    ...editor.rangeCallbacks,
    onWaveformReady: editor.analysisCallbacks.onWaveformReady,
    onSeek: editor.seekStage,
    // A negative index means that no collected range is active and is passed on as null; index 0
    // is a real range.
    onPlay: () => editor.previewManualRanges(editor.activeManualIndex < 0 ? null : editor.activeManualIndex),
    // Kept on the editor, so that the next mount starts with the same scope.
    onPlaybackScopeChange(scope) {
      editor.playbackScope = scope;
    },
    onEditStart: editor.beginTrimEdit,
    onEditEnd: editor.finishTrimEdit,
    onUndo: () => editor.restoreTrimEdit('undo'),
    onRedo: () => editor.restoreTrimEdit('redo'),
    onSelectSelection: editor.selectManualRange,
    onAddSelection: editor.addManualRange,
    onRemoveSelection: editor.removeManualRange,
    onRestoreSelection: editor.restoreManualRange,
    onPreviewAll: () => editor.previewManualRanges(),
    onStopPreview: () => editor.rangePreview?.stop(),
    // The result is not awaited, and any mode other than `combine` keeps the ranges uncombined.
    onGenerateSelections: mode => void editor.generateFromManualSelections({ combine: mode === 'combine' }),
  };
}

/** Reads a part of the waveform, with one reader for as long as the tab shows a waveform, across its paints. */
function readWaveform(editor: EditorState, view: TimeSpan, options: { bins: number; signal: AbortSignal }) {
  // The first read creates the reader with the duration and source of that moment, and later reads
  // share it. The editor's signal covers the reader as a whole, the one in `options` a single
  // read.
  const { duration, abort, readSource } = editor;
  editor.waveform ??= createWaveformReader(readSource, { duration, signal: abort.signal });
  return editor.waveform.read(view, options);
}
