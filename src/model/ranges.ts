import type { BlurBox } from './blur-box';
import type { TextStyle } from './look';
import type { RecommendKind } from './recommendation';
import type { SegmentCopyEntry } from './segment-copy';
import type { BgmSettings, DubbingSettings } from './sound';
import type { SilenceAnalysis, SubtitleCue } from './transcript';
import type { DisplayTranslation, OutputLanguage, SubtitleLanguage } from './translation';

/** A stretch of a source, in seconds. */
export interface TimeSpan {
  start: number;
  end: number;
}

/** A stretch that the short plays. What lies between two of them is cut out. */
export type KeptSegment = TimeSpan;

/** What decides how long a short is. */
export interface ClipRange extends TimeSpan {
  /** Kept segments inside the range, by start; absent when all of it is kept. */
  cuts?: KeptSegment[];
  /** 0 to 2; inside the kept time. */
  endFrameHoldSeconds?: number | null;
}

/** The running time of a short: over its picture, or on cards between the segments that it joins. */
export type ClockMode = 'none' | 'center' | 'between';

/** Whether a combined short has one headline and note, or one for each of its segments. */
export type SegmentCopyMode = 'shared' | 'per-segment';

/** What a creator sets for one range of a source, in the order in which it is copied. */
export interface EditingFields {
  recommendKind?: RecommendKind;
  dubbing?: DubbingSettings;
  bgm?: BgmSettings;
  start: number;
  /** A range of exactly 0 to 10 s counts as not chosen yet. */
  end: number;
  /** Kept segments inside the range, by start; absent when all of it is kept. */
  cuts?: KeptSegment[];
  blurBoxes?: BlurBox[];
  headline?: string;
  /** Shown when timed subtitles are off. */
  caption: string;
  channelName?: string;
  /** Id of the template. */
  style: string;
  ratio: string;
  fit: 'cover' | 'contain';
  videoScale?: number;
  textStyle?: TextStyle;
  subtitleCues?: SubtitleCue[];
  /** Captions come from the cues instead of `caption`. */
  autoSubtitles?: boolean;
  hideSubtitles?: boolean;
  captionEmphasis?: 'off' | 'spoken' | 'keywords';
  captionEmphasisColor?: string;
  /** Separated by commas or line feeds. */
  captionKeywords?: string;
  subtitleLanguage?: SubtitleLanguage;
  captionKo?: string;
  captionKoSource?: string;
  captionKoVersion?: number;
  outputLanguage?: OutputLanguage;
  displayTranslation?: DisplayTranslation;
  clockMode?: ClockMode;
  /** Older form of `clockMode` "center", written together with it. */
  showCenterClock?: boolean;
  showSegmentLevel?: boolean;
  segmentLevelStyle?: string;
  segmentLevelCustom?: string;
  showReinterpretation?: boolean;
  reinterpretationNote?: string;
  reinterpretationEdited?: boolean;
  segmentCopy?: SegmentCopyEntry[];
  segmentCopyMode?: SegmentCopyMode;
}

/** A range that the creator has collected for a short of its own. A field that it lacks is not set for it. */
export interface ManualSelection extends EditingFields {
  /** Stays the same while the times change. */
  selectionId: string;
}

/** The collected range that was removed last, and where it stood. */
export interface RemovedSelection {
  index: number;
  clip: ManualSelection;
}

/** The texts of a clip, and which of them show. */
export type ClipTexts = Required<
  Pick<
    EditingFields,
    | 'headline'
    | 'caption'
    | 'autoSubtitles'
    | 'showReinterpretation'
    | 'reinterpretationNote'
    | 'reinterpretationEdited'
    | 'segmentCopy'
    | 'segmentCopyMode'
  >
>;

/**
 * What one step of undo brings back. Times are in thousandths of a second. Two snapshots are equal when their JSON
 * texts are, so the order of the fields is part of the format.
 */
export interface TrimSnapshot {
  start: number;
  end: number;
  autoSilence?: boolean;
  silenceAnalysis?: SilenceAnalysis;
  manualSelectionId?: string;
  cuts?: KeptSegment[];
  subtitleCues?: SubtitleCue[];
  /** Those that the step has replaced. */
  texts?: Partial<ClipTexts>;
}

/** At most 50 steps each way. */
export interface TrimHistory {
  /** Oldest first: undo takes the last one. */
  past: TrimSnapshot[];
  /** Redo takes the first one. */
  future: TrimSnapshot[];
}
