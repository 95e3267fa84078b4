import { MAX_SOURCE_SECONDS } from '../../bridge/media-limits';
import type { Project } from '../../model/project';
import { setAside } from '../../shared/durable-setting';
import { readSettingText } from '../../shared/settings';
import { claim } from '../../shared/window-lock';
import { forgetProject } from '../../workflow/core/draft';
import { render } from '../frame/routes';
import { state } from '../frame/state';
import {
  changeProjects,
  forgetDamagedList,
  mayHaveProject,
  projectsKept,
  restoreProjects,
  STORAGE_KEY,
  saveProject,
  whileDeleting,
} from './project-list';
import { db, removeVideos, videoStore } from './video-store';

// A project together with its source video and its finished files: all of it is kept, or nothing.

/** Does the work while no editor, in any window, has one of these projects open. Fails with a sentence when one has. */
async function whileClosed<Result>(ids: string[], work: () => Promise<Result>): Promise<Result> {
  const done = new AbortController();
  try {
    await Promise.all(ids.map(id => claim(`editor-${id}`, { signal: done.signal })));
    return await work();
  } finally {
    done.abort();
  }
}

/** Fails with a sentence when no short can be made from a video. */
async function checkVideo(video: Blob): Promise<void> {
  const { playableSeconds } = await import('../../render/recording/source-player');
  const seconds = (await playableSeconds(video)) ?? 0;
  if (seconds > MAX_SOURCE_SECONDS) throw new Error('6시간 이하의 영상을 선택해주세요.');
}

/** Stores a video and its new project, so that both outlive a crash. When either can't be kept, neither is. */
export async function saveProjectWithVideo(project: Project, video: Blob): Promise<Project> {
  await checkVideo(video);
  // The lock tells a window that starts meanwhile that this video is about to get its project.
  return whileClosed([project.id], async () => {
    let saved: Project | undefined;
    try {
      await videoStore('put', project.id, video);
      saved = saveProject(project);
      await projectsKept();
      return saved;
    } catch (error) {
      if (saved) {
        changeProjects([{ id: project.id }]);
        render();
      }
      await videoStore('delete', project.id).catch(() => undefined);
      throw error;
    }
  });
}

/** Removes a project with its video and its finished files. It is refused while an editor has the project open. */
export function removeProject(id: string): Promise<void> {
  return whileClosed([id], async () => {
    await whileDeleting([id], async () => forgetProject(id));
    // What stays behind goes at the next start.
    await removeFiles(id).catch(() => undefined);
  });
}

async function removeFiles(id: string): Promise<void> {
  await removeOutputs(id);
  await videoStore('delete', id);
}

async function removeOutputs(id?: string): Promise<void> {
  try {
    const { removeProjectOutputs } = await import('../../editor/export/outputs');
    await removeProjectOutputs(id);
  } catch (error) {
    console.warn('Finished files stay without their project.', error);
  }
}

/**
 * Removes every project that this window knows, with its video and its finished files, and the videos that have none. It is
 * refused while an editor has one of them open.
 */
export function clearProjects(): Promise<void> {
  const ids = state.projects.map(({ id }) => id);
  return whileClosed(ids, async () => {
    await whileDeleting(ids, () => removeVideos(ids));
    for (const id of ids) forgetProject(id);
    await forgetDamagedList();
    await removeStrayVideos();
    await removeOutputs();
  });
}

/** Mends what a crash has left: saves and deletions that the list has lost come back, and videos without a project go. */
export async function recoverProjects(): Promise<void> {
  const isListLost = readSettingText(STORAGE_KEY) === undefined;
  await restoreProjects();
  // Early releases saved projects in the list alone: these may be their videos.
  if (isListLost && (await strayVideos()).length) await setAside(STORAGE_KEY, '');
  await removeStrayVideos();
}

/** The videos of which this window knows no project. */
async function strayVideos(): Promise<string[]> {
  const known = new Set(state.projects.map(({ id }) => id));
  return (await (await db()).getAllKeys('videos')).filter(id => !known.has(id));
}

/** Removes the videos whose project was deleted or was never saved. */
async function removeStrayVideos(): Promise<void> {
  for (const id of await strayVideos()) {
    // A window that is storing the video has the lock, and lets it go when the project is saved.
    const remove = async () => (await mayHaveProject(id)) || removeFiles(id);
    await whileClosed([id], remove).catch(() => undefined);
  }
}
