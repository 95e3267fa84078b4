/*
 * Tests the stage's tools and the zoom viewer on real elements in the page. The tool tests put the
 * result of `stageTools` on a test editor, then call its painters or run rows of the click and
 * input tables directly. The viewer tests start from `openViewer` and send pointer events made by
 * hand. `editor` and `viewer` are shared with the cleanup after each test, so a test has to assign
 * `editor` before anything in it can fail.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { EditorState } from '../core/state';
import { testEditor } from '../testing';
import { createEditorPreview, type EditorPreview } from '../widgets/zoom-viewer';
import { stageClicks, stageInputs, stageTools } from './stage-tools';

let editor: EditorState;
let viewer: EditorPreview | undefined;

afterEach(() => {
  // The viewer goes first, while the editor's dialog is still in the page. One that a test has
  // closed already is closed a second time here.
  viewer?.close();
  viewer = undefined;
  editor.abort.abort();
  editor.dialog.remove();
});

function press(attribute: string, value: string): void {
  // Rows may share an attribute and differ by `word`, as for `data-edit`; a row without a word
  // takes any value. If none matches, nothing runs, and the expectations that follow have to
  // notice.
  const row = stageClicks.find(click => click.attribute === attribute && (!click.word || click.word === value));
  row?.run(editor, value, document.createElement('button'));
}

test('the picture is scaled in steps, by presets and by the slider', () => {
  editor = testEditor({ videoScale: 0.55 });
  const section = document.createElement('section');
  section.className = 'trim-scale-tool';
  editor.dialog.append(section);
  Object.assign(editor, stageTools(editor));
  // The first step would give 0.45 and is held at 0.5; the second shows that the limit holds when
  // pressed again.
  press('data-video-scale-step', '-0.1');
  press('data-video-scale-step', '-0.1');
  expect(editor.p.videoScale).toBe(0.5);
  press('data-video-scale', '1.15');
  expect(editor.toast).toHaveBeenLastCalledWith('영상 배율을 115%로 바꿨어요.');
  // The section began empty, so this also proves that a press paints the tool.
  expect(section.querySelector('[aria-pressed="true"]')?.textContent).toBe('115%');

  const slider = section.querySelector('input');
  if (!slider) throw new Error('The tool has no slider.');
  slider.value = '130';
  // Runs the field's handler without an input event; 130 on the slider is a scale of 1.3.
  stageInputs.find(({ field }) => slider.matches(field))?.run(editor, slider);
  expect(editor.p.videoScale).toBe(1.3);
  // A slider replaced during a drag would slip from the finger, so it must still be the same
  // element.
  expect(slider.isConnected).toBe(true);
  expect(section.querySelector('[aria-pressed="true"]')?.textContent).toBe('130%');

  // Painted anew, it is still the same button, so that quick presses on it all count.
  const fit = section.querySelector('[data-video-fit]');
  press('data-video-fit', '');
  // The label names what the next press does, not the present state: with 'contain' set, it offers
  // to fill the window.
  expect([editor.p.fit, fit?.isConnected, fit?.textContent]).toEqual(['contain', true, '화면 채우기']);
  press('data-video-fit', '');
  expect([editor.p.fit, fit?.isConnected, fit?.textContent]).toEqual(['cover', true, '전체 보기']);
});

test('the list of music stays where it was scrolled to when a track is chosen', () => {
  editor = testEditor({}, { bgmCollapsed: false });
  const section = document.createElement('section');
  section.className = 'trim-bgm-tool';
  editor.dialog.append(section);
  Object.assign(editor, stageTools(editor));
  editor.renderBgmTool();
  // A scroll position belongs to the elements in the page, so the test checks that a row of the
  // list outlives the second painting instead of measuring the scroll.
  const track = section.querySelector('[data-bgm-preset="rank-beat"]');
  editor.p.bgm = { preset: 'rank-beat', mode: 'replace', volume: 0.5 };
  editor.renderBgmTool();
  expect(track?.isConnected).toBe(true);
  expect(track?.ariaPressed).toBe('true');
});

test('music takes the place of the sound, except while a line is played', () => {
  const video = document.createElement('video');
  // A video without a source is paused, and `paused` can't be assigned, so an own property covers
  // it. The time set below is kept even though nothing is loaded.
  Object.defineProperty(video, 'paused', { value: false });
  video.currentTime = 5;
  editor = testEditor({ start: 2, bgm: { preset: 'warm-lofi', mode: 'replace', volume: 0.5 } }, { video });
  Object.assign(editor, stageTools(editor));
  editor.syncStageAudio();
  expect(video.muted).toBe(true);
  // The music's time counts from the start of the range: 5 - 2 = 3.
  expect(editor.bgmPreview.play).toHaveBeenLastCalledWith(editor.p.bgm, 3);
  editor.p.cuts = [
    { start: 2, end: 3 },
    { start: 4.5, end: 9 },
  ];
  editor.syncStageAudio();
  // Time between the kept pieces doesn't count: the whole first piece gives 1 second and the
  // second 5 - 4.5 = 0.5, together 1.5.
  expect(editor.bgmPreview.play).toHaveBeenLastCalledWith(editor.p.bgm, 1.5);

  // A line played by itself has to be heard, so the video gets its sound back and the music stops.
  editor.singleCuePlay = { key: 'a', start: 5, end: 6, text: '' };
  editor.syncStageAudio();
  expect(video.muted).toBe(false);
  expect(editor.bgmPreview.stop).toHaveBeenCalled();

  // With the line over, music would be due again, so its silence below comes from the mute button.
  editor.singleCuePlay = undefined;
  press('data-edit', 'mute');
  expect([editor.stageMuted, editor.bgmStagePlaying]).toEqual([true, false]);
});

function openViewer(shorts = false) {
  editor = testEditor();
  editor.dialog.showModal();
  const home = document.createElement('div');
  const frame = document.createElement('div');
  frame.style.width = '90px';
  // The texts on both sides of the frame show whether it returns to its exact place, and its
  // inline width whether its style is restored.
  home.append('before', frame, 'after');
  editor.dialog.append(home);
  const onToggle = vi.fn();
  viewer = createEditorPreview({
    editor: editor.dialog,
    frame,
    icon: editor.icon,
    getRatio: () => 9 / 16,
    onToggle,
    shorts,
  });
  const dialog = viewer.open();
  const viewport = dialog.querySelector<HTMLElement>('.editor-preview-viewport');
  if (!viewport) throw new Error('The viewer has no viewport.');
  // Only a real finger can be captured.
  viewport.setPointerCapture = () => undefined;
  // Pointer 1 is the primary finger, any other an additional one. The height stays the same, so
  // movements are purely horizontal.
  const finger = (type: string, clientX: number, pointerId = 1) =>
    viewport.dispatchEvent(
      new PointerEvent(type, { pointerId, isPrimary: pointerId === 1, clientX, clientY: 300, bubbles: true }),
    );
  return { home, frame, dialog, viewport, onToggle, finger };
}

test('the stage itself moves into the viewer, is enlarged there, and comes back as it was', () => {
  const { home, frame, dialog } = openViewer();
  const click = (name: string) => dialog.querySelector<HTMLElement>(`[data-preview="${name}"]`)?.click();
  expect(dialog.contains(frame)).toBe(true);
  // Opening an open viewer answers the same dialog instead of making a second.
  expect(viewer?.open()).toBe(dialog);
  // Measured inside the viewer, where the frame has its fitted size; the enlargements are relative
  // to this.
  const { width } = frame.getBoundingClientRect();
  for (let presses = 0; presses < 4; presses++) click('plus');
  expect(frame.getBoundingClientRect().width).toBeCloseTo(3 * width, 0);
  expect(dialog.querySelector('output')?.textContent).toBe('300%');
  expect(dialog.querySelector('[data-preview="plus"]')?.hasAttribute('disabled')).toBe(true);
  click('fit');
  expect(frame.getBoundingClientRect().width).toBeCloseTo(width, 0);

  // Escape reaches a dialog as a `cancel` event. It must close the viewer alone and leave the
  // editor's dialog open beneath it.
  dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
  expect(viewer?.isOpen).toBe(false);
  expect(dialog.isConnected).toBe(false);
  expect(editor.dialog.open).toBe(true);
  expect(home.childNodes[1]).toBe(frame);
  expect(frame.getAttribute('style')?.trim()).toBe('width: 90px;');
});

test('one still finger plays and pauses; a moving one and two of them don’t', () => {
  const { frame, onToggle, finger } = openViewer();
  finger('pointerdown', 100);
  // A finger is never quite still: 5 pixels still make a tap, while the 9 of the next try don't.
  finger('pointermove', 105);
  finger('pointerup', 105);
  expect(onToggle).toHaveBeenCalledTimes(1);
  finger('pointerdown', 100);
  finger('pointermove', 109);
  finger('pointerup', 109);

  const { width } = frame.getBoundingClientRect();
  finger('pointerdown', 100);
  finger('pointerdown', 200, 2);
  // The fingers go from 100 to 200 pixels apart, which doubles the picture. The first then lifts
  // where it went down, and even that mustn't count as a tap.
  finger('pointermove', 300, 2);
  finger('pointerup', 300, 2);
  finger('pointerup', 100);
  expect(frame.getBoundingClientRect().width).toBeCloseTo(2 * width, 0);
  expect(onToggle).toHaveBeenCalledTimes(1);
});

test('a tap on a picture without controls only brings them back', () => {
  const { dialog, viewport, onToggle, finger } = openViewer(true);
  const tap = () => {
    finger('pointerdown', 100);
    // Events made by hand don't move the focus, so the focus that a real press brings is given
    // here, before the finger lifts.
    viewport.focus();
    finger('pointerup', 100);
  };
  // Focusing an element that has the focus already fires no event, so it is taken away before the
  // tap.
  viewport.blur();
  dialog.classList.add('viewer-controls-hidden');
  tap();
  expect(dialog.classList.contains('viewer-controls-hidden')).toBe(false);
  expect(onToggle).not.toHaveBeenCalled();
  // With the controls in sight again, the same tap reaches the player.
  tap();
  expect(onToggle).toHaveBeenCalledTimes(1);
});
