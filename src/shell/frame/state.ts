import { DEFAULT_APP_LOCALE, type LocaleId } from '../../account/app-locale';
import type { PageTabs, ReturnTarget, Route } from '../../model/navigation';
import type { Project } from '../../model/project';
import type { SheetOptions } from '../../shared/room';

/** The one sheet, as the back stack remembers it. */
export interface SheetEntry extends Pick<SheetOptions, 'reopen' | 'navPersist'> {
  /** Two entries with one title are the same sheet. */
  title: string;
}

/** A view that was left, with what it takes to come back to it. */
export interface NavSnapshot extends Partial<PageTabs>, ReturnTarget {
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

interface ShellState {
  route: Route;
  tabs: PageTabs;
  /** The views that were left, the newest last. */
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
  toastTimer?: ReturnType<typeof setTimeout>;

  appLocale: LocaleId;
  deferredInstall?: InstallOffer;

  /** The projects, the one that was saved last first. */
  projects: Project[];
  /** Search text and order of the projects page. */
  search: string;
  sort: 'new' | 'old';
  /** The id of the project whose script the script page shows; any other text stands for the idea note. */
  selectedScriptProject: string;
}

/** The state of the app outside the open editor. Feature rooms never see it: what they need reaches them as arguments. */
export const state: ShellState = {
  route: 'home',
  tabs: { savedLibraryTab: 'links', findTab: 'search', workTab: 'projects', creatorTab: 'calendar' },
  routeHistory: [],
  suppressHistoryPush: false,
  dialogOpenSeq: 0,
  sheetStack: [],
  appLocale: DEFAULT_APP_LOCALE,
  projects: [],
  search: '',
  sort: 'new',
  selectedScriptProject: 'scratch',
};
