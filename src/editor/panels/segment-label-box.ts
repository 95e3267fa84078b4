/*
 * Draws the fold in which the creator picks the clock of a joined short and the wording of its
 * segment labels, and handles what happens inside it. The markup shows clock and style as the
 * resolvers give them, and the handlers write to the working copy `p` before they announce a
 * change of the look. The two kinds of button go through `changed`; the text field and the
 * checkbox go through `changedInPlace`, so the typed label patches the sample and the checkbox on
 * the page itself.
 */
import type { ClockMode } from '../../model/ranges';
import {
  resolveSegmentLevelStyle,
  SEGMENT_LEVEL_PRESETS,
  segmentLevelSamplePair,
} from '../../render/frame/segment-levels';
import { html, type Markup } from '../../shared/html';
import { resolveClockMode } from '../../timeline/short-length';
import { changed, changedInPlace } from '../core/changed';
import { checkRow, fold, pressed } from '../core/panel-parts';
import type { EditorClick, EditorField, EditorState } from '../core/state';

// What tells the segments of a joined short apart: a clock between or over them, and their labels.

const CLOCKS: readonly { mode: ClockMode; name: string; notice: string }[] = [
  { mode: 'none', name: '시계 빼기', notice: '시계 표시를 뺐어요.' },
  { mode: 'center', name: '가운데 시계', notice: '영상 가운데 시계 표시를 켰어요.' },
  { mode: 'between', name: '영상 사이 시계', notice: '영상 사이에 시계를 넣도록 설정했어요.' },
];

export function segmentLabelBox({ p, context }: EditorState): Markup {
  // A ranking plays the segments of a scene without a break.
  const clocks = CLOCKS.filter(({ mode }) => mode !== 'between' || !context.applyToScene);
  const clock = resolveClockMode(p);
  const style = resolveSegmentLevelStyle(p);
  const sample = segmentLevelSamplePair(p);
  // The input for a wording of one's own is part of the markup only while the style is 'custom'. A
  // handler that wants to focus it has to set the style and draw first.
  const content = html`
    <section class="clock-level-box" aria-label="시계 · 구간 표시">
      <div class="choice" role="group" aria-label="시계">
        ${clocks.map(
          ({ mode, name }) =>
            html`<button type="button" ${pressed(mode === clock)} data-clock-mode="${mode}">${name}</button>`,
        )}
      </div>
      ${checkRow(
        html`data-segment-level`,
        p.showSegmentLevel,
        html`🏷️ 재생 중 자막 쪽에 <b data-segment-level-preview>${sample}</b> 표시`,
      )}
      <div class="chips" role="group" aria-label="구간 표시 문구 선택">
        ${SEGMENT_LEVEL_PRESETS.map(
          ({ id, label }) =>
            html`<button type="button" ${pressed(id === style, 'chip')} data-segment-level-style="${id}">${label}</button>`,
        )}
      </div>
      ${
        style === 'custom' &&
        html`<input type="text" data-segment-level-custom maxlength="40" aria-label="구간 표시 문구 직접 입력"
          placeholder="예: 추천템, 1단계 / 추천템 1, 가방, 파우치" value="${p.segmentLevelCustom}">`
      }
    </section>`;
  return fold('segment-label', '🕒 시계 · 구간 표시', content, { value: '구간 연결 설정' });
}

export const segmentLabelClicks: EditorClick[] = [
  {
    attribute: 'data-segment-level-style',
    run(editor, id) {
      const { p } = editor;
      // The id is plain text from the button's attribute, so it passes through the resolver before
      // it is stored. Picking a wording also switches the label on.
      p.segmentLevelStyle = resolveSegmentLevelStyle({ segmentLevelStyle: id });
      p.showSegmentLevel = true;
      changed(editor, 'look');
      if (p.segmentLevelStyle === 'custom') editor.focusEditorField('[data-segment-level-custom]');
      else editor.toast(`구간 표시를 '${segmentLevelSamplePair(p)}' 형식으로 바꿨어요.`);
    },
  },
  {
    attribute: 'data-clock-mode',
    run(editor, mode) {
      // A mode that no entry of CLOCKS names leaves the project as it was, without a notice.
      const clock = CLOCKS.find(choice => choice.mode === mode);
      if (!clock) return;
      editor.p.clockMode = clock.mode;
      // Two fields hold the choice and have to agree: 'center' stores true here, 'none' and
      // 'between' store false.
      editor.p.showCenterClock = clock.mode === 'center';
      changed(editor, 'look');
      editor.toast(clock.notice);
    },
  },
];

export const customLabelField: EditorField = {
  field: '[data-segment-level-custom]',
  run(editor, field) {
    // Typing a label implies both the custom style and a visible label. The sample below is made
    // after this line, so it already shows the typed text.
    Object.assign(editor.p, { segmentLevelStyle: 'custom', segmentLevelCustom: field.value, showSegmentLevel: true });
    const sample = segmentLevelSamplePair(editor.p);
    for (const element of editor.dialog.querySelectorAll('[data-segment-level-preview]')) element.textContent = sample;
    const box = editor.find<HTMLInputElement>('[data-segment-level]');
    if (box) box.checked = true;
    changedInPlace(editor, 'look');
  },
};

export const segmentLabelBoxField: EditorField<HTMLInputElement> = {
  field: '[data-segment-level]',
  run(editor, box) {
    // The state is stored whichever way the box went, but the sample is named just in the notice
    // for switching on.
    editor.p.showSegmentLevel = box.checked;
    changedInPlace(editor, 'look');
    const sample = segmentLevelSamplePair(editor.p);
    editor.toast(box.checked ? `자막 쪽 '${sample}' 표시를 켰어요.` : '구간 표시를 껐어요.');
  },
};
