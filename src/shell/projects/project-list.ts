import type { Project } from '../../model/project';
import { ownTemplate } from '../../model/templates';
import { durableRecords, type RecordChange, type StoredRecord } from '../../shared/durable-records';
import { forgetAside, isAside, NO_SPACE, setAside } from '../../shared/durable-setting';
import { parseJson, readSettingText, removeSetting } from '../../shared/settings';
import { followOriginal, workflowDraft } from '../../workflow/core/draft';
import { render } from '../frame/routes';
import { state } from '../frame/state';
import { type ProjectChange, projectsIn, withChanges } from './project-list-data';

// Each project is a record of its own in the object database, and what stands there is so. `state.projects` is what this
// window knows of it. The list in the key-value store is made from that, for the first page of the next start. Any window
// writes it, also one that hasn't heard of the latest changes yet: a project that it lacks isn't gone.

export const STORAGE_KEY = 'brinvex-mobile-projects-v1';
/** Where earlier releases set aside a list that they couldn't read. */
const OLD_DAMAGED_KEY = `${STORAGE_KEY}:damaged`;

const records = durableRecords(STORAGE_KEY);

/** What this window has changed and the records don't have yet, by the id of the project. */
const unsaved = new Map<string, RecordChange>();

/** The list as any window has stored it. */
export function storedProjects(): Project[] | undefined {
  try {
    return projectsIn(localStorage.getItem(STORAGE_KEY));
  } catch {
    return undefined;
  }
}

/** Makes each project's text once, because every save writes those of all others again. */
function onceFor(textOf: (project: Project) => string): (project: Project) => string {
  const texts = new WeakMap<Project, string>();
  return project => {
    const text = texts.get(project) ?? textOf(project);
    texts.set(project, text);
    return text;
  };
}

const wholeText = onceFor(project => JSON.stringify(project));
const textWithoutSteps = onceFor(({ trimHistory, ...rest }) => JSON.stringify(rest));
let textInList = wholeText;

const listText = () => `[${state.projects.map(textInList).join(',')}]`;

function writeList(): void {
  try {
    localStorage.setItem(STORAGE_KEY, listText());
  } catch {
    // The steps of undo can be most of a project. Its record keeps them.
    textInList = textWithoutSteps;
    localStorage.setItem(STORAGE_KEY, listText());
  }
}

/** Characters from which it is the list that fills the key-value store, which holds about five million. */
const LARGE_LIST = 1_000_000;
const LIST_FULL = '프로젝트 목록이 가득 찼어요. 오래된 프로젝트를 삭제한 뒤 다시 시도해주세요.';

/** Saves or deletes projects: at once in this window, and for good when `projectsKept` settles. */
export function changeProjects(changes: ProjectChange[]): void {
  const before = state.projects;
  const texts = changes.map(({ id, project }) => ({ id, text: project && wholeText(project) }));
  const isKnown = ({ id }: RecordChange) => before.some(project => project.id === id);
  // A closing page may be gone before a long list is written. Only a new project waits for that: when it is refused, its
  // video goes too. A refused edit may stay in its record.
  if (document.hidden) texts.filter(isKnown).forEach(records.storeInPassing);
  state.projects = withChanges(before, changes);
  try {
    writeList();
  } catch (cause) {
    // A deletion needs no room, and makes some.
    if (changes.some(({ project }) => project)) {
      state.projects = before;
      const isFull = cause instanceof Error && cause.name === 'QuotaExceededError';
      const isLarge = (readSettingText(STORAGE_KEY)?.length ?? 0) > LARGE_LIST;
      throw new Error(isFull && isLarge ? LIST_FULL : NO_SPACE, { cause });
    }
  }
  for (const change of texts) {
    unsaved.set(change.id, change);
    if (document.hidden && !isKnown(change)) records.storeInPassing(change);
  }
  void exchange();
}

/** The latest exchange with the records. Each waits for the one before. */
let exchanging = Promise.resolve();

/** The stored list hasn't been brought together with the records yet. The first exchange that succeeds does it. */
let isStarting = false;

/** Stores what this window has changed, and takes over what others have. */
function exchange(): Promise<void> {
  exchanging = exchanging.catch(() => undefined).then(exchangeInTurn);
  // Only a caller that waits has somebody to tell.
  exchanging.catch(() => undefined);
  return exchanging;
}

/** Settles when the last save or deletion would outlive a crash. Whatever confirms one to the creator waits for this. */
export const projectsKept = (): Promise<void> => exchanging;

const isDeletion = ({ text }: RecordChange) => text === undefined;

async function exchangeInTurn(): Promise<void> {
  // Deletions go first: they make the room that a save may lack, and mustn't fail with it.
  if ([...unsaved.values()].some(isDeletion)) await exchangeNow(isDeletion);
  await exchangeNow(() => true);
}

async function exchangeNow(isDue: (change: RecordChange) => boolean): Promise<void> {
  const isFirst = isStarting;
  const hasWritten = unsaved.size > 0;
  let before = state.projects;
  let heard: ProjectChange[] = [];
  let own: RecordChange[] = [];
  const answer = (news: StoredRecord[]) => {
    const changes = news.filter(({ id }) => id).map(({ id, text }) => ({ id, project: projectInRecord(text) }));
    if (isFirst) takeAlong(news, changes);
    for (const { id, text } of news) {
      // Whoever deletes a project doesn't expect it back, and its video is gone.
      if (!text && unsaved.get(id)?.text) unsaved.delete(id);
    }
    for (const { id, project } of changes) {
      // A save that was refused until now may be older than theirs.
      const own = unsaved.get(id)?.text && state.projects.find(entry => entry.id === id);
      if (own && project && own.updatedAt < project.updatedAt) unsaved.delete(id);
    }
    heard = changes.filter(({ id }) => !unsaved.has(id));
    before = state.projects;
    state.projects = withChanges(before, heard);
    own = [...unsaved.values()].filter(isDue);
    return own;
  };
  await records.exchange(answer, { everything: isFirst });
  if (isFirst) isStarting = false;
  for (const change of own) if (unsaved.get(change.id) === change) unsaved.delete(change.id);

  if ((isFirst || hasWritten) && heard.length) {
    const deleted = [...heard.filter(({ project }) => !project), ...own.filter(isDeletion)];
    completeList(deleted.map(({ id }) => id));
  }
  const isOriginal = ({ id }: { id: string }) => id === workflowDraft().projectId;
  const original = heard.find(isOriginal);
  if (original && !isFirst) followOriginal(original.project, before.find(isOriginal));
  if (heard.length) paint();
}

const projectInRecord = (text: string | undefined) => projectsIn(text && `[${text}]`)?.[0];

/**
 * Writes the list again where it lacks what this window knows. One that has all of that may have more, which another window
 * has saved since.
 */
function completeList(deleted: readonly string[]): void {
  const listed = new Map(storedProjects()?.map(({ id, updatedAt }) => [id, updatedAt]));
  const isListed = ({ id, updatedAt }: Project) => (listed.get(id) ?? -1) >= updatedAt;
  if (state.projects.every(isListed) && !deleted.some(id => listed.has(id))) return;
  try {
    writeList();
  } catch (error) {
    console.warn('The next start shows the projects a moment later.', error);
  }
}

/**
 * Makes records of what only the list has: the projects of an earlier release, and what was saved last by a page that was
 * gone before the record was stored.
 */
function takeAlong(news: StoredRecord[], changes: ProjectChange[]): void {
  // Earlier releases also stored the list as a whole, under no id, and dropped the records that they had until then.
  const whole = news.find(({ id }) => !id);
  const later = whole ? state.projects.filter(({ updatedAt }) => updatedAt > whole.stamp) : state.projects;
  const earlier = projectsIn(whole?.text) ?? [];
  state.projects = withChanges(
    earlier,
    later.map(project => ({ id: project.id, project })),
  );
  const recorded = new Map(changes.map(({ id, project }) => [id, project]));
  for (const project of state.projects) {
    const { id, updatedAt } = project;
    const record = recorded.get(id);
    if (record ? record.updatedAt < updatedAt : !recorded.has(id)) unsaved.set(id, { id, text: wholeText(project) });
  }
}

/** Saves a copy of the project at the head of the list and brings the page up to date. */
export function saveProject(project: Project): Project {
  const before = state.projects.find(({ id }) => id === project.id)?.updatedAt ?? 0;
  // A clock that was set back makes no save older than the one before.
  const updatedAt = Math.max(Date.now(), before + 1);
  const saved = { ...structuredClone(project), template: ownTemplate(project.style), updatedAt };
  changeProjects([{ id: project.id, project: saved }]);
  paint();
  return saved;
}

/** Brings the page up to date. A project is saved, whatever becomes of the page. */
function paint(): void {
  try {
    render();
  } catch (error) {
    console.error(error);
  }
}

/** Deletes projects while `work` is done. When either fails, they are there as before. */
export async function whileDeleting(ids: string[], work: () => Promise<unknown>): Promise<void> {
  const deleted = state.projects.filter(({ id }) => ids.includes(id));
  changeProjects(ids.map(id => ({ id })));
  try {
    await projectsKept().catch(error => {
      // A save that finds no room keeps no deletion from making some.
      if (ids.some(id => unsaved.has(id))) throw error;
    });
    await work();
  } catch (error) {
    changeProjects(deleted.map(project => ({ id: project.id, project })));
    render();
    throw error;
  }
}

/** Begins to follow the records, and brings this window's list and theirs together. */
export async function restoreProjects(): Promise<void> {
  const text = readSettingText(STORAGE_KEY);
  const damaged = text && !Array.isArray(parseJson(text)) ? text : undefined;
  for (const unread of [damaged, readSettingText(OLD_DAMAGED_KEY)]) if (unread) await setAside(STORAGE_KEY, unread);
  removeSetting(OLD_DAMAGED_KEY);
  records.follow(exchange);
  isStarting = true;
  await exchange();
}

/** The project as any window has saved it last, also one that was closed a moment ago. */
export async function latestProject(id: string): Promise<Project | undefined> {
  await exchange().catch(() => undefined);
  return state.projects.find(project => project.id === id);
}

/**
 * Whether a video may still have its project: it has a record that isn't its deletion, or it could stand in a damaged
 * list that lies aside.
 */
export async function mayHaveProject(id: string): Promise<boolean> {
  const record = await records.find(id);
  return record ? record.text !== undefined : isAside(STORAGE_KEY);
}

export const forgetDamagedList = (): Promise<void> => forgetAside(STORAGE_KEY);
