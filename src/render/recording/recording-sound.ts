import type { Project } from '../../model/project';
import type { BgmSettings, DubbingAsset } from '../../model/sound';

/** Music in a loop on somebody else's audio graph. */
export interface BgmController {
  /** Seconds of one loop. */
  readonly duration: number;
  /** Plays from so many seconds into the loop; a running play is replaced. */
  start(offset?: number): void;
  stop(): void;
  setVolume(level: number): void;
  /** Glides to the level; `timeConstant` is in seconds. */
  setVolumeSmooth(level: number, timeConstant?: number): void;
  /** Mutes the speaker only; what is recorded stays as it is. */
  setMuted(muted: boolean): void;
  dispose(): void;
}

export interface BgmOutputs {
  captureDest?: AudioNode;
  monitorDest?: AudioNode;
  /** The music plays for a recording, so the monitor stays silent. */
  record?: boolean;
}

/** A voice on an audio graph of its own. */
export interface DubbingAudio {
  readonly stream: MediaStream;
  start(offset?: number): void;
  stop(): void;
  close(): Promise<void>;
}

/**
 * What a recording asks of the sound room. That room stands above this one, so it makes the record and whoever
 * starts a recording hands it in.
 */
export interface RecordingSound {
  /** The stored voice that fits the project as it is; nothing when it wants none or none fits. */
  loadDubbing(project: Project): Promise<DubbingAsset | undefined>;
  /** The project with its spoken sentences as subtitles. Fails with a sentence when it wants a voice that is missing. */
  dubbingProject(project: Project, voice: DubbingAsset | undefined): Project;
  /** Whether only commentary is voiced and the source speech stays. Ask with the project as it was before `dubbingProject`. */
  keepsOriginalSpeech(project: Project): boolean;
  createDubbingAudio(voice: DubbingAsset): Promise<DubbingAudio>;
  /** Stops the voice with the player and starts it again at `position`, in seconds of kept time. Answers how to let go. */
  followDubbingPlayback(player: HTMLMediaElement, voice: DubbingAudio | undefined, position: () => number): () => void;
  hasActiveBgm(project: { bgm?: BgmSettings }): boolean;
  isOriginalMutedByBgm(project: { bgm?: BgmSettings }): boolean;
  /** The music of the settings, if they have any. Fails with a sentence when an imported track is gone or can't be read. */
  createBgmController(
    graph: BaseAudioContext | undefined,
    settings: BgmSettings | undefined,
    outputs?: BgmOutputs,
  ): Promise<BgmController | undefined>;
}
