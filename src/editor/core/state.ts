import type { BgmTab } from '../../audio/music/bgm-data';
import type { BgmPreviewPlayer } from '../../audio/music/bgm-player';
import type { BlurGrip, PictureArea, Size } from '../../model/blur-box';
import type { EditorOutput, OutputOwner } from '../../model/editor-output';
import type {
  ClipTexts,
  EditingFields,
  ManualSelection,
  SegmentCopyMode,
  TimeSpan,
  TrimHistory,
  TrimSnapshot,
} from '../../model/ranges';
import type { MusicPhraseStyle, Recommendation, RecommendKind } from '../../model/recommendation';
import type { SegmentCopyEntry } from '../../model/segment-copy';
import type { CustomBgmSummary } from '../../model/sound';
import type { TranscriptSegment } from '../../model/transcript';
import type { Mixer } from '../../render/recording/recording-mix';
import type { Hook } from '../../shared/hooks';
import type { WaveformReader } from '../../speech/sound/waveform-reader';
import type { AudioTrimmer, CombineChoices, PlaybackScope } from '../../trimmer/audio-trimmer';
import type { RangePreview } from '../widgets/range-preview';
import type { SubtitleEditorDialog } from '../widgets/subtitle-dialog-ui';
import type { TranscriptTrimmer } from '../widgets/transcript-trimmer';
import type { EditorPreview } from '../widgets/zoom-viewer';
import type { Editable, EditorContext, EditorTab } from './context';

/**
 * The open editor. `session` makes this one record, and every module gets it handed in. It holds what several modules
 * share; what only one needs stays in that module. Times are seconds of the source. What is absent doesn't exist at the
 * moment.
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
    EditorCalls {}

/** The project, the dialog, and what all of it hangs on. */
interface Opened extends Pick<EditorContext, 'icon' | 'toast' | 'formatDuration' | 'save'> {
  readonly context: EditorContext;
  /** Opens an editor in place of this one, once it has closed. */
  openEditor(project: Editable, context: EditorContext): Promise<unknown>;
  /** The working copy of the project. It is changed in place and never exchanged. */
  readonly p: Editable;
  /** `p` as JSON text when it was last stored. */
  lastSaved?: string;
  /** `p` as `context.keep` has stored it since the last save. */
  lastKept?: string;
  /** `p` as JSON text when it was opened. */
  openedAs: string;
  /** What the editor finds by itself is what this visit is for: the source is new, or recommendations were asked for. */
  storesFillings: boolean;
  readonly exportOwner: OutputOwner;
  /** The project is a link without media: it can be styled and kept, but neither played, trimmed nor exported. */
  readonly isYoutube: boolean;
  /** Address of the caller's file, which is released with the session. */
  readonly objectURL?: string;
  /** The address that the stage video plays. */
  readonly source: string;
  /** The session's controller: when it aborts, every listener and all work in the background ends. */
  readonly abort: AbortController;
  readonly dialog: HTMLDialogElement;
  readonly frame: HTMLElement;
  /** The player on the stage; absent for a link. */
  video?: HTMLVideoElement;
}

interface Navigation {
  tab: EditorTab;
  /** The tab that a step back leads to before it closes the editor. */
  jumpedFromTab?: EditorTab;
  jumpedFromExportResult: boolean;
  pendingControlsScroll?: number;
  pendingDialogScroll?: number;
  closing: boolean;
}

interface Playback {
  /** Seconds of the whole source; 0 until it is known. */
  duration: number;
  /** The source can be edited. */
  ready: boolean;
  /** The source could be edited at some time: what was changed since then is kept, even if it has failed. */
  wasReady: boolean;
  playbackScope: PlaybackScope;
  previewFrame?: number;
  singleCuePlay?: SingleCueLine;
  /** Plays ranges one after another on the stage; absent for a link. */
  rangePreview?: RangePreview;
  /** What the painters show in place of `p` during a range preview. */
  previewProject?: Editable;
  /** A preview has begun or ended, and the stage follows after the next paint. Until then its canvas stays as it is. */
  awaitsReshaping?: boolean;
  /** The zoom viewer; absent for a link. */
  previewInspector?: EditorPreview;
}

/** A subtitle line that plays alone. */
export interface SingleCueLine extends TimeSpan {
  key: string;
  text: string;
  /** The row of the line in the subtitle dialog, when it was started there. */
  modalRow?: number;
  /** The place of the line in the caption tab, when it was started there. */
  captionCueIndex?: number;
}

interface StageTools {
  /** The creator has muted the stage. */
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

interface BlurDrag {
  pointerId: number;
  id: string;
  grip: BlurGrip;
  /** Where the pointer was when the drag began, in pixels (with `y`). */
  x: number;
  y: number;
  /** Where the box was when the drag began. */
  from: PictureArea;
  /** Size of the whole picture on the stage, in pixels. */
  picture: Size;
}

interface Exporting {
  exporting: boolean;
  /** The export under way. When it aborts, everything that it took goes back at once. */
  exportRun?: AbortController;
  /**
   * The stage's sound graph. The first export makes it and it is kept, because a video's sound can be tapped only once.
   */
  audio?: EditorAudioGraph;
  /** The address of the file on the result sheet. */
  exportURL?: string;
  exportRecord?: EditorOutput;
  /** The latest finished file of `exportOwner`. */
  recentExport?: EditorOutput;
  recoveryDismissed: boolean;
}

export interface EditorAudioGraph extends Mixer {
  /** The way of the stage's sound to the speakers. */
  monitorGain: GainNode;
}

/** Long work in the background. */
interface Working {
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
  /** The waveform trimmer, while the trim tab shows it. */
  trimmer?: AudioTrimmer;
  /** The list of lines, while the trim tab shows it in place of the waveform. */
  transcriptView?: TranscriptTrimmer;
  waveform?: WaveformReader;
  /** The visible part of the waveform, across paints. */
  waveView?: TimeSpan;
  /** The clip as it was when the trim edit under way began; absent between edits. */
  trimBefore?: TrimSnapshot & { texts: ClipTexts };
  /** The clip as the last trim edit left it. */
  trimAfter?: TrimSnapshot;
  /** The trim edit under way moves the edges of the range: what the clip gains there is subtitled at its end. */
  edgesMoved?: boolean;
  history: TrimHistory;
  /** The creator had shaped the clip already when its source became known. */
  hadPriorEdits: boolean;
  /** Collected ranges. */
  manualSelections: ManualSelection[];
  /** The place of the collected range that `p` edits; −1 for none. */
  activeManualIndex: number;
  /** What `p` was before a collected range was opened in its place. */
  looseRange?: EditingFields;
}

export interface Recommending {
  waveRecKind: RecommendKind;
  /** Seconds that a song's part should last. */
  waveMusicTarget: number;
  /** Seconds that a song's part begins before its climax. */
  waveMusicPreRoll: number;
  waveMusicPhraseStyle: MusicPhraseStyle;
  waveMusicCustomPhrase: string;
  musicHintDismissed: boolean;
  /** How many cards are wanted, 1 to 5. */
  waveRecCount: number;
  waveRecommendations: Recommendation[];
  /** Cards that the creator has worked on and that aren't in the list now, because fewer or others are wanted. */
  cardsAside?: Recommendation[];
  /** The places of the ticked cards. Only `setTicks` changes them. */
  readonly selectedWaveRecs: number[];
  /** The places of the cards whose lines are open. */
  expandedWaveRecs: Set<number>;
  waveRecStatus: string;
  /** What is said in the whole source, once it is known. */
  editorTranscript?: TranscriptSegment[];
  recTranscriptRequested: boolean;
  fullPeaksScanned: boolean;
  fullWaveformPeaks?: Float32Array;
  activeCopyTarget: CopyTargetId;
  /** The card that a preview has made the clip. A preview doesn't move the tick. Only `setTicks` changes it. */
  readonly previewedCard?: Recommendation;
  /** The card that last became the clip. The range may have left it since: `clipCard` knows. */
  madeFrom?: Recommendation;
}

/** Whose headline and commentary are being edited: the clip's, a card's, or those of a segment of a combined clip. */
export type CopyTargetId = 'shared' | `rec:${number}` | `seg:${number}`;

/** The part whose headline and commentary are being edited. Its `index` is −1 for the clip as a whole. */
export type CopyTarget = { index: number; label: string } & (
  | { kind: 'shared'; item: Editable }
  | { kind: 'rec'; item: Recommendation }
  | { kind: 'seg'; item: SegmentCopyEntry }
);

/** Headline and commentary as the panels show them. */
export interface CopySnapshot {
  target: CopyTarget;
  /** What stands before the names of the fields: "추천 2 ", or nothing when there are no targets to choose between. */
  tagPrefix: string;
  headline: string;
  reinterpretationNote: string;
  showReinterpretation: boolean;
}

/** A change of headline or commentary. An `…Edited` that is absent counts as true. */
export type CopyPatch = Partial<
  Pick<
    Recommendation,
    'headline' | 'headlineEdited' | 'reinterpretationNote' | 'reinterpretationEdited' | 'showReinterpretation'
  >
>;

/**
 * What the modules of the editor offer one another through the record. Each declares its calls beside the functions that
 * they lead to. A module imports what lies below it, and calls through the record what lies above it or repaints; so
 * painters and callbacks may call in circles while no import does. From the bottom: widgets, core, cards, blur, sound,
 * subtitles, stage, headlines, export, trim, panels, and the session's own files.
 */
export interface EditorCalls {
  /** Adds a listener that ends with the session. */
  on<Type extends keyof DocumentEventMap>(
    target: EventTarget,
    type: Type,
    listener: (event: DocumentEventMap[Type]) => unknown,
  ): void;
  /** The first element in the editor's dialog that matches; always null once the session has ended. */
  find<Found extends Element = HTMLElement>(selector: string): Found | null;
  /** The file that the stage plays; that of the sample video is fetched. */
  readSource(): Promise<Blob>;
  /** Claims `subtitleTranslating`; the answer gives it back. Answers undefined, with a notice, while other work has it. */
  startTextWork(): (() => void) | undefined;
}

/** How several cards become one short or several. What is absent is taken from the project. */
export interface CombinedClip extends Partial<CombineChoices> {
  combine?: boolean;
  segmentCopyMode?: SegmentCopyMode;
  clockMode?: 'between' | 'none';
}

/** Whose text is to be written: the one that is being edited, one card's, or that of several cards together. */
export interface TextOptions {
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
  /** The selector of the fields that this row serves. */
  field: string;
  run(editor: EditorState, field: Field): unknown;
}
