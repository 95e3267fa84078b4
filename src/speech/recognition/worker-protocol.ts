import type { PlannedClip } from '../../model/planning';
import type { SourceLanguage, TranscriptSegment } from '../../model/transcript';

// What the page and the worker `speech/recognition/ai-worker` say to each other during one run of speech recognition.

/** What the creator reads when there is no speech to recognise. */
export const NOTHING_SAID = '말소리를 인식하지 못했어요. 음성이 있는 원본으로 다시 시도해주세요.';

export interface HighlightProgress {
  stage: 'transcript-ready' | 'decode' | 'asr-model' | 'transcribe' | 'select-model' | 'select' | 'hooks';
  message: string;
  /** How far the stage is, 0 to 1. */
  fraction?: number;
  /** How much of a model file has been read, in percent; `loaded` and `total` say it in bytes. */
  download?: number;
  loaded?: number;
  total?: number;
}

export interface Transcription {
  segments: TranscriptSegment[];
  engine: 'whisper-tiny-word-fp32-q8-v2';
}

export interface PickedHighlights {
  segments: TranscriptSegment[];
  engine: 'multilingual-e5-small-q8-v2';
  /** The picked clips, by start; fewer than `requested` when no more were good enough. */
  clips: PlannedClip[];
  requested: number;
}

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
  /** The second at which recognition goes on; 0 for the start of the range. */
  resumeAt: number;
}

export type AudioAnswer = { type: 'audio-chunk'; audio: Float32Array } | { type: 'audio-error'; message: string };

export type WorkerReport =
  | { type: 'audio-request'; start: number; end: number }
  | ({ type: 'progress' } & HighlightProgress)
  | { type: 'transcript'; segments: TranscriptSegment[]; processedUntil: number; complete?: boolean }
  | ({ type: 'done' } & (Transcription | PickedHighlights))
  | { type: 'error'; message: string; code?: string };
