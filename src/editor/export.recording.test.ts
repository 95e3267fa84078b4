/*
 * Exports a real film in the browser and checks the file that comes out by decoding its sound and
 * watching its picture. `openStage` gives a test editor the real export calls and a loaded video,
 * while `showExportResult` stays a mock from which `outputOf` takes the finished output. `listen`
 * and `watch` turn the file into lists of times, which `distance` compares with each other or with
 * times worked out by hand. The runs play in real time, so the expectations leave room for some
 * lateness.
 */
import { expect, test, vi } from 'vitest';
import type { EditorOutput } from '../model/editor-output';
import type { Editable } from './context';
import { exporting } from './export';
import { exportResult } from './export-result';
import type { EditorState } from './state';
import { testEditor } from './testing';

/** Six seconds. Half a second into each of them the picture is white for two tenths, and a tone sounds. */
const film = fetch(new URL('./flash-and-beep.webm', import.meta.url)).then(reply => reply.blob());

/**
 * The editor is told six seconds whatever `source` holds, so a film that was cut in half still
 * counts as a whole one until playing it fails.
 */
async function openStage(source: Blob, project: Partial<Editable>): Promise<EditorState> {
  const video = document.createElement('video');
  const editor = testEditor({ ratio: '1:1', ...project }, { video, duration: 6 });
  Object.assign(editor, exporting(editor));
  editor.dialog.append(video);
  editor.dialog.showModal();
  await load(video, source);
  return editor;
}

async function load(video: HTMLVideoElement, source: Blob): Promise<void> {
  video.src = URL.createObjectURL(source);
  // The event is fired from a later task, so listening after `src` was set misses nothing. A
  // source that can't be decoded never gets here, and the test then ends by its timeout.
  await new Promise(resolve => video.addEventListener('loadeddata', resolve, { once: true }));
}

function outputOf({ showExportResult }: EditorState): EditorOutput {
  expect(showExportResult).toHaveBeenCalledOnce();
  const [output] = vi.mocked(showExportResult).mock.lastCall ?? [];
  if (!output) throw new Error('No video was made.');
  return output;
}

/** Seconds of the sound, and when tones begin. */
async function listen(file: Blob): Promise<{ length: number; tones: number[] }> {
  // The context is there for decoding alone, so one channel of one sample is enough. Decoding
  // resamples to its 8000 Hz, which is why `index / sampleRate` gives seconds.
  const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await file.arrayBuffer());
  const tones: number[] = [];
  let loudAt = Number.NEGATIVE_INFINITY;
  for (const [index, level] of sound.getChannelData(0).entries()) {
    if (Math.abs(level) < 0.02) continue;
    const time = index / sound.sampleRate;
    // A wave passes through zero many times within one tone, so a loud sample begins a new tone
    // only after more than 0.2 seconds without one. Loud until 0.7 and again at 1.5 makes two
    // tones; a gap of a few samples makes none.
    if (time - loudAt > 0.2) tones.push(time);
    loudAt = time;
  }
  return { length: sound.duration, tones };
}

/** When the picture of the source turns white. Played slowly, so that no frame is missed. */
async function watch(file: Blob): Promise<number[]> {
  const player = Object.assign(document.createElement('video'), { muted: true });
  document.body.append(player);
  await load(player, file);
  // The pixels are read back for each frame, which this option keeps from being slow.
  const surface = new OffscreenCanvas(72, 72).getContext('2d', { willReadFrequently: true });
  const flashes: number[] = [];
  let wasWhite = false;
  const look = (_: number, { mediaTime }: VideoFrameCallbackMetadata) => {
    surface?.drawImage(player, 0, 0, 72, 72);
    // The red value of one pixel near the middle tells white from the rest of the film.
    const isWhite = (surface?.getImageData(36, 40, 1, 1).data[0] ?? 0) > 128;
    if (isWhite && !wasWhite) flashes.push(mediaTime);
    wasWhite = isWhite;
    // A request holds for a single frame, so each look has to ask for the next one.
    player.requestVideoFrameCallback(look);
  };
  player.requestVideoFrameCallback(look);
  player.playbackRate = 0.5;
  await player.play();
  await new Promise(resolve => player.addEventListener('ended', resolve));
  player.remove();
  return flashes;
}

/** Seconds by which the two differ at most. A busy machine is a few frames late. */
function distance(times: number[], others: number[]): number {
  // Without equal lengths a missing time would be compared as 0. Two empty lists give minus
  // infinity, which passes any upper limit, so one of the lists must be known to have entries.
  expect(times).toHaveLength(others.length);
  return Math.max(...times.map((time, index) => Math.abs(time - (others[index] ?? 0))));
}

test('the file has exactly the kept segments, with sound and picture in step', async () => {
  const cuts = [
    { start: 1, end: 2.9 },
    { start: 4.3, end: 4.9 },
  ];
  const editor = await openStage(await film, { start: 1, end: 4.9, cuts });
  await editor.exportVideo();

  const { id, blob, duration, snapshot, cutShort } = outputOf(editor);
  expect({ duration: duration.toFixed(3), cutShort, cuts: snapshot.cuts }).toEqual({ duration: '2.500', cuts });
  const { length, tones } = await listen(blob);
  expect(Math.abs(length - 2.5)).toBeLessThan(0.1);
  // The source sounds at 1.5, 2.5 and 4.5 within the kept parts. The first part lasts 1.9 seconds,
  // so the last tone comes at 1.9 + (4.5 - 4.3) = 2.1.
  expect(distance(tones, [0.5, 1.5, 2.1])).toBeLessThan(0.15);
  expect(distance(await watch(blob), tones)).toBeLessThan(0.15);
  expect(editor).toMatchObject({ exporting: false, recentExport: { id } });
  expect(editor.q('.export-overlay')).toBeNull();

  // The file itself doesn't state its length.
  exportResult(editor).showExportResult(outputOf(editor));
  const player = editor.q<HTMLVideoElement>('.export-result-video');
  // The length is known some time after the sheet opens, hence the polling. With 0 digits anything
  // less than half a second away is close enough.
  await expect.poll(() => player?.duration).toBeCloseTo(2.5, 0);
  await expect.poll(() => player?.currentTime).toBe(0);
});

test('a cancelled run can be followed by another one at once, even from the middle of a search', async () => {
  const cuts = [
    { start: 0.3, end: 0.6 },
    { start: 4, end: 5.2 },
  ];
  const editor = await openStage(await film, { start: 0.3, end: 5.2, cuts });
  let next: Promise<void> | undefined;
  editor.video?.addEventListener('seeking', function cancel(this: HTMLVideoElement) {
    // The search for the first segment, at 0.3, has to pass; the one for the second, at 4, is the
    // moment to cancel. The listener takes itself off first, or it would cancel the second run at
    // the same place.
    if (this.currentTime < 4) return;
    this.removeEventListener('seeking', cancel);
    editor.cancelExport();
    expect(editor.exporting).toBe(false);
    next = editor.exportVideo();
  });
  await editor.exportVideo();
  // The cancelled run has ended here while the next one is still recording, so a call now could
  // only come from the cancelled one.
  expect(editor.showExportResult).not.toHaveBeenCalled();
  await next;
  expect(vi.mocked(editor.toast).mock.calls).toEqual([]);
  const { length } = await listen(outputOf(editor).blob);
  // The kept parts are 0.3 and 1.2 seconds long, so nothing of the first run may have got into
  // this file.
  expect(Math.abs(length - 1.5)).toBeLessThan(0.1);
  expect(editor.audio?.monitorGain.gain.value).toBe(1);
});

test('a source that breaks off leaves a shorter video that says so, also where it can not be stored', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No space left.', 'QuotaExceededError');
  });
  const whole = await film;
  // `slice` drops the type unless it is handed on. The range asks for 4.5 seconds, more than half
  // of the film can give.
  const editor = await openStage(whole.slice(0, 0.5 * whole.size, whole.type), { start: 1, end: 5.5 });
  await editor.exportVideo();
  put.mockRestore();

  const { duration, cutShort } = outputOf(editor);
  expect(cutShort).toBe(true);
  expect(duration).toBeLessThan(2.5);
  expect(vi.mocked(editor.toast).mock.calls.flat()).toEqual([
    '브라우저가 재생을 중단했어요. 내보낸 영상을 확인해주세요.',
    '완성본 보관을 마치지 못했어요. 파일 저장을 누르면 다시 시도해요.',
  ]);
});
