/*
 * Drives the voice dialog by clicks and waits on what it shows, since opening, storing and closing
 * are all asynchronous.
 */
import { expect, test, vi } from 'vitest';
import { testEditor } from '../testing';
import { openVoiceDialog } from './voice-dialog';

test('a voice setting that could not be stored leaves the project as it was, and can be applied again', async () => {
  const dubbing = { mode: 'translated', language: 'ko' } as const;
  // Only the first call rejects. Later ones return undefined, which `await` accepts, so the second
  // click goes through.
  const persist = vi.fn().mockRejectedValueOnce(new Error('저장 공간이 부족해요.'));
  const editor = testEditor({ dubbing }, { persist });
  editor.dialog.showModal();
  await openVoiceDialog(editor);
  const toOriginal = () => editor.find('[data-dub="original"]')?.click();
  toOriginal();
  await vi.waitFor(
    () => expect(editor.find('.dubbing-dialog [role="alert"]')?.textContent).toBe('저장 공간이 부족해요.'),
    10_000,
  );
  // `onApply` had already assigned the change before storing failed, so this proves the rollback.
  expect(editor.p.dubbing).toEqual(dubbing);

  toOriginal();
  await vi.waitFor(() => expect(editor.find('.dubbing-dialog')).toBeNull(), 30_000);
  expect(editor.p.dubbing?.mode).toBe('original');
});
