import { expect, test, vi } from 'vitest';
import { resumeSound } from './recording-mix';
import { checkSource } from './source-check';
import { inspectSource } from './source-player';

const address = (name: string) => new URL(`./test-sources/${name}`, import.meta.url).href;
const file = async (name: string) => (await fetch(address(name))).blob();

test.each([
  ['no-length.webm', false],
  ['no-sound.mp4', false],
  ['ac3-sound.mp4', true],
  ['alac-sound.mov', true],
])('%s lasts two seconds; its sound is lost: %s', async (name, soundUnreadable) => {
  const facts = await inspectSource(await file(name));
  expect(facts).toEqual({ duration: expect.closeTo(2, 0), width: 64, height: 36, soundUnreadable });
  expect(document.querySelector('video')).toBeNull();
});

test.each([
  ['no-picture.mp4', 'picture'],
  ['late-start.webm', 'start'],
])('%s is refused for its %s, also before the player has a picture', async (name, code) => {
  await expect(inspectSource(await file(name))).rejects.toMatchObject({ code });

  const player = Object.assign(document.createElement('video'), { preload: 'metadata', src: address(name) });
  const checked = new Promise(resolve => player.addEventListener('loadedmetadata', () => resolve(checkSource(player))));
  await expect(checked).rejects.toMatchObject({ code });
});

test('a device without a sound output is given up with a sentence', async ({ onTestFinished }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const resuming = resumeSound({ resume: () => new Promise(() => {}) } as AudioContext);
  vi.runAllTimers();
  await expect(resuming).rejects.toThrow('소리 출력을 시작하지 못했어요');
});
