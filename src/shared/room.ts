import type { EditorOutput } from '../model/editor-output';
import type { PageTabs, ReturnTarget, Route } from '../model/navigation';
import type { Neighbours, WorkflowEditorOptions } from '../model/neighbours';
import type { Project, ProjectKind } from '../model/project';
import type { RecommendKind, StoredMusicSettings } from '../model/recommendation';
import { isAbort, pause } from './abort';
import { actionHook, type Hook } from './hooks';
import type { Markup } from './html';
import { whileHeld } from './patch';
import { messageOf } from './text';

// Where a screen room and the shell meet. A room's `room.ts` is given the host and answers its pages and rows.

/** What a screen room brings to the app. */
export interface Room<Services = unknown> extends Rows {
  pages?: Partial<Record<Route, Page>>;
  /** What the room does for the others, as `model/neighbours` lists it. */
  services?: Services;
  /** The room's start-up step, run once after the first paint for a room that is loaded then. The app goes on if it fails. */
  start?(): unknown;
}

/** A room, or a part of one, whose code comes when it is first needed. */
export interface LazyRoom<Services = unknown> {
  /** The room, once it has been loaded. */
  room?: Room<Services>;
  /** The room, loaded on first use. A load that failed, with a sentence, is tried again by the next call. */
  open(): Promise<Room<Services>>;
}

/** Loads a room where that is still to be done, and answers its services. */
export async function servicesOf<Services>(lazy: LazyRoom<Services>): Promise<Services> {
  const { services } = await lazy.open();
  if (!services) throw new Error('The room offers no services.');
  return services;
}

/** What the controls of a room do. A failure that a row lets through is shown in a toast. */
export interface Rows {
  clicks?: readonly ClickRow[];
  forms?: readonly FormRow[];
  inputs?: readonly FieldRow[];
  changes?: readonly FieldRow[];
}

/** What a click on a hooked button does. `value` is the hook's argument: an id, a tab, a number. */
export interface ClickRow extends Hook {
  run(value: string, button: HTMLElement): unknown;
}

/** What typing or choosing in a field does. Every row that matches the field is run. */
interface FieldRow<Field extends Element = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement> {
  /** The selector of the field. */
  field: string;
  run(field: Field): unknown;
}

interface FormRow {
  /** The id of the form. */
  form: string;
  run(form: HTMLFormElement, fields: FormData): unknown;
}

/** The dialogs that fill the screen and store their work as it goes. A page beneath one waits. */
export const COVERS = '#editor[open], .batch-panel[open]';

/** Whether the creator is at work in such a dialog. What comes from another app then leaves the page beneath it alone. */
export const isPageCovered = (): boolean => document.querySelector(COVERS) !== null;

type Release = () => void;

/** A page of the app. A visit to it lasts until the route or its tab changes; every render until then patches it. */
export interface Page {
  /** The markup of the page as things stand. What is mounted lies in an element with `data-own`. */
  view(): Markup;
  /** The navigation entry that is marked while the page is shown. */
  nav: string;
  /**
   * Brings the page to life, once a visit, and may answer what undoes that. The signal aborts when the visit ends; a
   * release that comes later is called at once. A failure takes the place of the page, with a button to try again.
   */
  mount?(main: HTMLElement, signal: AbortSignal): Release | undefined | Promise<Release | undefined>;
  /** Follows every later render of the visit, for what the markup can't say. */
  refresh?(main: HTMLElement): void;
  /** Leads to the page in place of a plain `navigate`, when a link or a `data-route` control names it. */
  open?(): void;
}

export interface ToastOptions {
  /** News that nobody asked for lets the notice before it be read. */
  waits?: boolean;
}

/** What the shell does for every room. A room that needs more of it extends this record. */
export interface RoomHost {
  neighbours: Neighbours;
  toast(message: string, options?: ToastOptions): void;

  /** Shows a sheet. Its dialog gets `sheet-replace` or `close` when this content goes. */
  sheet(title: string, content: Markup, options?: SheetOptions): HTMLDialogElement;
  /** Closes the sheet. Unless the chain is discarded, a navigation in the same turn brings it back with a step back. */
  closeSheet(options?: { discardChain?: boolean }): void;
  /** Asks before something is deleted. `confirm` is the hook that does it. */
  confirmSheet(title: string, question: string | Markup, confirm: Markup, label: string, more?: ConfirmOptions): void;

  route(): Route;
  tabs(): Readonly<PageTabs>;
  /** Goes to a view, and remembers the one that is left for the way back. */
  navigate(route: Route, options?: NavigateOptions): void;
  /** Patches the shown page with what has changed. Beneath an open editor or batch panel that waits until it closes. */
  render(): void;

  /** The projects, the one that was saved last first. */
  projects(): readonly Project[];
  newProject(kind: ProjectKind, style?: string): Project;
  /** Stores a copy, renders and answers the copy. Fails with a sentence when the store is full. */
  saveProject(project: Project): Project;
  /** Settles when the last save would outlive a crash, or fails with a sentence. Wait for it before confirming a save. */
  projectsKept(): Promise<void>;
  /** Stores a video and its new project, or neither. Both outlive a crash when it settles. */
  saveProjectWithVideo(project: Project, video: Blob): Promise<Project>;
  /** Fails with a sentence and the code "locked" while an editor has the project open. */
  removeProject(id: string): Promise<void>;
  /** The stored video of a project, if it has one. */
  readVideo(projectId: string): Promise<Blob | undefined>;
  /** Opens the editor, says itself what went wrong, and answers whether it is open. */
  launchEditor(project: Project, opening?: EditorOpening): Promise<boolean>;
}

export interface NavigateOptions {
  /** The tab that the page is to show. */
  tabs?: Partial<PageTabs>;
  /** What reopens over the view that is left, when the creator comes back to it. */
  returnTo?: ReturnTarget;
  /**
   * Whether the page that is shown already begins a new visit; by default it does when its tab changes. True hands
   * something over to a mounted studio, false is for one that has changed its tab itself.
   */
  remount?: boolean;
}

/** The short of a finished file in the editor. */
export interface FinishedShort {
  /** Its project has gone on to something else, and stays as it is. */
  isApart: boolean;
  /** Stores the short as it is edited, with its file. */
  store(edited: Project): Promise<unknown>;
  /** Hears of a file that was saved in the same editor: with a newer one is stored what is edited from then on. */
  follow(saved: EditorOutput): void;
}

/** How a room asks the editor to open. */
interface EditorOpening extends WorkflowEditorOptions, StoredMusicSettings {
  recommendKind?: RecommendKind;
  short?: FinishedShort;
}

export interface ConfirmOptions {
  /** What stays and what goes, under the question. */
  tip?: string | Markup;
  /** The id of an empty error line (`.form-error`) above the buttons; without it there is none. */
  errorId?: string;
}

export interface SheetOptions {
  /** Swaps the content of the open sheet; the sheet under it stays the same. */
  replace?: boolean;
  /** The sheet comes back by a step back, so that the one it replaces is not remembered. */
  fromBack?: boolean;
  /** Opens the sheet over a back stack that has been put in place before. */
  keepStack?: boolean;
  /** Shows this sheet again. A sheet without it can't be stepped back to. */
  reopen?(options?: SheetOptions): unknown;
  /** False keeps the sheet out of the navigation history. */
  navPersist?: boolean;
}

/** A row for the hook `data-action="word"`. */
export function onAction(word: string, run: (button: HTMLElement) => unknown): ClickRow {
  return { ...actionHook(word), run: (_, button) => run(button) };
}

/** A row for a hook that carries an argument, such as `data-delete="…"`. */
export function onHook(
  attribute: Hook['attribute'],
  run: ClickRow['run'],
  options: Pick<Hook, 'allowEmpty'> = {},
): ClickRow {
  return { attribute, run, ...options };
}

export interface FailureOptions extends Pick<RoomHost, 'toast'> {
  /** The sentence for a failure that brings none. */
  failure?: string;
}

/** Runs the work of a control and tells of its failure in a toast. A stop by the creator is no failure. */
export async function tellFailure({ toast, failure }: FailureOptions, work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    if (isAbort(error)) return;
    const sentence = messageOf(error, '');
    if (!sentence) console.error(error);
    toast(sentence || failure || '작업을 마치지 못했어요. 다시 시도해주세요.');
  }
}

interface BusyOptions extends FailureOptions {
  /** What the button reads meanwhile. */
  label?: string;
}

/** Keeps a button disabled while its work is under way, also over a render, and tells of a failure in a toast. */
export function whileBusy(button: HTMLElement, options: BusyOptions, work: () => unknown): Promise<void> {
  return whileHeld(button, () => {
    button.toggleAttribute('disabled', true);
    if (options.label) button.textContent = options.label;
    return tellFailure(options, work);
  });
}

/** Milliseconds in which the second tap of a double tap comes. */
const DOUBLE_TAP_MS = 500;

/** Makes quick work last as long as a double tap, so that its button rests and the work isn't done twice. */
export async function outlastDoubleTap<Result>(work: Promise<Result>): Promise<Result> {
  const [result] = await Promise.all([work, pause(DOUBLE_TAP_MS)]);
  return result;
}

/** Keeps a button from being pressed again while its work is under way, also over a render. It keeps the focus. */
export function whileDisabled<Result>(button: HTMLElement, work: () => Promise<Result>): Promise<Result> {
  return whileHeld(button, () => {
    button.ariaDisabled = 'true';
    return work();
  });
}
