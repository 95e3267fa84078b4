import type { SubtitleCue } from './transcript';

export type TranslationTarget = 'ko' | 'en' | 'ja';

/** The language in which a short shows its texts; "original" shows them as written. */
export type OutputLanguage = 'original' | TranslationTarget;

/** Subtitles as they are spoken, or English ones with a Korean line below. */
export type SubtitleLanguage = 'original' | 'en-ko';

/** How subtitles were joined into sentences: up to 14 s and 300 characters (v1), or 20 s and 600 characters (v2). */
export type CueMode = 'sentences-v1' | 'sentences-v2';

export interface TranslatedTexts {
  version: 1;
  target: TranslationTarget;
  /**
   * A key of the source texts and times that were translated; when the project's own differ, the translation is stale.
   */
  sourceKey: string;
  /** How cues were joined into sentences; absent when each was translated by itself. */
  cueMode?: CueMode;
  /** The translations, by the dotted path of the source text in the project; a sentence stands under its first cue. */
  texts: Record<string, string>;
  /** The source line shows above the translated one. */
  bilingual?: boolean;
  /** Paths of the texts that the creator corrected. */
  manualEditedPaths?: string[];
  /** What the creator corrected in other languages than this one, and of texts that the project doesn't show by now. */
  corrections?: TranslationCorrections;
}

/** Translations that the creator wrote, by language and by the text that they stand for. */
export type TranslationCorrections = Partial<Record<TranslationTarget, Record<string, string>>>;

/** The translation kept inside a project. With the target "original" it is switched off, and the rest stays as it was. */
export type DisplayTranslation = TranslatedTexts | (Partial<Omit<TranslatedTexts, 'target'>> & { target: 'original' });

/** A cue of a translated short. It never has words. */
export interface TranslatedCue extends SubtitleCue {
  words?: undefined;
  timing: 'translated-cue';
  /** Marks the pages of a translated sentence, which begin and end where cues of the source do. */
  translatedTiming?: 'source-cue-estimate';
}

/** What a project has in addition while it is shown in its output language. Never stored. */
export interface DisplayProjection {
  /** The language in which the texts are shown; absent when they are the source's. */
  displayLanguage?: TranslationTarget;
  /** The timed second line of a two-language short; `translatedDisplayCaption` is the fixed one. */
  translatedDisplayCues?: TranslatedCue[];
  translatedDisplayCaption?: string;
}

/** What is said or shown from `start` to `end`, in seconds of the source. */
export interface TimedText {
  start: number;
  end: number;
  text: string;
}

export interface TranslateOptions {
  /** The language to translate into; Korean when absent. */
  target?: TranslationTarget;
  signal?: AbortSignal;
  onProgress?(message: string): void;
}

/**
 * A translator: one text for each cue, in their order. It fails with a finished sentence, or with an `AbortError`
 * when the signal stops it.
 */
export type Translate = (cues: TimedText[], options: TranslateOptions) => Promise<string[]>;

/** The models whose translations of a topic are accepted: the studio server's, and the phone's own. */
export type TranslationModel = 'qwen2.5:7b' | 'kvb-ondevice-v1';

/** A search topic in another language. A ranking keeps the one that it was searched with. */
export interface TopicTranslation {
  topic: string;
  target: TranslationTarget;
  requestId?: string;
  model: TranslationModel;
  text: string;
}
