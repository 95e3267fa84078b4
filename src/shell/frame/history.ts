import type { EditorTab, PageTabs, Route } from '../../model/navigation';
import { canLeavePage } from '../../shared/leaving';
import type { NavigateOptions } from '../../shared/room';
import { enterPlace, routeBehind, startPlaces } from './browser-history';
import { topOpenDialog } from './dialog-order';
import { routeInLocation, routeNamed, showPage, updateNavBackVisibility } from './routes';
import { activeSheetChain, closeSheet, sheetElement } from './sheet';
import { type NavSnapshot, state } from './state';

// The way back: through pages, their tabs, and what was open over them.

const MAX_SNAPSHOTS = 40;

/** The pages with tabs, and which of the tabs is theirs. */
const tabOfRoute: Partial<Record<Route, keyof PageTabs>> = {
  saved: 'savedLibraryTab',
  discover: 'findTab',
  projects: 'workTab',
  creator: 'creatorTab',
};

type View = Omit<NavSnapshot, 'scrollY'>;

const currentView = (): View => ({ route: state.route, ...state.tabs });

/** Two snapshots that show the same page on the same tab. */
function isSameNavView(a: View | undefined, b: View | undefined): boolean {
  if (!a || !b || a.route !== b.route) return false;
  const tab = tabOfRoute[a.route];
  return tab === undefined || a[tab] === b[tab];
}

/** The view as it is now, with the sheets that are open over it or were closed in this very turn. */
export function captureNavSnapshot(extra: Partial<NavSnapshot> = {}): NavSnapshot {
  const kept = state.pendingNavSheetChain ?? (sheetElement().open ? activeSheetChain() : []);
  state.pendingNavSheetChain = undefined;
  const { reopenSheetChain: chain = kept, ...rest } = extra;
  const snapshot: NavSnapshot = { ...currentView(), scrollY: window.scrollY, ...rest };
  return chain.length ? { ...snapshot, reopenSheetChain: [...chain] } : snapshot;
}

const hasOverlays = ({ reopenSheetChain, returnBatchId, returnEditorProjectId }: Partial<NavSnapshot>) =>
  Boolean(reopenSheetChain || returnBatchId || returnEditorProjectId);

/** Remembers a view that is being left. The same view twice in a row counts once. */
function pushRouteHistory(snapshot = captureNavSnapshot()): void {
  if (hasOverlays(snapshot) || !isSameNavView(state.routeHistory.at(-1), snapshot)) {
    state.routeHistory = [...state.routeHistory, snapshot].slice(-MAX_SNAPSHOTS);
  }
  updateNavBackVisibility();
}

/**
 * Goes to a view and closes the sheet. The view that is left is remembered once, with its sheets, when the new one is
 * another or when something is to reopen over it.
 */
export function navigate(name: Route, options: NavigateOptions = {}): void {
  const { tabs, returnTo = {}, remount } = options;
  const route = routeNamed(name);
  const isOtherView = !isSameNavView(currentView(), { ...state.tabs, ...tabs, route });
  const endsVisit = route !== state.route || (remount ?? isOtherView);
  if (endsVisit && !canLeavePage(() => navigate(name, options))) return;
  closeSheet();
  if (isOtherView || hasOverlays(returnTo)) pushRouteHistory(captureNavSnapshot(returnTo));
  Object.assign(state.tabs, tabs);
  // A step back that is still under way has been overtaken.
  state.pendingRestoreSnapshot = undefined;
  if (routeInLocation() !== route) {
    state.suppressHistoryPush = true;
    location.hash = route;
    return;
  }
  state.route = route;
  void showPage({ remount: remount ?? isOtherView });
}

/** Shows the view of a snapshot again, without remembering the one that is left. */
export function restoreNavSnapshot(snapshot: NavSnapshot | undefined): boolean {
  if (!snapshot) return false;
  const target = routeNamed(snapshot.route);
  state.suppressHistoryPush = true;
  state.pendingRestoreSnapshot = snapshot;
  if (routeInLocation() === target) showRoute(target);
  else if (routeBehind() === target) history.back();
  else location.hash = target;
  return true;
}

/** Puts the route on the screen and finishes a pending restore: its tabs, its scroll position and what was open over it. */
function showRoute(route: Route): void {
  const { pendingRestoreSnapshot: snapshot } = state;
  const left = currentView();
  state.pendingRestoreSnapshot = undefined;
  state.suppressHistoryPush = false;
  state.route = route;
  if (snapshot) {
    for (const tab of Object.values(tabOfRoute)) Object.assign(state.tabs, { [tab]: snapshot[tab] ?? state.tabs[tab] });
  }
  closeSheet({ discardChain: true });
  void scrollWhenShown(snapshot?.scrollY ?? 0, showPage({ remount: !isSameNavView(left, currentView()) }));
  if (snapshot) void reopenSnapshotOverlays(snapshot);
}

/** A page that is still loading is too short for its scroll position: it gets it again, unless the creator has moved on. */
async function scrollWhenShown(scrollY: number, shown: Promise<void>): Promise<void> {
  const view = currentView();
  await new Promise(requestAnimationFrame);
  window.scrollTo(0, scrollY);
  const reached = window.scrollY;
  await shown;
  if (window.scrollY === reached && isSameNavView(view, currentView())) window.scrollTo(0, scrollY);
}

/** What opens the dialogs that a snapshot can name. Each says itself what goes wrong. */
export interface Reopeners {
  batch?(batchId: string): Promise<unknown>;
  editor?(projectId: string, tab: EditorTab): unknown;
}

let reopeners: Reopeners = {};

async function reopenSnapshotOverlays(snapshot: NavSnapshot): Promise<void> {
  const { reopenSheetChain: chain = [], returnBatchId, returnEditorProjectId, returnEditorTab = 'caption' } = snapshot;
  state.sheetStack = chain.slice(0, -1);
  state.currentSheetEntry = undefined;
  chain.at(-1)?.reopen?.({ keepStack: true, fromBack: true });
  if (returnBatchId) await reopeners.batch?.(returnBatchId).catch(() => undefined);
  if (returnEditorProjectId) reopeners.editor?.(returnEditorProjectId, returnEditorTab);
}

/** An entry that going back would show something for: another view, or something over this one. */
const isStepBack = (snapshot: NavSnapshot) => hasOverlays(snapshot) || !isSameNavView(snapshot, currentView());

/** One step back; false when nothing is left to go back to. */
export function goBack(): boolean {
  const index = state.routeHistory.findLastIndex(isStepBack);
  const home: NavSnapshot | undefined = state.route === 'home' ? undefined : { route: 'home', scrollY: 0 };
  const snapshot = state.routeHistory[index] ?? home;
  if (snapshot && !isSameNavView(snapshot, currentView()) && !canLeavePage(goBack)) return true;
  state.routeHistory = state.routeHistory.slice(0, Math.max(0, index));
  updateNavBackVisibility();
  return restoreNavSnapshot(snapshot);
}

/**
 * Steps back to the view beneath a project's editor, if that editor is what the creator came from, and answers its
 * tab. Opening the editor is left to the caller.
 */
export function stepBackToEditor(projectId: string): EditorTab | undefined {
  const snapshot = state.routeHistory.at(-1);
  if (snapshot?.returnEditorProjectId !== projectId) return undefined;
  state.routeHistory.pop();
  updateNavBackVisibility();
  restoreNavSnapshot({ ...snapshot, returnEditorProjectId: undefined });
  return snapshot.returnEditorTab ?? 'caption';
}

function onFragmentChange(): void {
  const next = routeInLocation();
  const wentBack = enterPlace(state.route);
  const isOwn = state.suppressHistoryPush || next === state.route;
  if (!isOwn && !canLeavePage(() => (wentBack ? history.back() : navigate(next)))) {
    // The browser has gone there already: the page that stays comes after it.
    history.pushState(undefined, '', `#${state.route}`);
    enterPlace(next);
    return;
  }
  // The browser's own back button: what the app remembers of that view comes back with it.
  if (wentBack && !state.pendingRestoreSnapshot) restoreLatest(next);
  if (!state.suppressHistoryPush && next !== state.route) pushRouteHistory();
  showRoute(next);
}

function restoreLatest(route: Route): void {
  const index = state.routeHistory.findLastIndex(snapshot => snapshot.route === route);
  const snapshot = state.routeHistory[index];
  state.suppressHistoryPush = true;
  if (!snapshot) return;
  state.routeHistory = state.routeHistory.slice(0, index);
  state.pendingRestoreSnapshot = snapshot;
  updateNavBackVisibility();
}

/**
 * A dialog and a step within one page have no entry in the browser's history. Its back button takes them back first,
 * where the browser lets a page have a say in it.
 */
function onTraverse(event: NavigateEvent): void {
  const from = window.navigation.currentEntry?.index ?? 0;
  const isBack = event.navigationType === 'traverse' && event.destination.index < from;
  if (!isBack || !event.cancelable || state.pendingRestoreSnapshot) return;
  if (!topOpenDialog() && state.routeHistory.findLast(isStepBack)?.route !== state.route) return;
  event.preventDefault();
  kovimbraBack();
}

export function installHistory(reopen: Reopeners): void {
  reopeners = reopen;
  startPlaces();
  window.addEventListener('hashchange', onFragmentChange);
  window.navigation?.addEventListener('navigate', onTraverse);
}

/** The phone's back button: dismisses the newest dialog, else goes one view back. False leaves the press to the phone. */
export function kovimbraBack(): boolean {
  const dialog = topOpenDialog();
  if (!dialog) return goBack();
  if (dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) dialog.close();
  return true;
}
