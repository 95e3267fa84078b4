import { isNative } from '../../bridge/plugins';
import { outputLanguage, sourceLanguage } from '../../language/language-policy';
import type { BatchClip, BatchOutput, BatchSession, BatchSettings } from '../../model/batch-job';
import type { ShortsBatchRequest } from '../../model/batch-maker';
import { exportIdOf } from '../../model/export-media';
import type { PlanningProgress } from '../../model/planning';
import type { OriginalSourceAccess } from '../../model/sources';
import { captionPreset } from '../../model/templates';
import type { SourceLanguage } from '../../model/transcript';
import type { OutputLanguage } from '../../model/translation';
import type { SourceMeta } from '../../rights/source-meta';
import type { RoomHost } from '../../shared/room';
import { LONGEST_SECONDS } from '../../timeline/times';
import { SOURCE_MISSING } from '../job/production-messages';

/** What the panel needs of the shell. */
export type BatchHost = Pick<RoomHost, 'toast' | 'neighbours'>;

/** The kinds of work that lock the panel. Saving all is the only one that has another inside it. */
export type Work = 'connecting' | 'planning' | 'rendering' | 'translating' | 'saving-all' | 'saving';

/** What the plan form says. */
export interface PlanSettings extends BatchSettings {
  method: 'ondevice' | 'server';
  language: SourceLanguage;
  outputLanguage: OutputLanguage;
}

/** The one record of an open panel. */
export interface PanelState extends PanelCalls {
  readonly host: BatchHost;
  readonly dialog: HTMLDialogElement;
  /** The signal aborts when the panel closes. */
  readonly closing: AbortSignal;
  /** What the opener said. What it says of the source follows the connected source and the selected job. */
  context: ShortsBatchRequest;
  originals?: OriginalSourceAccess;
  /** Production is about to start by itself, and the panel shows only that. */
  preparing: boolean;

  batch?: BatchSession;
  /** The job that this window has to itself. */
  claimed?: { batchId: string; release(): void };
  /** The stored jobs, the newest first. */
  history: BatchSession[];
  source?: Blob;
  sourceName: string;
  /** The length of the source in seconds. */
  sourceDuration: number;
  connectedAt: number;
  /** The finished files of the job by clip, each with its object address. */
  readonly outputs: Map<string, { output: BatchOutput; address: string }>;
  /** The ids of saved files that have been deleted from the device since. */
  readonly deletedFiles: Set<string>;
  /** What the creator has chosen in the plan form and not sent yet. */
  choices: Partial<Record<'count' | 'style' | 'language', string>>;

  /** The work that is under way, each with its stop and its end. */
  readonly work: Map<Work, { controller: AbortController; ended: Promise<unknown> }>;
  /** One production, from its plan to its last save, is under way. */
  generating: boolean;
  /** When the creator pressed for what is under way. */
  pressedAt: number;
  /** The clip that is being rendered, how much of it is recorded, and what its translator last said. */
  current?: { clipId: string; progress: number; message?: string };
  savingId?: string;
  /** The clip that the editor or the dubbing dialog holds a copy of. */
  borrowedId?: string;
  /** The status line of planning. */
  aiStatus: string;
  /** How far the transcript or a model's download is, in percent; absent when that isn't known. */
  download?: number;
  plannerProgress?: PlanningProgress;
}

/** What lies above the modules that work on the record. */
interface PanelCalls {
  /** Patches the panel with what has changed. It does nothing once the panel has closed. */
  render(): void;
  /** Shows how long the work has taken and how far its clip is, and nothing else. */
  updateProgress(): void;
  /** Scrolls to the first element that matches. */
  jump(selector: string): void;
  /** Closes the panel and tells its opener whether the creator has gone on to another screen. */
  close(how: { navigatedAway: boolean }): void;
  /** Closes the panel for another, which owes the opener its answer from then on. */
  replaceWith(request: ShortsBatchRequest): Promise<void>;
}

export const locked = ({ work }: PanelState): boolean => work.size > 0;

export const isClosed = ({ closing }: PanelState): boolean => closing.aborted;

/** The clip of the job as it is now. Saves and the editor replace records, so none is kept over an `await`. */
export function findClip({ batch }: PanelState, clipId: string): BatchClip | undefined {
  return batch?.clips.find(({ id }) => id === clipId);
}

/** Whether the file of a saved clip has been deleted. It stays away until the creator saves the clip again. */
export const isFileDeleted = ({ deletedFiles }: PanelState, { savedMedia }: BatchClip): boolean =>
  deletedFiles.has(exportIdOf(savedMedia) ?? '');

/** The job, for work that began with one and holds the lock. */
export function jobOf({ batch }: PanelState): BatchSession {
  if (!batch) throw new Error('The panel has no job.');
  return batch;
}

/** The source. Fails with a sentence for a job that has lost its copy. */
export function sourceOf({ source }: PanelState): Blob {
  if (!source) throw new Error(SOURCE_MISSING);
  return source;
}

/** The plan form as it stands: the creator's choices, else the job's settings, else the opener's. */
export function planSettings({ batch, context, choices }: PanelState): PlanSettings {
  return {
    method: isNative() ? 'ondevice' : 'server',
    count: Number(choices.count) || batch?.requestedCount || batch?.clips.length || context.count || 3,
    length: batch?.requestedLength || LONGEST_SECONDS,
    style: captionPreset(choices.style || batch?.style || context.style || 'layout-dark').id,
    language: sourceLanguage(choices.language || batch?.aiLanguage || context.language),
    subtitleLanguage: 'original',
    outputLanguage: outputLanguage(batch ? batch.outputLanguage : context.outputLanguage),
  };
}

/** What the app knows of the job's source, for the rights check. */
export function sourceMetaOf({ batch, context, host }: PanelState): SourceMeta {
  const id = batch?.sourceYoutubeId || context.youtubeId || '';
  const title = batch?.name ?? '';
  return host.neighbours.ifLoaded('library')?.describeSource(id, title) ?? { id, title };
}

/** What the next panel takes over from this one: the callbacks and the look, and nothing that describes a source. */
export function inheritedContext({ context }: PanelState): ShortsBatchRequest {
  const { onServerConnection, onSavedVideos, onCalendar, onPlanSeries, onOutput, onPanelClose, onBatchChange } =
    context;
  const { count, style, language, outputLanguage, bgm, videoScale, textStyle, emphasisColor } = context;
  return {
    ...{ onServerConnection, onSavedVideos, onCalendar, onPlanSeries, onOutput, onPanelClose, onBatchChange },
    ...{ count, style, language, outputLanguage, bgm, videoScale, textStyle, emphasisColor },
  };
}
