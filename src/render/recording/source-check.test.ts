/*
 * Loads real media files in a browser and holds the source checks to what they report, refuse or
 * leave open. The facts and refusals come from players that really decode, while fake timers
 * shorten the waits for a load or a sound output that never comes. Where a test looks for a left
 * video element, it proves that the hidden player was removed again.
 */
import { expect, test, vi } from 'vitest';
import { resumeSound } from './recording-mix';
import { checkSource, UNPLAYABLE } from './source-check';
import { inspectSource, playableSeconds } from './source-player';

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
  // The promise of `checkSource` is handed to `resolve`, so its refusal becomes that of `checked`.
  // At this event the player may have no frame yet, and the first time is then found by a seek to
  // 0.
  const checked = new Promise(resolve => player.addEventListener('loadedmetadata', () => resolve(checkSource(player))));
  await expect(checked).rejects.toMatchObject({ code });
});

test('a video that is about to be kept is refused when it breaks, and passes when only nobody can tell yet', async ({
  onTestFinished,
}) => {
  expect(await playableSeconds(await file('no-sound.mp4'))).toBeCloseTo(2, 0);
  const text = new Blob(['text'], { type: 'video/mp4' });
  await expect(playableSeconds(text)).rejects.toThrow(UNPLAYABLE);

  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Nothing ever feeds this media source, so its player gets neither a frame nor an error.
  const endless = URL.createObjectURL(new MediaSource());
  const address = vi.spyOn(URL, 'createObjectURL').mockReturnValue(endless);
  onTestFinished(() => {
    address.mockRestore();
    vi.useRealTimers();
  });
  const checked = playableSeconds(text);
  // Past the 10 seconds of `playableSeconds`, which run out before the 15 of a load: the answer is
  // undefined, not a failure.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await checked).toBeUndefined();
  expect(document.querySelector('video')).toBeNull();
});

test('a device without a sound output is given up with a sentence', async ({ onTestFinished }) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const resuming = resumeSound({ resume: () => new Promise(() => {}) } as AudioContext);
  vi.runAllTimers();
  await expect(resuming).rejects.toThrow('소리 출력을 시작하지 못했어요');
});
