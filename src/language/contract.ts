/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { BatchSession } from '../model/production-data';
import type { Project } from '../model/project';
import type { KeptSegment } from '../model/ranges';
import type { SegmentCopyEntry } from '../model/segment-copy';
import type { SourceLanguage, SubtitleCue } from '../model/transcript';
import type {
  CueMode,
  DisplayProjection,
  DisplayTranslation,
  OutputLanguage,
  TopicTranslation,
  Translate,
  TranslatedCue,
  TranslateOptions,
  TranslationTarget,
} from '../model/translation';
import type { Markup } from '../shared/html';

// Languages

export interface LanguageChoice<Id extends string> {
  readonly id: Id;
  /** Korean. */
  readonly name: string;
}

/** `language/language-policy` */
export interface LanguagePolicy {
  /** The older English and Korean subtitles: only stored data has them. */
  readonly BILINGUAL_SUBTITLES_ENABLED: false;
  readonly SOURCE_LANGUAGES: readonly LanguageChoice<SourceLanguage>[];
  readonly DISPLAY_LANGUAGES: readonly LanguageChoice<OutputLanguage>[];
  /** Korean for anything unknown. Also reads "ko", "en" and "ja", which some records hold. */
  sourceLanguage(value: unknown): SourceLanguage;
  /** Options of a choice list, as `outputLanguageOptions`. */
  sourceLanguageOptions(value: unknown): Markup;
  matchesSourceLanguage(text: string, language: string): boolean;
  /** The same test for a JSON schema; nothing for an unknown language. */
  sourceLanguagePattern(language: string): string | undefined;
  /** "original" for anything unknown. */
  outputLanguage(value: unknown): OutputLanguage;
  outputLanguageOptions(value: unknown): Markup;
  displayLanguageName(id: unknown): string;
}

// Translation of what a short shows

/** What translation reads and writes of a ranking; the record itself belongs to its room. */
export interface RankingTexts {
  title: string;
  subtitle: string;
  /** Rows of a higher rank aren't shown. */
  count: number;
  rows: RankingRowTexts[];
  rankCards?: { label?: string };
  /** "speech": the lower line of a row is its spoken cues, else its note. */
  rankingCaptionMode?: string;
  outputLanguage?: OutputLanguage;
  displayTranslation?: DisplayTranslation;
}

export interface RankingRowTexts {
  rank: number;
  label: string;
  note: string;
  sourceId: string;
  spokenCues?: SubtitleCue[];
  /** Counts while it is made for the source of the row, and then has a translation of its own. */
  sceneEdit?: Project & { sourceId?: string };
}

/** A project, a batch clip or a scene edit; or a ranking. */
export type Translatable = Project | RankingTexts;

export interface DisplayTextEntry {
  /** Where the text stands in the project, such as "subtitleCues.3.text". */
  path: string;
  /** Korean. */
  label: string;
  text: string;
  /** 0 and 1 for a text without a time. */
  start: number;
  end: number;
}

/** `language/display-translation` */
export interface DisplayTranslationModule {
  /**
   * An empty headline counts as the sample of its template. Subtitles are joined into sentences as `cueMode` says,
   * else as the stored translation did; with `groupCues` false every cue is an entry.
   */
  displayTextEntries(project: Translatable, options?: { groupCues?: boolean; cueMode?: CueMode }): DisplayTextEntry[];
  /** Changes with every translatable text and time. */
  displayTranslationKey(project: Translatable): string;
  /** The stored translation fits the texts as they are now. */
  hasDisplayTranslation(project: Translatable): boolean;
  /** Fails with the sentence to show when a video would be made with a missing or stale translation. */
  assertDisplayTranslation(project: Translatable): void;
  /**
   * A copy with a new translation; the project itself when it has one that fits. `outputLanguage` stays as it is.
   * `force`: translate anew.
   */
  translateDisplayText<Shown extends Translatable>(
    project: Shown,
    target: OutputLanguage,
    options?: DisplayTranslateOptions & { force?: boolean },
  ): Promise<Shown>;
  /** A translated copy with its `outputLanguage` set, scene edits included. Knows the texts of the demo by heart. */
  quickTranslateProject<Shown extends Translatable>(
    project: Shown,
    target: OutputLanguage,
    options?: DisplayTranslateOptions,
  ): Promise<Shown>;
  /** The project as shown in its output language; the project itself when it has no translation that fits. */
  displayTextProject<Shown extends Translatable>(project: Shown): Shown & DisplayProjection;
}

export interface DisplayTranslateOptions {
  signal?: AbortSignal;
  /** Can be absent when nothing is left to translate. */
  translate?: Translate;
  onProgress?: TranslateOptions['onProgress'];
}

/** Neighbouring cues that make one sentence. */
export interface TranslationCueGroup {
  /** Positions in the whole list of cues. */
  first: number;
  last: number;
  start: number;
  end: number;
  text: string;
}

export interface CueGroupOptions {
  start?: number;
  end?: number;
  /** Kept segments: no sentence goes from one into the next. */
  cuts?: KeptSegment[];
  /** 20 and 600 when absent. */
  maxSeconds?: number;
  maxCharacters?: number;
}

/** `language/translation-cues` */
export interface TranslationCues {
  translationCueGroups(cues: SubtitleCue[], options?: CueGroupOptions): TranslationCueGroup[];
  /** Pages of the translated sentences, on the edges of the cues. Nothing stands where a cue is hidden. */
  translatedDisplayCues(
    cues: SubtitleCue[],
    groups: TranslationCueGroup[],
    texts: Record<string, string>,
  ): TranslatedCue[];
}

// What a frame says

/**
 * A project as it is drawn at one moment: in its output language, with the headline and note of that moment. Its
 * `caption` is the line that shows, and under it the translation when there is one.
 */
export type CaptionVisual = Project &
  DisplayProjection & {
    captionOriginal: string;
    /** Empty when there is none. */
    captionTranslation: string;
    /** Where the spoken word begins and ends in `caption`, in UTF-16 code units. */
    captionActiveRange: [start: number, end: number] | null;
  };

/** `language/captions`. Times are seconds of the source. */
export interface Captions {
  /** `index` counts the entries that have a valid time. */
  activeSegmentCopyAtTime(project: Project, time: number): (SegmentCopyEntry & { index: number }) | null;
  /** Takes the stored project, not its translated copy. Cheap enough for every frame. */
  captionVisualAtTime(project: Project, time: number): CaptionVisual;
}

/** The lines of a text at a width, in the font that the surface has. */
export type WrapText = (context: CanvasRenderingContext2D, text: string, width: number) => string[];

export interface BilingualRowOptions {
  /** Pixels at which the fitting begins. */
  size: number;
  /** 700 when absent. */
  weight?: number;
  /** Pretendard when absent. */
  font?: string;
  maxHeight: number;
  wrapText: WrapText;
}

export interface CaptionRows {
  rows: string[];
  size: number;
  lineHeight: number;
}

export type SubtitleLanguage = NonNullable<Project['subtitleLanguage']>;

/** `language/subtitle-language` */
export interface SubtitleLanguageModule {
  /** Leaves the font of the rows set on the surface. */
  bilingualCaptionRows(
    context: CanvasRenderingContext2D,
    view: Partial<Pick<CaptionVisual, 'captionOriginal' | 'captionTranslation'>>,
    width: number,
    options: BilingualRowOptions,
  ): CaptionRows;
  /** A copy in that mode. "original" keeps the Korean lines stored and needs no translator. */
  withSubtitleLanguage<Clip extends Project>(
    project: Clip,
    mode: SubtitleLanguage,
    options?: DisplayTranslateOptions,
  ): Promise<Clip>;
  /** False as long as `BILINGUAL_SUBTITLES_ENABLED` is. */
  needsSubtitleTranslation(project: Project): boolean;
  subtitleLanguageOptions(mode?: SubtitleLanguage): Markup;
}

/** `language/batch-translation` */
export interface BatchTranslation {
  /** Clips that keep their language stay the same records; the job itself comes back when nothing changes. */
  batchWithOutputLanguage(job: BatchSession, target: OutputLanguage): BatchSession;
}

// What a translation must satisfy

export interface TranslationCue {
  /** Position in the request. */
  id: number;
  start: number;
  end: number;
  text: string;
}

/** At most 24 cues and 12000 characters. */
export interface TranslationRequest {
  cues: TranslationCue[];
  requestId?: string;
  /** Korean when absent. */
  target?: TranslationTarget;
}

export interface TranslatedText {
  id: number;
  text: string;
}

/** `language/subtitle-translation-data`. Both fail with the Korean sentence of the first rule that is broken. */
export interface SubtitleTranslationData {
  validateTranslationInput(request: unknown): TranslationRequest;
  /** `reply`: { translations: [{ id, text }] }. The texts come back trimmed, in the order of the cues. */
  validateTranslations(reply: unknown, cues: readonly TranslatedText[], target?: TranslationTarget): TranslatedText[];
}

export interface TermHint {
  label: string;
  /** Any of them will do. */
  forms: readonly string[];
}

/** `language/translation-terms` */
export interface TranslationTerms {
  translationTermHints(source: string, target: TranslationTarget): TermHint[];
  missingTranslationTerm(source: string, translation: string, target: TranslationTarget): TermHint | undefined;
}

/** `language/japanese-script` */
export interface JapaneseScript {
  /** The characters of the text that only simplified Chinese has. */
  nonJapaneseSimplified(text: string): string[];
}

export interface TopicTranslationRequest {
  topic: string;
  target: TranslationTarget;
  requestId?: string;
}

/** `language/topic-translation`. The checks fail with a Korean sentence. */
export interface TopicTranslationModule {
  /** "original": searched as typed. */
  readonly TOPIC_LANGUAGES: readonly LanguageChoice<OutputLanguage>[];
  topicSourceLanguage(topic: string): TranslationTarget;
  topicNeedsTranslation(topic: string, target: OutputLanguage): boolean;
  validateTopicTranslationInput(request: unknown): TopicTranslationRequest;
  validateTopicTranslationText(text: unknown, target: TranslationTarget): string;
  topicTranslationResult(reply: unknown, request: TopicTranslationRequest): TopicTranslation;
}
