import type { DBSchema } from 'idb';
import type { Project, ProjectKind } from '../../model/project';
import { onDeviceDatabase, transact } from '../../shared/database';
import { parseJson } from '../../shared/settings';
import { isRecord } from '../../shared/text';
import { render } from '../frame/routes';
import { state } from '../frame/state';

// The list of projects and their source videos, as they are stored.

export const STORAGE_KEY = 'brinvex-mobile-projects-v1';

interface SourceVideos extends DBSchema {
  /** The video of each project of kind "file", as it was picked, under the project's id. */
  videos: { key: string; value: Blob };
}

/** The database of the source videos. */
export const db = onDeviceDatabase<SourceVideos>('brinvex-mobile', 1, database => {
  database.createObjectStore('videos');
});

/** Reads, stores or removes the video of a project. It is done when the transaction has completed. */
export async function videoStore(
  action: 'get' | 'put' | 'delete',
  id: string,
  value?: Blob,
): Promise<Blob | undefined> {
  const mode = action === 'get' ? 'readonly' : 'readwrite';
  return transact(await db(), ['videos'], mode, async transaction => {
    const videos = transaction.objectStore('videos');
    if (action === 'get') return videos.get(id);
    await (value ? videos.put?.(value, id) : videos.delete?.(id));
  });
}

const titles: Partial<Record<ProjectKind, string>> = { sample: '작은 장면, 나의 리듬' };

/** A new project with its defaults. Nothing is saved yet. */
export function newProject(kind: ProjectKind, style = 'kinetic'): Project {
  const now = Date.now();
  return {
    id: crypto.randomUUID(),
    kind,
    title: titles[kind] ?? '새로운 쇼츠',
    caption: '한 장면. 한 문장.\n그걸로 충분해.',
    style,
    ratio: '9:16',
    fit: 'cover',
    start: 0,
    end: 10,
    createdAt: now,
    updatedAt: now,
  };
}

const kinds: readonly unknown[] = ['file', 'sample', 'youtube'] satisfies ProjectKind[];

/** The projects in a stored text, without the entries that are none; nothing for a text that is damaged. */
export function projectsIn(text: string | null): Project[] | undefined {
  const stored = parseJson(text ?? '[]');
  if (stored === undefined) return undefined;
  const entries: unknown[] = Array.isArray(stored) ? stored : [];
  return entries.filter(
    (entry): entry is Project => isRecord(entry) && typeof entry.id === 'string' && kinds.includes(entry.kind),
  );
}

/** The list as it is stored now: another window may have changed it a moment ago. */
export function storedProjects(): Project[] | undefined {
  try {
    return projectsIn(localStorage.getItem(STORAGE_KEY));
  } catch {
    return undefined;
  }
}

function writeProjects(projects: Project[]): void {
  const write = (list: Project[]) => {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(list));
    state.projects = list;
  };
  try {
    write(projects);
  } catch {
    try {
      // The steps of undo can be most of a project, and the work itself goes before them.
      write(projects.map(({ trimHistory, ...project }) => project));
    } catch (cause) {
      throw new Error('기기 저장 공간이 부족하거나 저장 권한이 없어요. 공간을 확보하고 다시 시도해주세요.', { cause });
    }
  }
}

const otherProjects = (id: string) => (storedProjects() ?? state.projects).filter(project => project.id !== id);

/** Saves a copy of the project at the head of the list and brings the page up to date. */
export function saveProject(project: Project): Project {
  const saved = { ...structuredClone(project), updatedAt: Date.now() };
  writeProjects([saved, ...otherProjects(project.id)]);
  render();
  return saved;
}

/** Stores a video and its new project. When either can't be kept, neither is. */
export async function saveProjectWithVideo(project: Project, video: Blob): Promise<Project> {
  try {
    await videoStore('put', project.id, video);
    return saveProject(project);
  } catch (error) {
    await videoStore('delete', project.id).catch(() => undefined);
    throw error;
  }
}

/** Removes a project with its video. */
export async function removeProject(id: string): Promise<void> {
  writeProjects(otherProjects(id));
  await videoStore('delete', id).catch(() => undefined);
}

/** Removes every project and every source video. */
export async function clearProjects(): Promise<void> {
  await transact(await db(), ['videos'], 'readwrite', transaction => transaction.objectStore('videos').clear());
  localStorage.removeItem(STORAGE_KEY);
  state.projects = [];
}
