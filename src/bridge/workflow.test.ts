/*
 * Checks how the workflow picks its source file, turns a project into a draft, and keeps finished
 * videos. The choice of a source runs on a fixed list of projects and a fake reader of files. The
 * outputs go through the real store functions in one long test, where the order of the calls
 * matters: each store may replace the current output, and the cleanup at the end spares whichever
 * is current by then.
 */
import { expect, test } from 'vitest';
import type { Project } from '../model/project';
import type { WorkflowDraft } from '../model/workflow';
import { draftFromProject, resolveWorkflowSource } from './workflow-source';
import { dropWorkflowOutputs, loadWorkflowOutput, storeWorkflowOutput } from './workflow-store';

const project = (id: string, fields: Partial<Project> = {}) =>
  ({ id, kind: 'file', title: id, updatedAt: 0, ...fields }) as Project;

const projects = [
  project('older', { sourceYoutubeId: 'A', sourceYoutubeTitle: '바다 ', updatedAt: 1 }),
  project('newer', { sourceYoutubeId: 'A', sourceYoutubeTitle: '산', updatedAt: 2 }),
  project('empty', { sourceYoutubeId: 'A', updatedAt: 9 }),
  project('link', { sourceYoutubeId: 'A', kind: 'youtube', updatedAt: 9 }),
  project('own file'),
  project('other file', { updatedAt: 5 }),
];
/**
 * A file holds the id of its project as text, so a test can tell that the blob belongs to the
 * project it came with.
 */
const readFile = async (id: string) => (id === 'link' ? undefined : new Blob(id === 'empty' ? [] : [id]));

// For video `A` alone the order is `empty` (9), `newer` (2), `older` (1); the first has a file of
// size 0 and is passed over. `link` is the wrong kind and is never read. A selected project or a
// matching title goes before the date, and titles are compared without the blanks around them.
test.for<[string, Partial<WorkflowDraft>, string | undefined]>([
  ['the newest file of the video', { id: 'A' }, 'newer'],
  ['the selected project before a newer one', { id: 'A', projectId: 'older' }, 'older'],
  ['the project of the wanted title before a newer one', { id: 'A', title: ' 바다' }, 'older'],
  ['the next one for a selected project without a file', { id: 'A', projectId: 'empty' }, 'newer'],
  ['only its own project without a video', { projectId: 'own file' }, 'own file'],
  ['nothing without a selection', {}, undefined],
  ['nothing for a project that now holds another video', { id: 'B', projectId: 'older' }, undefined],
])('the source of a selection is %s', async ([, selection, expected]) => {
  const source = await resolveWorkflowSource(projects, selection, readFile);
  expect(source?.project.id).toBe(expected);
  expect(await source?.blob.text()).toBe(expected);
});

test('a project selected for the workflow brings its language along', () => {
  const draft = { outputLanguage: 'ja', platform: 'youtube' } as WorkflowDraft;
  const language = (fields: Partial<Project>, from = draft) =>
    draftFromProject(from, project('a', fields)).outputLanguage;
  // An empty language counts as set: only a missing one falls back to the translation's target,
  // then the draft's, then `original`.
  expect(language({ outputLanguage: '' as Project['outputLanguage'] })).toBe('');
  expect(language({ displayTranslation: { target: 'en' } as Project['displayTranslation'] })).toBe('en');
  expect(language({})).toBe('ja');
  expect(language({}, {} as WorkflowDraft)).toBe('original');
  expect(draftFromProject(draft, project('a'))).toMatchObject({
    projectId: 'a',
    id: '',
    title: 'a',
    platform: 'youtube',
  });
});

test('an output is found by its id, and the current one without', async () => {
  const film = new Blob(['film'], { type: 'video/mp4' });
  const first = await storeWorkflowOutput(film, 'a.mp4', 'p', { duration: 0 });
  const second = await storeWorkflowOutput(film, 'b.mp4', 'p', { duration: 12, exportId: '7' });

  // A length of 0 is left out of the record instead of being stored.
  expect(first).not.toHaveProperty('duration');
  expect(await loadWorkflowOutput(first.id)).toEqual(first);
  expect(await loadWorkflowOutput()).toMatchObject({ id: second.id, duration: 12, exportId: '7' });
  expect(await loadWorkflowOutput('never stored')).toBeUndefined();

  const old = await storeWorkflowOutput(film, 'c.mp4', 'p');
  const newest = await storeWorkflowOutput(film, 'd.mp4', 'p');
  const aside = await storeWorkflowOutput(film, 'calendar.mp4', 'p', { isCurrent: false });
  // `aside` was stored last but not as the current output, so `newest` still is.
  expect(await loadWorkflowOutput()).toEqual(newest);
  // `newest` is not asked for here and survives as the current output; `second` and `old` are
  // neither wanted nor current, and go.
  await dropWorkflowOutputs(id => id === first.id || id === aside.id);
  const left = await Promise.all([first, second, old, newest, aside].map(({ id }) => loadWorkflowOutput(id)));
  expect(left.map(output => output?.name)).toEqual(['a.mp4', undefined, undefined, 'd.mp4', 'calendar.mp4']);
});
