/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { SavedOutput } from '../bridge/output';
import type { Translatable } from '../language/display-texts';
import type { EditorOutput, OutputOwner } from '../model/editor-output';
import type { BatchClip, BatchSession } from '../model/production-data';
import type { Project } from '../model/project';
import type { EditingFields, KeptSegment, TimeSpan } from '../model/ranges';
import type { Recommendation, RecommendKind, StoredMusicSettings } from '../model/recommendation';
import type { SubtitleCue, TranscriptSegment } from '../model/transcript';
import type { DisplayTranslation, OutputLanguage, Translate } from '../model/translation';
import type { Markup } from '../shared/html';
import type { RangePreviewStep } from '../timeline/range-list';
import type { CueLine } from '../trimmer/audio-trimmer';
import type { Speech } from '../trimmer/waveform-recommendations';

// Opening. What the modules of an open editor do for one another stands in `editor/state`.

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

/** `editor/session` */
export interface SessionModule {
  /** Nothing when another project is open and doesn't close. */
  openEditor(project: Editable, context: EditorContext): Promise<EditorSession | undefined>;
}

// The rights check. Its room stands above this one, so the caller of the editor hands it in.

/** What is known of a source video. `…CheckedAt`: when it was looked up. */
export interface SourceMeta {
  id?: string;
  title?: string;
  description?: string;
  channel?: string;
  channelTitle?: string;
  license?: string;
  licenseRaw?: string;
  licenseCheckedAt?: number;
  metadataCheckedAt?: number;
}

/** An empty patch: there is nothing to change, and the notice says so. */
export interface RightsChange {
  patch: Partial<Project>;
  notice: string;
}

/** `…Attr`: the attributes by which the host knows its button, made with `html`. A button without them is left out. */
export interface RightsPanelOptions {
  adjustAttr?: Markup;
  scriptAttr?: Markup;
  reinterpAttr?: Markup;
  bgmAttr?: Markup;
  dubbingAttr?: Markup;
  /** Ends in the name of the attribute that holds the scale of a chip. Without it there are no chips. */
  scaleAttrPrefix?: Markup;
  /** 1 when absent. */
  currentScale?: number;
  showAdjustButton?: boolean;
  /** Details closed. */
  compact?: boolean;
  title?: string;
}

/** One function for each button of the panel. The host puts the patch into its project, saves, and shows the notice. */
export interface RightsCheck {
  panel(project: Partial<Project>, source: SourceMeta, options: RightsPanelOptions): Markup;
  adjustToGuide(project: Partial<Project>, source: SourceMeta): RightsChange;
  /** Commentary before the dialogue, in another wording with every call. */
  addScript(project: Partial<Project>, source: SourceMeta): RightsChange;
  /** Shows `note` as the commentary. */
  addCommentary(project: Partial<Project>, source: SourceMeta, note: string): RightsChange;
  replaceMusic(project: Partial<Project>): RightsChange;
}

// Ranges and cues

export type PreviewReport =
  /** `total`: clips that are played. */
  { state: 'loading' | 'playing' | 'paused'; index: number; total: number } | { state: 'error'; message: string };

export type PreviewEnd = 'stopped' | 'complete' | 'error';

export interface RangePreviewOptions {
  /** Before the video moves to the step. */
  onClip?(step: RangePreviewStep, steps: RangePreviewStep[]): void;
  onState?(report: PreviewReport): void;
  /** Once for every start. The video is back where it was. */
  onStop?(reason: PreviewEnd): void;
  signal?: AbortSignal;
  /** The display's frames when absent. */
  frame?(callback: () => void): number;
  cancelFrame?(handle: number): void;
  /** Milliseconds: 10,000. */
  seekTimeout?: number;
}

export interface RangePreview {
  readonly active: boolean;
  /** To be called in the tap that asked for it, else the platform plays no sound. Fails with a sentence for an empty list. */
  start(steps: RangePreviewStep[]): void;
  stop(reason?: PreviewEnd): void;
  destroy(): void;
}

/** `editor/range-preview` */
export interface RangePreviewModule {
  createRangePreview(video: HTMLVideoElement, options?: RangePreviewOptions): RangePreview;
}

export type ImportRange =
  | { partial: false; startSec: null; endSec: null; spanSec: null; label: '' }
  | { partial: true; startSec: number; endSec: number; spanSec: number; label: string };

/** `editor/import-range`: the part of a long source that is brought in, from times as typed. */
export interface ImportRangeModule {
  readonly MIN_IMPORT_RANGE_SECONDS: 5;
  /** Seconds. */
  readonly IMPORT_RANGE_PRESETS: readonly number[];
  /** null for an empty text, NaN for one that is no time. */
  parseImportTimestamp(text?: string): number | null;
  /** "1:05:09", "0:42". */
  formatImportTime(seconds: number): string;
  /** Two empty texts mean the whole source. Fails with a sentence that names what to correct. */
  parseImportRange(typed: { startText?: string; endText?: string; maxDuration?: number }): ImportRange;
  /** The range that goes on for `span` seconds (300). */
  applyRangeSpanPreset(
    startText?: string,
    span?: number,
  ): { startText: string; endText: string; startSec: number; endSec: number; label: string };
}

/** `editor/rec-cues`. `kind`: what the session looks for; it decides what counts as noise in a line. */
export interface RecCues {
  /** By start. */
  cleanTranscriptCues(lines: Speech | undefined, kind: RecommendKind): SubtitleCue[];
  /** What is said in a card: its own lines once the creator has edited them. */
  recTranscriptCues(
    transcript: Speech | undefined,
    card: Recommendation | undefined,
    kind: RecommendKind,
  ): SubtitleCue[];
  /** Puts the cuts of the project itself in order. They go when the range alone says the same. */
  sanitizeProjectCuts(project: Pick<Project, 'start' | 'end' | 'cuts' | 'autoSilence' | 'silenceAnalysis'>): void;
  /** The same list when it covers enough of the source to stand in for its transcript. */
  fullSpanTranscript(cues: SubtitleCue[] | undefined, duration: number): SubtitleCue[] | undefined;
}

/** A line of the list. `cutOut`: it was part of the clip. */
export type TranscriptLine = SubtitleCue & { cutOut?: boolean };

/** `index` is the place of a line in `cues`. Without its callback an action isn't offered. */
export interface TranscriptTrimmerOptions {
  /** By start. */
  cues?: TranscriptLine[];
  range?: TimeSpan;
  cuts?: KeptSegment[];
  currentTime?: number;
  hideSubtitles?: boolean;
  recommendations?: Recommendation[];
  /** The one that the range belongs to (−1). */
  selectedRecommendationIndex?: number;
  onSeek(time: number): void;
  onBoundary(line: TranscriptLine, key: 'start' | 'end'): void;
  onSelectRecommendation?(index: number): void;
  onPlayCueLine?(line: Pick<CueLine, 'key' | 'start' | 'end' | 'text'> & { idx: number }): void;
  onToggleHideSubtitles?(hidden: boolean): void;
  onToggleCueHidden?(line: TranscriptLine, index: number): void;
  onBlurCue?(line: TranscriptLine): void;
  onCutCue?(line: TranscriptLine, index: number): void;
  onRestoreCue?(line: TranscriptLine, index: number): void;
  onEditCueText?(line: TranscriptLine, text: string, index: number): void;
  onCreateCaptions?(): void;
}

export interface TranscriptTrimmer {
  /** The `key` of the line that plays alone. */
  setPlayingCueKey(key?: string): void;
  setCurrentTime(time?: number): void;
  destroy(): void;
}

/** `editor/transcript-trimmer` */
export interface TranscriptTrimmerModule {
  mountTranscriptTrimmer(host: HTMLElement, options: TranscriptTrimmerOptions): TranscriptTrimmer;
  /** The range when it begins or ends at a line. */
  transcriptBoundary(range: TimeSpan, line: TimeSpan, key: 'start' | 'end', duration: number): TimeSpan;
}

// Finished files

/** `editor/output-key` */
export interface OutputKey {
  /** What decides how a short looks and sounds. */
  readonly EDITOR_RENDER_FIELDS: readonly (keyof Project)[];
  /** Two projects that render the same have the same key. Stored outputs hold it, so its form never changes. */
  editorRenderKey(project: Partial<Project>): string;
  editorOwnerKey(owner: OutputOwner): string;
  newEditorOutput(project: Project, owner: OutputOwner, file: Blob, name: string, duration: number): EditorOutput;
  /** The job with the saved export in it; `current`: it is the clip's output now. Nothing when it isn't the job's. */
  mergeEditorExport(
    batch: BatchSession | undefined,
    output: EditorOutput,
  ): { batch: BatchSession; current: boolean } | undefined;
}

export type EditorSave =
  { output: EditorOutput; saved: true } | { output: EditorOutput; saved: false; error: unknown; message: string };

export interface EditorSaveSteps {
  output: EditorOutput;
  persist(output: EditorOutput): Promise<void>;
  write(file: Blob, name: string, options: { details: true; requestId: string }): Promise<SavedOutput>;
  /** Records the save with the owner. */
  link?(output: EditorOutput): Promise<void>;
}

/** `editor/outputs` */
export interface Outputs {
  /** Older outputs of the owner make room: the saved ones at once, the others where space runs out. */
  storeEditorOutput(output: EditorOutput): Promise<void>;
  latestEditorOutput(owner: OutputOwner): Promise<EditorOutput | undefined>;
  /** Never fails. An output has one save at a time, which outlives the editor and writes the file only once. */
  saveEditorOutput(steps: EditorSaveSteps): Promise<EditorSave>;
  pendingEditorSave(id: string): Promise<EditorSave> | undefined;
  /** The file is on the device, but its record isn't complete. */
  editorSaveNeedsRecording(id: string): boolean;
}

export interface EditorPreviewOptions {
  /** Gets the viewer's dialog. */
  editor: HTMLElement;
  /** The live frame and its controls. They move into the viewer and back. */
  frame: HTMLElement;
  playback?: HTMLElement;
  icon(name: string): Markup;
  /** Width by height. */
  getRatio(): number;
  isPlaying?(): boolean;
  onPause?(): void;
  onResume?(): void;
  onToggle?(): void;
  /** Opening and closing don't pause. */
  preservePlayback?: boolean;
  title?: string;
  /** Offers the full screen where there is one. */
  fullscreen?: boolean;
  /** All controls at the bottom; a tap brings them back. */
  shorts?: boolean;
  /** Cover the screen instead of fitting into it. */
  fillViewport?(): boolean;
  onClose?(): void;
}

export interface EditorPreview {
  readonly isOpen: boolean;
  open(): HTMLDialogElement;
  /** The whole frame again. */
  reset(): void;
  /** For a frame that has changed its shape. */
  refresh(): void;
  /** Shows the controls. */
  sync(): void;
  close(): void;
}

/** `editor/zoom-viewer`: a live stage, large. */
export interface ZoomViewer {
  createEditorPreview(options: EditorPreviewOptions): EditorPreview;
}

// Texts

export interface TextTranslationOptions<Shown extends Translatable & { id: string }> {
  parent: HTMLElement;
  project: Shown;
  /** The project as it is now. A translation of texts that have changed meanwhile is refused. */
  getProject?(): Shown;
  /** The creator has chosen a language. */
  onSelect?(language: OutputLanguage): unknown;
  onApply(translation: DisplayTranslation | undefined): unknown;
  /** That of the device when absent. */
  translate?: Translate;
  signal?: AbortSignal;
}

/** `editor/translation-ui` */
export interface TranslationUi {
  /** `attribute`: by which the host knows the button to the dialog; `data-edit="translate-text"` when absent. */
  translationControl(project: Translatable, attribute?: Markup): Markup;
  openTextTranslation<Shown extends Translatable & { id: string }>(
    options: TextTranslationOptions<Shown>,
  ): { readonly dialog: HTMLDialogElement; close(): void };
}

export type CueCorrection = { wordIndex: number; wordText: string } | { text: string } | { translationKo: string };

/** `editor/cue-edit` */
export interface CueEdit {
  subtitleCueControls(project: Project): Markup;
  /** A copy with the cue corrected; spoken times stay. Fails with a sentence when the correction can't be taken. */
  editSubtitleCue<Clip extends Project>(project: Clip, index: number, correction: CueCorrection): Clip;
}

/** A subtitle line in seconds from the start of the clip. */
export interface SubtitleRow extends TimeSpan {
  text: string;
  hidden?: true;
}

/** Times as typed. */
export type SubtitleRowDraft = Pick<SubtitleRow, 'text' | 'hidden'> & Record<'start' | 'end', number | string>;

/** `editor/subtitle-rows` */
export interface SubtitleRows {
  /** "00:01:02,500". */
  srtTime(seconds: number): string;
  subtitleRows(project: Project): SubtitleRow[];
  /** Fails with the sentence of the first wrong row. Rows that overlapped in `before` and kept their times may go on to. */
  validateSubtitleRows(rows: SubtitleRowDraft[], clipLength: number, before?: SubtitleRow[]): SubtitleRow[];
  /** A copy of the project. The first change keeps the recognised cues aside. */
  applySubtitleRows<Clip extends Project>(project: Clip, rows: SubtitleRow[]): Clip;
  rowsToDialogueText(rows: SubtitleRow[], options?: { timed?: boolean }): string;
  rowsToSrt(rows: SubtitleRow[]): string;
  /** Fails with the sentence of the first wrong block. */
  parseSrt(text: string, clipLength: number): SubtitleRow[];
}

/** Lines with their times, or the whole text in one piece. */
export type SubtitleView = 'dialogue' | 'full';

export interface SubtitleEditorOptions {
  initialMode?: SubtitleView;
  /** Without it no row can be played. */
  onPlayRow?(row: { index: number; relStart: number; relEnd: number; text: string }): void;
  onStopRow?(): void;
  onApply(project: Project): void;
  onClose?(): void;
  /** To the clipboard when absent. */
  copyText?(text: string): Promise<void>;
}

export interface SubtitleEditorDialog {
  /** −1 when no row plays. */
  setPlayingRow(index: number): void;
  close(): void;
}

/** `editor/subtitle-dialog-ui` */
export interface SubtitleDialogUi {
  openSubtitleEditor(project: Project, options: SubtitleEditorOptions): SubtitleEditorDialog;
}
