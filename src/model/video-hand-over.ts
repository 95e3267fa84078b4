import type { BatchClip, BatchSession } from './batch-job';
import type { SeriesRequest } from './creator';
import type { Project } from './project';
import { captionPreset } from './templates';

// How a finished video leaves the tool that made it.

/** Where the tool that made a video has its record of that. */
export type OutputRecord =
  | { tool: 'editor' | 'ranking'; id: string }
  /** The current file of a clip, as long as the clip's `outputCreatedAt` is this. */
  | { tool: 'batch'; batchId: string; clipId: string; createdAt?: number };

export type ClipRecord = OutputRecord & { tool: 'batch' };

/** What a finished video was made from, as far as that is known: a project, a batch clip or the view of a ranking. */
export interface OutputProject extends Partial<Project> {
  /** The id of the video's saved copy on the device. */
  exportId?: string;
  /** The record that learns of it when the video is saved later. */
  record?: OutputRecord;
  /** The id that the takes of one short share, where that isn't the project's own. */
  shortId?: string;
  /** The project whose video a clip was cut from. */
  sourceProjectId?: string;
  /** Going back from the next screen reopens the results of this batch job. */
  fromBatchId?: string;
}

/**
 * What goes along with the current file of a clip. A joined clip has its template's sample as its headline until the creator
 * writes one: no text for viewers may be made from that.
 */
export const clipProject = ({ id: batchId, sourceProjectId }: BatchSession, clip: BatchClip): OutputProject => ({
  ...clip,
  sourceProjectId,
  headline: clip.headline === captionPreset(clip.style).headline ? '' : clip.headline,
  exportId: clip.savedMedia?.id,
  record: { tool: 'batch', batchId, clipId: clip.id, createdAt: clip.outputCreatedAt },
});

/** Takes a finished video. It fails with a sentence, which the tool that made the video shows. */
export type ReceiveVideo = (file: Blob, name: string, project: OutputProject) => Promise<void>;

/** The ways out of the editor and the batch maker. A tool closes itself before it calls any but the first. */
export interface WorkflowCallbacks {
  /** Opens the settings of the language model on the phone, the sheet of the server's address in a browser. */
  onServerConnection(): Promise<void>;
  /** Opens the list of finished videos. */
  onSavedVideos(from?: Pick<OutputProject, 'fromBatchId'>): Promise<void>;
  /** Stores the video and opens a new post of the calendar with it. The download step keeps its own video. */
  onCalendar: ReceiveVideo;
  /** Opens the calendar on the draft of a series. */
  onPlanSeries(series: SeriesRequest): Promise<void>;
  /** Makes the video the workflow's output and goes to the download step. */
  onOutput: ReceiveVideo;
}
