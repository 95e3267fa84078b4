/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { CaptionSegment } from '../bridge/plugins';
import type { PlanCandidate, PlannedClip } from '../model/planning';
import type { BatchSession } from '../model/production-data';
import type { Project } from '../model/project';
import type { KeptSegment, TimeSpan } from '../model/ranges';
import type {
  CachedTranscripts,
  SilenceAnalysis,
  SourceLanguage,
  SubtitleCue,
  TranscriptSegment,
} from '../model/transcript';

// Transcripts and cues

/** A word or phrase as the recogniser hears it. */
export interface RecognitionChunk {
  /** Seconds from the start of the audio that the recogniser was given. An end of null: it never closed the word. */
  timestamp: [start: number, end: number | null];
  text: string;
}

/** `speech/ai-highlights-data` */
export interface AiHighlightsData {
  /** Groups of words in source time. The audio began at `offset` and ended at `duration`, both in the source. */
  normalizeWordTranscript(
    chunks: RecognitionChunk[] | undefined,
    duration: number,
    offset?: number,
  ): TranscriptSegment[];
  subtitleCues(segments: TranscriptSegment[]): SubtitleCue[];
  /** Distinct sentences of 12 to 300 characters, in their order. */
  sourceSentences(text: string): string[];
  /** At most 24 windows of about `length` seconds (30). */
  buildHighlightCandidates(segments: TranscriptSegment[], duration: number, length?: number): PlanCandidate[];
}

// One run of speech recognition

export interface HighlightProgress {
  stage: 'transcript-ready' | 'decode' | 'asr-model' | 'transcribe' | 'select-model' | 'select' | 'hooks';
  message: string;
  /** 0 to 1. */
  fraction?: number;
  /** Percent of a model file that is being read, and its bytes. */
  download?: number;
  loaded?: number;
  total?: number;
}

export interface HighlightOptions {
  /** Seconds of the whole source. */
  duration: number;
  /** The whole source when absent. */
  range?: TimeSpan;
  /** Clips wanted, and their seconds. Not read with `transcriptOnly`. */
  count?: number;
  length?: number;
  /** "auto": the recogniser finds out. Korean when absent. */
  language?: SourceLanguage | 'auto';
  /** What is known already. */
  transcript?: TranscriptSegment[];
  /** Absent: a transcript that isn't empty counts as complete, so a run that resumes says false. */
  transcriptComplete?: boolean;
  /** Stop after recognition; otherwise clips are picked by meaning. */
  transcriptOnly?: boolean;
  /** The `processedUntil` of an interrupted run. */
  resumeAt?: number;
  signal?: AbortSignal;
  onProgress?(progress: HighlightProgress): void;
  /** After every window, with all segments so far. Complete and empty: nothing was said. */
  onTranscript?(segments: TranscriptSegment[], complete: boolean, processedUntil: number): void;
}

export interface Transcription {
  segments: TranscriptSegment[];
  engine: 'whisper-tiny-word-fp32-q8-v2';
}

export interface PickedHighlights {
  segments: TranscriptSegment[];
  engine: 'multilingual-e5-small-q8-v2';
  /** By start; fewer than `requested` when no more were good enough. */
  clips: PlannedClip[];
  requested: number;
}

/** `speech/ai-highlights`, loaded on first use. */
export interface AiHighlights {
  /** Fails with a finished sentence; the windows before the failure have reached `onTranscript`. */
  findAiHighlights(source: Blob, options: HighlightOptions & { transcriptOnly: true }): Promise<Transcription>;
  findAiHighlights(source: Blob, options: HighlightOptions): Promise<Transcription | PickedHighlights>;
}

// Between the page and the worker `speech/ai-worker`

/** The first message to the worker. Samples are mono at 16 kHz, and their buffers move with the message. */
export interface WorkerRequest {
  /** Sound of the range; empty when it is `chunked` or needs no recognition. */
  audio: Float32Array;
  /** The worker asks for the sound, one window at a time. */
  chunked: boolean;
  /** Where recognition stops when `chunked`. */
  rangeEnd: number;
  duration: number;
  count?: number;
  length?: number;
  language: SourceLanguage | 'auto';
  transcript: TranscriptSegment[];
  transcriptComplete: boolean;
  transcriptOnly: boolean;
  /** Source time of the first sample. */
  offset: number;
  /** 0: from the start of the range. */
  resumeAt: number;
}

export type AudioAnswer = { type: 'audio-chunk'; audio: Float32Array } | { type: 'audio-error'; message: string };

export type WorkerReport =
  | { type: 'audio-request'; start: number; end: number }
  | ({ type: 'progress' } & HighlightProgress)
  | { type: 'transcript'; segments: TranscriptSegment[]; processedUntil: number; complete?: boolean }
  | ({ type: 'done' } & (Transcription | PickedHighlights))
  | { type: 'error'; message: string };

export type WorkerMessage = AudioAnswer | WorkerReport;

// Clips by meaning

export interface PassageScore {
  /** `positiveScore` less `fillerScore`. */
  semanticScore: number;
  positiveScore: number;
  fillerScore: number;
  /** Korean name of the nearest theme. */
  category: string;
}

/** `speech/semantic-highlights` */
export interface SemanticHighlights {
  readonly highlightThemes: readonly { category: string; query: string }[];
  readonly fillerQueries: readonly string[];
  /** `references`: the vectors of the five themes, then those of the fillers. */
  scorePassage(vector: ArrayLike<number>, references: ArrayLike<number>[]): PassageScore;
  /** The i-th vector belongs to the i-th candidate. By start, at most `count`. */
  rankSemanticHighlights(
    candidates: PlanCandidate[],
    vectors: ArrayLike<number>[],
    references: ArrayLike<number>[],
    count: number,
  ): (PlanCandidate & PassageScore)[];
}

// Transcripts that exist already

export interface StoredTranscriptQuery {
  source: Blob;
  /** Without it nothing is found. */
  sourceProjectId?: string;
  /** Id at the video site; empty for other sources. */
  youtubeId?: string;
  duration: number;
  /** Newest first: the first match wins. */
  batches: BatchSession[];
  readSource(batchId: string): Promise<Blob | undefined>;
}

/** `speech/transcript-cache` */
export interface TranscriptCache {
  readonly PHONE_ASR_ENGINE: 'whisper-tiny-word-fp32-q8-v2';
  /** Complete transcripts of jobs whose source has the very same bytes. Fails only when `readSource` does. */
  storedTranscriptCaches(query: StoredTranscriptQuery): Promise<CachedTranscripts>;
}

/** `speech/youtube-transcript` */
export interface YoutubeTranscript {
  readonly YOUTUBE_TRANSCRIPT_ENGINE: 'youtube-subtitles-v1';
  normalizeYoutubeTranscript(input: CaptionSegment[], duration: number): TranscriptSegment[];
}

// Sound

/** Exports of the compiled signal kernel. Lengths count values of the scratch buffer, unless they say bytes. */
export interface DspKernel {
  readonly memory: WebAssembly.Memory;
  /** Byte addresses and capacities of its two buffers of 32-bit reals. */
  scratch_f32_ptr(): number;
  scratch_f32_capacity(): number;
  peaks_f32_ptr(): number;
  peaks_f32_capacity(): number;
  rms_mean_square(length: number, stride: number): number;
  accumulate_window_rms(length: number, frame: number): void;
  accumulate_waveform_peaks(
    length: number,
    bins: number,
    sampleRate: number,
    chunkStart: number,
    viewStart: number,
    viewEnd: number,
  ): void;
  /** `length` in bytes. Average luma in the low 16 bits, percentage of dark pixels in the high ones. */
  rgba_luma_stats(length: number, darkThreshold: number): number;
}

export type Samples = Float32Array | readonly number[];

/** `speech/dsp-kernel` */
export interface DspKernelModule {
  /** Loudness of the samples `from` to `to`, the latter excluded. */
  dspRmsSlice(channel: Samples, from: number, to: number, stride?: number): number;
  /** Mean square of each window of `frame` samples. */
  dspAudibleRmsWindows(
    channels: readonly (Samples | undefined)[],
    from: number,
    to: number,
    frame: number,
  ): Float32Array;
  /** Raises `peaks`, spread evenly over the view, in place. `partStart`: time of the first sample. */
  dspAddWaveformPeaks(
    peaks: Float32Array,
    samples: Samples,
    sampleRate: number,
    partStart: number,
    view: TimeSpan,
  ): Float32Array;
}

/** `speech/silence` */
export interface Silence {
  /** Audible parts of the range. `source`: the file, or an address of its bytes. `blobSize`: bytes, when known. */
  analyzeSilence(source: Blob | string, range: TimeSpan, blobSize?: number): Promise<KeptSegment[]>;
  audibleSegments(channels: readonly Float32Array[], sampleRate: number, options?: AudibleOptions): KeptSegment[];
  /** The audible parts, with every word or cue kept whole. */
  speechSafeCuts(audible: KeptSegment[], range: TimeSpan, cues?: SubtitleCue[]): KeptSegment[];
}

export interface AudibleOptions {
  /** The part to look at, in seconds from the first sample. */
  start?: number;
  end?: number;
  /** Decibels of full scale: −42. */
  thresholdDb?: number;
  /** Shorter silences don't count: 0.55 s. */
  minSilence?: number;
  /** Kept on both sides of a part: 0.12 s. */
  padding?: number;
}

export interface AudioReader {
  /** Mono samples. */
  read(start: number, end: number): Promise<Float32Array>;
  /** 16000 when absent. */
  sampleRate?: number;
  close(): void | Promise<void>;
}

export interface SilenceAnalyzerOptions {
  signal?: AbortSignal;
  /** Seconds of the source. */
  duration?: number;
  readerFactory?(source: Blob, options: { signal?: AbortSignal; duration?: number }): Promise<AudioReader>;
}

/** Takes one clip at a time. When its source can't be opened, every clip fails with that reason. */
export interface AutomaticSilenceAnalyzer {
  analyze(
    clip: Pick<Project, 'start' | 'end' | 'subtitleCues'>,
  ): Promise<{ cuts: KeptSegment[]; silenceAnalysis: SilenceAnalysis }>;
  close(): Promise<void>;
}

/** `speech/automatic-silence` */
export interface AutomaticSilence {
  createAutomaticSilenceAnalyzer(source: Blob, options?: SilenceAnalyzerOptions): AutomaticSilenceAnalyzer;
}

/** Reads one view at a time, in the order of the calls. After `close` every read is an `AbortError`. */
export interface WaveformReader {
  /** The largest magnitude in each of the bins (360). The signal stops this read only. */
  read(view: TimeSpan, options?: { bins?: number; signal?: AbortSignal }): Promise<Float32Array>;
  close(): Promise<void>;
}

/** `speech/waveform-reader` */
export interface WaveformReaderModule {
  /** `getSource` is called once, at the first read. */
  createWaveformReader(
    getSource: () => Promise<Blob>,
    options?: { duration?: number; signal?: AbortSignal },
  ): WaveformReader;
}

// Repair of Korean transcripts

/** `speech/korean-text` */
export interface KoreanText {
  decodeHtmlEntities(text: string): string;
  normalizePhoneticKo(text: string): string;
  countNonZeroConsonants(text: string): number;
  /** 0 to 1: how much alike the two sound. */
  phoneticJamoSimilarity(a: string, b: string): number;
  fixKoreanParticleAfterNoun(noun: string, particle: string): string;
  splitTrailingKoreanParticle(word: string): { stem: string; particle: string } | undefined;
}

export interface SourceHints {
  sourceTitle?: string;
  sourceDescription?: string;
  sourceTags?: string[];
}

export interface SourceGlossary {
  /** At most 32 terms of 2 to 26 characters. */
  glossary: string[];
  cleanTitle: string;
  videoSummary: string;
}

/** `speech/source-glossary` */
export interface SourceGlossaryModule {
  extractSourceGlossary(source: SourceHints): SourceGlossary;
  /** The text with near misses of the terms written as the terms. */
  snapGlossaryLoanwordOrthography(text: string, glossary: string[]): string;
  /** The terms that the text mentions, literally or by sound; at most 12 without a limit. */
  filterRelevantGlossary(glossary: string[], referenceText: string, options?: { limit?: number }): string[];
}

/** `speech/cue-reconcile` */
export interface CueReconcile {
  /** As much of the model's correction as the original line supports. */
  reconcilePolishedCueWithOriginal(original: string, polished: string, glossary?: string[]): string;
  polishContextualKoreanCues(cues: SubtitleCue[], glossary?: string[]): SubtitleCue[];
  /** The words keep their times where their number is the same. The cue itself when nothing changes. */
  applyPolishedCueText(cue: SubtitleCue, text: string): SubtitleCue;
  /** Stems of the headline that neither the text nor the glossary knows. */
  ungroundedHeadlineWords(headline: string, referenceText: string, glossary?: string[]): string[];
  /** Can be empty. */
  buildGroundedHeadlineFromCues(cues: SubtitleCue[]): string;
}
