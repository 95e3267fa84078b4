/*
 * Opens the model sheet over a simulated phone and works it as a user would, by pressing its
 * buttons and reading its text. The clock is faked, so a download moves on only while a test waits
 * in `until`. `showSheet` keeps the newest sheet in `sheet`, where the helpers look for buttons
 * and words.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone } from '../../../simulator/phone/install';
import { type Markup, setMarkup } from '../../shared/html';

let phone: Phone = installPhone();
const { openOnDeviceModelSheet } = await import('./ondevice-sheet');
const { ensureOnDeviceModel } = await import('./model-download');

const toast = vi.fn();
let sheet: HTMLElement;

/**
 * Plays the shell's part: the new sheet replaces whatever stood in the page.
 */
function showSheet(_: string, content: Markup): HTMLElement {
  sheet = document.createElement('div');
  document.body.replaceChildren(sheet);
  setMarkup(sheet, content);
  return sheet;
}

beforeEach(() => {
  // Time passes only in `until`: no download is over before a test could stop it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  phone = installPhone({ downloadSeconds: 1 });
  toast.mockClear();
});
afterEach(() => void vi.useRealTimers());

/**
 * Polls until `find` gives something truthy. With fake timers, vitest moves the clock by the
 * interval at each check.
 */
const until = <Result>(find: () => Result) => vi.waitUntil(find, { timeout: 10_000, interval: 20 });
/**
 * Waits for the button first, because the sheet draws it only after the phone has answered.
 */
const press = async (action: string) =>
  (await until(() => sheet.querySelector<HTMLElement>(`[data-model-action="${action}"]`)))?.click();
const shows = (text: string) => until(() => sheet.textContent?.includes(text));

/** Closes the sheet and opens it again; a download outlives its sheet. */
function reopen(): void {
  sheet.dispatchEvent(new Event('close'));
  openOnDeviceModelSheet({ showSheet, toast });
}

test('the model is downloaded, stopped, resumed and deleted', async () => {
  openOnDeviceModelSheet({ showSheet, toast });
  await shows('Google Play에서 최초 1회 다운로드 필요 (1.19GB)');
  await press('download');
  await until(() => (sheet.querySelector('progress')?.value ?? 0) > 20);

  reopen();
  await press('cancel');
  await shows('모델 다운로드를 중지했어요.');
  expect(sheet.textContent).toContain('다운로드가 중단됐어요 · 다시 받기를 눌러주세요');
  // Just one toast: the download that was broken off ends in an abort, which brings none of its
  // own.
  expect(toast.mock.calls).toEqual([['모델 다운로드를 멈췄어요. 다시 누르면 이어서 받습니다.']]);

  await press('download');
  await until(() => sheet.querySelector('[data-model-action="cancel"]'));
  reopen();
  await shows('준비 완료 · kovimbra AI (1.19GB)');
  // This toast comes from the action of the sheet that was closed; the new sheet only redraws
  // itself.
  await until(() => toast.mock.lastCall?.[0] === '폰 AI 모델 다운로드가 완료됐어요!');
  await press('delete');
  await shows('모델 파일을 삭제해 저장 공간을 비웠어요.');
});

test('a download that goes on shows its stop button, whoever resumed it', async () => {
  openOnDeviceModelSheet({ showSheet, toast });
  await press('download');
  await until(() => (sheet.querySelector('progress')?.value ?? 0) > 20);
  await press('cancel');
  await shows('모델 다운로드를 중지했어요.');
  // Resumed without the sheet's button, so the sheet can learn of it only from the phone's
  // progress events.
  const resuming = ensureOnDeviceModel();
  await until(() => sheet.querySelector('[data-model-action="cancel"]'));
  expect(sheet.textContent).not.toContain('다운로드가 중단됐어요');
  await shows('준비 완료');
  await resuming;
});

test('a sheet that is closed as soon as it opens leaves no listener', async () => {
  openOnDeviceModelSheet({ showSheet, toast }).dispatchEvent(new Event('close'));
  await until(() => phone.calls.some(({ operation }) => operation === 'removeListener'));
  // The sheet was closed while its listener was being added, so it never asks for `modelInfo`.
  expect(phone.calls.map(({ operation }) => operation)).toEqual(['addListener', 'removeListener']);
});

test('a phone that can not run the model offers no download', async () => {
  phone.script('OnDeviceLlm', 'modelInfo', () => ({ supported: false }));
  openOnDeviceModelSheet({ showSheet, toast });
  await until(() => sheet.querySelector('[data-model-action="download"]:disabled'));
});
