/*
 * Carries out what the creator does with blur boxes: adding, removing, finding them automatically,
 * and changing the place or times of one. The click and field tables at the end route each control
 * to a function here; changes to a single box pass through edit, which finds it, applies a BoxEdit
 * and reports the change. The boxes live in the project, while the selection and the folded state
 * live on the editor. Times come from blur-times.ts and places from blur-geometry.ts, so the
 * functions here mainly keep state, stage and panel in step.
 */
import type { BlurBox } from '../../model/blur-box';
import {
  detectVideoBlurBoxes,
  fitBlurBoxToText,
  isBlurBoxActive,
  mergeAutoBlurBoxes,
} from '../../render/picture/blur-boxes';
import { afterPaint } from '../../shared/after-paint';
import { changed, changedInPlace } from '../core/changed';
import { stageTime } from '../core/stage-data';
import type { EditorClick, EditorField, EditorState } from '../core/state';
import { findBlur, partInFile, partInSight, selectedBlur, setBlurBoxes } from './blur-data';
import { broughtInto, type PicturePart, placeAtTop, placeForNew, reachesInto, resized } from './blur-geometry';
import { renderBlurBoxes } from './blur-overlay';
import { MAX_BLURS, renderTrimBlurTool } from './blur-panel';
import { type Bound, blurSpan, type Moment, momentIn, newTimings, setBound, timeModes, timeText } from './blur-times';

/**
 * This adds the methods to the type only. They exist once the result of blurTool has been assigned
 * to the editor.
 */
declare module '../core/state' {
  interface EditorCalls extends BlurTool {}
}

interface BlurTool {
  renderBlurBoxes(): void;
  renderTrimBlurTool(): void;
  /** Adds a box that is shown from `start` to `end`. A missing time leaves that side open. */
  addBlurBoxForRange(start?: number, end?: number, message?: string): void;
}

/** Boxes that hide captions and logos which are burned into the source. */
export function blurTool(editor: EditorState): BlurTool {
  return {
    renderBlurBoxes: () => renderBlurBoxes(editor),
    renderTrimBlurTool: () => renderTrimBlurTool(editor),
    addBlurBoxForRange: (start, end, message) => addBox(editor, start, end, message),
  };
}

const momentOf = (editor: EditorState): Moment => {
  const { start, end } = editor.p;
  // An end of 0 or none falls back to the duration, and to 10 s while that is unknown too, so
  // there is a stretch to divide before the video has loaded.
  return momentIn({ start, end: end || editor.duration || 10 }, stageTime(editor));
};

// The list

const newId = (boxes: readonly BlurBox[]) => `blur-${Date.now()}-${boxes.length + 1}`;

function addBox(
  editor: EditorState,
  start?: number,
  end?: number,
  message = '구간 블러 영역을 추가했어요. 드래그해 위치·크기를 조절하세요.',
): void {
  const { p } = editor;
  const boxes = p.blurBoxes ?? [];
  // Checked before anything is touched, so a refused box leaves selection, panel and stage as they
  // were.
  if (boxes.length >= MAX_BLURS) {
    editor.toast(`블러 영역은 최대 ${MAX_BLURS}개까지 추가할 수 있어요.`);
    return;
  }
  const place = placeForNew(boxes.length, partInSight(editor));
  // blurSpan widens the stretch to tenths: 5.04 to 5.1 is stored as 5 to 5.2. Without arguments
  // both bounds stay undefined and the box applies throughout.
  const box: BlurBox = { id: newId(boxes), ...place, ...blurSpan(start, end) };
  p.blurBoxes = [...boxes, box];
  p.autoBlurDisabled = undefined;
  editor.selectedBlurId = box.id;
  editor.blurToolCollapsed = false;
  editor.blurItemOpen = true;
  showWhenHidden(editor, box);
  changedInPlace(editor, 'blur');
  editor.renderBlurBoxes();
  // The box on the stage is the answer; its long card in the panel follows.
  afterPaint(editor.abort.signal, editor.renderTrimBlurTool);
  editor.toast(message);
}

/** Moves the stage to a time at which the box applies. */
function showWhenHidden(editor: EditorState, box: BlurBox): void {
  // The 0.05 s lands inside the box and not on its edge; a box that starts at 5 is shown at 5.05.
  // A box without a start is sought from the start of the clip.
  if (!isBlurBoxActive(box, stageTime(editor))) editor.seekStage((box.start ?? editor.p.start) + 0.05);
}

function removeBox(editor: EditorState, id: string): void {
  const { p, selectedBlurId } = editor;
  const blur = findBlur(editor, id);
  if (!blur) return;
  setBlurBoxes(
    p,
    (p.blurBoxes ?? []).filter(box => box !== blur.box),
  );
  // An emptied list is stored as undefined. Removing the last box by hand thus also counts as
  // switching automatic blur off.
  if (!p.blurBoxes) p.autoBlurDisabled = true;
  if (selectedBlurId === id) editor.selectedBlurId = undefined;
  changed(editor, 'blur');
  editor.toast('블러 영역을 삭제했어요.');
}

function toggleAutomatic(editor: EditorState): void {
  const { p } = editor;
  const boxes = p.blurBoxes ?? [];
  const own = boxes.filter(({ auto }) => !auto);
  // Equal lengths mean that no box is automatic, also when there are none at all, and the press
  // then looks for texts. Otherwise it takes the automatic boxes away and keeps the rest.
  if (own.length === boxes.length) {
    findBoxes(editor, own);
    return;
  }
  setBlurBoxes(p, own);
  p.autoBlurDisabled = true;
  changed(editor, 'blur');
  editor.toast('자동 블러를 껐어요.');
}

/** Lays boxes over the texts in the current frame; where none are found, over the place where they are most often. */
function findBoxes(editor: EditorState, own: BlurBox[]): void {
  const { p, video } = editor;
  // Without a decoded frame there is nothing to search, and the project stays as it is.
  if (!video?.videoWidth) return;
  const part = partInFile(editor);
  // Detection covers the whole source frame, so places that the file does not show are dropped.
  const found = detectVideoBlurBoxes(video).filter(box => reachesInto(box, part));
  const boxes = mergeAutoBlurBoxes(own, found);
  // Asked of the merged list, since `own` holds no automatic box: any that is there now came from
  // the detection.
  const hasFound = boxes.some(({ auto }) => auto);
  p.blurBoxes = hasFound ? boxes : [...own, boxAtTop(own, part)];
  p.autoBlurDisabled = undefined;
  editor.selectedBlurId = p.blurBoxes.at(-1)?.id;
  changed(editor, 'blur');
  editor.toast(
    hasFound ? '현재 화면의 자막·로고 경계선을 찾아 블러를 맞췄어요.' : '상단 자막 영역에 자동 블러를 적용했어요.',
  );
}

function boxAtTop(own: BlurBox[], part: PicturePart): BlurBox {
  // An automatic box that the creator has changed keeps its name.
  const isTaken = own.some(({ id }) => id === 'auto-blur-top');
  // The auto mark lets the next press of the button take this box away again.
  return { id: isTaken ? newId(own) : 'auto-blur-top', ...placeAtTop(part), auto: true };
}

// One box

function select(editor: EditorState, id: string): void {
  const blur = findBlur(editor, id);
  if (!blur) return;
  // Has to run before the selection is changed. Pressing the selected item toggles it, while
  // pressing another one opens that one.
  editor.blurItemOpen = selectedBlur(editor)?.id !== id || !editor.blurItemOpen;
  editor.selectedBlurId = id;
  if (editor.blurItemOpen) showWhenHidden(editor, blur.box);
  editor.renderBlurBoxes();
  editor.renderTrimBlurTool();
}

/**
 * Changes the box in place and returns the toast text, or undefined to stay silent.
 */
type BoxEdit = (editor: EditorState, box: BlurBox, value: string) => string | undefined;

/** Changes one box; `change` answers what to tell. A box that the creator has changed is no longer an automatic one. */
function edit(editor: EditorState, id: string | undefined, value: string, change: BoxEdit): void {
  const blur = findBlur(editor, id);
  if (!blur) return;
  editor.selectedBlurId = id;
  // Cleared before the change runs, so the box becomes the creator's own even if the change finds
  // nothing to do.
  blur.box.auto = undefined;
  const message = change(editor, blur.box, value);
  changed(editor, 'blur');
  if (message) editor.toast(message);
}

const fitToText: BoxEdit = ({ video }, box) => {
  const area = video && fitBlurBoxToText(video, box);
  if (!area) return '현재 위치에서 글자 경계를 찾지 못했어요. 상·하·좌·우 손잡이로 맞춰주세요.';
  Object.assign(box, area);
  return '글자 경계선에 맞춰 블러 영역을 꼭 맞게 줄였어요.';
};

const setTimes: BoxEdit = (editor, box, mode) => {
  const timing = timeModes[mode]?.(momentOf(editor), box);
  // Both bounds are cleared first because the span for the whole time is empty; merging it alone
  // would leave the old times standing.
  if (timing) Object.assign(box, { start: undefined, end: undefined }, timing.span);
  return timing?.message;
};

/**
 * The highest second a bound may take, never below 1, so that the range for clamping stays valid
 * for very short sources.
 */
const latestBound = ({ duration, p }: EditorState) => Math.max(1, duration || p.end || 10);

/** Moves one bound by a step. The stage follows, so that the creator sees where the bound has come to lie. */
const stepBound: BoxEdit = (editor, box, step) => {
  const [bound, by] = step.split(':');
  const latest = latestBound(editor);
  // Only the bounds are used here, so the stage's time is given as 0.
  const { start, end } = momentIn({ start: editor.p.start, end: editor.p.end || latest }, 0);
  // Stepping needs numbers, so open bounds are first fixed to the clip, the one that is not
  // stepped as well.
  box.start ??= start;
  box.end ??= end;
  if (bound === 'start') {
    setBound(box, 'start', box.start + Number(by), latest);
    editor.seekStage(box.start + 0.05);
  } else {
    setBound(box, 'end', box.end + Number(by), latest);
    // Shows the last moment of the box but never one before its start. For a box from 2 to 3 whose
    // end steps back to 2, setBound moves the start to 1.7 and the stage goes to 1.95.
    editor.seekStage(Math.max(box.start, box.end - 0.05));
  }
  return undefined;
};

const resize: BoxEdit = (editor, box, step) => {
  // Resizing is measured against what the file shows, whereas bringIn below uses what is in sight
  // on the stage.
  Object.assign(box, resized(box, step, partInFile(editor)));
  return undefined;
};

const bringIn: BoxEdit = (editor, box) => {
  Object.assign(box, broughtInto(box, partInSight(editor)));
  return '블러 영역을 현재 화면 안으로 가져왔어요.';
};

// Controls

async function foldTool(editor: EditorState): Promise<void> {
  editor.blurToolCollapsed = true;
  editor.blurItemOpen = false;
  editor.renderBlurBoxes();
  editor.renderTrimBlurTool();
  // The fold is already painted when storing begins. If storing fails, the error passes to the
  // caller, the tool stays folded and the toast is skipped.
  await editor.persist();
  editor.toast('블러 설정을 저장하고 접었어요.');
}

function unfoldTool(editor: EditorState): void {
  editor.blurToolCollapsed = false;
  editor.blurItemOpen = true;
  editor.renderBlurBoxes();
  editor.renderTrimBlurTool();
}

const onTarget = (attribute: EditorClick['attribute'], change: BoxEdit): EditorClick => ({
  attribute,
  // The attribute's value says what to do, and the target attribute on the same element says to
  // which box.
  run: (editor, value, { dataset }) => edit(editor, dataset.blurTarget, value, change),
});

export const blurClicks: EditorClick[] = [
  onTarget('data-blur-fit', fitToText),
  onTarget('data-blur-field-step', stepBound),
  { attribute: 'data-select-blur', run: select },
  onTarget('data-blur-time', setTimes),
  { attribute: 'data-blur-bring-in', run: (editor, id) => edit(editor, id, '', bringIn) },
  { attribute: 'data-remove-blur', run: removeBox },
  onTarget('data-blur-step', resize),
  { attribute: 'data-edit', word: 'save-collapse-blur', run: foldTool },
  { attribute: 'data-edit', word: 'expand-blur-tool', run: unfoldTool },
  { attribute: 'data-edit', word: 'auto-blur-box', run: toggleAutomatic },
  ...Object.entries(newTimings).map(
    ([name, timingIn]): EditorClick => ({
      attribute: 'data-edit',
      word: `add-blur-${name}`,
      run(editor) {
        // The moment is taken at the press, so the stretch follows the stage's present time and
        // the current clip.
        const { span, message } = timingIn(momentOf(editor));
        editor.addBlurBoxForRange(span.start, span.end, message);
      },
    }),
  ),
];

export const blurFields: EditorField<HTMLInputElement>[] = [
  {
    field: '[data-blur-range-field]',
    run(editor, field) {
      const bound = field.dataset.blurRangeField as Bound;
      edit(editor, field.dataset.blurTarget, field.value, (_, box, typed) => {
        // An emptied field opens the bound again. A number is rounded and clamped, so 99 in a 12 s
        // source becomes 12.
        if (typed) setBound(box, bound, Number(typed), latestBound(editor));
        else box[bound] = undefined;
        // Writes back what was stored, since repaints leave typed text alone and the field would
        // go on showing 99.
        field.value = timeText(box[bound]);
        return undefined;
      });
    },
  },
];
