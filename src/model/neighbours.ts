import type { Markup } from '../shared/html';
import type { AccountState, UploadCopyBridge } from './account';
import type { BatchStore, ShortsBatchRequest } from './batch-maker';
import type { CatalogVideo } from './catalog-video';
import type { CreatorChannel, CreatorData, CreatorSeed } from './creator';
import type { ExportMediaRef, SavedVideo, WriteFile } from './export-media';
import type { CaptionPreset } from './look';
import type { EditorTab, PageTabs } from './navigation';
import type { Project } from './project';
import type { RankingStore, RankingUploadProject } from './saved-ranking';
import type {
  CopyrightCheckEntry,
  FollowedChannel,
  OriginalSourceAccess,
  SavedSource,
  SourceBookmarkMeta,
  SourceDisplayPolicy,
  SourceLibrary,
} from './sources';
import type { ClipRecord, OutputProject, ReceiveVideo, WorkflowCallbacks } from './video-hand-over';
import type { WorkflowDraft, WorkflowOutput, WorkflowSource } from './workflow';

// What the screen rooms do for one another, since none may import another. An operation that answers no promise works
// on what its room holds in memory, so a page may call it while it paints. One that fails does so with a sentence.
// A control that merely opens another room's sheet needs nothing here: it carries that room's hook.

/** The services of each room. The script page has none: only the shell leads there. */
export interface RoomServices {
  workflow: WorkflowServices;
  discovery: DiscoveryServices;
  library: LibraryServices;
  batch: BatchServices;
  ranking: RankingServices;
  creator: CreatorServices;
  account: AccountServices;
}

/** The way to another room, whose code comes when it is first asked for. */
export interface Neighbours {
  /** Loads the room where that is still to be done. It fails when the code can't be fetched. */
  load<Name extends keyof RoomServices>(room: Name): Promise<RoomServices[Name]>;
  /** Answers at once, for a page that paints without the room until it is there. */
  ifLoaded<Name extends keyof RoomServices>(room: Name): RoomServices[Name] | undefined;
}

/** The steps: 1 find, 2 saved links, 3 template, 4 making, 6 download. Step 5 leads to 6. */
type FlowStep = 1 | 2 | 3 | 4 | 5 | 6;

/** What the download step is to work on: a finished video, or a link that has none yet. */
export type UploadTarget =
  | { kind: 'video'; file: Blob; name: string; project: OutputProject }
  | { kind: 'link'; link: Pick<SavedSource, 'id' | 'title'> };

/** How the editor opens on the draft's original, and whom it tells of the way back. */
export interface WorkflowEditorOptions {
  initialTab?: EditorTab;
  recommendMode?: boolean;
  /** The creator left the editor by going back. */
  onBackClose?(): void;
  /** A batch panel that came from this editor has closed. */
  onPanelClose?(how: { navigatedAway: boolean }): void;
}

export interface WorkflowServices {
  /** The one record of callbacks for the editor, the batch maker, the ranking studio and the history. */
  callbacks: WorkflowCallbacks;
  /** Answers the draft as it is now; it changes in place. */
  workflowDraft(): Readonly<WorkflowDraft>;
  /** Closes the sheet and goes to a step. */
  goFlowStep(step: FlowStep): void;
  /** Makes a video the draft's source, drops what belonged to another one, and goes to step 4. */
  workflowPickSource(video: CatalogVideo): void;
  /** Goes to step 4 with a saved link, its template and its memo, and connects an original that is kept for it. */
  prepareSavedShorts(videoId: string): Promise<void>;
  /** Finds the kept original of the draft's video, and links the draft to it. It aborts when the draft moves on. */
  linkedWorkflowSource(): Promise<WorkflowSource | undefined>;
  /** Saves the draft's choices into its original and opens the editor on that; without an original it asks for one. */
  openWorkflowEditor(options?: WorkflowEditorOptions): Promise<void>;
  /** Makes a shared video, already kept as this project, the draft's original, and answers whether its editor opened. */
  openSharedVideo(project: Project, file: Blob): Promise<boolean>;
  /** Makes the cards of all templates for a saved link. Their buttons carry `data-source-template-set`. */
  templateChoiceGrid(selectedId: string, scope: 'saved', videoId: string): Markup;
  /** Gives a template to the draft, to its original and to its saved link. */
  applyWorkflowTemplate(templateId: string): Promise<CaptionPreset>;
  /** Gives a template to the short of a video: to the draft that shows it, else to the original that is kept of it. */
  applyTemplateToVideo(videoId: string, templateId: string): Promise<void>;
  /** Gives a channel's design to the draft and its original, and goes to step 4. */
  useCreatorChannel(channel: CreatorChannel): Promise<void>;
  /** Makes a video the current output without leaving the page. For any other file it does and answers nothing. */
  syncWorkflowOutput(file: Blob, name: string, project?: OutputProject): Promise<WorkflowOutput | undefined>;
  /** Goes to the download step with a target, whose texts are written once, unless the creator has typed them before. */
  sendToUpload(target: UploadTarget): Promise<void>;
  /** Tells whether a channel is the creator's own, by its id, its handle or its title. */
  isMyChannelEntry(channel: Partial<FollowedChannel> & { handle?: string }): boolean;
}

/** The catalog itself lies in a lower room, and is imported. */
export interface DiscoveryServices {
  /** Opens the search tab with every filter reset, and starts a search that supersedes a running one. */
  openFreshSearch(): void;
  /** Opens the sheet of the server's address. */
  youtubeApiSheet(): Promise<void>;
  /** Opens the sheet that adds a channel or a keyword, with a text in its box. */
  channelAddSheet(prefill?: string): Promise<void>;
  /** Answers the country of the search in two capitals; empty for all countries. */
  searchCountry(): string;
  /** Reads the catalog and its built-in lists. Until then `knownVideo` and the enrichment know less. */
  loadKnownVideos(): Promise<void>;
  /** Finds a video in the catalog, else in the search results. */
  knownVideo(videoId: string): CatalogVideo | undefined;
  /** Answers the results of the current search. */
  appSearchItems(): readonly CatalogVideo[];
  /** Answers the videos of all followed channels' feeds, each once. */
  followedVideos(): readonly CatalogVideo[];
  /** Answers the record with its gaps filled from the catalog or the search results; the given one isn't changed. */
  enrichRecordWithCatalog<Video extends CatalogVideo>(video: Video): Video;
  /** Merges newer records into the search results and repaints their figures. */
  applyVideoMetadata(videos: readonly CatalogVideo[]): void;
  /** Repaints the copyright report of a video, if its detail sheet is open. */
  repaintCopyrightReport(videoId: string): void;
  /** Finds the followed channel of a video by its id, its feed or its name. */
  findFollowedChannelForRecord(video: CatalogVideo): FollowedChannel | undefined;
  /** Follows the channel of a video and says so; with the option, one that is followed already is opened. */
  followChannelFromVideoRecord(
    video: CatalogVideo,
    options?: { allowNavigateIfFollowed?: boolean },
  ): Promise<FollowedChannel>;
  /** Removes the creator's own channels from the followed ones. */
  purgeOwnFollowedChannels(): void;
  /** Opens the sheet of channels like those of these videos, and settles when its search has ended. */
  openSimilarChannelsSheet(seeds: readonly CatalogVideo[]): Promise<void>;
}

/** Every write waits for `sourceReady` and reloads the lists in memory before it settles. */
export interface LibraryServices {
  /** The promise resolves when the lists have been read, also when that failed. Until then they are empty. */
  sourceReady: Promise<void>;
  /** Answers the saved links, the newest first. */
  savedSources(): readonly SavedSource[];
  /** Answers which videos are saved and which are hidden. */
  sourceDisplay(): SourceDisplayPolicy;
  /** Reads the links and exclusions as they are stored. */
  loadSourceLibrary(): Promise<SourceLibrary>;
  /** Saves a link or takes it back, repaints every save button, and tells the outcome itself: it never fails. */
  toggleSavedSource(video: CatalogVideo, button: HTMLElement): Promise<void>;
  /** Hides a video from the find page; its saved link stays. */
  excludeSource(video: CatalogVideo): Promise<void>;
  /** Stores the template of a saved link, and fails when there is no such link. */
  setSourceTemplate(videoId: string, templateId: string): Promise<void>;
  /** Copies what isn't empty into the saved link of a video, and answers whether anything was written. */
  updateSourceBookmarkMeta(videoId: string, patch: SourceBookmarkMeta): Promise<boolean>;
  /** Finds a video in the search results, the catalog, the saved links, the feeds or the exclusions, in this order. */
  findKnownVideoRecord(idOrLink: string): CatalogVideo | undefined;
  /**
   * Answers all that is known of a source for the rights check: its last copyright check, else its record. The title is
   * for a video without one. The first call has the catalog read, and the page painted anew when it knows more.
   */
  describeSource(videoId: string, title: string): CatalogVideo;
  /** The map holds the last check of each video id, for as long as the app runs. */
  copyrightReportCache: ReadonlyMap<string, CopyrightCheckEntry>;
  /** Checks a video with the best description to be had; it fails only for a text that names no video. */
  fetchCopyrightReport(idOrLink: string, options?: { refresh?: boolean }): Promise<CopyrightCheckEntry>;
  /** Queues checks of the videos that have none yet, while the creator has the check switched on. */
  scheduleAutoCopyrightCheck(idsOrLinks: readonly string[], onResult?: (entry: CopyrightCheckEntry) => void): void;
  /** Opens the saved page, on its links unless a tab is named, and tells of a failure itself. */
  openSavedSources(tab?: PageTabs['savedLibraryTab'], from?: Pick<OutputProject, 'fromBatchId'>): Promise<void>;
  /** Asks for the memo of a shared link, or shows the saved page when the library knows its video. */
  createYoutube(videoId: string, suggestedTitle?: string): Promise<void>;
  /** Shows the finished videos in an element until the signal aborts, and settles when the first cards are drawn. */
  mountSavedVideos(root: HTMLElement, signal: AbortSignal): Promise<void>;
  /** Follows a render of the page that shows the finished videos. It reads no store of videos or jobs. */
  repaintSavedVideos(): void;
  /** Plays a finished video in the viewer, with the ways to edit and to upload it. */
  showSavedVideo(video: SavedVideo): Promise<void>;
  /** Answers the access to the kept originals. */
  originalSourceAccess(): OriginalSourceAccess;
}

export interface BatchServices extends BatchStore {
  /**
   * Opens the one batch panel, which gets the workflow's callbacks and the kept originals by itself. It settles when
   * the panel has started: with `autoCreate` after the production, with `editClipId` once the editor is open.
   */
  openShortsBatch(request: ShortsBatchRequest): Promise<void>;
  /**
   * Saves the file of a clip as its panel would, and answers what is on the device then. For a clip that has been made
   * anew since it does and answers nothing; it fails with the sentence of the save.
   */
  saveStoredClip(record: ClipRecord, write: WriteFile): Promise<ExportMediaRef | undefined>;
  /** Notes the saved file of an output that its clip no longer has: it leads back to the clip all the same. */
  noteClipFile(record: ClipRecord, file: ExportMediaRef): Promise<void>;
}

export interface RankingServices extends RankingStore {
  /** Answers what the upload texts of a saved video are written from, if it is a ranking. */
  rankingUploadProject(video: Pick<SavedVideo, 'id'>): Promise<RankingUploadProject | undefined>;
  /**
   * Opens the studio on the draft behind a saved video, or with `fresh` on a new copy of what was recorded. For a video
   * that is no ranking it does nothing and answers false.
   */
  openSavedRanking(video: Pick<SavedVideo, 'id'>, options?: { fresh?: boolean }): Promise<boolean>;
  /**
   * Saves a finished ranking as its studio would, and answers what is on the device then. For one without a record it does
   * and answers nothing; it fails with the sentence of the save.
   */
  saveStoredRanking(outputId: string, file: Blob, write: WriteFile): Promise<ExportMediaRef | undefined>;
}

export interface CreatorServices {
  /** Reads the stored document afresh, and fails when it is damaged. */
  readCreatorData(): CreatorData;
  /** Tells the posts that were planned with an output of a clip which file it was saved as. */
  linkClipFile(record: ClipRecord, file: ExportMediaRef): Promise<void>;
  /** Closes the sheet and opens the creator page. */
  openCreator(seed?: CreatorSeed): void;
  /** Stores a finished video and opens a new post with it; the workflow's `onCalendar` leads here. */
  creatorOutput: ReceiveVideo;
}

export interface AccountServices {
  /** Answers the state of the sign-in, as a copy. */
  readAccount(): AccountState;
  /** Opens the settings of the language model on the phone. */
  onDeviceModelSheet(): Promise<void>;
  /** The bridge is the one for `uploadCopyWithServer` in a browser; the phone needs none. */
  uploadCopyBridge?: UploadCopyBridge;
}
