import type { BgmTab } from '../../audio/music/bgm-data';
import type { BgmPreviewPlayer } from '../../audio/music/bgm-player';
import type { VideoCaptions } from '../../bridge/plugins';
import type { MusicPhraseMeta } from '../../copy/music-phrase';
import type { PictureArea } from '../../model/blur-box';
import type { EditorOutput, OutputOwner } from '../../model/editor-output';
import type {
  ClipTexts,
  EditingFields,
  KeptSegment,
  ManualSelection,
  SegmentCopyMode,
  TimeSpan,
  TrimHistory,
  TrimSnapshot,
} from '../../model/ranges';
import type {
  CopyItem,
  MusicPhraseStyle,
  MusicSignals,
  Recommendation,
  RecommendKind,
} from '../../model/recommendation';
import type { SegmentCopyEntry } from '../../model/segment-copy';
import type { CustomBgmSummary } from '../../model/sound';
import type { SubtitleCue, TranscriptSegment } from '../../model/transcript';
import type { Speech } from '../../recommend/waveform-recommendations';
import type { MixDesk } from '../../render/recording/recording-mix';
import type { Hook } from '../../shared/hooks';
import type { Markup } from '../../shared/html';
import type { WaveformReader } from '../../speech/sound/waveform-reader';
import type { RangePreviewStep } from '../../timeline/range-list';
import type {
  AudioTrimmer,
  CombineChoices,
  PlaybackScope,
  PreviewState,
  RangeCallbacks,
  RecommendationCallbacks,
} from '../../trimmer/audio-trimmer';
import type { BlurGrip, Size } from '../blur/blur-geometry';
import type { RangePreview } from '../widgets/range-preview';
import type { SubtitleEditorDialog } from '../widgets/subtitle-dialog-ui';
import type { TranscriptTrimmer } from '../widgets/transcript-trimmer';
import type { EditorPreview } from '../widgets/zoom-viewer';
import type { Editable, EditorContext, EditorTab } from './context';

/**
 * The open editor. `session` makes this one record, and every module gets it handed in: nothing else remembers
 * anything about the open project. Times are seconds of the source. What is absent doesn't exist at the moment.
 */
export interface EditorState
  extends Opened,
    Navigation,
    Playback,
    StageTools,
    Exporting,
    Working,
    Trimming,
    Recommending,
    CoreCalls,
    PanelCalls {}

/** The project, the dialog, and what all of it hangs on. */
export interface Opened extends Pick<EditorContext, 'icon' | 'toast' | 'formatDuration' | 'save'> {
  readonly context: EditorContext;
  /** Opens an editor in place of this one, once it has closed. */
  openEditor(project: Editable, context: EditorContext): Promise<unknown>;
  /** The working copy. It is changed in place and never exchanged. */
  readonly p: Editable;
  /** `p` as JSON text when it was last stored, and when it was opened. */
  lastSaved?: string;
  openedAs: string;
  readonly exportOwner: OutputOwner;
  /** A link without media: it can be styled and kept, but neither played, trimmed nor exported. */
  readonly isYoutube: boolean;
  /** Address of the caller's file, which is released with the session. */
  readonly objectURL?: string;
  /** What the stage video plays. */
  readonly source: string;
  /** Ends with the session, and with it every listener and all work in the background. */
  readonly abort: AbortController;
  readonly dialog: HTMLDialogElement;
  readonly frame: HTMLElement;
  /** Absent for a link. */
  video?: HTMLVideoElement;
  /** Only measures text. */
  readonly headingContext: CanvasRenderingContext2D;
}

export interface Navigation {
  tab: EditorTab;
  /** Where a step back leads before it closes the editor. */
  jumpedFromTab?: EditorTab;
  jumpedFromExportResult: boolean;
  kbTimers: ReturnType<typeof setTimeout>[];
  pendingControlsScroll?: number;
  pendingDialogScroll?: number;
  closing: boolean;
}

export interface Playback {
  /** 0 until the source is known. */
  duration: number;
  /** The source can be edited. */
  ready: boolean;
  /** It could be at some time: what was changed since then is kept, even if the source has failed. */
  wasReady: boolean;
  playbackScope: PlaybackScope;
  previewFrame?: number;
  singleCuePlay?: SingleCueLine;
  /** The last jump over a cut: where to (−1) and when, in milliseconds. */
  cutJumpTarget: number;
  cutJumpAt: number;
  /** Absent for a link, as `previewInspector`. */
  rangePreview?: RangePreview;
  /** What the painters show in place of `p` during a range preview. */
  previewProject?: Editable;
  previewState?: PreviewState;
  previewInspector?: EditorPreview;
}

/** A subtitle line that plays alone. */
export interface SingleCueLine extends TimeSpan {
  key: string;
  text: string;
  /** Its row in the subtitle dialog, or its place in the caption tab. */
  modalRow?: number;
  captionCueIndex?: number;
}

export interface StageTools {
  /** By the creator. */
  stageMuted: boolean;
  bgmStagePlaying: boolean;
  readonly bgmPreview: BgmPreviewPlayer;
  customBgmList: CustomBgmSummary[];
  bgmCategory: BgmTab;
  bgmCollapsed: boolean;
  readonly blurLayer: HTMLElement;
  readonly blurDock: HTMLElement;
  selectedBlurId?: string;
  blurToolCollapsed: boolean;
  blurItemOpen: boolean;
  dragBlur?: BlurDrag;
}

export interface BlurDrag {
  pointerId: number;
  id: string;
  grip: BlurGrip;
  /** Where the pointer and the box were. */
  x: number;
  y: number;
  from: PictureArea;
  /** Size of the whole picture on the stage, in pixels. */
  picture: Size;
}

export interface Exporting {
  exporting: boolean;
  /** The run under way. When it aborts, everything that it took goes back at once. */
  exportRun?: AbortController;
  /** Made by the first export and kept, because the sound of a video can be tapped only once. */
  audio?: EditorAudioGraph;
  /** The file on the result sheet. */
  exportURL?: string;
  exportRecord?: EditorOutput;
  /** The latest of this owner. */
  recentExport?: EditorOutput;
  recoveryDismissed: boolean;
}

export interface EditorAudioGraph extends MixDesk {
  /** The way of the stage's sound to the speakers. */
  monitorGain: GainNode;
}

/** Long work in the background. */
export interface Working {
  /** Speech of the range is being recognised. */
  analyzing: boolean;
  captionController?: AbortController;
  captionStatus: string;
  /** Texts are being written or translated. Set and cleared only by `startTextWork`. */
  subtitleTranslating: boolean;
  subtitleStatus: string;
  subtitleEditor?: SubtitleEditorDialog;
}

export interface Trimming {
  /** Live from one paint of the trim tab to the next, as `transcriptView`. */
  trimmer?: AudioTrimmer;
  transcriptView?: TranscriptTrimmer;
  waveform?: WaveformReader;
  /** The visible part of the waveform, across paints. */
  waveView?: TimeSpan;
  /** Present while a trim edit is under way. */
  trimBefore?: TrimSnapshot & { texts: ClipTexts };
  /** How the last one left the clip. */
  trimAfter?: TrimSnapshot;
  /** Lines that the list of lines took out of the clip. They come back as the creator had made them. */
  linesLeftOut?: SubtitleCue[];
  /** The creator moves the edges of the range in it: what the clip gains there is subtitled at its end. */
  edgesMoved?: boolean;
  history: TrimHistory;
  /** The creator had shaped the clip already when its source became known. */
  hadPriorEdits: boolean;
  /** Collected ranges. */
  manualSelections: ManualSelection[];
  /** The one that `p` edits; −1 for none. */
  activeManualIndex: number;
  /** What `p` was before a collected range was opened in its place. */
  looseRange?: EditingFields;
}

export interface Recommending {
  waveRecKind: RecommendKind;
  /** Seconds. */
  waveMusicTarget: number;
  waveMusicPreRoll: number;
  waveMusicPhraseStyle: MusicPhraseStyle;
  waveMusicCustomPhrase: string;
  musicHintDismissed: boolean;
  /** How many are wanted, 1 to 5. */
  waveRecCount: number;
  waveRecommendations: Recommendation[];
  /** Those that the creator has worked on and that aren't among them now, because fewer or others are wanted. */
  cardsAside?: Recommendation[];
  /** Ticked cards, and those whose lines are open. */
  selectedWaveRecs: number[];
  expandedWaveRecs: Set<number>;
  waveRecStatus: string;
  /** Of the whole source. */
  editorTranscript?: TranscriptSegment[];
  recTranscriptRequested: boolean;
  fullPeaksScanned: boolean;
  fullWaveformPeaks?: Float32Array;
  activeCopyTarget: CopyTargetId;
  /** How often another text was asked for the clip as a whole. */
  headlineCycle: number;
  reinterpCycle: number;
}

/** Whose headline and commentary are being edited: the clip's, a card's, or those of a segment of a combined clip. */
export type CopyTargetId = 'shared' | `rec:${number}` | `seg:${number}`;

/** `index`: −1 for the clip as a whole. */
export type CopyTarget = { index: number; label: string } & (
  | { kind: 'shared'; item: Editable }
  | { kind: 'rec'; item: Recommendation }
  | { kind: 'seg'; item: SegmentCopyEntry }
);

/** Headline and commentary as the panels show them. */
export interface CopySnapshot {
  target: CopyTarget;
  /** "추천 2 ", or empty when there is nothing to choose between. */
  tagPrefix: string;
  headline: string;
  reinterpretationNote: string;
  showReinterpretation: boolean;
}

/** An `…Edited` that is absent counts as true. */
export type CopyPatch = Partial<
  Pick<
    Recommendation,
    'headline' | 'headlineEdited' | 'reinterpretationNote' | 'reinterpretationEdited' | 'showReinterpretation'
  >
>;

// The modules reach one another through the record and never import each other, so painters and callbacks may call in
// circles. `render…` and `update…` paint what the record says; whoever changes it calls them.

/** What opening, stage, trimming and export do for all. */
export interface CoreCalls {
  on<Type extends keyof DocumentEventMap>(
    target: EventTarget,
    type: Type,
    listener: (event: DocumentEventMap[Type]) => unknown,
  ): void;
  q<Found extends Element = HTMLElement>(selector: string): Found | null;
  /** Stores `p`; fails with the sentence of `save`. */
  persist(): Promise<void>;
  /** Resolved doesn't mean closed: the dialog tells. `spawningChild`: a batch job takes over. */
  close(options?: { userBack?: boolean; spawningChild?: boolean }): Promise<void>;
  /** The file that the stage plays; that of the sample video is fetched. */
  readSource(): Promise<Blob>;
  /** Moves the creator to a text field, above the on-screen keyboard. */
  focusEditorField(selector: string): void;
  /** Takes the focus from a text field, so that the keyboard goes. */
  endTyping(): void;
  editTimedSubtitles(): void;
  /** Claims `subtitleTranslating`; the answer gives it back. Nothing, and a notice, while other work has it. */
  startTextWork(): (() => void) | undefined;

  updateVisual(): void;
  /** The same at the next frame, however often it is asked for until then. For sliders and typing. */
  updateVisualSoon(): void;
  updateCaptionPreview(): void;
  updatePlayback(): void;
  /** Ends a range preview, pauses, and shows this moment on the stage and in the trimmer. */
  seekStage(time: number): void;
  /** A second call with the same key stops the line. */
  playSingleCueLine(line: Pick<SingleCueLine, 'start' | 'text'> & Partial<SingleCueLine>): void;
  stopSingleCuePlay(options?: { pauseVideo?: boolean }): void;
  syncSingleCueButtons(): void;
  /** Kept segments by start; nothing when the whole range is kept. */
  activePlaybackCuts(): KeptSegment[] | undefined;

  /** Both around every change of range, cuts or cues that can be undone. Only the first beginning counts. */
  beginTrimEdit(): void;
  finishTrimEdit(): void;
  restoreTrimEdit(direction: 'undo' | 'redo'): void;
  readonly rangeCallbacks: Required<Pick<RangeCallbacks, 'onChange' | 'onCutOut' | 'onResetRange'>>;
  /** The card that the range belongs to, or −1. */
  activeRecIndex(): number;
  /** Mounts the list of subtitle lines anew. */
  showTranscript(): void;

  /** Writes `p` into the collected range that it edits. Answers the sentence that says why it can't be taken as it is. */
  syncActiveSelection(): string | undefined;
  selectManualRange(index: number): void;
  addManualRange(): void;
  removeManualRange(index: number): void;
  restoreManualRange(): void;
  /** One of them; null for the current range, all of them without an argument. */
  previewManualRanges(index?: number | null): void;
  /** Shows the whole frame while the steps play. */
  startRangePreview(steps: RangePreviewStep[]): void;
  generateFromManualSelections(options?: { combine?: boolean }): Promise<void>;
  runRecommendedGeneration(checked: number[], options?: CombinedClip): Promise<void>;

  renderBlurBoxes(): void;
  renderTrimBlurTool(): void;
  /** A missing time leaves that side open. */
  addBlurBoxForRange(start?: number, end?: number, message?: string): void;
  renderScaleTool(): void;
  renderBgmTool(): void;
  syncStageAudio(): void;

  exportVideo(): Promise<void>;
  cancelExport(): void;
  exportFilename(mediaType: string): string;
  makePoster(): void;
  unsupported(): void;
  showExportResult(output: EditorOutput): void;
  /** Shows `p` as it is now in the fields and the rights panel of the result sheet. */
  refreshExportResult(): void;
  /** False when the typed range can't be taken; true without a result sheet. */
  applyExportQuickEdits(options?: { notifyError?: boolean }): boolean;
  stopExportPreview(): void;
  paintRecovery(): void;
}

/** What is absent is taken from the project. */
export interface CombinedClip extends Partial<CombineChoices> {
  combine?: boolean;
  segmentCopyMode?: SegmentCopyMode;
  clockMode?: 'between' | 'none';
}

/** What recommendations, texts and panels do for all. */
export interface PanelCalls {
  /** Builds the tab anew, with everything that is mounted in it. */
  renderControls(): void;
  handleEditorClick(event: Event): Promise<void>;
  handleEditorInput(event: Event): void;
  handleEditorChange(event: Event): Promise<void>;

  mountTrimmer(host: HTMLElement): void;
  readonly analysisCallbacks: Required<
    Pick<RangeCallbacks, 'onWaveformReady'> &
      Pick<RecommendationCallbacks, 'onRecommendationKindChange' | 'onMusicTuningChange'>
  >;

  sourceTitleHint(): string;
  currentMusicPhrase(): MusicPhraseMeta;
  currentMusicSuggestion(transcript?: Speech): MusicSignals | undefined;
  /** Place of the best card. */
  defaultRecIndex(cards?: Recommendation[]): number;
  /** Looks for cards anew and answers the cards as they are then. Never changes the clip. */
  refreshRecommendations(count?: number, kind?: RecommendKind): Recommendation[];
  takeVideoCaptions(captions: VideoCaptions): void;
  /** The card becomes the clip: range and cuts, and what `take` doesn't exclude. The caller brackets the trim edit. */
  applyCard(card: Recommendation, take?: { headline?: boolean; commentary?: boolean; cues?: boolean }): void;
  /** After every correction of subtitles: the card of this range keeps them too, so choosing it again loses nothing. */
  keepCuesInCard(): void;
  /** What is said in the kept time. */
  keptRangeCues(): Speech;
  hasSavedTrimEdits(): boolean;
  /** Writes the state of the cards into `p`. */
  syncProjectRecState(): void;
  /** Writes the commentary anew unless the creator has edited it. */
  syncAutoReinterpretation(options?: { force?: boolean }): void;

  /** Fills the texts that a card lacks. */
  ensureWaveRecCopy(card: Recommendation | undefined, index?: number): void;
  ensureAllWaveRecCopies(): void;
  resolveActiveCopyTarget(): CopyTarget;
  /** `shown`: `p`, or its translated copy. */
  activeCopySnapshot(shown?: Editable): CopySnapshot;
  copyTargetTabsMarkup(): Markup;
  applyCopyPatchToActiveTarget(patch?: CopyPatch): void;
  selectCopyTarget(target: CopyTargetId, options?: { seekVideo?: boolean }): void;
  syncProjectSegmentCopy(): void;
  /** Nothing for fewer than two cards. */
  buildSegmentCopyList(checked?: number[]): SegmentCopyEntry[] | undefined;
  /** Two or more, or none. */
  selectedRecommendationItems(checked?: number[]): CopyItem[];
  runAiTitleRecommendation(options?: TextWish & { perSegment?: boolean; forceShared?: boolean }): Promise<void>;
  runRecommendReinterpretation(options?: TextWish): Promise<void>;
}

/** For the text that is being edited, for one card, or for several together. */
export interface TextWish {
  rerecommend?: boolean;
  targetRecIndex?: number;
  customIndices?: number[];
}

/** What a press on a hooked control does. Modules list those of their own controls, and the first row that matches acts. */
export interface EditorClick extends Hook {
  run(editor: EditorState, value: string, control: HTMLElement): unknown;
}

/** What typing or choosing in a field does. */
export interface EditorField<Field extends Element = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement> {
  /** Selector. */
  field: string;
  run(editor: EditorState, field: Field): unknown;
}
