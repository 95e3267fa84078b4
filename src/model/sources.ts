import type { CatalogVideo } from './catalog-video';

// What the creator keeps to make shorts from: links, channels and video files. `…At` are milliseconds since the epoch.

/** A saved link. It keeps every field of the record that it was saved from. */
export interface SourceBookmark extends CatalogVideo {
  /** The title has at most 500 code units and is never empty. */
  title: string;
  /** The watch link of the id, whatever link the record came with. */
  url: string;
  createdAt: number;
  /** The creator's memo. */
  caption?: string;
  /** The template that a short of this link starts with. */
  templateId?: string;
  /** The id of the playlist that the link was imported from. */
  playlist?: string;
}

/** A saved link as screens show it: completed from the catalog, with the title and memo of its link project. */
export interface SavedSource extends SourceBookmark {
  /** The link project that holds the memo. */
  projectId?: string;
}

/** What a saved link can learn later about its channel and subject. */
export type SourceBookmarkMeta = Pick<
  SourceBookmark,
  'channelId' | 'channel' | 'channelUrl' | 'categoryId' | 'collectionQuery' | 'description' | 'tags'
>;

/** A video that no import adds again. It outlives the saved link of the same id. */
export interface SourceExclusion {
  id: string;
  title: string;
  /** "imported": the link was saved once, which hides nothing. "manual": the creator doesn't want to see the video. */
  reason: 'imported' | 'manual';
  createdAt: number;
}

/** The stored links and exclusions, each list newest first. */
export interface SourceLibrary {
  bookmarks: SourceBookmark[];
  exclusions: SourceExclusion[];
}

/** The video ids by which lists mark and hide their cards. One id can be in both sets. */
export interface SourceDisplayPolicy {
  saved: ReadonlySet<string>;
  /** The videos that the creator excluded by hand. */
  hidden: ReadonlySet<string>;
}

/** What a copyright check found out about a video. Its report is `assessVideoCopyright(item)`. */
export interface CopyrightCheckEntry {
  item: CatalogVideo;
  /** The words that tell the creator who answered: the server, the phone, the site or the app's own record. */
  sourceLabel: string;
}

export interface FollowedChannel {
  id: string;
  title: string;
  /** The link of the channel's page. */
  url: string;
}

/** A video file that the app keeps under a project. */
export interface OriginalEntry {
  /** The id of the project. */
  id: string;
  title: string;
}

/** Reads the kept originals. Every call sees the projects as they are at that moment. */
export interface OriginalSourceAccess {
  /** Lists every file project, the one that was saved last first. */
  listOriginals(): Promise<OriginalEntry[]>;
  /** Answers nothing when the project is no file project or its file is gone. */
  readOriginal(projectId: string): Promise<Blob | undefined>;
  /** Answers the video of the site that the file is the original of. */
  getSourceYoutubeId(projectId: string): string | undefined;
}
