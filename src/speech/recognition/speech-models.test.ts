/*
 * Loads recognisers by folder name through the app's own loading code and feeds them silence, so
 * the words that come out depend on the folder and not on the samples. The other tests cover what
 * is refused: a sound that is too long, a model that is not there, and requests that go to another
 * origin or carry something out.
 */
import { expect, test } from 'vitest';
import { hearWindow } from './hear-window';
import { localModelFetch } from './local-fetch';
import { openEmbedder, openRecogniser } from './speech-models';

const samples = new Float32Array(10 * 16_000);

test('the recogniser finds out the language, and Japanese gets no blanks and no line that begins with a comma', async () => {
  const recogniser = await openRecogniser(undefined, 'hears-japanese');
  const recognise = (sound: Float32Array) => recogniser.recognise(sound, 'auto');
  // In pure silence no stretch counts as loud and no onset is found, so hearWindow keeps the times
  // that the recogniser gave.
  const [segment] = await hearWindow(recognise, { start: 0, samples }, { start: 0, end: 10 }, []);
  await recogniser.dispose();
  expect(segment?.words).toMatchObject([
    { text: '今日は、', start: 0.5 },
    { text: 'いい天気', start: 2.5, end: 4.5 },
  ]);
});

test.for<[model: string, words: string[], isStuck: boolean]>([
  ['hears-nothing', [], false],
  ['makes-things-up', [], false],
  ['gets-stuck', [' 안녕하세요'], true],
  ['goes-in-circles', [], true],
])('a recogniser that %s gives only what was said', async ([model, words, isStuck]) => {
  const recogniser = await openRecogniser(undefined, model);
  const heard = await recogniser.recognise(new Float32Array(25 * 16_000), 'korean');
  await recogniser.dispose();
  expect({ ...heard, words: heard.words.map(({ text }) => text) }).toEqual({ words, isStuck });
});

test('a sound that is too long is refused, not cut', async () => {
  const recogniser = await openRecogniser(undefined, 'hears-nothing');
  // One second more than the 30 that hearOnce passes on at most.
  await expect(recogniser.recognise(new Float32Array(31 * 16_000), 'korean')).rejects.toThrow(RangeError);
});

test('a model that is not installed is named', async () => {
  const missing = ' 모델이 아직 설치되지 않았어요. 모델을 모두 내려받은 뒤 다시 시도해주세요.';
  await expect(openRecogniser(undefined, 'nowhere')).rejects.toThrow(`음성 인식${missing}`);
  await expect(openEmbedder(undefined, 'nowhere')).rejects.toThrow(`대본 의미 분석${missing}`);
});

test('nothing leaves the app', async () => {
  const elsewhere = '설치된 AI 모델만 사용합니다.';
  await expect(localModelFetch('https://example.com/config.json')).rejects.toThrow(elsewhere);
  // Such an address takes the scheme of the page but names another host: it has to be resolved
  // before origins are compared.
  await expect(localModelFetch(new Request('//example.com/'))).rejects.toThrow(elsewhere);
  const sending = 'AI 분석 자료는 외부로 보내지 않습니다.';
  // Methods are compared in capitals, so one in small letters is refused as well.
  await expect(localModelFetch('/models/', { method: 'post' })).rejects.toThrow(sending);
  await expect(localModelFetch(new Request('/models/', { method: 'PUT' }))).rejects.toThrow(sending);
  expect((await localModelFetch('/models/hears-nothing/config.json')).ok).toBe(true);
});
