/*
 * Tests the places where the draft of the workflow, the list of projects and the editor depend on
 * one another. They run against the real rooms, which the bare import of `../rooms` registers, in
 * a page that `testFrame` provides. Each test changes one side, such as the stored channels or the
 * list, and reads the effect on the other.
 */
import { expect, test } from 'vitest';
import { captionPreset, createCustomTemplate } from '../../model/templates';
import { partOf } from '../../shared/html';
import { changeDraft, takeOverProject, workflowDraft } from '../../workflow/core/draft';
import { neighbours } from '../frame/neighbours';
import { arrivalAt, testFrame } from '../frame/testing';
import '../rooms';
import { newProject } from '../projects/new-project';
import { saveProject } from '../projects/project-list';
import { projectsIn } from '../projects/project-list-data';
import { clearProjects } from '../projects/projects';
import { launchEditor } from './editor-launch';
import { receiveShared } from './receive-shared';

testFrame();

/**
 * The name without its extension, ‘바다’, is what the tests expect in the toast and as the headline.
 */
const video = { videoUrl: '/assets/template-sample.mp4', videoName: '바다.mp4', videoMime: 'video/mp4', videoSize: 0 };
const told = () => partOf(document, '#toast').textContent;

test('a shared video opens in the editor with the draft’s template, and step 4 waits beneath it', async () => {
  // The draft starts with another video's id and headline. Both have to go when the shared video
  // arrives, while the style `ticket` stays.
  changeDraft({ style: 'ticket', id: 'aaaaaaaaaaa', headline: '다른 영상의 제목' });
  await receiveShared('', '', video);
  await arrivalAt('shorts-create');
  expect(told()).toBe('‘바다’ 영상을 바로 열었어요.');
  expect(workflowDraft()).toMatchObject({ id: '', style: 'ticket', headline: '바다' });

  // Without the preview element this gives `undefined`, so polling for an empty string also proves
  // that the element is on the page.
  const player = () => document.querySelector<HTMLVideoElement>('[data-workflow-source-preview]')?.src;
  await expect.poll(player).toBe('');
  // Browsers send `cancel` to a dialog that is dismissed with Escape. It leads back to the page,
  // whose preview gets its source only then.
  partOf(document, '#editor').dispatchEvent(new Event('cancel', { cancelable: true }));
  await expect.poll(player).toMatch(/^blob:/);
});

test('a shared video that work on the page keeps from opening is said to be among the projects', async () => {
  // Aborting this at the end removes the listener. If it stayed, it would go on refusing to let
  // the page be left.
  const work = new AbortController();
  const asked = new Promise<void>(resolve => {
    // Refuses the leave, as unfinished work on a page would, and lets the test go on at that
    // moment.
    const keep = (event: Event) => {
      event.preventDefault();
      resolve();
    };
    window.addEventListener('page-leave', keep, { signal: work.signal });
  });
  // Not awaited, because the test needs only the moment at which the leave is asked for.
  void receiveShared('', '', video);
  await asked;
  expect(told()).toBe('‘바다’ 영상을 내 프로젝트에 담았어요.');
  work.abort();
});

test('the deletion of all projects takes the draft’s original with its title and texts', async () => {
  // The project is saved first, so that it is among those that `clearProjects` deletes and the
  // draft refers to a stored one.
  takeOverProject(saveProject({ ...newProject('file'), title: '지운 영상' }));
  await changeDraft({ headline: '지운 제목' });
  await clearProjects();
  expect(workflowDraft()).toMatchObject({ projectId: '', title: '', headline: '' });
});

test('a new project takes the design of the draft’s channel, but keeps a template that was asked for', async () => {
  await neighbours.load('creator');
  const channel = {
    id: 'c',
    name: '느린 부엌',
    platform: 'youtube',
    style: 'frame',
    textStyle: {},
    emphasisColor: '#112233',
  };
  // Writes the text straight to storage, so the test can also put something there that is not
  // JSON.
  const store = (text: string) => localStorage.setItem('kovimbra-creator-v1', text);
  store(JSON.stringify({ version: 1, channels: [{ ...channel, archivedAt: 0 }], posts: [], metrics: [] }));
  changeDraft({ creatorChannelId: 'c' });
  expect(newProject('file')).toMatchObject({ style: 'frame', channelName: '느린 부엌' });
  // The style that was asked for wins over the channel's `frame`, but the channel's emphasis
  // colour still applies.
  expect(newProject('file', 'ticket')).toMatchObject({ style: 'ticket', captionEmphasisColor: '#112233' });
  // Unreadable channels must not keep a project from being made: it falls back to the style
  // `kinetic`.
  store('damaged');
  expect(newProject('file').style).toBe('kinetic');
});

test('a project keeps the creator’s own template without the list of templates, and tells when its template is gone', async () => {
  const { id } = await createCustomTemplate({
    name: '빨강',
    background: '#ff0000',
    foreground: '#ffffff',
    accent: '#ffffff',
  });
  const project = saveProject(newProject('sample', id));
  expect(project.template).toMatchObject({ name: '빨강', layout: { background: '#ff0000' } });
  // No template was created under this id; it exists only inside the project. Reading the project
  // has to make it known to `captionPreset`, and its name is still ‘빨강’ because only the id was
  // changed in the copy.
  const blue = { ...project, id: 'blue', style: 'custom-blue', template: { ...project.template, id: 'custom-blue' } };
  projectsIn(JSON.stringify([blue]));
  expect(captionPreset('custom-blue').name).toBe('빨강');

  // The style now names a template that is found nowhere. The editor opens all the same, and the
  // toast names the preset used instead.
  await launchEditor({ ...project, style: 'custom-gone' });
  expect(partOf(document, '#toast').textContent).toBe(
    '이 작업의 템플릿이 이 기기에 없어 ‘문장 점프’ 템플릿으로 열었어요.',
  );
});
