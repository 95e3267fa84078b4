/*
 * Checks how the wait for a queued job ends: with its result, or with a failure or a stop that
 * also cancels the job. The scenarios of a wait go through `follow`, which feeds scripted poll
 * answers to `awaitQueuedResult` and runs the fake timers until none is left, so 18 minutes of
 * polling pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { awaitQueuedResult, queueWaitMessage, type ServerReply } from './server-queue';

// The deadline is measured with `performance.now()`, so that clock has to move with the faked
// timers; otherwise the job without an end would go on asking.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

const accepted = { accepted: true, requestId: 'mine', phase: 'queued', queuePosition: 2 };

/** Follows a job whose server gives these answers, the last one for ever. */
async function follow(first: ServerReply, answers: (ServerReply | Error)[], signal?: AbortSignal) {
  const cancel = vi.fn();
  const onProgress = vi.fn();
  const poll = vi.fn(async () => {
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    if (answer instanceof Error) throw answer;
    return answer ?? {};
  });
  // The failure becomes the outcome right here: it would otherwise be an unhandled rejection while
  // the timers still run.
  const outcome = awaitQueuedResult(first, { requestId: 'mine', poll, cancel, signal, onProgress }).catch(
    error => error,
  );
  await vi.runAllTimersAsync();
  return { outcome: await outcome, cancel, onProgress, poll };
}

const offline = Object.assign(new Error('연결하지 못했어요.'), { code: 'NETWORK_ERROR' });
const result = { title: '제목' };

test('a server that answers at once is not asked again', async () => {
  const { outcome, poll } = await follow(result, []);
  expect(outcome).toBe(result);
  expect(poll).not.toHaveBeenCalled();
});

test('two lost questions are shown and forgiven', async () => {
  const { outcome, onProgress, cancel } = await follow(accepted, [offline, offline, { found: true, result }]);
  expect(outcome).toBe(result);
  // The accepted reply is reported first, without `reachable`; each lost question then repeats
  // that state with `reachable: false`. The result itself is not reported.
  expect(onProgress.mock.calls.map(([state]) => state.reachable)).toEqual([undefined, false, false]);
  expect(cancel).not.toHaveBeenCalled();
});

test.each([
  ['a third lost question', [offline], { code: 'NETWORK_ERROR' }, 3],
  ['an ended sign-in', [Object.assign(new Error(), { code: 'AUTH_EXPIRED' })], { code: 'AUTH_EXPIRED' }, 1],
  ['an answer for another job', [{ found: true, requestId: 'other' }], { code: 'RESPONSE_MISMATCH' }, 1],
  ['a result of another job', [{ found: true, result: { requestId: 'other' } }], { code: 'RESPONSE_MISMATCH' }, 1],
  ['a forgotten job', [{ found: false }], { code: 'JOB_NOT_FOUND' }, 1],
  [
    'a failed job',
    [{ found: true, error: '만들지 못했어요.', code: 'BUSY' }],
    { message: '만들지 못했어요.', code: 'BUSY' },
    1,
  ],
  ['a job without an end', [{ found: true, phase: 'selecting' }], { code: 'TIMEOUT' }, 720],
])('%s ends the wait and the job', async (_, answers, failure, questions) => {
  const { outcome, cancel, poll } = await follow(accepted, answers);
  expect(outcome).toMatchObject(failure);
  expect(cancel).toHaveBeenCalledOnce();
  // A job without an end is asked every 1500 ms for 18 minutes: 1,080,000 / 1500 = 720. The
  // deadline is checked before the next pause, so there is no question 721.
  expect(poll).toHaveBeenCalledTimes(questions);
});

test('a stop ends the pause between two questions', async () => {
  const stop = new AbortController();
  // At 100 ms the first pause of 1500 ms is still running, so the stop comes before any question.
  setTimeout(() => stop.abort(), 100);
  const { outcome, cancel, poll } = await follow(accepted, [{ found: true }], stop.signal);
  expect(outcome).toMatchObject({ name: 'AbortError', message: '요청을 중지했어요.' });
  expect(cancel).toHaveBeenCalledOnce();
  expect(poll).not.toHaveBeenCalled();
});

test('a place in the queue counts from one', () => {
  // 2.7 is rounded down to 2; a missing position counts as 1.
  expect(queueWaitMessage({ queuePosition: 2.7 })).toBe('서버 대기 중 · 2번째예요. 차례가 되면 자동으로 시작해요.');
  expect(queueWaitMessage({})).toContain('1번째');
});
