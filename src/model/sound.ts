import type { TimedText, TranslationTarget } from './translation';

export type BgmCategory = 'cute' | 'calm' | 'energetic' | 'trendy';

/** The tracks that are made on the device. */
export type BgmTrackId =
  | 'cute-pop'
  | 'ukulele-sunny'
  | 'quirky-pet'
  | 'retro-arcade'
  | 'soft-rain-piano'
  | 'midnight-ambient'
  | 'calm-acoustic'
  | 'warm-lofi'
  | 'bright-piano'
  | 'musicbox-dream'
  | 'sunday-cafe'
  | 'rank-beat'
  | 'hype-trap'
  | 'epic-rise'
  | 'news-brief'
  | 'city-synth'
  | 'funky-groove'
  | 'summer-house';

/** The music of a short. */
export interface BgmSettings {
  /** "custom" is a track that the creator imported. */
  preset: BgmTrackId | 'custom' | 'none';
  /** "replace" silences the source's own sound. */
  mode: 'replace' | 'mix';
  /** 0.05 to 1, in hundredths. */
  volume: number;
  /** Id and name of an imported track. They may stay behind when another preset is chosen, and then mean nothing. */
  customId?: string;
  customName?: string;
}

export interface BgmPreset {
  id: BgmTrackId | 'none';
  /** "all" shows under every category. */
  category: BgmCategory | 'all';
  name: string;
  desc: string;
}

/** An imported track as it is stored. */
export interface CustomBgmTrack {
  id: string;
  name: string;
  /** Media type. */
  type: string;
  /** Bytes. */
  size: number;
  createdAt: number;
  blob: Blob;
}

export type CustomBgmSummary = Pick<CustomBgmTrack, 'id' | 'name' | 'size' | 'createdAt'>;

export type TtsVoiceId = 'Sohee' | 'Ono_Anna' | 'Aiden' | 'Ryan';

export interface TtsVoice {
  id: TtsVoiceId;
  name: string;
  /** The language it speaks best. */
  native: TranslationTarget;
}

/** "qwen" is the studio server, the others speak on the phone. */
export type DubbingEngine = 'qwen' | 'supertonic' | 'ondevice';

/** The voice-over of a short. After a change back to the source sound only `mode` is certain to be there. */
export interface DubbingSettings {
  mode: 'translated' | 'original';
  speaker?: TtsVoiceId;
  language?: TranslationTarget;
  /** Absent counts as "qwen". */
  engine?: DubbingEngine;
  /** Only the commentary is voiced, the source speech stays. Without commentary it has no effect. */
  preserveOriginalSpeech?: boolean;
  /** Key of the voice that was applied. */
  key?: string;
}

/** A kept span of the source with the sentences to speak in it. */
export interface DubbingCut {
  start: number;
  end: number;
  texts: string[];
}

export interface DubbingRequest {
  /** Only on the way to the studio server. */
  requestId?: string;
  language: TranslationTarget;
  speaker: TtsVoiceId;
  profile: string;
  cuts: DubbingCut[];
}

/** A spoken sentence, in seconds of the source. */
export type DubbingCue = TimedText;

/** What every engine answers: one sound over all cuts joined end to end. */
export interface DubbingResult {
  model: string;
  revision: string;
  profile: string;
  speaker: TtsVoiceId;
  language: TranslationTarget;
  /** Seconds of sound. */
  duration: number;
  /** One for each requested text, in their order. */
  cues: DubbingCue[];
  /** A WAV file. */
  audioBase64: string;
}

/** A voice as it is stored, by the key of its request. */
export interface DubbingAsset extends Omit<DubbingResult, 'audioBase64'> {
  key: string;
  /** The engine that made it; another engine's voice is never taken for it. Absent counts as "qwen". */
  engine?: DubbingEngine;
  blob: Blob;
  createdAt: number;
}

export interface DubbingProgress {
  /** "queued", "synthesizing" or another state of the server's job. */
  phase: string;
  elapsedSeconds?: number;
  metrics?: { sentences?: number };
}

/** A speech engine. Its answer is a `DubbingResult` only after the check that every caller of an engine makes. */
export type DubbingGenerator = (
  request: DubbingRequest,
  options: { signal?: AbortSignal; onProgress?(progress: DubbingProgress): void },
) => Promise<unknown>;

/** The stored choice of engine, and of a voice for each language. */
export type DubbingVoicePreferences = { _engine?: DubbingEngine } & Partial<Record<TranslationTarget, TtsVoiceId>>;
