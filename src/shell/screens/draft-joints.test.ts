import { expect, test } from 'vitest';
import { partOf } from '../../shared/html';
import { changeDraft, workflowDraft } from '../../workflow/core/draft';
import { neighbours } from '../frame/neighbours';
import { arrivalAt, testFrame } from '../frame/testing';
import '../rooms';
import { newProject } from '../projects/new-project';
import { receiveShared } from './import-files';

testFrame();

test('a shared video opens in the editor with the draft’s template, and step 4 waits beneath it', async () => {
  changeDraft({ style: 'ticket', id: 'aaaaaaaaaaa', headline: '다른 영상의 제목' });
  const video = {
    videoUrl: '/assets/template-sample.mp4',
    videoName: '바다.mp4',
    videoMime: 'video/mp4',
    videoSize: 0,
  };
  await receiveShared('', '', video);
  await arrivalAt('shorts-create');
  expect(partOf(document, '#toast').textContent).toBe('‘바다’ 영상을 바로 열었어요.');
  expect(workflowDraft()).toMatchObject({ id: '', style: 'ticket', headline: '바다' });

  const player = () => document.querySelector<HTMLVideoElement>('[data-workflow-source-preview]')?.src;
  await expect.poll(player).toBe('');
  partOf(document, '#editor').dispatchEvent(new Event('cancel', { cancelable: true }));
  await expect.poll(player).toMatch(/^blob:/);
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
  const store = (text: string) => localStorage.setItem('kovimbra-creator-v1', text);
  store(JSON.stringify({ version: 1, channels: [{ ...channel, archivedAt: 0 }], posts: [], metrics: [] }));
  changeDraft({ creatorChannelId: 'c' });
  expect(newProject('file')).toMatchObject({ style: 'frame', channelName: '느린 부엌' });
  expect(newProject('file', 'ticket')).toMatchObject({ style: 'ticket', captionEmphasisColor: '#112233' });
  store('damaged');
  expect(newProject('file').style).toBe('kinetic');
});
