/*
 * Checks that projects, their videos and their finished files survive crashes, damaged text, open
 * editors and a full store. The tests work through the real storage functions, and write to
 * `localStorage` or the video store directly to leave what a crash would. `start` then plays the
 * launch of the app, and the results are mostly read back from storage.
 */
import { beforeEach, expect, test } from 'vitest';
import { newEditorOutput } from '../../editor/export/output-data';
import { latestEditorOutput, storeEditorOutput } from '../../editor/export/outputs';
import type { OutputOwner } from '../../model/editor-output';
import { html, setMarkup } from '../../shared/html';
import { claim } from '../../shared/window-lock';
import { state } from '../frame/state';
import {
  clearProjects,
  DAMAGED_KEY,
  newProject,
  projectsKept,
  recoverProjects,
  removeProject,
  STORAGE_KEY,
  saveProject,
  saveProjectWithVideo,
  storedProjects,
  videoStore,
} from './projects';

const film = new Blob(['film']);
/**
 * The title doubles as the id, so one word names a project in the list, in the video store and in
 * a lock.
 */
const named = (title: string) => ({ ...newProject('file'), id: title, title });
const titles = () => storedProjects()?.map(({ title }) => title);
const hasVideo = async (id: string) => Boolean(await videoStore('get', id));

function start(): Promise<void> {
  // `recoverProjects` expects the list to be loaded already: it looks for damage only when
  // `state.projects` is empty, as it is after an unreadable text.
  state.projects = storedProjects() ?? [];
  return recoverProjects();
}

beforeEach(async () => {
  setMarkup(document.body, html`<main id="main"></main><dialog id="sheet"></dialog><div id="toast"></div>`);
  // This also drops a text that was set aside, which would otherwise keep the next test's recovery
  // from removing videos.
  await clearProjects();
});

test('saves and deletions that a crash has kept from the list come back in their order', async () => {
  for (const title of ['edited', 'deleted', 'untouched']) await saveProjectWithVideo(named(title), film);
  const onDisk = Object.entries<string>({ ...localStorage });
  await saveProjectWithVideo(named('new'), film);
  await removeProject('deleted');
  saveProject({ ...named('edited'), title: 'edited again' });
  await projectsKept();
  // Puts the older list back, as if the later writes to it had been lost. The wait before it makes
  // sure that their separate copies are kept.
  for (const [key, text] of onDisk) localStorage.setItem(key, text);

  await start();
  // Replayed on untouched, deleted, edited: "new" goes to the head, "deleted" leaves, and the
  // renamed "edited" moves to the head.
  expect(titles()).toEqual(['edited again', 'new', 'untouched']);
  expect(state.projects).toEqual(storedProjects());
  expect(await hasVideo('new')).toBe(true);
});

test('a list that is cut off is set aside, what has copies comes back, and no video is removed', async () => {
  saveProject(named('copied'));
  await videoStore('put', 'older', film);
  localStorage.setItem(STORAGE_KEY, '[{"id":"old');
  await start();
  // The second start finds a readable list, yet must still spare the videos, because the text set
  // aside may name them.
  await start();
  expect(titles()).toEqual(['copied']);
  expect(localStorage.getItem(DAMAGED_KEY)).toBe('[{"id":"old');
  expect(await hasVideo('older')).toBe(true);

  // Damage while the app runs: the save notices that the store no longer holds what it wrote, and
  // builds on the list in memory.
  localStorage.setItem(STORAGE_KEY, '[{"id":"again');
  saveProject(named('next'));
  expect(titles()).toEqual(['next', 'copied']);
  expect(localStorage.getItem(DAMAGED_KEY)).toContain('again');
});

test('a video without a project goes at the start, unless a window is storing it', async () => {
  await saveProjectWithVideo(named('owned'), film);
  for (const id of ['left', 'coming']) await videoStore('put', id, film);
  // `saveProjectWithVideo` holds this same lock while it stores a video, so recovery can't claim
  // "coming" and passes over it.
  const release = await claim('editor-coming');
  await start();
  release();
  expect(await Promise.all(['owned', 'left', 'coming'].map(hasVideo))).toEqual([true, false, true]);
});

test('a project that an editor has open is not deleted', async () => {
  await saveProjectWithVideo(named('open'), film);
  const release = await claim('editor-open');
  await expect(removeProject('open')).rejects.toThrow('다른 창에서 편집하고 있는 작업이에요.');
  await expect(clearProjects()).rejects.toMatchObject({ code: 'locked' });
  // The refusal comes before the first write, so both list and video are intact.
  expect([titles(), await hasVideo('open')]).toEqual([['open'], true]);
  release();
  await removeProject('open');
  expect(titles()).toEqual([]);
});

test('finished files go with their project, and those of a batch job stay', async () => {
  // The batch clip shares the id "a" with a project, which shows that the kind of owner decides
  // and not the id alone.
  const owners: OutputOwner[] = [
    { kind: 'project', projectId: 'a' },
    { kind: 'project', projectId: 'b' },
    { kind: 'batch-clip', batchId: 'job', clipId: 'a' },
  ];
  for (const owner of owners) await storeEditorOutput(newEditorOutput(named('a'), owner, film, 'short.mp4', 1));
  const left = () => Promise.all(owners.map(async owner => Boolean(await latestEditorOutput(owner))));
  await removeProject('a');
  expect(await left()).toEqual([false, true, true]);
  await clearProjects();
  expect(await left()).toEqual([false, false, true]);
});

test('a list that fills the store says what to delete', () => {
  // Two lists of this size fit into about five million characters, the third doesn't. What is
  // stored by then exceeds `LARGE_LIST`, so the error names the list as the cause.
  const heavy = (title: string) => ({ ...named(title), transcript: '가'.repeat(2_000_000) });
  expect(() => ['a', 'b', 'c'].map(heavy).map(saveProject)).toThrow('오래된 프로젝트를 삭제');
});
