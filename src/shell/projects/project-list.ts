import { ownTemplate } from '../../model/caption-presets';
import type { Project } from '../../model/project';
import { durableList, type Part } from '../../shared/durable-list';
import { forgetAside, isAside, NO_SPACE, setAside } from '../../shared/durable-setting';
import { parseJson, readSettingText, removeSetting } from '../../shared/settings';
import { render } from '../frame/routes';
import { state } from '../frame/state';
import { projectsIn, withProject } from './project-list-data';

// The list of projects, as it is stored. `state.projects` is this window's copy of it.

export const STORAGE_KEY = 'brinvex-mobile-projects-v1';
/** Where earlier releases set aside a list that they couldn't read. */
const OLD_DAMAGED_KEY = `${STORAGE_KEY}:damaged`;

const stored = durableList(STORAGE_KEY);

/** The list as it is stored now: another window may have changed it a moment ago. */
export function storedProjects(): Project[] | undefined {
  try {
    return projectsIn(localStorage.getItem(STORAGE_KEY));
  } catch {
    return undefined;
  }
}

/** The stored text, if it is no list. */
function damagedText(): string | undefined {
  const text = readSettingText(STORAGE_KEY);
  return text && !Array.isArray(parseJson(text)) ? text : undefined;
}

/** Characters from which it is the list that fills the key-value store, which holds about five million. */
const LARGE_LIST = 1_000_000;
const LIST_FULL = '프로젝트 목록이 가득 찼어요. 오래된 프로젝트를 삭제한 뒤 다시 시도해주세요.';

/** What this window wrote last. While the store still holds that, a save needn't read and rewrite the other projects. */
let lastWrite: { list: Project[]; texts: Map<Project, string>; text: string } | undefined;

/** Writes the list with this project at its head, or without the project of that id. */
export function writeProject(id: string, project?: Project): void {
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
    const damaged = !current?.length && damagedText();
    if (damaged) setAside(STORAGE_KEY, damaged).catch(console.warn);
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

/** Settles when the last save or deletion would outlive a crash. Whatever confirms one to the creator waits for this. */
export const projectsKept = (): Promise<void> => stored.kept();

/** Saves a copy of the project at the head of the list and brings the page up to date. */
export function saveProject(project: Project): Project {
  const saved = { ...structuredClone(project), template: ownTemplate(project.style), updatedAt: Date.now() };
  writeProject(project.id, saved);
  try {
    render();
  } catch (error) {
    // The project is saved, whatever becomes of the page.
    console.error(error);
  }
  return saved;
}

/** Removes one project from the list, or all, while `work` is done. When either fails, the list is as before. */
export async function removingFromList(id: string | undefined, work: () => Promise<unknown>): Promise<void> {
  const before = storedProjects() ?? state.projects;
  if (id) writeProject(id);
  else {
    stored.write(undefined);
    state.projects = [];
  }
  try {
    await projectsKept();
    await work();
  } catch (error) {
    const added = (storedProjects() ?? []).filter(project => !before.some(other => other.id === project.id));
    state.projects = [...added, ...before];
    stored.write(JSON.stringify(state.projects));
    render();
    throw error;
  }
}

/**
 * Puts back the saves and deletions that a crash has taken from the list, and everything that was ever copied when the
 * list is damaged.
 */
export async function restoreProjects(): Promise<void> {
  const damaged = damagedText();
  for (const text of [damaged, readSettingText(OLD_DAMAGED_KEY)]) if (text) await setAside(STORAGE_KEY, text);
  removeSetting(OLD_DAMAGED_KEY);
  if (!(await stored.restore({ merge: withLostChanges, everything: Boolean(damaged) }))) return;
  state.projects = storedProjects() ?? state.projects;
  render();
}

/** Whether a damaged list lies aside, which may name projects that this one lacks. */
export const mayLackProjects = (): Promise<boolean> => isAside(STORAGE_KEY);
export const forgetDamagedList = (): Promise<void> => forgetAside(STORAGE_KEY);

function withLostChanges(text: string | undefined, lost: Part[]): string {
  let list = projectsIn(text) ?? [];
  for (const { id, text = '' } of lost) list = withProject(list, id, projectsIn(`[${text}]`)?.[0]);
  return JSON.stringify(list);
}
