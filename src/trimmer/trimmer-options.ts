import type {
  ClipRange,
  ClockMode,
  EditingFields,
  KeptSegment,
  ManualSelection,
  SegmentCopyMode,
  TimeSpan,
} from '../model/ranges';
import type {
  MusicClimaxConfig,
  MusicSignals,
  Recommendation,
  RecommendationCue,
  RecommendKind,
  StoredMusicSettings,
} from '../model/recommendation';
import type { SubtitleCue } from '../model/transcript';
import type { SegmentLevelStyle } from '../render/frame/segment-levels';
import type { ShortRange } from '../timeline/short-length';
import type { CutOutResult } from '../timeline/trim-range';

// What a caller of the trimmer gives and gets.

export type PlaybackScope = 'selection' | 'full';

/** A range that was collected for a short of its own. Its id stays the same while its times change. */
export type CollectedRange = ClipRange & Partial<Pick<ManualSelection, 'selectionId'>>;

/** How a short of several segments shows them. */
export interface CombineChoices {
  showSegmentLevel: boolean;
  segmentLevelStyle: SegmentLevelStyle;
  segmentLevelCustom: string;
  showReinterpretation: boolean;
}

type GenerateOptions =
  | { combine: false }
  | ({ combine: true; segmentCopyMode: SegmentCopyMode; clockMode: 'between' | 'none' } & CombineChoices);

/** What goes with the changed lines of a card. */
export interface RecCueUpdate extends Pick<Recommendation, '_origCues' | 'cuts' | '_cutsCleared'> {
  /** The lines were changed; false when only the time of one was pressed. */
  _cuesEdited: boolean;
  /** The creator has typed in a line: what was written by rule from its old text no longer holds. */
  isCorrection?: true;
  /** Only what lines show has changed: a clip that plays the card keeps its range and its cuts. */
  keepsRange?: true;
  /** The card is to become the range of the short. */
  activate?: boolean;
  /** Where the card began before the first line was added at an edge; `recStart` is where it begins now. */
  _baseStart?: number;
  _baseEnd?: number;
  recStart?: number;
  recEnd?: number;
}

/** What the creator typed or switched on a card, the card as the one to write on, or a wish for it. */
export type RecCopyPatch =
  | Partial<
      Pick<
        Recommendation,
        'headline' | 'headlineEdited' | 'reinterpretationNote' | 'reinterpretationEdited' | 'showReinterpretation'
      >
    >
  | { activate: true }
  | { action: 'recommend-headline' | 'rerecommend-headline' | 'recommend-note' | 'rerecommend-note' | 'jump-caption' };

export interface MusicTuning extends MusicClimaxConfig {
  /** How the phrase changed; absent when a length did, and then the source is analysed anew. */
  reason?: 'phrase' | 'phrase-input';
  /** The phrase is still being typed. */
  silent?: boolean;
}

/** A line that is to play alone. */
export interface CueLine extends TimeSpan {
  /** Names the line: "rec:card:line", or "adj:card:prev" and "adj:card:next" for the one before and after a card. */
  key: string;
  text: string;
  /** The place of the card. */
  rIdx: number;
  /** The place of the line in its card; absent for a neighbouring one. */
  cIdx?: number;
}

export interface RangeCallbacks {
  /**
   * Is called after every change of the range. `cuts` are absent when they stay as they are, null when they are
   * cleared.
   */
  onChange(range: TimeSpan, seekTime: number, cuts?: KeptSegment[] | null): void;
  onSeek(time: number): void;
  onPlay(): void;
  /** A step of undo begins. `onEditEnd` ends it, and is also called when `destroy` finds one open. */
  onEditStart?(): void;
  onEditEnd?(): void;
  onUndo?(): void;
  onRedo?(): void;
  onCutOut?(result: CutOutResult & { silentToast?: boolean }): void;
  onResetRange?(range: TimeSpan): void;
  onWaveformReady?(peaks: Float32Array, view: TimeSpan): void;
  onPlaybackScopeChange?(scope: PlaybackScope): void;

  /** The creator has chosen the collected range at this place in `selections`. */
  onSelectSelection?(index: number): void;
  onAddSelection?(): void;
  onRemoveSelection?(index: number): void;
  onRestoreSelection?(): void;
  onPreviewAll?(): void;
  onStopPreview?(): void;
  /** Makes shorts of the collected ranges; without this callback there are no buttons for that. */
  onGenerateSelections?(mode: 'combine' | 'each'): void;
}

/**
 * What the creator does with the cards. `index` is the place of a card, `checked` lists the ticked ones in ascending
 * order.
 */
export interface RecommendationCallbacks {
  onToggleRecommendation?(index: number, ticked: boolean, checked: number[]): void;
  onSelectAllRecommendations?(all: boolean, checked: number[]): void;
  /** The lines of a card were opened or shut; `expanded` lists the cards whose lines are open. */
  onToggleExpandRecommendation?(expanded: number[]): void;
  onPreviewRecommendation?(index: number, card: Recommendation, checked: number[]): void;
  onPlayFrom?(index: number, card: Recommendation, time: number): void;
  onPlayCueLine?(line: CueLine): void;
  onUpdateRecCues?(index: number, cues: RecommendationCue[], update: RecCueUpdate): void;
  onUpdateRecCopy?(index: number, patch: RecCopyPatch): void;
  onEditSubtitles?(index: number, card: Recommendation): void;
  onToggleHideSubtitles?(hidden: boolean, index: number): void;
  onRecommendCombinedHeadline?(checked: number[], options: { rerecommend: boolean; perSegment: boolean }): void;
  onRecommendCombinedCommentary?(checked: number[], options: { rerecommend: true }): void;
  /** Makes shorts of the ticked cards; when none is, a short of the current range. */
  onGenerateRecommended?(checked: number[], options: GenerateOptions): void;
  onRecommendationCountChange?(count: number): void;
  onRecommendationKindChange?(kind: RecommendKind): void;
  onMusicTuningChange?(tuning: MusicTuning): void;
  onDismissMusicSuggestion?(): void;
  onSegmentLevelChange?(changes: Partial<CombineChoices> & Pick<EditingFields, 'clockMode' | 'showCenterClock'>): void;
  /**
   * The creator has chosen between shared and separate texts. With a pick, the headline or the commentary of that card
   * becomes the one for all.
   */
  onSegmentCopyModeChange?(mode: SegmentCopyMode, pick?: { pickKind: 'headline' | 'note'; pickIndex: number }): void;
}

export interface AudioTrimmerOptions
  extends RangeCallbacks,
    RecommendationCallbacks,
    StoredMusicSettings,
    Partial<CombineChoices> {
  /** The length of the source in seconds. */
  duration: number;
  start: number;
  end: number;
  cuts?: KeptSegment[];
  /** Where the playhead stands; at `start` when absent. */
  currentTime?: number;
  /** The stretch in sight at first: the `getView` of the widget that stood here before, else 90 s around the range. */
  initialView?: TimeSpan;
  canUndo?: boolean;
  canRedo?: boolean;

  selections?: CollectedRange[];
  /** The place of the collected range that the current range edits; −1 for none. */
  activeSelection?: number;
  /** There is no current range. */
  emptySelection?: boolean;
  canRestoreSelection?: boolean;

  /** The title of the source, which the texts of its cards take into account. */
  title?: string;
  /** The lines of the whole source. */
  cues?: SubtitleCue[];
  recommendations?: Recommendation[];
  /** Ticked cards; the first five count. */
  selectedRecommendations?: number[];
  expandedRecommendations?: number[];
  recommendStatus?: string;
  /** How many cards are wanted, 1 to 5; 3 when absent. */
  recommendCount?: number;
  recommendKind?: RecommendKind;
  /** What speaks for the source being a song; when that is likely, the panel offers to look for one. */
  musicSuggestion?: MusicSignals;
  playbackScope?: PlaybackScope;
  hideSubtitles?: boolean;
  segmentCopyMode?: SegmentCopyMode;
  /** Joined segments can have a clock between them; only false takes the offer away. */
  hasBetweenClock?: boolean;
  /** The clock of the short. The box for one between joined segments shows it, and sets it. */
  clockMode?: ClockMode;
  /** The place of the waveform belongs to the caller's list of subtitles. */
  transcriptMode?: boolean;
  /** Seconds that a short of this clip lasts; its kept time when absent. */
  secondsOf?(clip: ShortRange): number;
  /** The trimmer is shown, but nothing can be changed. */
  disabled?: boolean;
  /** The largest magnitude in each of the bins. */
  readWaveform(view: TimeSpan, options: { bins: number; signal: AbortSignal }): Promise<Float32Array>;
  toast(message: string): void;
  /** What is said of a line that was just hidden, where the voice of the short doesn't stay as it is. */
  hiddenLineNotice?(): string | undefined;
}

export interface NewRecommendationOptions extends StoredMusicSettings {
  count?: number;
  kind?: RecommendKind;
  /** What speaks for the source being a song; null takes the offer to look for one away. */
  musicSuggestion?: MusicSignals | null;
  segmentCopyMode?: SegmentCopyMode;
  /** Whether joined segments show their commentaries. */
  showReinterpretation?: boolean;
}

/** A preview that runs, or ended: of a card or a collected range. */
export interface PreviewState {
  active: boolean;
  index: number;
  message: string;
}

/** The mounted widget. It copies what it is given. */
export interface AudioTrimmer {
  /** Paints what `change` sets once, at its end. */
  batch(change: () => void): void;
  getView(): TimeSpan;
  showFullWave(): void;
  setCues(cues: SubtitleCue[]): void;
  /** Replaces the cards. Without `checked` the ticks stay. */
  setRecommendations(
    cards: Recommendation[],
    checked?: number[],
    status?: string,
    options?: NewRecommendationOptions,
  ): void;
  /**
   * Changes the texts of a card. Numbers change with every analysis: a caller that waited first makes sure that the
   * card still has the same span.
   */
  updateRecommendationCopy(index: number, patch: Partial<Recommendation>): void;
  setSegmentCopyMode(mode: SegmentCopyMode): void;
  /** Sets the range. Without `cuts` the kept segments stay; null clears them. */
  setRange(start: number, end: number, cuts?: KeptSegment[] | null): void;
  setSelections(selections: CollectedRange[], activeIndex: number): void;
  setPreviewState(state: PreviewState): void;
  /** Marks the line that plays alone by its `key`; none without one. */
  setPlayingCueKey(key?: string): void;
  setHistoryState(canUndo: boolean, canRedo: boolean): void;
  /** Moves the playhead; with `follow` it is kept in sight. */
  setPlayhead(time: number, options?: { follow?: boolean }): void;
  destroy(): void;
}
