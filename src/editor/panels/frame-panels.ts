/*
 * Builds the markup of the design tab and the shape tab, and holds the handlers for what is
 * pressed or typed there. The panels only read the editor state; they put a template id or a ratio
 * into a data attribute, and the click rows get that value back and write it to the project. Each
 * handler then reports a 'look' change.
 */
import type { CaptionPreset } from '../../model/look';
import type { Project } from '../../model/project';
import { captionPreset, captionPresets, emphasisIn } from '../../model/templates';
import { html, type Markup } from '../../shared/html';
import { changed, changedInPlace } from '../core/changed';
import { checkRow, pressed } from '../core/panel-parts';
import type { EditorClick, EditorField, EditorState } from '../core/state';
import { segmentLabelBox } from './segment-label-box';

// The design and the shape of the frame.

export function stylePanel(editor: EditorState): Markup {
  // The current mark follows the id of the preset that captionPreset returns, not the raw p.style,
  // so a style that resolves to another preset still marks the one in use.
  const current = captionPreset(editor.p.style).id;
  return html`
    <header class="panel-head"><h3>자막 디자인을 고르세요</h3><small>템플릿 선택</small></header>
    <div class="style-picker">${captionPresets.map(template => styleChoice(template, template.id === current))}</div>
    <div class="folds">${segmentLabelBox(editor)}</div>
    <p class="help">선택한 그래픽과 자막을 완성 영상에도 함께 담아요.</p>`;
}

/** A small frame in the template's own colours. */
function styleChoice({ id, name, sample, layout }: CaptionPreset, isCurrent: boolean): Markup {
  // The accent falls back to the foreground, which has a default of its own, so a template without
  // a layout shows white ink and a white mark on '#14181f'.
  const { background = '#14181f', foreground = '#ffffff', accent = foreground } = layout ?? {};
  return html`
    <button type="button" ${pressed(isCurrent, 'style-choice')} data-style="${id}">
      <span class="style-sample" style="--ground: ${background}; --ink: ${foreground}; --mark: ${accent}">${sample}</span>
      <b>${name}</b>
    </button>`;
}

type Ratio = Project['ratio'];

const RATIOS: readonly { ratio: Ratio; use: string }[] = [
  { ratio: '9:16', use: '쇼츠 · 릴스' },
  { ratio: '1:1', use: '정사각형' },
  { ratio: '16:9', use: '가로 영상' },
];

/**
 * A ratio fixed by the context goes before the 9:16 of a template with a layout. With neither,
 * `only` is falsy: no button is disabled and no help line appears.
 */
export function ratioPanel({ p, context, isYoutube }: EditorState): Markup {
  // Templates are drawn for one shape.
  const only = context.fixedRatio ?? (captionPreset(p.style).layout && '9:16');
  return html`
    <header class="panel-head"><h3>영상 모양을 고르세요</h3><small>화면 비율</small></header>
    <div class="ratio-picker">
      ${RATIOS.map(
        ({ ratio, use }) => html`
          <button type="button" ${pressed(ratio === p.ratio)} data-ratio="${ratio}" ${only && ratio !== only && 'disabled'}>
            <i style="--ratio: ${ratio.replace(':', ' / ')}"></i><b>${ratio}</b><small>${use}</small>
          </button>`,
      )}
    </div>
    ${only && html`<p class="help">${context.fixedRatio ? '이 장면은' : '이 디자인은'} ${only} 비율로만 만들 수 있어요.</p>`}
    ${
      !isYoutube &&
      html`
        <section class="trim-scale-tool" aria-label="배율 변경하기" data-own></section>
        ${checkRow(html`id="edit-fit"`, p.fit === 'contain', '원본 화면을 잘라내지 않고 모두 보여주기')}`
    }
    <div class="text-card">
      <label for="edit-title">프로젝트 이름</label>
      <input type="text" id="edit-title" maxlength="80" value="${p.title}">
    </div>`;
}

export const frameClicks: EditorClick[] = [
  {
    attribute: 'data-style',
    run(editor, id) {
      const template = captionPreset(id);
      // This has to come before the style is set, because emphasisIn is given the project while it
      // still names the previous template.
      editor.p.captionEmphasisColor = emphasisIn(template, editor.p);
      editor.p.style = id;
      if (template.layout) editor.p.ratio = '9:16';
      changed(editor, 'look');
    },
  },
  {
    attribute: 'data-ratio',
    run(editor, ratio) {
      // The cast holds because ratioPanel fills data-ratio from RATIOS.
      editor.p.ratio = ratio as Ratio;
      changed(editor, 'look');
    },
  },
];

export const titleField: EditorField = {
  field: '#edit-title',
  run(editor, { value }) {
    editor.p.title = value;
    changedInPlace(editor, 'look');
  },
};
