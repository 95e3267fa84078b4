/*
 * Turns presses on the blur layer into moving and sizing a box. `begin` stores the press in
 * `editor.dragBlur`, `drag` works the box out from it while the same pointer moves, and `end`
 * clears it and reports the change. While `dragBlur` is set, `renderBlurBoxes` leaves the boxes to
 * this code.
 */
import type { BlurGrip } from '../../model/blur-box';
import { changed } from '../core/changed';
import type { EditorState } from '../core/state';
import { findBlur, partInFile, pictureOnStage } from './blur-data';
import { dragged } from './blur-geometry';
import { paintBox } from './blur-overlay';

/** Lets the creator move and size boxes on the stage, with one finger. */
export function listenToBlurDrags(editor: EditorState): void {
  const { on, blurLayer } = editor;
  on(blurLayer, 'pointerdown', event => begin(editor, event));
  on(blurLayer, 'pointermove', event => drag(editor, event));
  on(blurLayer, 'pointerup', event => end(editor, event));
  on(blurLayer, 'pointercancel', event => end(editor, event));
}

function begin(editor: EditorState, event: PointerEvent): void {
  const { target, pointerId, clientX, clientY } = event;
  if (!(target instanceof Element) || event.button !== 0) return;
  // A second finger cannot take over a running drag.
  if (editor.dragBlur || editor.previewProject || editor.exporting) return;
  // A press outside the boxes finds nothing and returns before the event is stopped, so it goes on
  // to other listeners.
  const blur = findBlur(editor, target.closest<HTMLElement>('[data-blur-box]')?.dataset.blurBox);
  if (!blur) return;
  event.preventDefault();
  event.stopPropagation();
  const grip = target.closest<HTMLElement>('[data-blur-grip]')?.dataset.blurGrip as BlurGrip | undefined;
  // Must happen before `dragBlur` is set, or `renderBlurBoxes` would return without showing the
  // new selection and its grips.
  if (blur.id !== editor.selectedBlurId || editor.blurToolCollapsed) {
    editor.selectedBlurId = blur.id;
    editor.blurToolCollapsed = false;
    editor.blurItemOpen = true;
    editor.renderBlurBoxes();
    editor.renderTrimBlurTool();
  }
  const { width = 0, height = 0 } = editor.video?.getBoundingClientRect() ?? {};
  // `from` is a copy because `drag` writes into the box itself. Each move starts again from this
  // copy and the first finger position, so rounding does not add up. The finger's way is divided
  // by the picture's size: 96 px on a picture 480 px wide is 0.2.
  editor.dragBlur = {
    pointerId,
    id: blur.id,
    grip: grip ?? 'move',
    x: clientX,
    y: clientY,
    from: { ...blur.box },
    picture: { width, height },
  };
  // The layer outlives every repaint of its boxes.
  editor.blurLayer.setPointerCapture(pointerId);
}

function drag(editor: EditorState, { pointerId, clientX, clientY }: PointerEvent): void {
  const { dragBlur, blurLayer } = editor;
  if (dragBlur?.pointerId !== pointerId) return;
  const { id, from, grip, picture, x, y } = dragBlur;
  const box = findBlur(editor, id)?.box;
  const element = [...blurLayer.querySelectorAll<HTMLElement>('[data-blur-box]')].find(
    ({ dataset }) => dataset.blurBox === id,
  );
  if (!box || !element) return;
  const way = { x: (clientX - x) / picture.width, y: (clientY - y) / picture.height };
  // From now on the box counts as placed by hand, so `dropUnseen` keeps it even outside the frame.
  box.auto = undefined;
  Object.assign(box, dragged(from, grip, way, partInFile(editor)));
  // Paints this one element, since the full repaint skips the boxes during a drag.
  paintBox(editor, element, box, pictureOnStage(editor));
}

function end(editor: EditorState, { pointerId }: PointerEvent): void {
  if (editor.dragBlur?.pointerId !== pointerId) return;
  // Cleared before the change is reported, so that a repaint it sets off includes the boxes. A
  // cancelled pointer ends here too and leaves the box where it was last dragged.
  editor.dragBlur = undefined;
  changed(editor, 'blur');
}
