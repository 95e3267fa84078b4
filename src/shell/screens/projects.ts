import type { DBSchema } from 'idb';
import { applyNewProjectChannel, type CreatorChannel } from '../../model/creator';
import type { Project, ProjectKind } from '../../model/project';
import { onDeviceDatabase, transact } from '../../shared/database';
import { durableList, type Part } from '../../shared/durable-list';
import { NO_SPACE } from '../../shared/durable-setting';
import { parseJson, readSettingText } from '../../shared/settings';
import { isRecord } from '../../shared/text';
import { claim } from '../../shared/window-lock';
import { forgetProject, workflowDraft } from '../../workflow/core/draft';
import { neighbours } from '../frame/neighbours';
import { render } from '../frame/routes';
import { state } from '../frame/state';

// The list of projects and their source videos, as they are stored.

export const STORAGE_KEY = 'brinvex-mobile-projects-v1';
/** Where a list that can't be read is set aside, so that no save overwrites what is left of it. */
export const DAMAGED_KEY = `${STORAGE_KEY}:damaged`;

const stored = durableList(STORAGE_KEY);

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

/** A new project with its defaults, in the look of the draft's channel. Nothing is saved yet. */
export function newProject(kind: ProjectKind, style?: string): Project {
  const now = Date.now();
  const project: Project = {
    id: crypto.randomUUID(),
    kind,
    title: titles[kind] ?? '새로운 쇼츠',
    caption: '한 장면. 한 문장.\n그걸로 충분해.',
    style: style ?? 'kinetic',
    ratio: '9:16',
    fit: 'cover',
    start: 0,
    end: 10,
    createdAt: now,
    updatedAt: now,
  };
  return applyNewProjectChannel(project, draftChannel(), style);
}

/** The channel whose design the draft asks for, while it is in use and its store can be read. */
function draftChannel(): CreatorChannel | undefined {
  const { creatorChannelId } = workflowDraft();
  if (!creatorChannelId) return undefined;
  try {
    const channels = neighbours.ifLoaded('creator')?.readCreatorData().channels;
    return channels?.find(({ id, archivedAt }) => id === creatorChannelId && !archivedAt);
  } catch {
    return undefined;
  }
}

const kinds: readonly unknown[] = ['file', 'sample', 'youtube'] satisfies ProjectKind[];

/** The projects in a stored text, without the entries that are none; nothing for a text that is damaged. */
export function projectsIn(text: string | null | undefined): Project[] | undefined {
  const parsed = parseJson(text ?? '[]');
  if (parsed === undefined) return undefined;
  const entries: unknown[] = Array.isArray(parsed) ? parsed : [];
  return entries
    .filter((entry): entry is Project => isRecord(entry) && typeof entry.id === 'string' && kinds.includes(entry.kind))
    .map(completed);
}

const isTime = (value: unknown) => typeof value === 'number' && !Number.isNaN(new Date(value).getTime());

/** The record with what cards and editor rely on: a title to search, a date to show, a range and a look. */
function completed(project: Project): Project {
  const { title, updatedAt, createdAt, caption = '', style = 'kinetic', ratio = '9:16', fit = 'cover' } = project;
  const { start = 0, end = 10 } = project;
  return {
    ...project,
    ...{ caption, style, ratio, fit, start, end },
    title: typeof title === 'string' ? title : '제목 없는 쇼츠',
    updatedAt: [updatedAt, createdAt].find(isTime) ?? 0,
  };
}

/** The list as it is stored now: another window may have changed it a moment ago. */
export function storedProjects(): Project[] | undefined {
  try {
    return projectsIn(localStorage.getItem(STORAGE_KEY));
  } catch {
    return undefined;
  }
}

/** Moves a stored text that is no list out of the way, and answers whether there was one. */
function setDamageAside(): boolean {
  const text = localStorage.getItem(STORAGE_KEY);
  if (!text || Array.isArray(parseJson(text))) return false;
  // The store may have no room for the text twice.
  localStorage.removeItem(STORAGE_KEY);
  try {
    localStorage.setItem(DAMAGED_KEY, [readSettingText(DAMAGED_KEY), text].filter(Boolean).join('\n'));
  } catch (error) {
    localStorage.setItem(STORAGE_KEY, text);
    throw error;
  }
  return true;
}

/** Characters from which it is the list that fills the key-value store, which holds about five million. */
const LARGE_LIST = 1_000_000;
const LIST_FULL = '프로젝트 목록이 가득 찼어요. 오래된 프로젝트를 삭제한 뒤 다시 시도해주세요.';

/** What this window wrote last. While the store still holds that, a save needn't read and rewrite the other projects. */
let lastWrite: { list: Project[]; texts: Map<Project, string>; text: string } | undefined;

/** Writes the list with this project at its head, or without the project of that id. */
function writeProject(id: string, project?: Project): void {
  const isKnown = lastWrite?.list === state.projects && lastWrite.text === readSettingText(STORAGE_KEY);
  const known = isKnown ? lastWrite?.texts : undefined;
  const write = (list: Project[]) => {
    const texts = new Map(list.map(entry => [entry, known?.get(entry) ?? JSON.stringify(entry)]));
    const text = `[${[...texts.values()].join(',')}]`;
    stored.write(text, { id, text: project && list[0] && texts.get(list[0]) });
    state.projects = list;
    lastWrite = { list, texts, text };
  };
  try {
    const current = known ? [...known.keys()] : storedProjects();
    if (!current?.length) setDamageAside();
    const list = withProject(current ?? state.projects, id, project);
    try {
      write(list);
    } catch {
      // The steps of undo can be most of a project, and the work itself goes before them.
      write(list.map(({ trimHistory, ...rest }) => rest));
    }
  } catch (cause) {
    const isFull = cause instanceof Error && cause.name === 'QuotaExceededError';
    const isLarge = (readSettingText(STORAGE_KEY)?.length ?? 0) > LARGE_LIST;
    throw new Error(isFull && isLarge ? LIST_FULL : NO_SPACE, { cause });
  }
}

function withProject(list: Project[], id: string, project: Project | undefined): Project[] {
  const others = list.filter(other => other.id !== id);
  return project ? [project, ...others] : others;
}

/** Settles when the last save or deletion would outlive a crash. Whatever confirms one to the creator waits for this. */
export function projectsKept(): Promise<void> {
  return stored.kept();
}

/** Saves a copy of the project at the head of the list and brings the page up to date. */
export function saveProject(project: Project): Project {
  const saved = { ...structuredClone(project), updatedAt: Date.now() };
  writeProject(project.id, saved);
  try {
    render();
  } catch (error) {
    // The project is saved, whatever becomes of the page.
    console.error(error);
  }
  return saved;
}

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

/** Stores a video and its new project, so that both outlive a crash. When either can't be kept, neither is. */
export function saveProjectWithVideo(project: Project, video: Blob): Promise<Project> {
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
        writeProject(project.id);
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
    writeProject(id);
    forgetProject(id);
    await projectsKept();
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

/** Removes every project with its video and its finished files. It is refused while an editor has one of them open. */
export function clearProjects(): Promise<void> {
  const ids = new Set((storedProjects() ?? state.projects).map(({ id }) => id));
  return whileClosed([...ids], async () => {
    // The list goes first: a crash in between leaves videos, which the next start removes, and no cards without one.
    stored.write(undefined);
    localStorage.removeItem(DAMAGED_KEY);
    state.projects = [];
    await projectsKept();
    await removeOutputs();
    await transact(await db(), ['videos'], 'readwrite', transaction => transaction.objectStore('videos').clear());
  });
}

/** Mends what a crash has left: saves and deletions that the list has lost come back, and videos without a project go. */
export async function recoverProjects(): Promise<void> {
  await restoreList(!state.projects.length && setDamageAside());
  // What was set aside may name any of the videos.
  if (readSettingText(DAMAGED_KEY)) return;
  const isOwned = (id: string) => !storedProjects() || readSettingText(STORAGE_KEY)?.includes(id);
  const known = new Set(state.projects.map(({ id }) => id));
  for (const id of await (await db()).getAllKeys('videos')) {
    if (known.has(id)) continue;
    await whileClosed([id], async () => {
      // Another window's save shows in the database before it shows in this window's list.
      await restoreList();
      if (!isOwned(id)) await removeFiles(id);
    }).catch(() => undefined);
  }
}

async function restoreList(everything = false): Promise<void> {
  if (!(await stored.restore({ merge: withLostChanges, everything }))) return;
  state.projects = storedProjects() ?? state.projects;
  render();
}

function withLostChanges(text: string | undefined, lost: Part[]): string {
  let list = projectsIn(text) ?? [];
  for (const { id, text = '' } of lost) list = withProject(list, id, projectsIn(`[${text}]`)?.[0]);
  return JSON.stringify(list);
}
