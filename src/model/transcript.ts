/** The language spoken in a source. */
export type SourceLanguage = 'korean' | 'english' | 'japanese';

/** Where a transcript comes from: speech recognition on the device, with word times, or the video site's captions. */
export type TranscriptEngine = 'whisper-tiny-word-fp32-q8-v2' | 'youtube-subtitles-v1';

/** A word with its time in the source and where it begins in the text that holds it, in UTF-16 code units. */
export interface TranscriptWord {
  start: number;
  end: number;
  text: string;
  offset: number;
}

/** A few words of a source that belong together. A transcript lists them by start. */
export interface TranscriptSegment {
  start: number;
  end: number;
  text: string;
  /** The words with their times; absent where only the times of the segment are known. */
  words?: TranscriptWord[];
  timing?: 'word';
}

/** A complete transcript that an earlier job left for the same source. */
export interface CachedTranscript {
  segments: TranscriptSegment[];
  language: SourceLanguage | 'auto';
  asrEngine: TranscriptEngine;
}

/** A source's transcripts: by language for recognised speech, by engine and language for the video site's captions. */
export type CachedTranscripts = Partial<
  Record<SourceLanguage | `${TranscriptEngine}:${SourceLanguage}`, CachedTranscript>
>;

/**
 * Where the times of a cue come from. "word": the recognised words. "estimated": the text was rewritten, its words
 * are gone. "manual-srt": corrected by hand to another number of words. "translated-cue": a translation on the times
 * of its source. "tts-sentence": the voice that speaks it.
 */
type CueTiming = 'word' | 'estimated' | 'manual-srt' | 'translated-cue' | 'tts-sentence';

/** A line of subtitles, shown from `start` until just before `end`. */
export interface SubtitleCue {
  start: number;
  end: number;
  text: string;
  words?: TranscriptWord[];
  timing?: CueTiming;
  /** While the cue is on, no subtitle shows; picture and sound stay. */
  hidden?: boolean;
  /** Whose line this is: "commentary" was added to the short, "original" is the source's and was kept beside it. */
  source?: 'commentary' | 'original';

  /** The text before its first correction; empty for a line that the creator added. */
  originalText?: string;
  spellingCorrected?: boolean;
  correctionSource?: 'manual-srt';
  /** The recognised words that a correction set aside. */
  asrWords?: TranscriptWord[];

  /** Korean line of the older two-language subtitles; only version 2 counts. */
  translationKo?: string;
  translationKoVersion?: number;
  translationSource?: 'manual';
}

/** What the last silence trim of a clip found. It is stale once `start` and `end` are no longer those of the clip. */
export interface SilenceAnalysis {
  version: 1;
  start: number;
  end: number;
  removedSeconds: number;
  /** Number of kept pieces. */
  segments: number;
  /** The level below which sound counted as silence, in decibels of full scale. */
  thresholdDb: number;
  /** The shortest pause that counted as silence, in seconds. */
  minSilence: number;
  /** Seconds kept around words and cues. */
  padding: number;
}

/**
 * Whether the creator typed the cue, or the line that it translates. What stands in brackets there is text, not a
 * sound.
 */
export function isTypedCue(cue: Pick<SubtitleCue, 'timing' | 'correctionSource'> | undefined): boolean {
  return cue?.timing === 'manual-srt' || cue?.correctionSource === 'manual-srt';
}

/** The words of a cue as they were heard, also after a correction has rewritten them; absent when nobody heard them. */
export const heardWords = ({ words, asrWords }: SubtitleCue): TranscriptWord[] | undefined => words ?? asrWords;
