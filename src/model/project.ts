import { numberOrZero } from '../shared/text';
import type { CaptionPreset } from './look';
import type { AiSampleComment } from './planning';
import type { EditingFields, ManualSelection, RemovedSelection, TimeSpan, TrimHistory } from './ranges';
import type { Recommendation, StoredMusicSettings } from './recommendation';
import type { SilenceAnalysis, SourceLanguage, SubtitleCue, TranscriptEngine, TranscriptSegment } from './transcript';

/**
 * Where a project's video is. "file": kept on the device. "sample": it comes with the app. "youtube": a link without
 * media.
 */
export type ProjectKind = 'file' | 'sample' | 'youtube';

/**
 * One short that the creator works on: its source, the kept range and all that decides how it looks and sounds.
 * Times are seconds of the source, `…At` are milliseconds since the epoch. A field that was never set is absent.
 * Records are changed on a copy, and the copy is saved whole.
 */
export interface Project extends EditingFields, StoredMusicSettings {
  /** The project's id, which is also the key of its stored video. */
  id: string;
  kind: ProjectKind;
  title: string;
  createdAt: number;
  updatedAt: number;

  youtubeId?: string;
  sourceYoutubeId?: string;
  sourceYoutubeTitle?: string;
  sourceYoutubeUrl?: string;
  /** The source's tags on the video site: they help to tell a song from a talk. */
  sourceTags?: string[];
  /** The id of the finished video that the same file became when it was imported. */
  importedAs?: string;
  creatorChannelId?: string;
  /** The creator's own template that `style` names, so that the project keeps its look without the list of templates. */
  template?: CaptionPreset;
  /** Data address of a 160 × 90 picture. */
  poster?: string;
  /** Length of the video that a record without a range describes. */
  duration?: number;

  autoSilence?: boolean;
  silenceAnalysis?: SilenceAnalysis;
  endFrameHoldSeconds?: number;
  trimHistory?: TrimHistory;
  manualSelections?: ManualSelection[];
  manualSelectionId?: string;
  lastRemovedManualSelection?: RemovedSelection;
  manualRangesEmpty?: boolean;

  /** The recognised cues as they were before the first correction by hand. */
  asrSubtitleCues?: SubtitleCue[];
  aiLanguage?: string;
  asrEngine?: TranscriptEngine;
  /** The part of the source that was listened to for the subtitles, and the language that was heard. */
  asrRange?: TimeSpan & { language: SourceLanguage };
  /** Transcript of the whole source. */
  sourceTranscript?: TranscriptSegment[];
  /** What is said in the clip. */
  transcript?: string;
  note?: string;
  originalHeadline?: string;
  originalCaption?: string;
  _globalHeadlineEdited?: boolean;
  _headlineRecommended?: boolean;
  _reinterpRecommended?: boolean;
  _subtitlesUserEdited?: boolean;
  _headlineCycle?: number;
  _reinterpCycle?: number;
  _scriptCycle?: number;

  autoBlurDisabled?: boolean;
  recommendations?: Recommendation[];
  selectedRecommendations?: number[];
  expandedRecommendations?: number[];
  recommendCount?: number;

  /** The made-up example comment; only projects that came with one have it. */
  aiSampleComment?: AiSampleComment;
}

/** The caption of a new project. No creator wrote it, so a video that is imported comes without. */
export const SAMPLE_CAPTION = '한 장면. 한 문장.\n그걸로 충분해.';

/** Seconds of the short that a project renders; 0 when nothing says how long it is. */
export function estimateProjectDuration(project: Partial<Project> = {}): number {
  const hold = numberOrZero(project.endFrameHoldSeconds);
  const kept = (project.cuts ?? []).reduce(
    (sum, cut) => sum + Math.max(0, numberOrZero(cut.end) - numberOrZero(cut.start)),
    0,
  );
  if (kept > 0) return kept + hold;
  const { start, end } = project;
  if (Number.isFinite(start) && Number.isFinite(end) && Number(end) > Number(start)) {
    return Number(end) - Number(start) + hold;
  }
  return Math.max(0, numberOrZero(project.duration));
}
