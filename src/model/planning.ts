import type { SourceLanguage, SubtitleCue, TranscriptSegment } from './transcript';
import type { TimedText, TranslationTarget } from './translation';

/** Where a plan may be made: on the studio server, which may pass the work on and says why, or on the phone. */
export type PlannerPolicy = 'qwen-first-openai-v1' | 'ondevice-gguf-v1';

/** How candidates are numbered. A version never changes its numbering: stored plans rebuild it. */
export type PlannerVersion = 1 | 2 | 3 | 4 | 5 | 6;

/** A checked request for a plan of shorts. The same request gives the same candidates on the phone and the server. */
export interface PlanRequest {
  /** The length of the source in seconds, 0.5 to six hours. */
  duration: number;
  /** How many shorts are wanted, 1 to 10. */
  count: number;
  /** The wanted length of a clip in seconds, 0.5 to `LONGEST_SECONDS`. */
  length: number;
  segments: TranscriptSegment[];
  requestId?: string;
  /** The version that numbers the candidates; 1 when absent. */
  plannerVersion?: PlannerVersion;
  language?: SourceLanguage;
  /** Who may plan. Without a policy only the studio server's own model may answer. */
  plannerPolicy?: PlannerPolicy;
}

/** What a planner gets of a source. Words and their times stay on the device and come back in the subtitles. */
export type PlanInput = Pick<PlanRequest, 'duration' | 'count' | 'length' | 'language' | 'segments'>;

/** A numbered window of a transcript that a planner may pick. */
export interface PlanCandidate {
  /** The candidate's number, from 1, with gaps where candidates were filtered out. */
  id: number;
  start: number;
  end: number;
  text: string;
  cues: TranscriptSegment[];
  /** Up to 160 characters of what is said just before the candidate. */
  before?: string;
  /** Up to 160 characters of what is said just after the candidate. */
  after?: string;
}

/** What a planner picked and wrote, checked. */
export interface PlanSelection {
  candidateId: number;
  headline: string;
  reason: string;
  hooks: string[];
  /** The words of the transcript that hold the answer; from planner version 4. */
  answerEvidence?: string;
}

/** What a planner answers. As long as nobody has checked it, it is `unknown`. */
export interface PlannerResponse {
  model: string;
  provider?: string;
  routing?: { policy: string; reason: string };
  contractVersion: number;
  language?: SourceLanguage;
  clips: PlanSelection[];
}

/** A short as a planner proposes it. */
export interface PlannedClip {
  start: number;
  end: number;
  headline: string;
  /** Lines that could be the headline, best first. */
  hookCandidates: string[];
  /** Marks `hookCandidates` that a model wrote; absent when they are sentences of the transcript. */
  hookSource?: 'server-generated';
  caption: string;
  transcript: string;
  subtitleCues: SubtitleCue[];
  autoSubtitles: boolean;
  captionEmphasis: 'spoken';
  captionEmphasisColor: string;
  /** The words of the transcript that hold the answer. */
  selectionEvidence?: string;
  /** How close the clip is to what makes a good moment; from the speech worker, which compares meanings. */
  semanticScore?: number;
  note: string;
  reinterpretationNote?: string;
}

export interface ShortsPlan {
  clips: PlannedClip[];
  /** The model that answered. */
  engine: string;
}

/** What a server answers to a long job: at first, and to every question after it. */
export interface QueuedReply {
  /** The server has queued the job. A first answer without this is the result itself. */
  accepted?: boolean;
  /** The server still knows the job. */
  found?: boolean;
  requestId?: string;
  result?: Record<string, unknown>;
  error?: string;
  code?: string;
  /** The state of the job; "queued" while it waits for its turn. */
  phase?: string;
  provider?: string;
  /** The job's place in the queue, from 1. */
  queuePosition?: number;
  elapsedSeconds?: number;
  /** Figures of a voice that is being made. */
  metrics?: { sentences?: number };
}

/** How far a planner is. */
export interface PlanningProgress {
  /** The step: "waiting", "preparing", "selecting", "checking" or "done" on every road; the server has more. */
  phase?: string;
  provider?: string;
  queuePosition?: number;
  elapsedSeconds?: number;
  /** Whether the server answers; false while it can't be asked. */
  reachable?: boolean;
  message?: string;
  attempt?: number;
  /** Tokens that the model has written so far. */
  tokens?: number;
}

/** How far the download of the phone's model is. */
export interface ModelDownloadProgress {
  stage: 'model-download';
  phase: 'preparing';
  /** Percent downloaded, 0 to 100. */
  download: number;
  /** Bytes downloaded so far. */
  loaded?: number;
  total?: number;
  message: string;
}

/** What the title and description of an upload are written from; times count from the start of the clip. */
export interface UploadCopySource {
  headline: string;
  segments: TimedText[];
}

export interface UploadCopyRequest extends UploadCopySource {
  requestId?: string;
}

export interface UploadCopy {
  /** The title of the upload, at most 100 characters. */
  title: string;
  /** The description of the upload, at most 5,000 characters. */
  description: string;
}

export interface RankingCopyRow {
  rank: number;
  sourceTitle: string;
  sourceText?: string;
}

/** Asks for the titles and descriptions of 1 to 10 scenes of a ranking. */
export interface RankingCopyRequest {
  rows: RankingCopyRow[];
  language: TranslationTarget;
  requestId?: string;
}

export interface RankingCopyScene {
  rank: number;
  /** The scene's title, at most 60 characters. */
  title: string;
  /** The scene's description, at most 180 characters. */
  description: string;
}

/** The fixed label of every comment that a model made up. */
export const AI_SAMPLE_COMMENT_BADGE = 'AI 예시 댓글 · 실제 시청자 댓글 아님';

/** A comment that a model made up as an example, as a project shows it. It never passes for a viewer's. */
export interface AiSampleComment {
  enabled: true;
  outputId: string;
  badge: string;
  authorLabel: string;
  comment: string;
  /** The words of the transcript that the comment rests on. */
  evidenceQuote: string;
}
