/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { AccountAuthPlugin, GenerateRequest, ModelInfo, OnDeviceLlmPlugin } from '../bridge/plugins';
import type { TranslationCue } from '../language/subtitle-translation-data';
import type {
  ModelDownloadProgress,
  PlanCandidate,
  PlannedClip,
  PlannerVersion,
  PlanningProgress,
  PlanRequest,
  PlanSelection,
  QueuedReply,
  RankingCopyRequest,
  RankingCopyRow,
  RankingCopyScene,
  ShortsPlan,
  UploadCopy,
  UploadCopyRequest,
  UploadCopySource,
} from '../model/planning';
import type { CommentaryOptions, HeadlineOptions } from '../model/recommendation';
import type { DubbingGenerator } from '../model/sound';
import type { SourceLanguage, TranscriptSegment } from '../model/transcript';
import type { TopicTranslation, Translate, TranslateOptions, TranslationTarget } from '../model/translation';
import type { Markup } from '../shared/html';

// Every check here takes what came from outside as `unknown` and fails with a finished Korean sentence; on the phone
// the same sentence tells the model what to correct. A stop is an `AbortError` on every road.

// Plans of shorts

/** `planning/planner-routing` */
export interface PlannerRouting {
  /** The studio server's own model. */
  readonly STUDIO_MODEL: 'qwen2.5:7b';
  /** Stands in texts that the phone's model wrote. */
  readonly ONDEVICE_LLM_MODEL: 'kvb-ondevice-v1';
  readonly HYBRID_PLANNER_POLICY: 'qwen-first-openai-v1';
  readonly ONDEVICE_PLANNER_POLICY: 'ondevice-gguf-v1';
  /** Whether this model was allowed to answer this request. */
  validPlannerIdentity(request: PlanRequest | undefined, reply: unknown): boolean;
}

/** What can be wrong with the picks of a planner. Other faults have a sentence only. */
export type PlanErrorCode =
  | 'INVALID_SELECTION_LIST'
  | 'EMPTY_SELECTIONS'
  | 'TOO_MANY_SELECTIONS'
  | 'OVERLAPPING_SELECTIONS'
  | 'EVIDENCE_MISMATCH';

export interface PlanError extends Error {
  code?: PlanErrorCode;
  /** Candidates that overlap too much, the one accepted first in front. */
  conflictingIds?: [number, number];
}

export interface SelectionRules {
  /** Each pick needs a reason of its own. */
  story?: boolean;
  /** Each pick quotes its answer. */
  content?: boolean;
  /** Headline and hooks are in this language. */
  language?: SourceLanguage;
}

/** `planning/shorts-plan-data`. Runs on the server as well. */
export interface ShortsPlanData {
  readonly PLANNER_VERSION: PlannerVersion;
  /** Refuses every key that a request doesn't have, so words and their times never leave the device. */
  validatePlanInput(input: unknown): PlanRequest;
  /** Can be empty. */
  planCandidates(request: PlanRequest): PlanCandidate[];
  /** By start. Fails with a `PlanError`. */
  validateSelections(
    reply: unknown,
    candidates: PlanCandidate[],
    count: number,
    rules?: SelectionRules,
  ): PlanSelection[];
  /** `request`: the one that was sent, but with the caller's own segments, so that subtitles get the times of their words. */
  materializeServerPlan(request: PlanRequest, reply: unknown): PlannedClip[];
}

/** Windows of at most `length` seconds (60), numbered by start. */
export type CandidateBuilder = (segments: TranscriptSegment[], duration: number, length?: number) => PlanCandidate[];

/** `planning/story-candidates` */
export interface StoryCandidates {
  readonly STORY_MAX_CANDIDATES: 64;
  /** Characters of all candidates together. */
  readonly STORY_TEXT_BUDGET: 18000;
  /** Planner version 2. */
  buildStoryCandidates: CandidateBuilder;
}

/** `planning/content-sentences` */
export interface ContentSentences {
  /** Why the candidate doesn't stand on its own, in Korean; empty when it does. */
  contentClosureIssue(candidate: Pick<PlanCandidate, 'text' | 'cues'>): string;
  validAnswerEvidence(candidate: Pick<PlanCandidate, 'text'>, quote: unknown): boolean;
}

/** `planning/content-candidates` */
export interface ContentCandidates {
  /** Planner versions 3 to 6, in this order. */
  buildContentCandidates: CandidateBuilder;
  buildVerifiedContentCandidates: CandidateBuilder;
  buildSpeechContentCandidates: CandidateBuilder;
  buildDiverseContentCandidates: CandidateBuilder;
}

// The model on the phone

/** How far one generation is, as the phone tells. */
export interface GenerationProgress {
  requestId: string;
  /** "loading" while the model is read into memory. */
  phase?: string;
  elapsedMs?: number;
  tokens?: number;
}

export interface DeviceTaskOptions<Progress = ModelDownloadProgress | GenerationProgress> {
  /** The phone's when absent; outside the phone app that fails with a sentence. */
  bridge?: OnDeviceLlmPlugin;
  signal?: AbortSignal;
  onProgress?(progress: Progress): void;
}

/** `planning/ondevice-runtime` */
export interface OnDeviceRuntime {
  /** Names for English prompts. */
  readonly TARGET_NAMES: Readonly<Record<TranslationTarget, string>>;
  defaultBridge(): Promise<OnDeviceLlmPlugin>;
  readOnDeviceModelInfo(options?: Pick<DeviceTaskOptions, 'bridge'>): Promise<ModelInfo>;
  /** "1.19GB". */
  formatModelBytes(bytes: number | undefined): string;
  /**
   * Resolves once the model is installed. All who need it wait for one download; a signal ends its own wait, and the
   * download only when nobody else waits.
   */
  ensureOnDeviceModel(options?: DeviceTaskOptions<ModelDownloadProgress>): Promise<ModelInfo>;
  /** Runs a task that generates. The model leaves the memory when the last task that runs has ended. */
  runTask<Result>(bridge: OnDeviceLlmPlugin, task: () => Promise<Result>): Promise<Result>;
  /** The model's whole reply. Fails with the code "RESPONSE_MISMATCH" when it belongs to another request. */
  runNativeGenerate(
    bridge: OnDeviceLlmPlugin,
    request: GenerateRequest & Pick<DeviceTaskOptions<GenerationProgress>, 'signal' | 'onProgress'>,
  ): Promise<{ requestId: string; content: string }>;
  /** The JSON in a reply, also when it is wrapped in prose or cut off. Fails when nothing can be read. */
  parseRelaxedJsonObject(reply: string): unknown;
}

/**
 * The texts that are written by rule, as `trimmer/waveform-recommendations` exports them. They stand beside this room,
 * so the caller hands them in.
 */
export interface RuleCopy {
  cleanSubtitleCueText(text: string | undefined): string;
  isTransitionOrDanglingCommentary(text: string | undefined): boolean;
  buildRecommendationHeadline(text: string, fallback?: string, options?: HeadlineOptions): string;
  buildReinterpretationNote(options: CommentaryOptions): string;
}

/** What a planner gets of a source. Words and their times stay here and come back in the subtitles. */
export type PlanInput = Pick<PlanRequest, 'duration' | 'count' | 'length' | 'language' | 'segments'>;

export interface DevicePlanInput extends PlanInput {
  sourceTitle?: string;
  sourceDescription?: string;
  sourceTags?: string[];
  /** Corrects what speech recognition misheard in the chosen clips. */
  polishSubtitles?: boolean;
}

export interface DevicePlanOptions extends DeviceTaskOptions<ModelDownloadProgress | PlanningProgress> {
  requestId?: string;
  copy: RuleCopy;
}

/** `planning/ondevice-plan` */
export interface OnDevicePlan {
  /** Fewer clips than wanted when the source has no more; never none. */
  planShortsOnDevice(input: DevicePlanInput, options: DevicePlanOptions): Promise<ShortsPlan>;
}

export interface PolishOptions extends Pick<DeviceTaskOptions<PlanningProgress>, 'signal' | 'onProgress'> {
  /** From 0. */
  clipIndex: number;
  totalClips: number;
  language?: SourceLanguage;
  glossary: string[];
  /** Of the plan. */
  requestId: string;
  copy: RuleCopy;
}

/** `planning/ondevice-polish` */
export interface OnDevicePolish {
  /** Fails only when it is stopped: lines that the model can't correct stay as they are. */
  polishSelectedClipOnDevice(
    bridge: OnDeviceLlmPlugin,
    clip: PlannedClip,
    options: PolishOptions,
  ): Promise<PlannedClip>;
}

/** `planning/ondevice-translate` */
export interface OnDeviceTranslate {
  /** Any number of cues; they reach the check of a translation request 24 at a time. */
  translateWithOnDevice(
    cues: Parameters<Translate>[0],
    options?: TranslateOptions & Pick<DeviceTaskOptions, 'bridge'>,
  ): Promise<string[]>;
  /** Inside a task that has the model ready. */
  translateSingleCueOnDevice(
    bridge: OnDeviceLlmPlugin,
    cue: TranslationCue,
    target: TranslationTarget,
    options?: Omit<TranslateOptions, 'target'> & { index?: number; total?: number },
  ): Promise<string>;
  translateTopicWithOnDevice(
    topic: string,
    target: TranslationTarget,
    options?: DeviceTaskOptions<ModelDownloadProgress>,
  ): Promise<TopicTranslation>;
}

export interface DeviceUploadCopyOptions extends DeviceTaskOptions<{ phase: 'running'; message: string }> {
  /** Korean when absent. */
  language?: TranslationTarget;
}

/** `planning/ondevice-copy` */
export interface OnDeviceCopy {
  recommendRankingCopyWithOnDevice(
    rows: RankingCopyRow[],
    language: TranslationTarget,
    options?: DeviceTaskOptions,
  ): Promise<RankingCopyScene[]>;
  normalizeKoreanRankingTitle(title: string): string;
  /** `engine`: the model that wrote it. */
  uploadCopyWithOnDevice(
    source: UploadCopySource,
    options?: DeviceUploadCopyOptions,
  ): Promise<{ copy: UploadCopy; engine: string }>;
}

export interface HeadlineRequest extends Pick<HeadlineOptions, 'cues' | 'items' | 'previousHeadline' | 'cycleIndex'> {
  currentHeadline?: string;
  sourceTitle?: string;
  sourceText?: string;
}

export interface CommentaryRequest
  extends Pick<CommentaryOptions, 'headline' | 'cues' | 'items' | 'previousNote' | 'cycleIndex'> {
  sourceText?: string;
}

export type CopyTaskOptions = DeviceTaskOptions & { copy: RuleCopy };

/** `planning/ondevice-headline`. Where the model finds nothing usable, the text written by rule comes back. */
export interface OnDeviceHeadline {
  /** Also for texts of the studio server. Empty when nothing of the text can be used. */
  sanitizeRecommendedHeadline(text: unknown, previousHeadline: string | undefined, copy: RuleCopy): string;
  sanitizeRecommendedCommentary(text: unknown, headline: string | undefined, copy: RuleCopy): string;
  recommendHeadlineWithOnDevice(
    request: HeadlineRequest,
    language: TranslationTarget | undefined,
    options: CopyTaskOptions,
  ): Promise<string>;
  recommendCommentaryWithOnDevice(
    request: CommentaryRequest,
    language: TranslationTarget | undefined,
    options: CopyTaskOptions,
  ): Promise<string>;
}

export interface ModelSheetOptions {
  /** The shell's. The element reports "close" and "sheet-replace". */
  showSheet(title: string, content: Markup): HTMLElement;
  toast(message: string): void;
  bridge?: OnDeviceLlmPlugin;
}

/** `planning/ondevice-sheet` */
export interface OnDeviceSheet {
  /** The element of the sheet, which fills itself. */
  openOnDeviceModelSheet(options: ModelSheetOptions): HTMLElement;
}

// The studio server

export interface QueueOptions {
  requestId?: string;
  poll(): Promise<QueuedReply>;
  /** Called once after every failure; its own failure doesn't count. */
  cancel?(): unknown;
  signal?: AbortSignal;
  /** With `reachable` false while the server can't be asked. */
  onProgress?(state: QueuedReply & { reachable?: boolean }): void;
  /** Milliseconds between two questions: 1,500. */
  pollMs?: number;
  /** Milliseconds until it is given up: 18 minutes. */
  maxMs?: number;
}

/** Or the server's own. */
export type QueueErrorCode = 'RESPONSE_MISMATCH' | 'TIMEOUT' | 'JOB_NOT_FOUND' | 'AUTH_EXPIRED';
export type StudioErrorCode = QueueErrorCode | 'NETWORK_ERROR' | 'INVALID_RESPONSE' | 'HTTP_ERROR';

/** `planning/server-queue` */
export interface ServerQueue {
  /** The result of a job that a server has queued, or answered at once. Fails with a `QueueErrorCode`. */
  awaitQueuedResult(first: QueuedReply, options: QueueOptions): Promise<Record<string, unknown>>;
  queueWaitMessage(state: Pick<QueuedReply, 'queuePosition'>): string;
}

export interface StudioStatus {
  available?: boolean;
  model?: string;
  routingPolicy?: string;
}

export interface StudioJobOptions {
  signal?: AbortSignal;
  onProgress?(state: QueuedReply & { reachable?: boolean }): void;
}

/** `planning/studio-client`, loaded on first use. Failures carry a `StudioErrorCode`, those of a plan also a `PlanErrorCode`. */
export interface StudioClient {
  /** To be asked right before a plan: it settles how the next plan may be answered. */
  serverAiStatus(options?: Pick<StudioJobOptions, 'signal'>): Promise<StudioStatus>;
  planWithServer(
    input: PlanInput,
    options?: Pick<StudioJobOptions, 'signal'> & { requestId?: string; onProgress?(progress: PlanningProgress): void },
  ): Promise<ShortsPlan>;
  translateWithServer: Translate;
  translateTopicWithServer(
    topic: string,
    target: TranslationTarget,
    options?: StudioJobOptions,
  ): Promise<TopicTranslation>;
  recommendRankingCopyWithServer(
    rows: RankingCopyRow[],
    language: TranslationTarget,
    options?: StudioJobOptions,
  ): Promise<RankingCopyScene[]>;
  dubWithServer: DubbingGenerator;
}

/** `planning/upload-copy-client`, loaded on first use */
export interface UploadCopyClient {
  /** `bridge`: the account's in a browser, where it is needed; on the phone the app's own when absent. */
  uploadCopyWithServer(
    source: UploadCopySource,
    options?: StudioJobOptions & { bridge?: AccountAuthPlugin },
  ): Promise<UploadCopy>;
}

// What copy must satisfy, whoever writes it

/** `planning/upload-copy-check` */
export interface UploadCopyCheck {
  /** Korean names. */
  readonly UPLOAD_LANGUAGE_NAMES: Readonly<Record<TranslationTarget, string>>;
  /** The model of the server that writes upload copy. */
  readonly UPLOAD_COPY_MODEL: 'gemma2:2b';
  validateUploadCopyInput(request: unknown): UploadCopyRequest;
  validateUploadCopy(copy: unknown): UploadCopy;
  /** The copy itself when it is written in the language and has its three hashtags. */
  validateUploadCopyLanguage(copy: UploadCopy, language: string): UploadCopy;
}

/** `planning/ranking-copy-check` */
export interface RankingCopyCheck {
  validateRankingCopyInput(request: unknown): RankingCopyRequest;
  /** The scenes in the order of the rows. */
  validateRankingCopy(reply: unknown, request: RankingCopyRequest): RankingCopyScene[];
}
