/*
 * Follows imports, caption reads and metadata reads on a simulated phone, mostly by scripting the
 * plugin's replies. The tests compare the recorded order of plugin operations as well as the
 * results, because cleanup on the phone shows only there. Blob addresses stand for the downloaded
 * file, so the import's real `fetch` can read them. Spies are restored after each test, and the
 * phone is replaced before each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installPhone, type Phone, PhoneError } from '../../simulator/phone/install';
import type { OriginalStatus } from './plugins';

let phone: Phone = installPhone();
const { importYouTubeOriginal, readYouTubeMetadata, readYouTubeTranscript } = await import('./originals');

const videoId = 'dQw4w9WgXcQ';
const film = URL.createObjectURL(new Blob(['film']));
const empty = URL.createObjectURL(new Blob([]));

beforeEach(() => {
  phone = installPhone();
});
afterEach(() => vi.restoreAllMocks());

const operations = () => phone.calls.map(({ operation }) => operation);
/**
 * Describes a finished job with a readable file; a test passes only the fields in which its case
 * differs.
 */
const answer = (status: Partial<OriginalStatus>) =>
  phone.script('YouTubeOriginal', 'status', () => ({ state: 'done', videoId, uri: film, ...status }));

test('an import polls until the file is there and leaves nothing behind on the phone', async () => {
  // Each poll takes one state, so `queued` leads to one pause of 700 ms and a second poll.
  const states = ['queued', 'done'];
  phone.script('YouTubeOriginal', 'status', () => ({
    state: states.shift(),
    videoId,
    uri: film,
    title: '바다',
    width: 1920,
  }));
  const onProgress = vi.fn();

  const { blob, ...rest } = await importYouTubeOriginal(videoId, { onProgress, startSec: 10, endSec: 25 });

  // The status names no range, so the requested 10 to 25 is reported; the missing height becomes
  // 0.
  expect(rest).toEqual({ videoId, title: '바다', width: 1920, height: 0, rangeStart: 10, rangeEnd: 25 });
  expect([blob.type, await blob.text()]).toEqual(['video/mp4', 'film']);
  expect(onProgress.mock.calls.map(([status]) => status.state)).toEqual(['queued', 'done']);
  // Success skips `cancel`, but `release` still runs from the `finally` block.
  expect(operations()).toEqual(['start', 'status', 'status', 'release']);
});

test('a range that ends before it begins asks for the whole video', async () => {
  answer({});
  expect(await importYouTubeOriginal(videoId, { startSec: 10, endSec: 5 })).not.toHaveProperty('rangeStart');
  // Since 5 is not after 10, neither bound is sent to the phone, not even the valid start.
  expect(phone.calls[0]?.argument).toEqual({ requestId: expect.any(String), videoId });

  // A range reported by the phone comes first, even when the caller asked for none.
  answer({ rangeStart: 3, rangeEnd: 9 });
  expect(await importYouTubeOriginal(videoId)).toMatchObject({ rangeStart: 3, rangeEnd: 9 });
});

// `start` fails before `download` is entered, and only `download` cancels and releases. The
// phone's error passes through with its code, as no signal was aborted.
test('a job that never started is neither cancelled nor released', async () => {
  phone.script('YouTubeOriginal', 'start', () => {
    throw new PhoneError('네트워크를 확인해주세요.', 'OFFLINE');
  });
  await expect(importYouTubeOriginal(videoId)).rejects.toMatchObject({
    message: '네트워크를 확인해주세요.',
    code: 'OFFLINE',
  });
  expect(operations()).toEqual(['start']);
});

// A stop during `start` comes before the abort listener exists, so the check ahead of the first
// poll throws and the `catch` block cancels. During `status` both the listener and the `catch`
// block ask to cancel, yet the shared promise lets only one call through.
test.for([
  { during: 'start', answer: async () => ({}), calls: ['start', 'cancel', 'release'] },
  {
    during: 'status',
    answer: () => Promise.reject(new PhoneError('Job cancelled', 'CANCELLED')),
    calls: ['start', 'status', 'cancel', 'release'],
  },
])('a stop during `$during` ends the job on the phone', async ({ during, answer, calls }) => {
  const stop = new AbortController();
  phone.script('YouTubeOriginal', during, () => {
    stop.abort();
    return answer();
  });
  await expect(importYouTubeOriginal(videoId, { signal: stop.signal })).rejects.toMatchObject({
    name: 'AbortError',
    message: '가져오기를 취소했어요.',
  });
  expect(operations()).toEqual(calls);
});

test('a stop while the file is fetched is a stop, not a broken file', async () => {
  const stop = new AbortController();
  // The simulated download would use `fetch` too.
  phone.script('YouTubeOriginal', 'start', () => ({}));
  answer({});
  // A failed fetch is first turned into a missing file. The signal must be checked before that is
  // reported, or the user would read that the file couldn't be opened.
  vi.spyOn(window, 'fetch').mockImplementation(async () => {
    stop.abort();
    throw new TypeError('Failed to fetch');
  });
  await expect(importYouTubeOriginal(videoId, { signal: stop.signal })).rejects.toThrow('가져오기를 취소했어요.');
  expect(operations()).toEqual(['start', 'status', 'cancel', 'release']);
});

// The video's id is checked before the state, so a finished job for another video is refused. A
// `cancelled` state without a stop by the user counts as a failure and keeps the phone's message.
test.for<[Partial<OriginalStatus>, string]>([
  [{ videoId: 'another-one' }, '선택한 영상과 가져온 영상이 일치하지 않아요.'],
  [{ state: 'error' }, '원본을 가져오지 못했어요.'],
  [{ state: 'cancelled', message: '저장 공간이 부족해요.' }, '저장 공간이 부족해요.'],
  [{ uri: 'file:///gone.mp4' }, '폰에 가져온 원본을 열지 못했어요.'],
  [{ uri: empty }, '2GB 이하 원본인지 확인해주세요.'],
])('the import answers %j with "%s" and cleans up', async ([status, message]) => {
  answer(status);
  await expect(importYouTubeOriginal(videoId)).rejects.toThrow(message);
  // One poll settles each case. A job that reports `done` is still cancelled when its file is of
  // no use, and the release comes last.
  expect(operations()).toEqual(['start', 'status', 'cancel', 'release']);
});

test('captions and metadata of something else are refused', async () => {
  // The id matches but the language doesn't: `en` came back for `ko`, which is enough to refuse
  // the captions.
  phone.script('YouTubeOriginal', 'captions', () => ({ videoId, language: 'en', segments: [] }));
  phone.script('YouTubeOriginal', 'metadata', () => ({ videoId: 'another-one' }));
  await expect(readYouTubeTranscript(videoId, 'ko')).rejects.toThrow('선택 영상의 자막을 확인하지 못했어요.');
  await expect(readYouTubeMetadata(videoId)).rejects.toThrow('다른 원본의 정보입니다.');
  await expect(readYouTubeMetadata('short')).rejects.toThrow('원본 영상 정보를 확인할 수 없어요.');
});

test('a stopped caption read ends at once and tells the phone', async () => {
  const stop = new AbortController();
  phone.script('YouTubeOriginal', 'captions', () => {
    stop.abort();
    // This reply never settles, so the read can end only through the race against the signal.
    return new Promise(() => undefined);
  });
  await expect(readYouTubeTranscript(videoId, 'ko', { signal: stop.signal })).rejects.toMatchObject({
    name: 'AbortError',
    message: '자막 가져오기를 취소했어요.',
  });
  const [read, cancel] = phone.calls;
  expect(cancel).toMatchObject({ operation: 'cancelCaptions' });
  // The cancel call carries just the request id; finding it within the read's argument shows that
  // both name the same job.
  expect(read?.argument).toMatchObject(cancel?.argument as object);
});
