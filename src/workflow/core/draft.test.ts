/*
 * Plays several browser windows in one process: each is a separate copy of the draft module with a
 * memory of its own, while all share one localStorage. A change goes to the store, and the copies
 * hear of it when tellOthers sends the storage event, so where a test leaves that call out, the
 * windows still go by what they knew before. The checks set the stored draft beside the one each
 * window shows, because the two may differ once windows are on different videos.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Project } from '../../model/project';
import type { WorkflowDraft } from '../../model/workflow';
import { forgetSettings } from '../../shared/testing';

const KEY = 'kovimbra-workflow-draft-v1';
/**
 * Runs on through all tests, as a repeated address would give back an earlier module with its old
 * draft.
 */
let windows = 0;

/** The draft as a window has it that opens now: another address is another module. */
function openWindow(): Promise<typeof import('./draft')> {
  windows += 1;
  return import(/* @vite-ignore */ `./draft.ts?window=${windows}`);
}

const stored = (): WorkflowDraft => JSON.parse(localStorage.getItem(KEY) ?? '{}');

/** What the browser does in every window but the one that has written. */
const tellOthers = () => window.dispatchEvent(new StorageEvent('storage', { key: KEY }));

beforeEach(async () => {
  // The last test may still be storing something, and this comes after it.
  await (await openWindow()).changeDraft({});
  await forgetSettings();
});

test('two windows on one video share what either chooses, but no link that is still being typed', async () => {
  const [one, other, idle] = [await openWindow(), await openWindow(), await openWindow()];
  // Neither window has heard of the other's change, so each must add its own field to what is
  // stored and not write back its whole draft.
  await Promise.all([one.changeDraft({ style: 'ticket' }), other.changeDraft({ outputLanguage: 'ja' })]);
  await one.changeDraft({ channelHandle: '@me', channelUserSelected: true });
  tellOthers();
  const both = { style: 'ticket', outputLanguage: 'ja', channelHandle: '@me' };
  for (const draft of [stored(), one.workflowDraft(), other.workflowDraft()]) expect(draft).toMatchObject(both);
  await one.changeDraft({ url: 'https://youtu.be/' });
  tellOthers();
  for (const window of [other, idle]) expect(window.workflowDraft().url).toBe('');
});

test('a window stays with its own video, and never mixes it with the next one of another window', async () => {
  const [one, other, idle] = [await openWindow(), await openWindow(), await openWindow()];
  await one.changeDraft({ id: 'aaaaaaaaaaa', headline: 'A 제목', videoScale: 1.15 });
  tellOthers();
  await other.changeDraft({ id: 'bbbbbbbbbbb', headline: '', videoScale: undefined, uploadLanguage: 'en' });
  tellOthers();
  // The upload language is taken over although the videos differ; the headline stays with video A.
  expect(one.workflowDraft()).toMatchObject({ id: 'aaaaaaaaaaa', headline: 'A 제목', uploadLanguage: 'en' });
  expect(idle.workflowDraft()).toMatchObject({ id: 'bbbbbbbbbbb', headline: '' });

  await one.changeDraft({ uploadLanguage: 'ja' });
  // A field that goes with no video changes alone, and video B stays stored.
  expect(stored()).toMatchObject({ id: 'bbbbbbbbbbb', headline: '', uploadLanguage: 'ja' });
  await one.changeDraft({ style: 'ticket' });
  // The style belongs to the video, so all of A's fields return with it, even the 1.15 that B had
  // taken away.
  expect(stored()).toMatchObject({ id: 'aaaaaaaaaaa', headline: 'A 제목', videoScale: 1.15, style: 'ticket' });
  tellOthers();
  expect(other.workflowDraft()).toMatchObject({ id: 'bbbbbbbbbbb', headline: '', style: 'layout-dark' });
});

test('a save of the original brings no draft back from the next video, but the next choice does', async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  const file = { id: 'a', kind: 'file', title: '원본', style: 'ticket', headline: 'A 제목' } as Project;
  const edited = { ...file, headline: '편집기의 제목' };
  one.takeOverProject(file);
  tellOthers();
  other.followOriginal(edited);
  expect(other.workflowDraft().headline).toBe('편집기의 제목');
  await one.changeDraft({ id: 'bbbbbbbbbbb', projectId: '', headline: 'B 제목' });
  tellOthers();
  // The second window has only followed a save and chosen nothing itself, so it goes along to the
  // next video.
  for (const draft of [stored(), other.workflowDraft()])
    expect(draft).toMatchObject({ id: 'bbbbbbbbbbb', projectId: '' });

  other.takeOverProject(file);
  tellOthers();
  await one.changeDraft({ headline: '새 제목' });
  tellOthers();
  other.takeOverEdits(edited);
  // The edits reach only the memory of the window that is still on the file; the store keeps video
  // B.
  expect(stored()).toMatchObject({ id: 'bbbbbbbbbbb', headline: '새 제목' });
  await other.changeDraft({ caption: '자막' });
  // Now the creator chooses something there, and the file's draft is stored whole, with the
  // headline from the earlier edits.
  expect(stored()).toMatchObject({ id: '', projectId: 'a', headline: '편집기의 제목', caption: '자막' });
});

test('a save of the original takes over only what it has changed', async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  const file = { id: 'a', kind: 'file', title: '원본', style: 'ticket', headline: '제목' } as Project;
  const edited = { ...file, caption: '편집기의 자막' };
  one.takeOverProject(file);
  await one.changeDraft({ headline: '' });
  tellOthers();
  // The project as it was before the save comes second. Only the caption differs between the two,
  // so the headline that the creator has emptied isn't filled again.
  other.takeOverEdits(edited, file);
  one.followOriginal(edited, file);
  for (const draft of [stored(), one.workflowDraft()])
    expect(draft).toMatchObject({ headline: '', caption: '편집기의 자막' });
});

test('a deleted original leaves nothing in the draft of any window, and the next video as it is', async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  const file = { id: 'a', kind: 'file', title: '원본', style: 'ticket' } as Project;
  await other.changeDraft({ id: 'bbbbbbbbbbb' });
  one.takeOverProject(file);
  await one.changeDraft({ headline: 'A 제목' });
  tellOthers();
  one.followOriginal(undefined);
  other.forgetProject('a');
  // This window is on video B, but a language alone must not put B in place of the emptied draft.
  await other.changeDraft({ uploadLanguage: 'en' });
  tellOthers();
  const nothing = { id: '', projectId: '', title: '', headline: '', style: 'ticket' };
  for (const draft of [stored(), one.workflowDraft()]) expect(draft).toMatchObject(nothing);
  expect(other.workflowDraft().id).toBe('bbbbbbbbbbb');

  one.takeOverProject(file);
  await other.changeDraft({ headline: 'B 제목' });
  tellOthers();
  one.forgetProject('a');
  // With its file gone, the first window shows the stored draft of the next video.
  for (const draft of [stored(), one.workflowDraft()])
    expect(draft).toMatchObject({ id: 'bbbbbbbbbbb', headline: 'B 제목' });
});

test('what a full store refuses stays in force, and is stored with the next change', async () => {
  const { changeDraft, workflowDraft } = await openWindow();
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  await expect(changeDraft({ style: 'ticket' })).rejects.toThrow('기기 저장 공간이 부족');
  full.mockRestore();
  // The event makes the window look at a store that lacks the refused style, which must not undo
  // it.
  tellOthers();
  expect(workflowDraft().style).toBe('ticket');
  await changeDraft({ caption: '자막' });
  expect(stored()).toMatchObject({ style: 'ticket', caption: '자막' });
});
