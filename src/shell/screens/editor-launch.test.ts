/*
 * Tests `launchEditor` with the real editor and rooms: when a project is stored, and each way in
 * which opening ends without an editor. The answer is checked together with what the creator sees
 * in the toast and the sheet. A test that opens the editor has to close it with `goBack`, which
 * frees the project's lock.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { html, setMarkup } from '../../shared/html';
import { neighbours } from '../frame/neighbours';
import { state } from '../frame/state';
import '../rooms';
import { newProject } from '../projects/new-project';
import { clearProjects } from '../projects/projects';
import { launchEditor } from './editor-launch';

// On a busy machine hundreds of modules take longer to come than a test may last.
await Promise.all([import('../../editor/session'), import('../../workflow/room')]);

// Gives each test new elements for page, sheet and toast and an empty list, so that no text or
// project of the test before is found.
beforeEach(async () => {
  setMarkup(document.body, html`<main id="main"></main><dialog id="sheet"></dialog><div id="toast"></div>`);
  await clearProjects();
});

/**
 * Sends the event that a browser sends on Escape and waits until the dialog is shut. Without an
 * editor the polled value is `undefined`, not `false`, so the call fails instead of passing
 * unnoticed.
 */
async function goBack(): Promise<void> {
  const editor = document.querySelector<HTMLDialogElement>('#editor');
  editor?.dispatchEvent(new Event('cancel', { cancelable: true }));
  await expect.poll(() => editor?.open).toBe(false);
}

test('a project joins the list with its first editing, and looking at it again changes nothing', async () => {
  expect(await launchEditor({ ...newProject('youtube'), title: '링크' })).toBe(true);
  // Opening alone stores nothing; the project is in the list once the editor has been left.
  expect(state.projects).toEqual([]);
  await goBack();
  const [saved] = state.projects;
  if (!saved) throw new Error('The project was not stored.');
  expect(saved.title).toBe('링크');
  await launchEditor(saved);
  await goBack();
  // A second entry or any changed value in the stored project would fail here.
  expect(state.projects).toEqual([saved]);
});

test('a project that another window edits opens once that is done', async () => {
  const project = newProject('youtube');
  // Holds the lock that `launchEditor` tries to claim for this project. It is free again when the
  // callback has ended, so the same call succeeds below.
  await navigator.locks.request(`kovimbra-editor-${project.id}`, async () => {
    expect(await launchEditor(project)).toBe(false);
    expect(document.getElementById('toast')?.textContent).toContain('다른 창에서 편집하고 있는 작업이에요.');
  });
  expect(await launchEditor(project)).toBe(true);
  await goBack();
});

test('without its video a project doesn’t open, and the creator learns why; a second tap changes nothing', async () => {
  const project = newProject('file');
  // Both calls start before either can finish. The first sets `isLaunching` before it waits for
  // anything, so the second answers `false` at once; the first then finds no stored video under
  // the id.
  expect(await Promise.all([launchEditor(project), launchEditor(project)])).toEqual([false, false]);
  expect(document.getElementById('toast')?.textContent).toBe('원본 파일을 찾을 수 없어요. 파일을 다시 가져와주세요.');
  expect(document.querySelector('#editor[open]')).toBeNull();
});

test('an editor that takes long says so, and whoever closes that sign has another opened', async () => {
  const [unwanted, wanted] = [newProject('youtube'), newProject('youtube')];
  // The editor's code is still on its way.
  const workflow = vi.spyOn(neighbours, 'load').mockReturnValueOnce(new Promise(() => undefined));
  // Not awaited yet: the promise of the mock never settles, so this call stays open until the
  // sheet is closed.
  const opening = launchEditor(unwanted);
  await expect.poll(() => document.querySelector('#sheet[open]')?.textContent).toContain('편집기를 여는 중…');
  expect(document.querySelector('#editor[open]')).toBeNull();
  // The `close` event aborts the wait, and the launch answers `false`.
  document.querySelector<HTMLDialogElement>('#sheet')?.close();
  expect(await opening).toBe(false);
  // `openOver` would load the workflow again, so a single call shows that the launch never got
  // that far.
  expect(workflow).toHaveBeenCalledOnce();
  // The mock was good for one call. This launch gets the real room, and works only if the aborted
  // one has reset `isLaunching`.
  expect(await launchEditor(wanted)).toBe(true);
  expect(document.querySelector('#sheet[open]')).toBeNull();
  await goBack();
});
