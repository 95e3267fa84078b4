import type { BatchClip } from '../../model/batch-job';
import type { ShortsBatchRequest } from '../../model/batch-maker';
import type { EditorOutput, OutputOwner } from '../../model/editor-output';
import type { EditorTab } from '../../model/navigation';
import type { Project } from '../../model/project';
import type { EditingFields, TimeSpan } from '../../model/ranges';
import type { RecommendKind, StoredMusicSettings } from '../../model/recommendation';
import type { TranscriptSegment } from '../../model/transcript';
import type { ReceiveVideo } from '../../model/video-hand-over';
import type { SourceMeta } from '../../rights/source-meta';
import type { Markup } from '../../shared/html';
import type { SubtitleView } from '../widgets/subtitle-dialog-ui';

// How the editor is opened. What the modules of an open editor do for one another stands in `editor/core/state`.

export type { EditorTab };

/** A project, or a clip of a batch job, which has a status. */
export type Editable = Project & Partial<Pick<BatchClip, 'status'>>;

/** What a caller hands over with a project. The editor offers nothing that it isn't given the way to. */
export interface EditorContext extends StoredMusicSettings {
  icon(name: string): Markup;
  toast(message: string): void;
  /** Writes seconds as "01:05". */
  formatDuration(seconds: number): string;
  /** Stores the project. When it fails, the editor shows the sentence and keeps the changes. */
  save(project: Project): Promise<unknown>;
  /**
   * Stores what is done until now, in case that the app ends without a word, and makes nothing of it yet. When absent,
   * `save` does that too.
   */
  keep?(project: Project): Promise<unknown>;

  /** The source video; the sample video of the app when absent. */
  blob?: Blob;
  /** The caller has this project stored already: closed unchanged, it isn't stored again. */
  saved?: boolean;
  /** What is said in the whole source. It goes before the project's own transcript. */
  transcript?: TranscriptSegment[];
  /** What is known of the source by now. */
  sourceMeta?(): SourceMeta | undefined;
  /** Whom the finished files belong to; the project itself when absent. */
  exportOwner?: OutputOwner;
  /** The project is opened as one of its finished shorts, which has no use for the files of the others. */
  isFinishedShort?: boolean;

  initialTab?: EditorTab;
  /** The part of the waveform that was in sight when the editor closed for a batch job. */
  initialWaveView?: TimeSpan;
  initialControlsScroll?: number;
  initialDialogScroll?: number;
  /**
   * What the cards look for. Another kind than the project's has the source analysed anew, as another length of a
   * song's part does.
   */
  recommendKind?: RecommendKind;
  /** A range that nobody has chosen yet moves to the best recommendation, also in a short source. */
  recommendMode?: boolean;
  openTextTranslation?: boolean;
  openSubtitleEditor?: boolean;
  closeAfterSubtitleEditor?: boolean;
  subtitleEditorMode?: SubtitleView;
  /** The project is a scene of a ranking: it is applied there and makes no file of its own. */
  applyToScene?: boolean;
  /** The template in whose place the scene's ranking draws a layout of its own: texts have fixed places there. */
  replacedStyle?: string;
  fixedRatio?: Project['ratio'];

  // Called only after the editor has closed itself.
  onScript?(project: Project, tab: EditorTab): void;
  onSavedVideos?(): void;
  onCalendar?: ReceiveVideo;
  /** Takes the finished video, but only one that the project would still render the same. */
  onOutput?: ReceiveVideo;
  /** Takes the clips instead of `openShortsBatch`. `onClose` isn't called then. */
  onManualBatch?(clips: EditingFields[]): unknown;
  onClose?(how: { userBack: boolean }): void;
  /** Is called after `onClose` when the creator went back. */
  onBackClose?(): void;

  onExportSaved?(output: EditorOutput): unknown;
  /** Records a saved export with its batch clip, before the save counts as complete. */
  recordEditorBatchOutput?(output: EditorOutput): Promise<void>;
  /** Opens the batch maker on clips of this source. The caller adds what else it needs. */
  openShortsBatch?(job: ManualClipsJob): Promise<void>;
  /** The batch job that came from this editor was left for another screen. */
  onPanelClose?(how: { navigatedAway: true }): void;
}

export type ManualClipsJob = Required<
  Pick<
    ShortsBatchRequest,
    | 'source'
    | 'sourceDuration'
    | 'sourceName'
    | 'sourceProjectId'
    | 'transcript'
    | 'transcriptComplete'
    | 'manualClips'
    | 'autoCreate'
    | 'onPanelClose'
  >
>;

export interface EditorSession {
  /** Stores what has changed. The editor stays open when that fails, and when the call stopped an export. */
  close(): Promise<void>;
}
