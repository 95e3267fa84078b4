/** What the modules of this room offer to the others, agreed before they are built. A module that exists has its signatures itself and leaves this list. */

import type { Project } from '../model/project';
import type { ClipRange, KeptSegment } from '../model/ranges';
import type {
  BgmCategory,
  BgmPreset,
  BgmSettings,
  BgmTrackId,
  CustomBgmSummary,
  CustomBgmTrack,
  DubbingAsset,
  DubbingEngine,
  DubbingGenerator,
  DubbingRequest,
  DubbingResult,
  DubbingVoicePreferences,
  TtsVoice,
  TtsVoiceId,
} from '../model/sound';
import type { TranscriptSegment } from '../model/transcript';
import type { Translate } from '../model/translation';
import type { RecordingSound } from '../render/contract';
import type { Markup } from '../shared/html';
import type { findAiHighlights } from '../speech/ai-highlights';

// Music

/** "custom" shows the imported tracks. */
export type BgmTab = BgmCategory | 'all' | 'custom';

/** `audio/bgm-data` */
export interface BgmData {
  readonly BGM_PRESETS: readonly BgmPreset[];
  readonly BGM_CATEGORIES: readonly { id: BgmTab; label: string }[];
  normalizeBgm(value: unknown): BgmSettings;
  /** One line: the track and what it does to the source's sound. */
  bgmSummaryLabel(value: unknown): string;
  hasActiveBgm: RecordingSound['hasActiveBgm'];
  isOriginalMutedByBgm: RecordingSound['isOriginalMutedByBgm'];
}

/** `audio/bgm-store` */
export interface BgmStore {
  /** `name`: of the file. Fails with a sentence for an empty file, one above 50 MB, and a device without a database. */
  saveCustomBgm(file: Blob, name?: string): Promise<{ id: string; name: string }>;
  loadCustomBgm(id: string | undefined): Promise<CustomBgmTrack | undefined>;
  /** The newest tracks, 12 without a limit; none when they can't be read. */
  listCustomBgm(limit?: number): Promise<CustomBgmSummary[]>;
  /** False when nothing could be deleted. */
  deleteCustomBgm(id: string): Promise<boolean>;
  /** Opens the system's chooser. A cancelled choice calls nothing. */
  pickExternalBgmFile(onFile: (file: File) => void | Promise<void>): void;
}

/** `audio/bgm-synth` */
export interface BgmSynth {
  /** Made once for each track and sample rate, without holding up the page. */
  synthesizePresetBuffer(graph: BaseAudioContext, track: BgmTrackId): Promise<AudioBuffer>;
}

/** One track at a time. A load that ends after a later `play`, `stop` or `dispose` stays silent. */
export interface BgmPreviewPlayer {
  readonly isPlaying: boolean;
  /** Whether this music plays now. Fails with a sentence when an imported track is gone or can't be read. */
  play(settings: BgmSettings | undefined, offset?: number): Promise<boolean>;
  /** Whether it has started. */
  toggle(settings: BgmSettings | undefined): Promise<boolean>;
  setVolume(level: number): void;
  stop(): void;
  dispose(): void;
}

/** `audio/bgm-player` */
export interface BgmPlayer {
  createBgmController: RecordingSound['createBgmController'];
  createBgmPreviewPlayer(options?: { onStateChange?(playing: boolean): void }): BgmPreviewPlayer;
}

export interface BgmControlsOptions {
  isPreviewing?: boolean;
  compact?: boolean;
  category?: BgmTab;
  collapsed?: boolean;
}

/** `audio/bgm-ui`: the music picker. The screen that shows it hears its events. */
export interface BgmUi {
  bgmControlsMarkup(
    settings: BgmSettings | undefined,
    tracks: readonly CustomBgmSummary[],
    options?: BgmControlsOptions,
  ): Markup;
  /** Shows a category of a picker that is on the page, without drawing it anew. */
  filterBgmControlsDom(root: Element | null | undefined, category?: BgmTab): void;
}

// Voice

/** `audio/dubbing-data`. Every check fails with the sentence of its first violation. */
export interface DubbingData {
  readonly TTS_MODEL: string;
  readonly TTS_REVISION: string;
  readonly TTS_PROFILE: string;
  readonly TTS_VOICES: readonly TtsVoice[];
  defaultTtsVoice(language: string | undefined): TtsVoiceId;
  keepsOriginalSpeech: RecordingSound['keepsOriginalSpeech'];
  /** The kept segments inside the clip's range, by start; the whole range when none is left. */
  clipCuts(clip: ClipRange): KeptSegment[];
  /** What the project wants to have spoken. */
  dubbingInput(project: Project): DubbingRequest;
  validateDubbingInput(value: unknown): DubbingRequest;
  validateDubbingResult(request: DubbingRequest, reply: unknown): DubbingResult;
  /** Changes with every text, cut, language and voice, not with the engine. */
  dubbingKey(request: DubbingRequest): string;
  dubbingProject: RecordingSound['dubbingProject'];
}

export interface PrepareDubbingOptions {
  signal?: AbortSignal;
  onProgress?: Parameters<DubbingGenerator>[1]['onProgress'];
  /** The engine that the project's dubbing settings name. */
  generate: DubbingGenerator;
}

/** `audio/dubbing-store` */
export interface DubbingStore {
  loadDubbing: RecordingSound['loadDubbing'];
  /**
   * The stored voice of the project's engine, or a new one. A new voice is stored unless another engine's has its key:
   * that one may be in use until `storeDubbing` replaces it.
   */
  prepareDubbing(project: Project, options: PrepareDubbingOptions): Promise<DubbingAsset>;
  /** To be called when a prepared voice is applied. */
  storeDubbing(voice: DubbingAsset): Promise<void>;
  createDubbingAudio: RecordingSound['createDubbingAudio'];
  followDubbingPlayback: RecordingSound['followDubbingPlayback'];
}

/** `audio/dubbing-engines` */
export interface DubbingEngines {
  /**
   * The engine as this device has it. Fails with a sentence when it needs the phone app. `dubWithServer` is the studio
   * server's client; `onStatus` hears about a model that has to be downloaded first.
   */
  dubbingGenerator(
    engine: DubbingEngine,
    options: { dubWithServer: DubbingGenerator; onStatus?(message: string): void },
  ): DubbingGenerator;
  readVoicePreferences(): DubbingVoicePreferences;
  writeVoicePreferences(preferences: DubbingVoicePreferences): void;
}

/** What the dialog changes in a project. */
export type DubbingChange = Pick<Project, 'dubbing'> &
  Partial<Pick<Project, 'outputLanguage' | 'aiLanguage' | 'displayTranslation'>>;

export interface OpenDubbingOptions {
  /** The page when absent. */
  parent?: HTMLElement;
  getProject(): Project;
  /** Tells whether a project would still render the same. */
  renderKey(project: Project): string;
  /** Stores the change and repaints. A failure is shown in the dialog, which stays open. */
  onApply(change: DubbingChange): Promise<void>;
  /** The translator of this device. */
  translate: Translate;
  /** The studio server's client. */
  dubWithServer: DubbingGenerator;
  /** Closes the dialog. */
  signal?: AbortSignal;
}

/** `audio/dubbing-ui` */
export interface DubbingUi {
  openDubbing(options: OpenDubbingOptions): { readonly dialog: HTMLDialogElement; close(): void };
  /** The editor's button to the dialog. */
  dubbingControl(project: Project): Markup;
}

export interface KoreanDubbingProgress {
  stage: 'asr' | 'translate' | 'tts';
  step: 1 | 2 | 3;
  /** The last step, rendering and saving, is the caller's. */
  totalSteps: 4;
  message: string;
  /** 0 to 1, during recognition. */
  fraction?: number;
}

export interface KoreanDubbingOptions {
  /** File and seconds of the source; only for a clip whose speech has to be recognised. */
  source?: Blob;
  sourceDuration?: number;
  /** Of the whole source; stands in for missing subtitles. */
  batchTranscript?: TranscriptSegment[];
  /** "qwen" when absent. */
  engine?: DubbingEngine;
  speaker?: TtsVoiceId;
  findAiHighlights?: typeof findAiHighlights;
  translate: Translate;
  synthesize: DubbingGenerator;
  signal?: AbortSignal;
  onProgress?(progress: KoreanDubbingProgress): void;
}

/** `audio/dubbing-korean` */
export interface DubbingKorean {
  /** A copy of the clip that speaks Korean, and its voice, which the caller stores with `storeDubbing` when it takes the clip. */
  prepareKoreanDubbingClip<Clip extends Project>(
    clip: Clip,
    options: KoreanDubbingOptions,
  ): Promise<{ clip: Clip; asset: DubbingAsset; cuts: KeptSegment[] }>;
}

/** `audio/recording-sound` */
export interface RecordingSoundModule {
  /** For every call of `renderVideo`. */
  readonly recordingSound: RecordingSound;
}
