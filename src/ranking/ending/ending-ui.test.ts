/*
 * Runs the ending dialog in a real browser page, from the verdicts on the scenes to the finished
 * draft, and checks the ways to leave it. The buttons are found by their exact Korean names, so a
 * changed wording in the markup fails here.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { rankingOf } from '../model/testing';
import { openRankingEnding } from './ending-ui';

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const APPLY = '미완결 제외 · 새 초안 만들기';

test('the dialog makes a draft once every scene is judged and the project is still the same', async () => {
  const project = rankingOf([{ label: '<b>첫</b>' }, {}, {}]);
  const onApply = vi.fn();
  const { dialog } = openRankingEnding({ parent: document.body, project, getProject: () => project, onApply });
  // The tags must come out as plain characters: a label is text, never markup.
  expect(dialog.querySelector('h3')?.textContent).toBe('1위 · <b>첫</b>');
  // The second scene is judged twice, and the later verdict counts. The third has none yet, so
  // applying is refused.
  for (const name of ['1위 완결', '2위 완결', '2위 미완결', APPLY]) await press(name);
  await expect.element(page.getByRole('alert')).toHaveTextContent('3위 장면의 마무리를 확인해주세요.');
  await page.getByLabelText('완결 장면 끝 (초)').last().fill('7.5');
  // `getProject` answers this same object, while the dialog compares it with its own copy from the
  // opening.
  project.revision++;
  for (const name of ['3위 완결', APPLY]) await press(name);
  await expect.element(page.getByRole('alert')).toHaveTextContent('초안이 바뀌었어요.');
  project.revision--;
  await press(APPLY);
  // The second scene was left out, so the third moves up to index 1 with its shortened end.
  expect(onApply.mock.lastCall?.[0].rows[1]).toMatchObject({ label: '장면 3', end: 7.5 });
  expect(dialog.isConnected).toBe(false);
});

test("escape and the studio's signal close it", async () => {
  const project = rankingOf([{}, {}]);
  const studio = new AbortController();
  const options = {
    parent: document.body,
    project,
    getProject: () => project,
    onApply: vi.fn(),
    signal: studio.signal,
  };
  // Aborting must come last: both rounds share the signal, and it stays aborted.
  for (const leave of [() => userEvent.keyboard('{Escape}'), () => studio.abort()]) {
    const { dialog } = openRankingEnding(options);
    await leave();
    await expect.poll(() => dialog.isConnected).toBe(false);
  }
});
