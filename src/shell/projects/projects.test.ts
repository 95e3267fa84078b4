/*
 * Checks how projects are measured, saved, read back, deleted and received from other apps, with
 * the browser's own localStorage and database. Tests call the public functions and then compare
 * the list in the store, state.projects and the stored videos, which have to agree. They share the
 * page and the storage, so each one starts from fresh markup and cleared projects.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { estimateProjectDuration, type Project } from '../../model/project';
import { UNPLAYABLE } from '../../render/recording/source-check';
import { html, setMarkup } from '../../shared/html';
import { state } from '../frame/state';
import { receiveShared } from '../screens/receive-shared';
import { newProject } from './new-project';
import { projectsKept, STORAGE_KEY, saveProject, storedProjects } from './project-list';
import { clearProjects, recoverProjects, removeProject } from './projects';
import { db, videoStore } from './video-store';

const frame = html`<main id="main"></main><dialog id="sheet"></dialog><div id="toast"></div>`;
const toasted = () => document.getElementById('toast')?.textContent;

beforeEach(async () => {
  setMarkup(document.body, frame);
  await clearProjects();
});

// Cuts count before start and end: 2 + 3 seconds and a held frame of 1 make 6. A cut from 9 to 9
// is empty, so 10 to 14 gives 4. When start equals end as well, the duration of 7 is taken.
test.each<[Partial<Project> | undefined, number]>([
  [
    {
      cuts: [
        { start: 0, end: 2 },
        { start: 5, end: 8 },
      ],
      endFrameHoldSeconds: 1,
    },
    6,
  ],
  [{ cuts: [{ start: 9, end: 9 }], start: 10, end: 14 }, 4],
  [{ start: 3, end: 3, duration: 7 }, 7],
  [{}, 0],
  [undefined, 0],
])('the short of %o lasts %s s', (project, seconds) => expect(estimateProjectDuration(project)).toBe(seconds));

test('a saved project moves to the front, once', () => {
  const [a, b] = [newProject('sample'), newProject('file', 'ticket')];
  saveProject(a);
  saveProject(b);
  const saved = saveProject({ ...a, title: '바다' });
  // Exactly two entries may remain: saving the first project again moves it instead of adding a
  // second copy.
  expect(storedProjects()).toEqual([saved, { ...b, updatedAt: expect.any(Number) }]);
  expect(state.projects[0]).toEqual(saved);
  // The object handed to saveProject keeps its old title, so callers have to go on with the
  // returned one.
  expect(a.title).toBe('작은 장면, 나의 리듬');
});

test('a list that is too long for the store goes on without the steps of undo, which the next start has again', async () => {
  const project = { ...newProject('file'), trimHistory: { past: [{ start: 0, end: 5 }], future: [] } };
  // Just the first write fails. The next attempt reaches the real store, with the shorter list.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  saveProject(project);
  expect(storedProjects()).toMatchObject([{ id: project.id }]);
  expect(storedProjects()?.[0]).not.toHaveProperty('trimHistory');
  // The full project has to be in its record before the list is read again, or recovery would have
  // no undo steps to bring back.
  await projectsKept();
  state.projects = storedProjects() ?? [];
  await recoverProjects();
  expect(state.projects).toMatchObject([{ trimHistory: project.trimHistory }]);
});

test('entries that are no projects are left out, and a damaged list is no list', () => {
  const good = newProject('youtube');
  localStorage.setItem(STORAGE_KEY, JSON.stringify([{ ...good, id: 7 }, good, null, { ...good, kind: 'song' }]));
  expect(storedProjects()).toEqual([good]);
  localStorage.setItem(STORAGE_KEY, '{"a":1}');
  expect(storedProjects()).toEqual([]);
  localStorage.setItem(STORAGE_KEY, '[{');
  // Text that can't be parsed gives undefined, while valid JSON that is no list gives an empty
  // one. Callers can thus tell a lost list from an empty one.
  expect(storedProjects()).toBeUndefined();
});

test('a project with a damaged field opens with its default', () => {
  const good = { ...newProject('file'), cuts: [{ start: 1, end: 4 }] };
  const bad = { ...good, caption: null, headline: null, start: Number.NaN, style: 7 };
  const cuts = [...good.cuts, { start: 5, end: Number.NaN }];
  // JSON has no NaN and writes null for it, so start and the end of the second cut are stored as
  // null.
  localStorage.setItem(STORAGE_KEY, JSON.stringify([{ ...bad, cuts }]));
  // A damaged headline comes back absent, not empty, so it is taken out of what is expected. Of
  // the cuts just the whole one stays.
  const { headline, ...expected } = { ...good, headline: '', caption: '', start: 0, style: 'kinetic' };
  expect(storedProjects()).toEqual([expected]);
});

test('a video leaves the device with its project', async () => {
  const project = saveProject(newProject('file'));
  await videoStore('put', project.id, new Blob(['film']));
  expect((await videoStore('get', project.id))?.size).toBe(4);
  await removeProject(project.id);
  expect(await videoStore('get', project.id)).toBeUndefined();
  expect(state.projects).toEqual([]);
});

test('what another app shares becomes a project or an explanation', async () => {
  // A Mac writes each letter of a syllable by itself.
  const videoName = '겨울.바다.mp4'.normalize('NFD');
  const video = { videoUrl: '/assets/sample.mp4', videoName, videoMime: 'video/mp4', videoSize: 0 };
  await receiveShared('', '', video);
  expect(state.projects[0]).toMatchObject({ kind: 'file', title: '겨울.바다', headline: '겨울.바다' });
  await receiveShared('', '', { ...video, videoName: '20261227_210000.mp4' });
  expect(state.projects[0]).toMatchObject({ title: '20261227_210000', headline: '' });
  await receiveShared('', '', { ...video, videoUrl: 'blob:gone' });
  expect(toasted()).toBe('공유된 영상 파일을 열지 못했어요.');
  // This address can be loaded, unlike the one before, but its content is text, so the refusal
  // comes from the check of the video.
  await receiveShared('', '', { ...video, videoUrl: 'data:video/mp4,text' });
  expect(toasted()).toBe(UNPLAYABLE);
  expect(state.projects).toHaveLength(2);
  // Two of the four shares succeeded. The count shows that the refused ones left no video behind
  // either.
  expect(await (await db()).count('videos')).toBe(2);
  await receiveShared('오늘의 메모', '');
  expect(toasted()).toBe('유튜브 영상 또는 채널 주소를 공유해주세요.');
});

test('a video of over six hours is refused when it comes in', async () => {
  // One second over six hours: 21601 instead of 21600. The sample itself is short, so its reported
  // length is replaced.
  const length = vi.spyOn(HTMLMediaElement.prototype, 'duration', 'get').mockReturnValue(6 * 3600 + 1);
  await receiveShared('', '', {
    videoUrl: '/assets/sample.mp4',
    videoName: '긴 방송.mp4',
    videoMime: '',
    videoSize: 0,
  });
  length.mockRestore();
  expect(toasted()).toBe('6시간 이하의 영상을 선택해주세요.');
  expect(state.projects).toEqual([]);
});
