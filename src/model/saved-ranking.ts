import type { ExportMediaRef, SavedVideo } from './export-media';
import type { Project } from './project';
import type { OutputProject } from './video-hand-over';

// Rankings as other rooms see them: as the work behind a saved video. The whole records belong to their room, and
// extend these.

/** What a rank says about its original. */
export interface RankingRowSource {
  rank: number;
  /** The key of the file in the ranking store; empty while no file is attached. */
  sourceId: string;
  /** The file's name or the video's title. */
  sourceName: string;
  /** The seconds of the attached file. */
  duration: number;
  /** The scene begins at this second of the source. */
  start: number;
  /** The scene ends at this second of the source. */
  end: number;
  /** The link of the site's video that was chosen for this rank. */
  youtubeUrl?: string;
}

/** A finished ranking video, without its file. */
export interface SavedRanking {
  /** The draft that the video was made from. */
  projectId: string;
  /** The copy on the device; absent until the video is saved. */
  media?: ExportMediaRef;
  /** The ranking as it was recorded. Rows of a rank above `count` aren't in the video. */
  snapshot: { count: number; rows: RankingRowSource[] };
}

/** A finished ranking where a project is expected: one cue for each card and scene, on the time of the video. */
export interface RankingUploadProject
  extends Required<Pick<Project, 'title' | 'headline' | 'start' | 'end' | 'subtitleCues'>>,
    Required<Pick<OutputProject, 'record'>>,
    Pick<OutputProject, 'shortId'> {
  /** The id is "ranking:" followed by that of the draft. */
  id: string;
  /** The id of the video's saved copy on the device. */
  exportId?: string;
}

/** The stored rankings. Ids are compared as text; every operation fails with the database's error. */
export interface RankingStore {
  /** Lists the ids of the saved videos that are rankings, each once. */
  rankingSavedMediaIds(): Promise<string[]>;
  /** Finds the ranking behind a saved video, if it is one. */
  rankingSavedOutput(video: Pick<SavedVideo, 'id'>): Promise<SavedRanking | undefined>;
  /** Reads the file of a row's `sourceId`, if it is still there. */
  rankingLoadSource(sourceId: string): Promise<Blob | undefined>;
}
