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
  /** The track that plays; "custom" is one that the creator imported. */
  preset: BgmTrackId | 'custom' | 'none';
  /** How the music meets the source's own sound: "replace" silences that. */
  mode: 'replace' | 'mix';
  /** The music's volume, 0.05 to 1 in hundredths. */
  volume: number;
  /** The id of an imported track. It and `customName` mean nothing while another preset is chosen. */
  customId?: string;
  customName?: string;
}

export interface BgmPreset {
  id: BgmTrackId | 'none';
  /** The category that lists the track; "all" shows under every one. */
  category: BgmCategory | 'all';
  name: string;
  desc: string;
}

/** An imported track as it is stored. */
export interface CustomBgmTrack {
  id: string;
  name: string;
  /** The media type of the file. */
  type: string;
  /** The size of the file in bytes. */
  size: number;
  createdAt: number;
  blob: Blob;
}

export type CustomBgmSummary = Pick<CustomBgmTrack, 'id' | 'name' | 'size' | 'createdAt'>;

export type TtsVoiceId = 'Sohee' | 'Ono_Anna' | 'Aiden' | 'Ryan';

export interface TtsVoice {
  id: TtsVoiceId;
  name: string;
  /** The language that the voice speaks best. */
  native: TranslationTarget;
}

/** What makes a voice: "qwen" is the studio server, the others speak on the phone. */
export type DubbingEngine = 'qwen' | 'supertonic' | 'ondevice';

/** The voice-over of a short. After a change back to the source sound only `mode` is certain to be there. */
export interface DubbingSettings {
  mode: 'translated' | 'original';
  speaker?: TtsVoiceId;
  language?: TranslationTarget;
  /** The engine that speaks; "qwen" when absent. */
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
  /** Identifies the request; it has an id only on the way to the studio server. */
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
  /** When each requested text is spoken, in their order. */
  cues: DubbingCue[];
  /** The voice as a WAV file in base64. */
  audioBase64: string;
}

/** A voice as it is stored, by the key of its request. */
export interface DubbingAsset extends Omit<DubbingResult, 'audioBase64'> {
  key: string;
  /** The engine that made the voice, "qwen" when absent. Another engine's voice is never taken for it. */
  engine?: DubbingEngine;
  blob: Blob;
  createdAt: number;
}

export interface DubbingProgress {
  /** The state of the work: "queued", "synthesizing" or another state of the server's job. */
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
