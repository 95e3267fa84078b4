/*
 * Runs `takeForms` against stored forms of several windows and reads the result back through
 * `windowForms`. A claim held by the test makes a window count as open, and calling the returned
 * function closes it. Storage and the module's own key are shared by both tests, so their order
 * and the clean-up between them matter.
 */
import { expect, test } from 'vitest';
import { settingKeys, writeSetting } from '../../shared/settings';
import { claimClosed, windowId } from '../../shared/this-window';
import { FORMS_KEY } from './forms-data';
import { keepForms, takeForms, windowForms } from './window-forms';

/**
 * The title doubles as the id, which becomes part of the key when two new posts clash.
 */
const form = (title: string) => ({ opened: {}, given: { title }, id: title });
const titles = () => Object.values(windowForms()).map(({ given }) => given.title);

test('a window that has another id since its reload takes back its own, and nothing of the tab that it is a copy of', async () => {
  sessionStorage.setItem('kovimbra-window', 'before');
  const closing = [await claimClosed('before'), await claimClosed('other')];
  const [stays, returns] = [
    { ...form('still there'), from: 'before' },
    { ...form('begun since'), from: await windowId() },
  ];
  // Only the second is `from` the current id, so it returns while 'before' is still open.
  writeSetting(`${FORMS_KEY}:before`, { 'new-post': stays, 'new-post since': returns });
  writeSetting(`${FORMS_KEY}:other`, { 'new-post': { ...form('begun here'), from: 'before' } });
  await takeForms();
  expect(titles()).toEqual(['begun here', 'begun since']);
  for (const close of closing) close();
  await takeForms();
  expect(titles()).toEqual(['still there', 'begun here', 'begun since']);
  // An empty set removes this window's key, so the next test counts only its own.
  keepForms({});
});

test('a window takes what closed windows and the earlier release have left, and nothing of an open one', async () => {
  writeSetting(FORMS_KEY, { 'new-post': form('earlier release') });
  writeSetting(`${FORMS_KEY}:closed`, { 'new-post': form('closed') });
  writeSetting(`${FORMS_KEY}:open`, { 'new-post': form('open') });
  const close = await claimClosed('open');
  await takeForms();
  expect(titles().sort()).toEqual(['closed', 'earlier release']);

  keepForms({ ...windowForms(), 'new-post own': form('own') });
  // Calls made together run one after the other, so neither overwrites what the other took.
  await Promise.all([takeForms(), takeForms()]);
  expect(titles().at(-1)).toBe('own');
  // Left are this window's key and that of the open one; emptied keys are removed.
  expect(settingKeys(FORMS_KEY)).toHaveLength(2);
  close();
  await takeForms();
  expect(titles().sort()).toEqual(['closed', 'earlier release', 'open', 'own']);
  expect(settingKeys(FORMS_KEY)).toHaveLength(1);
});
