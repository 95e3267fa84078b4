import { DEFAULT_APP_LOCALE, type LocaleId } from '../../account/app-locale';
import type { Project } from '../../model/project';

/** The pages that exist. A name that is none of them leads home. */
export type Route = 'home' | 'projects' | 'more';

/** The one sheet, as the back stack remembers it. */
export interface SheetEntry {
  /** Two entries with one title are the same sheet. */
  title: string;
  /** Shows this sheet again. A sheet without it can't be stepped back to. */
  reopen?: (options?: SheetOptions) => unknown;
  /** False keeps the sheet out of the navigation history. */
  navPersist: boolean;
}

export interface SheetOptions {
  /** Swaps the content of the open sheet; the sheet under it stays the same. */
  replace?: boolean;
  /** The sheet comes back by a step back, so that the one it replaces is not remembered. */
  fromBack?: boolean;
  /** Opens the sheet over a back stack that has been put in place before. */
  keepStack?: boolean;
  reopen?: SheetEntry['reopen'];
  navPersist?: boolean;
}

/** A view that was left, with what it takes to come back to it. */
export interface NavSnapshot {
  route: Route;
  scrollY: number;
  /** The sheets that were open over the view, the shown one last. */
  reopenSheetChain?: SheetEntry[];
}

/** The browser's offer to install the app, kept until the user asks for it. */
export interface InstallOffer extends Event {
  prompt(): Promise<unknown>;
  userChoice: Promise<unknown>;
}

export interface ShellState {
  route: Route;
  /** Newest last. */
  routeHistory: NavSnapshot[];
  /** The coming route change pushes no snapshot. */
  suppressHistoryPush: boolean;
  /** The view that the coming route change brings back. */
  pendingRestoreSnapshot?: NavSnapshot;
  /** Counts the modal openings of all dialogs, so that the newest can be told. */
  dialogOpenSeq: number;

  /** Sheets under the shown one, oldest first. */
  sheetStack: SheetEntry[];
  currentSheetEntry?: SheetEntry;
  /** Sheets that were just closed, kept for a route change in the same turn. */
  pendingNavSheetChain?: SheetEntry[];
  menuSheetOpen: boolean;
  toastTimer?: ReturnType<typeof setTimeout>;

  /** Number of the current render. Whatever an older one started gives up. */
  scriptRender: number;
  appLocale: LocaleId;
  deferredInstall?: InstallOffer;

  /** Most recently saved first. */
  projects: Project[];
  /** Search text and order of the projects page. */
  search: string;
  sort: 'new' | 'old';
}

/** The state of the app outside the open editor. Feature rooms never see it: what they need reaches them as arguments. */
export const state: ShellState = {
  route: 'home',
  routeHistory: [],
  suppressHistoryPush: false,
  dialogOpenSeq: 0,
  sheetStack: [],
  menuSheetOpen: false,
  scriptRender: 0,
  appLocale: DEFAULT_APP_LOCALE,
  projects: [],
  search: '',
  sort: 'new',
};
