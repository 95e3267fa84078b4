/*
 * Drives the subtitle dialog as a user would: buttons are found by their text, fields by their
 * label, and the result is read from spies and the status line. Each test opens its own dialog on
 * the same project through `open`, which also closes it at the end. The cases cover applying,
 * refused times, playing a row, copying and leaving with corrections. Fields have to be looked up
 * again after a press that redraws the body, since the old ones are no longer in the dialog.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Project } from '../../model/project';
import { openSubtitleEditor, type SubtitleEditorOptions } from './subtitle-dialog-ui';

/**
 * The clip starts at 10, so the second cue, 13 to 15, shows as 3 to 5. The `<b>` has to come
 * through as text, not as markup.
 */
const project = {
  start: 10,
  end: 20,
  subtitleCues: [
    { start: 10, end: 12, text: '안녕 <b>하세요' },
    { start: 13, end: 15, text: '반가워요' },
  ],
} as Project;

/**
 * A callback passed in replaces the spy in the dialog, but the returned spy is still the unused
 * default.
 */
function open(options: Partial<SubtitleEditorOptions> = {}) {
  const calls = {
    onApply: vi.fn(),
    onClose: vi.fn(),
    onPlayRow: vi.fn(),
    onStopRow: vi.fn(),
    copyText: vi.fn(async () => {}),
  };
  const editor = openSubtitleEditor(project, { ...calls, ...options });
  onTestFinished(() => editor.close());
  const dialog = document.querySelector<HTMLDialogElement>('.subtitle-edit-dialog');
  // `place` picks among buttons with the same text, in row order. Without a match nothing is
  // clicked and nothing fails.
  const press = (name: string, place = 0) =>
    [...(dialog?.querySelectorAll('button') ?? [])].filter(({ textContent }) => textContent === name)[place]?.click();
  const field = (name: string) => {
    const found = dialog?.querySelector<HTMLInputElement>(`[aria-label="${name}"]`);
    if (!found) throw new Error(`There is no field ${name}.`);
    return found;
  };
  const status = () => dialog?.querySelector('[role="status"]')?.textContent;
  return { editor, dialog, press, field, status, ...calls };
}

test('texts, times and hidden lines are applied to a copy', () => {
  const { dialog, press, field, onApply, onClose } = open();
  field('1번 대사 수정').value = '안녕하세요';
  // Hiding redraws the rows, so the text typed in row 1 survives only because it was collected
  // first.
  press('🙈 자막 숨김', 1);
  field('2번 대사 시작 초').value = '3.5';
  press('자막 적용');
  expect(onApply.mock.lastCall?.[0].subtitleCues).toMatchObject([
    { start: 10, end: 12, text: '안녕하세요', originalText: '안녕 <b>하세요' },
    { start: 13.5, end: 15, text: '반가워요', hidden: true },
  ]);
  expect(project.subtitleCues?.[0]?.text).toBe('안녕 <b>하세요');
  expect(onClose).toHaveBeenCalledOnce();
  expect(dialog?.isConnected).toBe(false);
});

test('a wrong time holds everything up but the way back', () => {
  const { press, field, status, onApply } = open();
  // Row 1 ends at 2, so a start of 1 overlaps it.
  field('2번 대사 시작 초').value = '1';
  for (const name of ['전체 대사보기', '전체 복사', '자막 적용']) {
    press(name);
    expect(status()).toBe('2번 시작·끝 시간을 구간 안에서 겹치지 않게 입력해주세요.');
  }
  expect(onApply).not.toHaveBeenCalled();
  // The reset is the one action here that doesn't validate.
  press('변경 되돌리기');
  expect(field('2번 대사 시작 초').value).toBe('3');
  press('전체 대사보기');
  expect(field('전체 대사').value).toBe('안녕 <b>하세요 반가워요');
});

test('one line plays as its fields say, and its button follows the stage', () => {
  const { editor, press, field, onPlayRow, onStopRow } = open();
  field('2번 대사 끝 초').value = '3.1';
  press('▶ 한 줄 듣기', 1);
  // The typed end of 3.1 is too close to the start and is moved to 3.3.
  expect(onPlayRow).toHaveBeenCalledWith({ index: 1, relStart: 3, relEnd: 3.3, text: '반가워요' });
  press('■ 정지');
  expect(onStopRow).toHaveBeenCalledOnce();
  press('▶ 한 줄 듣기');
  editor.setPlayingRow(-1);
  // The stage has already cleared the mark, so no button has this text and the count stays at 1.
  press('■ 정지');
  expect(onStopRow).toHaveBeenCalledOnce();
});

test('the copy has what is typed, and a failure is told', async () => {
  const copyText = vi.fn(async () => {});
  const { press, field, status } = open({ copyText });
  field('1번 대사 수정').value = '안녕';
  press('전체 복사');
  await expect.poll(status).toBe('전체 대사를 복사했어요.');
  expect(copyText).toHaveBeenCalledWith('00:00:00.000 → 00:00:02.000\n안녕\n\n00:00:03.000 → 00:00:05.000\n반가워요');
  copyText.mockRejectedValue(new Error('복사하지 못했어요.'));
  press('전체 복사');
  await expect.poll(status).toBe('복사하지 못했어요.');
});

test('a step back closes the dialog once', () => {
  const { dialog, editor, onClose, onStopRow } = open();
  const event = new Event('cancel', { cancelable: true });
  dialog?.dispatchEvent(event);
  editor.close();
  expect(event.defaultPrevented).toBe(true);
  // The second close finds the dialog closed and calls nothing again.
  expect([onClose.mock.calls.length, onStopRow.mock.calls.length]).toEqual([1, 1]);
});

test('corrections that aren’t applied go only with a second step back', () => {
  const { dialog, press, field, status, onClose } = open();
  const text = field('1번 대사 수정');
  for (const typed of ['안녕', '안녕히']) {
    text.value = typed;
    // Setting a value fires no event; this one takes back the warning, so the second round warns
    // again instead of closing.
    text.dispatchEvent(new Event('input', { bubbles: true }));
    press('닫기');
    expect(status()).toBe('적용하지 않은 수정이 있어요. 한 번 더 닫으면 사라져요.');
  }
  press('전체 대사보기');
  expect(field('전체 대사').value).toBe('안녕히 반가워요');
  // Still warned from the second round, and changing the view doesn't undo that, so one step back
  // is enough.
  dialog?.dispatchEvent(new Event('cancel', { cancelable: true }));
  expect(onClose).toHaveBeenCalledOnce();
});
