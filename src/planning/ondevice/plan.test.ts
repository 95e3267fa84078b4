/*
 * Plans clips from an invented ten-minute transcript and checks that the plan is sound whatever
 * the model picks or however its reply is damaged. Most tests use the simulated phone; those with
 * damaged replies pass in their own bridge that repeats one fixed text. Such a reply is built by
 * goodReply() from the candidates of a real request, then spoiled, and outcomeOf() reduces the
 * result to nothing for a good plan or to the error message.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ReplyFault, spoil } from '../../../simulator/language/faults';
import { installPhone, type Phone } from '../../../simulator/phone/install';
import type { GenerateRequest, OnDeviceLlmPlugin } from '../../bridge/plugins';
import type { PlanInput, PlanningProgress, ShortsPlan } from '../../model/planning';

/**
 * Installed before the imports below, so that the planner's modules load with a phone present.
 */
let phone: Phone = installPhone({ downloadSeconds: 0.01 });
const { planShortsOnDevice } = await import('./ondevice-plan');
const { overlapsMostly } = await import('../../speech/transcript/semantic-highlights');

beforeEach(() => {
  phone = installPhone({ downloadSeconds: 0.01 });
});
afterEach(() => void vi.unstubAllGlobals());

const things =
  '세럼 크림 수건 물병 베개 이불 창문 커튼 화분 의자 책상 조명 가방 신발 모자 장갑 우산 지갑 시계 안경'.split(' ');

/** Seven short sentences close together, then one every 12 seconds until the tenth minute. */
const segments = [
  ...Array.from({ length: 7 }, (_, index) => ({ start: 20 + 8 * index, length: 7.8 })),
  ...Array.from({ length: 39 }, (_, index) => ({ start: 100 + 12 * index, length: 8 })),
].map(({ start, length }, index) => {
  // The 20 words repeat over 46 sentences, and the running number keeps each sentence different.
  const thing = things[index % things.length] ?? '';
  const text = `${thing} ${index + 1}번은 깨끗한 물로 닦고 그늘에서 말리면 오래 쓸 수 있습니다.`;
  // The sentence's time is shared equally among its words. The offset is the word's place in the
  // text: the second word after "세럼" starts at 2 + 1 = 3, the 1 being the space.
  const words = text.split(' ').map((word, place, all) => ({
    text: word,
    offset: all.slice(0, place).join(' ').length + (place ? 1 : 0),
    start: start + (place * length) / all.length,
    end: start + ((place + 1) * length) / all.length,
  }));
  return { start, end: start + length, text, words, timing: 'word' as const };
});

const input = (count: number): PlanInput => ({ duration: 600, count, length: 60, language: 'korean', segments });

/**
 * Holds for plans of any wanted count. The limit of 60 seconds is fixed, so it is looser than the
 * request where a test asks for 45.
 */
function expectClips({ clips }: ShortsPlan, count: number): void {
  expect(clips).toHaveLength(count);
  // toSorted() makes a copy, so equality means the clips already came in order of time.
  expect(clips.toSorted((a, b) => a.start - b.start)).toEqual(clips);
  // Each clip is compared with those after it, which covers every pair once.
  expect(clips.some((clip, index) => clips.slice(index + 1).some(other => overlapsMostly(clip, other)))).toBe(false);
  expect(clips.every(({ end, start }) => end - start <= 60)).toBe(true);
  expect(clips[0]?.subtitleCues[0]).toMatchObject({ timing: 'word' });
}

const generations = () =>
  phone.calls.filter(({ operation }) => operation === 'generate').map(({ argument }) => argument as GenerateRequest);

/** The model picks the candidate in this place of those that it is offered. */
function pickAt(place: number): void {
  phone.script('OnDeviceLlm', 'generate', argument => {
    const { requestId, userPrompt } = argument as GenerateRequest;
    const { candidates } = JSON.parse(userPrompt);
    // The place is clamped to the list: place 3 among two candidates picks the second. Headline
    // and reason are taken from the candidate's own text, so they are in the language of the
    // speech.
    const { id, text } = candidates[Math.min(place, candidates.length - 1)];
    const clip = { candidateId: id, headline: text.slice(0, 20), reason: text.slice(0, 30), hooks: [] };
    return { requestId, content: JSON.stringify({ clip }) };
  });
}

test.each([0, 1, 3])('the phone plans as many clips as are wanted, whichever the model picks (%i)', async place => {
  pickAt(place);
  for (let count = 1; count <= 10; count++) expectClips(await planShortsOnDevice(input(count)), count);

  // Speech without a pause: a long clip can take the room of two.
  const talk = segments.slice(0, 22).map((segment, index) => ({ ...segment, start: 8 * index, end: 8 * index + 8 }));
  // Twenty-two sentences of 8 seconds fill 176 seconds. Five clips of 45 would need 225 and eight
  // would need 360, so they cannot all have full length side by side.
  const short = { duration: 176, length: 45, segments: talk };
  for (const count of [3, 5, 8]) expectClips(await planShortsOnDevice({ ...input(count), ...short }), count);
});

test('a plan on the phone tells how far it is and corrects its subtitles', async () => {
  const progress: PlanningProgress[] = [];
  const onProgress = (state: PlanningProgress) => progress.push(state);
  const source = { ...input(2), sourceTitle: '살림 비법 모음', polishSubtitles: true };
  // Nothing is scripted here; the simulated model answers both the choice of clips and the
  // subtitle correction.
  const plan = await planShortsOnDevice(source, { onProgress });
  expectClips(plan, 2);
  expect(plan.engine).toBe('kvb-ondevice-v1');
  expect(plan.clips.every(({ note }) => note.startsWith('폰 AI 편집 기획 · '))).toBe(true);
  const messages = progress.map(({ message }) => message);
  expect(messages).toContain('폰 AI가 쇼츠 구간 2/2을 고르는 중…');
  expect(messages).toContain('폰 AI 모델을 메모리에 올리는 중…');
  expect(messages.at(-1)).toBe('폰 AI 편집 기획이 완료됐어요.');
  expect(generations().map(({ userPrompt }) => userPrompt)).not.toContain('words');
});

test('a plan can be stopped at any moment', async () => {
  // Each round stops one report later than the last. The loop has no limit of its own and ends
  // when a plan comes back.
  for (let moment = 0; ; moment++) {
    // A new phone each round, so the calls checked below belong to this round alone.
    phone = installPhone({ downloadSeconds: 0.01 });
    const stop = new AbortController();
    let reports = 0;
    const onProgress = () => {
      // The comparison is true for exactly one report, so the stop is given once.
      if (reports++ === moment) stop.abort();
    };
    const options = { signal: stop.signal, onProgress };
    // The error is returned as a value; having no clips, it goes on to the checks below.
    const outcome = await planShortsOnDevice({ ...input(2), polishSubtitles: true }, options).catch(error => error);
    // The last report is that of the finished plan.
    if (outcome.clips) break;
    expect(outcome.name).toBe('AbortError');
    // An unload is required only once the model has been asked for something.
    const isStarted = generations().length > 0;
    if (isStarted) expect(phone.calls.some(({ operation }) => operation === 'unload')).toBe(true);
  }
});

/** A phone that gives this reply to everything. */
function dictated(content: string): OnDeviceLlmPlugin {
  // The model counts as installed, so these plans need no download.
  const info = {
    supported: true,
    installed: true,
    partialBytes: 0,
    requiredFreeBytes: 0,
    freeBytes: 0,
    expectedBytes: 1,
  };
  const nothing = async () => undefined;
  return {
    modelInfo: async () => info,
    downloadModel: async () => info,
    cancelDownload: nothing,
    deleteModel: nothing,
    generate: async ({ requestId }) => ({ requestId, content }),
    cancelGenerate: nothing,
    unload: nothing,
    addListener: async () => ({ remove: nothing }),
  };
}

/**
 * Runs one plan to see which candidates this input offers, because a reply is accepted only with
 * an id from that list.
 */
async function goodReply(): Promise<string> {
  await planShortsOnDevice(input(1));
  const [request] = generations();
  const { candidates } = JSON.parse(request?.userPrompt ?? '');
  const [{ id, text }] = candidates;
  return JSON.stringify({
    clip: { candidateId: id, headline: text.slice(0, 20), reason: '방법이 담겨 있어요.', hooks: ['꼭 보세요'] },
  });
}

/**
 * With both handlers in one then(), a failed expectation in the first is not caught by the second.
 * A bad plan therefore fails the test and does not pass for an error message.
 */
const outcomeOf = (reply: string) =>
  planShortsOnDevice(input(1), { bridge: dictated(reply) }).then(
    plan => expectClips(plan, 1),
    (error: Error) => error.message,
  );

test('of 500 damaged replies each gives a plan or a sentence', async () => {
  const reply = await goodReply();
  let seed = 1;
  const random = (below: number) => {
    // A fixed seed repeats the same damage in every run. The product stays below 2^53, so the
    // arithmetic is exact; the first value is 48271, which gives round 0 two changes.
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  const pieces = ['"', '{', '}', '[', ']', ',', ':', '\\', 'null', '-1', '1e999', '\n', '가', ' ', '{}', '[]', 'true'];
  let plans = 0;
  for (let round = 0; round < 500; round++) {
    let damaged = reply;
    for (let times = 1 + random(3); times; times--) {
      const at = random(damaged.length);
      // Puts a piece in place of zero to five characters.
      damaged = damaged.slice(0, at) + pieces[random(pieces.length)] + damaged.slice(at + random(6));
    }
    // About one reply in four is also cut off at a random place, possibly down to nothing.
    const message = await outcomeOf(random(4) ? damaged : damaged.slice(0, random(damaged.length)));
    if (message === undefined) plans++;
    else expect(message).toMatch(/^폰 AI 편집안 검증 실패: .*[가-힣]/);
  }
  // Both bounds matter: they show that the damage neither ruins nearly every reply nor leaves
  // nearly all usable.
  expect(plans).toBeGreaterThan(50);
  expect(plans).toBeLessThan(450);
});

test.each<[ReplyFault, string | undefined]>([
  ['in prose', undefined],
  ['cut off', '유효한 JSON 형식으로'],
  ['twice', '유효한 JSON 형식으로'],
  ['wrong ids', 'candidateId는 ['],
  ['wrong language', '제목과 후킹은 선택한 원본 언어로'],
  ['too long', undefined],
])('a reply %s', async (fault, sentence) => {
  const message = await outcomeOf(spoil(await goodReply(), fault));
  // Rows without a sentence rely on the check inside outcomeOf(), which runs whenever a plan comes
  // back.
  if (sentence) expect(message).toContain(`폰 AI 편집안 검증 실패: ${sentence}`);
});
