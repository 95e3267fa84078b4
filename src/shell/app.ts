import { isNative } from '../bridge/plugins';
import './frame/tokens.css';
import './frame/frame.css';
import './frame/parts.css';
import './frame/sheet.css';
import './frame/themed-controls.css';
import { applyStaticChromeLocale, readAppLocale } from '../account/app-locale';
import { receiveSharedText } from '../bridge/native-platform';
import { restoreSettings } from '../shared/durable-setting';
import { rememberFolds } from '../shared/folds';
import { hydrateIcons } from '../shared/icons';
import { windowId } from '../shared/this-window';
import { generalRows } from './actions';
import { stampDialogs } from './frame/dialog-order';
import { addRows, installDispatch } from './frame/dispatch';
import { installHistory, kovimbraBack } from './frame/history';
import { neighbours } from './frame/neighbours';
import { networkStatus } from './frame/network-status';
import { startRooms } from './frame/room-loader';
import { installThumbnails, routeInLocation, showPage } from './frame/routes';
import { installSheet } from './frame/sheet';
import { type InstallOffer, state } from './frame/state';
import { toast } from './frame/toast';
import { explainMissingParts, registerOfflineWorker } from './offline/offline';
import { storedProjects } from './projects/project-list';
import { recoverProjects } from './projects/projects';
import { rooms } from './rooms';
import { openProject } from './screens/editor-launch';

declare global {
  interface Window {
    /** Called by the phone's shell on the back button; false when the app has nothing left to go back to. */
    kovimbraBack(): boolean;
  }
}

// While it has no id, a window that is being reloaded counts as closed.
void windowId();

// What the first render reads stands before it; what can wait comes after.
state.appLocale = readAppLocale();
explainMissingParts();
stampDialogs();
state.projects = storedProjects() ?? [];

addRows(generalRows);

installDispatch();
rememberFolds();
installSheet();
installHistory({
  editor: openProject,
  batch: async batchId => (await neighbours.load('batch')).openShortsBatch({ batchId, openResults: true }),
});
installThumbnails();
window.addEventListener('beforeinstallprompt', event => {
  event.preventDefault();
  state.deferredInstall = event as InstallOffer;
});
window.addEventListener('appinstalled', () => {
  state.deferredInstall = undefined;
  toast('홈 화면에 스튜디오를 추가했어요.');
});
window.addEventListener('online', networkStatus);
window.addEventListener('offline', networkStatus);

state.route = routeInLocation();
hydrateIcons();
applyStaticChromeLocale(document, state.appLocale);
void showPage();
networkStatus();

restoreSettings().catch(error => console.warn('The settings stay as the key-value store has them.', error));
recoverProjects().catch(error => console.warn('The projects stay as the key-value store has them.', error));
if (isNative()) receiveSharedText(takeShared).catch(() => toast('공유한 항목을 열 수 없어요.'));
else registerOfflineWorker();
window.kovimbraBack = kovimbraBack;
void afterFirstPage();

async function takeShared(...shared: Parameters<Parameters<typeof receiveSharedText>[0]>): Promise<void> {
  const { receiveShared } = await import('./screens/receive-shared');
  await receiveShared(...shared);
}

/** Fetches what the first page paints without, once that page's own code no longer needs the line. */
async function afterFirstPage(): Promise<void> {
  // From the device the fonts are there before the page is.
  const fonts = navigator.serviceWorker?.controller && loadFonts();
  await Promise.allSettled([rooms.find(({ entry }) => entry.routes?.includes(state.route))?.open()]);
  // A page that is out of sight is painted when it is looked at.
  if (!document.hidden) await new Promise(painted => requestAnimationFrame(() => setTimeout(painted)));
  startRooms(rooms);
  // Nobody presses anything before there is a page.
  import('./frame/second-taps').then(({ dropSecondTaps }) => dropSecondTaps(), console.warn);
  import('./frame/keep-focus').then(({ installFocusKeeper }) => installFocusKeeper(), console.warn);
  // Whoever asks for it first is new here, and waits for nothing.
  import('./screens/guide-sheet').catch(console.warn);
  import('./frame/keyboard-scroll').then(({ installKeyboardScroll }) => installKeyboardScroll(), console.warn);
  // Without them the platform's own pickers serve.
  import('./frame/themed-controls').then(({ installThemedControls }) => installThemedControls(), console.warn);
  await (fonts ?? loadFonts());
  // What lies below the screen is laid out together with the fonts.
  document.getElementById('main')?.classList.remove('opening');
}

/** Without the fonts the page shows the platform's own. */
function loadFonts(): Promise<unknown> {
  return import('../shared/fonts.css').catch(console.warn);
}
