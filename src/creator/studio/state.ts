import type { BatchSession } from '../../model/batch-job';
import type { BatchStore } from '../../model/batch-maker';
import type { CreatorChannel, CreatorData, CreatorSeed, UploadStatus } from '../../model/creator';
import type { SavedVideo } from '../../model/export-media';
import type { CreatorTab } from '../../model/navigation';
import type { Markup } from '../../shared/html';
import type { Rows } from '../../shared/room';
import type { MediaLink, MediaLoaders } from '../calendar/creator-media';
import type { CreatorStore } from '../calendar/creator-store';
import { localDay, monthOfDay } from '../calendar/days';
import { type Forms, isSame, withoutEmpty } from '../calendar/forms-data';
import { keepForms, windowForms } from '../calendar/window-forms';

/** All that the studio asks of the app. What fails does so with a sentence. */
export interface CreatorStudioContext
  extends Pick<BatchStore, 'listBatches' | 'markClipReview'>,
    Pick<MediaLoaders, 'listExports'> {
  seed?: CreatorSeed;
  /** The signal disposes the studio: its listeners go, and work that ends later changes nothing on the screen. */
  signal: AbortSignal;
  toast(message: string): void;
  playMedia(link: MediaLink): Promise<void>;
  /** Gives a channel's design to the production draft, which leaves the studio. */
  useChannel(channel: CreatorChannel): Promise<void>;
  /** Opens a practice project. */
  sample(): Promise<unknown>;
  /** The app is told after the studio has gone to another tab. */
  onTabChange?(tab: CreatorTab): void;
  saveGuide(): Promise<void>;
  /** Opens a batch clip in the editor, and calls back when the clip has changed and when its panel has closed. */
  editClip(batchId: string, clipId: string, onBatchChange: () => Promise<void>): Promise<void>;
}

/** What one visit remembers. The document isn't part of it: every render and every action reads it afresh. */
export interface StudioState {
  tab: CreatorTab;
  /** The month of the calendar and of the production log, where it may be emptied. */
  month: string;
  selectedDay: string;
  /** The id of the channel that the calendar is limited to; empty for all. */
  channelFilter: string;
  uploadFilter: UploadStatus | 'all';
  /** The ids of the records in the three forms; empty for a new one. */
  editPost: string;
  editChannel: string;
  editMetric: string;
  batches: BatchSession[];
  /** The saved videos that are loaded so far. */
  exports: SavedVideo[];
  moreExports: boolean;
  nextOffset: number;
  /** What the forms hold that isn't saved. Change it with `changeForms`. */
  forms: Forms;
  /** The last failure of playback, by the id of its post. */
  mediaIssues: Map<string, string>;
  /** The review marks that are still being written, by their box. They show as the creator has set them. */
  pendingMarks: Map<string, { checked: boolean }>;
}

/** A mounted studio, as its subjects see it. */
export interface Studio {
  readonly element: HTMLElement;
  readonly context: CreatorStudioContext;
  readonly store: CreatorStore;
  readonly state: StudioState;
  /** Paints a tab, by default the shown one. When that fails, the screen and the history stay as they were. */
  render(tab?: CreatorTab): void;
  /** Reads the batch jobs and the first page of saved videos, and renders. Of two that overlap the later counts. */
  refresh(): Promise<void>;
  /** Takes a job that has just been written in place of the one that was read. */
  putBatch(batch: BatchSession): void;
  /** Renders a change of the document, and confirms it once it would outlive a crash. */
  showSaved(notice?: string): Promise<void>;
}

export type View = (state: StudioState, data: CreatorData) => Markup;

/** What the controls of one subject do. */
export type SubjectRows = (studio: Studio) => Rows;

export const EXPORTS_PER_PAGE = 20;

export function initialState(seed: CreatorSeed | undefined): StudioState {
  const day = seed?.day ?? localDay();
  return {
    tab: seed?.tab ?? 'calendar',
    month: monthOfDay(day),
    selectedDay: day,
    channelFilter: '',
    uploadFilter: seed?.uploadFilter ?? 'all',
    editPost: seed?.editPost ?? '',
    editChannel: '',
    editMetric: '',
    batches: [],
    exports: [],
    moreExports: false,
    nextOffset: 0,
    forms: windowForms(),
    mediaIssues: new Map(),
    pendingMarks: new Map(),
  };
}

/** Chooses a day. Forms that hold nothing go along. */
export function goToDay(state: StudioState, day: string): void {
  state.selectedDay = day;
  state.month = monthOfDay(day);
  changeForms(state, withoutEmpty);
}

/** Changes the forms of this window and keeps them. Where they can't be kept, they last as long as the visit. */
export function changeForms(state: StudioState, change: (forms: Forms) => Forms): void {
  const before = state.forms;
  state.forms = change(before);
  if (!isSame(state.forms, before)) keepForms(state.forms);
}
