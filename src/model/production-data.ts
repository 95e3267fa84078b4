import type { ExportMediaRef } from './export-media';
import type { PlannedClip, PlannerVersion } from './planning';
import type { Project } from './project';
import type { SourceLanguage, TranscriptEngine, TranscriptSegment } from './transcript';
import type { OutputLanguage, SubtitleLanguage } from './translation';

/** The steps of a production, in their order. */
export type ProductionPhase = 'source' | 'asr' | 'planning' | 'silence' | 'rendering' | 'saving';

export interface ProductionState {
  /** Set by the first update and kept. */
  startedAt: number;
  phase: ProductionPhase;
  /** "edited": a finished clip was changed and has to be made again. */
  state: 'running' | 'error' | 'cancelled' | 'edited' | 'done';
  /** At most 600 characters; empty while running and when done. */
  error: string;
  updatedAt: number;
  /** When every clip was made and saved for the first time. */
  completedAt?: number;
  /** When the first clip reached the device. */
  firstSavedAt?: number;
  /** When an automatic job was counted. It counts once, whatever is edited later. */
  countedAt?: number;
  /** What was counted at that moment. */
  sourceSeconds?: number;
  savedClipCount?: number;
}

export type ReviewKey = 'message' | 'context' | 'captions' | 'audio' | 'playback';

/**
 * One short of a batch job. It is a project that lives inside the job, so whatever opens, draws or translates a
 * project takes it as it is. `createdAt` and `updatedAt` are those of the job.
 */
export interface BatchClip
  extends Project,
    Partial<Pick<PlannedClip, 'hookCandidates' | 'hookSource' | 'selectionEvidence' | 'semanticScore'>> {
  /** Also the key of its output. */
  id: string;
  /** "done" only while its output is stored. */
  status: 'waiting' | 'rendering' | 'done' | 'error';
  /** Why it isn't done. */
  error?: string;
  /** Of the current output: a save that is tried again writes no second file. */
  exportRequestId?: string;
  outputCreatedAt?: number;
  /** The current output is on the device. */
  savedExport?: boolean;
  savedMedia?: ExportMediaRef | null;
  savedMessage?: string;
  /** Files of earlier outputs, which still lead back to this clip. */
  exportMediaHistory?: ExportMediaRef[];
  /** What was checked before publishing; emptied when the output changes. */
  review?: Partial<Record<ReviewKey, boolean>>;
  /** When the last of the five was checked. */
  reviewedAt?: number | null;
}

/** "ai" and "even" stand only in jobs of earlier versions. */
export type ProductionMethod = 'ondevice' | 'server' | 'manual' | 'ai' | 'even';

/** One job: a long source and the shorts that are made from it. */
export interface BatchSession {
  /** Absent when no model planned it. */
  plannerVersion?: PlannerVersion;
  id: string;
  /** Of the source. */
  name: string;
  /** Seconds of the source. */
  duration: number;
  createdAt: number;
  connectedAt?: number;
  /** The project whose stored video is the source. */
  sourceProjectId?: string;
  /** Absent before the first update. */
  production?: ProductionState;
  /** Seconds of a clip. */
  requestedLength: number;
  requestedCount: number;
  /** Id of the template. */
  style: string;
  /** "en-ko" stands only in jobs of earlier versions. */
  subtitleLanguage: SubtitleLanguage;
  /** "original" when absent. */
  outputLanguage?: OutputLanguage;
  /** At most 10. */
  clips: BatchClip[];
  transcript: TranscriptSegment[];
  transcriptComplete: boolean;
  /** Seconds of the source in which speech has been recognised; recognition goes on from here. */
  asrProcessedUntil?: number;
  aiLanguage: SourceLanguage | 'auto';
  /** Empty when the source is no video of the site. */
  sourceYoutubeId?: string;
  asrEngine?: TranscriptEngine;
  method: ProductionMethod;
  /** Why planning failed. With a text here the job has to be planned again. */
  aiError?: string;
  /** What `aiError` said before the output language was changed. */
  previousAiError?: string;
  /** The model that planned it. */
  aiEngine?: string;

  /** Hints for the planner on the phone. */
  sourceDescription?: string;
  sourceHintTitle?: string;
  sourceTags?: string[];
}

/** The finished file of a clip. */
export interface BatchOutput {
  blob: Blob;
  /** Data address of the last frame; empty for a file that the editor made. */
  poster: string;
  /** Seconds. */
  duration: number;
  name: string;
  createdAt: number;
  exportRequestId: string;
}

/** With the same settings a planned job is used again. */
export interface BatchSettings {
  method: ProductionMethod;
  count: number;
  /** Seconds. */
  length: number;
  style: string;
  /** "korean" when absent. */
  language?: SourceLanguage | 'auto';
  /** "original" when absent, as the next one. */
  subtitleLanguage?: SubtitleLanguage;
  outputLanguage?: OutputLanguage;
}

/** What was produced automatically in a month, or ever. */
export interface ProductionSummary {
  jobs: number;
  sourceMinutes: number;
  savedClips: number;
}

// A job that comes back from one of these is a new record with the very same clip objects: callers go on changing those.

export const PRODUCTION_STEPS: readonly (readonly [phase: ProductionPhase, label: string])[] = [
  ['source', '원본 연결'],
  ['asr', '음성 인식'],
  ['planning', '구간 기획'],
  ['silence', '무음 자동 정리'],
  ['rendering', '영상 제작'],
  ['saving', '완성본 저장'],
];

export interface ProductionUpdate {
  error?: string;
  /** The error is the user's stop. */
  cancelled?: boolean;
  now?: number;
}

export function productionUpdate(
  batch: BatchSession,
  phase: ProductionPhase,
  { error = '', cancelled = false, now = Date.now() }: ProductionUpdate = {},
): BatchSession {
  if (!PRODUCTION_STEPS.some(([step]) => step === phase)) throw new Error('제작 단계를 확인해주세요.');
  const { production, connectedAt } = batch;
  const startedAt = production?.startedAt ?? connectedAt ?? now;
  const failure = cancelled ? 'cancelled' : 'error';
  const state = error ? failure : 'running';
  return {
    ...batch,
    production: { ...production, startedAt, phase, state, error: error.slice(0, 600), updatedAt: now },
  };
}

/** The same record unless every clip is made and saved. An automatic job is counted the first time only. */
export function completeProduction(batch: BatchSession, now = Date.now()): BatchSession {
  const { clips, production, connectedAt, createdAt } = batch;
  if (!clips.length || !clips.every(clip => clip.status === 'done' && clip.savedExport)) return batch;
  const counted = isAutomaticProduction(batch) && {
    countedAt: production?.countedAt ?? now,
    sourceSeconds: production?.sourceSeconds ?? (Number(batch.duration) || 0),
    savedClipCount: production?.savedClipCount ?? clips.length,
  };
  return {
    ...batch,
    production: {
      ...production,
      startedAt: production?.startedAt ?? connectedAt ?? createdAt ?? now,
      phase: 'saving',
      state: 'done',
      error: '',
      updatedAt: now,
      completedAt: production?.completedAt ?? now,
      ...counted,
    },
  };
}

export function isAutomaticProduction({ method }: Pick<BatchSession, 'method'>): boolean {
  return ['ondevice', 'server', 'ai', 'even'].includes(method);
}

/** `month`: "2025-03" in local time; every month when empty. Of two records with one id the later counts. */
export function productionSummary(batches: BatchSession[], month = ''): ProductionSummary {
  const jobs = [...new Map(batches.map(batch => [batch.id, batch])).values()].filter(batch => {
    const countedAt = batch.production?.countedAt;
    return isAutomaticProduction(batch) && countedAt && (!month || monthOf(countedAt) === month);
  });
  const sum = (count: (batch: BatchSession) => number) => jobs.reduce((total, batch) => total + count(batch), 0);
  return {
    jobs: jobs.length,
    sourceMinutes: sum(({ production }) => production?.sourceSeconds ?? 0) / 60,
    savedClips: sum(
      ({ production, clips }) => production?.savedClipCount ?? clips.filter(clip => clip.savedExport).length,
    ),
  };
}

function monthOf(time: number): string {
  const date = new Date(time);
  return `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}`;
}

export function sameBatchSettings(batch: BatchSession | undefined, settings: BatchSettings): boolean {
  return (
    batch !== undefined &&
    batch.method === settings.method &&
    batch.requestedCount === settings.count &&
    batch.requestedLength === settings.length &&
    batch.style === settings.style &&
    (batch.aiLanguage ?? 'korean') === (settings.language ?? 'korean') &&
    (batch.subtitleLanguage ?? 'original') === (settings.subtitleLanguage ?? 'original') &&
    (batch.outputLanguage ?? 'original') === (settings.outputLanguage ?? 'original')
  );
}
