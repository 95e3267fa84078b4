import { render, routeInLocation, routeNamed, updateNavBackVisibility } from './routes';
import { activeSheetChain, closeSheet, sheetElement } from './sheet';
import { type NavSnapshot, type Route, state } from './state';

// The way back: through pages, and the sheets over them.

const MAX_SNAPSHOTS = 40;

/** Two snapshots that show the same page in the same way. */
export function isSameNavView(a: NavSnapshot | undefined, b: NavSnapshot | undefined): boolean {
  return a !== undefined && b !== undefined && a.route === b.route;
}

/** The view as it is now, with the sheets that are open over it or were closed in this very turn. */
export function captureNavSnapshot(extra: Partial<NavSnapshot> = {}): NavSnapshot {
  const kept = state.pendingNavSheetChain ?? (sheetElement().open ? activeSheetChain() : []);
  state.pendingNavSheetChain = undefined;
  const { reopenSheetChain: chain = kept, ...rest } = extra;
  const snapshot: NavSnapshot = { route: state.route, scrollY: window.scrollY, ...rest };
  return chain.length ? { ...snapshot, reopenSheetChain: [...chain] } : snapshot;
}

const hasOverlays = (snapshot: NavSnapshot) => snapshot.reopenSheetChain !== undefined;

/** Remembers a view that is being left. The same view twice in a row counts once. */
export function pushRouteHistory(snapshot = captureNavSnapshot()): void {
  if (hasOverlays(snapshot) || !isSameNavView(state.routeHistory.at(-1), snapshot)) {
    state.routeHistory = [...state.routeHistory, snapshot].slice(-MAX_SNAPSHOTS);
  }
  updateNavBackVisibility();
}

/** Goes to a page; a name outside the route table leads home. */
export function go(name: string): void {
  const next = routeNamed(name);
  if (!state.suppressHistoryPush && next !== state.route) pushRouteHistory();
  if (routeInLocation() === next) {
    state.route = next;
    render();
  } else {
    location.hash = next;
  }
}

/** Shows the view of a snapshot again, without remembering the one that is left. */
export function restoreNavSnapshot(snapshot: NavSnapshot | undefined): boolean {
  if (!snapshot) return false;
  const target = routeNamed(snapshot.route);
  state.suppressHistoryPush = true;
  state.pendingRestoreSnapshot = snapshot;
  if (routeInLocation() === target) showRoute(target);
  else if (place.behind === target) history.back();
  else location.hash = target;
  return true;
}

/** Puts the route on the screen and finishes a pending restore: its scroll position and its sheets. */
function showRoute(route: Route): void {
  const { pendingRestoreSnapshot: snapshot } = state;
  state.pendingRestoreSnapshot = undefined;
  state.suppressHistoryPush = false;
  state.route = route;
  closeSheet({ discardChain: true });
  render();
  requestAnimationFrame(() => window.scrollTo(0, snapshot?.scrollY ?? 0));
  if (snapshot) reopenSnapshotOverlays(snapshot);
}

function reopenSnapshotOverlays({ reopenSheetChain: chain = [] }: NavSnapshot): void {
  state.sheetStack = chain.slice(0, -1);
  state.currentSheetEntry = undefined;
  chain.at(-1)?.reopen?.({ keepStack: true, fromBack: true });
}

/** One step back; false when nothing is left to go back to. */
export function goBack(): boolean {
  const current = { route: state.route, scrollY: 0 };
  for (let snapshot = state.routeHistory.pop(); snapshot; snapshot = state.routeHistory.pop()) {
    if (isSameNavView(snapshot, current) && !hasOverlays(snapshot)) continue;
    updateNavBackVisibility();
    return restoreNavSnapshot(snapshot);
  }
  updateNavBackVisibility();
  return state.route !== 'home' && restoreNavSnapshot({ route: 'home', scrollY: 0 });
}

/**
 * Where the browser's own history stands. Every entry of it carries its place, so that a change of the fragment can
 * be told: a new entry has none yet, and a lower depth was reached by going back.
 */
interface Place {
  depth: number;
  /** The route of the entry before. */
  behind?: Route;
}

let place: Place = { depth: 0 };

const readPlace = (): Place | undefined => history.state?.place;

function onFragmentChange(): void {
  const next = routeInLocation();
  const reached = readPlace();
  const wentBack = reached !== undefined && reached.depth < place.depth;
  place = reached ?? { depth: place.depth + 1, behind: state.route };
  if (!reached) history.replaceState({ place }, '');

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
}

/** The browser's back button closes the newest dialog, where the browser lets a page have a say in it. */
function onTraverse(event: NavigateEvent): void {
  const from = window.navigation.currentEntry?.index ?? 0;
  const isBack = event.navigationType === 'traverse' && event.destination.index < from;
  if (!isBack || !event.cancelable || state.pendingRestoreSnapshot || !topOpenDialog()) return;
  event.preventDefault();
  kovimbraBack();
}

export function installHistory(): void {
  history.scrollRestoration = 'manual';
  place = readPlace() ?? place;
  history.replaceState({ place }, '');
  window.addEventListener('hashchange', onFragmentChange);
  window.navigation?.addEventListener('navigate', onTraverse);
}

const stamped = Symbol('dialogs are stamped');

/** Stamps every dialog with the order in which it was opened, whoever opens it. */
export function stampDialogs(): void {
  const dialog = HTMLDialogElement.prototype as HTMLDialogElement & { [stamped]?: true };
  if (dialog[stamped]) return;
  dialog[stamped] = true;
  const showModal = dialog.showModal;
  dialog.showModal = function () {
    state.dialogOpenSeq += 1;
    this.dataset.openSeq = String(state.dialogOpenSeq);
    showModal.call(this);
  };
}

/** The dialog that was opened last; one that isn't modal loses to any that is. */
export function topOpenDialog(): HTMLDialogElement | undefined {
  const order = (dialog: HTMLDialogElement) => Number(dialog.dataset.openSeq ?? 0);
  return [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')].reduce<HTMLDialogElement | undefined>(
    (top, dialog) => (top && order(top) > order(dialog) ? top : dialog),
    undefined,
  );
}

/** The phone's back button: dismisses the newest dialog, else goes one view back. False leaves the press to the phone. */
export function kovimbraBack(): boolean {
  const dialog = topOpenDialog();
  if (!dialog) return goBack();
  if (dialog.dispatchEvent(new Event('cancel', { cancelable: true }))) dialog.close();
  return true;
}
