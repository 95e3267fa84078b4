import type { SeriesRequest } from './creator';
import type { Project } from './project';

// How a finished video leaves the tool that made it.

/** What a finished video was made from, as far as that is known: a project, a batch clip or the view of a ranking. */
export interface OutputProject extends Partial<Project> {
  /** The id of the video's saved copy on the device. */
  exportId?: string;
  /** Going back from the next screen reopens the results of this batch job. */
  fromBatchId?: string;
}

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
