/*
 * Runs the blur tool on a real stage in a browser, with a sample video, real clicks and the real
 * painters. openStage builds the editor and waits for a frame; the tests then press buttons or
 * send pointer events, and read the project, the stage and the toasts. One group of helpers
 * measures where the recorded file and the stage cover the picture, both as fractions of the
 * frame, so that the two can be compared.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { BlurBox } from '../../model/blur-box';
import { composeFrame } from '../../render/frame/layout-renderer';
import { PATCH_WIDTH } from '../../render/picture/boundary-patch';
import { recordingSize } from '../../render/recording/file-recorder';
import { handleClick } from '../click-actions';
import type { Editable } from '../core/context';
import type { EditorState } from '../core/state';
import { handleChange } from '../input-actions';
import { stagePlayback } from '../stage/stage-media';
import { mountStage } from '../stage/stage-mount';
import { stagePainters } from '../stage/stage-paint';
import { mountStageTools } from '../stage/stage-tools';
import { testEditor } from '../testing';
import { blurTool } from './blur-tool';

/**
 * Set anew by openStage, so a test has to await that before it uses press or the measuring
 * helpers.
 */
let editor: EditorState;

afterEach(() => {
  // The same signal is handed to afterPaint in addBox, so a repaint of the panel that is still
  // pending is tied to the editor that ends here.
  editor.abort.abort();
  editor.dialog.remove();
});

/** An editor with the sample video, which is 16:9, and the list of boxes. */
async function openStage(project: Partial<Editable> = {}) {
  // The editor starts as not ready and without a duration, so the wait below cannot pass on preset
  // values.
  editor = testEditor(project, { source: '/assets/sample.mp4', ready: false, duration: 0 });
  Object.assign(editor, stagePlayback(editor), stagePainters(editor), blurTool(editor));
  // renderTrimBlurTool does nothing without an element of this class, so the panel's host is made
  // by hand.
  const list = document.createElement('section');
  list.className = 'trim-blur-tool';
  editor.dialog.append(list);
  editor.dialog.showModal();
  mountStageTools(editor);
  mountStage(editor);
  editor.on(editor.dialog, 'click', event => void handleClick(editor, event));
  editor.on(editor.dialog, 'change', event => void handleChange(editor, event));
  const { video } = editor;
  if (!video) throw new Error('The stage has no player.');
  // A readyState above 1 means that the current frame is available, which drawing and text
  // detection need.
  await expect.poll(() => editor.ready && !video.seeking && video.readyState > 1).toBe(true);
  editor.renderTrimBlurTool();
  return video;
}

const press = (selector: string) => {
  // A missing button throws, so a press that hits nothing cannot pass as a press without effect.
  const button = editor.find(selector);
  if (!button) throw new Error(`There is no ${selector}.`);
  button.click();
};

const boxElements = () => [...editor.blurLayer.querySelectorAll<HTMLElement>('.video-blur-box')];

const placeOf = ({ x, y, w, h }: BlurBox) => [x, y, w, h];

/** Where the file covers the picture: left, top, width and height as fractions of its frame. */
function coveredInFile(video: HTMLVideoElement): number[][] {
  const canvas = Object.assign(document.createElement('canvas'), recordingSize(editor.p.ratio));
  const surface = canvas.getContext('2d');
  if (!surface) throw new Error('No surface');
  const covered: number[][] = [];
  // The original method is kept before it is replaced on this one surface. The replacement notes
  // the patches and still draws everything, so the frame is composed as usual.
  const draw = surface.drawImage;
  surface.drawImage = (image: CanvasImageSource, ...place: number[]) => {
    // A blur patch is told from other images by being a canvas of exactly PATCH_WIDTH pixels.
    if (image instanceof HTMLCanvasElement && image.width === PATCH_WIDTH) {
      const [x = 0, y = 0, w = 0, h = 0] = place;
      // Only the shift of the transform is added. The noted place is therefore right as long as
      // patches are drawn without scaling or rotation on the surface.
      const { e, f } = surface.getTransform();
      covered.push([(x + e) / canvas.width, (y + f) / canvas.height, w / canvas.width, h / canvas.height]);
    }
    Reflect.apply(draw, surface, [image, ...place]);
  };
  composeFrame(surface, { view: editor.p, picture: video });
  return covered;
}

function coveredOnStage(): number[][] {
  const frame = editor.frame.getBoundingClientRect();
  return boxElements().map(element => {
    // The canvas inside the box is measured, not the box itself. A box without a canvas counts as
    // the whole frame, 0, 0, 1, 1, and so would fail the comparison with a smaller patch.
    const { left, top, width, height } = element.querySelector('canvas')?.getBoundingClientRect() ?? frame;
    return [
      (left - frame.left) / frame.width,
      (top - frame.top) / frame.height,
      width / frame.width,
      height / frame.height,
    ];
  });
}

test('the file covers what the stage covers, under every fit and scale', async () => {
  const blurBoxes: BlurBox[] = [
    { id: 'a', x: 0.4, y: 0.1, w: 0.2, h: 0.15 },
    { id: 'b', x: 0.35, y: 0.6, w: 0.1, h: 0.3, end: 4 },
    { id: 'c', x: 0.5, y: 0.5, w: 0.1, h: 0.1, start: 4 },
  ];
  const video = await openStage({ blurBoxes });
  const looks: Partial<Editable>[] = [
    {},
    { fit: 'contain' },
    { videoScale: 1.45 },
    { style: 'layout-white', videoScale: 0.7 },
  ];
  for (const look of looks) {
    // Fit and scale are reset for each look so that they do not carry over. The style is not
    // reset, which has no effect while the look that sets it comes last.
    Object.assign(editor.p, { fit: 'cover', videoScale: 1, ...look });
    editor.updateVisual();
    const [inFile, onStage] = [coveredInFile(video).flat(), coveredOnStage().flat()];
    // Eight numbers are two boxes of four: the one without times, and one of the two whose
    // stretches part at 4 s.
    expect(inFile).toHaveLength(8);
    for (const [index, value] of inFile.entries()) expect(onStage[index]).toBeCloseTo(value, 3);
  }
});

test('an automatic box goes when the file no longer shows its place, and never for the shape of the stage', async () => {
  const low = { x: 0.4, y: 0.9, w: 0.2, h: 0.05 };
  await openStage({
    blurBoxes: [
      { id: 'auto-blur-bottom', ...low, auto: true },
      { id: 'own', ...low },
    ],
  });
  // Distorts the stage alone. The automatic box has to stay, because its place is judged by what
  // the file shows and not by what the stage happens to crop.
  editor.frame.style.aspectRatio = '5';
  editor.renderBlurBoxes();
  expect(editor.p.blurBoxes).toHaveLength(2);
  // The enlarged picture pushes the strip from 0.9 to 0.95 of its height out of the file. Both
  // boxes lie there, but only the automatic one may be dropped.
  editor.p.videoScale = 1.5;
  editor.updateVisual();
  expect(editor.p.blurBoxes?.map(({ id }) => id)).toEqual(['own']);

  // The selector takes either state of the panel: the bar that unfolds it, or the item of the
  // remaining box.
  press('[data-edit="expand-blur-tool"], [data-select-blur="own"]');
  press('.video-blur-dock [data-blur-bring-in]');
  expect(editor.p.blurBoxes?.[0]?.y).toBeLessThan(0.8);
  expect(editor.find('.video-blur-dock [data-blur-bring-in]')).toBeNull();
});

test('boxes are added for a stretch, shown there, and end at six', async () => {
  const video = await openStage({ start: 2, end: 8, autoBlurDisabled: true });
  editor.addBlurBoxForRange(5.04, 5.1, '추가');
  expect(editor.p).toMatchObject({ autoBlurDisabled: undefined, blurBoxes: [{ start: 5, end: 5.2 }] });
  // The new box starts at 5, and the stage is moved 0.05 s past that so that the box is visible.
  expect(video.currentTime).toBeCloseTo(5.05, 2);
  expect(editor.toast).toHaveBeenLastCalledWith('추가');
  // One box exists already, so five presses succeed and the sixth meets the limit.
  for (let count = 0; count < 6; count += 1) press('.stage-buttons [data-edit="add-blur-box"]');
  expect(editor.p.blurBoxes).toHaveLength(6);
  expect(editor.toast).toHaveBeenLastCalledWith('블러 영역은 최대 6개까지 추가할 수 있어요.');
  expect(editor.find('.stage-buttons [data-edit="add-blur-box"]')?.textContent).toBe('＋ 블러 (6)');

  // addBox repaints the panel after the next paint, so its buttons have to be waited for.
  await expect.poll(() => editor.find('.trim-blur-tool [data-remove-blur]')).toBeTruthy();
  // Each press takes the first remove button that is left, which relies on the list being
  // repainted after each removal. The last removal also switches automatic blur off.
  for (let count = 0; count < 6; count += 1) press('.trim-blur-tool [data-remove-blur]');
  expect(editor.p).toMatchObject({ autoBlurDisabled: true, blurBoxes: undefined });
  expect(editor.blurLayer.hidden && editor.blurDock.hidden).toBe(true);
});

test('a first touch moves a box, also an automatic one, which is the creator’s from then on', async () => {
  await openStage({
    blurBoxes: [
      { id: '"><b>', x: 0.2, y: 0.2, w: 0.2, h: 0.2, auto: true },
      { id: 'b', x: 0.6, y: 0.6, w: 0.2, h: 0.2 },
    ],
  });
  const { width } = editor.video?.getBoundingClientRect() ?? { width: 0 };
  // Distances are given as fractions of the video's width. The starting point of 100 does not
  // matter, since only the difference counts.
  const touch = (target: Element | null | undefined, by: number) => {
    for (const [type, clientX] of [
      ['pointerdown', 100],
      ['pointermove', 100 + by * width],
      ['pointerup', 100 + by * width],
    ] as const) {
      target?.dispatchEvent(new PointerEvent(type, { pointerId: 1, clientX, bubbles: true }));
      // Moves and releases go to the layer and not to the element first touched, so the drag has
      // to be followed there.
      target = editor.blurLayer;
    }
  };
  touch(boxElements()[0], 0.1);
  const [box] = editor.p.blurBoxes ?? [];
  if (!box) throw new Error('The box is gone.');
  // The comparison is exact, so the stored place has to be rounded: 0.2 + 0.1 in floating point is
  // 0.30000000000000004.
  expect(placeOf(box)).toEqual([0.3, 0.2, 0.2, 0.2]);
  expect(box.auto).toBeUndefined();
  expect(boxElements().map(({ className }) => className.includes('is-selected'))).toEqual([true, false]);
  touch(editor.find('.is-selected [data-blur-grip="e"]'), -0.1);
  expect(placeOf(box)).toEqual([0.3, 0.2, 0.1, 0.2]);
});

test('automatic blur covers the usual place where it finds nothing new, and is taken back by the same button', async () => {
  // The last id is that of the automatic box at the top, but without the auto mark. The new box
  // therefore needs another id, which the count of distinct ids below confirms.
  const own = ['a', 'b', 'c', 'auto-blur-top'].map(id => ({ id, x: 0.1, y: 0.4, w: 0.1, h: 0.1 }));
  await openStage({ blurBoxes: own });
  const button = '.stage-buttons [data-edit="auto-blur-box"]';
  press(button);
  expect(editor.p.blurBoxes).toHaveLength(5);
  expect(new Set(editor.p.blurBoxes?.map(({ id }) => id)).size).toBe(5);
  expect(editor.toast).toHaveBeenLastCalledWith('상단 자막 영역에 자동 블러를 적용했어요.');
  expect(editor.find(button)?.textContent).toBe('✨ 자동 블러 ON');
  press(button);
  expect(editor.p).toMatchObject({ blurBoxes: own, autoBlurDisabled: true });
});

test('typed times hold, and the stage follows those that are moved by a second', async () => {
  const video = await openStage({ blurBoxes: [{ id: 'a', x: 0, y: 0, w: 0.5, h: 0.5 }] });
  const field = editor.find<HTMLInputElement>('[data-blur-range-field="end"]');
  if (!field) throw new Error('There is no field.');
  field.focus();
  field.value = '99';
  // A repaint between typing and the change event must not put the old value back into the field.
  editor.renderTrimBlurTool();
  field.dispatchEvent(new Event('change', { bubbles: true }));
  expect(editor.p.blurBoxes?.[0]?.end).toBe(editor.duration);
  // The box keeps the exact duration while the field shows one decimal, hence the looser
  // comparison.
  expect(Number(field.value)).toBeCloseTo(editor.duration, 1);

  // The start is still open, so the step counts from the start of the clip and gives 1.
  press('[data-blur-field-step="start:1"]');
  expect(editor.p.blurBoxes?.[0]).toMatchObject({ start: 1 });
  expect(video.currentTime).toBeCloseTo(1.05, 2);
});

test('folding stores the boxes and leaves the picture without marks, also when storing fails', async () => {
  await openStage({ blurBoxes: [{ id: 'a', x: 0, y: 0, w: 0.5, h: 0.5 }] });
  vi.mocked(editor.persist).mockRejectedValueOnce(new Error('가득 찼어요.'));
  // handleClick is called directly because the listener in openStage discards its promise, and the
  // rejection could not be awaited through a press.
  const event = { target: editor.find('.video-blur-dock [data-edit="save-collapse-blur"]') } as unknown as Event;
  await expect(handleClick(editor, event)).rejects.toThrow('가득');
  expect(editor.toast).not.toHaveBeenCalled();
  expect(boxElements()[0]?.className).toContain('is-clean');
  expect(editor.blurDock.hidden).toBe(true);
  // The fold is painted before storing is tried, so the summary is there despite the failure.
  expect(editor.find('.trim-blur-tool')?.textContent).toContain('블러1(전체 구간)');
});

test('the strip’s texts make way for the box that is being fitted', async () => {
  await openStage({ caption: '아래 자막' });
  editor.dialog.classList.add('trim-adjusting');
  const overlay = editor.find('.video-overlay');
  const isShown = () => {
    // The visual is updated before each look, so the answer reflects the present state of the blur
    // tool.
    editor.updateVisual();
    return overlay?.checkVisibility();
  };
  expect(isShown()).toBe(true);
  editor.addBlurBoxForRange();
  expect(isShown()).toBe(false);
  press('[data-edit="save-collapse-blur"]');
  expect(isShown()).toBe(true);
});
