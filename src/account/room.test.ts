import { expect, onTestFinished, test } from 'vitest';
import { installPhone } from '../../simulator/phone/install';
import { PhoneError } from '../../simulator/phone/plugin';

const phone = installPhone();
const { roomWithSheet } = await import('./testing');

test('on the phone a sign-in outlives a restart until the sign-out, and no script is loaded', async () => {
  const first = roomWithSheet();
  await first.press('account-login');
  expect(first.dialog.textContent).toContain('김하루');
  first.dialog.close();

  const { room, press } = roomWithSheet();
  room.start?.();
  await expect.poll(() => room.services?.readAccount().user?.name).toBe('김하루');
  await press('account-logout');
  await press('account-refresh');
  expect(room.services?.readAccount().user).toBeNull();
  expect(document.querySelector('script[src*="gsi"]')).toBeNull();
});

test.each([
  ['CANCELLED', undefined],
  ['GOOGLE_TOKEN_INVALID', 'Google 계정을 다시 선택해 로그인해주세요.'],
  ['ACCOUNT_MISMATCH', '선택한 Google 계정과 로그인된 계정이 달라요. 사용할 계정으로 다시 로그인해주세요.'],
  ['SOMETHING_NEW', '계정을 확인하지 못했어요. 네트워크를 확인하고 다시 시도해주세요.'],
])('a picker that ends with %s', async (code, sentence) => {
  onTestFinished(phone.script('AccountSignIn', 'signIn', () => Promise.reject(new PhoneError('', code))));
  const { dialog, press } = roomWithSheet();
  onTestFinished(() => dialog.remove());
  await press('account-login');
  expect([dialog.open, dialog.querySelector('.error')?.textContent]).toEqual([sentence !== undefined, sentence]);
});
