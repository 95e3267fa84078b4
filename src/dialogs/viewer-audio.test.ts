/*
 * Checks the volume control on a bare player without a source: first how slider and button share
 * the remembered volume, then that reports stop after disposal.
 */
import { expect, test, vi } from 'vitest';
import { createViewerAudio } from './viewer-audio';

test('the slider sets the volume, and the button brings the last one back', () => {
  const player = document.createElement('video');
  player.defaultMuted = true;
  const audio = createViewerAudio(player);
  expect(audio.state()).toEqual({ muted: false, level: 100 });
  // The rows build on each other: "loud" is ignored and leaves 40, and -5 is cut to 0, which
  // counts as muted.
  for (const [value, muted, level] of [
    ['50', false, 50],
    [150, false, 100],
    [40, false, 40],
    ['loud', false, 40],
    [-5, true, 0],
  ] as const) {
    audio.setLevel(value);
    expect(audio.state(), String(value)).toEqual({ muted, level });
  }
  audio.toggle();
  expect(audio.state()).toEqual({ muted: false, level: 40 });
  audio.toggle();
  // Muting by the button keeps the level, unlike sliding to 0.
  expect(audio.state()).toEqual({ muted: true, level: 40 });
});

test('every change is reported until the end', async () => {
  const player = document.createElement('video');
  const onChange = vi.fn();
  const audio = createViewerAudio(player, onChange);
  expect(onChange).toHaveBeenCalledWith({ muted: false, level: 100 });
  player.volume = 0.25;
  await vi.waitFor(() => expect(onChange).toHaveBeenLastCalledWith({ muted: false, level: 25 }), 30_000);

  audio.dispose();
  onChange.mockClear();
  audio.setLevel(10);
  audio.toggle();
  player.volume = 0.5;
  // The event arrives later, so without this wait the check could pass too early.
  await new Promise(resolve => player.addEventListener('volumechange', resolve, { once: true }));
  expect(onChange).not.toHaveBeenCalled();
  expect(player.muted).toBe(false);
});
