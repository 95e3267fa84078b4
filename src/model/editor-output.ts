import type { ExportMediaRef } from './export-media';
import type { Project } from './project';

/** Whose output a file is: a project's, or that of one clip of a batch job. */
export type OutputOwner =
  { kind: 'project'; projectId: string } | { kind: 'batch-clip'; batchId: string; clipId: string };

/** A finished export of the editor. It stays with the project from which it was made, whatever happens to that one later. */
export interface EditorOutput {
  id: string;
  /** Identifies the save: one that is tried again with the same id writes no second file. */
  exportRequestId: string;
  owner: OutputOwner;
  /** The owner as the text by which outputs are found. */
  ownerKey: string;
  /** The project as it was rendered. */
  snapshot: Project;
  /** The `editorRenderKey` of the snapshot: a project with another key would render differently. */
  renderKey: string;
  blob: Blob;
  name: string;
  /** The length of the recording in seconds. */
  duration: number;
  /** The recording stopped before the whole short had played. */
  cutShort?: true;
  /** The source has sound that could not be decoded, and the video lacks it. */
  soundUnreadable?: true;
  createdAt: number;
  /** The file is on the device. */
  saved: boolean;
  /** The identity under which the saved file is found again. */
  media?: ExportMediaRef;
  /** What the creator was told about the save. */
  savedMessage?: string;
  /** The owner's own records know of the save. */
  linked?: boolean;
  /** Since when a project has been on the part of its source that it is on. */
  since?: number;
  /** The id that the takes of one short share; absent for the first short of its project. */
  shortId?: string;
}
