/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type {
  BatchClip,
  BatchSession,
  BatchSettings,
  ProductionPhase,
  ProductionSummary,
} from '../model/production-data';
import type {
  ClipRange,
  EditingFields,
  KeptSegment,
  ManualSelection,
  RemovedSelection,
  TimeSpan,
  TrimHistory,
  TrimSnapshot,
} from '../model/ranges';
import type { TranscriptEngine, TranscriptSegment } from '../model/transcript';

// Times are seconds of the source; no result ends after `duration`. Unless it says so, no function changes what it is given.

/** `timeline/kept-time` */
export interface KeptTime {
  /** The kept segments by start; the whole range when nothing is cut out. */
  keptSegments(clip: ClipRange): KeptSegment[];
  /** Seconds that the kept segments play. */
  keptSeconds(clip: ClipRange): number;
}

// Trimming

export interface RestoredRange extends TimeSpan {
  /** Absent when they are a single segment, from 0 to 60 s or to the end of the source. */
  cuts?: KeptSegment[];
}

export interface CutOutResult extends RestoredRange {
  /** Seconds of the span that was cut out, in tenths. */
  removedSeconds: number;
  keptSeconds: number;
}

export interface RemovedTrimRange extends TimeSpan {
  index: number;
  duration: number;
}

/** `timeline/trim-range` */
export interface TrimRange {
  /** "12:03.4". */
  trimTime(seconds: number): string;
  /** Reads "1:23.4", "83.4" and "1:02:03"; NaN for any other text. */
  parseTrimTime(text: string): number;
  /** Moves one edge, in tenths; the range stays 0.1 to 60 s long. A value that is no number changes nothing. */
  trimEdge(range: TimeSpan, key: 'start' | 'end', value: number, duration: number): TimeSpan;
  /** Moves the range with its length, at most 60 s. */
  moveTrim(range: TimeSpan, start: number, duration: number): TimeSpan;
  /** The window of `span` seconds (90) around `center` that a waveform shows. */
  trimViewport(duration: number, center: number, span?: number): TimeSpan;
  /**
   * Takes `span` out of the kept segments. Without any, up to 60 s from the start of the span are taken as kept, so a
   * clip that has no cuts passes its own range. Fails with a sentence when the span is empty or nothing would remain.
   */
  cutOutTrimRange(span: TimeSpan, duration: number, kept?: KeptSegment[]): CutOutResult;
  /** What is cut out between the kept segments, inside `bounds`. */
  removedTrimRanges(duration: number, kept: KeptSegment[] | undefined, bounds?: TimeSpan): RemovedTrimRange[];
  restoreCutOutRange(removed: TimeSpan | undefined, duration: number, kept?: KeptSegment[]): RestoredRange;
}

export interface TrimStep {
  /** To be applied. */
  value: TrimSnapshot;
  history: TrimHistory;
}

/** `timeline/trim-history` */
export interface TrimHistoryModule {
  /** The trim state of a project, which has all the fields of a snapshot. */
  trimSnapshot(project: TrimSnapshot): TrimSnapshot;
  /** A stored history without its broken steps. */
  trimHistory(stored: unknown): TrimHistory;
  /** The very same history when nothing changed; otherwise there is nothing left to redo. */
  recordTrim(history: TrimHistory, before: TrimSnapshot, after: TrimSnapshot): TrimHistory;
  /** Nothing when there is no step to take. */
  undoTrim(history: TrimHistory, current: TrimSnapshot): TrimStep | undefined;
  redoTrim(history: TrimHistory, current: TrimSnapshot): TrimStep | undefined;
}

// Collected ranges

/** `timeline/clip-range` */
export interface ClipRangeModule {
  /** A copy of the clip. Fails with a sentence unless it lies in the source and keeps 0.1 to 60 s. */
  validateClip<Clip extends ClipRange>(clip: Clip, duration: number): Clip;
}

export interface ManualBatchOptions {
  duration: number;
  /** Of the source. */
  name?: string;
  sourceProjectId?: string;
  transcript?: TranscriptSegment[];
  transcriptComplete?: boolean;
  asrEngine?: TranscriptEngine;
  /** "auto" when absent. */
  language?: BatchSession['aiLanguage'];
  now?: number;
  /** Makes an id: first one for each clip, then the job's. */
  id?(): string;
}

/** `timeline/manual-clips` */
export interface ManualClips {
  /** The editing fields of a project, with the cues of its range. Fails as `validateClip`, and for a cut outside the range. */
  manualClipSelection(project: EditingFields & ClipRange, duration: number): EditingFields;
  /** Fails with a sentence for an eleventh range and for one that is in the list. */
  addManualSelection(list: ManualSelection[], selection: ManualSelection): ManualSelection[];
  /** The job that makes 1 to 10 collected ranges into shorts. */
  createManualBatch(selections: EditingFields[], options: ManualBatchOptions): BatchSession;
}

/** The mark of a range on the waveform. */
export interface RangeBand {
  /** Place in the list; −1 for a range that isn't collected. */
  index: number;
  /** Percent of the track. */
  left: number;
  width: number;
  /** Row, from 0. */
  lane: number;
  active: boolean;
}

/** A stretch to play in a preview. */
export interface RangePreviewStep<Clip extends ClipRange = EditingFields> extends TimeSpan {
  /** Place of `clip` among those that are played. */
  index: number;
  clip: Clip;
}

/** `timeline/range-list` */
export interface RangeList {
  /** `current` takes the place of the active range, which it is editing. `trackWidth` in pixels (320). */
  rangeBands(
    list: TimeSpan[],
    current: TimeSpan | undefined,
    activeIndex: number,
    view: TimeSpan,
    trackWidth?: number,
  ): { bands: RangeBand[]; lanes: number };
  /** The window that shows every range. */
  allRangesView(list: TimeSpan[], current: TimeSpan | undefined, duration: number): TimeSpan;
  /** The next free time for a range as long as the current one. Fails with a sentence when there is none. */
  nextRange(list: TimeSpan[], current: TimeSpan, duration: number): TimeSpan;
  /** Fails with a sentence for a range or a cut that can't be played, and for an empty list. */
  previewSteps<Clip extends ClipRange>(clips: Clip[], duration: number): RangePreviewStep<Clip>[];
  removeQueuedRange(list: ManualSelection[], index: number): { items: ManualSelection[]; removed: RemovedSelection };
  /** `index`: where the range stands again. Fails with a sentence when the list is full or holds it. */
  restoreQueuedRange(
    list: ManualSelection[],
    removed: RemovedSelection | undefined,
  ): { items: ManualSelection[]; index: number };
}

// Batch jobs, as far as the rooms below the batch maker change them

export interface ProductionUpdate {
  error?: string;
  /** The error is the user's stop. */
  cancelled?: boolean;
  now?: number;
}

/** `model/production-data`, which has the records already. A job that comes back has the same clip objects as before. */
export interface ProductionData {
  readonly PRODUCTION_STEPS: readonly (readonly [phase: ProductionPhase, label: string])[];
  productionUpdate(batch: BatchSession, phase: ProductionPhase, update?: ProductionUpdate): BatchSession;
  /** The same record unless every clip is made and saved. */
  completeProduction(batch: BatchSession, now?: number): BatchSession;
  isAutomaticProduction(batch: BatchSession): boolean;
  /** `month`: "2025-03" in local time; every month when empty. */
  productionSummary(batches: BatchSession[], month?: string): ProductionSummary;
  sameBatchSettings(batch: BatchSession | undefined, settings: BatchSettings): boolean;
}

/** `model/export-media`, which has the records already */
export interface ExportMedia {
  /** Adds the clip's saved file to its history, once. Changes the clip. */
  rememberExportMedia(clip: BatchClip): void;
}
