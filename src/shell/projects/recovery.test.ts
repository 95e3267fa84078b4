/*
 * Plays through crashes, refused writes and a second window, and checks that projects, videos and
 * finished files survive or go together. A project is kept twice, in the list in localStorage and
 * as a record in the database, and the tests damage one of them to see what the other brings back.
 * Saving returns before the record is written, so projectsKept is awaited wherever a test relies
 * on it. A new start of the app is imitated by reading the list into the state and then
 * recovering.
 */
import { deleteDB } from 'idb';
import { beforeEach, expect, test, vi } from 'vitest';
import { newEditorOutput } from '../../editor/export/output-data';
import { latestEditorOutput, storeEditorOutput } from '../../editor/export/outputs';
import type { OutputOwner } from '../../model/editor-output';
import { durableRecords, type RecordChange } from '../../shared/durable-records';
import { isAside } from '../../shared/durable-setting';
import { html, setMarkup } from '../../shared/html';
import { claim } from '../../shared/window-lock';
import { state } from '../frame/state';
import { newProject } from './new-project';
import { latestProject, projectsKept, STORAGE_KEY, saveProject, storedProjects } from './project-list';
import { clearProjects, recoverProjects, removeProject, saveProjectWithVideo } from './projects';
import { videoStore } from './video-store';

/**
 * A real video is needed, because saveProjectWithVideo reads its length before it stores anything.
 */
const film = await (await fetch(new URL('../../render/recording/test-sources/no-sound.mp4', import.meta.url))).blob();
/**
 * The id equals the title at first, so a test can find a project by name even after its title has
 * changed.
 */
const named = (title: string) => ({ ...newProject('file'), id: title, title });
const titles = () => storedProjects()?.map(({ title }) => title);
const hasVideo = async (id: string) => Boolean(await videoStore('get', id));

/**
 * A second access to the same records takes the part of another window. A change with a text saves
 * a project, and one with an id alone deletes it.
 */
const otherWindow = durableRecords(STORAGE_KEY);
const elsewhere = (...changes: RecordChange[]) => otherWindow.exchange(() => changes);
const saved = (id: string, updatedAt: number, title = id) => ({ ...named(id), title, updatedAt });
const recorded = (...project: Parameters<typeof saved>) => ({
  id: project[0],
  text: JSON.stringify(saved(...project)),
});

/**
 * The list has to be in the state before recovery, which judges by state.projects which videos
 * have no project.
 */
function start(): Promise<void> {
  state.projects = storedProjects() ?? [];
  return recoverProjects();
}

beforeEach(async () => {
  setMarkup(document.body, html`<main id="main"></main><dialog id="sheet"></dialog><div id="toast"></div>`);
  await clearProjects();
});

test('saves and deletions that a crash has kept from the list come back in their order', async () => {
  for (const title of ['edited', 'deleted', 'untouched']) await saveProjectWithVideo(named(title), film);
  const onDisk = Object.entries<string>({ ...localStorage });
  await saveProjectWithVideo(named('new'), film);
  await removeProject('deleted');
  saveProject({ ...named('edited'), title: 'edited again' });
  await projectsKept();
  // Puts back the list from before the last three changes, as if they had reached the records but
  // not the disk. The new project, the deletion and the edit must now come from the records.
  for (const [key, text] of onDisk) localStorage.setItem(key, text);

  await start();
  expect(titles()).toEqual(['edited again', 'new', 'untouched']);
  expect(state.projects).toEqual(storedProjects());
  expect(await hasVideo('new')).toBe(true);
});

test('a list that is cut off lies aside, what has copies comes back, and no video is removed', async () => {
  saveProject(named('copied'));
  await projectsKept();
  await videoStore('put', 'older', film);
  // The damaged text takes up most of the store, as a long list does.
  localStorage.setItem(STORAGE_KEY, `[{"id":"old","title":"${'가'.repeat(3_000_000)}`);
  await start();
  expect(titles()).toEqual(['copied']);
  expect(await isAside(STORAGE_KEY)).toBe(true);
  // By now the list is readable again, yet the video must still stay: its project may have stood
  // in the text that was set aside.
  await start();
  expect(await hasVideo('older')).toBe(true);

  localStorage.setItem(STORAGE_KEY, '[{"id":"again');
  // A save meets the damaged text without a start in between. The new list is built from the
  // projects this window knows, so the copied one isn't lost.
  saveProject(named('next'));
  expect(titles()).toEqual(['next', 'copied']);
});

test('what another window saves and deletes is heard, and the later change of a project counts', async () => {
  for (const title of ['edited', 'deleted', 'mine']) saveProject(named(title));
  await projectsKept();
  await start();
  // One millisecond ahead of the clock makes the other window's edit later than the saves above.
  // The new project, at now - 1, therefore comes second.
  const now = Date.now() + 1;
  await elsewhere(recorded('edited', now, 'theirs'), recorded('new', now - 1), { id: 'deleted' });
  // News from another window arrives at some later moment, so the state is polled.
  await expect.poll(() => state.projects.map(({ title }) => title)).toEqual(['theirs', 'new', 'mine']);

  saveProject({ ...named('edited'), title: 'later' });
  await projectsKept();
  // Reading through the other window's access shows that the later title is in the shared record
  // and not just in this window's list.
  const text = (await otherWindow.find('edited'))?.text ?? '';
  expect(JSON.parse(text)).toMatchObject({ title: 'later' });
  expect(titles()).toEqual(['later', 'new', 'mine']);

  // The editor doesn't rely on having heard already.
  await elsewhere(recorded('new', now, 'a moment ago'));
  expect(await latestProject('new')).toMatchObject({ title: 'a moment ago' });
});

test('a project that another window has just deleted stays deleted, and what is saved beside it is kept', async () => {
  saveProject(named('gone'));
  await projectsKept();
  // Not awaited on purpose: the deletion is under way when this window saves the same project
  // again. That save must not revive it, while the one beside it goes through.
  const deleting = elsewhere({ id: 'gone' });
  saveProject({ ...named('gone'), title: 'too late' });
  saveProject(named('beside'));
  await projectsKept();
  await deleting;
  expect(state.projects.map(({ title }) => title)).toEqual(['beside']);
  expect(titles()).toEqual(['beside']);
});

test('a list that another window has just written stays, unless it lacks what this one knows', async () => {
  saveProject(named('mine'));
  await projectsKept();
  const now = Date.now() + 1000;
  const theirs = JSON.stringify([saved('listed', now), saved('mine', now, 'edited')]);
  state.projects = storedProjects() ?? [];
  // Recovery is left running while the other window writes its list. Both of its entries are as
  // new as anything known here, so the text must stay exactly as written.
  const starting = recoverProjects();
  localStorage.setItem(STORAGE_KEY, theirs);
  await starting;
  expect(localStorage.getItem(STORAGE_KEY)).toBe(theirs);

  const storing = elsewhere(recorded('listed', now));
  saveProject(named('next'));
  // This list lacks two projects that this window knows, one of them just saved. It has to be
  // completed, not left as it is.
  localStorage.setItem(STORAGE_KEY, JSON.stringify([saved('listed', now)]));
  await Promise.all([storing, projectsKept()]);
  expect(titles()?.toSorted()).toEqual(['listed', 'mine', 'next']);
});

// The later time decides between list and record. The record of old at 3 beats the list's 2, so
// its title becomes edited; the record of new at 3 loses to a list entry dated ahead of the clock.
test.each([
  ['without records', [], ['new', 'old']],
  ['after all were deleted', [{ id: '' }], ['new']],
  [
    'after a deletion had failed',
    [{ id: '', text: JSON.stringify([saved('lost', 1), saved('old', 1)]) }],
    ['new', 'old', 'lost'],
  ],
  ['with a project that was deleted since', [{ id: 'old' }], ['new']],
  ['with an earlier state of a project', [recorded('old', 3, 'edited')], ['new', 'edited']],
  ['with a later state of a project', [recorded('new', 3, 'earlier')], ['new', 'old']],
])('the list of an earlier release is taken along %s', async (_, records, expected) => {
  await deleteDB('kovimbra-durable-settings');
  await elsewhere(...records);
  const now = Date.now() + 1000;
  localStorage.setItem(STORAGE_KEY, JSON.stringify([saved('new', now), saved('old', 2)]));
  const found = () => state.projects.map(({ title }) => title).toSorted();
  await start();
  expect(found()).toEqual(expected.toSorted());
  // Without the list, the second start has just the records to go by. The same result shows that
  // the first start has copied the projects there.
  localStorage.removeItem(STORAGE_KEY);
  await start();
  expect(found()).toEqual(expected.toSorted());
});

// The second column names the object store that refuses to be written. Deleting has to stop there
// with the project, its list entry and its video still in place.
test.each([
  ['the list', 'copies', () => removeProject('first')],
  ['the list', 'copies', clearProjects],
  ['the videos', 'videos', clearProjects],
])('nothing is deleted when %s refuse it: %s, %o', async (_, store, remove) => {
  for (const title of ['second', 'first']) await saveProjectWithVideo(named(title), film);
  const { transaction } = IDBDatabase.prototype;
  const refusing = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (
    this: IDBDatabase,
    stores,
    mode,
    options,
  ) {
    // A transaction may name one store or several, so both forms are flattened. Reading goes on as
    // usual, and so does writing to other stores.
    if ([stores].flat().includes(store) && mode === 'readwrite') throw new DOMException('refused', 'UnknownError');
    return transaction.call(this, stores, mode, options);
  });
  await expect(remove()).rejects.toThrow();
  refusing.mockRestore();
  expect(state.projects).toEqual(storedProjects());
  expect(titles()).toEqual(['first', 'second']);
  // Another start must not treat the videos as stray either, which would finish the deletion that
  // had failed.
  await start();
  expect(await Promise.all(['first', 'second'].map(hasVideo))).toEqual([true, true]);
});

test('a project whose edit finds no room keeps no other one from being deleted', async () => {
  for (const title of ['large', 'old']) await saveProjectWithVideo(named(title), film);
  const { put } = IDBObjectStore.prototype;
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    value,
    key,
  ) {
    // Each attempt to write this project's record fails until the mock is restored, so its edit is
    // still waiting when the other project is deleted.
    if (value.id === 'large') throw new DOMException('full', 'QuotaExceededError');
    return put.call(this, value, key);
  });
  saveProject({ ...named('large'), title: 'larger' });
  await expect(projectsKept()).rejects.toThrow('기기 저장 공간이 부족');
  await removeProject('old');
  full.mockRestore();
  expect(await hasVideo('old')).toBe(false);
  await start();
  // The edit never reached its record, but the list in localStorage has it, and the start takes it
  // from there.
  expect(titles()).toEqual(['larger']);
});

test('a save that was refused gives way to a later one of another window', async () => {
  saveProject(named('edited'));
  await projectsKept();
  await start();
  // Just one write is refused. A later attempt could succeed, and must not then put the refused
  // title over the other window's newer one.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  saveProject({ ...named('edited'), title: 'refused' });
  await expect(projectsKept()).rejects.toThrow();
  await elsewhere(recorded('edited', Date.now() + 1, 'later'));
  expect(await latestProject('edited')).toMatchObject({ title: 'later' });
  expect((await otherWindow.find('edited'))?.text).toContain('later');
  expect(titles()).toEqual(['later']);
});

test('a start that finds no database is made up for with the next save', async () => {
  saveProject(named('edited'));
  await projectsKept();
  const newer = saved('edited', Date.now() + 1000, 'edited again');
  // The newer state stands in the list alone, and the start that should copy it to the records
  // can't open a transaction.
  localStorage.setItem(STORAGE_KEY, JSON.stringify([newer]));
  const refusing = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('refused', 'UnknownError');
  });
  await expect(start()).rejects.toThrow();
  refusing.mockRestore();
  // Saving a different project is enough: the record of the edited one has to be brought up to
  // date along with it.
  saveProject(named('next'));
  await projectsKept();
  expect((await otherWindow.find('edited'))?.text).toContain('edited again');
});

test('a video without a project goes at the start, unless a window is storing it', async () => {
  await saveProjectWithVideo(named('owned'), film);
  for (const id of ['left', 'coming']) await videoStore('put', id, film);
  // The same lock name that whileClosed claims for this id. Recovery can't get it and skips the
  // video, as it would while saveProjectWithVideo is at work in another window.
  const release = await claim('editor-coming');
  await start();
  release();
  expect(await Promise.all(['owned', 'left', 'coming'].map(hasVideo))).toEqual([true, false, true]);
});

test('a start without any list removes no video whose project may have stood there, and neither does a later one', async () => {
  await deleteDB('kovimbra-durable-settings');
  await saveProjectWithVideo(named('deleted'), film);
  await videoStore('put', 'of an early release', film);
  await removeProject('deleted');
  // Puts the video back as if its removal had failed. Its project is known to be deleted, so this
  // one may go, unlike the video whose project nobody can tell.
  await videoStore('put', 'deleted', film);
  localStorage.removeItem(STORAGE_KEY);
  await start();
  saveProject(named('next'));
  await projectsKept();
  await start();
  const left = () => Promise.all(['deleted', 'of an early release'].map(hasVideo));
  expect(await left()).toEqual([false, true]);
  // clearProjects forgets the damaged list before it looks for stray videos, so the doubtful video
  // goes as well.
  await clearProjects();
  expect(await left()).toEqual([false, false]);
});

test('a project that an editor has open is not deleted', async () => {
  await saveProjectWithVideo(named('open'), film);
  const release = await claim('editor-open');
  await expect(removeProject('open')).rejects.toThrow('다른 창에서 편집하고 있는 작업이에요.');
  // The locks are claimed before any work begins, so one open project is enough to stop the whole
  // clearing with nothing changed.
  await expect(clearProjects()).rejects.toMatchObject({ code: 'locked' });
  expect([titles(), await hasVideo('open')]).toEqual([['open'], true]);
  release();
  await removeProject('open');
  expect(titles()).toEqual([]);
});

// The batch clip has the same id as the first project. Files must be matched by the kind of owner
// too, or deleting that project would take the clip along.
test('finished files go with their project, and those of a batch job stay', async () => {
  const owners: OutputOwner[] = [
    { kind: 'project', projectId: 'a' },
    { kind: 'project', projectId: 'b' },
    { kind: 'batch-clip', batchId: 'job', clipId: 'a' },
  ];
  for (const owner of owners) await storeEditorOutput(newEditorOutput(named('a'), owner, film, 'short.mp4', 1));
  const left = () => Promise.all(owners.map(async owner => Boolean(await latestEditorOutput(owner))));
  await removeProject('a');
  expect(await left()).toEqual([false, true, true]);
  // No project b is in the state, so its file goes only because the outputs are finally removed
  // without an id, which covers those of all projects.
  await clearProjects();
  expect(await left()).toEqual([false, false, true]);
});

test('a page that closes sends an edit to its record before the long list, and no new project that is refused', async () => {
  saveProject(named('edited'));
  await projectsKept();
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  // The save fails because the list can't be written, but the record was already on its way. On a
  // closing page nothing could be sent after that failure.
  expect(() => saveProject({ ...named('edited'), title: 'the last letter' })).toThrow();
  expect(put).toHaveBeenCalledBefore(write);
  expect(() => saveProject(named('refused'))).toThrow();
  vi.restoreAllMocks();

  await start();
  // The list on disk still has the old title, so the last edit comes from its record. The refused
  // project was reported as failed and must not turn up later.
  expect(titles()).toEqual(['the last letter']);
});

test('a list that fills the store says what to delete', () => {
  // Two million characters each: three such projects make six million, more than localStorage
  // takes, so one of the saves has to fail.
  const heavy = (title: string) => ({ ...named(title), transcript: '가'.repeat(2_000_000) });
  expect(() => ['a', 'b', 'c'].map(heavy).map(saveProject)).toThrow('오래된 프로젝트를 삭제');
});
