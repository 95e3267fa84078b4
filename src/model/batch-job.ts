import { twoDigits } from '../shared/durations';
import type { ExportMediaRef } from './export-media';
import type { PlannedClip, PlannerVersion } from './planning';
import type { Project } from './project';
import type { SourceLanguage, TranscriptEngine, TranscriptSegment } from './transcript';
import type { OutputLanguage, SubtitleLanguage } from './translation';

/** The steps of a production, in their order. */
export type ProductionPhase = 'source' | 'asr' | 'planning' | 'silence' | 'rendering' | 'saving';

export interface ProductionState {
  /** When the production began; the first update sets it, and later ones keep it. */
  startedAt: number;
  phase: ProductionPhase;
  /** How the production stands. "edited": a finished clip was changed and has to be made again. */
  state: 'running' | 'error' | 'cancelled' | 'edited' | 'done';
  /** Why the production stopped, at most 600 characters; empty while running and when done. */
  error: string;
  updatedAt: number;
  /** When every clip was made and saved for the first time. */
  completedAt?: number;
  /** When the first clip reached the device. */
  firstSavedAt?: number;
  /** When an automatic job was counted. It counts once, whatever is edited later. */
  countedAt?: number;
  /** The length of the source in seconds, as it was when the job was counted. */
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
  /** The clip's id, which is also the key of its output. */
  id: string;
  /** How far the clip is made; "done" only while its output is stored. */
  status: 'waiting' | 'rendering' | 'done' | 'error';
  /** Why the clip isn't done. */
  error?: string;
  /** Identifies the save of the current output: one that is tried again writes no second file. */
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
  /** When the last of the five points of `review` was checked. */
  reviewedAt?: number | null;
}

/** How the clips of a job were chosen. "ai" and "even" stand only in jobs of earlier versions. */
type ProductionMethod = 'ondevice' | 'server' | 'manual' | 'ai' | 'even';

/** One job: a long source and the shorts that are made from it. */
export interface BatchSession {
  /** The version of the planner that planned the job; absent when no model did. */
  plannerVersion?: PlannerVersion;
  id: string;
  /** The name of the source. */
  name: string;
  /** The length of the source in seconds. */
  duration: number;
  createdAt: number;
  connectedAt?: number;
  /** The project whose stored video is the source. */
  sourceProjectId?: string;
  /** How far the job is; absent before its first update. */
  production?: ProductionState;
  /** The wanted length of a clip in seconds. */
  requestedLength: number;
  requestedCount: number;
  /** Id of the template. */
  style: string;
  /** The language of the subtitles. "en-ko" stands only in jobs of earlier versions. */
  subtitleLanguage: SubtitleLanguage;
  /** The language in which the clips show their texts; "original" when absent. */
  outputLanguage?: OutputLanguage;
  /** The shorts of the job, at most 10. */
  clips: BatchClip[];
  /** A clip as its open editor has it. After an end of the app it takes the clip's place. */
  draft?: Project;
  transcript: TranscriptSegment[];
  transcriptComplete: boolean;
  /** Seconds of the source in which speech has been recognised; recognition goes on from here. */
  asrProcessedUntil?: number;
  aiLanguage: SourceLanguage | 'auto';
  /** The source's id on the video site; empty when it is no video of the site. */
  sourceYoutubeId?: string;
  asrEngine?: TranscriptEngine;
  method: ProductionMethod;
  /** Why planning failed. With a text here the job has to be planned again. */
  aiError?: string;
  /** Errors of this job and its clips that are sentences for the creator already. All others are looked up. */
  sentences?: string[];
  /** What `aiError` said before the output language was changed. */
  previousAiError?: string;
  /** The model that planned the job. */
  aiEngine?: string;

  /** The description of the source: like its title and tags, a hint for the planner on the phone. */
  sourceDescription?: string;
  sourceHintTitle?: string;
  sourceTags?: string[];
}

/** The finished file of a clip. */
export interface BatchOutput {
  blob: Blob;
  /** Data address of the last frame; empty for a file that the editor made. */
  poster: string;
  /** The length of the file in seconds. */
  duration: number;
  /** The source has sound that could not be decoded, and the video lacks it. */
  soundUnreadable?: boolean;
  name: string;
  createdAt: number;
  exportRequestId: string;
}

/** What a job is asked for with. A planned job with the same settings is used again. */
export interface BatchSettings {
  method: ProductionMethod;
  count: number;
  /** The wanted length of a clip in seconds. */
  length: number;
  style: string;
  /** The language spoken in the source; "korean" when absent. */
  language?: SourceLanguage | 'auto';
  /** The language of the subtitles; "original" when absent. */
  subtitleLanguage?: SubtitleLanguage;
  /** The language in which the clips show their texts; "original" when absent. */
  outputLanguage?: OutputLanguage;
}

/** What was produced automatically in a month, or ever. */
export interface ProductionSummary {
  jobs: number;
  sourceMinutes: number;
  savedClips: number;
}

// A job that comes back from one of these is a new record with the very same clip objects.

const PRODUCTION_STEPS: readonly (readonly [phase: ProductionPhase, label: string])[] = [
  ['source', '원본 연결'],
  ['asr', '음성 인식'],
  ['planning', '구간 기획'],
  ['silence', '무음 자동 정리'],
  ['rendering', '영상 제작'],
  ['saving', '완성본 저장'],
];

interface ProductionUpdate {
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

/**
 * Marks a job as done once every clip is made and saved; until then it answers the same record. An automatic job is
 * counted the first time only.
 */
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

/**
 * Sums up the automatic jobs counted in `month` ("2025-03" in local time), or in every month when that is empty. Of two
 * records with one id the later counts.
 */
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

/** The local month of a time, as "2026-03". */
export function monthOf(time: number): string {
  const date = new Date(time);
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}`;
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
