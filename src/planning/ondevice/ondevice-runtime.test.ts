/*
 * Runs the model's download, its generations and the retries of `askModel` against a simulated
 * phone. The tests place a stop before, during or at the end of a step and then count the recorded
 * plugin calls, which shows what was really started or cancelled. The `phone` variable is replaced
 * before each test, and `callsOf` reads whichever phone is current.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone, PhoneError } from '../../../simulator/phone/install';

let phone: Phone = installPhone();
/**
 * Loaded after the phone is installed, which static imports could not be.
 */
const { onDeviceLlmBridge: bridge } = await import('../../bridge/native-platform');
const { cancelModelDownload, ensureOnDeviceModel, formatModelBytes } = await import('./model-download');
const { askModel, runNativeGenerate, runTask, UnusableReply } = await import('./ondevice-runtime');

beforeEach(() => {
  phone = installPhone({ downloadSeconds: 0.1 });
});

const callsOf = (operation: string) => phone.calls.filter(call => call.operation === operation).length;
const request = { requestId: 'one', systemPrompt: '', userPrompt: '답', maxTokens: 9, unloadAfter: false };

test('sizes are written in the largest unit that they fill', () => {
  // The units are powers of 1024: 1,274,396,384 bytes are 1.19GB, and 5,000,000 are 4.77MB,
  // written as 5MB. Negative and absent sizes count as nothing.
  expect([1_274_396_384, 5_000_000, 500, -1, undefined].map(formatModelBytes)).toEqual([
    '1.19GB',
    '5MB',
    '0KB',
    '0KB',
    '0KB',
  ]);
});

test('all wait for one download; a stop ends its own wait, and the last one the download', async () => {
  const [first, second] = [new AbortController(), new AbortController()];
  // Resolves when the second wait hears of a progress of 50, so the first stop surely falls in the
  // middle of the download.
  const half = Promise.withResolvers<void>();
  const onProgress = ({ download }: { download: number }) => download >= 50 && half.resolve();
  const waits = [
    ensureOnDeviceModel({ signal: first.signal }),
    ensureOnDeviceModel({ signal: second.signal, onProgress }),
  ];
  await half.promise;
  first.abort();
  await expect(waits[0]).rejects.toMatchObject({ name: 'AbortError', message: '모델 준비를 중지했어요.' });
  // The second caller still waits, so the phone must not be told to stop yet.
  expect(callsOf('cancelDownload')).toBe(0);
  second.abort();
  await expect(waits[1]).rejects.toMatchObject({ name: 'AbortError' });
  expect([callsOf('downloadModel'), callsOf('cancelDownload')]).toEqual([1, 1]);

  // At once again, while the phone may still be busy with the end of the first.
  expect(await ensureOnDeviceModel()).toMatchObject({ installed: true });
});

test('a stop before the download or the generation begins starts neither', async () => {
  const stop = new AbortController();
  // Progress is reported once before the download begins, and the stop is given from inside that
  // report.
  const stopped = ensureOnDeviceModel({ signal: stop.signal, onProgress: () => stop.abort() });
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError' });
  expect(callsOf('downloadModel')).toBe(0);

  await ensureOnDeviceModel();
  const late = new AbortController();
  const generation = runNativeGenerate(bridge, { ...request, signal: late.signal, onProgress: () => undefined });
  // The generation is still waiting for its progress listener here, so the check after that wait
  // is what keeps `generate` from being called.
  late.abort();
  await expect(generation).rejects.toMatchObject({ name: 'AbortError', message: '폰 AI 분석을 중지했어요.' });
  expect(callsOf('generate')).toBe(0);
});

// The second phone lacks space although 2,500,000,000 bytes are already there. Need and free space
// both round to 1.40GB in the message.
test.each([
  [{ supported: false }, '이 기기(64비트 ARM 미지원)에서는 폰 AI 모델을 실행할 수 없어요.'],
  [
    { supported: true, partialBytes: 2_500_000_000, freeBytes: 1_499_999_999 },
    '폰 AI 모델 설치에 최소 1.40GB 여유 저장 공간이 필요해요. (현재 여유 1.40GB)',
  ],
])('a phone that can not have the model says why: %j', async (info, message) => {
  phone.script('OnDeviceLlm', 'modelInfo', () => info);
  await expect(ensureOnDeviceModel()).rejects.toThrow(message);
});

test('a download that ends without a model is no success, and after a stop no failure', async () => {
  phone.script('OnDeviceLlm', 'downloadModel', () => ({ installed: false }));
  await expect(ensureOnDeviceModel()).rejects.toThrow('폰 AI 모델 설치를 확인하지 못했어요. 다시 시도해주세요.');

  // The phone gives the same answer as above, but a stop during the download turns the failure
  // into an AbortError.
  phone.script('OnDeviceLlm', 'downloadModel', async () => {
    cancelModelDownload(bridge);
    return { installed: false };
  });
  await expect(ensureOnDeviceModel()).rejects.toMatchObject({ name: 'AbortError' });
});

test('a generation is stopped by its id, and a reply to another request is refused', async () => {
  await ensureOnDeviceModel();
  const stop = new AbortController();
  // The first progress report triggers the stop, so the generation is already running and has to
  // be cancelled on the phone.
  const onProgress = () => stop.abort();
  await expect(runNativeGenerate(bridge, { ...request, signal: stop.signal, onProgress })).rejects.toMatchObject({
    name: 'AbortError',
  });
  const cancel = { plugin: 'OnDeviceLlm', operation: 'cancelGenerate', argument: { requestId: 'one' } };
  expect(phone.calls).toContainEqual(cancel);

  phone.script('OnDeviceLlm', 'generate', () => ({ requestId: 'two', content: '답' }));
  await expect(runNativeGenerate(bridge, request)).rejects.toMatchObject({ code: 'RESPONSE_MISMATCH' });
});

test('the model leaves the memory after the last task', async () => {
  // The gate keeps the long task open while a short one starts and ends beside it.
  const gate = Promise.withResolvers<void>();
  const long = runTask({}, () => gate.promise);
  await runTask({}, async () => undefined);
  expect(callsOf('unload')).toBe(0);
  // The long task ends by failing, which shows that a failed task is counted down as well and
  // frees the model.
  gate.reject(new Error('실패'));
  await expect(long).rejects.toThrow('실패');
  expect(callsOf('unload')).toBe(1);
});

test('a refused reply is asked for once more with what was wrong; a failing phone is not asked again', async () => {
  // Records each correction that the system prompt is given.
  const system = vi.fn((correction?: string) => String(correction));
  const prompt = { requestId: 'p-', system, user: '답', maxTokens: 9, wanted: 'Return JSON.', failure: '못 읽었어요.' };
  // Makes a check that refuses every reply with this message.
  const refuse = (message: string) => () => {
    throw new Error(message);
  };
  await runTask({}, async () => {
    await expect(askModel(bridge, prompt, refuse('너무 길어요.'))).rejects.toThrow(new UnusableReply('너무 길어요.'));
    await expect(askModel(bridge, prompt, refuse(''))).rejects.toThrow(new UnusableReply('못 읽었어요.'));
    // Each `askModel` starts without a correction and asks twice. An empty message is replaced by
    // `wanted` for the model and by `failure` for the user.
    expect(system.mock.calls).toEqual([[undefined], ['너무 길어요.'], [undefined], ['Return JSON.']]);

    phone.script('OnDeviceLlm', 'generate', () => {
      throw new PhoneError('메모리가 부족해요.', 'NO_MEMORY');
    });
    await expect(askModel(bridge, prompt, reply => reply)).rejects.toMatchObject({ code: 'NO_MEMORY' });
    // Four calls came from the two refused prompts and one from this: an error of the phone ends
    // the attempts at once.
    expect(system).toHaveBeenCalledTimes(5);
  });
});
