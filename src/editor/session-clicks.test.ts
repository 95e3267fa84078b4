/*
 * Checks the click rows of the session on a test editor: jumping to a text and back, the way to
 * the script while a text is being written, and the timed subtitle dialog. Rows are looked up in
 * `sessionClicks` and run directly, so the tests cover what a button does and not how a click
 * finds its row.
 */
import { expect, test, vi } from 'vitest';
import type { SubtitleCue } from '../model/transcript';
import type { EditorState } from './core/state';
import { sessionClicks } from './session-clicks';
import { timedSubtitles } from './subtitles/timed-subtitles';
import { testEditor } from './testing';

/**
 * Returns what the row returns, so a test can await an asynchronous one. The tab row has no word
 * and is looked up by its attribute instead.
 */
const press = (editor: EditorState, word: string) =>
  sessionClicks.find(row => row.word === word)?.run(editor, word, document.body);

test('a text that was jumped to leads back to where the creator was; a chosen tab doesn’t', () => {
  const editor = testEditor({}, { tab: 'style' });
  press(editor, 'focus-headline');
  expect(editor).toMatchObject({ tab: 'caption', jumpedFromTab: 'style' });
  expect(editor.focusEditorField).toHaveBeenCalledWith('#edit-headline');
  press(editor, 'finish-text-edit');
  expect(editor).toMatchObject({ tab: 'style', jumpedFromTab: undefined });
  expect(editor.toast).toHaveBeenLastCalledWith('수정한 문구를 반영하고 이전 화면으로 돌아왔어요.');

  // The jump notes 'style' as the way back, but choosing a tab by hand clears that note. The step
  // back then finds nothing and the editor stays on 'text'.
  press(editor, 'focus-reinterpretation');
  sessionClicks.find(row => row.attribute === 'data-tab')?.run(editor, 'text', document.body);
  press(editor, 'return-prev-tab');
  expect(editor.tab).toBe('text');
});

test('the way to the script waits for a text that is being written', async () => {
  const onScript = vi.fn();
  const editor = testEditor({}, { subtitleTranslating: true });
  editor.context.onScript = onScript;
  await press(editor, 'script');
  expect(editor.close).not.toHaveBeenCalled();
  expect(editor.toast).toHaveBeenCalledWith('진행 중인 작업이 끝난 뒤 다시 눌러주세요.');
  editor.subtitleTranslating = false;
  await press(editor, 'script');
  expect(onScript).toHaveBeenCalledOnce();
});

test('corrected lines become the project’s, as one step of undo', () => {
  const subtitleCues: SubtitleCue[] = [{ start: 1, end: 3, text: '첫 줄' }];
  const editor = testEditor({ subtitleCues });
  Object.assign(editor, timedSubtitles(editor));
  // The check runs at the moment the undo step begins: the project must still hold the old lines
  // then, or undo would have nothing to return to.
  vi.mocked(editor.beginTrimEdit).mockImplementation(() => expect(editor.p.subtitleCues).toEqual(subtitleCues));
  editor.editTimedSubtitles();
  const field = document.querySelector<HTMLTextAreaElement>('.subtitle-edit-dialog textarea');
  if (!field) throw new Error('There is no line to correct.');
  field.value = '고친 줄';
  // Setting a value from a script fires no event, so the input event has to be sent by hand.
  field.dispatchEvent(new Event('input', { bubbles: true }));
  document.querySelector<HTMLElement>('[data-apply-subtitles]')?.click();
  expect(editor.p.subtitleCues?.map(({ text }) => text)).toEqual(['고친 줄']);
  expect(editor.p._subtitlesUserEdited).toBe(true);
  expect(editor.beginTrimEdit).toHaveBeenCalledOnce();
  expect(editor.finishTrimEdit).toHaveBeenCalledOnce();
  expect(editor.subtitleEditor).toBeUndefined();
});
