import type { BatchOutput, BatchSession, ReviewKey } from './batch-job';
import type { EditingPlanContext } from './editing-plan';
import type { EditingFields } from './ranges';
import type { BgmSettings } from './sound';
import type { CachedTranscripts, TranscriptEngine, TranscriptSegment } from './transcript';
import type { WorkflowCallbacks } from './video-hand-over';

// The batch maker as other rooms see it. Its jobs are the records of `production-data`.

/** The stored jobs. Every operation fails with the database's error, and answers nothing for what isn't there. */
export interface BatchStore {
  /** Lists every job, the newest first. This reads their transcripts too: call it once for a screen. */
  listBatches(): Promise<BatchSession[]>;
  loadBatch(batchId: string): Promise<BatchSession | undefined>;
  loadBatchSource(batchId: string): Promise<Blob | undefined>;
  loadBatchOutput(clipId: string): Promise<BatchOutput | undefined>;
  /**
   * Sets one review mark and the clip's `reviewedAt` in one transaction, and answers the job as written. It fails with
   * a sentence when the clip is gone, or when "playback" is ticked for a clip that isn't done.
   */
  markClipReview(batchId: string, clipId: string, key: ReviewKey, checked: boolean): Promise<BatchSession>;
}

/**
 * What an opener says to the batch panel. It opens on `source`, else on the job `batchId`, else on the newest job of
 * `sourceProjectId` or `youtubeId`. A callback that stands here replaces the workflow's, also by `undefined`.
 */
export interface ShortsBatchRequest extends Partial<EditingPlanContext>, Partial<WorkflowCallbacks> {
  /** The long video; an empty file doesn't count. */
  source?: Blob;
  /** The seconds of the source, which spares reading them. */
  sourceDuration?: number;
  /** Production starts without a further question. */
  autoCreate?: boolean;
  /** These 1 to 10 ranges become the clips, and nothing is planned. */
  manualClips?: EditingFields[];
  /** The transcript of the source, for a job of `manualClips`. */
  transcript?: TranscriptSegment[];
  transcriptComplete?: boolean;
  asrEngine?: TranscriptEngine;
  /** The transcripts that earlier jobs left for this very source. */
  cachedTranscripts?: CachedTranscripts;

  /** The headline of clips that bring none of their own; those of a planner do. */
  headline?: string;
  /** The caption of clips that bring none of their own. */
  caption?: string;
  bgm?: BgmSettings;
  videoScale?: number;

  batchId?: string;
  /** The panel scrolls to the results. */
  openResults?: boolean;
  /** This clip of the job opens in the editor at once. */
  editClipId?: string;
  /** The editor of `editClipId` opens on its captions. */
  editCaptions?: boolean;
  /** The panel closes with that editor when nothing was changed. */
  directEditOnly?: boolean;

  /** The opener is told once: when the panel has closed, or when it refused to open. */
  onPanelClose?(how: { navigatedAway: boolean }): void;
  /** The opener is told after a changed clip was stored, and the panel waits for it. */
  onBatchChange?(): unknown;
}

/** The numbers of shorts that one job can be asked for, as the choices of a select. */
export const SHORT_COUNTS = Array.from({ length: 10 }, (_, index) => ({ id: `${index + 1}`, name: `${index + 1}개` }));
