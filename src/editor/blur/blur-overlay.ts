/*
 * Paints the blur boxes over the stage, along with their grips, name tags, dock and the two stage
 * buttons. `renderBlurBoxes` picks the boxes that apply at the current time, chooses one to mark,
 * patches the markup, and then has `paintBox` place each element and blur its canvas. Which box is
 * marked and whether controls show depends on `selectedBlurId`, `blurToolCollapsed`, the preview
 * and the export. During a drag the drag code calls `paintBox` directly, and the full repaint
 * stops before the boxes.
 */
import type { BlurGrip, PictureArea } from '../../model/blur-box';
import { isBlurBoxActive, renderBlurBoxPreviewCanvas } from '../../render/picture/blur-boxes';
import { html, type Markup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { shownProject, stageTime } from '../core/stage-data';
import type { EditorState } from '../core/state';
import { type ListedBlur, listedBlurs, partInFile, partInSight, pictureOnStage, setBlurBoxes } from './blur-data';
import { reachesInto } from './blur-geometry';
import { blurTimeLabel } from './blur-times';
import './blur.css';

interface ShownBlur extends ListedBlur {
  /**
   * Whether the box reaches into what both the file and the stage show, by more than a hair. One
   * out of sight gets neither grips nor tag.
   */
  isInSight: boolean;
}

/** Paints the boxes that apply now, over the picture as the file will have them, and the controls of one of them. */
export function renderBlurBoxes(editor: EditorState): void {
  paintButtons(editor);
  dropUnseen(editor);
  // A box under a finger is painted by its drag.
  if (editor.dragBlur) return;
  const { blurLayer, blurDock, frame } = editor;
  const time = stageTime(editor);
  // Reads the shown project, whereas the buttons and `dropUnseen` work on `editor.p`.
  const listed = listedBlurs(shownProject(editor));
  editor.dialog.classList.toggle('has-blur', listed.length > 0);
  const active = listed.filter(({ box }) => isBlurBoxActive(box, time));
  const isEdited = !editor.blurToolCollapsed && !editor.previewProject && !editor.exporting;
  // Set just while the selected box itself applies now. A box marked in its place does not count.
  editor.dialog.classList.toggle('fits-blur', isEdited && active.some(({ id }) => id === editor.selectedBlurId));
  // Measuring the stage costs a layout, and this runs after every change.
  if (!active.length && !blurLayer.firstElementChild) return;
  const part = partInSight(editor);
  const blurs = active.map(blur => ({ ...blur, isInSight: reachesInto(blur.box, part) }));
  // Must be one of the objects in `blurs`, not a copy, because the markup below finds it by
  // identity.
  const marked = isEdited ? markedBlur(blurs, editor.selectedBlurId) : undefined;

  const picture = pictureOnStage(editor);
  // Near the upper edge a tag above the box has no room. With the picture filling a frame 600 px
  // high, a box at 0.02 starts at 12 px, under the limit of 18, so its tag goes below.
  const isAtTop = ({ box }: ListedBlur) => (picture.y + box.y * picture.h) * frame.clientHeight < 18;
  patchMarkup(
    blurLayer,
    html`${blurs.map(blur => {
      if (blur === marked) return boxMarkup(blur, 'is-selected', blur.isInSight && grips);
      if (!isEdited) return boxMarkup(blur, 'is-clean');
      return boxMarkup(blur, '', blur.isInSight && tagMarkup(blur, isAtTop(blur)));
    })}`,
  );
  // Pairs elements and boxes by position, so the layer must hold one child for each blur, in the
  // same order.
  for (const [index, { box }] of blurs.entries()) {
    const element = blurLayer.children[index];
    if (element instanceof HTMLElement) paintBox(editor, element, box, picture);
  }
  // A box set by hand keeps its dock even out of sight, since the dock holds the button that
  // brings it back. An automatic one out of sight gets none.
  const hasDock = marked && (marked.isInSight || !marked.box.auto);
  patchMarkup(blurDock, hasDock ? dockMarkup(marked) : html``);
  blurLayer.hidden = !blurs.length;
  blurDock.hidden = !hasDock;
}

/** Paints the boxes in the next frame, when the stage has its new size. */
export function renderBlurBoxesSoon(editor: EditorState): void {
  // The editor may have closed before the frame comes, and then nothing is painted.
  requestAnimationFrame(() => editor.abort.signal.aborted || editor.renderBlurBoxes());
}

/** The selected box while it applies, else the last one that can be seen. */
function markedBlur(blurs: ShownBlur[], selectedId: string | undefined): ShownBlur | undefined {
  // Undefined also when the selected box exists but does not apply at this time.
  const selected = blurs.find(({ id }) => id === selectedId);
  if (selected && (selected.isInSight || !selected.box.auto)) return selected;
  // An automatic selection out of sight gives way to the last visible box. If none is visible the
  // selection stays, and without one the last box is taken.
  return blurs.findLast(({ isInSight }) => isInSight) ?? selected ?? blurs.at(-1);
}

/** Drops the automatic boxes that lie outside the frame: found under a smaller picture, they cover nothing now. */
function dropUnseen(editor: EditorState): void {
  const { p, video } = editor;
  // Before the video's size is known, `partInFile` assumes 16:9, and boxes could be dropped by the
  // wrong shape.
  if (!video?.videoWidth || !p.blurBoxes) return;
  const part = partInFile(editor);
  const kept = p.blurBoxes.filter(box => !box.auto || reachesInto(box, part));
  // Filtering makes a new array each time, so the lengths tell whether anything went. Without this
  // return the tool would be repainted on each call.
  if (kept.length === p.blurBoxes.length) return;
  setBlurBoxes(p, kept);
  editor.renderTrimBlurTool();
}

/** Puts a box where its part of the picture is, and covers that. */
export function paintBox(
  { video, dragBlur }: EditorState,
  element: HTMLElement,
  box: PictureArea,
  { x, y, w, h }: PictureArea,
): void {
  // A box is a fraction of the picture, and the picture a fraction of the frame, so the two are
  // multiplied. With the picture at x 0.1 and 0.8 wide, a box at 0.5 starts at 100 × (0.1 + 0.5 ×
  // 0.8) = 50cqw.
  const lengths = {
    '--x': `${100 * (x + box.x * w)}cqw`,
    '--y': `${100 * (y + box.y * h)}cqh`,
    '--w': `${100 * box.w * w}cqw`,
    '--h': `${100 * box.h * h}cqh`,
  };
  for (const [name, length] of Object.entries(lengths)) element.style.setProperty(name, length);
  const canvas = element.querySelector('canvas');
  if (!canvas || !video) return;
  // Readiness is checked when the cover runs, not when it is scheduled, as the player may have
  // changed in between. With no current frame the canvas is left as it is.
  const cover = () => video.readyState >= video.HAVE_CURRENT_DATA && renderBlurBoxPreviewCanvas(canvas, video, box);
  // Cancels the cover still waiting for this canvas, which would draw an older box over the newer
  // one.
  clearTimeout(covering.get(canvas));
  // Reading the player's picture is slow. A still one can wait until the tap is answered: the box blurs it meanwhile.
  if (video.paused && !dragBlur) covering.set(canvas, setTimeout(cover, COVER_MS));
  else cover();
}

const COVER_MS = 40;
/**
 * Holds the waiting timer per canvas, weakly, so that an entry does not keep a removed canvas
 * alive.
 */
const covering = new WeakMap<HTMLCanvasElement, ReturnType<typeof setTimeout>>();

function boxMarkup({ id, box }: ListedBlur, state: string, marks?: Markup | Markup[] | false): Markup {
  return html`
    <div class="video-blur-box ${state} ${box.auto && 'is-auto'}" data-blur-box="${id}">
      <i></i><canvas width="96" height="48"></canvas>${marks}
    </div>`;
}

const tagMarkup = ({ name, box }: ListedBlur, isBelow: boolean): Markup =>
  html`<span class="blur-tag ${isBelow && 'is-below'}">${name} · ${blurTimeLabel(box)}</span>`;

/**
 * `move` has no grip of its own: a press on the box beside the grips falls back to it in `begin`.
 */
const GRIPS: readonly [grip: BlurGrip, sign: string, title: string][] = [
  ['n', '▴', '위쪽 경계 조절'],
  ['s', '▾', '아래쪽 경계 조절'],
  ['w', '‹', '왼쪽 경계 조절'],
  ['e', '›', '오른쪽 경계 조절'],
  ['se', '↘', '가로·세로 크기 조절'],
];

const grips = GRIPS.map(
  ([grip, sign, title]) =>
    html`<span class="blur-grip" data-blur-grip="${grip}" title="${title}"><b>${sign}</b></span>`,
);

/**
 * The buttons name their box by id, so they do not depend on the selection. The step values must
 * match the keys of `STEPS` in the geometry, because `resized` leaves the box unchanged for an
 * unknown step.
 */
function dockMarkup({ id, name, isInSight }: ShownBlur): Markup {
  const target = html`type="button" data-blur-target="${id}"`;
  return html`
    <b>${name}</b>
    <div>
      ${!isInSight && html`<button type="button" data-blur-bring-in="${id}">📍화면안으로</button>`}
      <button ${target} data-blur-fit="tight" title="글자 경계선에 딱 맞게 맞추기">🎯경계맞춤</button>
      <button ${target} data-blur-step="w-">가로-</button>
      <button ${target} data-blur-step="w+">가로＋</button>
      <button ${target} data-blur-step="h-">세로-</button>
      <button ${target} data-blur-step="h+">세로＋</button>
      <button ${target} data-blur-time="to-now" title="앞부분(~현재 위치)만 적용">앞부분(~현재)</button>
      <button ${target} data-blur-time="from-now" title="뒤부분(현재 위치~)만 적용">뒤부분(현재~)</button>
      <button type="button" data-remove-blur="${id}" aria-label="블러 영역 삭제">✕</button>
    </div>
    <button type="button" data-edit="save-collapse-blur" title="블러 저장하고 테두리 숨기기">✓저장·접기</button>`;
}

function paintButtons({ find, p }: EditorState): void {
  const count = p.blurBoxes?.length ?? 0;
  // One automatic box among several is enough to show the button as on.
  const isAutomatic = p.blurBoxes?.some(({ auto }) => auto) ?? false;
  const show = (word: string, isOn: boolean, text: string) => {
    const button = find(`.stage-buttons [data-edit="${word}"]`);
    if (!button) return;
    button.classList.toggle('is-active', isOn);
    // Writing the text replaces the button's child nodes even when it is the same, so it is
    // compared first.
    if (button.textContent !== text) button.textContent = text;
  };
  show('auto-blur-box', isAutomatic, isAutomatic ? '✨ 자동 블러 ON' : '✨ 자동 블러');
  show('add-blur-box', count > 0, count ? `＋ 블러 (${count})` : '＋ 블러 추가');
}
