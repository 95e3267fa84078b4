import type { MusicTools } from '../../audio/music/bgm-actions';
import { youtubeVideoId } from '../../bridge/video-links';
import type { OriginalPicker } from '../../dialogs/original-picker';
import type { EditorSession } from '../../editor/core/context';
import type { EditorPreview } from '../../editor/widgets/zoom-viewer';
import type { BatchStore } from '../../model/batch-maker';
import type { CatalogVideo } from '../../model/catalog-video';
import type { OriginalSourceAccess } from '../../model/sources';
import type { ReceiveVideo } from '../../model/video-hand-over';
import { isAbort } from '../../shared/abort';
import type { Hook } from '../../shared/hooks';
import { partOf } from '../../shared/html';
import { messageOf } from '../../shared/text';
import type { RankCardSettings } from '../model/cards-data';
import type { RankingHistory } from '../model/history-data';
import type { RankingOutput, RankingProject, RankingRow } from '../model/project-data';
import type { RankingPlayer } from '../player/player';

/** What the studio is given by the app around it. */
export interface RankingContext
  extends Pick<OriginalSourceAccess, 'listOriginals' | 'readOriginal'>,
    Pick<BatchStore, 'listBatches' | 'loadBatchSource'> {
  toast(message: string): void;
  /** Reads every stored video of the catalog. */
  allCatalog(): Promise<readonly CatalogVideo[]>;
  /** Reads the saved links, the newest first. */
  savedLinks(): Promise<readonly CatalogVideo[]>;
  /** Takes a finished video to the download step. */
  onOutput: ReceiveVideo;
  /** Hears of every finished video, while the studio stays. */
  onRendered?: ReceiveVideo;
  onWatch(output: RankingOutput): unknown;
  onSavedVideos?(): unknown;
  /** Answers the draft that another screen hands over. It is asked once the store holds every earlier edit. */
  initialProject?(): Promise<RankingProject>;
}

/** A stored draft as the list shows it. */
export interface DraftEntry {
  id: string;
  count: number;
  title: string;
  /** The titles of its scenes, by rank. */
  ranks: string;
  /** The draft's number of scenes, and when it was changed last. */
  line: string;
  updatedAt: number;
}

/** The rank card that is being designed, and what the screen showed before. */
export interface ClockPreview {
  settings: RankCardSettings;
  rowId: string;
  layout: RankCardSettings['clockLayout'];
  tab: 'text' | 'clock';
  image?: ImageData;
  returnTime: number;
  returnKind: Studio['previewKind'];
  returnHeading: string;
  returnTimeLabel: string;
  returnScrub: string;
}

/** The one record of a mounted studio. */
export interface Studio extends MusicTools {
  readonly host: HTMLElement;
  readonly context: RankingContext;
  /** The signal aborts when the studio is disposed. */
  readonly signal: AbortSignal;
  readonly player: RankingPlayer;
  /** The large viewer borrows the preview surface and the live controls while it is open. */
  readonly liveInspector: EditorPreview;
  /** Patches every panel with the state as it is. It draws no picture. */
  paint(): void;

  /** Loads, undo, the fit and most model operations replace the record: find it and its rows anew after every wait. */
  project: RankingProject;
  /** The rank that is being edited. */
  active: number;
  history: RankingHistory;
  /** The last video that was made of this project. */
  output?: RankingOutput;
  /** The stored drafts by their ids. */
  readonly drafts: Map<string, DraftEntry>;
  /** Seconds of the catalog's videos by their ids. */
  catalogDurations: ReadonlyMap<string, number>;

  /** The tail of the chain of saves, which never rejects. */
  persist: Promise<void>;
  /** The token names the save that was queued last, whose pending copies are the stored ones. */
  lastSaveToken?: string;
  saveStatus: string;
  /** The sentence is empty unless the last save failed. */
  saveError: string;
  /** The timer runs while the stored history is older than the stored project. */
  historyTimer?: ReturnType<typeof setTimeout>;
  loadEpoch: number;

  /** The screen is busy while anybody holds its lock. */
  readonly holders: Set<symbol>;
  /** The import or production that the cancel button stops. */
  importController?: AbortController;
  /** Originals are being fetched. */
  importing: boolean;
  /** The sentence of the error line. */
  error: string;
  /** Nothing was pressed since the error, so it also stands where the creator is looking. */
  isErrorFresh: boolean;

  playing: boolean;
  playbackEpoch: number;
  previewKind: 'scene' | 'card';
  /** Seconds of the ranking video at which the preview stands. */
  currentTime: number;
  largeViewMode: 'video' | 'design';
  clockPreview?: ClockPreview;

  sourceViewEpoch: number;
  sourceViewer?: HTMLDialogElement;
  sceneEditor?: EditorSession;
  picker?: OriginalPicker;
}

/** What a press on a hooked button does. The first row that matches acts. */
export interface StudioClick extends Hook {
  run(studio: Studio, value: string, button: HTMLElement): unknown;
}

/** What typing or choosing in a field does. The first row whose selector matches acts. */
export interface StudioField {
  field: string;
  run(studio: Studio, field: HTMLInputElement): unknown;
}

/** A row for the hook `data-rank-action="word"`. */
export function onRankAction(word: string, run: (studio: Studio, button: HTMLElement) => unknown): StudioClick {
  return { attribute: 'data-rank-action', word, run: (studio, _, button) => run(studio, button) };
}

export const isDisposed = (studio: Studio): boolean => studio.signal.aborted;

export const isBusy = (studio: Studio): boolean => studio.holders.size > 0;

/** The studio is still mounted, and on this project. */
export const isOnProject = (studio: Studio, projectId: string): boolean =>
  !isDisposed(studio) && studio.project.id === projectId;

export function activeRow({ project, active }: Studio): RankingRow {
  const row = project.rows.find(({ rank }) => rank === active) ?? project.rows[0];
  if (!row) throw new Error('A ranking has at least one row.');
  return row;
}

export const rowWithId = ({ project }: Studio, id: string): RankingRow | undefined =>
  project.rows.find(row => row.id === id);

/** Seconds of a row's linked video as the catalog knows them; 0 when it doesn't. */
export function catalogSeconds({ catalogDurations }: Studio, row: RankingRow): number {
  return catalogDurations.get(youtubeVideoId(row.youtubeUrl) ?? '') ?? 0;
}

/** Shows a failure in the error line. A stop by the creator is none. */
export function fail(studio: Studio, error: unknown): void {
  if (isAbort(error) || isDisposed(studio)) return;
  if (!messageOf(error, '')) console.error(error);
  studio.error = messageOf(error, '다시 시도해주세요.');
  studio.isErrorFresh = true;
  studio.paint();
}

/** Lets work go on by itself. Its failure goes to the error line. */
export function inBackground(studio: Studio, work: Promise<unknown>): void {
  work.catch(error => fail(studio, error));
}

/** Scrolls a part of the screen into view at once. */
export function bringIntoView({ host }: Studio, selector: string, block: 'start' | 'center'): void {
  partOf(host, selector).scrollIntoView({ block, behavior: 'instant' });
}

/** Leads to the production panel, and there to `control`. */
export function showProduction(studio: Studio, control = 'button:enabled'): void {
  bringIntoView(studio, '.rank-production', 'start');
  studio.host.querySelector<HTMLElement>(`.rank-production ${control}`)?.focus({ preventScroll: true });
}
