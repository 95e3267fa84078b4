import type { TextStyle } from './look';
import type { CachedTranscript, SourceLanguage } from './transcript';
import type { OutputLanguage, SubtitleLanguage } from './translation';

/** What a new plan takes over from an earlier batch job, or from one of its clips. The earlier job and its files stay. */
export interface EditingPlanContext {
  /** The panel plans a new job from the same source, and says so in its title. */
  replanning: true;
  sourceName: string;
  /** The project whose stored video is the source. */
  sourceProjectId?: string;
  /** The video of the site that the source is the original of. */
  youtubeId?: string;
  /** The number of shorts to make, 1 to 10. */
  count: number;
  /** The seconds that a short may last. */
  length: number;
  /** The id of the template. */
  style: string;
  /** The language spoken in the source. */
  language: SourceLanguage | 'auto';
  subtitleLanguage: SubtitleLanguage;
  outputLanguage: OutputLanguage;
  textStyle?: TextStyle;
  /** The colour of emphasised words in captions. */
  emphasisColor?: string;
  /** The earlier job's transcript, where it is complete and its engine is one of today's. */
  cachedTranscript?: CachedTranscript;
}
