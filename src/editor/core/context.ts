import type { EditorOutput, OutputOwner } from '../../model/editor-output';
import type { BatchClip } from '../../model/production-data';
import type { Project } from '../../model/project';
import type { EditingFields, TimeSpan } from '../../model/ranges';
import type { RecommendKind, StoredMusicSettings } from '../../model/recommendation';
import type { TranscriptSegment } from '../../model/transcript';
import type { RightsCheck, SourceMeta } from '../../rights/rights-check';
import type { Markup } from '../../shared/html';
import type { SubtitleView } from '../widgets/subtitle-dialog-ui';

// How the editor is opened. What the modules of an open editor do for one another stands in `editor/state`.

export type EditorTab = 'trim' | 'caption' | 'style' | 'ratio' | 'text';

/** A project, or a clip of a batch job, which has a status. */
export type Editable = Project & Partial<Pick<BatchClip, 'status'>>;

/** Takes a finished video, with the project as it was rendered. */
export type ReceiveVideo = (file: Blob, name: string, snapshot: Project) => unknown;

/** What a caller hands over with a project. The editor offers nothing that it isn't given the way to. */
export interface EditorContext extends StoredMusicSettings {
  icon(name: string): Markup;
  toast(message: string): void;
  /** "01:05". */
  formatDuration(seconds: number): string;
  /** Stores the project. When it fails, the editor shows the sentence and keeps the changes. */
  save(project: Project): Promise<unknown>;

  /** The source; absent: the sample video of the app. */
  blob?: Blob;
  /** The caller has this project stored already: closed unchanged, it isn't stored again. */
  saved?: boolean;
  /** Of the whole source; goes before the project's own. */
  transcript?: TranscriptSegment[];
  sourceMeta?: SourceMeta;
  /** The project itself when absent. */
  exportOwner?: OutputOwner;

  initialTab?: EditorTab;
  /** Where the creator was when the editor closed for a batch job. */
  initialWaveView?: TimeSpan;
  initialControlsScroll?: number;
  initialDialogScroll?: number;
  /** Another kind than the project's, or another length of a song's part, has the source analysed anew. */
  recommendKind?: RecommendKind;
  /** A range that nobody has chosen yet moves to the best recommendation, also in a short source. */
  recommendMode?: boolean;
  openTextTranslation?: boolean;
  openSubtitleEditor?: boolean;
  closeAfterSubtitleEditor?: boolean;
  subtitleEditorMode?: SubtitleView;
  /** The project is a scene of a ranking: it is applied there and makes no file of its own. */
  applyToScene?: boolean;
  fixedRatio?: Project['ratio'];

  // Called only after the editor has closed itself.
  onScript?(project: Project, tab: EditorTab): void;
  onSavedVideos?(): void;
  onCalendar?: ReceiveVideo;
  /** Only for a video that the project would still render the same. */
  onOutput?: ReceiveVideo;
  /** Takes the clips instead of `openShortsBatch`. `onClose` isn't called then. */
  onManualBatch?(clips: EditingFields[]): unknown;
  onClose?(how: { userBack: boolean }): void;
  /** After `onClose`, when the creator went back. */
  onBackClose?(): void;

  onExportSaved?(output: EditorOutput): unknown;
  /** Records a saved export with its batch clip, before the save counts as complete. */
  recordEditorBatchOutput?(output: EditorOutput): Promise<void>;
  /** Opens the batch maker on clips of this source. The caller adds what else it needs. */
  openShortsBatch?(job: ManualClipsJob): Promise<void>;
  /** The batch job that came from this editor was left for another screen. */
  onPanelClose?(how: { navigatedAway: true }): void;
  rights?: RightsCheck;
}

export interface ManualClipsJob {
  source: Blob;
  sourceDuration: number;
  sourceName: string;
  sourceProjectId: string;
  transcript: TranscriptSegment[];
  transcriptComplete: boolean;
  /** 1 to 10. */
  manualClips: EditingFields[];
  /** Rendered and saved without further questions. */
  autoCreate: true;
  onPanelClose(how: { navigatedAway: boolean }): void;
}

export interface EditorSession {
  /** Stores what has changed. The editor stays open when that fails, and when the call stopped an export. */
  close(): Promise<void>;
}
