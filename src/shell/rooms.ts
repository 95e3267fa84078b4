/*
 * Gives each room a door: the routes and hooks that lead to it, and a `load` that builds it. Most
 * code is imported inside `load`, so it is fetched on first need, while the workflow room is a
 * static import. The rooms get the shell's functions through `host`, some with additions of their
 * own. The doors in `table` are copied into `roomTable` to be found by name; the exported `rooms`
 * also lists the doors that have no name there.
 */
import { applyStaticChromeLocale } from '../account/app-locale';
import { actionHook } from '../shared/hooks';
import type { RoomHost } from '../shared/room';
import { workflowRoom } from '../workflow/room';
import { captureNavSnapshot, navigate, restoreNavSnapshot, stepBackToEditor } from './frame/history';
import { neighbours, roomTable } from './frame/neighbours';
import { addRoom, type RoomDoor, type RoomTable } from './frame/room-loader';
import { render } from './frame/routes';
import { closeSheet, sheet } from './frame/sheet';
import { state } from './frame/state';
import { toast } from './frame/toast';
import { projectsForRooms } from './projects/for-rooms';
import { confirmSheet } from './screens/confirm-sheet';
import { launchEditor } from './screens/editor-launch';
import { importPickedFile } from './screens/import-files';

// The screen rooms, one entry each. They reach one another through `host.neighbours`.

const host: RoomHost = {
  neighbours,
  toast,
  sheet,
  closeSheet,
  confirmSheet,
  // Route and tabs are functions because `host` is built once: a plain value would stay what it
  // was at start.
  route: () => state.route,
  tabs: () => state.tabs,
  navigate,
  render,
  ...projectsForRooms,
  launchEditor,
};

/** Discovery listens to its server from the start; its page and its sheets come when they are first needed. */
const discoveryScreens = addRoom({
  routes: ['discover'],
  hooks: [actionHook('youtube-api-config'), actionHook('saved-interest-search')],
  async load() {
    const screens = await import('../discovery/screens');
    return screens.discoveryScreens({
      ...host,
      // Takes the snapshot at the time of the call and hands back the way to it, so a caller can
      // keep several views apart.
      rememberView() {
        const snapshot = captureNavSnapshot();
        return () => restoreNavSnapshot(snapshot);
      },
    });
  },
});

/** The library reads its lists from the start; its page and its sheets come when they are first needed. */
const libraryScreens = addRoom({
  routes: ['saved'],
  hooks: [
    actionHook('source-exclusions'),
    actionHook('upload-pick-saved'),
    { attribute: 'data-copyright-exclude' },
    { attribute: 'data-copyright-refresh' },
  ],
  async load() {
    // Both loads run side by side, and the screens are built only when the library room is there
    // too. If either fails, this load fails.
    const [screens] = await Promise.all([import('../library/screens'), neighbours.load('library')]);
    return screens.libraryScreens(host);
  },
});

/**
 * The keys are names that other code loads by, as in `neighbours.load('workflow')`, so renaming
 * one means changing those calls. Batch has neither route nor hook in its entry and is loaded by
 * name when the editor asks for it.
 */
const table: RoomTable = {
  discovery: addRoom({
    atStart: true,
    // The room is handed the door of its screens, not the screens, so this import doesn't fetch
    // them.
    load: async () => (await import('../discovery/room')).discoveryRoom(host, discoveryScreens),
  }),
  workflow: addRoom({
    routes: ['home', 'templates', 'template-select', 'shorts-create', 'channel-connect', 'upload'],
    hooks: [
      { attribute: 'data-flow-jump' },
      actionHook('create'),
      actionHook('workflow-open-my-channel-sheet'),
      actionHook('workflow-auto'),
    ],
    atStart: true,
    // Home is what most visits begin with, so its room comes with the shell.
    load: async () => workflowRoom({ ...host, importPickedFile }),
  }),
  library: addRoom({
    hooks: [{ attribute: 'data-home-saved-tab' }, { attribute: 'data-work-tab' }],
    atStart: true,
    load: async () => (await import('../library/room')).libraryRoom(host, libraryScreens),
  }),
  batch: addRoom({ load: async () => (await import('../batch/room')).batchRoom(host) }),
  ranking: addRoom({
    routes: ['ranking-shorts'],
    load: async () => (await import('../ranking/room')).rankingRoom(host),
  }),
  creator: addRoom({
    routes: ['creator'],
    hooks: [actionHook('creator')],
    atStart: true,
    load: async () => (await import('../creator/room')).creatorRoom(host),
  }),
  account: addRoom({
    routes: ['more'],
    hooks: [actionHook('menu'), actionHook('ondevice-ai-config')],
    atStart: true,
    async load() {
      const { accountRoom } = await import('../account/room');
      return accountRoom({
        ...host,
        // The locale lives in the shell's `state`; the account room reads and changes it only
        // through these two functions.
        locale: () => state.appLocale,
        setLocale(id) {
          state.appLocale = id;
          // Comes after the state has changed. Pages are not painted here, as there is no call of
          // `render`.
          applyStaticChromeLocale(document, id);
        },
      });
    },
  }),
};

// Fills the existing object instead of replacing it, so modules that have already imported
// `roomTable` see the rooms.
Object.assign(roomTable, table);

const script = addRoom({
  routes: ['script'],
  async load() {
    const { scriptRoom } = await import('../script/room');
    return scriptRoom({
      ...host,
      stepBackToEditor,
      // The choice is kept outside the room, so it can be made before the room is loaded: the
      // editor sets the same field and then navigates to `script`.
      selectedScriptProject: () => state.selectedScriptProject,
      selectScriptProject(id) {
        state.selectedScriptProject = id;
      },
    });
  },
});

/** The shell's own page comes on use like any other. */
const projects = addRoom({
  routes: ['projects'],
  hooks: [actionHook('clear')],
  async load() {
    const { projectRows, projectsPage } = await import('./screens/projects-page');
    // The key under `pages` has to equal the route above; the test of the rooms compares the two.
    return { pages: { projects: projectsPage }, ...projectRows };
  },
});

export const rooms: readonly RoomDoor[] = [...Object.values(table), discoveryScreens, libraryScreens, script, projects];
