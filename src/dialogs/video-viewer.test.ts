/*
 * Checks the viewer in a real page from opening to closing, then the helpers that load thumbnails
 * and take sources away from players. The videos really load and play, so many checks poll until
 * the browser has caught up. Viewer tests open their dialog through one helper and find its parts
 * by their `data-viewer` names. Each test closes its dialog or removes the elements it added.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { bindBatchResultVideos } from '../bridge/result-players';
import { suspendVideoPreviews } from '../bridge/video-decoders';
import { mountVideoThumbnails } from '../bridge/video-thumbnails';
import { abortError } from '../shared/abort';
import { html, setMarkup } from '../shared/html';
import { openVideoViewer, type VideoViewerOptions } from './video-viewer';

const SAMPLE = '/assets/sample.mp4';

function open(options: Partial<VideoViewerOptions> = {}) {
  const dialog = openVideoViewer({ source: SAMPLE, icon: () => html``, ...options });
  const video = dialog.querySelector('video');
  if (!video) throw new Error('The viewer has no player.');
  const part = (name: string) => dialog.querySelector<HTMLButtonElement>(`[data-viewer="${name}"]`);
  return { dialog, video, part };
}

test('a video plays at once from its start time, is enlarged within limits, and leaves nothing behind', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL');
  const source = await (await fetch(SAMPLE)).blob();
  const { dialog, video, part } = open({ source, startTime: 12, initialZoom: 5 });
  // The requested zoom of 5 is cut to the limit of 3, which is also why the button for more is
  // disabled.
  expect(part('zoom')?.textContent).toBe('300%');
  expect(part('zoom-in')?.disabled).toBe(true);
  // While the video is paused this yields `false`, which fails the comparison, so polling goes on
  // until it really plays past second 12.
  await expect.poll(() => !video.paused && video.currentTime).toBeGreaterThan(12);
  part('fit')?.click();
  expect(part('zoom-out')?.disabled).toBe(true);

  // Read before closing, because closing takes the `src` away and the address could no longer be
  // compared.
  const address = video.src;
  dialog.close();
  await expect.poll(() => dialog.isConnected).toBe(false);
  expect(video.hasAttribute('src')).toBe(false);
  expect(revoke).toHaveBeenCalledWith(address);
});

test('the viewer takes the full screen with its controls, and gives it back when it closes', async () => {
  const { dialog, part } = open();
  const button = part('fullscreen');
  if (!button) throw new Error('The viewer offers no full screen.');
  // Browsers grant full screen only after a user gesture, so the scripted `click()` of the other
  // tests would not do here.
  await userEvent.click(button);
  await expect.poll(() => document.fullscreenElement?.contains(button)).toBe(true);
  dialog.close();
  await expect.poll(() => document.fullscreenElement).toBeNull();
});

test('an action waits for its end and tells why it failed', async () => {
  const toast = vi.fn();
  // The first message is fit for the creator and is shown as it is; the bare code `EIO` gives way
  // to the general advice.
  const run = vi.fn().mockRejectedValueOnce(new Error('저장 공간이 부족해요.')).mockRejectedValueOnce(new Error('EIO'));
  const { dialog, part } = open({
    toast,
    actions: [
      { label: '공유', run() {} },
      { label: '이어서 편집', run },
    ],
  });
  part('edit')?.click();
  // No polling here: the click handler disables the button before it first waits.
  expect(part('edit')?.disabled).toBe(true);
  await expect.poll(() => part('edit')?.disabled).toBe(false);
  part('edit')?.click();
  await expect.poll(() => part('edit')?.disabled).toBe(false);
  // A stop by the creator is no failure.
  run.mockRejectedValueOnce(abortError('그 사이에 다른 화면으로 갔어요.'));
  part('edit')?.click();
  await expect.poll(() => part('edit')?.disabled).toBe(false);
  // Three runs failed, but only two messages appear, since the third was an abort.
  expect(toast.mock.calls).toEqual([['저장 공간이 부족해요.'], ['다시 시도해주세요.']]);
  expect(run).toHaveBeenCalledWith(dialog);
  dialog.close();
});

test('a video that cannot be played says so', async () => {
  const { dialog, part } = open({ source: new Blob(['no video']) });
  await expect.poll(() => part('status')?.textContent).toContain('재생하지 못했어요');
  dialog.close();
});

test('thumbnails are loaded two at a time, and not after the list is gone', async () => {
  const host = document.createElement('div');
  setMarkup(
    host,
    html`${['a', 'b', 'c'].map(id => html`<div style="height: 9px"><img hidden alt="" data-local-thumbnail="${id}"></div>`)}`,
  );
  document.body.append(host);
  const answers = new Map<string, (answer: { thumbnail: string }) => void>();
  const loader = (id: string) => new Promise<{ thumbnail: string }>(resolve => answers.set(id, resolve));
  const stop = mountVideoThumbnails(host, loader);
  // The third load starts only once one of the first two has answered.
  await expect.poll(() => [...answers.keys()]).toEqual(['a', 'b']);
  answers.get('a')?.({ thumbnail: 'data:,a' });
  await expect.poll(() => answers.size).toBe(3);
  stop();
  // For `a` this second answer changes nothing, as its promise is settled; `b` and `c` get theirs
  // after the stop and must stay hidden.
  for (const answer of answers.values()) answer({ thumbnail: 'data:,late' });
  // A timer runs after the pending promise callbacks, so a late answer would have shown its
  // picture by now.
  await new Promise(resolve => setTimeout(resolve));
  expect(Array.from(host.querySelectorAll('img'), image => image.hidden)).toEqual([false, true, true]);
  host.remove();
});

test('players give their decoders away and get their videos back where they were', async () => {
  const players = [0, 1].map(() => Object.assign(document.createElement('video'), { src: SAMPLE, muted: true }));
  document.body.append(...players);
  const [first, second] = players as [HTMLVideoElement, HTMLVideoElement];
  await Promise.all(players.map(player => new Promise(resolve => player.addEventListener('loadeddata', resolve))));
  first.currentTime = 7;
  const restore = suspendVideoPreviews(players);
  expect(players.map(player => player.hasAttribute('src'))).toEqual([false, false]);
  // A source that was set during the suspension must survive `restore`, which may only refill
  // players that are still empty.
  second.src = `${SAMPLE}?other`;
  restore();
  await expect.poll(() => first.currentTime).toBe(7);
  expect(first.paused).toBe(true);
  expect(second.src).toContain('other');

  bindBatchResultVideos(players);
  await first.play();
  second.src = SAMPLE;
  await second.play();
  // Once the second player starts, the first loses its source and falls back to `readyState` 0,
  // which means that nothing is loaded.
  await expect.poll(() => first.readyState).toBe(0);
  expect([first, second].map(player => player.hasAttribute('src'))).toEqual([false, true]);
  for (const player of players) player.remove();
});
