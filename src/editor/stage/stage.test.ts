/*
 * Tests the stage with a real video element in a browser: playing, single lines, loading a source,
 * the opening range, previews of other ranges and the place of the picture. Each test goes through
 * `openStage`, which mounts the stage on a test editor and waits until the source is accepted or
 * refused. The editor is kept in a variable of the module so that the cleanup can reach it. Only
 * the latest one is cleaned up there, so tests that open several in a loop remove the dialogs
 * themselves. Media events arrive late, which is why most checks wait for one first.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { SegmentCopyEntry } from '../../model/segment-copy';
import { captionPreset } from '../../model/templates';
import { testCard } from '../../recommend/testing';
import { layoutVideoBox } from '../../render/frame/layout-design';
import { drawVideo } from '../../render/picture/canvas-renderer';
import { loneCard } from '../cards/card-list';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { testEditor } from '../testing';
import { stagePlayback } from './stage-media';
import { mountStage } from './stage-mount';
import { stagePainters } from './stage-paint';
import { receiveSource } from './stage-source';

let editor: EditorState;

/** An editor whose stage plays the sample video, of 29 s. */
async function openStage(project: Partial<Editable> = {}, state: Partial<EditorState> = {}) {
  // Not ready and without a duration, so both have to come from loading the source. `state` is
  // spread last and can replace even the source.
  editor = testEditor(project, { source: '/assets/sample.mp4', ready: false, duration: 0, ...state });
  // Puts the real playback and painting on the test editor before the stage is mounted. `toast`
  // stays a mock, which the wait below reads.
  Object.assign(editor, stagePlayback(editor), stagePainters(editor));
  editor.dialog.showModal();
  mountStage(editor);
  const { video } = editor;
  if (!video) throw new Error('The stage has no player.');
  // A refused source never becomes ready but shows a toast, so either one ends the wait.
  await expect.poll(() => editor.ready || vi.mocked(editor.toast).mock.calls.length).toBeTruthy();
  return video;
}

/**
 * Hears only events that fire after the call, so it has to be called before the awaited event can
 * come.
 */
const waitFor = (video: HTMLVideoElement, type: string) =>
  new Promise(resolve => video.addEventListener(type, resolve, { once: true }));

afterEach(() => {
  editor.abort.abort();
  editor.video?.pause();
  editor.dialog.remove();
});

test('playing jumps over what is cut out, and stops at the end of the last part', async () => {
  // The cuts are the parts that are kept. From 1.5 to 5 s is skipped, and playing ends near 5.6 s,
  // although the range goes on to 9 s.
  const cuts = [
    { start: 1, end: 1.5 },
    { start: 5, end: 5.6 },
  ];
  const video = await openStage({ start: 1, end: 9, cuts });
  const jumps: number[] = [];
  video.addEventListener('seeking', () => jumps.push(video.currentTime));
  await video.play();
  await waitFor(video, 'pause');
  expect(jumps.at(-1)).toBe(5);
  // The pause doesn't hit 5.6 s exactly. Above 5.5 shows that the second part was played, below 9
  // that the rest wasn't.
  expect(video.currentTime).toBeGreaterThan(5.5);
  expect(video.currentTime).toBeLessThan(9);

  // 3 s lies between the kept parts. Seeking there while paused stays put, because only playing
  // jumps.
  editor.seekStage(3);
  await waitFor(video, 'timeupdate');
  expect(video.currentTime).toBe(3);
});

test('a line plays alone to its end, also when the pause before it is told late', async () => {
  const video = await openStage();
  await video.play();
  video.pause();
  editor.playSingleCueLine({ key: 'a', start: 3, end: 3.5, text: '한 줄' });
  // `pause()` tells of itself later, so this event belongs to the pause made before the line began
  // and mustn't end the line. The second wait is for the line's own end.
  await waitFor(video, 'pause');
  expect(editor.singleCuePlay).toMatchObject({ key: 'a', start: 3, end: 3.5 });
  await waitFor(video, 'pause');
  expect(video.currentTime).toBeCloseTo(3.5, 1);
  expect(editor.singleCuePlay).toBeUndefined();
});

test('the same line again stops it, and a creator who pauses is done with it', async () => {
  const video = await openStage();
  // Only 0.1 s long, so its end is moved to 10.35 s to make it audible for 0.35 s. The key is made
  // of the adjusted times with two decimals, so the second call recognises the same line and stops
  // it.
  const line = { start: 10, end: 10.1, text: '한 줄' };
  editor.playSingleCueLine(line);
  expect(editor.singleCuePlay).toMatchObject({ key: '10.00:10.35', end: 10.35 });
  editor.playSingleCueLine(line);
  expect(editor.singleCuePlay).toBeUndefined();
  expect(video.paused).toBe(true);

  // Without an end a line gets 2.5 s, here up to 12.5 s.
  editor.playSingleCueLine({ start: 10, text: '한 줄' });
  expect(editor.singleCuePlay).toMatchObject({ end: 12.5 });
  // The video has to be running first, or the pause below wouldn't be one made while the line
  // plays.
  await waitFor(video, 'playing');
  video.pause();
  await expect.poll(() => editor.singleCuePlay).toBeUndefined();
  expect(editor.toast).not.toHaveBeenCalled();
});

test('a source that cannot be played is refused, and what was edited before it failed is still stored', async () => {
  // Text in place of a video: the browser can't decode it, and `wasReady` stays false.
  await openStage({}, { source: URL.createObjectURL(new Blob(['no video'])), wasReady: false });
  expect(editor).toMatchObject({ ready: false, wasReady: false });
  expect(editor.find('.editor-controls')?.textContent).toContain('재생할 수 없어요');

  const video = await openStage();
  // Here the source loads first and fails afterwards. `wasReady` then stays true, which lets
  // `hasChanges` count the edits made until then as something to store.
  video.dispatchEvent(new Event('error'));
  expect(editor).toMatchObject({ ready: false, wasReady: true });
});

test('the range is brought into the source, and stays when the source is loaded again', async () => {
  // Start and end as given, then as opened in a source of 29 s. An end of 70 is cut to 29, a range
  // of 0.01 s is widened to 0.1 s by moving its start, a negative start becomes 0, and times are
  // rounded to milliseconds.
  for (const [start, end, opened] of [
    [20, 70, { start: 20, end: 29 }],
    [28.99, 29, { start: 28.9, end: 29 }],
    [-3, 5.12345, { start: 0, end: 5.123 }],
  ] as const) {
    await openStage({ start, end });
    expect(editor.p).toMatchObject(opened);
    editor.dialog.remove();
  }
  const video = await openStage();
  // An end beyond the 29 s shows that a second load doesn't fit the range again, as the first one
  // does.
  Object.assign(editor.p, { start: 0, end: 62 });
  await receiveSource(editor, video);
  expect(editor.p.end).toBe(62);
});

test('a range that nobody has chosen moves to the best card', async () => {
  const card = testCard(12, 20, { headline: '가장 좋은 곳' });
  // The range of a new project is this card's by chance.
  const opening = testCard(0, 10);
  const cards = { waveRecommendations: [card, opening], context: { recommendMode: true } as EditorState['context'] };
  await openStage({ headline: '그리고.' }, cards);
  // The card is applied with `headline: false`, and yet its headline stands in the project
  // afterwards.
  expect(editor.applyCard).toHaveBeenCalledWith(card, expect.objectContaining({ headline: false }));
  expect(editor.p.headline).toBe('가장 좋은 곳');
  expect(loneCard(editor)).toBe(0);
  // A written headline and the mark of edited subtitles count as a choice, so neither range nor
  // headline moves.
  await openStage({ headline: '그리고 아무도 없었다', _subtitlesUserEdited: true }, cards);
  expect(editor.applyCard).not.toHaveBeenCalled();
  expect(editor.p.headline).toBe('그리고 아무도 없었다');
});

test('the texts of a joined short stay those of its parts beside cards that were found later', async () => {
  // Two parts, 0–8 and 12–20 s, with the same times as the two cards below. Only the first case
  // gives them to the project. There the target stays `seg:0`; without them it turns into the
  // card's `rec:0`.
  const segmentCopy = [0, 12].map(start => ({ start, end: start + 8, headline: '' }) as SegmentCopyEntry);
  for (const [project, target] of [
    [{ segmentCopy }, 'seg:0'],
    [{}, 'rec:0'],
  ] as const) {
    await openStage(
      { ...project, end: 20 },
      { waveRecommendations: [testCard(0, 8), testCard(12, 20)], activeCopyTarget: 'seg:0' },
    );
    expect(editor.activeCopyTarget).toBe(target);
    editor.dialog.remove();
  }
});

test('the preview of another range shows nothing of the present one', async () => {
  await openStage({ headline: '지금 구간', blurBoxes: [{ x: 0, y: 0, w: 1, h: 1 }] });
  const { start, end, caption, style, ratio, fit } = editor.p;
  // The clip carries neither headline nor blur boxes. They have to be undefined in the preview and
  // not fall back to those of the project. Index 1 is shown as number 2.
  editor.rangePreview?.start([{ start: 2, end: 3, index: 1, clip: { start, end, caption, style, ratio, fit } }]);
  expect(editor.previewProject).toMatchObject({ headline: undefined, blurBoxes: undefined });
  expect(editor.find('.range-preview-top')).toMatchObject({
    hidden: false,
    textContent: expect.stringContaining('2번 구간'),
  });
  editor.rangePreview?.stop();
  expect(editor.previewProject).toBeUndefined();
  expect(editor.find('.range-preview-top')?.hidden).toBe(true);
});

test('the player lies where the file has the picture', async () => {
  const video = await openStage();
  const template = captionPreset(editor.p.style);
  for (const [width, height] of [
    [1280, 720],
    [720, 1280],
  ] as const) {
    // The shape of the picture reaches the layout through this property, so one sample can stand
    // for a wide and an upright source.
    editor.frame.style.setProperty('--picture', String(width / height));
    for (const fit of ['cover', 'contain'] as const) {
      for (const videoScale of [0.6, 1, 1.5]) {
        Object.assign(editor.p, { fit, videoScale });
        editor.updateVisual();
        const frame = editor.frame.getBoundingClientRect();
        const player = video.getBoundingClientRect();
        // Both rectangles are measured from the viewport. Subtracting the frame's corner makes
        // them comparable with the drawn coordinates.
        const shown = [player.x - frame.x, player.y - frame.y, player.width, player.height];

        const window = layoutVideoBox(template, frame.width, frame.height);
        const surface = { fillRect() {}, drawImage: vi.fn() };
        const picture = { videoWidth: width, videoHeight: height } as HTMLVideoElement;
        drawVideo(surface as unknown as CanvasRenderingContext2D, picture, window.w, window.h, fit, [], videoScale);
        const [, x, y, w, h] = surface.drawImage.mock.calls[0] ?? [];
        // The drawing is relative to the video box, so the corner of the box is added. The size
        // needs no shift.
        const drawn = [window.x + x, window.y + y, w, h];
        const far = shown.map((value, index) => Math.abs(value - drawn[index]));
        // Checks the largest of the four differences, which has to stay under half a pixel. The
        // message names the failing combination.
        expect(Math.max(...far), `${width} ${fit} ${videoScale}`).toBeLessThan(0.5);
      }
    }
  }
});

test('while a range is chosen all of an upright picture is in sight', async () => {
  const video = await openStage();
  editor.dialog.classList.add('trim-adjusting');
  editor.dialog.style.setProperty('--strip-height', '200px');
  editor.frame.style.setProperty('--picture', '0.5625');
  const { top, bottom } = editor.frame.getBoundingClientRect();
  const player = video.getBoundingClientRect();
  // The strip's height of 200 px becomes that of the player, which also ends exactly with the
  // frame at top and bottom, so nothing of the 9:16 picture is cropped.
  expect(player.height).toBeCloseTo(200, 1);
  expect([player.top, player.bottom]).toEqual([top, bottom]);
});
