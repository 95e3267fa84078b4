/*
 * Runs real exports of a film that carries its own clock: brightness tells the second of a frame,
 * and tones mark the half seconds. The stage is a test editor with the real export put over it,
 * whose mocked showExportResult hands over the finished output. That file is then decoded again,
 * its sound for the beginnings of tones and its picture for the film second that each frame shows.
 * The other tests cover cancelling, a broken source, full storage and unreadable sound.
 */
import { expect, test, vi } from 'vitest';
import type { EditorOutput } from '../../model/editor-output';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { testEditor } from '../testing';
import { exporting } from './export';
import { exportResult } from './export-result';

// A busy machine drops frames and comes late. What a file says of itself, by its own time stamps, must be right all the
// same, as far as its longest gap between two frames allows.

/** Six seconds that fade from black to white. Half a second into each of them a tone sounds. */
const film = fetch(new URL('./fade-and-beep.webm', import.meta.url)).then(reply => reply.blob());
const FILM_SECONDS = 6;

/**
 * Opens the dialog with the video in it and waits for the first frame, since an export refuses an
 * editor that isn't ready. The project's fields override the square ratio given here.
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
  await new Promise(resolve => video.addEventListener('loadeddata', resolve, { once: true }));
}

/**
 * Also proves that the result was shown exactly once, so a test can't pass on the output of an
 * unexpected second run.
 */
function outputOf({ showExportResult }: EditorState): EditorOutput {
  expect(showExportResult).toHaveBeenCalledOnce();
  const [output] = vi.mocked(showExportResult).mock.lastCall ?? [];
  if (!output) throw new Error('No video was made.');
  return output;
}

/** Seconds of the sound, and when tones begin. */
async function listen(file: Blob): Promise<{ length: number; tones: number[] }> {
  // Decoding resamples to the context's 8000 Hz. The context is never rendered, so its length of
  // one sample doesn't matter.
  const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await file.arrayBuffer());
  const tones: number[] = [];
  // Minus infinity makes the first loud sample count as the beginning of a tone, wherever it lies.
  let loudAt = Number.NEGATIVE_INFINITY;
  for (const [index, level] of sound.getChannelData(0).entries()) {
    if (Math.abs(level) < 0.02) continue;
    const time = index / sound.sampleRate;
    // A tone swings through zero and so has quiet samples too. Only a silence longer than 0.2
    // seconds separates two tones.
    if (time - loudAt > 0.2) tones.push(time);
    loudAt = time;
  }
  return { length: sound.duration, tones };
}

interface Shot {
  /** The second at which the frame stands in the file. */
  time: number;
  /** The second of the source film that the frame shows. */
  shown: number;
}

async function watch(file: Blob): Promise<Shot[]> {
  const player = Object.assign(document.createElement('video'), { muted: true });
  const surface = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  const seek = async (time: number) => {
    player.currentTime = time;
    await new Promise(resolve => player.addEventListener('seeked', resolve, { once: true }));
  };
  await load(player, file);
  // Keyed by time stamp: steps of 0.05 seconds that land on the same frame leave one shot, so gaps
  // between shots are gaps between frames.
  const shots = new Map<number, Shot>();
  for (let time = 0; time < player.duration; time += 0.05) {
    await seek(time);
    const { videoWidth: width, videoHeight: height } = player;
    // Shrinks a patch from the middle of the picture to one pixel, whose red value stands for the
    // brightness, as the film is grey.
    surface?.drawImage(player, 0.4 * width, 0.5 * height, 0.2 * width, 0.1 * height, 0, 0, 1, 1);
    const brightness = (surface?.getImageData(0, 0, 1, 1).data[0] ?? 0) / 255;
    const frame = new VideoFrame(player);
    // Time stamps come in microseconds. The fade is read as linear: a brightness of 0.5 means
    // second 3 of the film.
    shots.set(frame.timestamp, { time: frame.timestamp / 1e6, shown: FILM_SECONDS * brightness });
    frame.close();
  }
  return [...shots.values()];
}

/** Seconds by which two lists of times differ at most. */
function distance(times: number[], others: number[]): number {
  // Equal lengths come first, as a missing time would otherwise be compared with 0.
  expect(times).toHaveLength(others.length);
  return Math.max(...times.map((time, index) => Math.abs(time - (others[index] ?? 0))));
}

test('the file has exactly the kept segments, with sound and picture in step', async () => {
  // The segments last 1.9 and 0.6 seconds, 2.5 together. The film's tones at 1.5, 2.5 and 4.5 fall
  // into them and move to 0.5, 1.5 and 1.9 + 0.2 = 2.1.
  const cuts = [
    { start: 1, end: 2.9 },
    { start: 4.3, end: 4.9 },
  ];
  const editor = await openStage(await film, { start: 1, end: 4.9, cuts });
  await editor.exportVideo();

  const { id, blob, duration, snapshot, cutShort } = outputOf(editor);
  expect({ duration: duration.toFixed(3), cutShort, cuts: snapshot.cuts }).toEqual({ duration: '2.500', cuts });
  const shots = await watch(blob);
  const gaps = shots.slice(1).map(({ time }, index) => time - (shots[index]?.time ?? 0));
  // The tolerance grows with the longest gap between frames but stops at 0.5 seconds, so a very
  // poor recording still fails.
  const slack = 0.1 + Math.min(0.4, Math.max(...gaps));
  const { length, tones } = await listen(blob);
  expect(Math.abs(length - 2.5)).toBeLessThan(slack);
  expect(distance(tones, [0.5, 1.5, 2.1])).toBeLessThan(slack);
  // The third number is how far the film runs ahead of the file. The first segment begins at film
  // second 1, the second at 4.3 when the file is at 1.9, which makes 2.4.
  for (const [from, to, ahead] of [
    [0, 1.9, 1],
    [1.9, 2.5, 2.4],
  ] as const) {
    // Frames close to a border may still belong to the neighbouring segment, so half the tolerance
    // is left out at both ends.
    const inside = shots.filter(({ time }) => time > from + slack / 2 && time < to - slack / 2);
    const late = inside.map(({ time, shown }) => time + ahead - shown).sort((a, b) => a - b);
    // The median ignores single late frames. A segment without any frame yields 9 and fails.
    expect(Math.abs(late[late.length >> 1] ?? 9)).toBeLessThan(slack);
  }
  expect(editor).toMatchObject({ exporting: false, recentExport: { id } });
  expect(editor.find('.export-overlay')).toBeNull();
});

test('a file that had to be kept without its length gets one on the result sheet', async () => {
  const editor = await openStage(await film, { start: 1, end: 2.2 });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  // Reading the recorded blob as a stream fails during the export, which must still deliver the
  // file. The mock goes away before the file is loaded again.
  const read = vi.spyOn(Blob.prototype, 'stream').mockImplementation(() => {
    throw new Error('Out of memory.');
  });
  await editor.exportVideo();
  read.mockRestore();
  warn.mockRestore();
  const plain = document.createElement('video');
  await load(plain, outputOf(editor).blob);
  // A browser reports an endless duration for a recording that doesn't state its length.
  expect(plain.duration).toBe(Number.POSITIVE_INFINITY);

  exportResult(editor).showExportResult(outputOf(editor));
  const player = editor.find<HTMLVideoElement>('.export-result-video');
  // The file begins with what the recorder took in until the encoder was ready.
  await expect.poll(() => player?.duration).toBeLessThan(Number.POSITIVE_INFINITY);
  expect(player?.duration).toBeGreaterThan(1);
  // However the sheet finds out the length, the player has to stand at the beginning afterwards.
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
    // Seeks within the first segment pass. The one towards second 4 is the jump between the
    // segments, during which currentTime already gives the target.
    if (this.currentTime < 4) return;
    // Removed before the next run starts, which makes the same jump and would otherwise be
    // cancelled too.
    this.removeEventListener('seeking', cancel);
    editor.cancelExport();
    // Cancelling frees the editor synchronously; without that the export on the next line would be
    // refused.
    expect(editor.exporting).toBe(false);
    next = editor.exportVideo();
  });
  await editor.exportVideo();
  expect(editor.showExportResult).not.toHaveBeenCalled();
  await next;
  // A cancelled run is silent, and the second one wasn't refused.
  expect(vi.mocked(editor.toast).mock.calls).toEqual([]);
  const { length } = await listen(outputOf(editor).blob);
  // Segments of 0.3 and 1.2 seconds make 1.5.
  expect(Math.abs(length - 1.5)).toBeLessThan(0.25);
  // The speakers get the stage's sound back after both runs.
  expect(editor.audio?.monitorGain.gain.value).toBe(1);
});

test('a source that breaks off leaves a shorter video that says so, also where it can not be stored', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No space left.', 'QuotaExceededError');
  });
  const whole = await film;
  // Half of the bytes can't supply the 4.5 seconds asked for, so playback stops before the last
  // segment ends.
  const editor = await openStage(whole.slice(0, 0.5 * whole.size, whole.type), { start: 1, end: 5.5 });
  await editor.exportVideo();
  put.mockRestore();

  const { duration, cutShort } = outputOf(editor);
  expect(cutShort).toBe(true);
  expect(duration).toBeLessThan(2.5);
  // The order matters: the notice about the break comes before storing is tried, and a failed
  // store takes nothing from the output.
  expect(vi.mocked(editor.toast).mock.calls.flat()).toEqual([
    '브라우저가 재생을 중단했어요. 내보낸 영상을 확인해주세요.',
    '완성본 보관을 마치지 못했어요. 파일 저장을 누르면 다시 시도해요.',
  ]);
});

test('a short is made although its project can not be stored, and tells that it lacks the sound', async () => {
  const source = await fetch(new URL('../../render/recording/test-sources/ac3-sound.mp4', import.meta.url));
  const editor = await openStage(await source.blob(), { start: 0, end: 1 });
  // Only storing the project fails here. Its message is added to the notice, and the recording
  // goes on.
  vi.mocked(editor.persist).mockRejectedValue(new Error('기기 저장 공간이 부족해요.'));
  await editor.exportVideo();
  expect(editor.toast).toHaveBeenCalledWith(
    '작업은 보관하지 못했지만 영상은 계속 만들어요. 기기 저장 공간이 부족해요.',
  );
  exportResult(editor).showExportResult(outputOf(editor));
  expect(editor.find('.export-overlay h2')?.textContent).toBe('원본 소리가 빠졌어요');
  editor.dialog.remove();
});
