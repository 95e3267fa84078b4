/*
 * Checks the writing of upload copy through the account plugin of a simulated phone: the good
 * reply, one without proof of its origin, a stop and coded failures. A fresh phone with a
 * signed-in account stands ready before each test, and `phone.script` replaces the answer to one
 * operation.
 */
import { beforeEach, expect, test } from 'vitest';
import { installPhone, type Phone, PhoneError } from '../../../simulator/phone/install';

let phone: Phone = installPhone();
/**
 * Imported only after the phone is installed, because the client registers its plugin while it
 * loads; static imports would run first.
 */
const { accountBridge } = await import('../../bridge/native-platform');
const { uploadCopyWithServer } = await import('./upload-copy-client');

beforeEach(async () => {
  phone = installPhone();
  await accountBridge.signIn();
});

const source = { headline: '여름 피부 관리', segments: [{ start: 0, end: 4, text: '세럼을 바르세요.' }] };
const callsOf = (operation: string) => phone.calls.filter(call => call.operation === operation).length;

test('the signed-in account gets its copy, and only from the server that it was asked of', async () => {
  expect(await uploadCopyWithServer(source)).toMatchObject({ title: '여름 피부 관리' });

  // This reply names no location and no execution, so its text is refused although title and
  // description are there.
  phone.script('AccountAuth', 'uploadCopy', () => ({ title: '다른 제목', description: '설명', model: 'gemma2:2b' }));
  await expect(uploadCopyWithServer(source)).rejects.toThrow('오라클 AI 응답을 확인하지 못했어요.');
});

test('a stop ends the wait at once, whatever the server does later', async () => {
  const pending = Promise.withResolvers<never>();
  phone.script('AccountAuth', 'uploadCopy', () => pending.promise);
  const stop = new AbortController();
  const copy = uploadCopyWithServer(source, { signal: stop.signal });
  stop.abort();
  await expect(copy).rejects.toMatchObject({ name: 'AbortError', message: '문구 생성을 중지했어요.' });
  // The start never settled, so the queue has no job to cancel yet; the one call comes from the
  // client's own error path.
  expect(callsOf('cancelUploadCopy')).toBe(1);
  // An unheard failure would fail the test run.
  pending.reject(new Error('늦은 실패'));
  await new Promise(resolve => setTimeout(resolve));
});

// `CANCELLED` from the plugin counts as a stop even though no signal was aborted; other codes pass
// through unchanged.
test.each([
  ['CANCELLED', { name: 'AbortError', message: '문구 생성을 중지했어요.' }],
  ['AUTH_EXPIRED', { code: 'AUTH_EXPIRED', message: '로그인이 끝났어요.' }],
])('the code %s', async (code, failure) => {
  phone.script('AccountAuth', 'uploadCopy', () => {
    throw new PhoneError('로그인이 끝났어요.', code);
  });
  await expect(uploadCopyWithServer(source)).rejects.toMatchObject(failure);
});
