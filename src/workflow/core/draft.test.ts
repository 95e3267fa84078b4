import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkflowDraft } from '../../model/workflow';
import { forgetSettings } from '../../shared/testing';

const KEY = 'kovimbra-workflow-draft-v1';
let windows = 0;

/** The draft as a window has it that opens now: another address is another module. */
function openWindow(): Promise<typeof import('./draft')> {
  windows += 1;
  return import(/* @vite-ignore */ `./draft.ts?window=${windows}`);
}

const stored = (): WorkflowDraft => JSON.parse(localStorage.getItem(KEY) ?? '{}');

/** What the browser does in every window but the one that has written. */
const tellOthers = () => window.dispatchEvent(new StorageEvent('storage', { key: KEY }));

beforeEach(forgetSettings);

test('two windows on one video share what either chooses', async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  await Promise.all([one.changeDraft({ style: 'ticket' }), other.changeDraft({ outputLanguage: 'ja' })]);
  await one.changeDraft({ channelHandle: '@me', channelUserSelected: true });
  tellOthers();
  const both = { style: 'ticket', outputLanguage: 'ja', channelHandle: '@me' };
  for (const draft of [stored(), one.workflowDraft(), other.workflowDraft()]) expect(draft).toMatchObject(both);
});

test('a window stays with its own video, and never mixes it with the next one of another window', async () => {
  const [one, other, idle] = [await openWindow(), await openWindow(), await openWindow()];
  await one.changeDraft({ id: 'aaaaaaaaaaa', headline: 'A 제목', videoScale: 1.15 });
  tellOthers();
  await other.changeDraft({ id: 'bbbbbbbbbbb', headline: '', videoScale: undefined, uploadLanguage: 'en' });
  tellOthers();
  expect(one.workflowDraft()).toMatchObject({ id: 'aaaaaaaaaaa', headline: 'A 제목', uploadLanguage: 'en' });
  expect(idle.workflowDraft()).toMatchObject({ id: 'bbbbbbbbbbb', headline: '' });

  await one.changeDraft({ uploadLanguage: 'ja' });
  expect(stored()).toMatchObject({ id: 'bbbbbbbbbbb', headline: '', uploadLanguage: 'ja' });
  await one.changeDraft({ style: 'ticket' });
  expect(stored()).toMatchObject({ id: 'aaaaaaaaaaa', headline: 'A 제목', videoScale: 1.15, style: 'ticket' });
  tellOthers();
  expect(other.workflowDraft()).toMatchObject({ id: 'bbbbbbbbbbb', headline: '', style: 'layout-dark' });
});

test('what a full store refuses stays in force, and is stored with the next change', async () => {
  const { changeDraft, workflowDraft } = await openWindow();
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await expect(changeDraft({ style: 'ticket' })).rejects.toThrow('기기 저장 공간이 부족');
  full.mockRestore();
  tellOthers();
  expect(workflowDraft().style).toBe('ticket');
  await changeDraft({ caption: '자막' });
  expect(stored()).toMatchObject({ style: 'ticket', caption: '자막' });
});
