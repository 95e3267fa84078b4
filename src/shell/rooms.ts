import { applyStaticChromeLocale } from '../account/app-locale';
import { actionHook } from '../shared/hooks';
import type { RoomHost } from '../shared/room';
import { navigate, stepBackToEditor } from './frame/history';
import { addRoom, createNeighbours, type RoomDoor, type RoomTable } from './frame/room-loader';
import { render } from './frame/routes';
import { closeSheet, sheet } from './frame/sheet';
import { state } from './frame/state';
import { toast } from './frame/toast';
import { launchEditor } from './screens/editor-launch';
import { confirmSheet } from './screens/info-sheets';
import { newProject, removeProject, saveProject, saveProjectWithVideo, videoStore } from './screens/projects';

// The screen rooms, one entry each. They reach one another through `host.neighbours`.

const host: RoomHost = {
  neighbours: createNeighbours(() => table),
  toast,
  sheet,
  closeSheet,
  confirmSheet,
  route: () => state.route,
  tabs: () => state.tabs,
  navigate,
  render,
  projects: () => state.projects,
  newProject,
  saveProject,
  saveProjectWithVideo,
  removeProject,
  readVideo: id => videoStore('get', id),
  launchEditor,
};

const table: RoomTable = {
  account: addRoom({
    routes: ['more'],
    hooks: [actionHook('menu')],
    atStart: true,
    async load() {
      const { accountRoom } = await import('../account/room');
      return accountRoom({
        ...host,
        locale: () => state.appLocale,
        setLocale(id) {
          state.appLocale = id;
          applyStaticChromeLocale(document, id);
        },
      });
    },
  }),
};

const script = addRoom({
  routes: ['script'],
  async load() {
    const { scriptRoom } = await import('../script/room');
    return scriptRoom({
      ...host,
      stepBackToEditor,
      selectedScriptProject: () => state.selectedScriptProject,
      selectScriptProject(id) {
        state.selectedScriptProject = id;
      },
    });
  },
});

export const rooms: readonly RoomDoor[] = [...Object.values(table), script];
