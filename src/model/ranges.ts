import type { BlurBox } from './blur-box';
import type { TextStyle } from './look';
import type { SegmentCopyEntry } from './segment-copy';
import type { BgmSettings, DubbingSettings } from './sound';
import type { SilenceAnalysis, SubtitleCue } from './transcript';
import type { DisplayTranslation, OutputLanguage, SubtitleLanguage } from './translation';

/** A stretch of a source, in seconds. */
export interface TimeSpan {
  start: number;
  end: number;
}

/** Seconds of the longest short. Every limit, allowance and sentence that speaks of it is made from this. */
export const LONGEST_SECONDS = 60;

/** A stretch that the short plays. What lies between two of them is cut out. */
export type KeptSegment = TimeSpan;

/** What decides how long a short is. */
export interface ClipRange extends TimeSpan {
  /** Kept segments inside the range, by start; absent when all of it is kept. */
  cuts?: KeptSegment[];
  /** Seconds for which the last frame is held, 0 to 2; they lie inside the kept time. */
  endFrameHoldSeconds?: number | null;
}

/** What the best moments of a source are looked for in: what is said, or a song. */
export type RecommendKind = 'talk' | 'music';

/** Where a short shows its running time: over its picture, or on cards between the segments that it joins. */
export type ClockMode = 'none' | 'center' | 'between';

/** Whether a combined short has one headline and note, or one for each of its segments. */
export type SegmentCopyMode = 'shared' | 'per-segment';

/** What a creator sets for one range of a source, in the order in which it is copied. */
export interface EditingFields {
  recommendKind?: RecommendKind;
  dubbing?: DubbingSettings;
  bgm?: BgmSettings;
  start: number;
  /** The second at which the range ends. A range of exactly 0 to 10 s counts as not chosen yet. */
  end: number;
  /** Kept segments inside the range, by start; absent when all of it is kept. */
  cuts?: KeptSegment[];
  /**
   * Seconds of the source at which a part of a joined short ends and another follows; empty when it has only one. Records
   * of earlier versions lack it: there each kept segment counts as a part.
   */
  joinedAt?: number[];
  blurBoxes?: BlurBox[];
  headline?: string;
  /** The fixed caption, shown when timed subtitles are off. */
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
  /** What stood beneath the picture before a caption was typed there, and stands again once that is emptied. */
  captionReplaced?: Pick<EditingFields, 'autoSubtitles' | 'hideSubtitles'>;
  captionEmphasis?: 'off' | 'spoken' | 'keywords';
  captionEmphasisColor?: string;
  /** The words to emphasise, separated by commas or line feeds. */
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
  /** The id of the collected range, which stays the same while its times change. */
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

/** What one step of undo brings back. Times are seconds, as exact as the clip has them: a finished file hangs on them. */
export interface TrimSnapshot {
  start: number;
  end: number;
  autoSilence?: boolean;
  silenceAnalysis?: SilenceAnalysis;
  manualSelectionId?: string;
  cuts?: KeptSegment[];
  joinedAt?: number[];
  subtitleCues?: SubtitleCue[];
  /** The texts that the step has replaced. */
  texts?: Partial<ClipTexts>;
}

/** The steps of undo and redo, at most 50 each way. */
export interface TrimHistory {
  /** The steps to undo, oldest first: undo takes the last one. */
  past: TrimSnapshot[];
  /** The steps to redo: redo takes the first one. */
  future: TrimSnapshot[];
}
