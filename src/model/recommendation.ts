import type { KeptSegment, RecommendKind } from './ranges';
import type { SubtitleCue, TranscriptSegment } from './transcript';

export type { RecommendKind };

/** What the creator calls the best part of a song. */
export type MusicPhraseStyle = 'killing' | 'jing' | 'chorus' | 'highlight' | 'custom';

export interface MusicPhrase {
  phraseStyle: MusicPhraseStyle;
  /** The creator's own phrase, at most 24 characters; kept while another style is chosen. */
  customPhrase: string;
}

export interface MusicClimaxConfig extends MusicPhrase {
  /** Seconds of the short, 10 to 56 in tenths. */
  targetDuration: number;
  /** Seconds of build-up before the chorus, 0 to 8 in tenths. */
  preRoll: number;
}

/** The music settings as a project, a draft and a recommendation keep them. */
export interface StoredMusicSettings {
  musicTargetDuration?: number;
  musicPreRoll?: number;
  musicPhraseStyle?: MusicPhraseStyle;
  musicCustomPhrase?: string;
}

/** Whether a source looks like a music video. */
export interface MusicSignals {
  /** The source is taken for music: `confidence` is 0.5 or more. */
  isLikelyMusic: boolean;
  /** How sure it is that the source is music, 0 to 1 in hundredths. */
  confidence: number;
  reasons: string[];
  reasonLabel: string;
}

/** What a recommendation was found by. "default": spread evenly, because nothing was known about the source. */
export type RecommendationSource =
  'transcript' | 'waveform' | 'default' | 'music-hybrid' | 'music-audio' | 'music-lyrics';

export interface RecommendationCue extends SubtitleCue {
  /** How often the line of a song comes back, 0 to 1. */
  repeatScore?: number;
  /** How much of the song's title the line holds, 0 to 1. */
  titleScore?: number;
  /** How much the line looks like one of the chorus, 0 to 1.15. */
  chorusScore?: number;
  /**
   * The cue stands on the card in place of speech that nobody has recognised; it is no subtitle until the creator edits
   * it.
   */
  standIn?: true;
}

/**
 * A stretch of a source that is worth a short. A list of them is sorted by start; `id`, `index` and `label` count the
 * place in it, so after a new analysis only `start` and `end` tell whether two are the same.
 */
export interface Recommendation extends StoredMusicSettings {
  /** The place in the list as an id: "rec-1" for the first. */
  id: string;
  /** The place in the list, from 0. */
  index: number;
  /** The name on the card: "추천 1" for the first. */
  label: string;
  start: number;
  end: number;
  /** Seconds from `start` to `end`, rounded to tenths. */
  duration: number;
  source: RecommendationSource;
  headline: string;
  /** One line for the card. */
  summary: string;
  reinterpretationNote?: string;
  cues: RecommendationCue[];

  /** Marks a part of a song; a recommendation of a talk has none. */
  recommendKind?: 'music';
  musicClimax?: true;
  /** This is the song's strongest part; exactly one of a list is. */
  isPeakClimax?: boolean;
  /** The second of the source at which the chorus begins. */
  climaxDropTime?: number;
  peakBadge?: string;

  /** Kept segments inside the recommendation, by start; absent when nothing is cut out. */
  cuts?: KeptSegment[];
  /** The creator brought everything back: a short of it doesn't take over the cuts of the project. */
  _cutsCleared?: boolean;
  /** The creator has changed the lines: they are used as they are, even when there are none. */
  _cuesEdited?: boolean;
  /** The lines before the first of them was cut out, deleted or added. Restored parts get theirs back from here. */
  _origCues?: RecommendationCue[];
  /** Where the recommendation began before it was first extended. */
  _baseStart?: number;
  _baseEnd?: number;
  /** The creator has typed or chosen the headline; no automatic text replaces it. */
  headlineEdited?: boolean;
  reinterpretationEdited?: boolean;
  /** Whether the commentary shows; absent means yes. */
  showReinterpretation?: boolean;
  hideSubtitles?: boolean;
  _headlineRecommended?: boolean;
  /** How often another headline was asked for. */
  _headlineCycle?: number;
  _reinterpRecommended?: boolean;
  _reinterpCycle?: number;
}

/** What the headline and the commentary of several segments are written from. */
export interface CopyItem extends StoredMusicSettings {
  index?: number;
  label?: string;
  headline?: string;
  summary?: string;
  /** What is said in the segment. */
  sourceText?: string;
  /** What is said in the segment, where `sourceText` is missing. */
  transcript?: string;
  cues?: RecommendationCue[];
  recommendKind?: RecommendKind;
  musicClimax?: boolean;
}

/** What every rule-written text takes into account. */
export interface CopyOptions extends Partial<MusicPhrase> {
  /** Whether the text is about a talk or a song; "talk" when absent. */
  kind?: RecommendKind;
  /** The title of the source video. */
  title?: string;
  /** How often another text was asked for; the same number gives the same text. */
  cycleIndex?: number;
}

export interface HeadlineOptions extends CopyOptions {
  cues?: RecommendationCue[];
  /** The segments of a combined short: two or more get one headline for all. */
  items?: CopyItem[];
  previousHeadline?: string;
}

export interface CommentaryOptions extends CopyOptions {
  cues?: RecommendationCue[];
  transcript?: string | TranscriptSegment[];
  headline?: string;
  /** Why a planner chose the clip. */
  reason?: string;
  /** Note of a planned clip, which may hold the reason. */
  note?: string;
  /** The segments of a combined short: two or more get one commentary for all. */
  items?: CopyItem[];
  /** Whether the clip is the strongest part of its song. */
  isPeakClimax?: boolean;
  previousNote?: string;
}
