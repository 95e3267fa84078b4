/*
 * Bundles the project functions that rooms may use into one object, checked against `RoomHost`.
 */
import type { RoomHost } from '../../shared/room';
import { state } from '../frame/state';
import { newProject } from './new-project';
import { projectsKept, saveProject } from './project-list';
import { removeProject, saveProjectWithVideo } from './projects';
import { videoStore } from './video-store';

/** What the screen rooms may do with the projects. */
export const projectsForRooms = {
  // A function, because each change puts a new array into `state.projects`; a stored reference
  // would go stale.
  projects: () => state.projects,
  newProject,
  saveProject,
  projectsKept,
  saveProjectWithVideo,
  removeProject,
  readVideo: id => videoStore('get', id),
} satisfies Partial<RoomHost>;
