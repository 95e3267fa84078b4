/*
 * Changes two fields of the project, `videoScale` and `fit`, from buttons, a slider and a
 * checkbox, and shows their state as a badge and pressed presets. Clicks and the checkbox write
 * the field and hand over to `changed`. The slider goes through `changedInPlace` instead, then
 * brings the badge and the presets up to date by itself. Scales are factors in the project and
 * whole percents in the texts.
 */
import { html, setMarkup } from '../../shared/html';
import { patchMarkup } from '../../shared/patch';
import { clamp } from '../../timeline/times';
import { changed, changedInPlace } from '../core/changed';
import { videoScale } from '../core/stage-data';
import type { EditorClick, EditorField, EditorState } from '../core/state';

const PRESETS = [0.85, 1, 1.15, 1.3, 1.5];

/**
 * Rounding hides binary fractions: 100 * 1.15 comes out just below 115.
 */
const percentOf = (scale: number) => Math.round(100 * scale);

/**
 * The tolerance absorbs small errors of adding steps. Presets lie at least 0.15 apart, so no more
 * than one is pressed; 1.1 presses none, being 0.05 from 1.15.
 */
const isPressed = (preset: number, scale: number) => Math.abs(preset - scale) < 0.02;

export function scaleBadge({ p }: EditorState): string {
  return `현재 ${percentOf(videoScale(p))}% · ${p.fit === 'contain' ? '전체 보기' : '화면 채우기'}`;
}

/** The fold's closed row says it too. */
function showBadge(editor: EditorState): void {
  for (const badge of editor.dialog.querySelectorAll('[data-scale-badge], [data-fold="scale"] > summary > span')) {
    setMarkup(badge, html`${scaleBadge(editor)}`);
  }
}

/** Paints the tool that sets how large the picture stands in its window, and whether it fills it. */
export function renderScaleTool(editor: EditorState): void {
  const section = editor.find('.trim-scale-tool');
  if (!section) return;
  const scale = videoScale(editor.p);
  showBadge(editor);
  patchMarkup(
    section,
    html`
      <header class="scale-head"><b>🔍 배율 변경하기</b><span data-scale-badge>${scaleBadge(editor)}</span></header>
      <div class="scale-presets" role="group" aria-label="배율 프리셋">
        <button type="button" data-video-scale-step="-0.1" aria-label="배율 10% 축소">-10%</button>
        ${PRESETS.map(
          preset => html`
            <button type="button" data-video-scale="${preset}" aria-pressed="${String(isPressed(preset, scale))}">${percentOf(preset)}%</button>`,
        )}
        <button type="button" data-video-scale-step="0.1" aria-label="배율 10% 확대">+10%</button>
      </div>
      <div class="scale-free">
        <input type="range" data-video-scale-range min="70" max="220" step="5" value="${percentOf(scale)}" aria-label="영상 배율 조절 슬라이더">
        <button type="button" class="button small" data-video-fit>${editor.p.fit === 'contain' ? '화면 채우기' : '전체 보기'}</button>
      </div>`,
  );
}

function setScale(editor: EditorState, value: number): void {
  // The value passes through `videoScale` before it is stored, and the toast reads the stored one,
  // so it names what took effect.
  editor.p.videoScale = videoScale({ videoScale: value });
  changed(editor, 'scale');
  editor.toast(`영상 배율을 ${percentOf(editor.p.videoScale)}%로 바꿨어요.`);
}

function setFit(editor: EditorState, fit: 'cover' | 'contain'): void {
  editor.p.fit = fit;
  changed(editor, 'scale');
}

export const scaleClicks: EditorClick[] = [
  { attribute: 'data-video-scale', run: (editor, value) => setScale(editor, Number(value)) },
  {
    attribute: 'data-video-scale-step',
    // Steps add to the scale rather than multiply it, and may go beyond the slider's 70 to 220%:
    // from 0.55, a step of -0.1 gives 0.45, which is held at 0.5.
    run: (editor, value) => setScale(editor, clamp(videoScale(editor.p) + Number(value), 0.5, 2.5)),
  },
  {
    attribute: 'data-video-fit',
    allowEmpty: true,
    run(editor) {
      // A project without a `fit` counts as filling the window, so its first press gives
      // 'contain'.
      const isWhole = editor.p.fit !== 'contain';
      setFit(editor, isWhole ? 'contain' : 'cover');
      // The ratio tab's checkbox stands for the same field and has to agree with this button.
      const box = editor.find<HTMLInputElement>('#edit-fit');
      if (box) box.checked = isWhole;
      editor.toast(isWhole ? '원본 전체 보기로 바꿨어요.' : '화면 채우기로 바꿨어요.');
    },
  },
];

/** The slider of the picture's scale. The tool isn't drawn anew while it is being dragged. */
export const scaleSlider: EditorField<HTMLInputElement> = {
  field: '[data-video-scale-range]',
  run(editor, slider) {
    const scale = videoScale({ videoScale: slider.valueAsNumber / 100 });
    editor.p.videoScale = scale;
    changedInPlace(editor, 'scale');
    const section = slider.closest('.trim-scale-tool');
    showBadge(editor);
    // The presets aren't painted again here, so their pressed state is set one by one; outside the
    // tool there are none to set.
    for (const button of section?.querySelectorAll<HTMLElement>('[data-video-scale]') ?? []) {
      button.ariaPressed = String(isPressed(Number(button.dataset.videoScale), scale));
    }
  },
};

/** The ratio tab's checkbox that shows the whole picture instead of filling the window. */
export const fitBox: EditorField<HTMLInputElement> = {
  field: '#edit-fit',
  run: (editor, box) => setFit(editor, box.checked ? 'contain' : 'cover'),
};
