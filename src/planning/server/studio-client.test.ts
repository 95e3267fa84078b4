/*
 * Drives the studio client against a simulated server through a stubbed `fetch`, so that the
 * choice of address, the polling and the checks of the reply run together. `connect` puts one
 * address on the network, and `askRoute` turns a request into a call of the simulator's route. The
 * tests share `server`, which is made anew before each of them and which a test may replace or
 * give faults before it starts a job. Because the timers are fake, work that waits has to go
 * through `soon`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ReplyFault } from '../../../simulator/language/faults';
import { type StudioServer, studioServer } from '../../../simulator/server/studio';
import type { PlanInput } from '../../model/planning';
import { SERVER_KEY } from '../../shared/server-address';
import {
  dubWithServer,
  planWithServer,
  recommendRankingCopyWithServer,
  serverAiStatus,
  translateTopicWithServer,
  translateWithServer,
} from './studio-client';

const loopback = 'http://127.0.0.1:5190';
let server: StudioServer;

/** The network, with one server in it. */
function connect(address = loopback, answer = askRoute): void {
  vi.stubGlobal('fetch', async (target: string, init: RequestInit) => {
    const url = new URL(target);
    // Any other origin fails as `fetch` does without a connection; the client turns this into
    // `NETWORK_ERROR`.
    if (url.origin !== address) throw new TypeError('Failed to fetch');
    const { status = 200, body } = await answer(url, init);
    // For a body of undefined, `JSON.stringify` gives undefined instead of a string; that is how
    // the case without JSON comes about.
    return { status, text: async () => JSON.stringify(body) };
  });
}

async function askRoute(url: URL, { method, headers, body, signal }: RequestInit) {
  // The keys look like `POST /api/studio/plan`. An error thrown here reaches the client as a
  // failed connection, so an unknown route shows up in a test as `NETWORK_ERROR`.
  const route = server.routes[`${method} ${url.pathname}`];
  if (!route || !signal) throw new Error(`${method} ${url} is not served.`);
  // `Headers` puts the names in lower case, so the routes find `Prefer` under `prefer`.
  const sent = Object.fromEntries(Array.from(new Headers(headers)));
  return route({ url, headers: sent, body: body ? JSON.parse(String(body)) : undefined, signal });
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  server = studioServer();
  connect();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // The entered address is stored here and would otherwise send the next test to a server that is
  // not connected.
  localStorage.clear();
});

/** The outcome, without the waits between. */
async function soon<Result>(work: Promise<Result>): Promise<Result> {
  // Keeps a failure during the timer run from counting as unhandled; the promise that is returned
  // still rejects for the caller.
  work.catch(() => undefined);
  await vi.runAllTimersAsync();
  return work;
}

const segments = Array.from({ length: 48 }, (_, index) => {
  // Ten seconds of speech and two of silence in turn: the first segment is 10 to 20, the last 574
  // to 584, inside the duration of 600.
  const [start, end] = [12 * index + 10, 12 * index + 20];
  const text = `${index + 1}번 물건은 깨끗한 물로 닦고 그늘에서 말리면 오래 쓸 수 있습니다.`;
  return { start, end, text, words: [{ start, end, text, offset: 0 }], timing: 'word' as const };
});
const input = (count: number): PlanInput => ({ duration: 600, count, length: 60, language: 'korean', segments });

test('the server plans 1 to 10 clips and never sees the times of words', async () => {
  for (let count = 1; count <= 10; count++) {
    const onProgress = vi.fn();
    const { clips, engine } = await soon(planWithServer(input(count), { onProgress }));
    expect([clips.length, engine]).toEqual([count, 'qwen2.5:7b']);
    // The server gets only start, end and text of a segment, so word timing in a clip shows that
    // the client has put its own segments back in.
    expect(clips[0]?.subtitleCues[0]).toMatchObject({ timing: 'word' });
    // `waiting` is reported by the client before it sends anything; the other phases come from the
    // server's replies.
    expect(onProgress.mock.calls.map(([{ phase }]) => phase)).toEqual(['waiting', 'queued', 'queued', 'selecting']);
  }
  expect(JSON.stringify(server.started)).not.toContain('words');
});

test('another model may answer only when this very server has said so', async () => {
  const policies = async () => {
    await soon(planWithServer(input(1)));
    return server.started.at(-1)?.body.plannerPolicy;
  };
  server = studioServer({ routingPolicy: 'qwen-first-openai-v1' });
  // What the connection module has learnt outlives a test, so this needs that no earlier test has
  // asked this address for its status.
  expect(await policies()).toBeUndefined();
  await soon(serverAiStatus());
  expect(await policies()).toBe('qwen-first-openai-v1');

  localStorage.setItem(SERVER_KEY, 'http://192.168.0.7:5190');
  connect('http://192.168.0.7:5190');
  // The policy belongs to the address that was asked; a newly entered address has none until its
  // own status is read.
  expect(await policies()).toBeUndefined();
  server = studioServer({ routingPolicy: 'ondevice-gguf-v1' });
  await soon(serverAiStatus());
  // This server has been asked, but it names a policy other than the one the client knows, so none
  // is sent.
  expect(await policies()).toBeUndefined();
});

test.each<[string, Parameters<typeof connect>[1], object]>([
  ['no connection', () => Promise.reject(new TypeError('Failed to fetch')), { code: 'NETWORK_ERROR' }],
  ['silence', () => new Promise(() => undefined), { code: 'TIMEOUT' }],
  ['a list', async () => ({ body: [] }), { code: 'INVALID_RESPONSE' }],
  ['no JSON', async () => ({ body: undefined }), { code: 'INVALID_RESPONSE' }],
  ['a refusal', async () => ({ status: 503, body: {} }), { code: 'HTTP_ERROR' }],
  [
    'its own words',
    async () => ({ status: 500, body: { error: '쉬는 중이에요.', code: 'REST' } }),
    { message: '쉬는 중이에요.', code: 'REST' },
  ],
])('%s instead of an answer', async (_, answer, failure) => {
  // In the case of silence the answer never settles; the start timeout of 370,000 ms ends it,
  // which the fake clock runs through.
  connect(loopback, answer);
  const error = await soon(planWithServer(input(1))).catch(reason => reason);
  expect(error).toMatchObject(failure);
  expect(error.message).toMatch(/요\.$/);
});

test('a stop gives the job up once, at the server that it was started on', async () => {
  const stop = new AbortController();
  server.faults.stuck = true;
  const plan = planWithServer(input(1), {
    signal: stop.signal,
    onProgress({ phase }) {
      if (phase !== 'selecting') return;
      // The address changes just before the stop. A cancel that read the setting again would go to
      // an origin that the stub refuses, and `cancelled` would stay empty.
      localStorage.setItem(SERVER_KEY, 'http://10.0.0.1:5190');
      stop.abort();
    },
  });
  await expect(soon(plan)).rejects.toMatchObject({ name: 'AbortError' });
  expect(server.cancelled).toEqual([server.started[0]?.body.requestId]);
});

test.each<[ReplyFault, string]>([
  ['cut off', 'AI가 읽을 수 없는 답을 했어요.'],
  ['wrong ids', '앱과 서버의'],
  ['wrong language', '선택한 서버 AI 모델의 응답이 아니에요.'],
])('a plan %s ends with a sentence', async (fault, message) => {
  server.faults.reply = fault;
  await expect(soon(planWithServer(input(2)))).rejects.toThrow(message);
});

test('subtitles go four at a time', async () => {
  const cues = Array.from({ length: 9 }, (_, index) => ({ start: index, end: index + 1, text: `${index}번 이야기` }));
  const onProgress = vi.fn();
  const texts = await soon(translateWithServer(cues, { target: 'en', onProgress }));
  // Each text carries the index of its cue, so the digits show that the order holds across the
  // three jobs, although the ids restart in each.
  expect(texts.map(text => Number(/\d/.exec(text)?.[0]))).toEqual(cues.map(({ start }) => start));
  // Progress is told before a job, not after it, so 9 / 9 is never shown.
  expect(onProgress.mock.calls).toEqual([0, 4, 8].map(done => [`제목·자막 번역 중 · ${done} / 9`]));
  expect(server.started.map(({ body }) => (body.cues as object[]).length)).toEqual([4, 4, 1]);
  // Without cues no job starts and no timer is set, so `soon` isn't needed.
  expect(await translateWithServer([], {})).toEqual([]);
});

test('topics, scenes of a ranking and voices', async () => {
  expect(await soon(translateTopicWithServer('여름 캠핑', 'ja'))).toMatchObject({ target: 'ja', model: 'qwen2.5:7b' });
  const rows = [3, 1].map(rank => ({ rank, sourceTitle: `강아지 ${rank}` }));
  // The rows come back in the order they were given, not sorted by rank.
  expect((await soon(recommendRankingCopyWithServer(rows, 'en'))).map(({ rank }) => rank)).toEqual([3, 1]);

  const cuts = [{ start: 3, end: 5, texts: ['안녕하세요.'] }];
  const onProgress = vi.fn();
  const request = { language: 'ko', speaker: 'Sohee', profile: 'custom-voice-cpu-bf16-v1', cuts } as const;
  const voice = dubWithServer(request, { onProgress });
  // The cut from 3 to 5 lasts 2, while its cue keeps the start of the cut, 3, instead of counting
  // from 0.
  expect(await soon(voice)).toMatchObject({ speaker: 'Sohee', duration: 2, cues: [{ text: '안녕하세요.', start: 3 }] });
  expect(onProgress.mock.lastCall?.[0]).toMatchObject({ phase: 'synthesizing' });
});

test('what is no address of a server is refused before anything is sent', async () => {
  localStorage.setItem(SERVER_KEY, 'http://example.com');
  // The address is checked before a request or a timer starts, so the failure comes without
  // running the clock.
  await expect(serverAiStatus()).rejects.toThrow('외부 서버는 HTTPS');
  localStorage.setItem(SERVER_KEY, 'https://example.com/studio');
  await expect(planWithServer(input(1))).rejects.toThrow('서버의 기본 주소만 입력해주세요.');
});
