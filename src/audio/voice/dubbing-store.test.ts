/*
 * Checks how voices are made, kept on the device and played. `prepareDubbing` asks the given
 * generator only when the store has no voice of the project's engine, and `loadDubbing` finds a
 * voice by a key computed from the project's current texts. The last two tests leave the store
 * aside and check the length of the audio and how it follows a video player.
 */
import { expect, test, vi } from 'vitest';
import { shortOf } from '../../language/testing';
import type { DubbingAsset, DubbingEngine } from '../../model/sound';
import { createDubbingAudio, followDubbingPlayback } from './dubbing-playback';
import { loadDubbing, prepareDubbing, storeDubbing } from './dubbing-store';
import { testEngine } from './testing';

/** A short with a voice. Each test gives it a text of its own, as the voices stay on the device. */
const shortThatSays = (text: string, engine?: DubbingEngine) =>
  shortOf([{ start: 0, end: 2, text }], {
    end: 2,
    dubbing: { mode: 'translated', speaker: 'Sohee', language: 'ko', engine },
  });

test('a voice is made once, and found again as long as the texts stay', async () => {
  const project = shortThatSays('한 번만 만들어요');
  const generate = testEngine();
  const voice = await prepareDubbing(project, { generate });
  // The same creation time shows that the stored voice came back and not a second one that is
  // equal to it.
  expect(await prepareDubbing(project, { generate })).toMatchObject({ createdAt: voice.createdAt });
  expect(generate).toHaveBeenCalledOnce();
  expect(voice.blob.type).toBe('audio/wav');
  expect(await loadDubbing(project)).toMatchObject({ key: voice.key, engine: 'qwen' });
  expect(await loadDubbing(shortThatSays('다른 말이에요'))).toBeUndefined();
  expect(await loadDubbing({ ...project, dubbing: { mode: 'original' } })).toBeUndefined();
});

test('the voice of another engine is never taken, and stays until the new one is applied', async () => {
  const text = '엔진을 바꿔요';
  // The engine is not part of the key, so both projects compete for a single place in the store.
  const [server, phone] = [shortThatSays(text), shortThatSays(text, 'ondevice')];
  const applied = await prepareDubbing(server, { generate: testEngine() });
  // The place is taken by the server's voice, so this one is only handed back. It replaces the
  // other when `storeDubbing` is called below.
  const preview = await prepareDubbing(phone, { generate: testEngine() });
  expect(preview).toMatchObject({ key: applied.key, engine: 'ondevice' });
  expect(await loadDubbing(server)).toMatchObject({ engine: 'qwen' });
  expect(await loadDubbing(phone)).toBeUndefined();
  await storeDubbing(preview);
  expect(await loadDubbing(phone)).toMatchObject({ engine: 'ondevice' });
  expect(await loadDubbing(server)).toBeUndefined();
});

test('a stop and a wrong answer store nothing', async () => {
  const project = shortThatSays('멈춰요');
  const stop = new AbortController();
  const engine = testEngine();
  // The stop comes when the store has already been found empty, so it hits the making of the voice
  // and not the lookup before it.
  const generate: typeof engine = vi.fn((request, options) => {
    stop.abort();
    return engine(request, options);
  });
  await expect(prepareDubbing(project, { generate, signal: stop.signal })).rejects.toMatchObject({
    name: 'AbortError',
  });
  await expect(prepareDubbing(project, { generate: async () => ({}) })).rejects.toThrow('번역 음성 응답을');
  expect(await loadDubbing(project)).toBeUndefined();
});

test('a voice of another length than it says is not played', async () => {
  const voice = await prepareDubbing(shortThatSays('길이가 달라요'), { generate: testEngine() });
  // Only the stated duration changes, the audio stays the same. A small difference is forgiven:
  // 2.03 still plays, 2.04 doesn't.
  const say = async (duration: number) =>
    (await createDubbingAudio({ ...voice, duration } satisfies DubbingAsset)).close();
  await say(2.03);
  await expect(say(2.04)).rejects.toThrow('번역 음성 파일 길이가 올바르지 않아요.');
});

test('the voice stands still with the player and goes on at the output time', () => {
  const player = document.createElement('video');
  const heard: (string | number)[] = [];
  const voice = {
    stream: new MediaStream(),
    start: (offset = 0) => heard.push(offset),
    stop: () => heard.push('stop'),
    close: async () => undefined,
  };
  // The output time is fixed at 12.5, unlike the player's own position, so the list shows which of
  // the two each start uses.
  const letGo = followDubbingPlayback(player, voice, () => 12.5);
  for (const event of ['playing', 'waiting', 'pause', 'seeking', 'playing']) player.dispatchEvent(new Event(event));
  letGo();
  // After letting go the player is no longer listened to, so this adds no third start.
  player.dispatchEvent(new Event('playing'));
  expect(heard).toEqual([12.5, 'stop', 'stop', 'stop', 12.5]);
});
